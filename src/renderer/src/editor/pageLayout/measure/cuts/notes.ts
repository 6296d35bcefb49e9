// Where the footnotes of a block are cited in it.

import type { NoteAt } from '../../model/cut'
import type { MeasuredNote } from '../../model/flow'
import { type Block, measurer } from './block'

/**
 * Places follow the order of citations in the block: a note cited twice appears twice, an id
 * without a measured note is skipped.
 */
export function notesAt(block: Block, notes: readonly MeasuredNote[]): NoteAt[] {
  if (!notes.length) return []
  const heightOf = measurer(block)
  const places: NoteAt[] = []
  const byId = new Map(notes.map(note => [note.id, note]))
  block.node.descendants((node, offset) => {
    const note = node.type.name === 'noteRef' ? byId.get(node.attrs.id) : undefined
    if (!note) return
    const shown = block.copy?.elementAt.get(1 + offset)
    const { top, bottom } =
      shown?.getBoundingClientRect() ?? block.view.coordsAtPos(block.pos + 1 + offset, 1)
    // The middle lies within the citation's line, clear of cuts at its edges: 100 to 116 gives
    // 108.
    places.push({ ...note, at: heightOf((top + bottom) / 2) })
  })
  return places
}
