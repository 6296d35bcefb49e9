// Cutting one block over the ends of pages.
import type { Cut, CutInfo, NoteAt } from './cut'

export interface SplitPart {
  cut: Cut
  at: number // where the next page begins, counted from the block
  free: number // that its text leaves of this page, for notes too
  notes: readonly string[] // of this page
}

export interface SplitPlan {
  parts: SplitPart[]
  rest: number // height on the page that holds the block's end
  restNotes: readonly string[]
}

/** The line above the notes of a page, with its space. */
export const NOTE_RULE = 14
const ROUNDING = 0.01

/**
 * The cuts that spread a block over pages; null when none fits on the first. `firstHasNotes` says that the first page
 * has its note line already, `firstMost` how high more notes can be there: the rest of them goes on on the next. `isFirst`
 * says that nothing stands above the block there, so that no other page has more room for its first lines.
 */
export function splitAcross(
  info: CutInfo,
  firstRoom: number,
  pageH: number,
  firstHasNotes = false,
  firstMost = pageH,
  isFirst = false,
): SplitPlan | null {
  const { height, hang = 0, cuts, pieces } = info
  const parts: SplitPart[] = []
  let start = 0
  let repeat = 0
  let under: Cut['under']
  let room = firstRoom
  let done = 0
  /** From the top of the page down to a height of the block. */
  const heightTo = (end: number) => repeat + end - start - (under && end >= under.end ? under.rise : 0)
  const notesUntil = (end: number) => {
    const notes = (info.notes ?? []).filter(({ at }) => at >= start && at < end)
    const height = noteRoom(notes, firstHasNotes && !parts.length)
    return { notes, height: parts.length ? height : Math.min(height, firstMost) }
  }

  while (heightTo(height) + hang + notesUntil(height + 1).height > room + ROUNDING) {
    const fits = (cut: Cut) => heightTo(cut.before) + notesUntil(cut.before).height <= room + ROUNDING
    const leaves = (cut: Cut) =>
      cut.index - done >= (parts.length ? info.minNext : info.minFirst) && pieces - cut.index >= info.minLast
    const open = cuts.filter(cut => cut.index > done)
    let cut = open.findLast(cut => leaves(cut) && fits(cut))
    if (!cut && info.always && (isFirst || room >= pageH - ROUNDING)) cut = open.findLast(fits) ?? open[0]
    if (!cut) break
    const at = cut.pos()
    if (at < 0) return null
    const free = room - heightTo(cut.before)
    parts.push({ cut, at, free, notes: notesUntil(cut.before).notes.map(({ id }) => id) })
    start = cut.after
    under = cut.under
    repeat = cut.repeat
    room = pageH
    done = cut.index
  }
  if (!parts.length) return null
  return {
    parts,
    rest: heightTo(height),
    restNotes: notesUntil(height + 1).notes.map(({ id }) => id),
  }
}

export function noteRoom(notes: readonly Pick<NoteAt, 'height'>[], hasRule: boolean): number {
  if (!notes.length) return 0
  return notes.reduce((sum, note) => sum + note.height, hasRule ? 0 : NOTE_RULE)
}
