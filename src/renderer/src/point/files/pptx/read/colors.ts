// Colours of a file: given outright or by the theme, and changed by tints, shades and luminance.

import { PER_DEGREE, WHOLE } from '../units'
import { attr, children, lookUp, type Node, num } from './nodes'

type Channels = number[] // three, from 0 to 1

export interface Palette {
  scheme: Node // the theme's colours
  map: Node // which of them are text and background
}

/**
 * Used only for names that the map leaves out: without an entry for tx1, the theme's dk1 is taken.
 */
const ALIASES: Record<string, string> = { tx1: 'dk1', bg1: 'lt1', tx2: 'dk2', bg2: 'lt2' }
// biome-ignore format: a list
const NAMED: Record<string, string> = {
  black: '000000', white: 'ffffff', red: 'ff0000', green: '008000', blue: '0000ff', yellow: 'ffff00', gray: '808080',
  orange: 'ffa500', purple: '800080', cyan: '00ffff', magenta: 'ff00ff', window: 'ffffff', windowText: '000000',
}

const unit = (value: number) => Math.min(1, Math.max(0, value))
/**
 * A missing attribute counts as 0, so a change without its value acts as one by nothing at all.
 */
const share = (node: Node, name: string) => (num(node, name) ?? 0) / WHOLE
/**
 * The sRGB curve, with its straight piece near black; `fromLinear` undoes it.
 */
const toLinear = (v: number) => (v <= 0.04045 ? v / 12.92 : ((v + 0.055) / 1.055) ** 2.4)
const fromLinear = (v: number) => (v <= 0.0031308 ? v * 12.92 : 1.055 * v ** (1 / 2.4) - 0.055)
const digits = (value: number) =>
  Math.round(unit(value) * 255)
    .toString(16)
    .padStart(2, '0')

/**
 * Digits after the sixth are ignored, so a colour that carries opacity can be passed in; it loses
 * that here. Anything that doesn't begin with six hex digits gives undefined.
 */
function channelsOf(hex: string | undefined): Channels | undefined {
  const pairs = /^#?([0-9a-f]{2})([0-9a-f]{2})([0-9a-f]{2})/i.exec(hex ?? '')
  return pairs?.slice(1).map(pair => Number.parseInt(pair, 16) / 255)
}

/**
 * Hue comes as a share of a full turn. Greys return early, as their zero span would be a divisor
 * below.
 */
function toHsl([r, g, b]: Channels): Channels {
  const most = Math.max(r, g, b)
  const span = most - Math.min(r, g, b)
  const light = most - span / 2
  if (!span) return [0, 0, light]
  // The 6 keeps the hue of reds that lean to blue above zero: for 1, 0, 0.5 it is 5.5 sixths, not
  // -0.5. The remainder below turns a full 6 into 0.
  const sixths = most === r ? (g - b) / span + 6 : most === g ? (b - r) / span + 2 : (r - g) / span + 4
  return [(sixths / 6) % 1, span / (1 - Math.abs(2 * light - 1)), light]
}

function fromHsl([hue, saturation, light]: Channels): Channels {
  const reach = saturation * Math.min(light, 1 - light)
  return [0, 8, 4].map(start => {
    const twelfths = (start + hue * 12) % 12
    return light - reach * Math.max(-1, Math.min(twelfths - 3, 9 - twelfths, 1))
  })
}

type Change = (color: Channels, by: number) => Channels

/**
 * Works on linear light and goes back: white with a shade of one half is 0.5 in light, which is
 * written as bc, not 80.
 */
const inLight =
  (change: (value: number, by: number) => number): Change =>
  (color, by) =>
    color.map(value => fromLinear(unit(change(toLinear(value), by))))

/**
 * `place` is the index in hue, saturation, light; the other two stay as they are.
 */
const inHsl =
  (place: number, change: (value: number, by: number) => number): Change =>
  (color, by) =>
    fromHsl(toHsl(color).map((value, i) => (i === place ? unit(change(value, by)) : value)))

const CHANGES: Record<string, Change> = {
  tint: inLight((value, by) => 1 - (1 - value) * by),
  shade: inLight((value, by) => value * by),
  satMod: inHsl(1, (value, by) => value * by),
  satOff: inHsl(1, (value, by) => value + by),
  lumMod: inHsl(2, (value, by) => value * by),
  lumOff: inHsl(2, (value, by) => value + by),
}

const MODELS: Record<string, (node: Node, palette?: Palette, given?: string) => Channels | undefined> = {
  srgbClr: node => channelsOf(attr(node, 'val')),
  sysClr: node => channelsOf(attr(node, 'lastClr') ?? lookUp(NAMED, attr(node, 'val'))),
  prstClr: node => channelsOf(lookUp(NAMED, attr(node, 'val'))),
  // These shares are linear light, unlike the hex digits of the other models.
  scrgbClr: node => ['r', 'g', 'b'].map(name => fromLinear(unit(share(node, name)))),
  hslClr: node =>
    fromHsl([(num(node, 'hue') ?? 0) / PER_DEGREE / 360, share(node, 'sat'), share(node, 'lum')]),
  schemeClr: (node, palette, given) => {
    const name = attr(node, 'val') ?? ''
    return channelsOf(name === 'phClr' ? given : palette && schemeColor(name, palette))
  },
}

/**
 * No palette is passed on, so a theme colour that refers to another scheme colour gives undefined
 * instead of going round in circles.
 */
export function schemeColor(name: string, { scheme, map }: Palette): string | undefined {
  const entry = lookUp(map?.attributes ?? {}, name) ?? lookUp(ALIASES, name) ?? name
  return colorIn(children(scheme, entry)[0])
}

/** The colour that an element holds, with two more digits where it is not opaque. `given` is a style's own colour. */
export function colorIn(holder: Node, palette?: Palette, given?: string): string | undefined {
  const node = children(holder).find(({ local }) => lookUp(MODELS, local))
  let color = node && MODELS[node.local](node, palette, given)
  if (!color) return undefined
  let alpha = 1
  // Changes apply in the order of the file, each to the result of the one before: black with
  // lumMod 75% stays black, and lumOff 25% then makes it #404040. Unknown ones leave the colour
  // alone.
  for (const change of children(node)) {
    if (change.local === 'alpha') alpha = share(change, 'val')
    color = lookUp(CHANGES, change.local)?.(color, share(change, 'val')) ?? color
  }
  return `#${color.map(digits).join('')}${alpha < 1 ? digits(alpha) : ''}`
}

export const opaque = (color: string): string => color.slice(0, 7)

/**
 * Six digits alone mean opaque, hence ff; #00000080 gives 128 / 255, about 0.5.
 */
export const opacityOf = (color: string): number => Number.parseInt(color.slice(7) || 'ff', 16) / 255

/** A quite transparent shadow or glow is none. */
export const effectsOf = (shadow: Node, glow: Node, palette: Palette): { shadow?: true; glow?: string } => {
  const color = colorIn(glow, palette)
  const isSeen = !!shadow && opacityOf(colorIn(shadow, palette) ?? '') > 0
  // A visible glow loses its opacity digits.
  return { shadow: isSeen || undefined, glow: color && opacityOf(color) > 0 ? opaque(color) : undefined }
}

/**
 * From 0 to 1, weighted by how bright each channel looks; a colour that cannot be read counts as
 * white.
 */
export function luminance(color: string): number {
  const [red, green, blue] = channelsOf(color) ?? [1, 1, 1]
  return 0.299 * red + 0.587 * green + 0.114 * blue
}
