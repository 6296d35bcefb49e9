// A list as a row of blocks, each on a level, and back.
import { Fragment, type Node as PmNode } from '@tiptap/pm/model'
import { isList } from '../../../lib/listItems'

export interface Row {
  block: PmNode
  /** Where it stands; of a block outside of lists, the level is 0. */
  pos: number
  level: number
  /** Whether it begins a point. */
  isPoint: boolean
  /** What is around it, if it stands in a list. */
  item?: PmNode
  list?: PmNode
}

/** `blocks` are some that follow each other, of which the first one stands at `pos`. */
export function rowsOf(blocks: readonly PmNode[], pos: number): Row[] {
  const rows: Row[] = []
  const read = (list: PmNode, start: number, level: number) =>
    list.forEach((item, offset) => {
      item.forEach((block, inner, index) => {
        const at = start + 1 + offset + 1 + inner
        if (isList(block) && index) read(block, at, level + 1)
        else rows.push({ block, pos: at, level, isPoint: !index, item, list })
      })
    })
  for (const block of blocks) {
    if (isList(block)) read(block, pos, 1)
    else rows.push({ block, pos, level: 0, isPoint: false })
    pos += block.nodeSize
  }
  return rows
}

/** What has not changed is the same node still. */
function withChildren(node: PmNode, children: readonly PmNode[]): PmNode {
  const isSame = children.length === node.childCount && children.every((child, i) => child === node.child(i))
  return isSame ? node : node.copy(Fragment.from(children))
}

interface OpenList {
  list: PmNode
  items: { item: PmNode; blocks: PmNode[] }[]
  /** The level that its points were to have: they stand no more than one below those above them. */
  level: number
  /** Some of it stood in that list before. */
  isKnown: boolean
  isApart: boolean
}

/** Whether lists look the same, wherever their numbers begin. */
export const looksLike = (list: PmNode, other: PmNode): boolean =>
  list.sameMarkup(other) ||
  (list.type === other.type &&
    list.type.create({ ...list.attrs, start: other.attrs.start }).sameMarkup(other))

/** The blocks that such rows are. A row that is to be `isApart` goes into no list that looks otherwise than its own. */
export function blocksOf(rows: readonly (Row & { isMoved?: boolean; isApart?: boolean })[]): PmNode[] {
  const blocks: PmNode[] = []
  const open: OpenList[] = []
  const close = () => {
    const { list, items } = open.pop()!
    const closed = withChildren(
      list,
      items.map(({ item, blocks }) => withChildren(item, blocks)),
    )
    ;(open.at(-1)?.items.at(-1)?.blocks ?? blocks).push(closed)
  }
  for (const { block, level, isPoint, item, list, isMoved = false, isApart = false } of rows) {
    while (open.length && (open.at(-1)!.level > level || !level)) {
      if (level && (open.at(-2)?.level ?? 0) < level) open.at(-1)!.level = level
      else close()
    }
    if (!item || !list || !level) {
      blocks.push(block)
      continue
    }
    let there = open.at(-1)?.level === level ? open.at(-1) : undefined
    if (there && !isPoint) {
      there.items.at(-1)!.blocks.push(block)
      continue
    }
    const isOther = (there: OpenList) =>
      there.list.type !== list.type ||
      (!isMoved && there.isKnown && there.list !== list) ||
      ((isApart || there.isApart) && !looksLike(there.list, list))
    if (there && isOther(there)) {
      close()
      there = undefined
    }
    if (!there) open.push({ list, items: [], level, isKnown: !isMoved, isApart })
    else if (!isMoved && !there.isKnown) Object.assign(there, { list, isKnown: true })
    open.at(-1)!.items.push({ item, blocks: [block] })
  }
  while (open.length) close()
  return blocks
}
