// Page and layout settings of a document: one record, kept field by field in its shared map.
import type * as Y from 'yjs'
import { dialogResult, sameValue } from '../../../../../common/bothChanges'
import {
  among,
  type Cleaner,
  type Cleaners,
  flag,
  isRecord,
  keyOf,
  listOf,
  matching,
  recordWith,
  rounded,
  text,
} from '../../../../../common/cleaning'
import { beginRecord } from '../../../lib/joinedRecords'
import { cleanSensitivity, type SensitivityValue } from '../../../lib/sensitivity'
import { cleanDesign } from '../../design/clean'
import { DEFAULT_DESIGN } from '../../design/design'
import type { DesignSettings } from '../../design/types'
import { cleanNotes, DEFAULT_NOTES, type NoteSettings } from '../../references/model/notes'
import { type CitationSource, cleanSource } from '../../references/model/sources'
import { cleanProtection, NO_PROTECTION, type ProtectionSettings } from '../../review/protection'
import { MERGE_TYPES, type MergeType } from '../../schema/mergeTypes'
import {
  cleanFileLooks,
  cleanHeadingNumbers,
  cleanNamedStyles,
  cleanNumberLevels,
  type FileLook,
  type HeadingNumber,
  type NamedStyle,
  type NumberLevel,
} from '../../styles/model'
import { type ColumnSettings, cleanColumns, ONE_COLUMN } from './columns'
import {
  cleanHyphenation,
  cleanLineNumbers,
  type HyphenationSettings,
  type LineNumberSettings,
  NO_HYPHENATION,
  NO_LINE_NUMBERS,
} from './lineText'
import { CUSTOM_SIDE, type MarginSettings, PAGE_SIZES, type PaperSettings } from './paper'
import { cleanPartWords, type PartWords } from './partWords'

export interface DocProperties {
  subject: string
  author: string
  keywords: string
  category: string
  status: string
  comments: string
}

export const EMPTY_PROPERTIES: DocProperties = {
  subject: '',
  author: '',
  keywords: '',
  category: '',
  status: '',
  comments: '',
}

/** Lengths are px at 96 to the inch. */
export interface DocLayout extends DesignSettings, PaperSettings, MarginSettings {
  mirrorMargins: boolean // left and right change places on even pages
  headerDistance: number // from the page's edge; 0 centres the text in its margin
  footerDistance: number
  vAlign: 'top' | 'center' | 'bottom'
  pageColor: string // '' is white
  columns: ColumnSettings // of the last section; the others stand on their breaks
  notes: NoteSettings
  lineNumbers: LineNumberSettings
  hyphenation: HyphenationSettings
  /** Slots of the bands may hold `{title}` and `{date}`. */
  header: string
  headerLeft: string
  headerRight: string
  footer: string
  footerLeft: string
  footerRight: string
  headerLine: boolean
  footerLine: boolean
  firstPageDifferent: boolean
  /** Of an opened file, whose header or footer may say nothing that stands in these settings. */
  removedBands?: ('header' | 'footer')[]
  /** Chosen anew in place of those of an opened file, whose words may be changed otherwise. */
  newBands?: ('header' | 'footer')[]
  /** In headers and footers that an opened file has for some pages alone. */
  partWords?: PartWords[]
  pageNumbers: boolean
  pageNumberPos: 'top' | 'bottom'
  pageNumberAlign: 'left' | 'center' | 'right'
  pageNumberFormat: 'decimal' | 'arabic' | 'roman' | 'pageOfPages'
  pageNumberWords: 'ar' | 'en' // those of "Page 1 of 5"
  pageNumberStart: number
  mergeType: '' | MergeType
  trackChanges: boolean
  protection: ProtectionSettings
  properties: DocProperties
  citationStyle: string
  /** Lines without Arabic are as high as their font makes them, as in other word processors. Older documents: as its size. */
  fontLines?: boolean
  /** So are those with Arabic. Older documents: as their letters and vowel signs need. */
  arabicFontLines?: boolean
  /**
   * Pages also end inside lists and paragraphs with footnotes, as in other word processors. Without it those move whole,
   * and with facing margins all blocks.
   */
  fullPages?: boolean
  /** Where the text or a break begins a page, the space above a line counts, as in other word processors. */
  spaceAtTops?: boolean
  /** The lines of a table take no room from the words between them, as in other word processors. */
  cellLines?: boolean
  namedStyles?: NamedStyle[]
  headingNumbers?: HeadingNumber[]
  numberLevels?: NumberLevel[]
  fileLooks?: FileLook[]
  sensitivity?: SensitivityValue
  /** Only while the document travels in a file; never in the shared map. */
  importedSources?: CitationSource[]
}

export const DEFAULT_LAYOUT: DocLayout = {
  size: 'A4',
  customW: 794,
  customH: 1123,
  orientation: 'portrait',
  marginTop: 96,
  marginBottom: 96,
  marginLeft: 96,
  marginRight: 96,
  gutter: 0,
  gutterPos: 'left',
  mirrorMargins: false,
  headerDistance: 0,
  footerDistance: 0,
  vAlign: 'top',
  pageColor: '',
  columns: ONE_COLUMN,
  notes: DEFAULT_NOTES,
  lineNumbers: NO_LINE_NUMBERS,
  hyphenation: NO_HYPHENATION,
  header: '',
  headerLeft: '',
  headerRight: '',
  footer: '',
  footerLeft: '',
  footerRight: '',
  headerLine: false,
  footerLine: false,
  firstPageDifferent: false,
  pageNumbers: false,
  pageNumberPos: 'bottom',
  pageNumberAlign: 'center',
  pageNumberFormat: 'decimal',
  pageNumberWords: 'ar',
  pageNumberStart: 1,
  mergeType: '',
  trackChanges: false,
  protection: NO_PROTECTION,
  properties: EMPTY_PROPERTIES,
  citationStyle: 'apa',
  ...DEFAULT_DESIGN,
}

/** What a new document has beyond that. */
export const NEW_LAYOUT: Partial<DocLayout> = { fontLines: true, arabicFontLines: true }

export const SETTINGS_MAP = 'settings'
const MOST_SOURCES = 5000

/** The document's layout as it is stored; what a field holds is cleaned by those who read it. */
export function readLayout(ydoc: Y.Doc): DocLayout {
  return { ...DEFAULT_LAYOUT, ...ydoc.getMap(SETTINGS_MAP).toJSON() }
}

/** Writes whole fields in one transaction. Only one that carries the undo tag can be taken back. */
export function writeLayout(ydoc: Y.Doc, patch: Partial<DocLayout>, origin?: unknown): void {
  const settings = ydoc.getMap(SETTINGS_MAP)
  ydoc.transact(() => {
    for (const [field, value] of Object.entries(patch)) {
      if (field === 'importedSources') continue
      const none = DEFAULT_LAYOUT[field as keyof DocLayout] ?? (Array.isArray(value) ? [] : undefined)
      if (origin) beginRecord(settings, field, none)
      settings.set(field, value)
    }
  }, origin)
}

const kindOf = (value: unknown) => (isRecord(value) ? value.kind : undefined)

/**
 * Of the settings that a dialog has made of `seen`, those that its user has changed, with what others have made of them since. What
 * is of another kind by now, as a picture in place of a text, is another thing.
 */
export function changedSettings(
  ydoc: Y.Doc,
  seen: Partial<DocLayout>,
  made: Partial<DocLayout>,
): Partial<DocLayout> {
  const [before, now] = [seen, readLayout(ydoc)] as Record<string, unknown>[]
  const changed = Object.entries(made).filter(([field, value]) => !sameValue(before[field], value))
  return Object.fromEntries(
    changed.map(([field, value]) => {
      const isOther = kindOf(value) !== kindOf(now[field])
      return [field, isOther ? value : dialogResult<unknown>(before[field], value, now[field])]
    }),
  )
}

const start =
  (length: number): Cleaner<string> =>
  value =>
    text(value)?.slice(0, length)

const side = rounded(CUSTOM_SIDE.least, CUSTOM_SIDE.most)
const margin = rounded(0, 400)
const distance = rounded(0, 800)
const slot = start(500)

type OwnFields = Omit<DocLayout, keyof DesignSettings>

const DOC_PROPERTIES: Cleaners<DocProperties> = {
  subject: slot,
  author: slot,
  keywords: slot,
  category: slot,
  status: slot,
  comments: slot,
}

const CLEANERS: Cleaners<OwnFields> = {
  size: value => among('Custom')(value) ?? keyOf(PAGE_SIZES)(value),
  customW: side,
  customH: side,
  orientation: among('portrait', 'landscape'),
  marginTop: margin,
  marginBottom: margin,
  marginLeft: margin,
  marginRight: margin,
  gutter: distance,
  gutterPos: among('left', 'top'),
  mirrorMargins: flag,
  headerDistance: distance,
  footerDistance: distance,
  vAlign: among('top', 'center', 'bottom'),
  pageColor: matching(/^(#[0-9a-f]{6})?$/i),
  columns: cleanColumns,
  notes: cleanNotes,
  lineNumbers: cleanLineNumbers,
  hyphenation: cleanHyphenation,
  header: slot,
  headerLeft: slot,
  headerRight: slot,
  footer: slot,
  footerLeft: slot,
  footerRight: slot,
  headerLine: flag,
  footerLine: flag,
  firstPageDifferent: flag,
  removedBands: listOf(among('header', 'footer')),
  newBands: listOf(among('header', 'footer')),
  partWords: cleanPartWords,
  pageNumbers: flag,
  pageNumberPos: among('top', 'bottom'),
  pageNumberAlign: among('left', 'center', 'right'),
  pageNumberFormat: among('decimal', 'arabic', 'roman', 'pageOfPages'),
  pageNumberWords: among('ar', 'en'),
  pageNumberStart: value =>
    typeof value === 'number' && value >= 0 && value < 1_000_000 ? Math.round(value) : undefined,
  mergeType: among('', ...MERGE_TYPES),
  trackChanges: flag,
  protection: value => (isRecord(value) ? cleanProtection(value) : undefined),
  properties: recordWith(DOC_PROPERTIES, EMPTY_PROPERTIES),
  citationStyle: start(20),
  fontLines: flag,
  arabicFontLines: flag,
  fullPages: flag,
  spaceAtTops: flag,
  cellLines: flag,
  headingNumbers: cleanHeadingNumbers,
  numberLevels: cleanNumberLevels,
  fileLooks: cleanFileLooks,
  namedStyles: value => (Array.isArray(value) ? cleanNamedStyles(value) : undefined),
  sensitivity: cleanSensitivity,
  importedSources: value =>
    Array.isArray(value) ? listOf(cleanSource)(value.slice(0, MOST_SOURCES)) : undefined,
}

const cleanOwn = recordWith<Partial<OwnFields>>(CLEANERS)

/** The settings of a file: only the fields that it has and that hold what they may, in clean form. */
export function sanitizeLayout(raw: unknown): Partial<DocLayout> {
  const own = cleanOwn(raw)
  return own ? { ...own, ...cleanDesign(raw) } : {}
}
