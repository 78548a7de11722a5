/** The WeChat application beside this one. A browser cannot reach it. */
export const isWechatInstalled = async () => false;
