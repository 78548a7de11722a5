import { observer } from 'mobx-react-lite';
import type { Ganzhi } from '../../calendar_core/core/cycle';
import type { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { lunarDateTimeText } from '../../calendar_core/core/text';
import { smallElementColor } from '../components/element_color';
import { VisuallyHidden } from '../components/visually_hidden';
import styles from './board_center.module.css';
import { LAYERS, type ZiweiBoardState } from './chart_state';
import { mutagenKeys, translateKey } from './engine/names';
import { MutagenArrow, mutagenLetterOf } from './stars';

const STEPS = [
  ['上日', -24],
  ['下日', 24],
  ['上时', -2],
  ['下时', 2],
] as const;
const DECADES = Array.from({ length: 10 }, (_, index) => index);

interface BoardCenterProps {
  board: ZiweiBoardState;
}

/** The owner and the time of the chart, and the controls that change it as a whole. */
export const BoardCenter = observer(function BoardCenter({ board }: BoardCenterProps) {
  const { privacy, drawing, cast } = board;
  const { masked } = privacy;
  const { time, solarTime, pillars, luck } = cast;
  const hasLetters = drawing === '四化';
  const decades = DECADES.map((index) => luck.decade(index));
  return (
    <div className={styles.center} data-steady>
      <header className={styles.head}>
        {drawing === '三合' && (
          <button
            type="button"
            className={styles.chip}
            data-variant={board.variant}
            title="天盘、地盘、人盘"
            onClick={board.cycleVariant}
          >
            {'天地人'[board.variant]}
          </button>
        )}
        <h2>Lumivar紫微斗数</h2>
        <button
          type="button"
          className={styles.chip}
          aria-pressed={masked}
          title="隐去姓名和出生时间"
          onClick={privacy.toggle}
        >
          {masked ? '显' : '隐'}
        </button>
      </header>
      <div className={styles.lines} aria-live="polite">
        <Person board={board} />
        <TimeLine label="北京时间" short="北京" time={time} masked={masked} />
        {solarTime && <TimeLine label="真太阳时" short="真太阳" time={solarTime} masked={masked} />}
        <p className={masked ? undefined : styles.lunar}>
          <Label long="农历时间" short="农历" />
          {masked ? '***' : lunarDateTimeText(solarTime ?? time)}
        </p>
      </div>
      {!masked && (
        <>
          <VisuallyHidden>{`节气四柱：${pillars.all.map(String).join(' ')}`}</VisuallyHidden>
          <div className={styles.pillars} aria-hidden>
            <span>节气四柱：</span>
            {pillars.all.map((pillar, i) => (
              <Pillar key={i} pillar={pillar} />
            ))}
          </div>
          {!hasLetters && (
            <>
              <VisuallyHidden>{`大运：${decades.map(({ pillar, startAge }) => `${startAge}岁${pillar.name}`).join('，')}`}</VisuallyHidden>
              <div className={styles.luck} aria-hidden>
                {decades.map(({ pillar, startAge }) => (
                  <span key={startAge}>
                    <Pillar pillar={pillar} />
                    <small>{startAge}</small>
                  </span>
                ))}
              </div>
            </>
          )}
          <div className={styles.steps}>
            {STEPS.map(([label, hours]) => (
              <button key={label} type="button" onClick={() => board.moveTime(hours)}>
                {label}
              </button>
            ))}
          </div>
        </>
      )}
      <p className={styles.legend} aria-hidden>
        <MutagenArrow />
        自化
        <MutagenArrow out />
        飞化
        <span>
          <span className={hasLetters ? styles.long : undefined}>四化色:</span>
          {mutagenKeys.map((mutagen) => (
            <b key={mutagen} data-mutagen={mutagen}>
              {translateKey(mutagen)}
              {hasLetters && mutagenLetterOf(mutagen)}
            </b>
          ))}
        </span>
      </p>
      {!hasLetters && <LayerLegend board={board} />}
    </div>
  );
});

const Person = observer(function Person({ board: { owner, privacy, chart } }: BoardCenterProps) {
  const { masked } = privacy;
  const fiveElements = translateKey(chart.fiveElementsClass);
  const polarity = chart.birthYear % 2 ? '阴' : '阳';
  return (
    <>
      <p className={styles.person}>
        <span>姓名：{masked ? '***' : owner.name}</span>
        <span>{`  ${masked ? '性别：' : polarity}${owner.gender}  ${fiveElements}`}</span>
      </p>
      <p>{`命主：${translateKey(chart.soul)}  身主：${translateKey(chart.body)}`}</p>
    </>
  );
});

interface TimeLineProps {
  label: string;
  short: string;
  time: LocalDateTime;
  masked: boolean;
}

function TimeLine({ label, short, time, masked }: TimeLineProps) {
  return (
    <p>
      <Label long={label} short={short} />
      {masked ? (
        '***'
      ) : (
        <>
          {time.longDateText} {time.clockText}
          <span className={styles.long}>{time.timeText.slice(5)}</span>
        </>
      )}
    </p>
  );
}

/** Small boards show the short label. */
const Label = ({ long, short }: { long: string; short: string }) => (
  <>
    <span className={styles.long}>{long}：</span>
    <span className={styles.short}>{short} </span>
  </>
);

const Pillar = ({ pillar: { stem, branch } }: { pillar: Ganzhi }) => (
  <b className={styles.pillar}>
    <span style={{ color: smallElementColor(stem.element) }}>{stem.name}</span>
    <span style={{ color: smallElementColor(branch.element) }}>{branch.name}</span>
  </b>
);

/**
 * The layers whose mutagens are shown. Tapping one shows it with its neighbors and selects the
 * periods they need.
 */
const LayerLegend = observer(function LayerLegend({ board }: BoardCenterProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: buttons, not form fields
    <div className={styles.layers} role="group" aria-label="显示四化的运限">
      {LAYERS.slice(0, board.levelCount + 1).map((name, layer) => (
        <button
          key={name}
          type="button"
          data-layer={layer}
          aria-pressed={board.isLayerShown(layer)}
          onClick={() => board.focusLayer(layer)}
        >
          {name}
        </button>
      ))}
    </div>
  );
});
