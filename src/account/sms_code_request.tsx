import { observer } from 'mobx-react-lite';
import type { Lifetime } from '../app/lifetime';
import { showErrorByCode } from '../app/net/error_text';
import { PendingRequests } from '../app/net/pending_requests';
import { observe } from '../app/observe';
import { focusableWhenDisabled } from '../app/ui/button';
import { ToastService } from '../app/ui/toast';
import { ResendCountdown } from './resend_countdown';
import styles from './sms_code_request.module.css';

/** Requests SMS codes, at most one a minute. */
export class SmsCodeRequest {
  readonly countdown: ResendCountdown;
  private readonly requests = new PendingRequests();

  constructor(private readonly life: Lifetime) {
    this.countdown = new ResendCountdown(life);
    observe(this);
  }

  get isReady() {
    return !this.requests.isPending('ask') && !this.countdown.isRunning;
  }

  /** `send` resolves to false if the user canceled before anything was sent. */
  async send(
    send: () => Promise<unknown>,
    successMessage: string,
    onError: (error: unknown) => void = showErrorByCode,
  ) {
    if (!this.isReady) return;
    const task = async () => {
      if ((await send()) === false || this.life.ended) return;
      this.countdown.start();
      ToastService.success(successMessage);
    };
    await this.requests.run('ask', task, (error) => {
      if (!this.life.ended) onError(error);
    });
  }
}

interface SendCodeButtonProps {
  request: SmsCodeRequest;
  onClick: () => void;
  children?: string;
  /** Follows the remaining seconds. */
  unit?: string;
}

export const SendCodeButton = observer(function SendCodeButton(props: SendCodeButtonProps) {
  const { request, onClick, children = '获取验证码', unit = 's' } = props;
  const { isRunning, secondsLeft } = request.countdown;
  return (
    <button
      type="button"
      className={styles.send}
      {...focusableWhenDisabled(!request.isReady, onClick)}
    >
      {isRunning ? `${secondsLeft}${unit}` : children}
    </button>
  );
});
