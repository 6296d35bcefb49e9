// What watches a presentation that is sent while no screen shows it. It is loaded without the editor.

import type * as Y from 'yjs'
import { UndoManager } from '../../lib/undo'
import { watchComments } from '../../point/model/commentMerging'
import { keepSameWordsOnce } from '../../point/model/sameWords'
import type { SlideMap } from '../../point/model/slideReader'
import { lostWork } from '../../point/model/unseenWork'

export function watchMerge(ydoc: Y.Doc): () => boolean {
  watchComments(ydoc)
  const slides = ydoc.getMap<SlideMap>('slides')
  keepSameWordsOnce(new UndoManager(slides))
  let isLost = false
  ydoc.on('afterTransaction', (change: Y.Transaction) => {
    isLost ||= lostWork(change, slides).length > 0
  })
  return () => isLost
}
