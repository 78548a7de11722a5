import type { ComponentProps } from 'react';
import styles from './autosize_text_area.module.css';

type Props = ComponentProps<'textarea'> & { value: string };

/**
 * A text area as high as its text, in every browser: a hidden copy of the text defines the height.
 */
export function AutosizeTextArea({ className, ...field }: Props) {
  return (
    <div className={`${styles.place} ${className}`} data-text={field.value}>
      <textarea rows={1} {...field} />
    </div>
  );
}
