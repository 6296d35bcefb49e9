// The line styles of cell borders.

import type { BorderLine } from '../model/records'

interface LineStyle {
  style: string
  label: string
  en?: string
  /** Pixels, whatever the zoom. */
  width: number
  css: 'solid' | 'dotted' | 'dashed' | 'double'
  dash: number[]
}

/** In the order in which they are offered. */
// biome-ignore format: one style, one line
export const BORDER_LINES: readonly LineStyle[] = [
  { style: 'hair', label: 'شعري', width: 1, css: 'dotted', dash: [1, 1] },
  { style: 'dotted', label: 'منقّط', width: 1, css: 'dotted', dash: [2, 2] },
  { style: 'dashDotDot', label: 'شرطة ونقطتان', width: 1, css: 'dashed', dash: [6, 2, 2, 2, 2, 2] },
  { style: 'dashDot', label: 'شرطة ونقطة', width: 1, css: 'dashed', dash: [6, 2, 2, 2] },
  { style: 'dashed', label: 'متقطع', width: 1, css: 'dashed', dash: [4, 3] },
  { style: 'thin', label: 'رفيع', width: 1, css: 'solid', dash: [] },
  { style: 'mediumDashDotDot', label: 'شرطة ونقطتان متوسط', width: 2, css: 'dashed', dash: [8, 3, 3, 3, 3, 3] },
  { style: 'slantDashDot', label: 'شرطة ونقطة مائل', width: 2, css: 'dashed', dash: [9, 2, 4, 2] },
  { style: 'mediumDashDot', label: 'شرطة ونقطة متوسط', width: 2, css: 'dashed', dash: [8, 3, 3, 3] },
  { style: 'mediumDashed', label: 'متقطع متوسط', width: 2, css: 'dashed', dash: [8, 4] },
  { style: 'medium', label: 'متوسط', en: 'Medium', width: 2, css: 'solid', dash: [] },
  { style: 'thick', label: 'سميك', width: 3, css: 'solid', dash: [] },
  { style: 'double', label: 'مزدوج', width: 3, css: 'double', dash: [] },
]

const BY_NAME = new Map(BORDER_LINES.map(line => [line.style, line]))
const lineOf = (style: string) => BY_NAME.get(style) ?? BY_NAME.get('thin')!

export const lineWidth = (style: string): number => lineOf(style).width
export const lineDash = (style: string): number[] => lineOf(style).dash

export function borderCss(line: BorderLine | undefined): string | undefined {
  if (!line) return undefined
  const { width, css } = lineOf(line.style)
  return `${width}px ${css} ${line.color ?? '#000'}`
}
