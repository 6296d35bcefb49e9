// Review: tracked changes and protection from editing.
import type { Extensions } from '@tiptap/core'
import { EditProtection } from './protection'
import { TrackChanges } from './track'

export * from './protection'
export { revisionDate, type Stamp } from './record'
export {
  acceptedDoc,
  cleanInline,
  resolveAll,
  resolvedDoc,
  resolveInto,
  resolveRevisions,
  type Scope,
} from './resolve'
export * from './revisions'
export { TRACK_SKIP } from './skip'
export type { TrackChangesStorage } from './track'

export const reviewExtensions: Extensions = [TrackChanges, EditProtection]
