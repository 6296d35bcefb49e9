// Heights of footnotes and endnotes, each drawn once in a hidden place beside the text.
import type { EditorView } from '@tiptap/pm/view'
import { type NoteEntry, noteRow } from '../../references'
import { type LongNotes, NOTE_RULE, type NoteLine } from '../model/cut'
import { nearest64th } from '../model/lengths'
import { zoomOf } from './elements'
import { noteLines } from './noteLines'
import { standUpright } from './upright'

const MOST = 2000
const UNKNOWN = 16 // px

const REFERENCE_ROOM = 40 // px: a footnote shares its page with the line that refers to it

interface Known {
  height: number
  /** Only of a note that fits no page. */
  lines?: NoteLine[]
  /** Once they were asked for: of one that pictures leave too little room. */
  allLines?: NoteLine[]
}

const heights = new Map<string, Known>()

export interface MeasuredNotes {
  /** Of a long footnote, only that of its first line: the rest goes where there is room. */
  noteHeight: (id: string) => number
  longNotes: LongNotes
  noteLines: (id: string) => readonly NoteLine[]
}

/** After a change that no note's own text shows: another font, or one that has arrived late. */
export function forgetNoteHeights(): void {
  heights.clear()
}

/** In page px, for a text area of that size. */
export function measureNotes(
  view: EditorView,
  notes: readonly NoteEntry[],
  { textW, contentH }: { textW: number; contentH: number },
): MeasuredNotes {
  if (!notes.length) return { noteHeight: () => UNKNOWN, longNotes: new Map(), noteLines: () => [] }
  const shown = getComputedStyle(view.dom)
  const lines = ['--doc-font', '--note-line', '--arabic-note-line'].map(name => shown.getPropertyValue(name))
  const keyOf = ({ kind, label, content, struckBy }: NoteEntry) =>
    [textW, contentH, ...lines, kind, label, struckBy, content].join('|')
  const unknown = notes.filter(note => !heights.has(keyOf(note)))
  if (unknown.length) {
    standUpright(view)
    const rows = unknown.map(note => noteRow(view.state.schema, note))
    const place = measuringPlace(view, textW)
    place.rows.append(...rows)
    const zoom = zoomOf(view)
    const drawn = rows.map((row, i) => {
      const height = nearest64th(row.getBoundingClientRect().height / zoom)
      const room = contentH - NOTE_RULE - (unknown[i].kind === 'endnote' ? 0 : REFERENCE_ROOM)
      const lines = height > room ? noteLines(row, zoom) : []
      return { height, lines: lines.length > 2 ? lines : undefined }
    })
    place.root.remove()
    if (heights.size + unknown.length > MOST) heights.clear()
    for (const [i, note] of unknown.entries()) heights.set(keyOf(note), drawn[i])
  }
  const byId = new Map<string, number | undefined>()
  const longNotes = new Map<string, NoteLine[]>()
  for (const note of notes) {
    const { height, lines } = heights.get(keyOf(note)) ?? {}
    byId.set(note.id, lines && note.kind === 'footnote' ? lines[1].top : height)
    if (lines) longNotes.set(note.id, lines)
  }
  const linesOf = (id: string): NoteLine[] => {
    const note = notes.find(other => other.id === id)!
    const known = heights.get(keyOf(note))
    if (known?.allLines) return known.allLines
    const place = measuringPlace(view, textW)
    const row = noteRow(view.state.schema, note)
    place.rows.append(row)
    const allLines = noteLines(row, zoomOf(view))
    place.root.remove()
    if (known) known.allLines = allLines
    return allLines
  }
  return { noteHeight: id => byId.get(id) ?? UNKNOWN, longNotes, noteLines: linesOf }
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
