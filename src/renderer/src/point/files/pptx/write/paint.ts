// Colours, fills, outlines and places in DrawingML.

import { type Attributes, tag } from '../../../../office'
import { BLACK, type Box, type DeckTheme, PX_PER_POINT } from '../../../model'
import { EMU_PER_POINT, EMU_PER_PX, PER_DEGREE, WHOLE } from '../units'

export const NO_FILL = '<a:noFill/>'
export const NO_LINE = `<a:ln>${NO_FILL}</a:ln>`

const WIDEST_LINE = 20_116_800 // EMU; the format allows no more

export const emu = (px: number): number => Math.round(px * EMU_PER_PX)
export const points = (pt: number): number => Math.round(pt * EMU_PER_POINT)

/** Red, green, blue and opacity of a hexadecimal or an rgb() colour. */
function channelsOf(color = ''): number[] | undefined {
  const digits = /^#?([0-9a-f]{3,4}|[0-9a-f]{6}|[0-9a-f]{8})$/i.exec(color)?.[1]
  if (digits) {
    const pairs = (digits.length > 4 ? digits : digits.replace(/./g, '$&$&')).match(/../g)!
    return pairs.map((pair, i) => Number.parseInt(pair, 16) / (i === 3 ? 255 : 1))
  }
  const numbers = /^rgba?\(/i.test(color) ? color.match(/\d*\.?\d+%?/g) : null
  if (!numbers || numbers.length < 3) return color === 'transparent' ? [255, 255, 255, 0] : undefined
  return numbers.map((number, i) => {
    const most = i === 3 ? 1 : 255
    return Math.min(most, Number.parseFloat(number) * (number.endsWith('%') ? most / 100 : 1))
  })
}

/** Six digits in upper case. */
export function hex(color: string | undefined, fallback = '000000'): string {
  const channels = channelsOf(color) ?? channelsOf(fallback) ?? [0, 0, 0]
  const digits = channels.slice(0, 3).map(channel => Math.round(channel).toString(16).padStart(2, '0'))
  return digits.join('').toUpperCase()
}

export function colorXml(color?: string, fallback?: string, opacity = channelsOf(color)?.[3] ?? 1): string {
  const alpha = opacity < 1 ? tag('a:alpha', { val: Math.round(opacity * WHOLE) }) : ''
  return tag('a:srgbClr', { val: hex(color, fallback) }, alpha)
}

export const solidFill = (color?: string, fallback?: string): string =>
  tag('a:solidFill', {}, colorXml(color, fallback))

/** A colour that the deck's theme gives: under another theme it is that one's. */
export function themeFill(color: string, names: Readonly<Record<string, string>>): string {
  return Object.hasOwn(names, color) ? schemeFill(names[color]) : solidFill(color)
}

/** A slide's background as one colour. */
export const solidOf = (bg: string | undefined, theme: DeckTheme): string => hex(bg, theme.bg)

/** `ends` are its arrowheads. */
export function outline(color: string, px: number, name = 'a:ln', ends = ''): string {
  if (color === 'none' || !px) return tag(name, {}, NO_FILL)
  return tag(name, { w: Math.min(WIDEST_LINE, points(px / PX_PER_POINT)) }, solidFill(color) + ends)
}

export const glow = (color: string): string =>
  tag('a:glow', { rad: points(8) }, colorXml(color, 'FFC000', 0.6))

/** Lengths in points, the angle in degrees. */
export function shadowXml({ blur, distance, angle, opacity }: Record<ShadowMeasure, number>): string {
  const measures = {
    blurRad: points(blur),
    dist: points(distance),
    dir: angle * PER_DEGREE,
    rotWithShape: 0,
  }
  return tag('a:outerShdw', measures, colorXml(BLACK, BLACK, opacity))
}
type ShadowMeasure = 'blur' | 'distance' | 'angle' | 'opacity'

export const geometry = (prst: string, guides = ''): string =>
  tag('a:prstGeom', { prst }, tag('a:avLst', {}, guides))

export interface Placed extends Box {
  rot?: number
  flipH?: boolean
  flipV?: boolean
}

export function transform({ x, y, w, h, rot = 0, flipH, flipV }: Placed, name = 'a:xfrm'): string {
  const turn: Attributes = {
    rot: Math.round((((rot % 360) + 360) % 360) * PER_DEGREE) || undefined,
    flipH,
    flipV,
  }
  return tag(name, turn, tag('a:off', { x: emu(x), y: emu(y) }) + tag('a:ext', { cx: emu(w), cy: emu(h) }))
}

/** The first family of a CSS list. */
export const fontName = (fonts = ''): string => fonts.split(',')[0].replace(/['"]/g, '').trim() || 'Segoe UI'

/** Arabic is set in the font of `a:cs`. */
export function fontXml(fonts?: string): string {
  const typeface = fontName(fonts)
  return ['a:latin', 'a:ea', 'a:cs'].map(name => tag(name, { typeface })).join('')
}

/** The fonts of the theme. */
export const themeFontXml = (which: 'mj' | 'mn'): string =>
  ['lt', 'ea', 'cs']
    .map(script => tag(script === 'lt' ? 'a:latin' : `a:${script}`, { typeface: `+${which}-${script}` }))
    .join('')

export const schemeFill = (val: string): string => tag('a:solidFill', {}, tag('a:schemeClr', { val }))
