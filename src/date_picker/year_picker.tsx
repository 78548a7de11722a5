import { type FormEvent, useRef, useState } from 'react';
import { useClose } from '../app/shell/layers';
import { Button } from '../app/ui/button';
import { Icon } from '../app/ui/icon';
import { MAX_YEAR } from '../calendar_core/core/solar_date';
import styles from './picker.module.css';
import { YEAR_ROW_COUNT } from './picker_state';
import { useAutoFocusWheel, WheelColumn } from './wheel_column';

export function YearPickerDialog({ initial }: { initial: number }) {
  const [year, setYear] = useState(initial);
  const close = useClose();
  const dialog = useRef<HTMLFormElement>(null);
  useAutoFocusWheel(dialog);
  const submit = (event: FormEvent) => {
    event.preventDefault();
    close(year);
  };
  return (
    <form
      ref={dialog}
      className={styles.panel}
      style={{ '--width': '320px' }}
      data-size="simple"
      onSubmit={submit}
    >
      <div className={styles.head}>
        <Icon name="calendar" size={26} />
        <h2>选择年份</h2>
      </div>
      <WheelColumn
        label="年"
        hideLabel
        rowHeight={40}
        height={200}
        fontSize={20}
        magnification={1.2}
        count={YEAR_ROW_COUNT}
        row={year - 1}
        text={(row) => String(row + 1)}
        spoken={(row) => `${row + 1}年`}
        onChange={(row) => setYear(Math.min(row + 1, MAX_YEAR))}
      />
      <div className={styles.buttons}>
        <Button variant="primary" type="submit">
          确定
        </Button>
        <Button onClick={() => close()}>取消</Button>
      </div>
    </form>
  );
}
