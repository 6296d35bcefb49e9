// What an object in a line says to whoever reads that, also in a document that the editor does not show any more.
import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { fieldText } from '../insert/docFields'
import { plainText } from '../schema'
import { citationText } from './context'
import { referenceText } from './crossRefs'
import { seqNumber } from './model/sequences'

type Attrs = Record<string, any>

const WORDS: Record<string, (editor: Editor, doc: PmNode, pos: number, attrs: Attrs) => string> = {
  citation: (editor, doc, _pos, attrs) => citationText(editor, attrs, doc),
  crossRef: (editor, _doc, pos, { target, show }) =>
    referenceText(editor, target, show, Math.min(pos, editor.state.doc.content.size)),
  docField: (editor, _doc, _pos, { kind, format }) => fieldText(editor, kind, format, () => 0),
  seqField: (_editor, doc, pos, { label, format }) => seqNumber(doc, pos, label, format),
  hardBreak: () => '\n',
}

/** Nothing for pictures, and for the marks of notes, which would be read as numbers of the sentence. */
export function objectWords(editor: Editor, doc: PmNode, pos: number): string {
  const node = doc.nodeAt(pos)!
  const { name } = node.type
  return Object.hasOwn(WORDS, name) ? WORDS[name](editor, doc, pos, node.attrs) : plainText({ node })
}
