// Lengths in HTML from elsewhere, as the document keeps them: distances in px, line spacing as a multiple.
import type { Attribute } from '@tiptap/core'

const PX_PER: Record<string, number> = { px: 1, pt: 4 / 3, pc: 16, in: 96, cm: 96 / 2.54, mm: 96 / 25.4 }
const USUAL_SIZE = 11 * PX_PER.pt
const LEAST_LINE = 0.5
const MOST_LINE = 10

const hundredths = (number: number) => Math.round(number * 100) / 100

function measure(value: string): { number: number; unit: string } | null {
  const [, digits, unit] = /^([+-]?(?:\d+\.?\d*|\.\d+))([a-z%]*)$/.exec(value.trim().toLowerCase()) ?? []
  return digits ? { number: Number(digits), unit } : null
}

function absolute(value: string): number | null {
  const length = measure(value)
  return length && Object.hasOwn(PX_PER, length.unit) ? length.number * PX_PER[length.unit] : null
}

/** In px. Programs write it on the paragraph or on its runs. */
function fontSize(element: HTMLElement): number {
  const run = element.querySelector<HTMLElement>('[style*="font-size"]')
  return absolute(element.style.fontSize) || absolute(run?.style.fontSize ?? '') || USUAL_SIZE
}

/** None for a share of a width that is not known here. */
function readLength(element: HTMLElement, property: string): number | null {
  const value = element.style.getPropertyValue(property)
  const length = measure(value)
  if (!length) return null
  if (length.unit === 'px' || !length.unit) return length.number
  const px = /^r?em$/.test(length.unit) ? length.number * fontSize(element) : absolute(value)
  return px === null ? null : hundredths(px)
}

const boundedLine = (factor: number) => Math.min(MOST_LINE, Math.max(LEAST_LINE, factor))

function readLineFactor(element: HTMLElement): number | null {
  const value = element.style.getPropertyValue('line-height')
  const length = measure(value)
  if (!length) return null
  const { number, unit } = length
  if (unit === '' || unit === 'em') return boundedLine(number)
  const factor = unit === '%' ? number / 100 : (readLength(element, 'line-height') ?? 0) / fontSize(element)
  return factor > 0 ? boundedLine(hundredths(factor)) : null
}

export const cssLength =
  (property: string) =>
  (key: string): Partial<Attribute> => ({
    default: null,
    parseHTML: element => readLength(element, property),
    renderHTML: attrs => (Number.isFinite(attrs[key]) ? { style: `${property}: ${attrs[key]}px` } : {}),
  })

/** Bounded when it is drawn too: older documents hold what was pasted into them. */
export const lineFactor = (key: string): Partial<Attribute> => ({
  default: null,
  parseHTML: readLineFactor,
  renderHTML: attrs =>
    Number.isFinite(attrs[key]) ? { style: `line-height: ${boundedLine(attrs[key])}` } : {},
})

/** For the rules that work the height of a line out from its spacing. */
export function keepLineFactor({ style }: HTMLElement): void {
  if (style.lineHeight) style.setProperty('--line-factor', style.lineHeight)
}
