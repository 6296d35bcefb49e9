// Pages of the pass before. The same start and the same measured blocks give the same page: after a key, only those from
// the changed one on are laid out, until one begins as before.
import type { FlowItem, FlowOptions } from '../model/flow'
import type { PageRoom } from '../model/rooms'
import { keepsNext } from './cuts'
import type { Story } from './story'
import { type Band, firstOf, type Page, type PageStart, type Piece, type Place } from './values'

interface Before {
  story: Story
  /** Where its blocks stood: they themselves know only where they stand now. */
  positions: readonly number[]
  pages: ReadonlyMap<number, Page> // by their number
}

export class KeptPages {
  private before?: Before
  private settings = ''

  /** To be asked for pages of this story from now on. */
  open(story: Story): void {
    const settings = settingsOf(story.options)
    if (settings !== this.settings) this.before = undefined
    this.settings = settings
  }

  /** The page that begins there, if it is as in the pass before. */
  find(story: Story, start: PageStart): Page | undefined {
    const { before } = this
    const page = before?.pages.get(start.page)
    if (!before || !page || !isSameStart(page.start, start)) return
    const { blocks } = before.story
    const [from, end] = [page.start.place.at, endOfReading(before.story, page)]
    const by = start.place.at - from
    if (end >= blocks.length || end + by >= story.blocks.length) return // its end is another matter
    // The block above may hold the first one to itself.
    for (let at = Math.max(0, from - 1, -by); at <= end; at++)
      if (!isSameBlock(before, at, story, at + by)) return
    const runs = page.bands.map(band => firstOf(band).at + page.blocksBefore)
    if (runs.some(at => !hasSameColumns(before.story, at, story, by))) return
    const shift = story.blocks[from + by].pos - before.positions[from]
    return by || shift ? moved(page, by, shift, start, story) : page
  }

  keep(story: Story, pages: readonly Page[]): void {
    this.before = {
      story,
      positions: story.blocks.map(({ pos }) => pos),
      pages: new Map(pages.map(page => [page.start.page, page])),
    }
  }
}

/** All that every page depends on. */
const settingsOf = ({
  contentH,
  textW,
  rtl,
  lastColumns,
  firstTop,
  spaceAtTops,
  shift,
  longNotes,
  endnotes,
}: FlowOptions) =>
  JSON.stringify([
    contentH,
    textW,
    rtl,
    lastColumns,
    firstTop,
    spaceAtTops,
    shift(1),
    shift(2),
    longNotes?.size,
    endnotes.length,
  ])

function isSameStart(before: PageStart, now: PageStart): boolean {
  const isSame = before.number === now.number && before.isBlankBefore === now.isBlankBefore
  return isSame && !before.debts.length && !now.debts.length && isSamePlace(before.place, now.place)
}

const isSamePlace = (a: Place, b: Place): boolean =>
  a.from === b.from &&
  a.isAround === b.isAround &&
  !a.item === !b.item &&
  a.cut?.index === b.cut?.index &&
  a.cut?.split?.offset === b.cut?.split?.offset && // a table keeps the place that pictures left it where it began
  a.cut?.before === b.cut?.before &&
  a.cut?.after === b.cut?.after &&
  a.cut?.pos() === b.cut?.pos() // beside another picture, lines as high as before have other words

/** The last block that was asked before the page was found: the last one tried, with all that it stays with. */
function endOfReading({ blocks }: Story, { next, tried }: Page): number {
  let at = next ? tried : blocks.length
  const isHeld = (item?: FlowItem) =>
    item && (keepsNext(item) || item.floating || item.node.type.name === 'sectionBreak')
  while (isHeld(blocks[at])) at++
  return at + 1
}

function isSameBlock({ story, positions }: Before, at: number, now: Story, to: number): boolean {
  const [a, b] = [story.blocks[at], now.blocks[to]]
  if (a !== b && !isSameMeasure(a, b)) return false
  const [boxes, others] = [story.options.pictures?.boxes, now.options.pictures?.boxes]
  if (!boxes?.size && !others?.size) return true
  const [own, other] = [boxes?.get(positions[at]), others?.get(b.pos)]
  return own === other || JSON.stringify(own) === JSON.stringify(other)
}

const isSameMeasure = (a: FlowItem, b: FlowItem): boolean =>
  a.measured !== undefined &&
  a.measured === b.measured &&
  a.notes.length === b.notes.length &&
  a.notes.every(({ id, height }, i) => id === b.notes[i].id && height === b.notes[i].height)

function hasSameColumns(before: Story, at: number, now: Story, by: number): boolean {
  const [own, other] = [before.runAt(at).boxes, now.runAt(at + by).boxes]
  return own.length === other.length && own.every(({ x, w }, i) => x === other[i].x && w === other[i].w)
}

/** The same page so many blocks and letters further on. */
function moved(page: Page, by: number, shift: number, start: PageStart, { blocks }: Story): Page {
  const blocksBefore = page.blocksBefore + by
  // A block that stands there as nowhere else has its place with it.
  const pieceOf = (piece: Piece): Piece => {
    const block = blocks[piece.at + blocksBefore]
    return piece.item === block ? piece : { ...piece, item: { ...piece.item, pos: block.pos } }
  }
  const isPlain = ({ columns }: Band) =>
    columns.every(({ pieces }) => pieces.every(({ at, item }) => item === blocks[at + blocksBefore]))
  const bandOf = (band: Band): Band =>
    isPlain(band)
      ? band
      : {
          ...band,
          columns: band.columns.map(column => ({ ...column, pieces: column.pieces.map(pieceOf) })),
        }
  const { next } = page
  return {
    ...page,
    start,
    blocksBefore,
    tried: page.tried + by,
    bands: page.bands.map(bandOf),
    holders: page.holders.map(at => at + by),
    room: page.room && movedRoom(page.room, shift),
    next: next && { ...next, place: { ...next.place, at: next.place.at + by } },
  }
}

function movedRoom(room: PageRoom, by: number): PageRoom {
  const to = <Held extends { pos: number }>(held?: Held) => held && { ...held, pos: held.pos + by }
  const { start, rest, after, begun } = room
  return {
    ...room,
    ...(start !== undefined && { start: start + by }),
    ...(rest && { rest: to(rest) }),
    ...(after && { after: to(after) }),
    ...(begun && { begun: to(begun) }),
  }
}
