// The marks of a run: what its look has beyond that of its paragraph, and the ranges that it lies in.
import { safeFont } from '../../../../themes'
import type { MarkJson } from '../../../schema/json'
import { isDark } from '../../cssTerms'
import type { ParaProps, RunProps } from './properties'
import type { Place, Reading } from './reading'
import { type BaseLook, complexScript } from './styles'

const mark = (type: string, attrs?: Record<string, unknown>): MarkJson => (attrs ? { type, attrs } : { type })

const BLACK = '#000000'
const WHITE = '#ffffff'

/** With the colour that text without one has on its ground. */
export function withAutomaticColor(run: RunProps, para: ParaProps, { place, dialect }: Reading): RunProps {
  if (run.color || run.highlight || !dialect.colorsItself) return run
  const ground = run.shade || para.shading
  return (ground ? isDark(ground) : place.isOnDark) ? { ...run, color: WHITE } : run
}

/** The marks of character look alone. */
export function marksFor(run: RunProps, rtl: boolean, base: BaseLook): MarkJson[] {
  const marks: MarkJson[] = []
  const { b, i, size, font } = run.rtl || rtl ? complexScript(run) : run
  if (b && !base.bold) marks.push(mark('bold'))
  if (i && !base.italic) marks.push(mark('italic'))
  if (run.u) marks.push(mark('underline', run.uStyle ? { variant: run.uStyle } : undefined))
  if (run.strike || run.dstrike) marks.push(mark('strike'))
  if (run.vert === 'subscript' || run.vert === 'superscript') marks.push(mark(run.vert))
  const highlight = run.highlight || run.shade
  if (highlight) marks.push(mark('highlight', { color: highlight }))
  const style: Record<string, unknown> = {}
  if (run.effect) style.textEffect = run.effect
  if (!b && base.bold) style.fontWeight = 'normal'
  if (!i && base.italic) style.fontStyle = 'normal'
  // Text without a colour is black, also where its heading's style has one.
  if ((run.color || BLACK) !== (base.color || BLACK)) style.color = run.color || BLACK
  const letterCase = run.caps ? 'caps' : run.smallCaps ? 'small' : 'none'
  if (letterCase !== (base.caps ? 'caps' : 'none')) style.letterCase = letterCase
  if (font && font !== base.font && safeFont(font, '')) style.fontFamily = font
  if (size && size !== base.size) style.fontSize = `${size}pt`
  if (Object.keys(style).length) marks.push(mark('textStyle', style))
  return marks
}

/** Comments, revisions and exceptions that hold where the reading stands. Objects in the text carry them too. */
export function rangeMarks({ activeComments, exceptions, place }: Reading): MarkJson[] {
  const marks: MarkJson[] = []
  for (const id of activeComments) marks.push(mark('comment', { id }))
  marks.push(...revisionMarks(place))
  if (exceptions.size || place.isOpen) marks.push(mark('editException'))
  return marks
}

export function revisionMarks({ inserted, deleted }: Place): MarkJson[] {
  const marks: MarkJson[] = []
  if (inserted) marks.push(mark('insertion', { ...inserted }))
  if (deleted) marks.push(mark('deletion', { ...deleted }))
  return marks
}

export function sameMarks(one: readonly MarkJson[] = [], other: readonly MarkJson[] = []): boolean {
  return (
    one === other ||
    (one.length === other.length &&
      one.every(
        ({ type, attrs }, i) =>
          type === other[i].type &&
          (attrs === other[i].attrs || JSON.stringify(attrs) === JSON.stringify(other[i].attrs)),
      ))
  )
}
