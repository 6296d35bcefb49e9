// Replacing words, run by run and cell by cell, so that formatting stays.

import { isWithin, replaced, searchFor, type TextSearch } from '../../lib/textSearch'
import { type Deck, mapRuns, type RichText, type SlideElement } from '../model'
import { type FindHit, searchedIn } from './hits'

/**
 * Counts across all the texts that it is given. `once` takes the first place that does not say so yet: the new words may hold the
 * old ones, and are not to be put in again at the next call.
 */
class Replacer {
  count = 0
  private readonly search: TextSearch | null
  constructor(
    query: string,
    readonly by: string,
    readonly once = false,
  ) {
    this.search = searchFor(query)
  }

  replace = (text: string): string => {
    if (!this.search) return text
    const { by, once } = this
    let isDone = once && this.count > 0
    const now = replaced(text, this.search, by, place => {
      if (isDone || (once && isWithin(text, by, place))) return false
      isDone = once
      return true
    })
    this.count += now.count
    return now.text
  }
}

export function replaceIn(content: RichText | undefined, query: string, by: string, once = false) {
  const replacer = new Replacer(query, by, once)
  return { content: content && mapRuns(content, replacer.replace), count: replacer.count }
}

function replaceInElement(deck: Deck, slideId: string, el: SlideElement, replacer: Replacer): void {
  const text = el.text && mapRuns(el.text, replacer.replace)
  if (text !== el.text) deck.updateEl(slideId, el.id, { text })
  if (!el.table) return
  const { count } = replacer
  const rows = el.table.rows.map(row => row.map(replacer.replace))
  if (replacer.count > count) deck.updateEl(slideId, el.id, { table: { ...el.table, rows } })
}

/** Answers whether there was anything left to replace. */
export function replaceFirst(deck: Deck, hit: FindHit, query: string, by: string): boolean {
  const replacer = new Replacer(query, by, true)
  deck.transact(() => {
    const el = deck.element(hit.slide, hit.el)
    if (el) replaceInElement(deck, hit.slide, el, replacer)
  })
  return replacer.count > 0
}

/** One step of undo. Answers the number of replacements. */
export function replaceEverywhere(deck: Deck, query: string, by: string): number {
  const replacer = new Replacer(query, by)
  deck.transact(() => {
    for (const { id, els } of searchedIn(deck)) {
      for (const el of els) replaceInElement(deck, id, el, replacer)
    }
  })
  return replacer.count
}
