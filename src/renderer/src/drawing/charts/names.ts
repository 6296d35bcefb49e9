// The names under a plot: level where there is room for them, and upright where some column would not have its own.

import { type Anchor, fixed, group, ON_PAGE, text, widthOf } from './marks'
import { labelStride } from './scale'
import { areSequence } from './sequence'
import type { ChartStyle } from './styles'

export interface NameStrip {
  height: number
  /** Pixels that its first name takes before the plot. */
  before: number
  /** `middle` is the pixel of a name's middle, counted from 0, and `y` the plot's lower edge. */
  draw: (middle: (i: number) => number, y: number) => string
}

const SIZE = 11
const LEVEL_HEIGHT = 20
const LINE = 13
/** Of a name that is broken between its words. */
const MOST_LINES = 3
/** Pixels beside a plot that its last name may take. */
const PAST_END = 8
/** Pixels that an upright name needs beside it, and those that it is cut to at the least and at the most. */
const [UPRIGHT_ROOM, LEAST_UPRIGHT, MOST_UPRIGHT] = [10, 40, 90]
/** What upright names may take of the height. */
const MOST_OF_HEIGHT = 0.35

/** The widest text is among these; measuring thousands would hold up an edit. */
export const longest = (texts: readonly string[]): string[] =>
  texts.toSorted((a, b) => b.length - a.length).slice(0, 50)

/** Its lines may be too wide, where a word alone is, and the last one holds what is left. */
function brokenName(name: string, width: number): string[] {
  const lines: string[] = []
  for (const word of name.split(/\s+/)) {
    const longer = lines.length ? `${lines.at(-1)} ${word}` : word
    if (lines.length && (widthOf(longer) <= width || lines.length === MOST_LINES))
      lines[lines.length - 1] = longer
    else lines.push(word)
  }
  return lines
}

/** `height` is that of the plot with its names. */
export function nameStrip(
  names: readonly string[],
  width: number,
  height: number,
  style: ChartStyle['names'],
): NameStrip {
  const room = style.room(width)
  const cut = (name: string, most: number) => style.cut(name, SIZE, most)
  const write = (name: string, x: number, y: number, anchor: Anchor) =>
    text(name, x, y, anchor, SIZE, ON_PAGE.ink)
  const band = width / names.length
  const stride = labelStride(names.length, width, room)
  const levelNames = (stride: number) =>
    names.map((name, i) => {
      if (i % stride) return ''
      const shown = cut(name, band * stride - 6)
      // The last of them may stand at the edge, with no room for its half.
      return widthOf(shown) / 2 > (names.length - i - 0.5) * band + PAST_END ? '' : shown
    })
  const level = levelNames(stride)
  const most = Math.min(MOST_UPRIGHT, MOST_OF_HEIGHT * height)
  const hasRoom = band >= UPRIGHT_ROOM && most >= LEAST_UPRIGHT
  const areApart = () => stride === 1 && new Set(level).size === new Set(names).size
  const draw =
    (shown: readonly string[], put: (name: string, x: number, y: number) => string): NameStrip['draw'] =>
    (middle, y) =>
      shown.map((name, i) => name && put(name, middle(i), y)).join('')
  const isCut = stride === 1 && level.some((shown, i) => shown !== names[i])
  const broken = isCut ? names.map(name => brokenName(name, band - 6)) : []
  const mostLines = Math.max(0, ...broken.map(lines => lines.length))
  const isBreakable = isCut && LINE * mostLines <= MOST_OF_HEIGHT * height
  const brokenStrip = (): NameStrip => ({
    height: LEVEL_HEIGHT + LINE * (mostLines - 1),
    before: 0,
    draw: (middle, y) =>
      broken
        .flatMap((lines, i) =>
          lines.map((line, at) => write(cut(line, band - 6), middle(i), y + 12 + LINE * at, 'middle')),
        )
        .join(''),
  })
  if (isBreakable && broken.flat().every(line => widthOf(line) <= band - 6)) return brokenStrip()
  const levelStrip = (shown: readonly string[]): NameStrip => ({
    height: LEVEL_HEIGHT,
    before: shown.length ? Math.max(0, (widthOf(shown[0]) - band) / 2) : 0,
    draw: draw(shown, (name, x, y) => write(name, x, y + 12, 'middle')),
  })
  const isSequence = areSequence(names)
  if (!names.length || (areApart() && !(isCut && isSequence)))
    return isBreakable ? brokenStrip() : levelStrip(level)
  if (isSequence) {
    // Fewer of them say more than the same beginning under every mark.
    const widest = Math.max(...longest(names).map(widthOf))
    return levelStrip(levelNames(Math.max(stride, labelStride(names.length, width, widest + 6))))
  }
  const fits = longest(names).every(name => widthOf(name) <= band - 6)
  if (fits) return levelStrip(names)
  if (!hasRoom) return levelStrip(level)
  const upright = names.map(name => cut(name, most))
  const turned = (name: string, x: number, y: number) =>
    group(`transform="rotate(-90 ${fixed(x)} ${fixed(y + 6)})"`, write(name, x, y + 6, 'end'))
  return { height: Math.max(...upright.map(widthOf)) + 10, before: 0, draw: draw(upright, turned) }
}
