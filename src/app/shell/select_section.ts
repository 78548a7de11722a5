import { haptic } from '../platform/haptic';
import { pages, type ShellSection } from './pages';

/** Handles a tap on a tab. */
export function selectSection(section: ShellSection) {
  haptic('light');
  pages.selectSection(section);
}
