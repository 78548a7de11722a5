import type { ReactNode } from 'react';
import { Card } from '../app/ui/card';
import styles from './festivals_card.module.css';

interface FestivalsCardProps {
  title: ReactNode;
  /** Festivals and observances, those of the main source first. */
  main: readonly string[];
  further?: readonly string[];
  /** Explanation shown above the list. */
  note?: string;
}

/** Lists the festivals and observances of a day. */
export function FestivalsCard({ title, main, further = [], note }: FestivalsCardProps) {
  return (
    <Card title={title}>
      {note && <p className={styles.note}>{note}</p>}
      <ul className={styles.entries}>
        {main.map((text, i) => (
          <li key={i}>{text}</li>
        ))}
        {further.map((text, i) => (
          <li key={`further ${i}`} data-further>
            {text}
          </li>
        ))}
      </ul>
      {main.length + further.length === 0 && <p className={styles.none}>今日无节日</p>}
    </Card>
  );
}
