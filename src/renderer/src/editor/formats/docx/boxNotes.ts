// Notes in text boxes: Word has none there, and other programs refuse a file that has. Their words stand in brackets.
import type { NodeJson } from '../../schema/json'
import { textOf } from '../cssTerms'
import { noteContent } from '../pictures'

const isNote = ({ type }: NodeJson) => type === 'noteRef'

export const hasBoxNotes = (node: NodeJson, inBox = false): boolean =>
  (inBox && isNote(node)) ||
  (node.content ?? []).some(child => hasBoxNotes(child, inBox || node.type === 'textBox'))

export function withoutBoxNotes<Node extends NodeJson>(doc: Node): Node {
  if (!hasBoxNotes(doc)) return doc
  const visit = <Some extends NodeJson>(node: Some, inBox: boolean): Some => {
    const isInner = inBox || node.type === 'textBox'
    const content = node.content?.flatMap((child, i, all) =>
      isInner && isNote(child) ? inBrackets(child, all[i - 1]) : [visit(child, isInner)],
    )
    return content ? { ...node, content } : node
  }
  return visit(doc, false)
}

/** In the look of the words before it. */
function inBrackets({ attrs }: NodeJson, before: NodeJson | undefined): NodeJson[] {
  const note = noteContent(attrs?.content)
  const words = note ? textOf(note).replace(/\s+/g, ' ').trim() : ''
  return words ? [{ type: 'text', text: ` (${words})`, ...(before?.marks && { marks: before.marks }) }] : []
}
