// The notes of one page, under their rule.
import type { EditorView } from '@tiptap/pm/view'
import { type NoteEntry, noteRow, openNoteEvent } from '../../references'
import { cutRow } from '../measure/noteLines'
import { NOTE_RULE, type NotePart } from '../model/cut'
import { band, div } from './bands'

export type NotesKind = 'foot' | 'end'

/** Between the margins of its page. A click on a note asks the screen to open it. */
export function notesBlock(
  view: EditorView,
  ids: readonly string[],
  notes: ReadonlyMap<string, NoteEntry>,
  kind: NotesKind,
  [left, right]: readonly [number, number],
  parts?: ReadonlyMap<string, NotePart>,
): HTMLElement {
  const block = div(`pw-notes ${kind}`)
  block.style.paddingLeft = `${left}px`
  block.style.paddingRight = `${right}px`
  block.append(band('pw-note-rule', NOTE_RULE))
  for (const id of ids) {
    const note = notes.get(id)
    if (!note) continue
    const row = noteRow(view.state.schema, note)
    const part = parts?.get(id)
    if (part) cutRow(row, part)
    row.addEventListener('click', () => openNoteEvent(view.dom, id))
    block.append(row)
  }
  return block
}
