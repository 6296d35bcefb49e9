// The room that placed pictures take of a page, known before any text stands on it.
import type { Cut } from '../model/cut'
import type { FlowItem } from '../model/flow'
import {
  type Box,
  leastEnds,
  liftsOf,
  loweredUnder,
  type PageRoom,
  type Stretch,
  stretchesOf,
  stretchesUnder,
} from '../model/rooms'
import { isApart } from './cuts'
import type { Story } from './story'
import { type PageStart, type Place, ROUNDING, restOf } from './values'

const ABOVE_BOTTOM = 8 // px above the bottom margin, where placed pictures take no room any more

/** With which pictures a page is tried. */
export interface Wish {
  holders: readonly number[] // blocks whose pictures take room
  lift: number // the height of the notes above which they stand
  until: number // the block that comes on a later page
  keepsNotes: boolean // text goes on with its notes, whatever that leaves empty beside pictures
}

export interface Setting {
  /** Where the text begins: measured anew if its lines are others here. */
  place: Place
  stretches: readonly Stretch[]
  room?: PageRoom
  /** The height of what is left of a list or table, if pictures would stand on it: they make way. */
  cover: number
  rest?: FlowItem // of a paragraph, as it stands without pictures
}

/** The room that they take of a page. */
export function boxesOf(
  { blocks, options }: Story,
  page: number,
  { holders, lift }: Pick<Wish, 'holders' | 'lift'>,
  cover = 0,
): Box[] {
  const spots = holders.flatMap(at => options.pictures!.boxes.get(blocks[at].pos) ?? [])
  const boxes = cover ? loweredUnder(spots, options, cover) : spots
  const lifts = liftsOf(boxes, options.contentH, lift)
  const side = options.shift(page)
  return boxes.map(({ left, top, right, bottom }, i) => ({
    left: left - side,
    top: top - lifts[i],
    right: right - side,
    bottom: bottom - lifts[i],
  }))
}

/** How far down they reach at least, however high they are lifted. */
export const lowestEnd = ({ blocks, options }: Story, { holders }: Wish): number =>
  Math.max(0, ...leastEnds(holders.flatMap(at => options.pictures!.boxes.get(blocks[at].pos) ?? [])).values())

function stretchesFor(story: Story, page: number, wish: Wish, cover = 0): Stretch[] {
  if (!wish.holders.length) return []
  const { textW, contentH } = story.options
  const columns = wish.holders.flatMap(at => {
    const { boxes } = story.runAt(at)
    return boxes.length > 1 ? boxes : []
  })
  return stretchesOf(boxesOf(story, page, wish, cover), textW, contentH - ABOVE_BOTTOM, columns)
}

/** Whether they find no place under what is left of a list or table. */
export const standOnRest = (story: Story, page: number, wish: Wish, cover: number): boolean =>
  cover > 0 &&
  stretchesFor(story, page, wish, cover).some(
    ({ top, left, right }) => top < cover - ROUNDING && left + right > 0,
  )

export function settingOf(story: Story, { place, number: page }: PageStart, wish: Wish): Setting {
  const { blocks, options } = story
  const { at, cut, isAround } = place
  const block = blocks[at]
  const stretchesHere = stretchesFor(story, page, wish)
  if (story.runAt(at).boxes.length > 1) {
    const room = wish.holders.length ? { stretches: stretchesHere } : undefined
    return { place, stretches: stretchesHere, room, cover: 0 }
  }
  if (cut && block.node.type.name !== 'paragraph' && !isApart(cut))
    return settingUnder(story, page, place, cut, wish)
  const stretches = stretchesFor(story, page, wish)
  const room: PageRoom | undefined = wish.holders.length ? { stretches } : undefined
  const hasPictures = room !== undefined || block.hang > 0 || Boolean(block.pictures?.length)
  const hasOtherLines = cut && !isApart(cut) && (isAround || hasPictures || cut.partsLine)
  if (!hasOtherLines || !options.pictures) return { place, stretches, room, cover: 0 }
  const from = cut.pos()
  const rest = options.pictures.rest(block, from)
  const inText = room && { ...room, inset: rest.inset, start: block.pos + from }
  return { place: { at, from }, stretches, room: inText, cover: 0, rest }
}

/** Under what is left of a list or table, which keeps its lines. */
function settingUnder(story: Story, page: number, place: Place, cut: Cut, wish: Wish): Setting {
  const block = story.blocks[place.at]
  const rest = restOf(block, cut)
  const height = rest + block.mb
  const isCovered = stretchesFor(story, page, wish).some(
    ({ top, left, right }) => top < rest - ROUNDING && left + right > 0,
  )
  const cover = isCovered ? height : 0
  const stretches = stretchesFor(story, page, wish, cover)
  const after = { pos: block.pos + block.node.nodeSize, height }
  const room = wish.holders.length ? { stretches: stretchesUnder(stretches, height), after } : undefined
  return { place, stretches, room, cover }
}
