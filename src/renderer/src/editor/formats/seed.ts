// What a new text document starts with: written by templates, opened files, merges and comparisons, read once.

import type { DocumentSeed } from '../../lib/documentSeed'
import type { FieldMatch } from '../mailings'
import type { RecipientList } from '../mailings/model/recipients'
import type { DocLayout } from '../pageLayout'
import type { DocumentJson } from '../schema'

export interface WordSeed extends DocumentSeed {
  content?: DocumentJson
  /** May carry the sources of an opened file. */
  layout?: Partial<DocLayout>
  comments?: readonly { id: string }[]
  /** The list of a merge, with the columns chosen for its fields. */
  recipients?: { list: RecipientList | null; match: FieldMatch }
  /** The print dialog opens once the document is there. */
  print?: boolean
}
