type Name = 'Chromium' | 'Firefox' | 'WebKit';

export function findBrowser(name: Name): string | undefined;
export function ensureBrowser(name: Name): string | undefined;
