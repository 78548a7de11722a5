/** Whether something open would be lost with the window: asks those whom the browser asks before it closes. */
export const hasUnsaved = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }));
