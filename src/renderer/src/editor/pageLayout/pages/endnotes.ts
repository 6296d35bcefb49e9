// After the text of a document: what is left of long footnotes, then the endnotes, on its last page as far as they fit.

import { NOTE_RULE, type NotePart } from '../model/cut'
import type { FlowOptions, MeasuredNote } from '../model/flow'
import type { EndPage } from '../model/pageFlow'
import { footOf } from './notes'
import type { Debt, DocumentEnd, Page } from './values'

export function layEnd(options: FlowOptions, last: Page, endnotes: readonly MeasuredNote[]): DocumentEnd {
  const { contentH, longNotes } = options
  const notes = new Map<number, readonly string[]>()
  const heights = new Map<number, number>()
  const parts = new Map<number, ReadonlyMap<string, NotePart>>([[last.start.page, last.foot.parts]])
  const pages: EndPage[] = []
  let number = last.start.page
  let debts: readonly Debt[] = last.next?.debts ?? []
  if (!endnotes.length && !debts.length) return { pages, notes, heights, parts }

  let free = last.fill
  let ids: string[] = []
  const turn = () => {
    pages.push({ ids, fill: Math.max(0, free) })
    ids = []
    free = contentH
    number++
  }
  const pour = (isEmpty: boolean) => {
    const ruled = ids.length > 1 ? NOTE_RULE : 0 // the line above them stands there already
    const foot = footOf([], debts, free + ruled, options, isEmpty)
    if (!foot.height) return foot
    parts.set(number, new Map([...(parts.get(number) ?? []), ...foot.parts]))
    debts = foot.debts
    free -= foot.height - ruled
    return foot
  }
  while (debts.length) {
    turn()
    const foot = pour(true)
    notes.set(number, foot.ids)
    heights.set(number, foot.height)
  }
  for (const { id, height } of endnotes) {
    if (height > free - (ids.length ? 0 : NOTE_RULE) && free < contentH) turn()
    const lines = longNotes?.get(id)
    if (!lines) free -= height + (ids.length ? 0 : NOTE_RULE)
    ids.push(id)
    if (!lines) continue
    debts = [{ id, lines, next: 0 }]
    pour(false)
    while (debts.length) {
      turn()
      ids.push(id)
      pour(true)
    }
  }
  pages.push({ ids, fill: Math.max(0, free) })
  return { pages, notes, heights, parts }
}
