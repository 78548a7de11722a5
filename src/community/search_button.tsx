import { Icon } from '../app/ui/icon';
import { openSearch } from './open_pages';
import styles from './search_button.module.css';

/**
 * Looks like a field and opens the search page. In wide windows, it shows the keyboard shortcut.
 */
export const SearchButton = ({ placeholder }: { placeholder: string }) => (
  <button type="button" className={styles.box} onClick={openSearch}>
    <Icon name="search" size={18} />
    <span>{placeholder}</span>
    <kbd>Ctrl K</kbd>
  </button>
);
