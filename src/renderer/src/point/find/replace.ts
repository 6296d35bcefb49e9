// Replacing words, run by run and cell by cell, so that formatting stays.

import { replaced, searchFor, type TextSearch } from '../../lib/textSearch'
import { type Deck, mapRuns, type RichText, type SlideElement } from '../model'
import type { FindHit } from './hits'

/** Counts across all the texts that it is given, and leaves them alone once `most` is reached. */
class Replacer {
  count = 0
  private readonly search: TextSearch | null
  constructor(
    query: string,
    readonly by: string,
    readonly most: number,
  ) {
    this.search = searchFor(query)
  }

  replace = (text: string): string => {
    if (!this.search) return text
    const { count, text: result } = replaced(text, this.search, this.by, this.most - this.count)
    this.count += count
    return result
  }
}

export function replaceIn(content: RichText | undefined, query: string, by: string, once = false) {
  const replacer = new Replacer(query, by, once ? 1 : Infinity)
  return { content: content && mapRuns(content, replacer.replace), count: replacer.count }
}

/** Answers the number of replacements. */
function replaceInElement(
  deck: Deck,
  slideId: string,
  el: SlideElement,
  query: string,
  by: string,
  once: boolean,
) {
  const { content, count } = replaceIn(el.text, query, by, once)
  if (content !== el.text) deck.updateEl(slideId, el.id, { text: content })
  if (!el.table) return count
  const cells = new Replacer(query, by, once ? 1 - count : Infinity)
  const rows = el.table.rows.map(row => row.map(cells.replace))
  if (cells.count) deck.updateEl(slideId, el.id, { table: { ...el.table, rows } })
  return count + cells.count
}

export function replaceFirst(deck: Deck, hit: FindHit, query: string, by: string): void {
  deck.transact(() => {
    const el = deck.element(hit.slide, hit.el)
    if (el) replaceInElement(deck, hit.slide, el, query, by, true)
  })
}

/** One step of undo. Answers the number of replacements. */
export function replaceEverywhere(deck: Deck, query: string, by: string): number {
  return deck.transact(() => {
    let count = 0
    for (const { id, els } of deck.all()) {
      for (const el of els) count += replaceInElement(deck, id, el, query, by, false)
    }
    return count
  })
}
