import { readFileSync } from 'node:fs';
import { renderToStaticMarkup } from 'react-dom/server';
import { createServer, type Plugin } from 'vite';

/**
 * Prerenders what a new user sees first, the logo and the terms, into index.html, so that they can
 * be read while the application loads. Gives scripts a low priority, so that styles load first.
 */
export function prerenderFirstScreen(): Plugin {
  return {
    name: 'prerender-first-screen',
    apply: 'build',
    async transformIndexHtml(page) {
      const terms = await renderTerms();
      return page
        .replace(/<img class="starting".*?>/, inlineLogo)
        .replace('<!-- terms -->', () => terms)
        .replaceAll('<script type="module"', '$& fetchpriority="low"');
    },
  };
}

const inlineLogo = () =>
  readFileSync('public/icons/app.svg', 'utf8').replace(
    '<svg',
    '$& class="starting" role="img" aria-label="Lumivar"',
  );

/** Renders the dialog's own component to HTML. */
async function renderTerms() {
  const vite = await createServer({
    configFile: false,
    appType: 'custom',
    server: { middlewareMode: true, hmr: false, ws: false, watch: null },
    optimizeDeps: { noDiscovery: true },
  });
  try {
    const { prerenderedTerms } = await vite.ssrLoadModule('/src/app/shell/prerendered_terms.tsx');
    return renderToStaticMarkup(prerenderedTerms);
  } finally {
    await vite.close();
  }
}
