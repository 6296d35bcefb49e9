// Whether something lies over the words of a design. Nothing is drawn for it: every letter counts as wide as most are.

import { directionOf, PX_PER_POINT, plainText, type SlideElement } from '../model'
import type { Area } from './placing'

const LETTER = 0.5 // of the size of the type
const LINE = 1.3
const MARGIN = 10 // px at the sides of a box

/** The part of a text box that its words take; none without words. */
function wordsArea({ text, size = 18, align, valign, x, y, w, h }: SlideElement, rtl: boolean): Area | null {
  const lines = plainText(text).trimEnd().split('\n')
  if (!lines.some(line => line.trim())) return null
  const type = size * PX_PER_POINT
  const room = w - 2 * MARGIN
  const widths = lines.map(line => line.length * type * LETTER)
  const rows = widths.reduce((sum, width) => sum + Math.max(1, Math.ceil(width / room)), 0)
  const [width, height] = [Math.min(room, Math.max(...widths)), rows * type * LINE]
  const sides = new Set(lines.map(line => (directionOf(line) ?? (rtl ? 'rtl' : 'ltr')) === 'rtl'))
  const top = { top: 0, middle: (h - height) / 2, bottom: h - height }[valign ?? 'top']
  if (align === 'center') return [x + (w - width) / 2, y + top, width, height]
  if ((align && align !== 'start') || sides.size > 1) return [x + MARGIN, y + top, room, height]
  return [sides.has(true) ? x + w - MARGIN - width : x + MARGIN, y + top, width, height]
}

const hides = ({ kind, shape, fill, hide }: SlideElement) =>
  !hide && kind !== 'text' && kind !== 'ink' && !(kind === 'shape' && (fill === 'none' || shape === 'line'))

/** `els` stand bottom first. */
export function coversWords(els: readonly SlideElement[], rtl: boolean): boolean {
  return els.some((el, at) => {
    const area = el.kind === 'text' && !el.hide && wordsArea(el, rtl)
    if (!area) return false
    const [left, top, w, h] = area
    return els
      .slice(at + 1)
      .some(
        over =>
          hides(over) &&
          over.x < left + w &&
          over.x + over.w > left &&
          over.y < top + h &&
          over.y + over.h > top,
      )
  })
}
