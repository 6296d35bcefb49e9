// Paper: named sizes and margins, and the box that a page gives to its text.
import { type BandKind, bandRoom } from './bands'
import { letterhead } from './letterhead'
import type { DocLayout } from './settings'

export const PAGE_SIZES = {
  A4: { label: 'A4 (21 × 29.7 سم)', w: 794, h: 1123 },
  Letter: { label: 'Letter (21.6 × 27.9 سم)', w: 816, h: 1056 },
  Legal: { label: 'Legal (21.6 × 35.6 سم)', w: 816, h: 1344 },
  A3: { label: 'A3 (29.7 × 42 سم)', w: 1123, h: 1587 },
  A5: { label: 'A5 (14.8 × 21 سم)', w: 559, h: 794 },
  B5: { label: 'B5 (17.6 × 25 سم)', w: 665, h: 945 },
  Executive: { label: 'Executive (18.4 × 26.7 سم)', w: 696, h: 1008 },
  Tabloid: { label: 'Tabloid (27.9 × 43.2 سم)', w: 1056, h: 1632 },
  DL: { label: 'مغلف DL (11 × 22 سم)', w: 416, h: 831 },
} as const
export type PaperName = keyof typeof PAGE_SIZES

export const MARGIN_PRESETS = {
  'عادية (2.54 سم)': { marginTop: 96, marginBottom: 96, marginLeft: 96, marginRight: 96 },
  'ضيقة (1.27 سم)': { marginTop: 48, marginBottom: 48, marginLeft: 48, marginRight: 48 },
  'متوسطة (1.91 سم)': { marginTop: 96, marginBottom: 96, marginLeft: 72, marginRight: 72 },
  'عريضة (5.08 سم)': { marginTop: 96, marginBottom: 96, marginLeft: 192, marginRight: 192 },
} as const

export interface PaperSettings {
  size: PaperName | 'Custom'
  customW: number
  customH: number
  orientation: 'portrait' | 'landscape'
}

export interface MarginSettings {
  marginTop: number
  marginBottom: number
  marginLeft: number
  marginRight: number
  gutter: number
  gutterPos: 'left' | 'top'
}

type Lengths = Record<string, unknown>

/** Less than this in either direction holds no line of text; half of a smaller paper. */
const LEAST_TEXT = 48
export const CUSTOM_SIDE = { least: 76, most: 2100 }

const lengthOf = (value: unknown, standard: number): number =>
  typeof value === 'number' && Number.isFinite(value) ? Math.max(0, value) : standard

/** The paper standing upright. */
export function paperSize({ size, customW, customH }: Omit<PaperSettings, 'orientation'>): {
  w: number
  h: number
} {
  const { A4 } = PAGE_SIZES
  if (size === 'Custom') {
    const side = (value: unknown, standard: number) =>
      Math.min(CUSTOM_SIDE.most, Math.max(CUSTOM_SIDE.least, lengthOf(value, standard)))
    return { w: side(customW, A4.w), h: side(customH, A4.h) }
  }
  const { w, h } = Object.hasOwn(PAGE_SIZES, size) ? PAGE_SIZES[size] : A4
  return { w, h }
}

export function pageDimensions(layout: PaperSettings): { w: number; h: number } {
  const { w, h } = paperSize(layout)
  return layout.orientation === 'landscape' ? { w: h, h: w } : { w, h }
}

/**
 * The layout whose margins the text sits within: the gutter is added, a header or footer higher than its margin pushes
 * the text away, and every page keeps room for text.
 */
export function effectiveLayout<Layout extends PaperSettings & MarginSettings>(layout: Layout): Layout {
  const { w, h } = pageDimensions(layout)
  const gutter = lengthOf(layout.gutter, 0)
  const atTop = layout.gutterPos === 'top'
  const margin = (name: keyof Layout) => lengthOf((layout as Lengths)[name as string], 96)
  const band = (kind: BandKind) =>
    Math.max(bandRoom(layout, kind), letterhead()?.room(layout as Partial<DocLayout> as DocLayout, kind) ?? 0)
  const [marginTop, marginBottom] = leaveRoom(
    h,
    Math.max(margin('marginTop') + (atTop ? gutter : 0), band('header')),
    Math.max(margin('marginBottom'), band('footer')),
  )
  const [marginLeft, marginRight] = leaveRoom(
    w,
    margin('marginLeft') + (atTop ? 0 : gutter),
    margin('marginRight'),
  )
  const margins = { marginTop, marginBottom, marginLeft, marginRight }
  const isSame = Object.entries(margins).every(([name, length]) => (layout as Lengths)[name] === length)
  return isSame ? layout : { ...layout, ...margins }
}

function leaveRoom(side: number, before: number, after: number): [number, number] {
  const most = side - Math.min(LEAST_TEXT, side / 2)
  if (before + after <= most) return [before, after]
  const scale = most / (before + after)
  return [before * scale, after * scale]
}

/** A page and its text area, in page px. */
export interface PageBox {
  w: number
  h: number
  top: number
  bottom: number
  left: number
  right: number
  textW: number
  contentH: number
}

/** What every page looks like: screen, paper and panes all ask here. Takes the layout with its gutter applied. */
export function pageBox(effective: PaperSettings & MarginSettings): PageBox {
  const { w, h } = pageDimensions(effective)
  const { marginTop: top, marginBottom: bottom, marginLeft: left, marginRight: right } = effective
  return { w, h, top, bottom, left, right, textW: w - left - right, contentH: h - top - bottom }
}

export function nearestPageSize(width: number, height: number): PaperName {
  const [short, long] = [Math.min(width, height), Math.max(width, height)]
  let nearest: PaperName = 'A4'
  let best = Number.POSITIVE_INFINITY
  for (const [name, { w, h }] of Object.entries(PAGE_SIZES)) {
    const score = Math.abs(w - short) + Math.abs(h - long)
    if (!(score < best)) continue // also a length that is no number
    best = score
    nearest = name as PaperName
  }
  return nearest
}
