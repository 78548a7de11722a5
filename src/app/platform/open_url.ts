/** Opens a web address outside the application. False for an address that is not one. */
export function openUrl(address: string): boolean {
  const url = URL.parse(address);
  if (url?.protocol !== 'https:' && url?.protocol !== 'http:') return false;
  window.open(url, '_blank', 'noopener');
  return true;
}
