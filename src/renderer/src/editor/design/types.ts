// Document design: the records that a document, a gallery and a file share.
import type { ColorScheme, EffectId, FontScheme } from '../../themes'

export interface Spacing {
  before: number // points
  after: number
  line: number // a multiple of single spacing
}

export interface ParagraphSpacing extends Spacing {
  id: string
  name: string
}

export type HeadingRule = 'top' | 'bottom' | 'both'

/** The look of one heading level. Its colours are tokens, resolved under the document's colour scheme. */
export interface HeadingLook {
  size: number // points
  color: string
  bold: boolean
  italic: boolean
  caps: boolean
  underline?: boolean
  align?: 'left' | 'center' | 'right' | 'justify'
  line?: HeadingRule
  lineColor?: string
  shade?: string
  before: number
  after: number
  lineSpacing?: number // a multiple of single spacing; absent: single lines, about
  font?: string
}

export interface StyleSet {
  id: string
  name: string
  body: Spacing
  headings: HeadingLook[] // levels 1 to 6
}

/** What a theme applies together, each by its id. */
export interface PictureWatermark {
  kind: 'picture'
  src: string
  scale: number // per cent of the text's width; 0 is all of it
  washout: boolean
}

export interface TextWatermark {
  kind: 'text'
  text: string
  font: string
  size: number // points; 0 fits the page
  color: string
  semitransparent: boolean
  layout: 'diagonal' | 'horizontal'
}

export type Watermark = PictureWatermark | TextWatermark

export type PageFill =
  { kind: 'gradient'; from: string; to: string; angle: number } | { kind: 'picture'; src: string }

export interface PageBorder {
  setting: 'box' | 'shadow' | '3d' | 'custom'
  style: string // id of a row of BORDER_STYLES
  art: string // id of a row of BORDER_ARTS, or ''
  color: string
  width: number // points
  sides: { top: boolean; right: boolean; bottom: boolean; left: boolean }
  applyTo: 'all' | 'first' | 'exceptFirst'
  offsetFrom: 'page' | 'text'
  offset: number // points
}

/** The design as a document's settings hold it. */
export interface DesignSettings {
  themeId: string
  colorScheme: ColorScheme | null // null, here and below: the default one
  fontScheme: FontScheme | null
  styleSet: string
  customStyleSet: StyleSet | null
  paragraphSpacing: ParagraphSpacing | null
  effect: EffectId
  bodySize: number // points
  watermark: Watermark | null
  pageFill: PageFill | null
  pageBorder: PageBorder | null
}

/** The design in effect, with nothing left open. */
export interface Design {
  colors: ColorScheme
  fonts: FontScheme
  set: StyleSet
  spacing: Spacing
  align?: HeadingLook['align'] // of body text; absent: the side where each paragraph starts
  effect: EffectId
  bodySize: number
}
