export interface Settings {
  port: number;
  dataFolder: string;
  /** A PostgreSQL database, which replaces the data folder. */
  databaseUrl?: string;
  webFolder: string;
  /** Hosts that requests are forwarded to. Without an API host, the built-in back end answers. */
  hosts: Hosts;
  /** The service that answers for the AI consultant. */
  chat?: ChatService;
  /** Whether a reverse proxy sends the address of each client in `X-Forwarded-For`. */
  behindProxy?: boolean;
  /** Accepts made-up WeChat codes, with which anyone can sign in: for tests only. */
  wechatTest?: boolean;
}

interface Hosts {
  api?: string;
  community?: string;
  asset?: string;
  update?: string;
  feedback?: string;
}

/** A service that speaks the common chat-completion protocol. */
export interface ChatService {
  /** The URL up to, but without, "/chat/completions". */
  host: string;
  /** Local services usually need none. */
  key?: string;
  model: string;
  /** The limit for each user. */
  questionsPerHour: number;
}

/** An error at startup that the operator can fix. Shown without a stack trace. */
export class StartupError extends Error {}

export function readSettings(environment: NodeJS.ProcessEnv): Settings {
  return {
    port: portOf(environment.PORT),
    dataFolder: environment.DATA_DIR || './data',
    databaseUrl: environment.DATABASE_URL || undefined,
    webFolder: 'dist/web',
    hosts: {
      api: hostOf(environment, 'API_HOST'),
      community: hostOf(environment, 'COMMUNITY_HOST'),
      asset: hostOf(environment, 'ASSET_HOST'),
      update: hostOf(environment, 'UPDATE_HOST'),
      feedback: hostOf(environment, 'FEEDBACK_HOST'),
    },
    chat: chatOf(environment),
    behindProxy: isOn(environment, 'BEHIND_PROXY'),
    wechatTest: isOn(environment, 'WECHAT_TEST'),
  };
}

function chatOf(environment: NodeJS.ProcessEnv): ChatService | undefined {
  const host = hostOf(environment, 'CHAT_HOST');
  if (!host) return undefined;
  const questionsPerHour = Number(environment.CHAT_QUESTIONS || 60);
  if (!(questionsPerHour > 0)) throw new StartupError('CHAT_QUESTIONS must be a number above 0.');
  return {
    host,
    key: environment.CHAT_KEY,
    model: environment.CHAT_MODEL || 'deepseek-chat',
    questionsPerHour,
  };
}

function portOf(text = ''): number {
  if (!text) return 8080;
  const port = Number(text);
  if (Number.isInteger(port) && port >= 0 && port <= 65535) return port;
  throw new StartupError(`PORT must be a number from 0 to 65535, not "${text}".`);
}

function isOn(environment: NodeJS.ProcessEnv, name: string): boolean {
  const text = environment[name] || '0';
  if (text === '0' || text === '1') return text === '1';
  throw new StartupError(`${name} must be 1 or 0, not "${text}".`);
}

/** Returns the URL of a host without a trailing slash. The default scheme is https. */
function hostOf(environment: NodeJS.ProcessEnv, name: string): string | undefined {
  const text = environment[name]?.trim();
  if (!text) return undefined;
  try {
    const url = new URL(/^\w+:\/\//.test(text) ? text : `https://${text}`);
    if (!/^https?:$/.test(url.protocol)) throw new Error('another protocol');
    return url.origin + url.pathname.replace(/\/+$/, '');
  } catch {
    throw new StartupError(`${name} must be a URL like https://api.example.com, not "${text}".`);
  }
}
