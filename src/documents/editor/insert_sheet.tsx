import { DialogCard } from '../../app/shell/dialogs';
import { useClose } from '../../app/shell/layers';
import { Icon, type IconName } from '../../app/ui/icon';
import { DEFAULT_HIGHLIGHT, newBlockId, type PostBlock } from '../blocks';
import styles from './insert_sheet.module.css';
import { type OnMediaLoaded, pickAudio, pickImages } from './pick_media';
import { formatShortcut, headingShortcut, SHORTCUTS } from './shortcuts';

/** Makes the blocks to insert, mostly from something that the user picks; none when they change their mind. */
export type Insertion = (onLoaded: OnMediaLoaded) => PostBlock[] | Promise<PostBlock[]>;

/** What the host of the editor can insert; an entry without a picker isn't shown. */
export interface Insertions {
  record?: Insertion;
  mention?: Insertion;
  topics?: Insertion;
}

interface InsertItem {
  title: string;
  glyph: IconName | `H${number}`;
  insertion?: Insertion;
  /** Makes the paragraph with the caret one of these. */
  shortcut?: string;
}

const one = (block: () => PostBlock) => () => [block()];

const insertItems = ({ record, mention, topics }: Insertions): InsertItem[] => [
  {
    title: '高亮块',
    glyph: 'marker',
    insertion: one(() => ({ id: newBlockId(), kind: 'highlight', runs: [], backgroundColor: DEFAULT_HIGHLIGHT })),
  },
  { title: '引用', glyph: 'quote', insertion: one(() => ({ id: newBlockId(), kind: 'quote', runs: [] })) },
  { title: '分割线', glyph: 'divider', insertion: one(() => ({ id: newBlockId(), kind: 'divider' })) },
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
      insertion: one(() => ({ id: newBlockId(), kind: 'heading', level, runs: [] })),
    }),
  ),
  {
    title: '列表',
    glyph: 'list',
    shortcut: SHORTCUTS.bulletedList,
    insertion: one(() => ({ id: newBlockId(), kind: 'bulletedList', runs: [] })),
  },
  {
    title: '编号列表',
    glyph: 'numbers',
    shortcut: SHORTCUTS.numberedList,
    insertion: one(() => ({ id: newBlockId(), kind: 'numberedList', runs: [] })),
  },
];

/** The blocks that can be added; closes with the way to make the chosen one. */
export function BlockInsertSheet({ insertions }: { insertions: Insertions }) {
  const close = useClose();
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
