import { Icon } from '../app/ui/icon';
import { openSearch } from './open_pages';
import styles from './search_box.module.css';

/** Looks like a field and leads to the search; in wide windows it tells of the keys that do the same. */
export const SearchBox = ({ placeholder }: { placeholder: string }) => (
  <button type="button" className={styles.box} onClick={openSearch}>
    <Icon name="search" size={18} />
    <span>{placeholder}</span>
    <kbd>Ctrl K</kbd>
  </button>
);
