// Pages of the pass before. The same start and the same measured blocks give the same page: after a key, only those from
// the changed one on are laid out, until one begins as before.
import type { FlowItem, FlowOptions } from '../model/flow'
import type { PageRoom } from '../model/rooms'
import { keepsNext } from './cuts'
import type { Story } from './story'
import { firstOf, type Page, type PageStart, type Piece, type Place } from './values'

export class KeptPages {
  private story?: Story
  private settings = ''
  private byNumber = new Map<number, Page>()

  /** To be asked for pages of this story from now on. */
  open(story: Story): void {
    const settings = settingsOf(story.options)
    if (settings !== this.settings || !this.story) this.byNumber.clear()
    this.settings = settings
  }

  /** The page that begins there, if it is as in the pass before. */
  find(story: Story, start: PageStart): Page | undefined {
    const page = this.byNumber.get(start.page)
    if (!page || !this.story || !isSameStart(page.start, start)) return
    const [from, end] = [page.start.place.at, endOfReading(this.story, page)]
    const by = start.place.at - from
    if (end >= this.story.blocks.length || end + by >= story.blocks.length) return // its end is another matter
    // The block above may hold the first one to itself.
    for (let at = Math.max(0, from - 1, -by); at <= end; at++)
      if (!isSameBlock(this.story, at, story, at + by)) return
    if (page.bands.some(band => !hasSameColumns(this.story!, firstOf(band).at, story, by))) return
    return by || this.story.blocks[from].pos !== story.blocks[from + by].pos
      ? moved(page, by, start, story)
      : page
  }

  keep(story: Story, pages: readonly Page[]): void {
    this.story = story
    this.byNumber = new Map(pages.map(page => [page.start.page, page]))
  }
}

/** All that every page depends on. */
const settingsOf = ({
  contentH,
  textW,
  rtl,
  lastColumns,
  firstTop,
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
    shift(1),
    shift(2),
    longNotes?.size,
    endnotes.length,
  ])

function isSameStart(before: PageStart, now: PageStart): boolean {
  const isSame = before.isBlankBefore === now.isBlankBefore && !before.debts.length && !now.debts.length
  return isSame && isSamePlace(before.place, now.place)
}

const isSamePlace = (a: Place, b: Place): boolean =>
  a.from === b.from &&
  a.isAround === b.isAround &&
  !a.item === !b.item &&
  a.cut?.index === b.cut?.index &&
  a.cut?.before === b.cut?.before &&
  a.cut?.after === b.cut?.after

/** The last block that was asked before the page was found: the next one, with all that it stays with. */
function endOfReading({ blocks }: Story, { next }: Page): number {
  let at = next?.place.at ?? blocks.length
  const isHeld = (item?: FlowItem) =>
    item && (keepsNext(item) || item.floating || item.node.type.name === 'sectionBreak')
  while (isHeld(blocks[at])) at++
  return at + 1
}

function isSameBlock(before: Story, at: number, now: Story, to: number): boolean {
  const [a, b] = [before.blocks[at], now.blocks[to]]
  if (!a.measured || a.measured !== b.measured || a.notes.length !== b.notes.length) return false
  if (a.notes.some(({ id, height }, i) => id !== b.notes[i].id || height !== b.notes[i].height)) return false
  const own = before.options.pictures?.boxes.get(a.pos)
  const other = now.options.pictures?.boxes.get(b.pos)
  return own === other || JSON.stringify(own) === JSON.stringify(other)
}

function hasSameColumns(before: Story, at: number, now: Story, by: number): boolean {
  const [own, other] = [before.runAt(at).boxes, now.runAt(at + by).boxes]
  return own.length === other.length && own.every(({ x, w }, i) => x === other[i].x && w === other[i].w)
}

/** The same page so many blocks further on. */
function moved(page: Page, by: number, start: PageStart, { blocks }: Story): Page {
  const placeOf = (place: Place): Place => ({ ...place, at: place.at + by })
  const pieceOf = (piece: Piece): Piece => {
    const { pos } = blocks[piece.at + by]
    return { ...piece, at: piece.at + by, start: placeOf(piece.start), item: { ...piece.item, pos } }
  }
  const columnOf = (column: Page['bands'][0]['columns'][0]) => ({
    ...column,
    pieces: column.pieces.map(pieceOf),
    end: placeOf(column.end),
  })
  const first = firstOf(page.bands[0])
  const shift = blocks[first.at + by].pos - first.item.pos
  return {
    ...page,
    start,
    bands: page.bands.map(band => ({ ...band, columns: band.columns.map(columnOf) })),
    holders: page.holders.map(at => at + by),
    room: page.room && movedRoom(page.room, shift),
    next: page.next && { ...page.next, place: placeOf(page.next.place) },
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
