// Pages of a document, one after the other. Each is a function of where it starts, so none is ever laid out again.
import { correctionsOf } from '../correct'
import type { FlowItem, FlowOptions, PageFlow } from '../model/flow'
import { layoutSections } from '../model/sections'
import { KeptPages } from './kept'
import { knows } from './knows'
import { layPage } from './page'
import { Story } from './story'
import type { Page, PageStart } from './values'

export function layOutPages(items: readonly FlowItem[], options: FlowOptions, kept?: KeptPages): PageFlow {
  if (!knows(items, options)) return layoutSections(items, options)
  const story = new Story(items, options)
  return correctionsOf(story, layPages(story, kept))
}

export function layPages(story: Story, kept?: KeptPages): Page[] {
  const pages: Page[] = []
  kept?.open(story)
  let start: PageStart | undefined = { place: { at: 0 }, page: 1, debts: [], isBlankBefore: false }
  while (start && (start.place.at < story.blocks.length || !pages.length)) {
    const page: Page = kept?.find(story, start) ?? layPage(story, start)
    pages.push(page)
    start = page.next
  }
  kept?.keep(story, pages)
  return pages
}

export { KeptPages }
