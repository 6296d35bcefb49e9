// What the parts of the writer share: its input, the file being written, and the slide being written.

import type { Attributes, Carried, PackageWriter } from '../../../../office'
import type { DeckData, DeckTheme, FieldKind, PlaceholderRole } from '../../../model'
import type { CarriedLayout } from '../carried'
import type { Fit } from '../slideSize'
import type { CarriedParts } from './carriedParts'

export interface MediaData {
  type: string
  bytes: Uint8Array<ArrayBuffer>
}

/** The deck has been through `preparePptx`, or has nothing that needs a page. */
export interface PptxInput {
  deck: DeckData
  title: string
  carried?: Carried
  plain?: DeckData // before it was prepared, to be compared with what the file had
  rtl: boolean // of boxes without a direction of their own
  asShow?: boolean
  defaultSection?: string
  prompts?: Record<PlaceholderRole, string> // of the boxes that wait for words
  decoded?: ReadonlyMap<string, MediaData> // by the address that stands for them in the deck
  sounds?: ReadonlyMap<string, Uint8Array> // the built-in ones as WAV
  covers?: { audio: string; video: string } // for media without a poster
}

export interface PptxFile {
  bytes: Uint8Array
  lost: number[] // the slides with a picture or a recording that could not be read
  isOriginal?: boolean // the file that came, with what was changed
  known?: ReadonlySet<string> // the elements that it had when it came
  gone?: string[] // Arabic names of what it had and the changes took from it
}

/** How items of a list look on the deck's own slides. */
export interface ItemLook {
  marL?: number // in the measures of the stage, as all that is written
  indent?: number
  bullet: string
}

export interface FileContext extends Omit<PptxInput, 'carried'> {
  carried?: CarriedParts
  writer: PackageWriter
  theme: DeckTheme
  stageW: number
  slideNumbers: ReadonlyMap<string, number>
  media: Map<string, string | undefined> // from a data address to its part's file name
  charts: number
  /** Of the parts that are added to a file: nothing there has it. */
  prefix?: string
  /** The parts of the slides in their order, where they are not numbered by it. */
  slideParts?: readonly string[]
  notesMaster?: string
  /** What its masters show, and slides that are added need not have themselves. */
  onMasters?: { band: boolean; own: boolean }
  /** Where the file's layouts do not say it. */
  itemLook?: (fileLayout: string | undefined, level: number) => ItemLook | undefined
  lost: Set<number>
  /** The layouts of the deck's file have its theme of today. */
  hasTheme?: boolean
  /** How the file's slides lie on the stage, where they have other measures. */
  fit?: Fit
  /** The first id that no carried master or layout has; none where every slide has a carried layout. */
  ownMaster?: number
}

export interface SlideContext {
  file: FileContext
  number: number // counted from 1
  /** What the theme of its master calls the colours of the deck's. */
  colorNames: Readonly<Record<string, string>>
  hasThemeFonts: boolean
  /** Its layout, where that came with the deck's file. */
  layout?: CarriedLayout
  fileLayout?: string
  /** The words being written say only what their layout does not. */
  asLayout?: boolean
  /** Gives the relationship's id. */
  relate(kind: string, target: string, options?: { id?: string; external?: boolean }): string
}

/** How an object is known within its slide. */
export interface Identity {
  id: number
  name: string
  placeholder?: PlaceholderRole | FieldKind
  nth?: number // of the slide's bodies
  /** What is said for this program alone. */
  own?: Attributes
}

export const slidePart = ({ slideParts }: FileContext, number: number): string =>
  slideParts?.[number - 1] ?? `ppt/slides/slide${number}.xml`

/** Seen from its notes. */
export const slideTarget = (file: FileContext, number: number): string =>
  file.slideParts ? `/${slidePart(file, number)}` : `../slides/slide${number}.xml`
