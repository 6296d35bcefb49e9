// Changing a deck between 16:9 and 4:3.

import {
  type Deck,
  type ElementPatch,
  MASTER_ID,
  NARROW_STAGE_W,
  type NewElement,
  ownShift,
  type Resizing,
  resizedAnims,
  resizedEl,
  SHIFT,
  type SlideSize,
  STAGE_H,
  shifted,
  WIDE_STAGE_W,
  withType,
} from '../model'

/** What stood on a slide of the width `from`, for one of the width `to`. */
export function restaged<El extends NewElement>(els: readonly El[], from: number, to: number): El[] {
  if (from === to) return [...els]
  if (![from, to].every(width => width === NARROW_STAGE_W || width === WIDE_STAGE_W)) {
    const scale = Math.min(1, to / from)
    const middle = (x: number, y: number) => ({
      x: (x - from / 2) * scale + to / 2,
      y: (y - STAGE_H / 2) * scale + STAGE_H / 2,
    })
    return els.map(el => ({
      ...el,
      ...withType(el, size => Math.max(6, Math.round(size * scale))),
      ...middle(el.x, el.y),
      w: el.w * scale,
      h: el.h * scale,
    }))
  }
  return els.map(el => ({ ...el, ...resizedEl(el, from > to ? '4:3' : '16:9', 'fit') }))
}

const isInTheMiddle = ({ x, w }: NewElement) => x >= SHIFT && x + w <= SHIFT + NARROW_STAGE_W

export function resizeSlides(deck: Deck, size: SlideSize, how: Resizing): void {
  const { look } = deck
  if (size === (look.size ?? (look.stageW ? undefined : '16:9'))) return
  const shift = look.size ? 0 : ownShift(look.stageW)
  deck.transact(() => {
    for (const id of [...deck.ids(), MASTER_ID]) {
      const { els = [], anims } = deck.slide(id) ?? {}
      // A slide that came from the narrow size, and still has room there, goes back as it was.
      const fits = look.resized && els.every(isInTheMiddle)
      const patches = new Map<string, ElementPatch>()
      for (const each of els) {
        const el = shifted(each, shift)
        const change = size === '16:9' && shift ? 'stay' : fits ? 'max' : how
        patches.set(el.id, { x: el.x, ...resizedEl(el, size, change) })
      }
      for (const [el, patch] of patches) deck.updateEl(id, el, patch)
      const ways = resizedAnims(anims, els, patches)
      if (ways) deck.setSlide(id, { anims: ways })
    }
    const isAsMade = look.resized || (size === '16:9' && shift)
    deck.setLook({
      size: size === '4:3' || look.stageW ? size : undefined,
      resized: isAsMade ? undefined : how,
    })
  })
}
