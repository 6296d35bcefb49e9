// What the devices are writing that have the document open now, for tracked changes: they know people by their names alone.
import { Extension } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { type ProsemirrorBinding, ySyncPluginKey } from '@tiptap/y-tiptap'
import type { Awareness } from 'y-protocols/awareness'
import * as Y from 'yjs'
import type { Stretch } from '../review/record'
import { lineageOf } from '../undo/copies'
import { readRuns } from './lines/runs'

/**
 * Walks the runs of the blocks that overlap `start` to `end`, asks for each letter which client
 * first wrote it, and gathers the letters of open clients into stretches. Blocks are chosen whole,
 * so the letters still have to be clipped one by one.
 */
function stretchesOf(
  binding: ProsemirrorBinding,
  doc: PmNode,
  isOpen: (client: number) => boolean,
  start: number,
  end: number,
): Stretch[] {
  const lineage = lineageOf(binding.doc)
  const found: Stretch[] = []
  const note = (from: number, to: number) => {
    const last = found.at(-1)
    // Letters are noted singly and joined when they touch: [5, 6] followed by 6 to 7 becomes [5,
    // 7], while a letter at 9 opens a new stretch.
    if (last?.[1] === from) last[1] = to
    else found.push([from, to])
  }
  readRuns(
    binding,
    doc,
    (_block, from, to) => from < end && to > start,
    ({ id, length }, pos) => {
      // Clips the run to the asked range: a run of 8 letters at 10, asked for 12 to 15, gives i
      // from 2 to 4.
      for (let i = Math.max(0, start - pos); i < Math.min(length, end - pos); i++)
        // Whoever split or joined the line has written copies of the letters.
        if (isOpen(lineage.rootOf(Y.createID(id.client, id.clock + i)).client)) note(pos + i, pos + i + 1)
    },
  )
  return found
}

export const WrittenElsewhere = Extension.create<{ awareness: Awareness | null }>({
  name: 'writtenElsewhere',
  addOptions: () => ({ awareness: null }),
  onBeforeCreate() {
    const { editor, options } = this
    const { awareness } = options
    if (!awareness) return
    editor.storage.trackChanges.writtenElsewhere = (from, to) => {
      // Read at every call, so a device that has since come or gone is counted rightly.
      const others = new Set(awareness.getStates().keys())
      // This device's own writing is not written elsewhere.
      others.delete(awareness.clientID)
      const { state } = editor
      const binding = ySyncPluginKey.getState(state)?.binding
      const isOpen = (client: number) => others.has(client)
      return binding && others.size ? stretchesOf(binding, state.doc, isOpen, from, to) : []
    }
  },
})
