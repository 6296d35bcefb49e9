// The colours of a part of a drawn page.

import type { Box } from './geometry'

export interface ColorSample {
  bg: string
  fg: string
}

interface Drawing {
  width: number
  height: number
  getContext: (kind: '2d', settings?: { willReadFrequently: boolean }) => unknown
}

const FALLBACK: ColorSample = { bg: '#ffffff', fg: '#000000' }
const TOP_BITS = 0xf8
const NEAR_WHITE = 248

const css = (channels: readonly number[]) => `rgb(${channels.slice(0, 3).join(', ')})`

/** Red, green and blue of `#rrggbb` or `rgb(…)`. */
export const channelsOf = (color: string): number[] =>
  color.startsWith('#')
    ? [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16))
    : (color.match(/\d+/g) ?? []).slice(0, 3).map(Number)

/** The last two digits of a hexadecimal colour; none for a full one. */
export const opacitySign = (alpha: number): string =>
  alpha < 1
    ? Math.round(255 * alpha)
        .toString(16)
        .padStart(2, '0')
    : ''

/** What looks the same on that ground, and lets through as much as can be of what else stands there. */
export function seeThrough(color: string, ground: string): string {
  const [ink, paper] = [color, ground].map(channelsOf) as [number[], number[]]
  const shares = ink.map((value, i) => {
    const end = value < paper[i]! ? 0 : 255
    return value === paper[i] ? 0 : (value - paper[i]!) / (end - paper[i]!)
  })
  const alpha = Math.max(...shares)
  if (!alpha || /^#.{8}$/.test(color)) return color
  const full = ink.map((value, i) => Math.round(paper[i]! + (value - paper[i]!) / alpha))
  return `#${full.map(value => value.toString(16).padStart(2, '0')).join('')}${opacitySign(alpha)}`
}

/** The background is the most frequent colour, the text the one farthest from it. */
export function sampleColors(canvas: Drawing, box: Box, pageWidth: number): ColorSample {
  const context = canvas.getContext('2d', { willReadFrequently: true }) as CanvasRenderingContext2D | null
  if (!context) return FALLBACK
  const scale = canvas.width / pageWidth
  const [x, y] = [Math.max(0, Math.floor(box.x * scale)), Math.max(0, Math.floor(box.y * scale))]
  const w = Math.min(Math.ceil(box.w * scale), canvas.width - x)
  const h = Math.min(Math.ceil(box.h * scale), canvas.height - y)
  if (!(w > 0 && h > 0)) return FALLBACK
  const { data } = context.getImageData(x, y, w, h)

  const counts = new Map<number, number>()
  for (let i = 0; i < data.length; i += 4) {
    const color = ((data[i]! & TOP_BITS) << 16) | ((data[i + 1]! & TOP_BITS) << 8) | (data[i + 2]! & TOP_BITS)
    counts.set(color, (counts.get(color) ?? 0) + 1)
  }
  let [common, most] = [0, 0]
  for (const [color, count] of counts) if (count > most) [common, most] = [color, count]
  const bg = [common >> 16, (common >> 8) & 255, common & 255] as const

  let [farthest, distance] = [0, -1]
  for (let i = 0; i < data.length; i += 4) {
    const far = Math.abs(data[i]! - bg[0]) + Math.abs(data[i + 1]! - bg[1]) + Math.abs(data[i + 2]! - bg[2])
    if (far > distance) [farthest, distance] = [i, far]
  }
  return {
    bg: bg.every(channel => channel === NEAR_WHITE) ? '#ffffff' : css(bg),
    fg: css([...data.subarray(farthest, farthest + 3)]),
  }
}
