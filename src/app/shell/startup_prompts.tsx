import { log } from '../log';
import { hasKeyboard } from '../platform/has_keyboard';
import { copyToLocalStorage } from '../stores/copy_to_local_storage';
import { preferences } from '../stores/preferences';
import { ToastService } from '../ui/toast';
import { promptInstall } from './install_prompt';
import { openDialog } from './open';
import { type OpenAgreement, PrivacyConsentDialog, TERMS_ID } from './privacy_dialog';
import { runUpdateCheck } from './update';

const CONSENT_KEY = 'privacy_agreement_agreed';

async function saveConsent() {
  if (!(await preferences.trySet(CONSENT_KEY, true))) {
    ToastService.error('设备存储空间已满，下次打开时需要再次同意');
  }
}

/**
 * Waits until the user presses a button of the prerendered terms, which can be read as they are.
 */
async function waitForPress(terms: HTMLElement) {
  const isPressed = () => terms.querySelector('[aria-busy]') !== null;
  const root = document.getElementById('root')!;
  terms.hidden = false; // even while a font is still loading
  root.inert = true;
  while (!isPressed()) {
    await new Promise((resolve) => terms.addEventListener('click', resolve, { once: true }));
  }
  root.inert = false;
}

/**
 * Asks for consent to the privacy terms. Only then prompts to install the application, and checks
 * for a newer version.
 */
export async function showStartupPrompts(openAgreement: OpenAgreement) {
  const prerendered = document.getElementById(TERMS_ID);
  if (preferences.getBool(CONSENT_KEY)) prerendered?.remove();
  else {
    if (prerendered) await waitForPress(prerendered);
    // Keyboard users continue in this field after the terms.
    if (hasKeyboard) document.querySelector<HTMLElement>('#root input')?.focus();
    await openDialog(<PrivacyConsentDialog openAgreement={openAgreement} />, {
      label: '隐私保护提示',
      dismissible: false,
      transition: prerendered ? 'none' : 'zoom',
    });
    await saveConsent();
  }
  copyToLocalStorage(CONSENT_KEY, 'yes');
  await promptInstall();
  // The user's records are only on this device, so ask the browser not to evict them. Some browsers
  // ask the user in turn; nothing waits for their choice.
  void globalThis.navigator.storage
    ?.persist?.()
    .catch((error) => log.warn('❌ [Preferences] not persistent', error));
  if (!preferences.isPersistent) {
    ToastService.show('浏览器不允许保存数据，关闭页面后内容会丢失', {
      type: 'warning',
      duration: 'long',
    });
  }
  void runUpdateCheck();
}
