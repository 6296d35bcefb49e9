// Change Case: run by run, so that formats stay.

import type { Editor } from '@tiptap/core'

export type CaseMode = 'sentence' | 'lower' | 'upper' | 'title' | 'toggle'

const raise = (letter: string) => letter.toUpperCase()

function sentenceCase(text: string, startsSentence: boolean): string {
  let isStart = startsSentence
  // Other signs do not match and leave `isStart` alone, so a sentence may open with a figure: "hi.
  // 2 men" becomes "Hi. 2 Men".
  return text.toLowerCase().replace(/\p{L}|[.!?؟]/gu, sign => {
    const isLetter = /\p{L}/u.test(sign)
    const recased = isStart ? raise(sign) : sign
    isStart = !isLetter
    return recased
  })
}

const MODES: Record<CaseMode, (text: string, startsSentence: boolean) => string> = {
  sentence: sentenceCase,
  lower: text => text.toLowerCase(),
  upper: raise,
  title: text => text.toLowerCase().replace(/(?<=^|[\s(«"'-])\p{L}/gu, raise),
  toggle: text => [...text].map(sign => (sign === raise(sign) ? sign.toLowerCase() : raise(sign))).join(''),
}

export function recase(text: string, mode: CaseMode, startsSentence: boolean): string {
  // `hasOwn` keeps inherited names such as "toString" from passing as a mode; an unknown one falls
  // back to sentence case.
  return (Object.hasOwn(MODES, mode) ? MODES[mode] : sentenceCase)(text, startsSentence)
}

/** A run whose length would change, as with "ß", stays as it is. */
export function changeCase(editor: Editor, mode: CaseMode): void {
  const { doc, schema, selection, tr } = editor.state
  const { from, to } = selection
  let isStart = true
  doc.nodesBetween(from, to, (node, at) => {
    if (node.isTextblock) isStart = true
    if (!node.text) return
    const start = Math.max(from, at)
    const piece = node.text.slice(start - at, to - at)
    // Words before the selection in the same run count: with just "world" selected in "hello
    // world", it stays small.
    const recased = recase(piece, mode, isStart && !node.text.slice(0, start - at).trim())
    // A run of blanks alone changes nothing, so a full stop still counts across it.
    if (piece.trim()) isStart = /[.!?؟]\s*$/.test(piece)
    if (recased === piece || recased.length !== piece.length) return
    // Positions come from the old document. They stay right for later runs only because each
    // replacement has the same length.
    tr.replaceWith(start, start + piece.length, schema.text(recased, node.marks))
  })
  if (!tr.docChanged) return
  // The bookmark carries the selection over to the new document, so the same words stay selected.
  editor.view.dispatch(tr.setSelection(selection.getBookmark().resolve(tr.doc)))
}
