// Small pictures of designs, for their galleries and menus.

import type { CSSProperties } from 'react'
import { tr } from '../../../i18n'
import { resolveColor } from '../../../themes'
import { type Design, fontList, type HeadingLook } from '../../design'

export function Colors({
  colors,
  className = 'design-colors',
}: {
  colors: readonly string[]
  className?: string
}) {
  return (
    <span className={className} aria-hidden="true">
      {colors.map((color, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a scheme may use one colour twice
        <i key={index} style={{ background: color }} />
      ))}
    </span>
  )
}

/** Three grey lines that stand for a paragraph. */
export function BodyLines({ gap, style }: { gap: number; style?: CSSProperties }) {
  // `style` comes last, so a caller's own gap would win over this one. The floor of 1 keeps the
  // three lines from running together.
  return (
    <span className="body-lines" style={{ gap: Math.max(1, gap), ...style }}>
      <i />
      <i />
      <i />
    </span>
  )
}

/**
 * Turns a heading's look into CSS at the given scale. What the look leaves open comes from the
 * design: the font falls back to the scheme's heading font, and the rule takes the text's colour
 * if it has none of its own.
 */
function sampleText(look: HeadingLook, { colors, fonts }: Design, scale: number): CSSProperties {
  const rule = `1px solid ${resolveColor(colors, look.lineColor ?? look.color)}`
  // 'both' draws the rule above and below; a side that isn't named gets undefined, so no border is
  // set there.
  const ruled = (side: string) => (look.line === side || look.line === 'both' ? rule : undefined)
  // Text never gets smaller than 5: at scale 0.5 a size of 28 gives 14, while 8 would give 4 and
  // is raised to 5.
  return {
    fontFamily: fontList(look.font ?? fonts.heading),
    fontSize: Math.max(5, look.size * scale),
    fontWeight: look.bold ? 700 : 400,
    fontStyle: look.italic ? 'italic' : undefined,
    color: resolveColor(colors, look.color),
    textAlign: look.align,
    textTransform: look.caps ? 'uppercase' : undefined,
    background: look.shade && resolveColor(colors, look.shade),
    paddingInline: look.shade ? 2 : undefined,
    borderTop: ruled('top'),
    borderBottom: ruled('bottom'),
  }
}

/**
 * Needs at least two headings in the set, since it draws the first two and then a paragraph. The
 * margin above the paragraph is a third of `after`, at most 4: 6 gives 2, and anything from 12 up
 * gives 4, so wide spacing can't stretch the thumbnail.
 */
export function StyleThumb({ design, label }: { design: Design; label: string }) {
  const [first, second] = design.set.headings
  const { line, after } = design.spacing
  return (
    <span className="design-paper style-thumb" aria-hidden="true">
      <span style={sampleText(first, design, 0.5)}>{tr(label)}</span>
      <span style={{ ...sampleText(second, design, 0.52), marginTop: 2 }}>{tr('عنوان 1')}</span>
      <BodyLines gap={line * 1.2} style={{ marginTop: Math.min(4, after / 3) }} />
    </span>
  )
}
