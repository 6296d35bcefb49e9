import { isBeside, isFreeAbove } from './apart'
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
  > {}

export function layBand(story: Story, run: Run, start: Place, given: BandSpace): Band {
  const { top, notes } = given
  const until = Math.min(run.to, given.until)
  const room = story.options.contentH - top
  const isSingle = run.boxes.length === 1

  const isClear = ({ box, height, room }: Column) =>
    !room?.begun && isFreeAbove(given.placed?.stretches ?? [], box, top + height, story.options.textW)
  const fill = (height: number, foot: number): Column[] => {
    const columns: Column[] = []
    let place = start
    let taken = notes
    for (const [c, box] of run.boxes.entries()) {
      const column = fillColumn(
        {
          story,
          top,
          box,
          height,
          columns: run.boxes.length,
          hasWidths: run.hasWidths,
          isFirst: !c,
          isClear: columns.every(column => isClear(column)),
          isLast: c === run.boxes.length - 1,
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
        },
        place,
      )
      columns.push(column)
      taken = [...taken, ...column.notes]
      place = column.end
      const isDone = place.at >= until || (column.turn && column.turn !== 'column')
      if (isDone || (!column.pieces.length && !given.placed)) break
    }
    return columns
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
  const split = run.hasWidths ? splitOverPage(columns) : underPlaced(columns, given, story.options.textW)
  if (split && split.at < until && (split.at > start.at || !given.isOpener)) return without(split.at)
  const isWhole = (tried: readonly Column[]) => tried.at(-1)!.end.at >= run.to
  if (!isWhole(columns)) return bandOf(top, columns)

  // Even columns have the notes of the page under them, wherever their words stand.
  const under = noteRoom([...notes, ...columns.flatMap(column => column.notes)])
  let [low, high] = [0, tallestOf(columns)]
  for (let step = 0; step < BALANCE_STEPS && high - low > 0.5; step++) {
    const middle = (low + high) / 2
    const tried = fill(Math.min(room, middle + under), under)
    const fits = isWhole(tried) && tried.every(({ isPoor, isOver }) => !isPoor && !isOver)
    if (fits) [columns, high] = [tried, tallestOf(tried)]
    else low = middle
  }
  return bandOf(top, columns)
}

/** Lines that have several widths on a page cannot go on on the next one: their block waits for that as a whole. */
function splitOverPage(columns: readonly Column[]): Place | undefined {
  const { end } = columns.at(-1)!
  if (end.from === undefined || end.cut?.split?.kind === 'block') return
  const parts = columns.filter(({ pieces }) => pieces.some(({ at }) => at === end.at))
  return parts.length > 1 || !columns.at(-1)!.pieces.length ? end : undefined
}

/**
 * A block goes on over the page's end only where no placed picture stands under its beginning, or where the page does
 * without the floats of those.
 */
function underPlaced(
  columns: readonly Column[],
  { placed, top }: BandSpace,
  textW: number,
): Place | undefined {
  const { end } = columns.at(-1)!
  if (!placed || !end.isApart || end.floats) return
  const column = columns.find(({ pieces }) => pieces.some(({ at }) => at === end.at))
  if (!column) return
  const y = top + column.pieces.find(({ at }) => at === end.at)!.y
  const isUnder = placed.stretches.some(
    stretch => stretch.bottom > y && !isBeside(column.box, stretch, textW),
  )
  return isUnder ? end : undefined
}

const tallestOf = (columns: readonly Column[]) => Math.max(...columns.map(({ height }) => height))

const bandOf = (top: number, columns: readonly Column[]): Band => ({
  top,
  columns,
  height: tallestOf(columns),
})
