/** Whether the user asked the device for little motion. Styles follow by themselves; scripts that move things ask. */
export const prefersReducedMotion = () => matchMedia('(prefers-reduced-motion: reduce)').matches;

/** How a script scrolls to a place. */
export const scrollBehavior = (): ScrollBehavior => (prefersReducedMotion() ? 'instant' : 'smooth');
