// Inline atoms keep their marks a second time as an attribute: sync stores attributes, but not an atom's marks.
import { Extension } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { attributes, unwritten } from './html'
import type { MarkJson, NodeJson } from './json'

/** Atoms that keep their marks in `format`. Merge nodes and pictures declare the same attribute themselves. */
const ATOMS_WITHOUT_FORMAT = [
  'hardBreak',
  'crossRef',
  'attachment',
  'noteRef',
  'citation',
  'indexEntry',
  'authorityEntry',
  'leaderTab',
  'columnBreak',
]
const MERGE_NODES = ['mergeField', 'mergeIf', 'mergeRule', 'mergeBlock', 'image', ...ATOMS_WITHOUT_FORMAT]
/** `format` of a date or number field is its own setting, and controls and bookmarks have none. */
const MARKS_KEPT = ['docField', 'seqField', 'contentControl', 'bookmark']

/** The attribute that keeps the marks of each inline atom. */
export const KEPT_IN: Readonly<Record<string, 'format' | 'marks'>> = Object.fromEntries([
  ...MERGE_NODES.map(name => [name, 'format']),
  ...MARKS_KEPT.map(name => [name, 'marks']),
])

/** They stand for words, and are as bold or large as these. */
const FIELDS = [
  'mergeField',
  'mergeIf',
  'mergeRule',
  'mergeBlock',
  'docField',
  'seqField',
  'crossRef',
  'citation',
  'contentControl',
]

/** Text, and what shows as text. Pictures, breaks, bookmarks and the numbers of notes have no look of letters. */
export const hasLetters = ({ type }: { type: { name: string } }): boolean =>
  type.name === 'text' || FIELDS.includes(type.name)

export const InlineFormat = Extension.create({
  name: 'inlineFormat',
  addGlobalAttributes: () => [
    { types: ATOMS_WITHOUT_FORMAT, attributes: attributes({ format: unwritten() }) },
    { types: MARKS_KEPT, attributes: attributes({ marks: unwritten() }) },
  ],
})

/** The marks in such an attribute. Older documents hold the list itself rather than its text. */
export function storedFormat(value: unknown): MarkJson[] {
  if (Array.isArray(value)) return value
  if (typeof value !== 'string') return []
  try {
    const marks = JSON.parse(value)
    return Array.isArray(marks) ? marks : []
  } catch {
    return [] // a field's own setting, such as "decimal"
  }
}

/** Atoms that came through sync have their marks in an attribute alone. */
export function marksOf({ type, marks, attrs }: NodeJson): readonly MarkJson[] {
  if (marks?.length || !Object.hasOwn(KEPT_IN, type)) return marks ?? []
  return storedFormat(attrs?.[KEPT_IN[type]])
}

/** What the attribute has to say of a node's marks. */
export function formatOf({ type, marks, attrs }: PmNode): string | null {
  // What a later version stored and this one cannot read is not ours to drop.
  const unread = storedFormat(attrs[KEPT_IN[type.name]]).filter(mark => !type.schema.marks[mark?.type])
  const kept = [...marks.map(mark => mark.toJSON()), ...unread]
  return kept.length ? JSON.stringify(kept) : null
}
