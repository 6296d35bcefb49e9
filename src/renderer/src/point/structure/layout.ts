// Making a slide of a layout, and giving a slide another one.

import { type Deck, isEmptyText, layoutBoxes, type NewElement } from '../model'
import { fieldEls } from './fields'

/** With the header and footer that were applied to all slides. Answers its id. */
export function addLayoutSlide(deck: Deck, layout: string, at?: number): string {
  const { headerFooter, stageW } = deck
  const fields = headerFooter.all ? fieldEls(headerFooter, layout, stageW) : []
  return deck.addSlide({ layout, els: [...layoutBoxes(layout, stageW), ...fields] }, at)
}

/** Placeholders with text move into the layout's boxes; empty ones give way to its own. */
export function applyLayout(deck: Deck, slideId: string, layout: string): void {
  const slide = deck.slide(slideId)
  if (!slide) return
  const free = layoutBoxes(layout, deck.stageW)
  const isThere = (box: NewElement) =>
    deck.slide(slideId)!.els.some(({ ph, x, y }) => ph === box.ph && x === box.x && y === box.y)
  deck.transact(() => {
    for (const el of slide.els) {
      if (!el.ph) continue
      if (isEmptyText(el.text)) {
        deck.removeEls(slideId, [el.id])
        continue
      }
      const at = free.findIndex(box => box.ph === el.ph)
      if (at < 0) continue
      const [{ x, y, w, h }] = free.splice(at, 1)
      deck.updateEl(slideId, el.id, { x, y, w, h })
    }
    for (const box of free) if (!isThere(box)) deck.addEl(slideId, box)
    deck.setSlide(slideId, { layout })
  })
}
