import type { CSSProperties } from 'react';
import type { TextAttributes } from './blocks';
import { backgroundStyle, textColour } from './color';
import { safeLink } from './media_url';

/** Renders the text of a block with its styles. */
export function RichText({ runs }: { runs: TextAttributes[] }) {
  return runs.map((run, i) => {
    const url = safeLink(run.link);
    if (url) {
      return (
        <a key={i} href={url} target="_blank" rel="noopener noreferrer" style={styleOf(run, true)}>
          {run.text}
        </a>
      );
    }
    return (
      <span key={i} data-tag={isTag(run) || undefined} style={styleOf(run)}>
        {run.text}
      </span>
    );
  });
}

const isTag = ({ mentionUserId, topicId }: TextAttributes) =>
  mentionUserId !== undefined || topicId !== undefined;

/** Links and tags have the color of the style sheet, as in the editor, and links its underline. */
function styleOf(run: TextAttributes, isLink = false): CSSProperties {
  const lines = [run.underline && 'underline', run.strikethrough && 'line-through']
    .filter(Boolean)
    .join(' ');
  const style: CSSProperties = { ...backgroundStyle(run.highlight) };
  // Firefox copies no style sheets, so the break would be lost.
  if (run.text.includes('\n')) style.whiteSpace = 'pre-wrap';
  if (run.bold) style.fontWeight = 700;
  if (run.italic) style.fontStyle = 'italic';
  if (lines && !isLink) style.textDecoration = lines;
  if (isLink || isTag(run)) return { ...style, color: undefined };
  const color = textColour(run.color);
  return color ? { ...style, color } : style;
}
