// Replacing words, run by run and cell by cell, so that formatting stays.

import { type Deck, mapRuns, type RichText, type SlideElement } from '../model'
import { type FindHit, foldFor } from './hits'

interface Span {
  from: number
  to: number
}

/** For each code unit of the folded text, the letter that it came from: "İ" folds to two. */
function lettersOf(text: string, fold: (text: string) => string): Span[] {
  const letters: Span[] = []
  let from = 0
  for (const letter of text) {
    const span = { from, to: from + letter.length }
    for (let units = fold(letter).length; units > 0; units--) letters.push(span)
    from = span.to
  }
  return letters
}

function occurrences(text: string, query: string): Span[] {
  const fold = foldFor(query)
  const sought = fold(query)
  const folded = fold(text)
  const letters = folded.length === text.length ? null : lettersOf(text, fold)
  const spans: Span[] = []
  for (let at = folded.indexOf(sought); at >= 0; at = folded.indexOf(sought, at + sought.length)) {
    const end = at + sought.length
    spans.push(letters ? { from: letters[at].from, to: letters[end - 1].to } : { from: at, to: end })
  }
  return spans
}

/** Counts across all the texts that it is given, and leaves them alone once `most` is reached. */
class Replacer {
  count = 0
  constructor(
    readonly query: string,
    readonly by: string,
    readonly most: number,
  ) {}

  replace = (text: string): string => {
    if (!this.query) return text
    let result = ''
    let taken = 0
    for (const { from, to } of occurrences(text, this.query)) {
      if (this.count === this.most) break
      result += text.slice(taken, from) + this.by
      taken = to
      this.count++
    }
    return result + text.slice(taken)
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
