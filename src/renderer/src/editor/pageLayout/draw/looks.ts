// Looks of blocks and text that stand elsewhere than the browser puts them: in a column, or in the margins of their page.
import type { Node as PmNode } from '@tiptap/pm/model'
import { Decoration } from '@tiptap/pm/view'
import { isPlaced } from '../../schema/spots'
import type { Pass } from '../contributor'
import type { SplitInfo } from '../model/cut'
import { fitLook } from '../model/fitted'
import { type Lean, ofKind } from '../model/pageFlow'

const BOX_GAP = 16 // px between text boxes that stand beside each other

/** Blocks that stand in a column, or on a page with other margins. */
export function placedLooks(pass: Pass): Decoration[] {
  const { flow, box } = pass
  const decorations: Decoration[] = []
  let boxBefore = { float: '', end: -1, reach: 0 }
  for (const { pos, size, left, lean, maxWidth, height, isUnder, isApart, fit } of ofKind(flow, 'place')) {
    const { node } = pass.blockAt(pos)
    const { type, attrs } = node
    const moved = lean ? `; position: relative; left: ${lean}px` : ''
    if (type.name === 'textBox' && maxWidth === null) {
      const { float } = attrs
      const width = Number(attrs.width)
      const reach = boxBefore.reach + width + BOX_GAP
      // Two boxes of one side stand beside each other where they find room, and the first has moved both.
      const isBeside = boxBefore.end === pos && boxBefore.float === float && reach <= box.textW
      boxBefore = { float, end: pos + size, reach: isBeside ? reach : width + BOX_GAP }
      const style = besideMargin(float, isBeside ? 0 : left) + moved
      decorations.push(nodeLook(pos, pos + size, { style, 'data-placed': 'page' }))
      continue
    }
    const width = maxWidth === null ? box.textW - ownIndents(node) : maxWidth
    // On paper only a box whose size does not count its text stays whole, as that is moved up into the columns.
    const fixed = height === undefined ? '' : `; height: ${height}px; contain: size layout`
    const clear = isUnder ? '; clear: both' : ''
    const apart = isApart ? '; display: flow-root' : ''
    // Both sides are said: which of them gives way depends on the direction of the text around. A block that stands
    // clear of floats would else move out of its column to find room.
    const right = box.textW - left - width
    const style = `margin-left: ${left}px; margin-right: ${right}px; width: ${width}px; max-width: none${fixed}${clear}${apart}${moved}`
    const look = fit && fitLook(fit)
    decorations.push(
      nodeLook(pos, pos + size, {
        ...look,
        style: look?.style ? `${style}; ${look.style}` : style,
        'data-placed': maxWidth === null ? 'page' : 'column',
      }),
    )
  }
  return decorations
}

export interface Leaning {
  /** What begins on such a page or in such a column stands there as a whole: an item with its number. */
  nodes: { pos: number; end: number; left: number; wider: number; isAround?: boolean }[]
  /** What is left of a text that began elsewhere, from where that stands. */
  texts: Lean[]
}

export function leaningParts(doc: PmNode, leans: readonly Lean[]): Leaning {
  const nodes: Leaning['nodes'] = []
  const texts: Lean[] = []
  const add = (node: PmNode, pos: number, own: readonly Lean[], held?: Lean) => {
    if (node.inlineContent) {
      const end = pos + node.nodeSize
      for (const lean of own) {
        const left = lean.left - (held?.left ?? 0)
        if (lean.from <= pos || lean.from >= end || !(left || lean.top)) continue
        texts.push({ ...lean, to: Math.min(lean.to, end), left })
      }
      return
    }
    node.forEach((child, offset) => {
      const start = pos + 1 + offset
      const end = start + child.nodeSize
      const lean = own.find(({ from, to }) => from <= start && start < to)
      const left = (lean?.left ?? 0) - (held?.left ?? 0)
      const wider = (lean?.wider ?? 0) - (held?.wider ?? 0)
      if (left || wider) nodes.push({ pos: start, end, left, wider, isAround: lean?.isAround })
      if (own.some(({ from }) => from > start && from < end)) add(child, start, own, lean)
    })
  }
  const blocks = new Set(leans.map(({ from }) => doc.resolve(from).before(1)))
  for (const pos of blocks) {
    const node = doc.nodeAt(pos)!
    const own = leans.filter(({ from }) => from >= pos && from < pos + node.nodeSize)
    add(node, pos, own)
  }
  return { nodes, texts }
}

/** A page's end inside them is drawn from where they stand. */
export function standingIn({ nodes }: Leaning, split: SplitInfo, at: number): SplitInfo {
  const moved = nodes.reduce((sum, { pos, end, left }) => (pos < at && at < end ? sum + left : sum), 0)
  return moved ? { ...split, offset: split.offset + moved } : split
}

/** Text from one place to another. The placed pictures between have spots of their own. */
export function withoutPlaced(doc: PmNode, from: number, to: number): [number, number][] {
  const ranges: [number, number][] = []
  let start = from
  doc.nodesBetween(from, to, (node, pos) => {
    if (!isPlaced(node)) return
    ranges.push([start, pos])
    start = pos + node.nodeSize
  })
  return [...ranges, [start, to] as [number, number]].filter(([start, end]) => start < end)
}

export function nodeLook(from: number, to: number, attributes: Record<string, string>): Decoration {
  return Decoration.node(from, to, attributes, { key: JSON.stringify(attributes) })
}

/** A text box keeps its width where margins face each other, and the text beside it its room. */
function besideMargin(float: string, left: number): string {
  if (float === 'right') return `margin-right: ${-left}px`
  return float === 'left' ? `margin-left: ${left}px` : `position: relative; left: ${left}px`
}

function ownIndents({ attrs: { indent, indentRight } }: PmNode): number {
  return (Number(indent) || 0) + (Number(indentRight) || 0)
}
