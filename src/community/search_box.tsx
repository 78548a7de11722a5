import { Icon } from '../app/ui/icon';
import { openSearch } from './open_pages';
import styles from './search_box.module.css';

/** Looks like a field and leads to the search; in wide windows it tells of the keys that do the same. */
export const SearchBox = ({ hint }: { hint: string }) => (
  <button type="button" className={styles.box} onClick={openSearch}>
    <Icon name="search" size={18} />
    <span>{hint}</span>
    <kbd>Ctrl K</kbd>
  </button>
);
