// Marks: what is drawn for words beside their letters, such as the line under a link. They go where their words go.

import { type Cluster, endOf, isBlank } from './clusters'
import type { Box, PdfRect, Point } from './geometry'
import { holds } from './geometry'
import type { Glyph, PageDrawing } from './operations'
import type { Look } from './parts'

/** A path of a single stroke, which has no height, or of a single filled box. */
export interface Mark extends Box {
  color?: string
  /** So many glyphs and pictures were drawn before it, and may be hidden by it. */
  glyphs: number
  pictures: number
}

/** What the file lays over words: a link, or somebody's remark on them. */
export interface Overlay extends Box {
  words?: Box // the place of its words, where it is larger itself
  remark?: { kind: Remark; color: string }
}

export const REMARKS = ['Highlight', 'Underline', 'Squiggly', 'StrikeOut'] as const
export type Remark = (typeof REMARKS)[number]

// All in font sizes.
const PLAY = 0.15 // where it begins and ends with a word
const LOWEST = 0.32 // under the baseline
const STRUCK = [0.15, 0.5] as const // above it
const HIGHEST = 1.8 // a fill behind one line
const LINK = 1.8

const SAME_MIDDLE = 0.5 // points
const THICKEST = 4 // points that a filled stroke is thicker than its middle

const isWord = ({ text }: Cluster) => /[\p{L}\p{N}]/u.test(text)

/** Where words, and what stands between them, begin and end. */
function edgesOf(line: readonly Cluster[]): { starts: number[]; ends: number[] } {
  const isInOne = (a: Cluster, b: Cluster) => (isWord(a) ? isWord(b) : a.text === b.text) // a word, or dots in a row
  const isParted = (a?: Cluster, b?: Cluster) =>
    !a || !b || isBlank(a) || isBlank(b) || !isInOne(a, b) || a.color !== b.color
  return {
    starts: line.flatMap((letter, i) => (isParted(line[i - 1], letter) ? letter.x : [])),
    ends: line.flatMap((letter, i) => (isParted(letter, line[i + 1]) ? endOf(letter) : [])),
  }
}

function kindOf({ y, h, color }: Mark, { baseline, size }: Standing): Look | undefined {
  const under = (y + h / 2 - baseline) / size
  if (h > THICKEST) {
    const isBehind = y < baseline - size / 2 && y + h > baseline && h < HIGHEST * size
    return isBehind && color && color !== '#ffffff' ? { ground: color } : undefined
  }
  if (under >= 0 && under <= LOWEST) return { under: Math.round(under * 100) / 100 }
  return -under >= STRUCK[0] && -under <= STRUCK[1] ? { isStruck: true } : undefined
}

type Standing = Pick<Glyph, 'baseline' | 'size'>

export interface LineMarks {
  marks: Box[] // that leave the page with the line
  links: Overlay[]
  lookOf: (letter: Cluster) => Look
}

/** What belongs to words of a line, whose letters stand from left to right. */
export function marksOf(
  line: readonly Cluster[],
  standing: Standing,
  { glyphs, pictures, marks }: Pick<PageDrawing, 'glyphs' | 'pictures' | 'marks'>,
  links: readonly Overlay[],
): LineMarks {
  const { baseline, size } = standing
  const [left, right] = [line[0]!.x, Math.max(...line.map(endOf))]
  const play = PLAY * size
  const { starts, ends } = edgesOf(line)
  const isAt = (places: readonly number[], x: number) => places.some(place => Math.abs(place - x) < play)
  const isOfWords = ({ x, w }: Box) => isAt(starts, x) && isAt(ends, x + w)
  const hides = (mark: Mark) => {
    const isIn = (x: number, y: number) => holds([mark.x, mark.y, mark.x + mark.w, mark.y + mark.h], x, y)
    return (
      glyphs.slice(0, mark.glyphs).some(glyph => isIn(glyph.x + glyph.w / 2, glyph.baseline - 1)) ||
      pictures
        .slice(0, mark.pictures)
        .some(({ x, y, w, h }) => holds([x, y, x + w, y + h], mark.x + mark.w / 2, mark.y + mark.h / 2))
    )
  }
  const found = marks.flatMap(mark => {
    if (mark.x < left - play || mark.x + mark.w > right + play) return []
    const look = kindOf(mark, standing)
    return look && isOfWords(mark) && !(look.ground && hides(mark)) ? [{ mark, look }] : []
  })
  const own = links.filter(link => {
    const { x, y, w, h } = link.words ?? link
    const isInLine = y < baseline - size / 4 && y + h > baseline - size / 4
    return isInLine && h < LINK * size && x > left - size / 2 && x + w < right + size / 2
  })
  const isOver = ({ x, w }: Box, letter: Cluster) => {
    const middle = letter.x + letter.w / 2
    return x <= middle && middle <= x + w
  }
  return {
    marks: found.map(({ mark: { x, y, w, h } }) => ({ x, y, w, h })),
    links: own,
    lookOf: letter => {
      const looks = found.filter(({ mark }) => isOver(mark, letter))
      const over = own.flatMap((link, i) => (isOver(link.words ?? link, letter) ? i : []))
      const stroke = looks.find(({ look }) => !look.ground)?.mark.color
      return {
        ...Object.assign({}, ...looks.map(({ look }) => look)),
        ...(stroke && letter.color && stroke !== letter.color && { lineColor: stroke }),
        ...(over.length > 0 && { links: over.join('-') }),
      }
    },
  }
}

/** Whether a path is a mark, each told by the box around its points. */
export function isSameMark(a: PdfRect, b: PdfRect): boolean {
  const middle = ([x0, y0, x1, y1]: PdfRect): Point => [(x0 + x1) / 2, (y0 + y1) / 2]
  const [[ax, ay], [bx, by]] = [middle(a), middle(b)]
  const isAsLarge = (side: 0 | 1) => Math.abs(a[side + 2]! - a[side]! - b[side + 2]! + b[side]!) <= THICKEST
  return Math.abs(ax - bx) < SAME_MIDDLE && Math.abs(ay - by) < SAME_MIDDLE && isAsLarge(0) && isAsLarge(1)
}
