// Sections of a document on its way into a file: each with its columns.
import {
  type ColumnSettings,
  cleanColumns,
  columnGeometry,
  type DocLayout,
  pageDimensions,
} from '../pageLayout/model'
import { CLEAR, LEAST_LINE } from '../pageLayout/model/rooms'
import { beginsDocument } from '../schema'
import type { NodeJson } from '../schema/json'

export interface Section {
  nodes: NodeJson[]
  columns: ColumnSettings
  /** Of the break before it; the first section has none. */
  kind?: string
  /** The name that its break carries. */
  setup?: unknown
  /** Of the break after it; the last section has none. */
  trackBlock?: unknown
  /** It begins one that was joined with the text above. */
  beginsDocument?: boolean
  /** One of several documents goes on in the next section. */
  goesOn?: boolean
}

/** Of a header or footer with text of 10 points; twips. */
export const BAND_LINE = 300
const USUAL_DISTANCE = 708 // twips

/**
 * How far from the edge a header or footer stands that nobody moved; twips, as is its margin. A narrow one has it in its middle,
 * as on the screen: further in, other programs would take its line from the text of every page.
 */
export const usualDistance = (margin: number): number =>
  margin < USUAL_DISTANCE + BAND_LINE ? Math.max(0, Math.round((margin - BAND_LINE) / 2)) : USUAL_DISTANCE

export const SECTION_KINDS = ['nextPage', 'continuous', 'evenPage', 'oddPage']

/** Columns above a page break are as long as the page in other programs, and as long as each other above a section. */
const isBelowColumns = (last: NodeJson | undefined, next: NodeJson) =>
  last?.type === 'pageBreak' &&
  next.attrs?.kind === 'continuous' &&
  cleanColumns(next.attrs.columns).count > 1

/** Documents that were joined are sections of a file, also where a page break parts them. */
export function withDocumentSections<Doc extends NodeJson>(doc: Doc, layout: DocLayout): Doc {
  if (!doc.content?.some(beginsDocument)) return doc
  let columns: unknown = layout.columns
  const content = doc.content.toReversed().map((node): NodeJson => {
    const { type, attrs } = node
    if (type === 'sectionBreak') {
      columns = attrs?.columns
      return beginsDocument(node) ? node : { ...node, attrs: { ...attrs, goesOn: true } }
    }
    if (type !== 'pageBreak' || !beginsDocument(node)) return node
    return { type: 'sectionBreak', attrs: { ...attrs, kind: SECTION_KINDS[0], columns } }
  })
  return { ...doc, content: content.reverse() }
}

/** A break describes the columns of what stands before it. */
export function sectionsOf(nodes: readonly NodeJson[], layout: DocLayout): Section[] {
  const sections: Section[] = []
  let current: NodeJson[] = []
  let kind: string | undefined
  let begins = false
  for (const node of nodes) {
    if (node.type !== 'sectionBreak') {
      current.push(node)
      continue
    }
    const below = isBelowColumns(current.at(-1), node) ? current.splice(-1) : []
    sections.push({
      nodes: current,
      columns: cleanColumns(node.attrs?.columns),
      kind,
      setup: node.attrs?.setup,
      trackBlock: node.attrs?.trackBlock,
      ...(begins && { beginsDocument: true }),
      ...(node.attrs?.goesOn && { goesOn: true }),
    })
    begins = beginsDocument(node)
    current = below
    kind = String(node.attrs?.kind ?? SECTION_KINDS[0])
  }
  const last = { nodes: current, columns: cleanColumns(layout.columns), kind }
  return [...sections, begins ? { ...last, beginsDocument: true } : last]
}

/** How many pages the document of a section has, where several were joined. */
export interface OwnCount {
  pages: number
  document: number // from 0
  /** It begins with this section. */
  isOpening: boolean
  /** Word counts those of a section, and the document has several. */
  isLocked: boolean
}

/** By section; none where the text is one document. `pages` are those of each document. */
export function ownCounts(sections: readonly Section[], pages: readonly number[] = []): OwnCount[] {
  if (!sections.some(section => section.beginsDocument)) return []
  const sizes = [0]
  const documents = sections.map(({ beginsDocument }) => {
    if (beginsDocument) sizes.push(0)
    sizes[sizes.length - 1]++
    return sizes.length - 1
  })
  return documents.map((at, i) => ({
    pages: pages[at] ?? 1,
    document: at,
    isOpening: at !== documents[i - 1],
    isLocked: sizes[at] > 1,
  }))
}

/** Documents with the same one share their headers and footers. */
export const countKey = (count: OwnCount | undefined): string => `${count?.pages} ${count?.isLocked}`

/** The width between the margins, less the gutter where it stands at the side; px. */
export function textWidth(layout: DocLayout): number {
  const { marginLeft, marginRight, gutter, gutterPos } = layout
  return pageDimensions(layout).w - marginLeft - marginRight - (gutterPos === 'top' ? 0 : gutter)
}

const NEAR_MARGIN = 5 // px: a hand puts a picture at the margin no more exactly

/** The margin at which a placed picture stands, where every page has it at the same side. */
export function marginOf(at: number, picture: number, layout: DocLayout): 'left' | 'right' | undefined {
  const { marginLeft, gutter, mirrorMargins } = layout
  if (gutter || mirrorMargins) return undefined
  if (Math.abs(at - marginLeft) < NEAR_MARGIN) return 'left'
  return Math.abs(at + picture - marginLeft - textWidth(layout)) < NEAR_MARGIN ? 'right' : undefined
}

/** px */
export const columnWidth = (columns: ColumnSettings, layout: DocLayout): number =>
  Math.min(...columnGeometry(columns, textWidth(layout), false).map(({ w }) => w))

/** The columns of a text: its start and width on the page, and the width and the distance of its columns; px. */
export interface TextColumns {
  start: number
  text: number
  width: number
  gap: number
}

export function textColumns(columns: ColumnSettings, layout: DocLayout): TextColumns {
  const gap = columns.count > 1 ? columns.spacing : 0
  return { start: layout.marginLeft, text: textWidth(layout), width: columnWidth(columns, layout), gap }
}

/** In its column: what a picture at a place of the page leaves open before and after it. */
export function roomBeside(at: number, picture: number, { start, text, width, gap }: TextColumns) {
  const step = width + gap
  const last = Math.max(0, Math.round((text + gap) / step) - 1)
  const column = Math.min(last, Math.max(0, Math.floor((at + picture / 2 - start) / step)))
  const before = at - start - column * step
  const after = width - before - picture
  const reachesOver = (column > 0 && before < -gap) || (column < last && after < -gap)
  return { before, after, reachesOver }
}

const LEAST_ROOM = CLEAR + LEAST_LINE // px, for words beside a picture

/** Whether the page has words beside it. */
export const hasWordsBeside = ({ before, after }: { before: number; after: number }): boolean =>
  Math.max(before, after) >= LEAST_ROOM

/** What a picture keeps free of words at its sides: where the page has none there, all of its column. */
export function clearSides(at: number, picture: number, columns: TextColumns, usual: number) {
  const room = roomBeside(at, picture, columns)
  const isFree = room.reachesOver || hasWordsBeside(room)
  return isFree
    ? { left: usual, right: usual }
    : { left: Math.max(usual, room.before), right: Math.max(usual, room.after) }
}
