// Notes: how footnotes and endnotes are numbered, and the notes of a document in reading order.
import type { Node as PmNode } from '@tiptap/pm/model'
import { among, type Cleaner, filledWith } from '../../../../../common/cleaning'
import { placesByDocument } from '../../positions/documents'
import { type Place, placesOf } from '../../positions/objectPositions'
import { struckBy } from '../../schema'

interface NumberFormat {
  id: string
  label: string
  word: string
  write: (n: number) => string
}

const arabicDigits = new Intl.NumberFormat('ar-EG', { useGrouping: false })

export const NUMBER_FORMATS = [
  { id: 'decimal', label: '1، 2، 3', word: 'decimal', write: String },
  { id: 'arabic', label: '١، ٢، ٣', word: 'decimal', write: n => arabicDigits.format(n) },
  { id: 'lowerLetter', label: 'a، b، c', word: 'lowerLetter', write: n => repeated(LETTERS, n) },
  {
    id: 'upperLetter',
    label: 'A، B، C',
    word: 'upperLetter',
    write: n => repeated(LETTERS, n).toUpperCase(),
  },
  { id: 'lowerRoman', label: 'i، ii، iii', word: 'lowerRoman', write: n => roman(n).toLowerCase() },
  { id: 'upperRoman', label: 'I، II، III', word: 'upperRoman', write: roman },
  { id: 'symbol', label: '*، †، ‡', word: 'chicago', write: n => repeated('*†‡§', n) },
] as const satisfies NumberFormat[]
export type NumberFormatId = (typeof NUMBER_FORMATS)[number]['id']

const LETTERS = 'abcdefghijklmnopqrstuvwxyz'
const ROMAN: [number, string][] = [
  [1000, 'M'],
  [900, 'CM'],
  [500, 'D'],
  [400, 'CD'],
  [100, 'C'],
  [90, 'XC'],
  [50, 'L'],
  [40, 'XL'],
  [10, 'X'],
  [9, 'IX'],
  [5, 'V'],
  [4, 'IV'],
  [1, 'I'],
]

export interface NoteSettings {
  footFormat: NumberFormatId
  footStart: number
  footRestart: 'continuous' | 'page'
  footPosition: 'page' | 'text'
  endFormat: NumberFormatId
  endStart: number
}

export const DEFAULT_NOTES: NoteSettings = {
  footFormat: 'decimal',
  footStart: 1,
  footRestart: 'continuous',
  footPosition: 'page',
  endFormat: 'lowerRoman',
  endStart: 1,
}

export interface NoteEntry {
  id: string
  kind: 'footnote' | 'endnote'
  content: string // the note's own document as JSON text; '' while it is unwritten
  pos: number
  label: string
  /** Who has struck it out; absent in a note that stands. */
  struckBy?: string
}

const format = among(...NUMBER_FORMATS.map(({ id }) => id))
const start: Cleaner<number> = value =>
  typeof value === 'number' && value >= 1 && value < 100_000 ? Math.min(Math.round(value), 99_999) : undefined

export const cleanNotes = filledWith<NoteSettings>(
  {
    footFormat: format,
    footStart: start,
    footRestart: among('continuous', 'page'),
    footPosition: among('page', 'text'),
    endFormat: format,
    endStart: start,
  },
  DEFAULT_NOTES,
)

/** Writes a number that counts from 1. */
export function formatNumber(n: number, format: string): string {
  return (NUMBER_FORMATS.find(({ id }) => id === format) ?? NUMBER_FORMATS[0]).write(n)
}

/** The signs in turn, each doubled in the second round, tripled in the third. */
function repeated(signs: string, n: number): string {
  const place = Math.max(0, n - 1)
  return signs[place % signs.length].repeat(Math.floor(place / signs.length) + 1)
}

function roman(n: number): string {
  let rest = n
  let text = ''
  for (const [value, letters] of ROMAN) {
    text += letters.repeat(Math.floor(rest / value))
    rest %= value
  }
  return text
}

/**
 * Every note in reading order with its number in its document; `pageOf` is asked only where pages matter. One that is struck
 * out doesn't count, and shows the number that it would have.
 */
export function collectNotes(
  doc: PmNode,
  settings: NoteSettings,
  pageOf: (pos: number) => number,
): NoteEntry[] {
  return placesByDocument(doc, 'noteRef').flatMap(places => numberedNotes(places, settings, pageOf))
}

function numberedNotes(
  places: readonly Place[],
  settings: NoteSettings,
  pageOf: (pos: number) => number,
): NoteEntry[] {
  const notes: NoteEntry[] = []
  let foot = settings.footStart - 1
  let end = settings.endStart - 1
  let lastPage = 0
  for (const { node, pos } of places) {
    const { id, content } = node.attrs
    const struck = struckBy(node)
    const counted = struck === undefined ? 1 : 0
    const note = { id, content, pos, ...(!counted && { struckBy: struck }) }
    if (node.attrs.kind === 'endnote') {
      notes.push({ ...note, kind: 'endnote', label: formatNumber(end + 1, settings.endFormat) })
      end += counted
      continue
    }
    if (settings.footRestart === 'page') {
      const page = pageOf(pos)
      if (page !== lastPage) foot = settings.footStart - 1
      lastPage = page
    }
    notes.push({ ...note, kind: 'footnote', label: formatNumber(foot + 1, settings.footFormat) })
    foot += counted
  }
  return notes
}

/** Of a note that is moved as a tracked change, the copy that stands. */
export function notesById(notes: readonly NoteEntry[]): ReadonlyMap<string, NoteEntry> {
  const [struck, standing] = [true, false].map(is => notes.filter(note => 'struckBy' in note === is))
  return new Map([...struck, ...standing].map(note => [note.id, note]))
}

export function hasNotes(doc: PmNode): boolean {
  return placesOf(doc, 'noteRef').length > 0
}
