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
        <a key={i} href={url} target="_blank" rel="noopener noreferrer" style={styleOf(run)}>
          {run.text}
        </a>
      );
    }
    const isTag = run.mentionUserId !== undefined || run.topicId !== undefined;
    return (
      <span key={i} data-tag={isTag || undefined} style={styleOf(run)}>
        {run.text}
      </span>
    );
  });
}

function styleOf(run: TextAttributes): CSSProperties {
  const lines = [run.underline && 'underline', run.strikethrough && 'line-through'].filter(Boolean).join(' ');
  const style: CSSProperties = { ...backgroundStyle(run.highlight) };
  if (run.text.includes('\n')) style.whiteSpace = 'pre-wrap'; // Firefox copies no style sheets, so the break would be lost
  if (run.bold) style.fontWeight = 700;
  if (run.italic) style.fontStyle = 'italic';
  if (lines) style.textDecoration = lines;
  const color = textColour(run.color);
  return color ? { ...style, color } : style;
}
