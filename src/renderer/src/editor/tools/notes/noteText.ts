// A note's own text: read from and written into its reference mark, and joined when two people wrote at once.

import { type Extensions, getSchema } from '@tiptap/core'
import { Node as PmNode, type Schema } from '@tiptap/pm/model'
import { ReplaceStep, StepMap } from '@tiptap/pm/transform'
import { ParagraphCommands } from '../../../lib/selectedParagraphs'
import { type NodeJson, schemaExtensions } from '../../schema'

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

interface Change {
  from: number
  to: number // in the text before
  end: number // in the text after
}

function changeBetween(before: PmNode, after: PmNode): Change | null {
  const from = before.content.findDiffStart(after.content)
  const ends = before.content.findDiffEnd(after.content)
  if (from === null || !ends) return null
  // Repeated letters make the two searches overlap.
  const overlap = Math.max(0, from - Math.min(ends.a, ends.b))
  return { from, to: ends.a + overlap, end: ends.b + overlap }
}

/** What was written here since `before`, put into what others made of it. Where both met, both stay. */
export function joinNotes(before: PmNode, here: PmNode, there: PmNode): PmNode {
  const own = changeBetween(before, here)
  const other = changeBetween(before, there)
  if (!own) return there
  if (!other) return here
  const map = new StepMap([other.from, other.to - other.from, other.end - other.from])
  const meets = own.from < other.to && other.from < own.to
  const from = map.map(meets ? other.to : own.from, 1)
  const to = meets ? from : map.map(own.to, -1)
  const step = new ReplaceStep(from, Math.max(from, to), here.slice(own.from, own.end))
  return step.apply(there).doc ?? there
}
