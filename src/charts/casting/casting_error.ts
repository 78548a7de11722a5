export const OUT_OF_RANGE_MESSAGE = '此时间超出可排盘的年代，请另选时间';

/**
 * Why a chart can't be cast, as a message for the user: missing input (`info`) or invalid input
 * (`error`).
 */
export class CastingError extends Error {
  constructor(
    message: string,
    readonly kind: 'info' | 'error',
  ) {
    super(message);
  }
}
