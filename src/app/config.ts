/**
 * What differs between installations. The hosts are paths of our own server, which forwards them or answers itself,
 * so that the browser speaks to one origin only.
 */
export const config = {
  apiBase: '/api',
  communityBase: '/community/api',
  assetBase: '/files',
  aiBase: '/ai',
  feedbackBase: '/feedback',
  /** How the servers name the same files among themselves. */
  objectStoreBase: import.meta.env?.VITE_OBJECT_STORE ?? '',
  updateBase: '/update',
  version: import.meta.env?.VITE_VERSION ?? '0.1.0',
  build: import.meta.env?.VITE_BUILD ?? '1',
  /** Origins of web pages that may open pages and show messages here, separated by blanks. */
  trustedOrigins: (import.meta.env?.VITE_WEB_ORIGINS ?? '').split(' ').filter(Boolean),
  productSite: import.meta.env?.VITE_PRODUCT_SITE ?? '',
  /** Where the pages of courses stand: the product site, or else the demonstration on our own server. */
  shopSite: import.meta.env?.VITE_SHOP_SITE || import.meta.env?.VITE_PRODUCT_SITE || '',
  /** What "立即联系" opens; without it there is no such button. */
  contactUrl: import.meta.env?.VITE_CONTACT_URL ?? '',
  /** Whom 鸣谢清单 thanks, separated by "、"; without them there is no such page. */
  contributors: (import.meta.env?.VITE_CONTRIBUTORS ?? '').split('、').filter(Boolean),
  /** Phone numbers, separated by blanks, whose owners aren't shown the companion camp. */
  hiddenCampPhones: (import.meta.env?.VITE_HIDDEN_CAMP_PHONES ?? '').split(' ').filter(Boolean),
  /** The account that publishes for the application; nobody needs to follow it. */
  featuredAccount: import.meta.env?.VITE_FEATURED_ACCOUNT ?? '0',
  /** The word that opens 九宫法 in a chart of 小六壬. */
  ninePalacesWord: import.meta.env?.VITE_NINE_PALACES_WORD ?? 'qomtev',
  /** Read when it is asked for: the browser takes its time to open this storage. */
  get debug(): boolean {
    try {
      return localStorage.getItem('debug') === 'on';
    } catch {
      return false;
    }
  },
};
