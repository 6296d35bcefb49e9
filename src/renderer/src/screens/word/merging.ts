// What watches a text document that is sent while no screen shows it. It is loaded without the editor.

import type * as Y from 'yjs'
import { watchTornWords } from '../../editor/live/lines/tornWords'
import { watchThreads } from '../../editor/review/threadMerging'

export function watchMerge(ydoc: Y.Doc): () => boolean {
  watchThreads(ydoc)
  return watchTornWords(ydoc)
}
