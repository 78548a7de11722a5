import type { Plugin } from 'postcss';

/** The oldest browsers that the application works in; index.html says so to older ones. */
export const MIN_BROWSER_VERSIONS = { chrome: 111, edge: 111, firefox: 121, safari: 16.4, ios: 16.4 };

/** Hides scroll bars in the way of Chrome and Safari before 2024, too, wherever `scrollbar-width: none` does. */
export const hiddenScrollbars: Plugin = {
  postcssPlugin: 'hidden-scrollbars',
  OnceExit(sheet, { rule, decl }) {
    sheet.walkDecls('scrollbar-width', ({ value, parent, source }) => {
      const nodes = [decl({ prop: 'display', value: 'none', source })];
      if (value === 'none') parent!.append(rule({ selector: '&::-webkit-scrollbar', nodes, source }));
    });
  },
};
