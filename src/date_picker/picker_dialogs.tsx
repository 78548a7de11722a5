/*
 * Renders the date-time picker in two shells, a dialog in three sizes and a bottom sheet, around
 * the same wheels. Each shell creates one DateTimePickerPanelState and passes it down, so a turned
 * wheel, a typed or pasted date and a fetched solar time all end up in the same state. Typed and
 * pasted dates go through applyInput, which reports errors as toasts. Both shells finish in
 * confirm, which reads the moment from the state and hands it to close; cancelling calls close
 * without a value.
 */
import { observer } from 'mobx-react-lite';
import { type FormEvent, type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { Lifetime } from '../app/lifetime';
import { useClose } from '../app/shell/layers';
import { Button } from '../app/ui/button';
import { Icon } from '../app/ui/icon';
import { prefersReducedMotion } from '../app/ui/reduced_motion';
import { ToastService } from '../app/ui/toast';
import { useScreen } from '../app/ui/use_screen';
import type { LocalDateTime } from '../calendar_core/core/local_date_time';
import { confirmUnlikelyYear } from './confirm_unlikely_year';
import { FORMAT_MESSAGE, type ParsedDateTime } from './date_parser';
import { fetchCurrentTrueSolarTime } from './device_solar_time';
import styles from './picker.module.css';
import { defaultCalendarMode } from './picker_settings';
import {
  CALENDAR_MODES,
  type CalendarMode,
  DateTimePickerPanelState,
  type PickerPurpose,
} from './picker_state';
import {
  DateWheels,
  NO_MATCHING_TIME,
  PillarWheels,
  PossibleTimes,
  type WheelStyle,
  type WheelsProps,
} from './picker_wheels';
import { SheetHandle } from './sheet_handle';
import { focusFirstWheel, useAutoFocusWheel } from './wheel_column';

interface PickerProps {
  initial: LocalDateTime;
  /**
   * 'birth' makes confirm check an unlikely year, 'plan' hides the solar time button, and
   * 'almanac' makes the state read typed dates as upcoming ones.
   */
  purpose?: PickerPurpose;
}

/**
 * Full names, also used for the chip's accessible label when the simple dialog shows only 阳 or 阴.
 */
const MODE_NAMES: Record<CalendarMode, string> = { solar: '阳历', lunar: '阴历', ganZhi: '干支' };

/** Layout of the picker dialog by size. */
const DIALOGS = {
  simple: {
    width: 360,
    modeNames: { solar: '阳', lunar: '阴', ganZhi: '干支' },
    wheels: { rowHeight: 32, height: 96, fontSize: 16, magnification: 1.2 },
  },
  compact: {
    width: 500,
    modeNames: MODE_NAMES,
    wheels: { rowHeight: 32, height: 88, fontSize: 16, magnification: 1.2, arrows: true },
  },
  standard: {
    width: 500,
    modeNames: MODE_NAMES,
    wheels: { rowHeight: 36, height: 100, fontSize: 18, arrows: true },
  },
} satisfies Record<
  string,
  { width: number; modeNames: Record<CalendarMode, string>; wheels: WheelStyle }
>;

/** Date-time picker in a dialog. A chip in the header changes the calendar. */
export const DateTimePickerPanel = observer(function DateTimePickerPanel({
  initial,
  purpose,
  size,
}: PickerProps & { size: keyof typeof DIALOGS }) {
  // If the default calendar is the pillars, the constructor also fills the pillars and their
  // possible times, so the wheels have rows on the first render.
  const state = useScreen(
    () => new DateTimePickerPanelState(initial, defaultCalendarMode(), purpose),
  );
  const close = useClose();
  // The pillar view has other content than the date wheels, so the mode is what triggers the
  // height animation. The returned ref must be attached to the form, and the keyboard handling
  // uses it too.
  const panel = useAnimatedHeight(state.mode);
  useKeyboard(panel, state);
  const { width, modeNames, wheels } = DIALOGS[size];
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and leave the page.
    event.preventDefault();
    void confirm(state, close);
  };
  return (
    <form
      ref={panel}
      className={styles.panel}
      style={{ '--width': `${width}px` }}
      data-size={size}
      onSubmit={submit}
    >
      <div className={styles.head}>
        <Icon name="calendar" size={26} />
        <h2>选择日期时间</h2>
        <button
          type="button"
          className={styles.chip}
          aria-label={`历法：${MODE_NAMES[state.mode]}`}
          onClick={state.cycleMode}
        >
          {modeNames[state.mode]}
        </button>
      </div>
      <div className={styles.body}>
        <PickerBody state={state} wheelStyle={wheels} />
      </div>
      {state.mode !== 'ganZhi' && (
        <p className={styles.keys}>可键入数字或粘贴日期，退格更正，Tab 换到下一项，回车确定</p>
      )}
      <div className={styles.buttons}>
        <Button variant="primary" type="submit">
          确定
        </Button>
        <Button onClick={() => close()}>取消</Button>
      </div>
      <TrueSolarTimeButton state={state} />
    </form>
  );
});

const SHEET_WHEELS: WheelStyle = { rowHeight: 44, height: 204, fontSize: 16 };

/** Date-time picker in a bottom sheet. Tabs change the calendar, and a date can be typed. */
export const DateTimePickerSheet = observer(function DateTimePickerSheet({
  initial,
  purpose,
}: PickerProps) {
  const state = useScreen(
    () => new DateTimePickerPanelState(initial, defaultCalendarMode(), purpose),
  );
  const close = useClose();
  // Refers to the form around the wheels only. The text field has a form of its own, so Enter
  // there jumps to the typed date instead of confirming the sheet.
  const wheels = useRef<HTMLFormElement>(null);
  useKeyboard(wheels, state);
  // Returns true if nothing is left to apply or the text was applied, and false if it is invalid.
  // In the last case a toast has already told the user why.
  const applyTyped = () =>
    !state.typedText || state.mode === 'ganZhi' || applyInput(state, state.parsedInput);
  // The button in the bar calls this without an event, the form around the wheels with one.
  const accept = (event?: FormEvent) => {
    event?.preventDefault();
    // The text has to be applied first, because confirm reads the moment from the state when it is
    // called. An invalid text keeps the sheet open.
    if (applyTyped()) void confirm(state, close);
  };
  const changeMode = (mode: CalendarMode) => {
    // The text field isn't rendered for pillars, so an invalid text would stay behind unseen. The
    // change of calendar is refused until it is corrected or removed.
    if (mode === 'ganZhi' && !applyTyped()) return;
    // Has to be asked before the state changes its mode, which clears a text that the wheels
    // already show. A date parsed with a note doesn't count as applied; it is parsed again in the
    // new calendar.
    if (state.isInputApplied && mode !== state.mode) {
      ToastService.info(`已换算为${MODE_NAMES[mode]}`);
    }
    state.changeMode(mode);
  };
  return (
    <div className={styles.sheet}>
      <SheetHandle />
      <div className={styles.bar}>
        <button type="button" onClick={() => close()}>
          取消
        </button>
        <ModeTabs mode={state.mode} onChange={changeMode} />
        <button type="button" onClick={() => accept()}>
          确定
        </button>
      </div>
      {state.mode !== 'ganZhi' && <TypedEntry state={state} />}
      <form ref={wheels} className={styles.all} onSubmit={accept}>
        <PickerBody state={state} wheelStyle={SHEET_WHEELS} oneRow />
      </form>
      <TrueSolarTimeButton state={state} />
    </div>
  );
});

/**
 * Four pillars recur, so they don't determine a moment by themselves. In that mode the state takes
 * its moment from the list in PossibleTimes, which is why that wheel belongs to the body.
 */
const PickerBody = observer(function PickerBody(props: WheelsProps) {
  if (props.state.mode !== 'ganZhi') return <DateWheels {...props} />;
  return (
    <>
      <PillarWheels {...props} />
      <PossibleTimes state={props.state} />
    </>
  );
});

function ModeTabs({
  mode,
  onChange,
}: {
  mode: CalendarMode;
  onChange: (mode: CalendarMode) => void;
}) {
  // The stylesheet gets the position of the selected tab as --at, for example 1 for the lunar
  // calendar, so the order of the buttons must remain that of CALENDAR_MODES.
  return (
    <fieldset
      className={styles.tabs}
      aria-label="历法"
      style={{ '--at': CALENDAR_MODES.indexOf(mode) }}
    >
      {CALENDAR_MODES.map((item) => (
        <button
          key={item}
          type="button"
          aria-pressed={item === mode}
          onClick={() => onChange(item)}
        >
          {MODE_NAMES[item]}
        </button>
      ))}
    </fieldset>
  );
}

/**
 * Each change of the text already moves the wheels if it can be parsed. Submitting makes this
 * final: it clears the field and shows a message.
 */
const TypedEntry = observer(function TypedEntry({ state }: { state: DateTimePickerPanelState }) {
  const submit = (event: FormEvent) => {
    event.preventDefault();
    // If the text is invalid, it stays in the field to be corrected, since only a successful
    // application clears it.
    applyInput(state, state.parsedInput, JUMPED_MESSAGE);
  };
  const placeholder = `${state.mode === 'lunar' ? '阴历：' : ''}年月日时分秒，如 20250410`;
  return (
    <form className={styles.typed} onSubmit={submit}>
      <Icon name="edit" size={18} />
      <input
        value={state.typedText}
        onChange={(event) => state.setTypedText(event.target.value)}
        inputMode="numeric"
        enterKeyHint="go"
        placeholder={placeholder}
        aria-label={placeholder}
      />
      <button type="submit">跳转</button>
    </form>
  );
});

const JUMPED_MESSAGE = '已跳转到指定时间';

/** Focuses the first wheel for typing whenever a calendar is shown, and accepts pasted dates. */
function useKeyboard(wheels: RefObject<HTMLFormElement | null>, state: DateTimePickerPanelState) {
  useAutoFocusWheel(wheels, state.mode);
  useEffect(() => {
    const paste = ({ target, clipboardData }: ClipboardEvent) => {
      // The field for typing handles its own paste through onChange. Handling it here as well
      // would apply the text twice.
      if (target instanceof HTMLInputElement) return;
      (document.activeElement as HTMLElement).blur(); // a wheel applies what was typed before
      // Bare digits are parsed in the calendar shown, so the same text can give different days in
      // solar and lunar mode. Pillar mode parses them as a solar date.
      applyInput(state, state.parse(clipboardData!.getData('text')), JUMPED_MESSAGE);
      // Runs even if the text was rejected, because the blur above has taken the focus from the
      // wheel in either case.
      focusFirstWheel(wheels.current!); // where Enter confirms
    };
    // Firefox dispatches it on the page, not on the wheel.
    return new Lifetime().listen(window, 'paste', paste);
  }, [wheels, state]);
}

/** Applies a typed or pasted date to the wheels, or shows why it is invalid. */
function applyInput(
  state: DateTimePickerPanelState,
  typed: ParsedDateTime | string,
  successMessage?: string,
): boolean {
  // The parser returns a string instead of throwing, and that string is the message to show. An
  // unrecognized format is only a warning, other messages are errors.
  if (typeof typed === 'string') {
    if (typed === FORMAT_MESSAGE) ToastService.warning(typed);
    else ToastService.error(typed);
    return false;
  }
  // In pillar mode this goes through the solar calendar and back, so the pillars and their
  // possible times are recomputed.
  state.applyInput(typed);
  // A note replaces the success message, but the date still counts as applied.
  if (typed.note) ToastService.warning(typed.note);
  else if (successMessage) ToastService.success(successMessage);
  return true;
}

/**
 * Applies the current true solar time, or goes back to clock time. Also shows which one is set,
 * since the wheels don't.
 */
const TrueSolarTimeButton = observer(function TrueSolarTimeButton({
  state,
}: {
  state: DateTimePickerPanelState;
}) {
  const { trueSolarLoading, purpose } = state;
  const applySolarTime = async () => {
    state.setTrueSolarLoading(true);
    // The callback tells the request whether the picker still exists, since the user can close it
    // in the meantime.
    const moment = await fetchCurrentTrueSolarTime(() => !state.life.ended);
    // Applying the moment also ends the loading state. Without a moment it has to be ended here,
    // or the button would stay busy.
    if (moment) state.applyTrueSolarTime(moment);
    else state.setTrueSolarLoading(false);
  };
  // Must come before the check below: isSolarTime is false for pillars even if the moment is in
  // solar time, so the button would show the wrong choice.
  if (state.mode === 'ganZhi' || purpose === 'plan') return null;
  if (state.isSolarTime) {
    return (
      <Button className={styles.solarTime} data-quiet icon="sun" onClick={state.changeToClockTime}>
        现为真太阳时，改为北京时间
      </Button>
    );
  }
  return (
    <Button
      className={styles.solarTime}
      data-quiet={purpose === 'birth' || undefined}
      icon="sun"
      busy={trueSolarLoading}
      onClick={applySolarTime}
    >
      {trueSolarLoading ? '获取中...' : '获取当前真太阳时'}
    </Button>
  );
});

async function confirm(
  { moment, mode, purpose }: DateTimePickerPanelState,
  close: (moment: LocalDateTime) => void,
) {
  // The picker stays open without a moment. For pillars that means no time matches; otherwise the
  // lunar date lies after the last supported day.
  if (!moment) ToastService.error(mode === 'ganZhi' ? NO_MATCHING_TIME : '日期超出范围');
  else if (purpose !== 'birth' || (await confirmUnlikelyYear(moment.year))) close(moment);
}

/** Animates the height of an element when its content changes. */
function useAnimatedHeight(content: unknown) {
  const element = useRef<HTMLFormElement>(null);
  const previousHeight = useRef<number>(undefined);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the height depends on the content
  useLayoutEffect(() => {
    // A layout effect runs after the DOM has changed but before it is painted, so the new height
    // can be measured and the animation started without a frame at the final size.
    const height = element.current!.offsetHeight;
    if (
      previousHeight.current !== undefined &&
      previousHeight.current !== height &&
      !prefersReducedMotion()
    ) {
      // If the form was 300px high and is now 340px, it grows between these two. On the first run
      // there is no previous height, so opening the picker animates nothing here.
      const heights = { height: [`${previousHeight.current}px`, `${height}px`] };
      element.current!.animate(heights, {
        duration: 320,
        easing: 'cubic-bezier(0.645, 0.045, 0.355, 1)',
      });
    }
    // Stored even if nothing was animated, so that the next change starts from this height.
    previousHeight.current = height;
  }, [content]);
  return element;
}
