/*
 * Draws the wheels of the picker from a DateTimePickerPanelState and reports each turn back to it.
 * For dates, solarWheels or lunarWheels translates between wheel rows, which start at 0, and the
 * values of the calendar, and DateWheels adds the time. For pillars, a wheel per stem and one per
 * branch select a pair, and PossibleTimes lists the moments that the state found for them. No
 * selection is stored here: a row is derived from the state on each render, so corrections made by
 * the state, such as a shortened day, show up in the wheels.
 */
import { observer } from 'mobx-react-lite';
import { BRANCHES, STEMS } from '../calendar_core/core/cycle';
import { LUNAR_DAY_NAMES } from '../calendar_core/core/lunar_date';
import { twoDigits } from '../calendar_core/core/numbers';
import { lunarMonthNameWithLeap } from '../calendar_core/core/text';
import styles from './picker.module.css';
import { type DateTimePickerPanelState, PILLAR_NAMES, YEAR_ROW_COUNT } from './picker_state';
import { pairsOfStem } from './pillar_times';
import { WheelColumn } from './wheel_column';

/**
 * Passed on to each date, time and pillar wheel as it is, so its fields must be props of
 * WheelColumn.
 */
export interface WheelStyle {
  rowHeight: number;
  height: number;
  fontSize: number;
  magnification?: number;
  arrows?: boolean;
}

export interface WheelsProps {
  state: DateTimePickerPanelState;
  wheelStyle: WheelStyle;
  /** Shows all wheels in one row instead of two. */
  oneRow?: boolean;
}

export const DateWheels = observer(function DateWheels({ state, wheelStyle, oneRow }: WheelsProps) {
  // Both functions return the same shape. The year has no count or text, since these are the same
  // in both calendars and are given below.
  const date = state.mode === 'lunar' ? lunarWheels(state) : solarWheels(state);
  // Screen readers get the number with its unit, for example 5时, while the wheel shows the number
  // alone. For hours, minutes and seconds the row is the value itself, as they start at 0.
  const unit = (name: string) => (row: number) => `${row}${name}`;
  // In one row, 5 is shown as 05.
  const time = (value: number) => (oneRow ? twoDigits(value) : String(value));
  return (
    <div className={styles.wheels} data-one-row={oneRow || undefined}>
      <div className={styles.row}>
        <WheelColumn
          label="年"
          {...wheelStyle}
          {...date.year}
          count={YEAR_ROW_COUNT}
          text={(row) => String(row + 1)}
        />
        <WheelColumn label="月" {...wheelStyle} {...date.month} />
        <WheelColumn label="日" {...wheelStyle} {...date.day} />
      </div>
      <div className={styles.row}>
        <WheelColumn
          label="时"
          {...wheelStyle}
          count={24}
          row={state.hour}
          text={time}
          spoken={unit('时')}
          rowOfNumber={Number}
          onChange={(hour) => state.selectTime({ hour })}
        />
        <WheelColumn
          label="分"
          {...wheelStyle}
          count={60}
          row={state.minute}
          text={time}
          spoken={unit('分')}
          rowOfNumber={Number}
          onChange={(minute) => state.selectTime({ minute })}
        />
        <WheelColumn
          label="秒"
          {...wheelStyle}
          count={60}
          row={state.second}
          text={time}
          spoken={unit('秒')}
          rowOfNumber={Number}
          onChange={(second) => state.selectTime({ second })}
        />
      </div>
    </div>
  );
});

/**
 * The select function is taken off the state and called on its own, here and in lunarWheels, so it
 * must be bound to its instance.
 */
function solarWheels({ solar, solarDays, selectSolar }: DateTimePickerPanelState) {
  return {
    year: {
      row: solar.year - 1,
      spoken: (row: number) => `${row + 1}年`,
      // The last two rows stand for years 10000 and 10001. The state limits them to 9999, which
      // puts the wheel back to row 9998.
      onChange: (row: number) => selectSolar({ year: row + 1 }),
    },
    month: {
      count: 12,
      row: solar.month - 1,
      text: (row: number) => String(row + 1),
      spoken: (row: number) => `${row + 1}月`,
      onChange: (row: number) => selectSolar({ month: row + 1 }),
    },
    day: {
      count: solarDays.length,
      row: solarDays.indexOf(solar.day),
      // Rows index the list of existing days instead of being the day minus one. In October 1582
      // the 4th is followed by the 15th, so row 4 is day 15.
      text: (row: number) => String(solarDays[row]),
      spoken: (row: number) => `${solarDays[row]}日`,
      // A typed day that the month lacks gives -1, for example 10 in October 1582.
      rowOfNumber: (day: number) => solarDays.indexOf(day),
      onChange: (row: number) => selectSolar({ day: solarDays[row] }),
    },
  };
}

function lunarWheels({
  lunar,
  lunarMonths,
  lunarMonthIndex,
  lunarDayCount,
  selectLunar,
}: DateTimePickerPanelState) {
  return {
    year: {
      row: Math.max(0, lunar.year - 1),
      spoken: (row: number) => `农历${row + 1}年`,
      onChange: (row: number) => selectLunar({ year: row + 1 }),
    },
    month: {
      count: lunarMonths.length,
      row: lunarMonthIndex,
      // Leap months have rows of their own and negative numbers, so a row isn't the month minus
      // one. With -6 after 6, month 7 is in row 7.
      text: (row: number) => lunarMonthNameWithLeap(lunarMonths[row].signedMonth),
      spoken: (row: number) => `${lunarMonthNameWithLeap(lunarMonths[row].signedMonth)}月`,
      // A typed number is positive, so it finds the regular month; 6 selects month 6 and not its
      // leap month.
      rowOfNumber: (month: number) =>
        lunarMonths.findIndex(({ signedMonth }) => signedMonth === month),
      // The sign has to be passed on, as it is all that distinguishes a leap month. The state then
      // shortens the day if the new month lacks it.
      onChange: (row: number) => selectLunar({ month: lunarMonths[row].signedMonth }),
    },
    day: {
      count: lunarDayCount,
      row: lunar.day - 1,
      text: (row: number) => LUNAR_DAY_NAMES[row],
      onChange: (row: number) => selectLunar({ day: row + 1 }),
    },
  };
}

export const PillarWheels = observer(function PillarWheels({
  state,
  wheelStyle,
  oneRow,
}: WheelsProps) {
  // A stem wheel offers all stems. Only half of the branches pair with a given stem, so selectStem
  // may also have to change the branch.
  const stems = state.pillars.map(({ stem }, index) => (
    <WheelColumn
      key={`${index}stem`}
      label={`${PILLAR_NAMES[index]}干`}
      {...wheelStyle}
      count={STEMS.length}
      row={stem.index}
      text={(row) => STEMS[row]}
      onChange={(row) => state.selectStem(index, row)}
    />
  ));
  const branches = state.pillars.map(({ stem, branch }, index) => {
    // Rows are the six pairs of this stem, not the twelve branches. For stem 0 they have branches
    // 0, 2, 4, 6, 8 and 10, so typing 3 means branch 2 and selects row 1, while typing 2 means
    // branch 1 and gives -1. The current row is found by comparing branches by identity, which
    // requires one shared object per branch.
    const pairs = pairsOfStem(stem.index);
    return (
      <WheelColumn
        key={`${index}branch`}
        label={`${PILLAR_NAMES[index]}支`}
        {...wheelStyle}
        count={pairs.length}
        row={pairs.findIndex((pair) => pair.branch === branch)}
        text={(row) => pairs[row].branch.name}
        rowOfNumber={(number) =>
          number <= BRANCHES.length
            ? pairs.findIndex((pair) => pair.branch.index === number - 1)
            : -1
        }
        onChange={(row) => state.selectPillar(index, pairs[row])}
      />
    );
  });
  // One row groups each stem with its branch, two rows put the stems first and the branches below.
  return (
    <div className={styles.wheels} data-one-row={oneRow || undefined}>
      {oneRow ? (
        stems.map((stem, index) => (
          <div key={PILLAR_NAMES[index]} className={styles.pillar}>
            {stem}
            {branches[index]}
          </div>
        ))
      ) : (
        <>
          <div className={styles.row}>{stems}</div>
          <div className={styles.row}>{branches}</div>
        </>
      )}
    </div>
  );
});

/** Wheel of the times that match the pillars. */
export const PossibleTimes = observer(function PossibleTimes({
  state,
}: Pick<WheelsProps, 'state'>) {
  const { possibleTimes } = state;
  // Many combinations of pillars match no time. The state then has no moment either, and
  // confirming shows the same message.
  if (!possibleTimes.length) return <p className={styles.none}>{NO_MATCHING_TIME}</p>;
  // Rows are indexes into the state's list, and the selected one is the moment that gets
  // confirmed. The size is fixed here, whichever shell contains the wheel.
  return (
    <WheelColumn
      label="对应时间"
      hideLabel
      rowHeight={34}
      height={100}
      fontSize={14}
      count={possibleTimes.length}
      row={state.selectedTime}
      text={(row) => possibleTimes[row].secondText}
      onChange={state.selectPossibleTime}
    />
  );
});

export const NO_MATCHING_TIME = '该八字组合无效或无对应时间';
