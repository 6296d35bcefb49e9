// What holds for the pages of any document, whatever else their rules say.
import { isTall, keepsNext } from '../pages/cuts'
import type { Story } from '../pages/story'
import { type Page, type Place, ROUNDING } from '../pages/values'

/** Where pages break a law, in words. */
export function faultsOf(story: Story, pages: readonly Page[]): string[] {
  return [
    ...lostText(story, pages),
    ...pages.flatMap(page => overfull(story, page)),
    ...lostNotes(story, pages),
  ]
}

const nameOf = ({ at, cut, from }: Place) => `${at}${cut || from ? `+${from ?? cut!.pos()}` : ''}`

/** The pieces of all pages are the document, each once and in order. */
function lostText({ blocks }: Story, pages: readonly Page[]): string[] {
  const faults: string[] = []
  let next: Place = { at: 0 }
  for (const { bands } of pages)
    for (const { pieces } of bands.flatMap(({ columns }) => columns))
      for (const { at, start, to } of pieces) {
        if (nameOf(start) !== nameOf(next))
          faults.push(`${nameOf(start)} follows where ${nameOf(next)} should`)
        next = to ? { at, cut: to } : { at: at + 1 }
      }
  return next.at === blocks.length ? faults : [...faults, `the text ends at ${nameOf(next)}`]
}

/** No column reaches into its notes, and no heading ends a page without the text that it stays with. */
function overfull(story: Story, { start, bands, foot, next }: Page): string[] {
  const { contentH } = story.options
  const faults: string[] = []
  for (const { top, columns } of bands)
    for (const { reach, pieces } of columns) {
      const isAlone = pieces.length === 1 && !bands[0].top && isTall(pieces[0].item, contentH)
      if (top + reach > contentH - foot.height + ROUNDING && !isAlone)
        faults.push(`page ${start.page} is overfull`)
    }
  const last = bands.at(-1)?.columns.at(-1)?.pieces.at(-1)
  if (next && last && !last.to && keepsNext(last.item) && story.isHeld(next.place.at))
    faults.push(`a heading ends page ${start.page}`)
  return faults
}

/** Every footnote stands on a page, once. */
function lostNotes({ blocks }: Story, pages: readonly Page[]): string[] {
  const cited = blocks.flatMap(({ notes }) => notes.map(({ id }) => id)).sort()
  const shown = pages.flatMap(({ foot }) => foot.ids).sort()
  return cited.join() === shown.join() ? [] : ['notes are missing or stand there twice']
}
