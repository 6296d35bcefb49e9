// Who was the last to delete a slide or an element. If others bring it back, and take that back with their undo, it is gone as he
// left it: his own undo still brings it back.

import type * as Y from 'yjs'

/** What deletions tell of themselves, by what was deleted. Undo and redo write nothing there. */
export const DELETIONS = 'seen'

export const deletionOf = (slideId: string, elementId?: string): string =>
  elementId ? `${slideId}/${elementId}` : slideId

/** Whether that was this user. */
export const isLastDeletedHere = (ydoc: Y.Doc, slideId: string, elementId?: string): boolean =>
  ydoc.getMap(DELETIONS)._map.get(deletionOf(slideId, elementId))?.id.client === ydoc.clientID
