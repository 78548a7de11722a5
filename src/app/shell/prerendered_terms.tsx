import layers from './layers.module.css';
import { PrivacyConsentDialog, TERMS_ID } from './privacy_dialog';

/** The dialog that a first visit begins with, as it is written into index.html, which shows it when all of it is there. */
export const prerenderedTerms = (
  <div id={TERMS_ID} hidden>
    <div className={layers.backdrop} />
    <div className={layers.viewport}>
      <div className={layers.dialog} role="dialog" tabIndex={-1} aria-label="隐私保护提示">
        <PrivacyConsentDialog openAgreement={() => {}} />
      </div>
    </div>
  </div>
);
