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
  > {
  around?: (column: number) => Space['around']
}

export function layBand(story: Story, run: Run, start: Place, given: BandSpace): Band {
  const { notes, around, ...shared } = given
  const { top } = given
  const until = Math.min(run.to, given.until)
  const room = story.options.contentH - top
  const isSingle = run.boxes.length === 1

  const fill = (height: number, foot: number): Column[] => {
    const columns: Column[] = []
    let place = start
    let taken = notes
    for (const [c, box] of run.boxes.entries()) {
      const column = fillColumn(
        {
          ...shared,
          story,
          box,
          height,
          columns: run.boxes.length,
          isFirst: !c,
          isLast: c === run.boxes.length - 1,
          isOpener: given.isOpener && !c,
          margin: isSingle ? given.margin : undefined,
          until,
          notes: taken,
          foot,
          firstGap: c ? 0 : given.firstGap,
          around: around?.(c),
        },
        place,
      )
      columns.push(column)
      taken = [...taken, ...column.notes]
      place = column.end
      const isDone = place.at >= until || (column.turn && column.turn !== 'column')
      if (isDone || (!column.pieces.length && !around)) break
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
  if (footOver(columns)) {
    // What needs that room itself leaves the block with the notes to the next page.
    const noted = story.blocks.findIndex(({ notes }, at) => at > start.at && notes.length > 0)
    if (noted > 0 && noted < until)
      return layBand(story, run, start, { ...given, until: story.heldFrom(noted) })
  }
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

const tallestOf = (columns: readonly Column[]) => Math.max(...columns.map(({ height }) => height))

const bandOf = (top: number, columns: readonly Column[]): Band => ({
  top,
  columns,
  height: tallestOf(columns),
})
