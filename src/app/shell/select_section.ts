import { haptic } from '../platform/haptic';
import { pages, type ShellSection } from './pages';

/** What a tap on a tab does. */
export function selectSection(section: ShellSection) {
  haptic('light');
  pages.selectSection(section);
}
