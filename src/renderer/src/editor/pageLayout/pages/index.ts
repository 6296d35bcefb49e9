// Pages of a text, one after the other. Each is a function of where it starts, so none is ever laid out again; after a
// change, only pages from there on are made, until one begins as before (kept.ts).
//
// What ends where:
// - Lists and paragraphs with footnotes move whole to the next page, and go on only in the columns of their own, or over
//   several pages where they fit none; with facing margins, so does every block. Word files of other programs end pages
//   inside all of them (`fullPages` of the layout).
// - Contents go on line by line, as each of their lines is a paragraph in a file; in columns of several widths they stay whole.
// - A table goes on in the next column row by row; with cells merged downwards, the browser draws the rows of each column
//   as one table (model/rowsApart.ts). One that is wider than its column stands in it narrower (model/fitted.ts).
// - On a page with placed pictures, lists run around them; tables stand above and under them.
// - A placed picture is tried on the page where its block comes to stand without it.
import { correctionsOf } from '../correct'
import type { FlowItem, FlowOptions } from '../model/flow'
import type { PageFlow } from '../model/pageFlow'
import { layEnd } from './endnotes'
import { KeptPages } from './kept'
import { layPage } from './page'
import { Story } from './story'
import type { Page, PageStart } from './values'

export function layOutPages(items: readonly FlowItem[], options: FlowOptions, kept?: KeptPages): PageFlow {
  const story = new Story(items, options)
  return correctionsOf(story, layPages(story, kept))
}

export function layPages(story: Story, kept?: KeptPages): Page[] {
  const { blocks, options } = story
  const pages: Page[] = []
  kept?.open(story)
  let { endnotes } = options
  let start: PageStart | undefined = {
    place: { at: 0 },
    ...{ page: 1, number: 1 },
    ...{ debts: [], isBlankBefore: false },
  }
  while (start && (start.place.at < blocks.length || !pages.length)) {
    const page: Page = kept?.find(story, start) ?? newPage(story, start)
    const { next }: Page = page
    const after: FlowItem | undefined = next && blocks[next.place.at]
    start = next
    if (after && next!.number > 1) {
      pages.push(page)
      continue
    }
    const own = after ? endnotes.filter(({ pos }) => pos < after.pos) : endnotes
    endnotes = endnotes.slice(own.length)
    const end = layEnd(options, page, own)
    pages.push({ ...page, end })
    if (next) start = { ...next, page: next.page + Math.max(1, end.pages.length) - 1, debts: [] }
  }
  kept?.keep(story, pages)
  return pages
}

function newPage(story: Story, start: PageStart): Page {
  story.furthest = start.place.at
  const page = layPage(story, start)
  return { ...page, tried: story.furthest }
}

export { KeptPages }
