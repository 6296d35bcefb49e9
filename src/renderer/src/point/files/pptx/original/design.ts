// The file that came with the design of today: another theme and another size of its slides are written into the parts that
// say them, and what was read of the slides follows. Only then are the slides compared.
import { type Archive, withTexts } from '../../../../office'
import {
  type DeckData,
  holdsDesign,
  inkOn,
  movedEl,
  movedOnMaster,
  movedWays,
  moveSince,
  type NewElement,
  resolveTheme,
  type SlideElement,
  type StageMove,
  stageWidth,
  themedBy,
} from '../../../model'
import type { CarriedDeck } from '../carried'
import { sizeAfter, withSize } from '../resizing'
import { USUAL_SIZE } from '../slideSize'
import { MAIN } from './presentation'
import { type ReadFile, type ReadSlide, settled } from './record'
import { type ThemeChange, withTheme } from './theme'

export interface Designed {
  archive: Archive
  anchors: CarriedDeck
  read: ReadFile
  /** Its parts say the deck's theme. */
  hasTheme: boolean
}

function mapped(read: ReadFile, change: (slide: ReadSlide) => ReadSlide): ReadFile {
  const changed = (slides: Record<string, ReadSlide> = {}) =>
    Object.fromEntries(Object.entries(slides).map(([id, slide]) => [id, change(slide)]))
  return { ...read, slides: changed(read.slides), relaid: changed(read.relaid) }
}

const withEls = (one: ReadSlide, change: (el: SlideElement) => SlideElement): ReadSlide => ({
  ...one,
  slide: { ...one.slide, els: one.slide.els.map(change) },
})

function withWays(one: ReadSlide, move: StageMove): ReadSlide {
  const anims = movedWays(one.slide.anims, one.slide.els, move)
  return anims ? { ...one, slide: { ...one.slide, anims } } : one
}

const withMaster = (read: ReadFile, change: (el: SlideElement) => SlideElement): ReadFile => ({
  ...read,
  deck: { ...read.deck, ...(read.deck.master && { master: read.deck.master.map(change) }) },
})

/** No element has it, so that whatever it has now is written. */
const UNKNOWN = ''

/** What does not follow the theme as the file does is told apart from the element as it is now. */
function unsettled(
  el: SlideElement,
  { before, now, holdsDesign }: ThemeChange,
  left: ReadonlySet<string>,
): SlideElement {
  const isOnAccent = el.kind === 'shape' && !el.fill && !el.color
  const ownInk = isOnAccent && inkOn(before.accent) !== inkOn(now.accent)
  const themed = themedBy(el, before, now, now.bg)
  const isLeft = !!el.color && !themed.color && left.has(el.color)
  const hadLayout = !holdsDesign && !!el.ph
  return {
    ...el,
    ...themed,
    ...((ownInk || isLeft || (hadLayout && el.color)) && { color: UNKNOWN }),
    ...(hadLayout && el.font && { font: UNKNOWN }),
    ...(el.kind === 'text' && el.fill === before.accent && { fill: UNKNOWN }),
  }
}

export function designed(archive: Archive, anchors: CarriedDeck, read: ReadFile, deck: DeckData): Designed {
  let now: Designed = { archive, anchors, read, hasTheme: false }
  const [before, theme] = [resolveTheme(read.deck.theme, read.deck.look), resolveTheme(deck.theme, deck.look)]
  if (before !== theme) {
    const change = { before, now: theme, holdsDesign: holdsDesign(deck), stageW: stageWidth(read.deck.look) }
    const { parts, names, left } = withTheme(archive, change)
    now = {
      archive: withTexts(archive, parts),
      anchors: { ...anchors, colors: names },
      read: mapped(read, slide => {
        const places = Object.values(slide.places)
        const isAlone = ({ id }: SlideElement) => places.filter(one => one === slide.places[id]).length === 1
        return withEls(slide, el => (isAlone(el) ? unsettled(el, change, left) : el))
      }),
      hasTheme: true,
    }
  }
  const move = moveSince(deck.look, stageWidth(read.deck.look))
  if (move.from === move.to) return now
  const change = { before: anchors.size ?? USUAL_SIZE, move }
  const resize = <El extends NewElement>(el: El): El => ({ ...el, ...movedEl(el, move) })
  return {
    ...now,
    archive: withTexts(now.archive, withSize(now.archive, MAIN, change)),
    anchors: { ...now.anchors, size: sizeAfter(change) },
    read: mapped(
      withMaster(now.read, el => movedOnMaster(el, move)),
      slide => ({
        ...withEls(withWays(slide, move), el => settled(resize(el))),
        frames: Object.fromEntries(
          Object.entries(slide.frames).map(([id, box]) => {
            const field = slide.slide.els.find(el => el.id === id)?.field
            const { x, y, w, h } = resize({ kind: 'text', ...box, field })
            return [id, { x, y, w, h }]
          }),
        ),
      }),
    ),
  }
}
