// The lines of two texts as one text. Its lists are those of the second, with the first's deleted items among them.
import type { NodeJson } from '../../schema'
import { depthOf, type Line, nextOf, type Place, startOf } from './lines'

interface Open {
  node: NodeJson
  /** The lists of either text that it stands for. */
  first?: NodeJson
  second?: NodeJson
  /** Its last item will be deleted. */
  endsDeleted?: boolean
}

type Places = Partial<Record<'first' | 'second', Place>>

/** A line of the first text, of the second, or of both. */
export type Side = { first: Line; second?: Line } | { first?: undefined; second: Line }

export class MergedText {
  readonly blocks: NodeJson[] = []
  private open: Open[] = []
  private readonly known = new Set<NodeJson>()
  /** By the second text's lists, the last part of each. */
  private readonly lists = new Map<NodeJson, NodeJson>()

  /** `blocks` is what became of the line. */
  add({ first, second }: Side, blocks: readonly NodeJson[]): void {
    if (!blocks.length) return
    const line = (second ?? first)!
    const depth = depthOf(line)
    this.open.length = Math.min(this.open.length, line.places.length)
    line.places.forEach((place, level) => {
      const isItsOwn = level >= depth
      const places = { first: first?.places[level], second: second?.places[level] }
      const list = this.open[level]
      if (!list || (isItsOwn && !this.isIn(list, places))) this.openList(level, places, place)
      const own = this.open[level]
      if (!isItsOwn && own.node.content!.length) return
      own.node.content!.push({ ...place.item.node, content: [] })
      own.endsDeleted = !second
    })
    this.inside(line.places.length).push(...blocks)
  }

  /** A list that goes on after other text counts the deleted items before it too, as long as they stand. */
  numberOn(second: readonly NodeJson[]): void {
    const numbered = second.filter(({ type }) => type === 'orderedList')
    numbered.forEach((list, i) => {
      const before = numbered[i - 1]
      const [merged, last] = [list, before].map(one => this.lists.get(one))
      if (!merged || !last || startOf(list) !== nextOf(before)) return
      merged.attrs = { ...merged.attrs, start: nextOf(last) }
    })
  }

  /** What the innermost of so many lists has in its last item. */
  private inside(depth: number): NodeJson[] {
    return depth ? this.open[depth - 1].node.content!.at(-1)!.content! : this.blocks
  }

  private isIn(list: Open, { first, second }: Places): boolean {
    if (second && list.second) return list.second === second.list
    if (first && list.first && first.list !== list.first) return false
    const { type } = (second ?? first)!.list
    if (type !== list.node.type || (second && this.known.has(second.list))) return false
    if (second) this.settle(list, second.list)
    list.first ??= first?.list
    return true
  }

  /** Until then it held deleted items alone. */
  private settle(list: Open, second: NodeJson): void {
    this.known.add(second)
    this.lists.set(second, list.node)
    list.second = second
    list.node.attrs = second.attrs
  }

  private openList(level: number, { first, second }: Places, { list }: Place): void {
    const isNew = second && !this.known.has(second.list)
    if (second) this.known.add(second.list)
    // Below an item that will be deleted, its numbers are seen only as long as that stands.
    const counted = isNew || !this.open[level - 1]?.endsDeleted ? (second ?? first)! : (first ?? second)!
    const start = startOf(counted.list) + counted.item.index
    const attrs = list.type === 'orderedList' && counted.item.index ? { ...list.attrs, start } : list.attrs
    const node = { ...list, attrs, content: [] }
    this.inside(level).push(node)
    if (second) this.lists.set(second.list, node)
    this.open.length = level
    this.open.push({ node, first: first?.list, second: second?.list })
  }
}
