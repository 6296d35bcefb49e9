// A note's own text: read from and written into its reference mark, and joined when two people wrote at once.

import { type Extensions, getSchema } from '@tiptap/core'
import { Node as PmNode, type Schema } from '@tiptap/pm/model'
import { ParagraphCommands } from '../../../lib/selectedParagraphs'
import { type NodeJson, schemaExtensions } from '../../schema'
import { joinLines } from '../../undo/joinedNotes'

/** Notes are paragraphs. What a file brought besides stays readable, in a schema that has all of it. */
const PARAGRAPHS_ONLY = new Set(
  `heading codeBlock horizontalRule blockquote bulletList orderedList listItem taskList taskItem table tableRow
   tableCell tableHeader noteRef pageBreak sectionBreak columnBreak tableOfContents textBox controlBlock`.split(
    /\s+/,
  ),
)

export interface NoteText {
  extensions: Extensions
  doc: PmNode
}

export function readNote(content: string): NoteText {
  const all = [...schemaExtensions(), ParagraphCommands]
  const small = all.filter(({ name }) => !PARAGRAPHS_ONLY.has(name))
  for (const extensions of [small, all]) {
    const doc = parseNote(getSchema(extensions), content)
    if (doc) return { extensions, doc }
  }
  return { extensions: small, doc: getSchema(small).topNodeType.createAndFill()! }
}

export function parseNote(schema: Schema, content: string): PmNode | null {
  if (!content) return schema.topNodeType.createAndFill()
  try {
    const doc = PmNode.fromJSON(schema, JSON.parse(content))
    doc.check()
    return doc
  } catch {
    return null // another schema may know it
  }
}

export const writeNote = (doc: PmNode): string => JSON.stringify(withoutNulls(doc.toJSON()))

function withoutNulls({ attrs, content, ...node }: NodeJson): NodeJson {
  const set = Object.entries(attrs ?? {}).filter(([, value]) => value !== null)
  return {
    ...node,
    ...(set.length && { attrs: Object.fromEntries(set) }),
    ...(content && { content: content.map(withoutNulls) }),
  }
}

/** What was written here since `before`, put into what others made of it. Where both met, both stay. */
export function joinNotes(before: PmNode, here: PmNode, there: PmNode): PmNode {
  if (here.eq(before)) return there
  const [old, own, others] = [before, here, there].map(doc => withoutNulls(doc.toJSON()).content ?? [])
  try {
    const joined = there.type.schema.nodeFromJSON({ type: 'doc', content: joinLines(old, own, others) })
    joined.check()
    return joined
  } catch {
    return there
  }
}
