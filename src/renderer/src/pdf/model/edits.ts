// Pending changes of a PDF, and the history of its states.

import type { Families } from './families'
import { type Box, overlap, type PdfRect, type Point, type Staying } from './geometry'
import type { LineFrame } from './lineFrame'
import type { Overlay } from './marks'
import type { PageMap } from './moving'
import type { Part } from './parts'

interface EditBase extends Box {
  key: string // its address among the edits, never used twice
  page: number // in the present bytes, from 0
}

/** A picture that hides the letters of an old line and leaves what else stands there. */
export interface Mask extends Box {
  src: string
}

/** A line of text: in place of one in the file, or a new one. */
export interface TextEdit extends EditBase {
  kind: 'text'
  text: string
  before?: string // the line as the file has it
  cover: Box | null // where it stood there
  pdfRect: PdfRect | null // the same place in user space
  ink?: Box // `cover` with the marks and tails that reach out of it; the words of a scan under a new text
  mask?: Mask // where rules or other letters stand in `ink` too
  outliers?: readonly Point[] // the middles of the old line's glyphs outside `cover`
  marks?: readonly Box[] // that go with the old line; its parts say which words have them
  links?: readonly Overlay[] // as they lay over the old line, with others' remarks
  ground?: readonly Staying[] // the middles of what stands there and stays: dots that it was written on, marks of the next line
  size: number
  family: string
  families?: Families
  parts?: readonly Part[]
  field?: string // the old line, where it is the value of a form's field; empty where it only says what to write there
  fieldAt?: number // where it begins in the whole value
  fieldName?: string // all places of that name show the value
  bold: boolean
  italic: boolean
  isAmongArabic?: boolean // the old line had no letters, and points and commas as Arabic text has them
  rtl: boolean // anchored by its right edge, else by its left one
  color: string
  bg: string // of what hides the old letters; transparent for a new text that stands on none
  frame?: LineFrame
  isFilled?: boolean // from end to end of its box
  pitch?: number // in a field that has a box for each letter: how wide one is
  rows?: readonly string[] // of a new text that goes on in more than one line
}

/** A picture of the file, moved, replaced or taken out. */
export interface ImageEdit extends EditBase {
  kind: 'image'
  src: string | null // a replacement
  deleted: boolean
  origin: Box
  pdfRect: PdfRect
  pdfTarget: PdfRect
  preview: string // the picture as the screen showed it
  bg: string
}

/** A picture or signature that the user put on the page. */
export interface StampEdit extends EditBase {
  kind: 'stamp'
  src: string
  what: 'signature' | 'picture'
}

export type PdfEdit = TextEdit | ImageEdit | StampEdit
export type Edits = ReadonlyMap<string, PdfEdit>

/** Whether the file's own picture leaves its place. One that was put back there stays as it is. */
export const takesPicture = ({ src, deleted, x, y, w, h, origin }: ImageEdit): boolean =>
  deleted || !!src || x !== origin.x || y !== origin.y || w !== origin.w || h !== origin.h

export const isNewText = (edit: PdfEdit): edit is TextEdit => edit.kind === 'text' && !edit.cover

/** What was put on the page lies on it in the order in which it was put there. */
export const isAdded = (edit: PdfEdit): edit is TextEdit | StampEdit =>
  edit.kind === 'stamp' || isNewText(edit)

/** A picture or signature that waits to be put on a page; its size in points. */
export interface StampPicture {
  src: string
  w: number
  h: number
  what: 'signature' | 'picture'
}

let lastKey = 0

/** Also unlike the keys of edits that were kept from an earlier window. */
export const newKey = (prefix: string) => `${prefix}-${Date.now().toString(36)}-${++lastKey}`

const SAME_PLACE = 0.8

/** The edit of a block of the page, told by where the block stands: numbers change when pages move. */
export function editOf<Kind extends 'text' | 'image'>(
  edits: Iterable<PdfEdit>,
  kind: Kind,
  page: number,
  rect: PdfRect,
): Extract<PdfEdit, { kind: Kind }> | undefined {
  let [best, closest]: [PdfEdit | undefined, number] = [undefined, SAME_PLACE]
  for (const edit of edits) {
    if (edit.kind !== kind || edit.page !== page || !('pdfRect' in edit) || !edit.pdfRect) continue
    const same = overlap(edit.pdfRect, rect)
    if (same >= closest) [best, closest] = [edit, same]
  }
  return best as Extract<PdfEdit, { kind: Kind }> | undefined
}

/** The edits at their pages' new places, without those of pages that are gone. */
export function remapEdits(edits: Edits, map: PageMap): Edits {
  const moved = new Map<string, PdfEdit>()
  for (const [key, edit] of edits) {
    const page = map[edit.page] ?? null
    if (page !== null) moved.set(key, { ...edit, page })
  }
  return moved
}

export const remapPages = (pages: readonly number[], map: PageMap): number[] =>
  pages.flatMap(page => map[page] ?? [])

/** One state of the file. Bytes stand in blobs, which the browser keeps outside the page's memory. */
export interface PdfSnap {
  edits: Edits
  data: Blob
  rev: number // names this version of the bytes within the window
  /** The page of everything that these bytes hold only covered, not erased; a page may stand here more than once. */
  covered: readonly number[]
  /** By the page tool that made these bytes: the pages chosen before and after it. */
  chosen?: { before: readonly number[]; after: readonly number[] }
}

export interface PdfHistory {
  cur: PdfSnap
  past: readonly PdfSnap[] // the oldest first
  future: readonly PdfSnap[] // the next one first
}

export type HistoryAction =
  | { type: 'apply'; key: string; edit?: PdfEdit | null }
  | { type: 'replace'; snap: PdfSnap }
  | { type: 'undo' }
  | { type: 'redo' }

export const startHistory = (
  data: Blob,
  edits: Edits = new Map(),
  covered: readonly number[] = [],
): PdfHistory => ({
  cur: { edits, data, rev: 0, covered },
  past: [],
  future: [],
})

let lastRev = 0
export const nextRev = () => ++lastRev

export function historyReducer(state: PdfHistory, action: HistoryAction): PdfHistory {
  const { cur, past, future } = state
  if (action.type === 'undo') {
    const before = past.at(-1)
    return before ? { cur: before, past: past.slice(0, -1), future: [cur, ...future] } : state
  }
  if (action.type === 'redo') {
    const [after, ...rest] = future
    return after ? { cur: after, past: [...past, cur], future: rest } : state
  }
  if (action.type === 'replace') return { cur: action.snap, past: [...past, cur], future: [] }
  const edits = new Map(cur.edits)
  if (action.edit) edits.set(action.key, action.edit)
  else edits.delete(action.key)
  return { cur: { ...cur, edits }, past: [...past, cur], future: [] }
}
