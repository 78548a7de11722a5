import 'react';

declare module 'react' {
  /** Elements take variables for their style sheet among their styles. */
  interface CSSProperties {
    [variable: `--${string}`]: string | number | undefined;
  }
}
