// Pages of a few blocks whose heights a test names, without a browser.
import type { Node as PmNode } from '@tiptap/pm/model'
import { ONE_COLUMN } from '../model/columns'
import type { CutInfo } from '../model/cut'
import type { FlowItem, FlowOptions } from '../model/flow'
import { ofKind } from '../model/pageFlow'
import { layOutPages } from '../pages'

export const PAGE = 1000

export interface Block {
  type?: string
  h?: number
  hang?: number
  pictures?: FlowItem['pictures']
  attrs?: Record<string, unknown>
  mt?: number
  mb?: number
  floating?: boolean
  vote?: number
  notes?: number[]
  lines?: number
  /** Only cut where no page holds it. */
  isWhole?: boolean
  /** No other column takes what is left of it. */
  isAlone?: boolean
  isEmpty?: boolean
  /** Where a test asks for places inside. */
  node?: PmNode
  cuts?: CutInfo
}

export function linesOf(count: number, height: number, least = 2): CutInfo {
  const line = height / count
  return {
    height,
    cuts: Array.from({ length: count - 1 }, (_, i) => {
      const at = (i + 1) * line
      return { index: i + 1, before: at, after: at, repeat: 0, pos: () => i + 1 }
    }),
    pieces: count,
    minFirst: least,
    minNext: least,
    minLast: least,
    split: { kind: 'text', offset: 0 },
  }
}

/** Blocks of 100 positions each. */
export function flow(blocks: Block[], options: Partial<FlowOptions> = {}) {
  const items = blocks.map(
    (
      {
        type = 'paragraph',
        h = 0,
        hang = 0,
        pictures,
        attrs = {},
        mt = 0,
        mb = 0,
        floating = false,
        vote = 0,
        notes = [],
        lines,
        isWhole,
        isAlone,
        isEmpty,
        node,
        cuts: given = null,
      },
      i,
    ): FlowItem => {
      const ids = notes.map((height, n) => ({ id: `${i}.${n}`, height }))
      const places = ids.map((note, n) => ({ ...note, at: ((n + 0.5) * h) / ids.length }))
      /** A line has one letter. */
      const descendants = (visit: (node: unknown, offset: number) => void) => {
        for (const { id, at } of places)
          visit({ type: { name: 'noteRef' }, attrs: { id } }, Math.floor((at * (lines ?? 1)) / h))
      }
      const cuts = () => (lines ? { ...linesOf(lines, h), notes: places } : given)
      return {
        pos: i * 100,
        node:
          node ??
          ({
            type: { name: type },
            attrs,
            nodeSize: 100,
            content: { size: isEmpty ? 0 : 98 },
            descendants,
          } as unknown as PmNode),
        height: h,
        hang,
        pictures,
        mt,
        mb,
        floating,
        vote,
        baseLeft: 0,
        baseRight: 0,
        notes: ids,
        cuts: isWhole ? () => null : cuts,
        columnCuts: isAlone ? () => null : cuts,
        cutsOfTall: cuts,
      }
    },
  )
  const result = layOutPages(items, {
    contentH: PAGE,
    textW: 600,
    rtl: false,
    lastColumns: ONE_COLUMN,
    marginTop: 96,
    marginLeft: 0,
    marginRight: 0,
    shift: () => 0,
    endnotes: [],
    ...options,
  })
  return {
    ...result,
    breaks: ofKind(result, 'page'),
    jumps: ofKind(result, 'column').filter(({ split }) => !split),
    turns: ofKind(result, 'column').filter(({ split }) => split),
    gaps: ofKind(result, 'gap'),
    placed: ofKind(result, 'place'),
    leans: ofKind(result, 'lean'),
  }
}

export const pagesOf = (result: ReturnType<typeof flow>) =>
  [...result.pageByPos].filter(([pos]) => pos % 100 === 0).map(([, page]) => page)
