// Gives lines other lists around them. They stay the same ones, in the same order, so all that is known by its place in them stays there.
import { type Fragment, type Node as PmNode, Slice } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { ReplaceAroundStep, ReplaceStep, type Step } from '@tiptap/pm/transform'
import { isItem, isList } from '../../lib/listItems'

const isOfList = (node: PmNode) => isList(node) || isItem(node)

/** Makes the node that begins at `start` what `after` is. */
export function restructure(tr: Transaction, start: number, after: PmNode): void {
  const dressed = new Set<PmNode>()
  for (;;) {
    const before = tr.doc.resolve(start).parent
    const from = before.content.findDiffStart(after.content)
    if (from === null) return
    const ends = before.content.findDiffEnd(after.content)!
    const last = before.resolve(ends.a).nodeBefore
    const edges: [number, PmNode | null, PmNode | null][] = [
      [from, before.nodeAt(from), after.nodeAt(from)],
      [ends.a - (last?.nodeSize ?? 0), last, after.resolve(ends.b).nodeBefore],
    ]
    // Lists that look otherwise would seem to be others, with all that is in them.
    const other = edges.find(
      ([, old, now]) =>
        old && now && isList(old) && old.type === now.type && !old.sameMarkup(now) && !dressed.has(old),
    )
    if (other) {
      tr.setNodeMarkup(start + other[0], null, other[2]!.attrs)
      dressed.add(tr.doc.nodeAt(start + other[0])!)
    } else tr.step(stepAround(start, from, before, after))
  }
}

interface Span {
  from: number
  to: number
}

/** What stands in lists between two places, with what is around all of that. */
function kept(node: PmNode, from: number, to: number): Span | null {
  let [first, last] = [-1, -1]
  node.nodesBetween(from, to, (block, pos) => {
    if (!isOfList(block) && pos >= from && pos < to) {
      if (first < 0) first = pos
      last = pos + block.nodeSize
    }
    return isOfList(block)
  })
  if (first < 0) return null
  const { start, end } = node.resolve(first).blockRange(node.resolve(last))!
  return { from: start, to: end }
}

/** Whether they hold the same lines in the same lists, whatever these look like. */
const isSame = (nodes: readonly PmNode[], others: readonly PmNode[]): boolean =>
  nodes.length === others.length &&
  nodes.every((node, i) =>
    isOfList(node)
      ? node.type === others[i].type && isSame(node.children, others[i].children)
      : node.eq(others[i]),
  )

/** The same without some neighbours in it. */
function without(content: Fragment, from: number, to: number): Fragment {
  let end = 0
  const index = content.content.findIndex(({ nodeSize }) => {
    end += nodeSize
    return end > from
  })
  const node = content.child(index)
  const start = end - node.nodeSize
  if (start === from) return content.cut(0, from).append(content.cut(to))
  return content.replaceChild(index, node.copy(without(node.content, from - start - 1, to - start - 1)))
}

function stepAround(start: number, first: number, before: PmNode, after: PmNode): Step {
  const ends = before.content.findDiffEnd(after.content)!
  const overlap = Math.max(0, first - Math.min(ends.a, ends.b))
  const [last, end] = [ends.a + overlap, ends.b + overlap]
  const old = kept(before, first, last) ?? { from: last, to: last }
  const now = kept(after, first, end) ?? { from: end, to: end }
  // What is around the lines on both sides may lie outside of what differs.
  const from = Math.min(first, old.from, now.from)
  const more = Math.max(0, old.to - last, now.to - end)
  const slice = after.slice(from, end + more)
  const same = [before.slice(old.from, old.to), after.slice(now.from, now.to)]
  if (!isSame(same[0].content.content, same[1].content.content))
    return new ReplaceStep(start + from, start + last + more, slice)
  const [insert, rest] = [now.from - from, now.to - from].map(at => at + slice.openStart)
  const around = insert < rest ? without(slice.content, insert, rest) : slice.content
  const shell = new Slice(around, slice.openStart, slice.openEnd)
  const [a, b, c, d] = [from, last + more, old.from, old.to].map(place => start + place)
  return new ReplaceAroundStep(a, b, c, d, shell, now.from - from, true)
}
