/** Settings compiled into the application. The server, which also uses this module, has none. */
const env = (import.meta.env ?? {}) as Record<string, string | undefined>;

/**
 * Settings of an installation. The hosts are paths on our own server, which forwards requests or
 * answers them itself, so that the browser connects to a single origin.
 */
export const config = {
  apiBase: '/api',
  communityBase: '/community/api',
  assetBase: '/files',
  aiBase: '/ai',
  feedbackBase: '/feedback',
  /** How the servers refer to the same files among themselves. */
  objectStoreBase: env.VITE_OBJECT_STORE ?? '',
  updateBase: '/update',
  version: env.VITE_VERSION ?? '0.1.0',
  build: env.VITE_BUILD ?? '1',
  /** Origins of web pages that may open pages and show messages here, separated by spaces. */
  trustedOrigins: (env.VITE_WEB_ORIGINS ?? '').split(' ').filter(Boolean),
  productSite: env.VITE_PRODUCT_SITE ?? '',
  /** Site with the course pages: the product site, or else the demonstration on our own server. */
  shopSite: env.VITE_SHOP_SITE || env.VITE_PRODUCT_SITE || '',
  /** URL that "立即联系" opens. The button is hidden if empty. */
  contactUrl: env.VITE_CONTACT_URL ?? '',
  /** Names listed in 鸣谢清单, separated by "、". The page is hidden if empty. */
  contributors: (env.VITE_CONTRIBUTORS ?? '').split('、').filter(Boolean),
  /** Phone numbers of users who don't see the companion camp, separated by spaces. */
  hiddenCampPhones: (env.VITE_HIDDEN_CAMP_PHONES ?? '').split(' ').filter(Boolean),
  /** Account that publishes for the application. Users don't need to follow it. */
  featuredAccount: env.VITE_FEATURED_ACCOUNT ?? '0',
  /** Word that opens 九宫法 in a chart of 小六壬. */
  ninePalacesWord: env.VITE_NINE_PALACES_WORD ?? 'qomtev',
  /** Read on demand, because opening local storage takes the browser some time. */
  get debug(): boolean {
    try {
      return localStorage.getItem('debug') === 'on';
    } catch {
      return false;
    }
  },
};
