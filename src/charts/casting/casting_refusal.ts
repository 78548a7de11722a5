/** Why a chart can't be cast, in words for the user: a hint at what is still to be entered, or an error in it. */
export class CastingRefusal extends Error {
  constructor(
    message: string,
    readonly kind: 'info' | 'error',
  ) {
    super(message);
  }
}
