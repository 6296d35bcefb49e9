// Where a new text begins: at a point of the page, or in a field of its form.

import { ASCENT, type FormField, LINE_HEIGHT, type TextBlock } from './analysis'
import { leaning, RTL_LETTER } from './arabic'
import { endOf } from './clusters'
import { newKey, type TextEdit } from './edits'
import { type Box, holds } from './geometry'
import { sideInBoxes } from './letterBoxes'
import type { LineFrame } from './lineFrame'
import type { Level } from './operations'

export const SIZE = 12
const MARGIN = 2 // between a field's edge and its text, where there is room for more than a letter
const WIDEST_LETTER = 0.85 // of the font size, but for a W
const TALL = 2.5 // lines: such a field is filled from its top

function newText(page: number, place: Pick<TextEdit, 'x' | 'y' | 'w' | 'size'>, frame: LineFrame): TextEdit {
  return {
    kind: 'text',
    key: newKey('text'),
    page,
    text: '',
    cover: null,
    pdfRect: null,
    ...place,
    h: place.size * LINE_HEIGHT,
    family: 'Arial',
    bold: false,
    italic: false,
    rtl: false,
    color: '#000000',
    bg: 'transparent',
    frame,
  }
}

const MEANT = 8 // from where the letters of a writing line stand, up or down; so from the middle of a box
const BESIDE = 1 // a box, which is small
const HALF_SIGN = 4 // above its baseline

/**
 * On the writing line or in the printed box that was clicked, or at the point itself. `around`: the ruled box, or what is
 * printed on.
 */
export function newTextAt(
  page: number,
  x: number,
  y: number,
  around: Box,
  writingLines: readonly Level[] = [],
  tickBoxes: readonly Level[] = [],
): TextEdit {
  const box = tickBoxes.find(
    ({ left, right, y: foot }) =>
      left - BESIDE < x && x < right + BESIDE && Math.abs(y - foot + HALF_SIGN) < MEANT,
  )
  const line = writingLines.find(
    ({ left, right, y: foot }) => left < x && x < right && Math.abs(y - foot) < MEANT,
  )
  const [from, to] = [Math.min(x, around.x + MARGIN), Math.max(x, around.x + around.w - MARGIN)]
  const foot = box ?? line
  const top = foot ? foot.y - ASCENT * SIZE : y - SIZE / 2
  const height = Math.max(1, around.y + around.h - top)
  const frame = { from, to, at: x, share: 0, size: SIZE, height }
  if (box)
    return newText(page, { x, y: top, w: 1, size: SIZE }, { ...frame, box: (box.left + box.right) / 2 })
  const isAtRight = !!line && x - line.left > line.right - x
  return newText(page, { x, y: top, w: 1, size: SIZE }, isAtRight ? { ...frame, isAtRight } : frame)
}

/** As wide as the field: from its left or its right edge, as the letters run. */
export function newTextIn(
  page: number,
  field: Box & Pick<FormField, 'letters'>,
  wanted: number = SIZE,
): TextEdit {
  const { x, y, w, h, letters } = field
  const pitch = letters && w / letters
  const size = Math.min(wanted, h / LINE_HEIGHT, (pitch || w) / WIDEST_LETTER)
  const line = size * LINE_HEIGHT
  const top = h > TALL * line ? MARGIN : (h - line) / 2
  const margin = pitch ? 0 : Math.max(0, Math.min(MARGIN, (w - SIZE) / 2))
  const place = { x: x + margin, y: y + top, w: Math.max(1, w - 2 * margin), size }
  const frame = { from: place.x, to: place.x + place.w, at: place.x, share: 0, size }
  return { ...newText(page, place, { ...frame, height: h - top, above: top, isField: true }), pitch }
}

/** Nothing where it has the letters of neither way, or of both alike. */
export const wayOf = (text: string) => {
  const lean = RTL_LETTER.test(text) ? leaning(text) : -1
  return lean ? lean > 0 : undefined
}

/** Whether a line runs from the right after it was typed over: only other letters turn it. */
export const runsFromRight = (before: { text: string; rtl: boolean }, text: string): boolean =>
  RTL_LETTER.test(before.text) === RTL_LETTER.test(text) ? before.rtl : (wayOf(text) ?? before.rtl)

/**
 * Whether a form is written from the right: its words beside a place tell, such as a label, else most of its lines. With a
 * label in either language, one on each side, a place leaves it to what is written there.
 */
export function isRtlBeside(place: Box, lines: readonly TextBlock[]): boolean | undefined {
  const words = lines.filter(({ text }) => /\p{L}/u.test(text))
  const far = (line: Box) => Math.max(line.x - endOf(place), place.x - endOf(line))
  const labels = words
    .filter(line => Math.abs(line.y + line.h / 2 - place.y - place.h / 2) < line.h / 2)
    .sort((a, b) => far(a) - far(b))
  const [nearest] = labels
  const isBefore = (line: Box) => line.x < place.x
  const opposite = nearest && labels.find(line => isBefore(line) !== isBefore(nearest))
  const hasBoth = !!opposite && opposite.rtl !== nearest.rtl && far(opposite) < place.w
  if (nearest) return nearest.rtl && !hasBoth
  return words.length ? words.filter(({ rtl }) => rtl).length * 2 > words.length : undefined
}

/** A text in the boxes of its letters, as it runs. */
export function atEndOfBoxes(edit: TextEdit): TextEdit {
  if (!edit.frame) return edit
  const { rtl, ...place } = sideInBoxes(edit.text, edit.frame)
  return { ...edit, rtl, frame: { ...edit.frame, ...place } }
}

/**
 * A new text as it grows while it is typed. On a form that is written from the right, a number or a date goes to the
 * left as words do: its label stands to the right. In a field everything does, and at the right end of a writing line.
 */
export function grownInFrame(before: TextEdit, text: string, isRtlAround: boolean): TextEdit {
  const rtl = wayOf(text) ?? true
  const { frame } = before
  if (!frame) return { ...before, text, rtl }
  if (before.pitch) return atEndOfBoxes({ ...before, text })
  const { from, to, isField, isAtRight, box } = frame
  if (box !== undefined && [...text.trim()].length === 1)
    return { ...before, text, rtl, frame: { ...frame, share: 0.5, at: box } }
  const isLeftward = rtl || (isRtlAround && (!!isField || !!isAtRight || !/\p{L}/u.test(text)))
  const share = isField && to - from < 2 * frame.size ? 0.5 : isLeftward ? 1 : 0
  const at = isField ? from + share * (to - from) : frame.at
  return { ...before, text, rtl, frame: { ...frame, share, at } }
}

export const fieldOf = (fields: readonly FormField[], { x, y, w, h }: Box): FormField | undefined =>
  fields.find(field => holds([field.x, field.y, field.x + field.w, field.y + field.h], x + w / 2, y + h / 2))

const DOTS_ONLY = /^[\s._…‥․·]*$/ // are printed to write on
const PLAY = 2

/** The page's own lines in a field: it was filled in by a text on the page. */
export const linesIn = <Line extends TextBlock>(field: FormField, lines: readonly Line[]): Line[] =>
  lines.filter(
    line =>
      line.field === undefined &&
      !DOTS_ONLY.test(line.text) &&
      line.x > field.x - PLAY &&
      endOf(line) < endOf(field) + PLAY &&
      fieldOf([field], line),
  )

/** Where a field of several lines goes on under these ones; nothing where it is full. */
export function restOf(field: FormField, lines: readonly Box[]): FormField | undefined {
  const foot = Math.max(field.y, ...lines.map(({ y, h }) => y + h))
  const h = field.y + field.h - foot
  return field.hasLines && h > SIZE * LINE_HEIGHT ? { ...field, y: foot, h } : undefined
}

/** The first one that nothing was written in. */
export const emptyField = (fields: readonly FormField[], written: readonly Box[]): FormField | undefined =>
  fields.find(field => !written.some(text => fieldOf([field], text)))
