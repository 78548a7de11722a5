import layers from './layers.module.css';
import { PrivacyConsentDialog, TERMS_ID } from './privacy_dialog';

/**
 * The privacy dialog of the first visit as prerendered into index.html, which shows it once it is
 * complete.
 */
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
