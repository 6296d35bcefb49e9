// A text as its reader sees it: one block after the other, each on its level of the lists.
import type { NodeJson } from '../../schema'

export interface Line {
  /** Never a list. */
  block: NodeJson
  /** From the outermost list to the one that it stands in. */
  places: readonly Place[]
  /** It has the mark of its item. */
  isMarked: boolean
}

export interface Place {
  /** Lists that go on with the numbers of the one before them count as one. */
  list: NodeJson
  item: Item
}

interface Item {
  node: NodeJson
  /** Among those of its list. */
  index: number
  /** The item before it in its list. */
  before?: Item
  first?: Line
}

export const isList = ({ type }: NodeJson): boolean => /^(bullet|ordered|task)List$/.test(type)

export function linesOf(blocks: readonly NodeJson[], around: readonly Place[] = []): Line[] {
  const lines: Line[] = []
  let open: { list: NodeJson; last?: Item } | null = null
  for (const block of blocks) {
    if (!isList(block)) {
      open = null
      lines.push({ block, places: around, isMarked: false })
      continue
    }
    if (!open || !goesOn(open, block)) open = { list: block }
    for (const node of block.content ?? []) {
      const item: Item = { node, index: open.last ? open.last.index + 1 : 0, before: open.last }
      const [first, ...others] = linesOf(node.content ?? [], [...around, { list: open.list, item }])
      open.last = item
      if (!first) continue
      item.first = { ...first, isMarked: true }
      lines.push(item.first, ...others)
    }
  }
  return lines
}

/** Other programs write a list of many levels in pieces. */
function goesOn({ list, last }: { list: NodeJson; last?: Item }, next: NodeJson): boolean {
  const numbers = (attrs: NodeJson['attrs'] = {}) => [attrs.listStyle, attrs.bareFrom, attrs.indent].join()
  return (
    list.type === 'orderedList' &&
    next.type === list.type &&
    startOf(next) === startOf(list) + (last?.index ?? -1) + 1 &&
    numbers(next.attrs) === numbers(list.attrs)
  )
}

export const startOf = ({ attrs }: NodeJson): number => Number(attrs?.start) || 1

/** The number after its last. */
export const nextOf = (list: NodeJson): number => startOf(list) + (list.content?.length ?? 0)

/** How much of the lists around must still be open for it to stand where it belongs. */
export const depthOf = ({ places, isMarked }: Line): number => places.length - (isMarked ? 1 : 0)
