export function startPostgres(): Promise<{ url: string; restart(): Promise<unknown> } | undefined>;
