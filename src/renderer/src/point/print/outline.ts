// The printed outline: its lines, and how they flow over pages.

import { tr } from '../../i18n'
import { type Direction, plainText, type RichText } from '../model'
import { chosenDirection, outlineParts } from '../structure'
import type { NumberedSlide } from './job'

export interface OutlineLine {
  kind: 'title' | 'point'
  text: string
  /** Where one was chosen; else the words decide. */
  dir?: Direction
  /** Of a point under another one. */
  level?: number
  /** The rest of a line that began on the page before. */
  continued?: boolean
}

type Measure = (line: OutlineLine) => number

/** `depth`: in how many lists they stand. */
function pointsOf(node: RichText | undefined, depth = 0): OutlineLine[] {
  if (node?.type === 'paragraph' || node?.type === 'heading') {
    const level = Math.max(0, depth - 1) || undefined
    return [{ kind: 'point', text: plainText(node), dir: node.attrs?.dir, level }]
  }
  const inside = depth + Number(node?.type?.endsWith('List') ?? false)
  return node?.content?.flatMap(child => pointsOf(child, inside)) ?? []
}

export function outlineLines(slides: readonly NumberedSlide[]): OutlineLine[] {
  return slides.flatMap(({ slide, number }) => {
    const { title, bodies } = outlineParts(slide)
    const points = bodies.flatMap(({ text }) => pointsOf(text))
    const name = plainText(title?.text).trim() || tr('(لا يوجد عنوان)')
    return [
      { kind: 'title', text: `${number}. ${name}`, dir: chosenDirection(title?.text) },
      ...points.filter(({ text }) => text.trim()),
    ]
  })
}

/** The longest start that fits, ending after a word where it can, and the rest. The start is never empty. */
export function split<Line extends { text: string }>(
  line: Line,
  room: number,
  heightOf: (line: Line) => number,
): [Line, Line & { continued: true }] {
  const letters = [...line.text]
  const start = (length: number) => letters.slice(0, length).join('')
  let [fits, tooLong] = [1, letters.length]
  while (tooLong - fits > 1) {
    const middle = (fits + tooLong) >> 1
    if (heightOf({ ...line, text: start(middle) }) <= room) fits = middle
    else tooLong = middle
  }
  const length = letters.slice(0, fits).findLastIndex(letter => /\s/.test(letter)) + 1 || fits
  return [
    { ...line, text: start(length) },
    { ...line, text: letters.slice(length).join(''), continued: true },
  ]
}

/** At least one page. A title stays with its first point, and only a line taller than half a page is split. */
export function paginate(lines: readonly OutlineLine[], room: number, heightOf: Measure): OutlineLine[][] {
  const pages: OutlineLine[][] = [[]]
  let left = room
  const turn = () => {
    pages.push([])
    left = room
  }
  const heights = lines.map(heightOf)
  const unbroken = (i: number) => Math.min(heights[i], room / 2)
  for (const [i, whole] of lines.entries()) {
    const keepsNext = whole.kind === 'title' && lines[i + 1]?.kind === 'point'
    if (unbroken(i) + (keepsNext ? unbroken(i + 1) : 0) > left) turn()
    let [line, height] = [whole, heights[i]]
    while (height > left) {
      const [start, rest] = split(line, left, heightOf)
      pages.at(-1)!.push(start)
      turn()
      line = rest
      height = heightOf(rest)
    }
    pages.at(-1)!.push(line)
    left -= height
  }
  return pages
}
