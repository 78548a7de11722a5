/*
 * Builds the dialog from which the user picks a block to add. `insertItems` merges the built-in
 * kinds with the host's optional `Insertions`, and `BlockInsertSheet` draws a button for each
 * entry that has an insertion. A click creates no block: it closes the dialog with the insertion
 * function, and whoever receives that function calls it with an `OnMediaLoaded` callback to get
 * the blocks.
 */
import { DialogCard } from '../../app/shell/dialogs';
import { useClose } from '../../app/shell/layers';
import { Icon, type IconName } from '../../app/ui/icon';
import { DEFAULT_HIGHLIGHT_BLOCK_COLOR, newBlockId, type PostBlock } from '../blocks';
import styles from './insert_sheet.module.css';
import { type OnMediaLoaded, pickAudio, pickImages } from './pick_media';
import { formatShortcut, headingShortcut, SHORTCUTS } from './shortcuts';

/**
 * Creates the blocks to insert, usually after the user picks something. Returns none if the user
 * cancels.
 */
export type Insertion = (onLoaded: OnMediaLoaded) => PostBlock[] | Promise<PostBlock[]>;

/** Insertions that the host of the editor supports. Entries without one are hidden. */
export interface Insertions {
  record?: Insertion;
  mention?: Insertion;
  topics?: Insertion;
}

interface InsertItem {
  /**
   * Also the React key of the entry, so two items must not share a title.
   */
  title: string;
  /**
   * An `H` with one digit is drawn as text, such as `H2`; any other value is taken as the name of
   * an icon.
   */
  glyph: IconName | `H${number}`;
  insertion?: Insertion;
  /** Converts the paragraph with the caret to this kind. */
  shortcut?: string;
}

/**
 * Takes a function rather than a block, because the list is rebuilt on every render: `newBlockId`
 * then runs once per insertion, and inserting twice gives two ids.
 */
const singleBlock = (block: () => PostBlock) => () => [block()];

/**
 * The order here is the order on screen and also sets the colors. The 16 entries times 22.5
 * degrees go once around the color wheel, so adding an entry calls for a new step in
 * `BlockInsertSheet`.
 */
const insertItems = ({ record, mention, topics }: Insertions): InsertItem[] => [
  {
    title: '高亮块',
    glyph: 'marker',
    insertion: singleBlock(() => ({
      id: newBlockId(),
      kind: 'highlight',
      runs: [],
      backgroundColor: DEFAULT_HIGHLIGHT_BLOCK_COLOR,
    })),
  },
  {
    title: '引用',
    glyph: 'quote',
    insertion: singleBlock(() => ({ id: newBlockId(), kind: 'quote', runs: [] })),
  },
  {
    title: '分割线',
    glyph: 'divider',
    insertion: singleBlock(() => ({ id: newBlockId(), kind: 'divider' })),
  },
  { title: '排盘记录', glyph: 'taiji', insertion: record },
  { title: '音频', glyph: 'music', insertion: pickAudio },
  { title: '图片', glyph: 'image', insertion: pickImages },
  { title: '@提及', glyph: 'at', insertion: mention },
  { title: '话题', glyph: 'hash', insertion: topics },
  ...[1, 2, 3, 4, 5, 6].map(
    (level): InsertItem => ({
      title: `标题 ${level}`,
      glyph: `H${level}`,
      shortcut: headingShortcut(level),
      insertion: singleBlock(() => ({ id: newBlockId(), kind: 'heading', level, runs: [] })),
    }),
  ),
  {
    title: '列表',
    glyph: 'list',
    shortcut: SHORTCUTS.bulletedList,
    insertion: singleBlock(() => ({ id: newBlockId(), kind: 'bulletedList', runs: [] })),
  },
  {
    title: '编号列表',
    glyph: 'numbers',
    shortcut: SHORTCUTS.numberedList,
    insertion: singleBlock(() => ({ id: newBlockId(), kind: 'numberedList', runs: [] })),
  },
];

/** Lists the blocks to add. Closes with the `Insertion` of the selected one. */
export function BlockInsertSheet({ insertions }: { insertions: Insertions }) {
  const close = useClose();
  // The index `i` counts hidden entries too, so a kind keeps its color whatever the host supports:
  // the first heading is entry 8 and has hue 180 even without `record`.
  return (
    <DialogCard title="添加块" closable width={640}>
      <ul className={styles.grid}>
        {insertItems(insertions).map(
          ({ title, glyph, insertion, shortcut }, i) =>
            insertion && (
              <li key={title}>
                <button
                  type="button"
                  title={shortcut && `转为${title} (${formatShortcut(shortcut)})`}
                  onClick={() => close(insertion)}
                >
                  <i aria-hidden style={{ background: `hsl(${i * 22.5} 72% 80%)` }}>
                    {/^H\d$/.test(glyph) ? glyph : <Icon name={glyph as IconName} size={26} />}
                  </i>
                  {title}
                </button>
              </li>
            ),
        )}
      </ul>
    </DialogCard>
  );
}
