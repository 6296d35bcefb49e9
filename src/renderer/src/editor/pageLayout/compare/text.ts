// Random text without a browser: so many letters in a line as it is wide, around what placed pictures take. The same seed
// gives the same text.
import type { Node as PmNode } from '@tiptap/pm/model'
import { ONE_COLUMN } from '../model/columns'
import type { Cut, CutInfo } from '../model/cut'
import type { FlowItem, FlowOptions, TextStart } from '../model/flow'
import { type Box, LEAST_LINE, type Stretch } from '../model/rooms'

const LINE = 20
const LETTER = 7
const BLOCKS = 60
const BLOCK_SIZE = 10_000 // positions of each
const PAGE = 900
const WIDTH = 600
const SPACING = 24

export interface Kind {
  notes: number // the share of paragraphs that have one
  pictures: number // at most
  columns: number
  documents?: number // the share of blocks that are the break before another one
}

export interface Text {
  items: readonly FlowItem[]
  options: FlowOptions
  /** The same text with another length of one paragraph. */
  edited: (at: number, letters: number) => Text
  /** With its placed pictures so much further to the right. */
  shifted: (by: number) => Text
}

interface Line {
  top: number
  from: number // its first letter
}

interface Words {
  letters: number
  isWhole: boolean
  isHeading: boolean
  isBreak?: boolean
  notes: readonly { id: string; height: number; at: number }[]
}

/** A number from 0 to 1 at each call. */
function numbers(seed: number): () => number {
  let state = seed * 2654435761
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}

export function randomText(seed: number, kind: Kind): Text {
  const random = numbers(seed)
  const below = (count: number) => Math.floor(random() * count)
  const words = Array.from({ length: BLOCKS }, (_, i): Words => {
    const isBreak = kind.documents !== undefined && random() < kind.documents
    if (isBreak) return { letters: 0, isWhole: true, isHeading: false, isBreak, notes: [] }
    const isHeading = random() < 0.1
    const letters = 10 + below(isHeading ? 80 : random() < 0.1 ? 4000 : 900)
    const hasNote = !isHeading && random() < kind.notes
    const notes = hasNote ? [{ id: `n${i}`, height: LINE * (1 + below(5)), at: below(letters) }] : []
    return { letters, isWhole: false, isHeading, notes }
  })
  const boxes = new Map<number, Box[]>()
  for (let i = below(kind.pictures + 1); i > 0; i--) {
    const at = below(BLOCKS)
    if (words[at].isHeading || words[at].isBreak || boxes.has(at * BLOCK_SIZE)) continue
    words[at].isWhole = true
    const [left, top] = [below(450), below(700)]
    boxes.set(at * BLOCK_SIZE, [{ left, top, right: left + 60 + below(340), bottom: top + 50 + below(280) }])
  }
  return textOf(words, boxes, kind.columns)
}

function textOf(words: readonly Words[], boxes: ReadonlyMap<number, Box[]>, columns: number): Text {
  const width = (WIDTH - SPACING * (columns - 1)) / columns
  const items = words.map((own, i) => blockOf(own, i, width))
  const lay = (start: TextStart) => layAround(items, words, width, start)
  const options: FlowOptions = {
    contentH: PAGE,
    textW: WIDTH,
    rtl: false,
    lastColumns: { ...ONE_COLUMN, count: columns, spacing: SPACING },
    marginTop: 96,
    marginLeft: 0,
    marginRight: 0,
    shift: () => 0,
    endnotes: [],
    pictures: {
      boxes,
      lay,
      rest: (item, from) => lay({ item, from, y: 0, gap: 0, room: { stretches: [] } })(item)!,
      inColumn: (item, column, from) => ({
        ...lay({ item, from, y: 0, gap: 0, column, room: { stretches: [] } })(item)!,
        gap: undefined,
      }),
    },
  }
  const edited = (at: number, letters: number) =>
    textOf(words.with(at, { ...words[at], letters }), boxes, columns)
  const shifted = (by: number) => {
    const move = (box: Box): Box => ({ ...box, left: box.left + by, right: box.right + by })
    return textOf(words, new Map([...boxes].map(([at, own]) => [at, own.map(move)])), columns)
  }
  return { items, options, edited, shifted }
}

function blockOf(words: Words, i: number, width: number): FlowItem {
  const { isHeading, isBreak = false, notes } = words
  const node = {
    type: { name: isBreak ? 'pageBreak' : isHeading ? 'heading' : 'paragraph' },
    attrs: { numbersAnew: isBreak },
    nodeSize: BLOCK_SIZE,
    content: { size: BLOCK_SIZE - 2 },
    isTextblock: true,
    children: [],
    descendants: (each: (node: object, offset: number) => void) => {
      for (const { id, at } of notes) each({ type: { name: 'noteRef' }, attrs: { id } }, at)
    },
  } as unknown as PmNode
  const item: Omit<FlowItem, 'height' | 'cuts' | 'columnCuts' | 'cutsOfTall'> = {
    pos: i * BLOCK_SIZE,
    node,
    measured: words,
    hang: 0,
    mt: isHeading ? 12 : 0,
    mb: 8,
    baseLeft: 0,
    baseRight: 0,
    vote: -1,
    floating: false,
    notes: notes.map(({ id, height }) => ({ id, height })),
  }
  return standing(item, words, linesOf(words.letters, 0, 0, { x: 0, w: width }, []))
}

function linesOf(
  letters: number,
  from: number,
  top: number,
  { x, w }: { x: number; w: number },
  taken: readonly Stretch[],
): Line[] {
  const lines: Line[] = []
  let y = top
  for (let at = from; at < letters; ) {
    const beside = taken.filter(stretch => stretch.top < y + LINE - 0.01 && stretch.bottom > y + 0.01)
    const left = Math.max(x, ...beside.map(stretch => stretch.left))
    const right = Math.min(x + w, ...beside.map(stretch => WIDTH - stretch.right))
    if (beside.length && right - left < Math.min(LEAST_LINE, w)) {
      y = Math.min(...beside.map(({ bottom }) => bottom))
      continue
    }
    lines.push({ top: y - top, from: at })
    at += Math.floor((right - left) / LETTER)
    y += LINE
  }
  return lines
}

function cutsOf(lines: readonly Line[], { notes, isHeading }: Words, isTall = false): CutInfo | null {
  if (lines.length < 2 || (isHeading && !isTall)) return null
  return {
    height: lines.at(-1)!.top + LINE,
    cuts: lines.slice(1).map(({ top, from }, i): Cut => {
      return { index: i + 1, before: lines[i].top + LINE, after: top, repeat: 0, pos: () => 1 + from }
    }),
    pieces: lines.length,
    minFirst: 2,
    minNext: 2,
    minLast: 2,
    split: { kind: 'text', offset: 0 },
    always: isTall,
    notes: notes.flatMap(({ id, height, at }) => {
      const line = at >= lines[0].from && lines.findLast(({ from }) => from <= at)
      return line ? { id, height, at: line.top + LINE / 2 } : []
    }),
  }
}

/** Cuts are read once, as in the browser. */
function once<Found>(read: () => Found): () => Found {
  let found: { value: Found } | undefined
  return () => {
    found ??= { value: read() }
    return found.value
  }
}

function standing(
  item: Omit<FlowItem, 'height' | 'cuts' | 'columnCuts' | 'cutsOfTall'>,
  words: Words,
  lines: readonly Line[],
): FlowItem {
  const ordinary = once(() => cutsOf(lines, words))
  return {
    ...item,
    height: (lines.at(-1)?.top ?? -LINE) + LINE,
    cuts: () => (words.notes.length || words.isWhole ? null : ordinary()),
    columnCuts: ordinary,
    cutsOfTall: once(() => cutsOf(lines, words, true)),
  }
}

/** How the blocks of a page stand around its pictures. */
function layAround(
  items: readonly FlowItem[],
  words: readonly Words[],
  width: number,
  { item, from, y, gap, column = { x: 0, w: width }, room }: TextStart,
): (item: FlowItem) => FlowItem | undefined {
  const first = item.pos / BLOCK_SIZE
  const found: FlowItem[] = []
  let bottom = y
  let margin = 0
  return ({ pos }) => {
    const at = pos / BLOCK_SIZE - first
    while (found.length <= at && bottom < PAGE) {
      const i = first + found.length
      const own = found.length ? undefined : from
      const above = found.length ? Math.max(margin, items[i].mt) : gap
      const lines = linesOf(words[i].letters, (own ?? 1) - 1, bottom + above, column, room.stretches)
      const shown = standing({ ...items[i], gap: above, from: own, inset: [0, 0] }, words[i], lines)
      found.push(shown)
      bottom += above + shown.height
      margin = shown.mb
    }
    return found[at]
  }
}
