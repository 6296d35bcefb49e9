// After the text: what is left of long footnotes, then the endnotes, on its last page as far as they fit.

import { NOTE_RULE, type NotePart } from '../model/cut'
import type { EndPage, PageFlow } from '../model/pageFlow'
import { footOf } from './notes'
import type { Story } from './story'
import type { Debt, Page } from './values'

type Notes = Pick<PageFlow, 'pages' | 'endPages' | 'pageNotes' | 'noteHeights' | 'noteParts'>

export function layEnd({ options }: Story, pages: readonly Page[]): Notes {
  const { endnotes, contentH, longNotes } = options
  const pageNotes = new Map<number, string[]>()
  const noteHeights = new Map<number, number>()
  const noteParts = new Map<number, ReadonlyMap<string, NotePart>>()
  for (const { start, foot } of pages) {
    if (foot.ids.length) pageNotes.set(start.page, [...foot.ids])
    if (foot.height) noteHeights.set(start.page, foot.height)
    if (foot.parts.size) noteParts.set(start.page, foot.parts)
  }
  const last = pages.at(-1)!
  let number = last.start.page
  let debts: readonly Debt[] = last.next?.debts ?? []
  const endPages: EndPage[] = []
  if (!endnotes.length && !debts.length) return { pages: number, endPages, pageNotes, noteHeights, noteParts }

  let free = last.fill
  let ids: string[] = []
  const turn = () => {
    endPages.push({ ids, fill: Math.max(0, free) })
    ids = []
    free = contentH
    number++
  }
  const pour = (isEmpty: boolean) => {
    const ruled = ids.length > 1 ? NOTE_RULE : 0 // the line above them stands there already
    const foot = footOf([], debts, free + ruled, options, isEmpty)
    if (!foot.height) return foot
    noteParts.set(number, new Map([...(noteParts.get(number) ?? []), ...foot.parts]))
    debts = foot.debts
    free -= foot.height - ruled
    return foot
  }
  while (debts.length) {
    turn()
    const foot = pour(true)
    pageNotes.set(number, [...foot.ids])
    noteHeights.set(number, foot.height)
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
  endPages.push({ ids, fill: Math.max(0, free) })
  return { pages: number, endPages, pageNotes, noteHeights, noteParts }
}
