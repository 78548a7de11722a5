type Name = 'Chromium' | 'Firefox' | 'WebKit';

export function findBrowser(name: Name): string | undefined;
export function provideBrowser(name: Name): string | undefined;
