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
  /** How far from there the place was: the editor may hold an empty last paragraph that is not shared yet. */
  offset: number
}

/**
 * Keeps a place. Call it between transactions, never inside a plugin's `apply`: there the shared document does not
 * have the change yet.
 */
export function keepPosition(state: EditorState, pos: number): LastingPosition {
  const sync = ySyncPluginKey.getState(state)
  if (!sync?.binding) return { relative: null, offset: pos }
  const relative = absolutePositionToRelativePosition(pos, sync.type, sync.binding.mapping)
  return { relative, offset: pos - (resolve(state, relative) ?? pos) }
}

/** Where a kept place stands now; null when what it stood in is gone. */
export function findPosition(state: EditorState, { relative, offset }: LastingPosition): number | null {
  const start = relative ? resolve(state, relative) : 0
  return start === null ? null : Math.min(start + offset, state.doc.content.size)
}

function resolve(state: EditorState, relative: RelativePosition): number | null {
  const sync = ySyncPluginKey.getState(state)
  if (!sync?.binding) return null
  return relativePositionToAbsolutePosition(sync.doc, sync.type, relative, sync.binding.mapping)
}
