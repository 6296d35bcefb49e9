// Marking places for the index and the table of authorities, and finding what looks like a legal citation.

import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { TextSelection } from '@tiptap/pm/state'
import { edit, lineEdge } from '../../actions/edit'
import type { NodeJson } from '../../schema'

const LEGAL_SIGN = /\bv\.|\bin re\b|§|\bId\.|ضد|المادة\s+[0-9]+/gi

export function selectedText({ state }: Editor): string {
  return state.doc.textBetween(state.selection.from, state.selection.to, ' ', '').trim()
}

/** Code holds nothing but letters, and the rows of a generated table go with its next update. */
const takesEntries = (block: PmNode) => !block.type.spec.code && !block.attrs.gen

/** False when it did not go in. */
export function mark(editor: Editor, entry: NodeJson): boolean {
  const { doc, schema, selection, tr } = editor.state
  const place = lineEdge(selection, '$to')
  if (doc.resolve(place).parent.type.spec.code) return false
  return edit(editor, () => editor.view.dispatch(tr.insert(place, schema.nodeFromJSON(entry))))
}

/**
 * Puts an entry after every place that has these words or, where none has, the selected ones: "Hegazy, Yasmin" is for each
 * "Yasmin Hegazy". Answers how many; null when protection has refused them.
 */
export function markAll(editor: Editor, words: string, entryAt: (index: number) => NodeJson): number | null {
  const { schema, tr } = editor.state
  const own = endsOf(editor, words)
  const ends = own.length ? own : endsOf(editor, selectedText(editor))
  if (!ends.length) return 0
  for (let i = ends.length - 1; i >= 0; i--) tr.insert(ends[i], schema.nodeFromJSON(entryAt(i)))
  return edit(editor, () => editor.view.dispatch(tr)) ? ends.length : null
}

function endsOf({ state: { doc } }: Editor, words: string): number[] {
  const ends: number[] = []
  doc.descendants((node, pos) => {
    const { text = '' } = node
    for (let at = text.indexOf(words); words && at >= 0; at = text.indexOf(words, at + words.length))
      ends.push(pos + at + words.length)
    return takesEntries(node)
  })
  return ends
}

export function selectNextCitation(editor: Editor): boolean {
  const { doc, selection, tr } = editor.state
  let found: TextSelection | undefined
  doc.nodesBetween(selection.to, doc.content.size, ({ text }, pos) => {
    if (found) return false
    const sign = text && [...text.matchAll(LEGAL_SIGN)].find(({ index }) => pos + index >= selection.to)
    if (sign) found = TextSelection.create(doc, pos + sign.index, pos + sign.index + sign[0].length)
  })
  if (found) editor.view.dispatch(tr.setSelection(found).scrollIntoView())
  return !!found
}
