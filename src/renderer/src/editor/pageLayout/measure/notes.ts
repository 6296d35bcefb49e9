// Heights of footnotes and endnotes, each drawn once in a hidden place beside the text.
import type { EditorView } from '@tiptap/pm/view'
import { type NoteEntry, noteRow } from '../../references'
import { zoomOf } from './elements'

const MOST = 2000
const UNKNOWN = 16 // px

const heights = new Map<string, number>()

/** After a change that no note's own text shows: another font, or one that has arrived late. */
export function forgetNoteHeights(): void {
  heights.clear()
}

/** Height by note id, in page px, for a text so wide. */
export function measureNotes(
  view: EditorView,
  notes: readonly NoteEntry[],
  textW: number,
): (id: string) => number {
  const font = getComputedStyle(view.dom).getPropertyValue('--doc-font')
  const keyOf = ({ label, content }: NoteEntry) => [textW, font, label, content].join('|')
  const unknown = notes.filter(note => !heights.has(keyOf(note)))
  if (unknown.length) {
    const rows = unknown.map(note => noteRow(view.state.schema, note))
    const place = measuringPlace(view, textW)
    place.rows.append(...rows)
    const zoom = zoomOf(view)
    const drawn = rows.map(row => row.getBoundingClientRect().height / zoom)
    place.root.remove()
    if (heights.size + unknown.length > MOST) heights.clear()
    for (const [i, note] of unknown.entries()) heights.set(keyOf(note), drawn[i])
  }
  const byId = new Map(notes.map(note => [note.id, heights.get(keyOf(note)) ?? UNKNOWN]))
  return id => byId.get(id) ?? UNKNOWN
}

/** Under the same style rules as the notes on the pages. */
function measuringPlace(view: EditorView, textW: number): { root: HTMLElement; rows: HTMLElement } {
  const root = view.dom.cloneNode(false) as HTMLElement
  root.removeAttribute('id')
  root.contentEditable = 'false'
  root.inert = true
  root.classList.add('pw-note-measure')
  const rows = root.ownerDocument.createElement('div')
  rows.className = 'pw-notes'
  rows.style.width = `${textW}px`
  root.append(rows)
  view.dom.parentElement?.append(root)
  return { root, rows }
}
