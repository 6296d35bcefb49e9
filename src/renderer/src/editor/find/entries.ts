// Entries for the index and the table of authorities say the words before them: what is replaced there changes in them.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { isDeleted } from '../schema'
import { matcher } from './model/find'

const WORDS: Readonly<Record<string, readonly string[]>> = {
  indexEntry: ['main', 'sub'],
  authorityEntry: ['long', 'short'],
}

/** `from` and `to` are places in `doc`, as it was before the transaction, which goes from its end to its start. */
export function replaceInEntries(
  tr: Transaction,
  doc: PmNode,
  { from, to }: { from: number; to: number },
  replacement: string,
): void {
  const $from = doc.resolve(from)
  const { parent } = $from
  const [start, end] = [$from.start(), $from.end()]
  const textOf = (one: number, other: number) => parent.textBetween(one - start, other - start)
  const found = to <= end && textOf(from, to)
  if (!found) return
  const asWord = matcher(found, { matchCase: true, wholeWord: true })
  const wordsIn = (text: string) => asWord?.(text, { left: 0 }).map(hit => hit.from) ?? []
  const isWord = () => wordsIn(textOf(start, end)).includes(textOf(start, from).length)
  parent.forEach((node, offset) => {
    const { type, attrs } = node
    const pos = start + offset
    if (pos < to || !Object.hasOwn(WORDS, type.name) || isDeleted(node)) return
    const distance = textOf(from, pos).length
    const place = tr.mapping.map(pos)
    const entry = tr.doc.nodeAt(place)!
    const changes: Record<string, string> = {}
    for (const field of WORDS[type.name]) {
      const [was, is]: string[] = [attrs[field], entry.attrs[field]]
      if (distance > was.length) continue
      const isSaid = textOf(start, pos).endsWith(was)
      // Else the same words in another order, as "Hegazy, Yasmin".
      const at = isSaid ? was.length - distance : isWord() ? wordsIn(is)[0] : undefined
      if (at === undefined) continue
      changes[field] = is.slice(0, at) + replacement + is.slice(at + found.length)
    }
    if (!Object.keys(changes).length) return
    // A new one, so that a tracked replacement can be refused with it.
    tr.insert(place + 1, type.create({ ...entry.attrs, ...changes }, null, entry.marks)).delete(
      place,
      place + 1,
    )
  })
}
