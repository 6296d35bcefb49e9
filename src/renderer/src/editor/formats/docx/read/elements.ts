// Values in the XML of Word files: switches, numbers, lengths and colours, whatever prefix their names have.
import { attribute, attributeNamed, childNamed, type XmlElement } from '../../../../office'
import { mix } from '../../../../themes/colors'

export type Element = XmlElement | undefined

export const child = (element: Element, local: string): Element => element && childNamed(element, local)

/** The `val` of a child element; '' when either is missing. */
export const valueIn = (element: Element, local: string): string => attribute(child(element, local), 'val')

const OFF = ['0', 'false', 'none', 'off']

/** An element that is there means on, unless its value says off. */
export const isOn = (element: Element): boolean =>
  element !== undefined && !OFF.includes(attributeNamed(element, 'val'))
/** A border that shows a line. */
export const isLine = (element: Element): boolean => !['', 'none', 'nil'].includes(attribute(element, 'val'))
export const isTrue = (text: string): boolean => text === '1' || text === 'true' || text === 'on'

export function numberOf(text: string): number | undefined {
  const number = text ? Number(text) : Number.NaN
  return Number.isFinite(number) ? number : undefined
}

const TWIPS_PER_PX = 15
const EMU_PER_PX = 9525
const POINTS = { pt: 1, in: 72, cm: 72 / 2.54, mm: 72 / 25.4, pc: 12, pi: 12 }

/** In the unit that the plain number would have; the stricter dialect of the format writes "12pt" and "2.5cm". */
export function lengthOf(text: string, perPoint: number): number | undefined {
  const [, digits, unit] = /^(-?[\d.]+)(pt|in|cm|mm|pc|pi)$/.exec(text) ?? []
  if (!unit) return numberOf(text)
  const number = numberOf(digits)
  return number === undefined ? undefined : number * POINTS[unit as keyof typeof POINTS] * perPoint
}

/** A length in twentieths of a point as px. */
export function pixels(text: string): number | undefined {
  const twips = lengthOf(text, 20)
  return twips === undefined ? undefined : twips / TWIPS_PER_PX
}

/** A length of a drawing as px. */
export function drawnPixels(text: string): number | undefined {
  const emu = lengthOf(text, 12700)
  return emu === undefined ? undefined : emu / EMU_PER_PX
}

/** "#" and six digits; nothing for "auto". */
export const colorOf = (text: string): string | undefined =>
  /^[0-9a-f]{6}$/i.test(text) ? `#${text}` : undefined

/** How much of a shading its pattern covers. */
function patternPart(pattern: string): number {
  if (['', 'clear', 'nil'].includes(pattern)) return 0
  if (pattern === 'solid') return 1
  const percent = /^pct(\d+)$/.exec(pattern)?.[1]
  return percent ? Number(percent) / 100 : pattern.startsWith('thin') ? 0.25 : 0.5
}

/** The colour of a shading, with its pattern as an even tone; '' for one that only takes off what a style gives. */
export function shadeOf(element: Element): string | undefined {
  if (!element) return undefined
  const ground = colorOf(attribute(element, 'fill'))
  const part = patternPart(attribute(element, 'val'))
  if (!part) return ground ?? ''
  return mix(ground ?? '#ffffff', colorOf(attribute(element, 'color')) ?? '#000000', part)
}

/** For tables that are asked with words from a file. */
export const lookUp = <Value>(table: Record<string, Value>, word: string): Value | undefined =>
  Object.hasOwn(table, word) ? table[word] : undefined

export const hundredths = (number: number): number => Math.round(number * 100) / 100

/** Every element of that name below, in document order. */
export function allNamed(element: Element, ...names: string[]): XmlElement[] {
  const found: XmlElement[] = []
  const visit = (one: XmlElement) => {
    for (const inner of one.children) {
      if (typeof inner === 'string') continue
      if (names.includes(inner.local)) found.push(inner)
      if (inner.children.length) visit(inner)
    }
  }
  if (element) visit(element)
  return found
}

export function firstBelow(element: Element, local: string): Element {
  if (!element) return undefined
  for (const inner of element.children) {
    if (typeof inner === 'string') continue
    const found = inner.local === local ? inner : firstBelow(inner, local)
    if (found) return found
  }
  return undefined
}
