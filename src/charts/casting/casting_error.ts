export const OUT_OF_RANGE_MESSAGE = '此时间超出可排盘的年代，请另选时间';

/** Why a chart can't be cast, in words for the user: a hint at what is still to be entered, or an error in it. */
export class CastingError extends Error {
  constructor(
    message: string,
    readonly kind: 'info' | 'error',
  ) {
    super(message);
  }
}
