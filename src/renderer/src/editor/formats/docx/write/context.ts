// What the writers of one Word file share: its package, its counters, and the parts that text is written into.

import type { Archive, PackageWriter } from '../../../../office'
import type { BandKind } from '../../../pageLayout/model'
import type { CarriedPages } from '../../../pageLayout/model/carried'
import { type DecodedPictures, type LoadedImage, type PageHeights, pageHeights } from '../../pictures'
import type { CommentThread, SaveInput } from '../../records'
import { type TextColumns, textWidth } from '../../sections'
import type { ParagraphStyle } from '../names'
import type { CommentRanges } from './comments'
import type { NoteKind, Notes } from './notes'
import type { Numbering } from './numbering'
import type { Props } from './props'

export const WORD = 'word/'
export const MAIN_PART = 'word/document.xml'
const WORD_TYPES = 'application/vnd.openxmlformats-officedocument.wordprocessingml'
export const wordType = (name: string) => `${WORD_TYPES}.${name}+xml`

export const NAMESPACES: Record<string, string> = {
  w: 'http://schemas.openxmlformats.org/wordprocessingml/2006/main',
  r: 'http://schemas.openxmlformats.org/officeDocument/2006/relationships',
  wp: 'http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing',
  a: 'http://schemas.openxmlformats.org/drawingml/2006/main',
  pic: 'http://schemas.openxmlformats.org/drawingml/2006/picture',
  v: 'urn:schemas-microsoft-com:vml',
  o: 'urn:schemas-microsoft-com:office:office',
  mc: 'http://schemas.openxmlformats.org/markup-compatibility/2006',
  w10: 'urn:schemas-microsoft-com:office:word',
  w14: 'http://schemas.microsoft.com/office/word/2010/wordml',
  w15: 'http://schemas.microsoft.com/office/word/2012/wordml',
}

/** The namespaces of every part that holds text. */
export const ROOT_ATTRIBUTES = [
  ...Object.entries(NAMESPACES).map(([prefix, uri]) => `xmlns:${prefix}="${uri}"`),
  'mc:Ignorable="w14 w15"',
].join(' ')

/** Hidden objects stand in a form that this program alone takes: others pass over their own settings for it. */
export const unlessHidden = ({ hidden }: Record<string, any>, drawing: string): string =>
  hidden
    ? `<mc:AlternateContent><mc:Choice xmlns:qv="urn:quorvel:hidden" Requires="qv">${drawing}</mc:Choice><mc:Fallback/></mc:AlternateContent>`
    : drawing

/** A part that holds text: links and pictures are tied to it. */
export class TextPart {
  private readonly ids = new Map<string, string>()

  constructor(
    private readonly pack: PackageWriter,
    readonly name: string,
  ) {}

  link(address: string): string {
    const target = address.trim().replace(/\s/g, encodeURIComponent) // a blank in it makes Word refuse the file
    return this.once(target, () => this.pack.relate(this.name, 'hyperlink', target, { external: true }))
  }

  /** `target` is seen from the folder "word". */
  picture(target: string): string {
    return this.once(target, () => this.pack.relate(this.name, 'image', target))
  }

  private once(key: string, relate: () => string): string {
    let id = this.ids.get(key)
    if (!id) {
      id = relate()
      this.ids.set(key, id)
    }
    return id
  }
}

/** Numbers that each kind of element counts for itself through the whole file. */
class Counters {
  private readonly last = new Map<string, number>()

  constructor(private readonly start: number) {}

  next(kind: string, first: number): number {
    const number = (this.last.get(kind) ?? this.start + first - 1) + 1
    this.last.set(kind, number)
    return number
  }
}

export interface DocxWriteContext {
  input: SaveInput
  threads: readonly CommentThread[]
  pack: PackageWriter
  /** Of the names of parts that another file's parts stand beside. */
  prefix: string
  /** Of its text. */
  font: string
  ids: Counters
  numbering: Numbering
  notes: Notes
  media: Media
  decoded: DecodedPictures
  /** The user's styles of paragraphs that belong to a quote or an item, by their ids. */
  rolled: Map<string, { own: string; role: ParagraphStyle }>
  /** What the styles of drop caps say of their frames, by their ids. Null where no change is tracked. */
  caps: Map<string, string> | null
  /** What another program's file said of its pages. */
  carried?: { pages: CarriedPages; parts: Archive }
  /** Gives a new header or footer the look of the one in the opened file. */
  dressBand?: (kind: BandKind, paragraph: string) => string
}

/** What the pages of a section leave for its text. */
export interface PageRoom {
  textTwips: number // between the margins and the gutter, or in a column
  heights: PageHeights
  /** Where the page is the document's own. */
  columns?: TextColumns
  /** Those of the document's own page setup. */
  hasUsualMargins?: boolean
}

export function usualRoom(input: SaveInput): PageRoom {
  return { textTwips: textWidth(input.layout) * 15, heights: pageHeights(input) }
}

/** What a stretch of content is written with. */
export interface Scope {
  context: DocxWriteContext
  part: TextPart
  page: PageRoom
  /** Nothing in notes: Word has no comments there. */
  comments?: CommentRanges
  /** Inside a text box or a cell other boxes are written as their content. */
  isInner?: boolean
  noteOf?: NoteKind
  /** Of those that were joined, from 0. */
  document?: number
  /** The room in a cell or a box, in px. */
  room?: number
  /** What a table's look gives every run of a cell. */
  look?: Props
}

/** Pictures of the package, each stored once however often it is shown. */
export class Media {
  private readonly names = new Map<string, string>()

  constructor(
    private readonly pack: PackageWriter,
    private readonly prefix: string,
  ) {}

  /** The picture's target, seen from the folder "word". */
  add(src: string, { bytes, ext }: Pick<LoadedImage, 'bytes' | 'ext'>, name?: string): string {
    let target = this.names.get(src)
    if (!target) {
      target = `media/${this.prefix}${name ?? `image${this.names.size + 1}`}.${ext}`
      this.names.set(src, target)
      this.pack.addPicture(WORD + target, bytes)
    }
    return target
  }
}

export const newCounters = (start = 0) => new Counters(start)
