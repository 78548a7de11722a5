import { haptic } from '../platform/haptic';
import { navigator, type ShellSection } from './navigator';

/** What a tap on a tab does. */
export function selectSection(section: ShellSection) {
  haptic('light');
  navigator.selectSection(section);
}
