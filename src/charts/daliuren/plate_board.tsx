import type { DaliurenPlateCell } from './engine/chart_data';
import styles from './plate_board.module.css';

type Places = readonly DaliurenPlateCell[];

/**
 * 天地盘: the places of the twelve earth branches around a square, each showing what is over it.
 */
export function PlateBoard({ places, sanGong }: { places: Places; sanGong: boolean }) {
  return (
    <div className={styles.board} aria-hidden>
      {sanGong ? <SanGongPlate places={places} /> : <RingPlate places={places} />}
    </div>
  );
}

/** From the inside out: heaven branch, general and stem. */
const RingPlate = ({ places }: { places: Places }) => (
  <div className={styles.rings}>
    {places.map(({ dizhi, guishen, tiangan, iskongwang }, place) => {
      const { column, row, outwards } = placeOnSquare(place);
      const cell = (steps: number) => ({
        gridArea: `${row + 3 + steps * outwards.y} / ${column + 3 + steps * outwards.x}`,
      });
      return (
        <div key={dizhi}>
          <b style={cell(0)} data-void={iskongwang || undefined}>
            {dizhi}
          </b>
          <span style={cell(1)}>{guishen}</span>
          <span style={cell(2)}>{tiangan}</span>
        </div>
      );
    })}
  </div>
);

const SanGongPlate = ({ places }: { places: Places }) => (
  <div className={styles.palaces}>
    {places.map(({ dizhi, guishen, tiangan, iskongwang }, place) => {
      const { column, row } = placeOnSquare(place);
      return (
        <div key={dizhi} style={{ gridArea: `${row + 1} / ${column + 1}` }}>
          <b data-void={iskongwang || undefined}>{dizhi}</b>
          <span>{guishen}</span>
          <span>{tiangan}</span>
        </div>
      );
    })}
  </div>
);

/** Returns a place's cell on the edge of a 4×4 square, and the direction that leads outwards. */
function placeOnSquare(place: number) {
  if (place < 4) return { column: place, row: 0, outwards: { x: 0, y: -1 } };
  if (place > 7) return { column: place - 8, row: 3, outwards: { x: 0, y: 1 } };
  const row = place < 6 ? 1 : 2;
  const isLeft = place % 2 === 0;
  return isLeft
    ? { column: 0, row, outwards: { x: -1, y: 0 } }
    : { column: 3, row, outwards: { x: 1, y: 0 } };
}
