// Text of one run on one page: fills its columns, again where notes of a later one take room from those before it, where a
// block cannot go on as it came to stand, and to make them even.

import { holdsPlaced } from '../../schema/spots'
import type { ColumnBox } from '../model/columns'
import { isFreeBetween, takenDownTo } from './apart'
import type { Placed } from './beside'
import { fillColumn } from './column'
import { noteRoom } from './notes'
import type { Space } from './step'
import type { Run, Story } from './story'
import { type Band, type Column, type Place, ROUNDING } from './values'

const BALANCE_STEPS = 14
const NOTE_STEPS = 10

/** What a page gives to a run. */
export interface BandSpace
  extends Pick<
    Space,
    | 'top'
    | 'margin'
    | 'isOpener'
    | 'until'
    | 'notes'
    | 'mostNotes'
    | 'keepsNotes'
    | 'owed'
    | 'firstGap'
    | 'rest'
    | 'placed'
    | 'whole'
  > {}

export function layBand(story: Story, run: Run, start: Place, given: BandSpace): Band {
  const { top, notes } = given
  const until = Math.min(run.to, given.until)
  const room = story.options.contentH - top
  const isSingle = run.boxes.length === 1
  // With cut rows, a table keeps to the margins of the page where it began: with facing ones it may reach the next column.
  const { shift } = story.options
  const isCut = () => story.blocks[start.at].cutsOfTall()?.cuts.some(({ split }) => split?.kind === 'cells')
  const isAside = start.cut !== undefined && shift(1) !== shift(2) && isCut()
  const boxes = isAside ? run.boxes.slice(0, 1) : run.boxes

  const takenFrom = ({ box, height, room }: Column) =>
    room?.begun
      ? Number.POSITIVE_INFINITY
      : takenDownTo(given.placed?.stretches ?? [], box, top + height, story.options.textW)
  const fill = (height: number, foot: number): Column[] => {
    const columns: Column[] = []
    let place = start
    let taken = notes
    for (const [c, box] of boxes.entries()) {
      const column = fillColumn(
        {
          story,
          top,
          box,
          height,
          columns: run.boxes.length,
          hasWidths: run.hasWidths,
          isFirst: !c,
          taken: Math.max(0, ...columns.map(takenFrom)),
          isLast: c === boxes.length - 1,
          isOpener: given.isOpener && !c,
          margin: isSingle ? given.margin : undefined,
          until,
          notes: taken,
          foot,
          mostNotes: given.mostNotes,
          keepsNotes: given.keepsNotes,
          owed: given.owed,
          firstGap: c ? 0 : given.firstGap,
          rest: given.rest,
          placed: given.placed,
          whole: given.whole,
        },
        place,
      )
      columns.push(column)
      taken = [...taken, ...column.notes]
      place = column.end
      const isDone = place.at >= until || (column.turn && column.turn !== 'column')
      if (isDone || (!column.pieces.length && !given.placed)) break
    }
    return isSingle ? columns : restClearOf(columns, start, given)
  }
  if (isSingle) return bandOf(top, fill(room, 0))

  /** Notes of a later column also take room from those before it. */
  const footOver = (columns: readonly Column[]) => {
    const foot = noteRoom([...notes, ...columns.flatMap(column => column.notes)])
    return columns.some(({ height }) => height > room - foot + ROUNDING) ? foot : 0
  }
  let columns = fill(room, 0)
  let foot = footOver(columns)
  if (foot) {
    // What goes on takes its notes along, so the least height for those that stay has to be found.
    let low = 0
    columns = fill(room, foot)
    for (let step = 0; step < NOTE_STEPS && foot - low > 1; step++) {
      const middle = (low + foot) / 2
      const tried = fill(room, middle)
      if (footOver(tried)) low = middle
      else [columns, foot] = [tried, middle]
    }
  }
  /** The same without a block and those that it stays with, unless the page begins with them. */
  const without = (at: number) => {
    const held = story.heldFrom(at)
    return layBand(story, run, start, { ...given, until: held > start.at ? held : at })
  }
  if (footOver(columns)) {
    // What needs that room itself leaves the block with the notes to the next page.
    const noted = story.blocks.findIndex(({ notes }, at) => at > start.at && notes.length > 0)
    if (noted > 0 && noted < until) return without(noted)
  }
  const isNew = (pos?: number): pos is number => pos !== undefined && !given.whole.includes(pos)
  const inOneColumn = (pos: number) => layBand(story, run, start, { ...given, whole: [...given.whole, pos] })
  const reaching = reachingUnder(columns, given, story.options.textW)
  if (isNew(reaching)) return inOneColumn(reaching)
  const split =
    (run.hasWidths ? splitOverPage(columns) : underPlaced(columns, given, story.options.textW)) ??
    withPicture(story, columns)
  const mayWait = split && (!given.isOpener || story.heldFrom(split.at) > start.at)
  if (split && split.at < until && mayWait) return without(split.at)
  // Lines with several widths that no page holds fill the first column of one after the other.
  const long = split && run.hasWidths ? story.blocks[split.at].pos : undefined
  if (isNew(long)) return inOneColumn(long)
  const isWhole = (tried: readonly Column[]) => tried.at(-1)!.end.at >= run.to
  if (!isWhole(columns)) return bandOf(top, columns)

  // Even columns have the notes of the page under them, wherever their words stand.
  const under = noteRoom([...notes, ...columns.flatMap(column => column.notes)])
  let [low, high] = [0, tallestOf(columns)]
  for (let step = 0; step < BALANCE_STEPS && high - low > 0.5; step++) {
    const middle = (low + high) / 2
    const tried = fill(Math.min(room, middle + under), under)
    const isPoor = tried.some(({ isPoor, isOver }) => isPoor || isOver) || !tried[0].pieces.length
    const fits = isWhole(tried) && !isPoor && reachingUnder(tried, given, story.options.textW) === undefined
    if (fits) [columns, high] = [tried, tallestOf(tried)]
    else low = middle
  }
  return bandOf(top, columns)
}

/** What goes on from the page before does so in the first column, clear of pictures: those that leave it no place come later. */
function restClearOf(columns: Column[], { cut, from }: Place, { placed }: BandSpace): Column[] {
  const [first, ...others] = columns
  const [rest] = first.pieces
  const isBeside = placed !== undefined && from !== undefined && !rest?.isApart
  return cut && (!rest || isBeside) ? [{ ...first, isOver: true }, ...others] : columns
}

/** Lines that have several widths on a page cannot go on on the next one: their block waits for that as a whole. */
function splitOverPage(columns: readonly Column[]): Place | undefined {
  const { end } = columns.at(-1)!
  if (end.from === undefined || end.cut?.split?.kind === 'block') return
  const parts = columns.filter(({ pieces }) => pieces.some(({ at }) => at === end.at))
  return parts.length > 1 || !columns.at(-1)!.pieces.length ? end : undefined
}

/** A placed picture stands on the page of its paragraph, so that one goes on over the page's end only if no page holds it. */
function withPicture({ blocks }: Story, columns: readonly Column[]): Place | undefined {
  const { end } = columns.at(-1)!
  return end.cut && holdsPlaced(blocks[end.at].node) ? end : undefined
}

/** A text goes on in the next column only if no placed picture stands beside its beginning down to where it ends there. */
function reachingUnder(
  columns: readonly Column[],
  { placed, top }: BandSpace,
  textW: number,
): number | undefined {
  if (!placed) return
  const parts = columns.flatMap(({ box, pieces }) => pieces.map(piece => ({ box, piece })))
  const first = parts.find(({ piece: { at, y, isApart, start, to }, box }) => {
    if (!isApart || start.cut || to?.split?.kind !== 'text') return false
    const end = parts.findLast(({ piece }) => piece.at === at)!.piece
    const own = widthOf(box, placed, textW)
    const reach = Math.max(y + 1, end.y + end.height)
    return !isFreeBetween(placed.stretches, own, top + y, top + reach, textW)
  })
  return first?.piece.item.pos
}

/** With facing margins the browser finds a block no place beside pictures that stands in the margin of the page before. */
const widthOf = (box: ColumnBox, { shift }: Placed, textW: number): ColumnBox =>
  shift ? { x: 0, w: textW } : box

/**
 * A block goes on over the page's end where no placed picture stands under its beginning, or where the page does without the
 * floats of those. A text that begins in the last column may end above them, as the page's end is drawn under them.
 */
function underPlaced(
  columns: readonly Column[],
  { placed, top }: BandSpace,
  textW: number,
): Place | undefined {
  const { end } = columns.at(-1)!
  const isList = end.cut?.split?.kind === 'block' && !end.isApart // whose items stand around them one by one
  if (!placed || !end.cut || isList || end.floats) return
  const column = columns.find(({ pieces }) => pieces.some(({ at }) => at === end.at))
  if (!column || (column === columns.at(-1) && end.cut.split?.kind === 'text')) return
  const y = top + column.pieces.find(({ at }) => at === end.at)!.y
  return isFreeBetween(placed.stretches, column.box, y, Number.POSITIVE_INFINITY, textW) ? undefined : end
}

const tallestOf = (columns: readonly Column[]) => Math.max(...columns.map(({ height }) => height))

const bandOf = (top: number, columns: readonly Column[]): Band => ({
  top,
  columns,
  height: tallestOf(columns),
})
