// Points of a list that somebody else has deleted or moved: where they are put, they are points again, each on its level.
import type { Node as PmNode, ResolvedPos } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { canJoin, findWrapping, liftTarget } from '@tiptap/pm/transform'

/** What was around the first line of a point. */
export interface Point {
  item: PmNode
  list: PmNode
  index: number // in it
  level: number
}

const isItem = ({ type }: PmNode) => ['listItem', 'taskItem'].includes(type.name)

/** How deep the items are in which a line stands, the outermost first. What is around their list does not count. */
function itemsAround($line: ResolvedPos, deepest: number): number[] {
  const depths: number[] = []
  for (let depth = deepest; depth > 1 && isItem($line.node(depth)); depth -= 2) depths.unshift(depth)
  return depths
}

/** On which level of its list a place stands; 0 outside of lists. */
export const levelOf = ($in: ResolvedPos): number => itemsAround($in, $in.depth - 1).length

/** Whether a place is in a line that stands in a point. */
export const isPoint = ($in: ResolvedPos): boolean => $in.depth > 1 && isItem($in.node(-1))

/** By how many levels a point goes up beside a line that stands higher, and with it those behind it. */
export const riseBeside = ({ level }: Point, $beside: ResolvedPos, isBehind: boolean): number =>
  Math.max(0, level - itemsAround($beside, $beside.depth - 1).length - Number(isBehind))

/** Where the list begins and ends that a line stands in, with all that is around its points. */
export function outermostList($line: ResolvedPos): readonly [start: number, end: number] | null {
  const [depth] = itemsAround($line, $line.depth)
  return depth ? [$line.start(depth - 1), $line.end(depth - 1)] : null
}

export const isWithin = (pos: number, [start, end]: readonly [number, number]): boolean =>
  pos >= start && pos < end

/** The last line of what a point has to stand behind, to follow the one at a place on its own level. */
export function endOfPoint($in: ResolvedPos, { level }: Point): number {
  const depth = itemsAround($in, $in.depth - 1)[level - 1]
  let last = $in.before()
  if (depth)
    $in.node(depth).descendants((node, pos) => {
      if (node.isTextblock) last = $in.start(depth) + pos
      return !node.isTextblock
    })
  return last
}

/** The first line of a list of the same kind right below the line at a place. */
export function firstPointBelow($in: ResolvedPos, { list: { type } }: Point): number | null {
  const end = $in.after()
  const below = $in.doc.resolve(end).nodeAfter
  return below?.type === type ? end + 2 : null
}

export function pointAt($from: ResolvedPos): Point | null {
  const depth = $from.depth - 1
  const level = itemsAround($from, depth).length
  if (!level || $from.index(depth)) return null
  return { item: $from.node(depth), list: $from.node(depth - 1), index: $from.index(depth - 1), level }
}

/** Of a list for a point alone: among lines that are none any more it keeps its number. */
const attrsAmongLines = ({ list: { type, attrs }, index }: Point) =>
  type.name === 'orderedList' ? { ...attrs, start: (Number(attrs.start) || 1) + index } : attrs

/** Puts lines beside another one, each as a point. Answers where the first and the last of them stand. */
export function insertPoints(
  tr: Transaction,
  beside: number,
  isBehind: boolean,
  lines: readonly PmNode[],
  point: Point,
): [first: number, last: number] {
  const { item, list, level } = point
  const $line = tr.doc.resolve(beside)
  const line = $line.nodeAfter!
  const around = itemsAround($line, $line.depth)
  const depth = around[Math.min(level, around.length) - 1]
  const there = depth ? $line.node(depth) : item
  const look = there.type === item.type ? item.attrs : null
  const insert = (at: number, type = there.type, isInList = true): [number, number] => {
    const points = lines.map(each => type.create(type === item.type ? look : null, each))
    tr.insert(at, isInList ? points : list.type.create(depth ? list.attrs : attrsAmongLines(point), points))
    const first = at + (isInList ? 1 : 2)
    const size = points.slice(0, -1).reduce((sum, { nodeSize }) => sum + nodeSize, 0)
    return [first, first + size]
  }
  const end = beside + line.nodeSize
  if (!depth) return insert(isBehind ? end : beside, item.type, false)
  if (!isBehind) return insert($line.before(depth))
  if (level < around.length) return insert($line.after(depth))
  const below = tr.doc.resolve(end).nodeAfter
  if (level > around.length) {
    const first = below?.firstChild
    return first && isItem(first) ? insert(end + 1, first.type) : insert(end, item.type, false)
  }
  if (!below) return insert($line.after(depth))
  // What stands under the other line stood under the last of these.
  const last = lines.at(-1)!
  tr.insert(end, last).split(end, 1)
  const others = lines.slice(0, -1).map(each => there.type.create(look, each))
  tr.insert(end + 1, others)
  return [end + 2, end + 2 + others.reduce((sum, { nodeSize }) => sum + nodeSize, 0)]
}

/** Gives the line at a place the kind that one had, and the lists and quotes around it. Nothing stands under a point that is not there. */
export function standAs(tr: Transaction, pos: number, $old: ResolvedPos): void {
  const { parent: old } = $old
  tr.setNodeMarkup(tr.doc.resolve(pos).before(), old.type, old.attrs)
  const isSame = (depth: number) => {
    const $now = tr.doc.resolve(pos)
    return depth < $now.depth && depth < $old.depth && $now.node(depth).type === $old.node(depth).type
  }
  let shared = 0
  while (isSame(shared + 1)) shared++
  for (let $now = tr.doc.resolve(pos); $now.depth - 1 > shared; $now = tr.doc.resolve(pos)) {
    const range = $now.blockRange()
    const target = range && liftTarget(range)
    if (typeof target !== 'number') return
    tr.lift(range!, target)
    pos = tr.mapping.maps.at(-1)!.map(pos)
  }
  for (let depth = shared + 1; depth < $old.depth; depth++) {
    const node = $old.node(depth)
    // Its table or box was not made again.
    if (node.type.spec.isolating || node.type.spec.tableRole) return
    const range = tr.doc.resolve(pos).blockRange()
    const around = range && !isItem(node) && findWrapping(range, node.type, node.attrs)
    if (!around) continue
    tr.wrap(range, around)
    pos = tr.mapping.maps.at(-1)!.map(pos)
  }
  const begins = ($in: ResolvedPos) => isPoint($in) && !$in.index(-1)
  const $line = tr.doc.resolve(pos)
  if (begins($old) && isPoint($line) && !begins($line)) {
    tr.split($line.before())
    pos = tr.mapping.maps.at(-1)!.map(pos)
  }
  // The rest of its list or quote may stand right below.
  if ($old.depth - 1 <= shared || $old.indexAfter(shared + 1) === $old.node(shared + 1).childCount) return
  const end = tr.doc.resolve(pos).after(shared + 1)
  if (tr.doc.resolve(end).nodeAfter?.type === $old.node(shared + 1).type && canJoin(tr.doc, end)) tr.join(end)
}
