// A note on the page: the row that pagination places in the note area, and the call to open it for typing.
import { DOMSerializer, Node as PmNode, type Schema } from '@tiptap/pm/model'
import { authorColor } from '../schema'
import { HOME_SIDE } from '../schema/sides'
import type { NoteEntry } from './model/notes'

export const NOTE_EVENT = 'quorvel-note'

export function noteRow(
  schema: Schema,
  note: Pick<NoteEntry, 'id' | 'content' | 'label' | 'struckBy'>,
): HTMLElement {
  const row = document.createElement('div')
  row.className = 'pw-note-row'
  row.dataset.note = note.id
  row.dir = 'auto'
  if (note.struckBy !== undefined) {
    row.classList.add('rev-del')
    row.style.setProperty('--rev', authorColor(note.struckBy))
  }
  const content = noteDocument(schema, note.content)
  if (content) row.append(DOMSerializer.fromSchema(schema).serializeFragment(content.content))
  if (!row.textContent) row.firstElementChild?.setAttribute('dir', HOME_SIDE) // an empty line has no side of its own
  const mark = document.createElement('sup')
  mark.className = 'pw-note-mark'
  mark.dir = 'ltr' // with a direction of its own, an "i" does not turn an Arabic note round
  mark.textContent = note.label
  if (row.firstElementChild) row.firstElementChild.prepend(mark, ' ')
  else row.append(mark)
  return row
}

/** A note's own document; null when its text cannot be read, which leaves that text as it is. */
function noteDocument(schema: Schema, content: string): PmNode | null {
  if (!content) return schema.topNodeType.createAndFill()
  try {
    return PmNode.fromJSON(schema, JSON.parse(content))
  } catch {
    return null
  }
}

/** Asks the screen to open a note for typing. */
export function openNoteEvent(element: HTMLElement, id: string): void {
  element.dispatchEvent(new CustomEvent(NOTE_EVENT, { detail: id }))
}
