// Slides for another stage: those of a whole deck, and single ones from another deck.

import {
  type Deck,
  MASTER_ID,
  movedEl,
  movedGuides,
  movedOnMaster,
  movedWays,
  movedX,
  moveTo,
  type NewElement,
  type Resizing,
  type SlideElement,
  type SlideSize,
  type StageMove,
} from '../model'
import { fieldBox } from './fields'

/** What stood on a slide of the width `from`, for one of the width `to`. */
export const restaged = <El extends NewElement>(els: readonly El[], from: number, to: number): El[] =>
  els.map(el => ({ ...el, ...movedEl(el, { from, to, by: Math.min(1, to / from) }) }))

const isOver = (x: number, w: number, stageW: number) => x < 0 || x + w > stageW

/** A number, a date or a footer that stands where it was put in is where it would be put in on the other stage. */
function fieldAnew(
  { field, x, w }: SlideElement,
  { from, to }: StageMove,
): Pick<SlideElement, 'x'> | undefined {
  const box = field && fieldBox(field, from)
  return box && x === box.x && w === box.w ? { x: fieldBox(field, to).x } : undefined
}

/** In its own size, or because it reached over the edge there before. */
function hasRoom(el: SlideElement, move: StageMove): boolean {
  const { x, w, over } = el
  const next = fieldAnew(el, move)?.x ?? movedX(move, x)
  return !isOver(next, w, move.to) || (x === over?.x && w === over.w)
}

/** Slides that leave the size they were made in go back to it as they were. */
export function resizeSlides(deck: Deck, size: SlideSize, how: Resizing): void {
  const { look, guides } = deck
  if (size === (look.size ?? (look.stageW ? undefined : '16:9'))) return
  const move = moveTo(size, how, look)
  const anew = moveTo(size, how, { ...look, resized: undefined })
  const isWider = size === '16:9' && !look.resized
  const isAsMade = look.resized || (size === '16:9' && look.stageW && !look.size)
  const sized = {
    size: size === '4:3' || look.stageW ? size : undefined,
    resized: isAsMade ? undefined : how,
  }
  const resize = (id: string) => {
    const { els = [], anims } = (id === MASTER_ID ? deck.master() : deck.slide(id)) ?? {}
    // On the wide stage something may have come to where the narrow one has no room.
    const own = anew.by < move.by && !els.every(el => hasRoom(el, move)) ? anew : move
    for (const el of els) {
      const moved = (id === MASTER_ID ? movedOnMaster : movedEl)(el, own)
      const isAsLarge = (moved.w ?? el.w) === el.w
      const patch = { ...moved, ...(isAsLarge && fieldAnew(el, own)) }
      const over = isWider && isOver(el.x, el.w, move.from) ? { x: patch.x ?? el.x, w: el.w } : undefined
      deck.updateEl(id, el.id, { ...patch, over })
    }
    const ways = movedWays(anims, els, own)
    if (ways) deck.setSlide(id, { anims: ways })
  }
  deck.transact(() => {
    deck.resizeArtwork({ ...look, ...sized }, move)
    deck.withRemoved(ids => [...ids, MASTER_ID].forEach(resize))
    if (guides.x.length + guides.y.length) deck.setGuides(movedGuides(guides, move))
    deck.setLook(sized)
  })
}
