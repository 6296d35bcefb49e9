// Where a new text begins: at a point of the page, or in a field of its form.

import { type FormField, LINE_HEIGHT } from './analysis'
import { newKey, type TextEdit } from './edits'
import { type Box, holds } from './geometry'

const SIZE = 12
const MARGIN = 2 // between a field's edge and its text
const TALL = 2.5 // lines: such a field is filled from its top

function newText(page: number, place: Pick<TextEdit, 'x' | 'y' | 'w' | 'size'>): TextEdit {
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
  }
}

export const newTextAt = (page: number, x: number, y: number): TextEdit =>
  newText(page, { x, y: y - SIZE / 2, w: 1, size: SIZE })

/** As wide as the field: from its left or its right edge, as the letters run. */
export function newTextIn(page: number, { x, y, w, h }: Box): TextEdit {
  const size = Math.min(SIZE, h / LINE_HEIGHT)
  const height = size * LINE_HEIGHT
  const top = h > TALL * height ? MARGIN : (h - height) / 2
  return newText(page, { x: x + MARGIN, y: y + top, w: Math.max(1, w - 2 * MARGIN), size })
}

export const fieldOf = (fields: readonly FormField[], { x, y, w, h }: Box): FormField | undefined =>
  fields.find(field => holds([field.x, field.y, field.x + field.w, field.y + field.h], x + w / 2, y + h / 2))

/** The first one that nothing was written in. */
export const emptyField = (fields: readonly FormField[], written: readonly Box[]): FormField | undefined =>
  fields.find(field => !written.some(text => fieldOf([field], text)))
