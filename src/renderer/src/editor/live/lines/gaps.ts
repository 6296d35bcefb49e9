// Gaps: where something stood that was deleted, among what its holder still has.
import type { EditorState } from '@tiptap/pm/state'
import * as Y from 'yjs'
import { findPosition, type LastingPosition } from '../../positions'

export interface Gap {
  /** None for the document itself. */
  holder: Y.Item | null
  /** What was deleted. */
  id: Y.ID
  place: LastingPosition
}

/** Ask in `afterTransaction`: later nobody knows where it stood. */
export function gapOf(item: Y.Item): Gap {
  const parent = item.parent as Y.XmlFragment
  let index = 0
  for (let { left } = item; left; left = left.left) if (!left.deleted && left.countable) index++
  return {
    holder: parent._item,
    id: item.id,
    place: { relative: Y.createRelativePositionFromTypeIndex(parent, index), offset: 0 },
  }
}

/** Null where the holder is gone as well. */
export const placeOfGap = (state: EditorState, { holder, place }: Gap): number | null =>
  holder?.deleted ? null : findPosition(state, place)
