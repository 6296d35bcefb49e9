// Inline atoms keep their marks a second time as an attribute: sync stores attributes, but not an atom's marks.
import { Extension } from '@tiptap/core'
import { attributes, unwritten } from './html'
import type { MarkJson } from './json'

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
