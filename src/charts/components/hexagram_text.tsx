import type { ReactNode } from 'react';
import { Card } from '../../app/ui/card';
import styles from './hexagram_text.module.css';

interface HexagramTextProps {
  /** Which hexagram is read, where there are several. */
  choice?: ReactNode;
  title: string;
  /** The verse of the hexagram and those of its lines, a line each. */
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
