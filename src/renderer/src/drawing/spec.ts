// Drawing records: what a drawing is made of, whichever app holds it.

export interface ShapeSpec {
  kind: 'shape'
  shape: string // id of a row of SHAPES
  fill: string // a colour, or "theme"
  stroke: string
  strokeWidth: number
  text: string
  textColor: string
  w: number
  h: number
}

export interface WordArtSpec {
  kind: 'wordart'
  text: string
  style: string // id of a row of WORDART_STYLES
  font: string
}

export interface SmartArtSpec {
  kind: 'smartart'
  layout: string // id of a row of SMARTART_LAYOUTS
  items: string[]
}

export interface ChartSeries {
  name: string
  values: (number | null)[] // one per category; null where there is none
  x?: (number | null)[] // of points that came with a file
}

export interface ChartSpec {
  kind: 'chart'
  type: string // id of a row of CHART_TYPES
  title: string
  categories: string[]
  series: ChartSeries[]
  look?: ChartLook
}

/** How the file that a chart came with draws it. */
export interface ChartLook {
  /** Of the series, or of the sectors of a pie. */
  colors: string[]
  /** Beside the columns, points or sectors. */
  labels?: 'values' | 'percent'
  /** The number format of these values. */
  format?: string
  /** Under the plot, and along its left side. */
  xTitle?: string
  yTitle?: string
  /** Of its values. */
  axisMin?: number
  axisMax?: number
  /** False where it has none. */
  gridlines?: boolean
  hasLegend?: boolean
  /** Below the plot otherwise. */
  legendAt?: 'right' | 'top'
  /** The colour behind all of it, and behind its plot. */
  ground?: string
  plotGround?: string
  /** Of bars that lie, the first stands at the bottom. */
  isUpward?: boolean
  isRing?: boolean
  isSmooth?: boolean
  /** A line joins the points of a cloud. */
  isJoined?: boolean
  /** Of a mixture, the places of the series that are lines among columns. */
  lines?: number[]
  /** The places of line series that are points alone. */
  pointsOnly?: number[]
  /** In which its words have their usual size. */
  w: number
  h: number
}

/** What signing leaves on a record: one of the two. A picture wins over a typed name. */
export interface Signed {
  signedImage?: string // PNG data address
  signedText?: string
}

export interface SignatureSpec extends Signed {
  kind: 'signature'
  name: string
  title: string
  email: string
}

export type ESignField = 'signature' | 'initials' | 'date' | 'text'

export interface ESignSpec extends Signed {
  kind: 'esign'
  field: ESignField
  signer: string
}

export interface IconSpec {
  kind: 'icon'
  name: string
  color: string
  svg: string
}

export interface EquationSpec {
  kind: 'equation'
  latex: string
  svg: string
  w: number
  h: number
}

export interface GroupItem {
  src: string
  x: number // from the group's top-left corner
  y: number
  w: number
  h: number
  rotate?: number // degrees clockwise about the member's centre
  drawing: string | null // the member's own record as JSON, to take the group apart again
  /** The attributes of the picture that the member was, but for its place; `src` shows it with its look drawn in. */
  original?: Record<string, unknown>
}

export interface GroupSpec {
  kind: 'group'
  w: number
  h: number
  items: GroupItem[]
}

export type DrawingSpec =
  | ShapeSpec
  | WordArtSpec
  | SmartArtSpec
  | ChartSpec
  | SignatureSpec
  | ESignSpec
  | IconSpec
  | EquationSpec
  | GroupSpec

/** The drawing that a picture shows; none for a plain picture, or where the record is damaged. */
export function drawingOf({ drawing }: { drawing?: unknown }): DrawingSpec | undefined {
  if (typeof drawing !== 'string') return undefined
  try {
    const spec = JSON.parse(drawing)
    return typeof spec?.kind === 'string' ? spec : undefined
  } catch {
    return undefined
  }
}

/** The place that a drawing is shown in. */
export interface Frame {
  w: number
  h: number
}

export interface RenderedDrawing {
  src: string // SVG data address
  width: number
  height: number
}

// A record may come from another device or a pasted page, so the renderer reads every field through these.

// Control characters, the two non-characters, and halves of a character pair: none may stand in XML.
const NOT_XML =
  /[\u0000-\u0008\u000b\u000c\u000e-\u001f\ufffe\uffff]|[\ud800-\udbff](?![\udc00-\udfff])|(?<![\ud800-\udbff])[\udc00-\udfff]/g

export function xmlText(text: string): string {
  return text.replace(NOT_XML, '')
}

export function textOf(value: unknown): string {
  if (typeof value === 'string') return xmlText(value)
  return typeof value === 'number' || typeof value === 'boolean' ? String(value) : ''
}

/** The number that a value holds, as a number or as text; the fallback when it holds none. */
export function numberOf(value: unknown, fallback = 0): number {
  const isText = typeof value === 'string' && value.trim() !== ''
  const number = typeof value === 'number' || isText ? Number(value) : Number.NaN
  return Number.isFinite(number) ? number : fallback
}

export function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : []
}

/** A side of a box: the fallback for what is missing, zero or no number, and never below the least. */
export function sideOf(value: unknown, fallback: number, least: number): number {
  return Math.max(least, numberOf(value) || fallback)
}
