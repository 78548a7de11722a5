import { readFileSync } from 'node:fs';
import { renderToStaticMarkup } from 'react-dom/server';
import { createServer, type Plugin } from 'vite';

/**
 * Writes into the page itself what a new user sees first, the application's sign and the terms: they are read while the
 * application is still on its way. Its scripts leave the styles the first place on the line.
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
  readFileSync('public/icons/app.svg', 'utf8').replace('<svg', '$& class="starting" role="img" aria-label="Lumivar"');

/** The dialog's own view, as the browser would draw it. */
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
