import type { ReactNode } from 'react';
import { Card } from '../../app/ui/card';
import styles from './hexagram_text.module.css';

interface HexagramTextProps {
  /** Selects the hexagram, if there are several. */
  choice?: ReactNode;
  title: string;
  /** The verses of the hexagram and its lines, one per line. */
  text: string;
}

export const HexagramText = ({ choice, title, text }: HexagramTextProps) => (
  <Card>
    {choice}
    <section className={styles.text} aria-live="polite">
      <h2>{title}</h2>
      <p>{text}</p>
    </section>
  </Card>
);
