// Changing a deck between 16:9 and 4:3.

import {
  type Deck,
  type ElementPatch,
  MASTER_ID,
  mapMarks,
  NARROW_STAGE_W,
  type NewElement,
  type SlideSize,
  STAGE_H,
  type TextMark,
  textKind,
  WIDE_STAGE_W,
} from '../model'

/** "max": the content keeps its size and stays in the middle. "fit": it is made smaller. */
export type Resizing = 'fit' | 'max'

const SHIFT = (WIDE_STAGE_W - NARROW_STAGE_W) / 2
const SCALE = NARROW_STAGE_W / WIDE_STAGE_W
const DROP = (STAGE_H * (1 - SCALE)) / 2

const scaled = (length: number) => Math.round(length * SCALE)
const smallerType = (size: number) => Math.max(6, scaled(size))

function smallerMark(mark: TextMark): TextMark {
  const [, size, unit] = /^([\d.]+)(pt|px)$/.exec(mark.attrs?.fontSize ?? '') ?? []
  return size ? { ...mark, attrs: { ...mark.attrs, fontSize: `${smallerType(Number(size))}${unit}` } } : mark
}

function fitted(el: NewElement): ElementPatch {
  return {
    x: scaled(el.x),
    y: Math.round(el.y * SCALE + DROP),
    w: scaled(el.w),
    h: scaled(el.h),
    size: el.size && smallerType(el.size),
    ...(textKind(el) && el.text && { text: mapMarks(el.text, marks => marks.map(smallerMark)) }),
  }
}

/** What stood on a slide of the width `from`, for one of the width `to`. */
export function restaged<El extends NewElement>(els: readonly El[], from: number, to: number): El[] {
  return els.map(el => (from === to ? el : { ...el, ...(from > to ? fitted(el) : { x: el.x + SHIFT }) }))
}

export function resizeSlides(deck: Deck, size: SlideSize, how: Resizing): void {
  if (size === (deck.look.size ?? '16:9')) return
  const shift = size === '16:9' ? SHIFT : -SHIFT
  const isFitted = size === '4:3' && how === 'fit'
  deck.transact(() => {
    for (const id of [...deck.ids(), MASTER_ID]) {
      for (const el of deck.slide(id)?.els ?? [])
        deck.updateEl(id, el.id, isFitted ? fitted(el) : { x: el.x + shift })
    }
    deck.setLook({ size: size === '4:3' ? size : undefined })
  })
}
