// Slides and shapes of templates, from short descriptions.

import {
  type DeckData,
  type LayoutId,
  layoutBoxes,
  type NewElement,
  newId,
  type SlideData,
  textOf,
  WIDE_STAGE_W,
} from '../model'

type Extras = Partial<SlideData> & { more?: NewElement[] }

/** The texts go into the layout's boxes in order. Several lines in a body are bullets. */
export function slide(
  layout: LayoutId,
  texts: (string | string[] | null)[] = [],
  extras: Extras = {},
): SlideData {
  const { more = [], ...fields } = extras
  const boxes = layoutBoxes(layout, WIDE_STAGE_W).map((box, i) => {
    const lines = texts[i]
    if (lines == null) return box
    return { ...box, text: Array.isArray(lines) ? textOf(lines, box.ph === 'body') : textOf([lines]) }
  })
  return { id: '', layout, els: [...boxes, ...more].map(el => ({ ...el, id: newId() })), ...fields }
}

export function shape(
  id: string,
  [x, y, w, h]: number[],
  fill: string,
  label?: string,
  size = 20,
): NewElement {
  const words = label ? ({ text: textOf([label]), size, bold: true, align: 'center' } as const) : {}
  return { kind: 'shape', shape: id, x, y, w, h, fill, ...words }
}

export const BLANK_DECK = (): DeckData => ({ theme: 'plain', slides: [slide('title')] })
