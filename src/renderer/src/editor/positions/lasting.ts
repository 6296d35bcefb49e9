// Lasting positions: places in the text that stay right whatever is edited, here or on another device.
import type { EditorState } from '@tiptap/pm/state'
import {
  absolutePositionToRelativePosition,
  relativePositionToAbsolutePosition,
  ySyncPluginKey,
} from '@tiptap/y-tiptap'
import type { RelativePosition } from 'yjs'

/** `relative` is missing in an editor without a shared document: such a place does not move. */
export interface LastingPosition {
  relative: RelativePosition | null
  pos: number
}

/**
 * Keeps a place. Call it between transactions, never inside a plugin's `apply`: there the shared document does not
 * have the change yet.
 */
export function keepPosition(state: EditorState, pos: number): LastingPosition {
  const sync = ySyncPluginKey.getState(state)
  if (!sync?.binding) return { relative: null, pos }
  return { relative: absolutePositionToRelativePosition(pos, sync.type, sync.binding.mapping), pos }
}

/** Where a kept place stands now; null when what it stood in is gone. */
export function findPosition(state: EditorState, kept: LastingPosition): number | null {
  const end = state.doc.content.size
  const sync = ySyncPluginKey.getState(state)
  if (!kept.relative || !sync?.binding) return kept.pos <= end ? kept.pos : null
  const pos = relativePositionToAbsolutePosition(sync.doc, sync.type, kept.relative, sync.binding.mapping)
  return pos === null ? null : Math.min(pos, end)
}
