// What the readers of one Word file share: its package, its styles, and where in the document they are.
import type { Archive, Relationship, XmlElement } from '../../../../office'
import type { NodeJson } from '../../../schema/json'
import type { FileLook } from '../../../styles/model/fileLooks'
import type { CommentThread } from '../../records'
import type { ReadEquation } from '../equations'
import type { Dialect } from './dialects'
import type { PartPicture } from './drawings'
import type { TableField } from './fields'
import type { FileFormula } from './formulas'
import type { Headings } from './headings'
import type { Limit } from './limits'
import { ListCounter, type NumberingLevels } from './numbering'
import type { OwnStyles } from './ownStyles'
import { PointComments } from './pointComments'
import type { ThemeFonts } from './properties'
import type { Sources } from './sources'
import type { BaseLook, StyleTable } from './styles'
import type { CellStyle } from './tableStyles'

/** Gives the address under which the document shows a picture. */
export type PictureAddress = (picture: PartPicture, part: string) => string

export interface Stamp {
  author: string
  date: string
}

/** The field whose paragraphs make a table, while it is being read. */
export interface OpenTable {
  spec: TableField
  gen: string // the same text for every row
  /** Where the field begins and ends. */
  begin: XmlElement
  end: XmlElement
  /** The reading stands between the two, in a table of contents. */
  isMuted: boolean
  /** What stands in the document for that. */
  contents?: NodeJson
}

/** What is gathered from one text: the document's own, or that of a header or footer. */
interface SectionEnd {
  node: { attrs: Record<string, unknown> }
  properties: XmlElement
  /** The page break that its last paragraph ends with. */
  pageEnd?: NodeJson
}

interface Gathered {
  readonly pictures: {
    /** By part. */
    known: Map<string, { src?: string; size: number }>
    /** By address, of photographs whose px don't stand upright. */
    angles: Map<string, number>
    size: number // bytes of all that the text shows so far
    addressOf: PictureAddress
  }
  /** Text boxes and notes count for themselves. */
  readonly sideLists: ListCounter
  readonly pointComments: PointComments
  readonly activeComments: Set<string> // ids of threads
  /** Ranges that stay editable under protection, by their number. */
  readonly exceptions: Set<string>
  /** Beginnings of bookmarks that stand between paragraphs, for the next one. */
  readonly bookmarks: XmlElement[]
  readonly sections: SectionEnd[]
  /** What the document does not take over. `names` are Arabic. */
  readonly skipped: { shapes: number; names: string[] }
  readonly limits: Set<Limit>
  /** To be drawn once the text is read. */
  readonly equations: ReadEquation[]
  /** Beginnings of contents that list something else than headings: their lines are text. */
  readonly otherContents: Set<XmlElement>
  /** Those that did so before, in a text that is read again. */
  readonly formerOthers?: ReadonlySet<XmlElement>
}

/** In the names of their numbered lists. */
const SIDE_LISTS = 'side'

export const gathered = (numbering: NumberingLevels, addressOf: PictureAddress): Gathered => ({
  pictures: { known: new Map(), angles: new Map(), size: 0, addressOf },
  sideLists: new ListCounter(numbering, SIDE_LISTS),
  pointComments: new PointComments(),
  activeComments: new Set(),
  exceptions: new Set(),
  bookmarks: [],
  sections: [],
  skipped: { shapes: 0, names: [] },
  limits: new Set(),
  equations: [],
  otherContents: new Set(),
})

/** What holds for the whole file, with what the text being read has given so far. */
interface FileReading extends Gathered {
  readonly archive: Archive
  readonly styles: StyleTable
  readonly ownStyles: OwnStyles
  readonly theme: ThemeFonts
  readonly numbering: NumberingLevels
  readonly dialect: Dialect
  readonly mostlyRtl: boolean
  /** The properties of the section that gives the document its paper and margins. */
  readonly section: XmlElement | undefined
  readonly textWidth: number // px
  /** Of each section, in px. */
  readonly lines: readonly number[]
  readonly normalBase: BaseLook
  readonly headings: Headings
  /** By Word's own number. */
  readonly comments: ReadonlyMap<string, CommentThread>
  readonly notes: Record<'footnote' | 'endnote', NotePart>
  /** Only its fields can be filled in. */
  readonly isForm: boolean
  /** Whether fields ask for values while letters are merged. */
  readonly asksInMerge: () => boolean
  /** A header or footer: page numbers are fields there. */
  readonly inBand: boolean
  /** Names that ASK and SET fields gave so far: headers ask for those of the text. */
  readonly mergeValueNames: Set<string>
  /** The sources that come with the file. A citation of any other stays as the words it shows. Null: all are known. */
  readonly sourceTags: ReadonlySet<string> | null
}

/** Where the reading stands, and what holds there. */
export interface Place {
  /** Only where they are asked for, and for the text itself alone. */
  sources?: Sources
  /** Of the part being read: notes have their own. */
  relationships: ReadonlyMap<string, Relationship>
  lists: ListCounter
  /** The look that marks are measured by. */
  base: BaseLook
  inserted?: Stamp
  deleted?: Stamp
  table: OpenTable | null
  /** Notes inside notes are not followed. */
  inNote: boolean
  /** What the table's style gives the text of the cell. */
  cell: Pick<CellStyle, 'para' | 'run'> | null
  /** What the one field of the cell works out, where that can be done here too. */
  formula?: FileFormula
  /** Of the cell, for the tables in it. */
  cellWidth: number | null
  /** The ground is so dark that text without a colour is white. */
  isOnDark: boolean
  /** In a control of a closed form, which is there to be written in. */
  isOpen?: boolean
  /** How many cells, boxes and notes lie around. Breaks of pages stand only outside them. */
  depth: number
}

export interface Reading extends FileReading {
  place: Place
  /** How its styles set text: known before that is read. */
  looks: FileLook[]
}

/** How long a line is where the reading stands, in px. */
export const lineAt = ({ lines, sections, textWidth }: Reading): number => lines[sections.length] ?? textWidth

/** A text of its own, whatever it hangs in: the document, a note, a box. */
export const ownText = ({ normalBase }: Pick<FileReading, 'normalBase'>, lists: ListCounter) => ({
  lists,
  base: normalBase,
  table: null,
  cell: null,
  cellWidth: null,
  isOnDark: false,
})

/** The only way into a cell, a box, a note or a revision: whatever is read there, the place around is as it was after it. */
export function inside<T>(reading: Reading, place: Partial<Place>, read: () => T): T {
  const around = reading.place
  reading.place = { ...around, ...place }
  try {
    return read()
  } finally {
    reading.place = around
  }
}

export interface NotePart {
  notes: ReadonlyMap<string, XmlElement>
  relationships: ReadonlyMap<string, Relationship>
  /** Those read already. */
  texts: Map<string, string>
}

/** Deeper tables and boxes give their text alone. */
export const DEEPEST = 12
