// References: notes, citations and their sources, numbers, entries, and the tables made from them.
import type { Extensions } from '@tiptap/core'
import { LiveCrossRef } from './crossRefs'
import { LiveCitation, LiveNoteRef, LiveSeqField } from './nodes'
import { PastedReferences } from './pasted'

export * from './context'
export { lineNumbersIn, referenceText, withFieldValues } from './crossRefs'
export {
  addSources,
  followSources,
  followTables,
  hasFollowing,
  hasTable,
  jumpToNote,
  rowsFor,
  updateTables,
} from './generate'
export * from './model/bibtex'
export * from './model/citationStyles'
export { citedTags, namedTags } from './model/cited'
export { withTags, worksOf } from './model/citedTogether'
export { mapNodes, sourceImport } from './model/foreignSources'
export { withFreshIds } from './model/freshIds'
export * from './model/notes'
export * from './model/ris'
export * from './model/sources'
export { isLeftEmpty } from './model/tableRows'
export {
  AUTHORITY_CATEGORIES,
  DEFAULT_LABELS,
  type GeneratedTableSpec,
  type Leader,
  newTableId,
  type TableKind,
} from './model/tables'
export * from './model/wordSources'
export { insertNote } from './nodes'
export { NOTE_EVENT, noteRow, openNoteEvent } from './noteRow'
export { objectWords } from './objectWords'
export { withSources } from './pasted'
export * from './sourceStore'

/**
 * The set of Tiptap extensions that gives an editor its references: three from the nodes module,
 * one for cross-references and one for pasted ones. This index does not export them one by one, so
 * an editor takes them together through this array. Among extensions of equal priority Tiptap goes
 * by their order in the array, so moving an entry can change whose plugins or key bindings are
 * asked first.
 */
export const referencesExtensions: Extensions = [
  LiveNoteRef,
  LiveCitation,
  LiveSeqField,
  LiveCrossRef,
  PastedReferences,
]
