import { autorun } from 'mobx';
import { pages } from './pages';
import { TABS } from './tab_icons';

export const sectionName = () =>
  pages.section === 'settings'
    ? '设置'
    : TABS.find(({ section }) => section === pages.section)?.label;

/** Names the window after its page, for the browser's tabs and history and for screen readers. */
export function syncDocumentTitle() {
  const product = document.title;
  autorun(() => {
    const page = [...pages.openPages, ...pages.openOverlays].findLast(
      ({ kind }) => kind === 'page',
    );
    const shown = page ? page.title : sectionName();
    document.title = shown ? `${shown} - ${product}` : product;
  });
}
