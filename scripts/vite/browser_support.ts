import type { Plugin } from 'postcss';

/** The oldest supported browsers. In older ones, index.html shows a message. */
export const MIN_BROWSER_VERSIONS = {
  chrome: 111,
  edge: 111,
  firefox: 121,
  safari: 16.4,
  ios: 16.4,
};

/**
 * Adds `::-webkit-scrollbar` rules to `scrollbar-width: none`, which Chrome and Safari don't
 * support before 2024.
 */
export const scrollbarWidthFallback: Plugin = {
  postcssPlugin: 'hidden-scrollbars',
  OnceExit(sheet, { rule, decl }) {
    sheet.walkDecls('scrollbar-width', ({ value, parent, source }) => {
      const nodes = [decl({ prop: 'display', value: 'none', source })];
      if (value === 'none') {
        parent!.append(rule({ selector: '&::-webkit-scrollbar', nodes, source }));
      }
    });
  },
};
