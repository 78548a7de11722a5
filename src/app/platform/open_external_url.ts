import { parseUrl } from './parse_url';

/** Opens a web page outside the application. Returns false if the URL is invalid. */
export function openExternalUrl(text: string): boolean {
  const url = parseUrl(text);
  if (url?.protocol !== 'https:' && url?.protocol !== 'http:') return false;
  window.open(url, '_blank', 'noopener');
  return true;
}
