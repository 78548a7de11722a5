/**
 * Whether the user prefers reduced motion. Styles respect it by themselves; scripts that animate
 * have to check it.
 */
export const prefersReducedMotion = () => matchMedia('(prefers-reduced-motion: reduce)').matches;

export const scrollBehavior = (): ScrollBehavior => (prefersReducedMotion() ? 'instant' : 'smooth');
