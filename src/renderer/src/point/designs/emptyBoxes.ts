// Boxes of a layout that nobody has written in, as room for what is inserted.

import { isEmptyText, type NewElement, type SlideElement } from '../model'
import { coversWords } from './covering'
import { fitIn } from './placing'

const FILLING = ['image', 'table', 'media']

export interface Filling {
  box: SlideElement // its place is taken
  el: NewElement
}

/** For what would otherwise lie over words. It is never made larger. */
export function fillingOf(el: NewElement, els: readonly SlideElement[], isRtl: boolean): Filling | undefined {
  const box = els.find(({ ph, text }) => ph === 'body' && isEmptyText(text))
  const placed = { ...el, id: '' }
  const texts = els.filter(({ kind }) => kind === 'text')
  if (!box || !FILLING.includes(el.kind) || !coversWords([...texts, placed], isRtl)) return undefined
  const [w, h] = [Math.min(box.w, el.w), Math.min(box.h, el.h)]
  const { id: _id, ...fitted } = fitIn(placed, [box.x + (box.w - w) / 2, box.y + (box.h - h) / 2, w, h])
  return { box, el: fitted }
}
