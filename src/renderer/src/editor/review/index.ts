// Review: tracked changes and protection from editing.
import type { Extensions } from '@tiptap/core'
import { TypedOverComments } from '../input/typedOver'
import { EditProtection } from './protection'
import { TrackChanges } from './track'

export * from './protection'
export {
  acceptedDoc,
  decideInNotes,
  keepMarks,
  resolveAll,
  resolvedDoc,
  resolveInto,
  resolveRevisions,
  rivalBlocks,
} from './resolve'
export * from './revisions'

export const reviewExtensions: Extensions = [TrackChanges, EditProtection, TypedOverComments]
