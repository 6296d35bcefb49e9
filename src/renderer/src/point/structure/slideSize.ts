// Changing a deck between 16:9 and 4:3.

import {
  type Deck,
  type ElementPatch,
  MASTER_ID,
  NARROW_STAGE_W,
  type NewElement,
  type Resizing,
  resizedAnims,
  resizedEl,
  SHIFT,
  type SlideSize,
} from '../model'

/** What stood on a slide of the width `from`, for one of the width `to`. */
export function restaged<El extends NewElement>(els: readonly El[], from: number, to: number): El[] {
  if (from === to) return [...els]
  return els.map(el => ({ ...el, ...resizedEl(el, from > to ? '4:3' : '16:9', 'fit') }))
}

const isInTheMiddle = ({ x, w }: NewElement) => x >= SHIFT && x + w <= SHIFT + NARROW_STAGE_W

export function resizeSlides(deck: Deck, size: SlideSize, how: Resizing): void {
  const { look } = deck
  if (size === (look.size ?? '16:9')) return
  deck.transact(() => {
    for (const id of [...deck.ids(), MASTER_ID]) {
      const { els = [], anims } = deck.slide(id) ?? {}
      // A slide that came from the narrow size, and still has room there, goes back as it was.
      const fits = look.resized && els.every(isInTheMiddle)
      const patches = new Map<string, ElementPatch>()
      for (const el of els) patches.set(el.id, resizedEl(el, size, fits ? 'max' : how))
      for (const [el, patch] of patches) deck.updateEl(id, el, patch)
      const ways = resizedAnims(anims, els, patches)
      if (ways) deck.setSlide(id, { anims: ways })
    }
    deck.setLook({ size: size === '4:3' ? size : undefined, resized: look.resized ? undefined : how })
  })
}
