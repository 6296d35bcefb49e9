// The records of a presentation: plain values that go unchanged into the shared document and into its own file.
// Lengths are stage px, font sizes points, durations seconds. Records that were read are shared: never change one.

import type { SensitivityValue } from '../../lib/sensitivity'

export const MASTER_ID = 'slide-master'

export const ELEMENT_KINDS = ['text', 'shape', 'image', 'ink', 'table', 'media', 'camera', 'zoom'] as const
export type ElementKind = (typeof ELEMENT_KINDS)[number]

export const DATE_CHOICES = ['short', 'medium', 'long', 'full', 'time'] as const
export type DateFormat = (typeof DATE_CHOICES)[number]

export type Direction = 'rtl' | 'ltr'
export type PlaceholderRole = 'title' | 'subtitle' | 'body'
export type FieldKind = 'slidenum' | 'date' | 'footer'
export type SlideSize = '16:9' | '4:3'

export interface TextMark {
  type: string
  attrs?: Record<string, any>
}

/** Rich text in the JSON form of the editing framework: a document, or any node of one. */
export interface RichText {
  type?: string
  attrs?: Record<string, any>
  content?: RichText[]
  marks?: TextMark[]
  text?: string
}

export interface Box {
  x: number // from the left edge, whatever the direction of the text
  y: number
  w: number
  h: number
}

export interface ElementAction {
  /** Back: to the slide that led here. None: a button of another program, whose click has no effect here. */
  kind: 'next' | 'prev' | 'first' | 'last' | 'back' | 'end' | 'slide' | 'url' | 'none'
  slide?: string
  url?: string
}

/** Between a cell's words and its lines, where a table says nothing else; in the order of CSS. */
export const CELL_MARGINS: readonly number[] = [6, 10, 6, 10]

/** What a cell has otherwise than its table. */
export interface CellLook {
  fill?: string
  color?: string
  bold?: boolean
  align?: 'left' | 'center' | 'right' | 'justify'
  valign?: 'top' | 'middle' | 'bottom'
  margins?: number[]
  cols?: number // that it covers, with the cells in them
  rows?: number
  text?: RichText // its words when single ones had looks of their own; the words themselves are those of the table
}

export interface SlideTable {
  rows: string[][] // the longest gives the number of columns
  header?: boolean // on unless false
  banded?: boolean // on unless false
  color?: string
  bare?: boolean // its rows have no colours but for the header, bands and fills of their own, and its lines are seen
  line?: string // their colour where it is not that of the text; or "none"
  looks?: CellLook[][] // in the places of `rows`
  widths?: number[] // relative; counts only with one for each column
  heights?: number[] // likewise of the rows, at least
  margins?: number[] // of its cells
}

/** How a level of a list looks in the layout of a file. */
export interface LevelLook {
  scale?: number // of its letters to the size of their box
  color?: string
  bullet?: string // as paragraphs have it
  room?: string // as well
  plain?: boolean // its lines have no bullet unless they are given one
}

/** From before slides had lists of animations. */
export interface LegacyAnim {
  effect: string
  order: number
}

export interface SlideElement extends Box {
  id: string // unique within its slide
  kind: ElementKind
  z?: number
  rot?: number // degrees, clockwise
  flipH?: boolean
  flipV?: boolean
  name?: string
  alt?: string
  hide?: boolean
  carried?: string // what its file holds of it beside this record
  from?: string // the element that it is a copy of
  wide?: Box & { sizes: number[] } // its measures and those of its letters, before it was made smaller for 4:3
  over?: Pick<Box, 'x' | 'w'> // where it came to stand from a 4:3 slide over whose edge it reached, until it goes back
  deco?: boolean // a decoration: the theme's effects leave it alone
  shadow?: boolean
  glow?: string
  action?: ElementAction
  lang?: string
  noProof?: boolean
  anim?: LegacyAnim

  // Text boxes and shapes; size, color, bold and font also style a table.
  text?: RichText
  ph?: PlaceholderRole
  size?: number
  color?: string
  font?: string
  bold?: boolean
  align?: 'start' | 'center' | 'end' | 'justify' | 'left' | 'right'
  valign?: 'top' | 'middle' | 'bottom' // at the top unless it says so; the words of a table in the middle
  caps?: boolean // shown in capitals, kept as written
  spacing?: number
  lineHeight?: number
  dir?: Direction
  cols?: number
  levels?: LevelLook[] // where its words say nothing else; the outermost first
  textShadow?: boolean
  textGlow?: string
  textLine?: string
  field?: FieldKind
  fmt?: DateFormat // an automatic date

  fill?: string // or "none"; a shape without it takes the theme's accent
  line?: string
  lineW?: number

  shape?: string
  guides?: Record<string, number> // where its corners lie, as a file has it: shares of the shorter side
  src?: string // a data address
  drawing?: string // the picture's DrawingSpec as JSON

  // Ink and freely drawn shapes: a path in a box of vw × vh, stretched to w × h.
  path?: string
  vw?: number
  vh?: number
  alpha?: number
  pencil?: boolean

  table?: SlideTable
  media?: 'audio' | 'video'
  poster?: string
  online?: string // the address of an online video
  target?: string // the slide that a zoom shows
}

/** An element before it is on a slide. */
export type NewElement = Omit<SlideElement, 'id'> & { id?: string }

/** For each row and column that a table has after a command, its place before; -1 where it is new. */
export interface KeptLines {
  rows: readonly number[]
  cols: readonly number[]
  /** Cells that go, while another one comes to stand there and has their words. */
  handedOn?: readonly { row: number; col: number }[]
}

/** A field that is given as undefined is removed. `lines` is none: it says what has become of a table's rows and columns. */
export type ElementPatch = Partial<SlideElement> & { lines?: KeptLines }

export interface SlideAnimation {
  id: string
  el: string
  type: 'entr' | 'emph' | 'exit' | 'path'
  effect: string
  opt?: string
  start: 'click' | 'with' | 'after'
  dur: number
  delay: number
  trigger?: string // the element whose click plays it, outside the main sequence
  /** Where it is moved, as a file has it: x and y in turn, in stage px from its own place. */
  way?: number[]
  points?: number[] // of its text, the first and the last paragraph that it moves; all of the element without them
}

export interface SlideTransition {
  kind: string
  dur: number
  opt?: string
  sound?: string // a built-in sound's id, or a WAV file as a data address
  click?: boolean // advances unless false
  after?: number
}

export interface SlideComment {
  id: string
  author: string
  text: string
  at: number // ms since the epoch
  done?: boolean
}

export interface SlideNarration {
  src: string
  dur: number
}

export interface SlideData {
  id: string
  layout: string
  els: SlideElement[] // bottom first
  bg?: string
  transition?: SlideTransition
  notes?: string
  hidden?: boolean
  section?: string // begins a section; the empty text is one without a name
  sectionMark?: string // of that section, where another slide began it first
  comments?: SlideComment[]
  anims?: SlideAnimation[]
  narration?: SlideNarration
  hideMaster?: boolean
  backdrop?: string // a picture that fills the slide, over `bg`
  fileLayout?: string // of the deck's `design`
  from?: string // the slide that it is a copy of
}

export const SLIDE_FIELDS = [
  'layout',
  'bg',
  'transition',
  'notes',
  'hidden',
  'section',
  'sectionMark',
  'comments',
  'anims',
  'narration',
  'hideMaster',
  'backdrop',
  'fileLayout',
  'from',
] as const
export type SlideField = (typeof SLIDE_FIELDS)[number]

/** A slide before it is in a deck. */
export type NewSlide = Omit<SlideData, 'id' | 'els'> & { id?: string; els: readonly NewElement[] }

/** A field that is given as undefined or null is removed. */
export type SlidePatch = { [Field in SlideField]?: SlideData[Field] | null }

/** The colours and fonts of the file that a deck came from. */
export interface OwnTheme {
  bg: string
  title: string
  text: string
  accents: string[] // six
  font: string
  titleFont: string
}

export interface DeckLook {
  own?: OwnTheme // in place of the theme's
  variant?: number
  colors?: string
  fonts?: string
  effects?: string
  bgStyle?: number
  size?: SlideSize // as chosen: without one, 16:9 or the shape of `stageW`
  stageW?: number // of the stage, in an opened file whose slides have neither usual shape
  resized?: 'fit' | 'max' // how the slides came from the size that they were made in
}

/** What stands behind the slides of a file's master or layout. */
export interface FileBacking {
  id: string
  bg?: string
  backdrop?: string
  els: SlideElement[]
}

export interface FileLayout extends FileBacking {
  master: string // an id of `masters`
  layout?: string // which of the deck's own layouts it stands for
  hidesMaster?: boolean
  boxes: SlideElement[]
}

/** The masters and layouts of the file that a deck came from, as far as its slides need them. */
export interface FileDesign {
  masters: FileBacking[]
  layouts: FileLayout[]
  // What the Slide Master has of their elements by now, where that is not what the file had: for the slides' present size.
  changed?: SlideElement[]
  gone?: string[]
}

export interface ShowSettings {
  type?: 'window' | 'kiosk'
  loop?: boolean
  noNarration?: boolean
  noAnimation?: boolean
  useTimings?: boolean // used unless false
  range?: { from: number; to: number } // counted from 1
  custom?: string
  penColor?: string
  laserColor?: string
  mediaControls?: boolean // shown unless false
}

export interface CustomShow {
  id: string
  name: string
  slides: string[]
}

export interface HandoutSettings {
  perPage: 1 | 2 | 3 | 4 | 6 | 9
  landscape?: boolean
}

export interface NotesPageSettings {
  landscape?: boolean
  size?: number
}

export interface NotesHeaderFooter {
  header?: string
  footer?: string
  date?: boolean
  number?: boolean // shown unless false
}

/** What the Header and Footer dialog applied last. It stays in the live document and is not written to files. */
export interface SlideHeaderFooter {
  date?: 'auto' | 'fixed'
  dateFormat?: DateFormat
  dateText?: string
  footer?: string
  number?: boolean
  notOnTitle?: boolean
  all?: boolean // new slides get the boxes too
}

export interface StageGuides {
  x: number[]
  y: number[]
}

export interface DeckData {
  theme: string
  slides: SlideData[]
  dir?: Direction
  look?: DeckLook
  show?: ShowSettings
  customShows?: CustomShow[]
  master?: SlideElement[]
  sensitivity?: SensitivityValue
  handout?: HandoutSettings
  notesMaster?: NotesPageSettings
  nh?: NotesHeaderFooter
  guides?: StageGuides
  design?: FileDesign
}

export const newId = (): string => crypto.randomUUID().slice(0, 8)

/** Text boxes and shapes hold rich text. */
export const textKind = (el: Pick<SlideElement, 'kind'>): boolean => el.kind === 'text' || el.kind === 'shape'
