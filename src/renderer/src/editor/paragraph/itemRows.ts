// Lines that get numbers or bullets. A list is a row of lines, each on a level: a line that becomes an item is on the one where it
// had its number before, and all others stay on theirs.
import { Fragment, type NodeType, type Node as PmNode, type ResolvedPos } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { isItem, isList } from '../../lib/listItems'
import { restructure } from '../input/restructure'
import { type FormerNumber, formerNumberText, readFormerNumber } from '../schema/formerNumber'
import { LIST_STEP, levelApart, shownStyle } from '../schema/numberForm'

type Attrs = FormerNumber['list']

/** A block in a list. */
interface Row {
  block: PmNode
  /** From 1: in how many lists it stands, those above a list that stands by itself on its level counted too. */
  level: number
  /** Whether it begins an item. */
  isFirst: boolean
  item: PmNode
  list: PmNode
  /** Of a line that is to begin one. */
  former?: undefined
}

interface NewRow {
  block: PmNode
  former: FormerNumber
}

interface OpenItem {
  item: PmNode
  blocks: PmNode[]
  /** Of a new one. */
  former?: FormerNumber
}

interface OpenList {
  list: PmNode
  level: number
  /** The items before the last one. */
  done: PmNode[]
  item?: OpenItem
  /** The list in which its last old item was; none where all are new. */
  last?: PmNode
  /** Whether new items have come behind that one, here or below. */
  isLonger: boolean
}

const firstOf = ({ attrs }: PmNode) => Number(attrs.start) || 1

/** Of what is around the outermost list that a line stands in, or else around the line. */
function depthBeside($line: ResolvedPos): number {
  let { depth } = $line
  while (isItem($line.node(depth))) depth -= 2
  return depth
}

/** Of a line in an item, from 1. */
function levelAt($line: ResolvedPos): number {
  const depth = depthBeside($line)
  return ($line.depth - depth) / 2 + levelApart($line.node(depth + 1))
}

const nextOf = (list: PmNode) => firstOf(list) + list.childCount

/** The lists of the same kind above and below that of an item, beside whatever text. */
function listsBeside($item: ResolvedPos): { above?: PmNode; below?: PmNode; end: number } {
  const list = $item.parent
  const isAlike = (other: PmNode) => looksLike(list, other) && levelApart(list) === levelApart(other)
  const index = $item.index(-1)
  const { children } = $item.node(-1)
  const [above, below] = [children.slice(0, index), children.slice(index + 1)]
  const next = below.findIndex(isAlike)
  const end =
    $item.after() + below.slice(0, Math.max(0, next)).reduce((sum, { nodeSize }) => sum + nodeSize, 0)
  return { above: above.findLast(isAlike), below: below[next], end }
}

/** To be asked before an item loses its number, of each of its lines. */
export function formerNumberOf($line: ResolvedPos): string {
  const isEmpty = $line.nodeAfter!.content.size === 0
  if ($line.index()) return formerNumberText({ level: levelAt($line) - 1, isFurther: true, isEmpty })
  const list = $line.node(-1)
  const { above, below } = listsBeside($line.doc.resolve($line.before()))
  const start = $line.index(-1) ? 1 : firstOf(list)
  return formerNumberText({
    level: levelAt($line) - 1,
    kind: list.type.name,
    item: $line.parent.attrs,
    list: { ...list.attrs, start: start > 1 ? start : null },
    begins: !above || firstOf(list) !== nextOf(above),
    ends: !!below && firstOf(below) !== nextOf(list),
  })
}

/** A list of new items alone is the part between others that it was: numbers count on from above, and below from its own. */
function countOn(tr: Transaction, pos: number, { begins, ends }: FormerNumber): void {
  const $item = tr.doc.resolve(pos + 1)
  const list = $item.parent
  const { above, below, end } = listsBeside($item)
  const counted = above ? nextOf(above) : 1
  const start = begins ? firstOf(list) : counted
  if (start !== firstOf(list)) tr.setNodeAttribute(pos, 'start', start)
  if (below && !ends && firstOf(below) === start) tr.setNodeAttribute(end, 'start', start + list.childCount)
}

export const isEmptyLine = (block: PmNode) => block.isTextblock && !block.content.size

/** Numbers of a list at `pos` count on from the selected ones above it, past empty lines. */
export function countPastGap(tr: Transaction, pos: number): void {
  const $list = tr.doc.resolve(pos)
  const lines = $list.parent.children.slice(0, $list.index())
  const last = lines.findLastIndex(block => !isEmptyLine(block))
  const above = last < lines.length - 1 ? lines[last] : undefined
  const isSelected = tr.selection.from < $list.posAtIndex(last + 1)
  const list = $list.nodeAfter
  if (above && isSelected && list && isList(list) && looksLike(above, list))
    tr.setNodeAttribute(pos, 'start', nextOf(above))
}

const looksLike = (list: PmNode, other: PmNode) =>
  list.type === other.type && list.attrs.listStyle === other.attrs.listStyle

/** What has not changed is the same node still. */
function withChildren(node: PmNode, children: readonly PmNode[]): PmNode {
  const isSame = children.length === node.childCount && children.every((child, i) => child === node.child(i))
  return isSame ? node : node.copy(Fragment.from(children))
}

const closed = ({ item, blocks }: OpenItem) => withChildren(item, blocks)

/** Lists that are made of rows, from the top. */
class Lists {
  private readonly open: OpenList[] = []

  constructor(
    private readonly type: NodeType,
    private readonly itemType: NodeType,
    /** Those that are there already. */
    readonly blocks: PmNode[],
  ) {}

  private get innermost(): OpenList | undefined {
    return this.open.at(-1)
  }

  /** Goes on at the end of the last list. */
  reopen(formerOf: (line: PmNode) => FormerNumber | undefined): void {
    let list = this.blocks.at(-1)
    if (!list || !isList(list)) return
    this.blocks.pop()
    for (let level = 1 + levelApart(list); list; level++) {
      const { children }: PmNode = list
      const item: PmNode = children.at(-1)!
      const end: PmNode = item.children.at(-1)!
      const below = isList(end) ? end : undefined
      const blocks = below ? item.children.slice(0, -1) : [...item.children]
      const former = formerOf(item.firstChild!)
      this.open.push({
        list,
        level,
        done: children.slice(0, -1),
        item: { item, blocks, former },
        last: children.every(({ firstChild }) => formerOf(firstChild!)) ? undefined : list,
        isLonger: !!former,
      })
      list = below
    }
    const longer = this.open.findLastIndex(({ isLonger }) => isLonger)
    this.open.forEach((list, i) => {
      list.isLonger = i <= longer
    })
  }

  closeTo(level: number): void {
    while (this.innermost && this.innermost.level > level) this.close()
  }

  private close(): void {
    const { list, done, item } = this.open.pop()!
    const around = this.innermost?.item?.blocks ?? this.blocks
    around.push(withChildren(list, [...done, closed(item!)]))
  }

  private push(list: OpenList, item: OpenItem): void {
    if (list.item) list.done.push(closed(list.item))
    list.item = item
  }

  /** It stands no more than one level below the line above it; `below` is the next line that is in a list already. */
  addNew({ block, former }: NewRow, below?: Row): void {
    const most = this.innermost ? this.innermost.level + 1 : (below?.level ?? 1)
    const level = Math.min(former.level + 1, most)
    this.closeTo(level)
    if (former.isFurther && this.innermost?.level === level) {
      this.innermost.item!.blocks.push(block)
      return
    }
    const isOther = ({ attrs }: PmNode) => former.list && attrs.listStyle !== (former.list.listStyle ?? null)
    const isOfBelow = below?.level === level && !isOther(below.list)
    const there = this.innermost?.level === level ? this.innermost.list : null
    if (there && (there.type !== this.type || (isOther(there) && isOfBelow))) this.close()
    if (this.innermost?.level !== level) {
      const list = this.begun(level, level > former.level ? former.list : undefined, below)
      this.open.push({ list, level, done: [], isLonger: true })
    }
    this.push(this.innermost!, { item: this.itemType.create(former.item), blocks: [block], former })
    for (const list of this.open) list.isLonger = true
  }

  private begun(level: number, list?: Attrs, below?: Row): PmNode {
    if (this.open.length) return this.inPlace(this.type.create(list), level)
    // Below lists that stand by themselves on deeper levels, numbers count on from the last ones on this level.
    const isBelowDeeper = this.blocks.length && levelApart(this.blocks.at(-1)!) >= level
    const above = isBelowDeeper && this.blocks.findLast(block => levelApart(block) < level)
    if (above && above.type === this.type && levelApart(above) === level - 1)
      return this.type.create({ ...above.attrs, start: firstOf(above) + above.childCount })
    const { dir, listStyle } = below?.list.attrs ?? {}
    const asBelow = { dir, listStyle: listStyle === 'multilevel' ? listStyle : null }
    const looks = below && level > 1 ? { ...below.list.attrs, start: 1 } : (list ?? (below && asBelow))
    return this.type.create({ ...looks, indent: (level - 1) * LIST_STEP || null })
  }

  add({ block, level, isFirst, item, list }: Row): void {
    this.closeTo(level)
    if (!isFirst) {
      this.innermost!.item!.blocks.push(block)
      return
    }
    const isOuter = levelApart(list) === level - 1
    const isJump = level > (this.innermost?.level ?? 0) + 1
    if (isJump || (isOuter && this.innermost?.isLonger === false && this.innermost.last !== list))
      this.closeTo(0)
    if (this.innermost?.level === level && !this.goesOn(this.innermost, list)) this.close()
    if (this.innermost?.level !== level)
      this.open.push({ list: this.inPlace(list, level), level, done: [], isLonger: false })
    const there = this.innermost!
    if (!there.last && there.item) there.list = this.inPlace(list, level)
    there.last = list
    this.push(there, { item, blocks: [block] })
    there.isLonger = false
  }

  /** Whether items of this list go on in an open one: in their own, or in one that new items between them have joined to it. */
  private goesOn({ list, last, isLonger, item }: OpenList, own: PmNode): boolean {
    if (last === own) return true
    if (!isLonger || list.type !== own.type) return false
    if (levelApart(own)) return true
    const isAlike = list.attrs.listStyle === own.attrs.listStyle
    return (isAlike && !item?.former?.ends) || (!last && !list.attrs.listStyle)
  }

  /** A list as it is on this level, under the item that it stands in by now. */
  private inPlace(list: PmNode, level: number): PmNode {
    const around = this.open.filter(open => open.level < level)
    const above = around.at(-1)?.item
    const isApart = levelApart(list) > 0
    if (!above) {
      const indent = (level - 1) * LIST_STEP || null
      return levelApart(list) === level - 1 ? list : list.type.create({ ...list.attrs, indent }, list.content)
    }
    if (!above.former && !isApart) return list
    const lists = around.map(({ list: { type, attrs } }) => ({ type: type.name, attrs }))
    const isUsual = isApart && list.attrs.listStyle === shownStyle(list.type.name, lists)
    const attrs = {
      ...list.attrs,
      ...(isApart && { indent: null }),
      ...(isUsual && { listStyle: null }),
      ...(list.type.name === 'orderedList' && { start: 1, under: null }),
    }
    return list.type.create(attrs, list.content)
  }
}

/** Without a number before, a line is on the level of the item that it stands in, or below that where this has another mark. */
function formerOf($line: ResolvedPos, mark: NodeType): FormerNumber {
  const level = isItem($line.parent) ? levelAt($line) : 1
  const isBelow = isItem($line.parent) && $line.node(-1).type !== mark
  const former = readFormerNumber($line.nodeAfter!.attrs.formerNumber)
  if (!former) return { level: isBelow ? level : level - 1 }
  // Numbers have other looks than bullets.
  const { kind, level: own, clause, isFurther } = former
  return kind === mark.name ? former : { level: own, clause, isFurther }
}

/** Whether it was written after numbers were taken from the lines around it. */
function isWrittenSince({ attrs, content }: PmNode): boolean {
  const former = readFormerNumber(attrs.formerNumber)
  return !former || (former.isEmpty === true && content.size > 0)
}

/** Further lines of an item are such again where they stand below it as they did. */
function withItems(formers: readonly FormerNumber[], areNew: readonly boolean[]): FormerNumber[] {
  let isBelowItem = false
  return formers.map((former, i) => {
    if (areNew[i]) isBelowItem = false
    else if (!former.isFurther) isBelowItem = true
    return isBelowItem ? former : { ...former, isFurther: false }
  })
}

/**
 * Whether a line belongs to items: it was one, stands in one, or right above points that keep their level. Any other begins a list, or
 * goes on in the one above.
 */
export function belongsToItems($line: ResolvedPos): boolean {
  const next = $line.parent.maybeChild($line.index() + 1)
  const isAbovePoints = !!next && isList(next) && levelApart(next) > 0
  return isItem($line.parent) || isAbovePoints || !!readFormerNumber($line.nodeAfter!.attrs.formerNumber)
}

/**
 * Makes items of lines, which are given by their places from the top, in the lists that they stand in or beside. False where anything
 * but empty lines is between them.
 */
export function becomeItems(
  tr: Transaction,
  lines: readonly number[],
  type: NodeType,
  itemType: NodeType,
): boolean {
  const [$first, $last] = [lines[0], lines.at(-1)!].map(pos => tr.doc.resolve(pos))
  const depth = depthBeside($first)
  const start = $first.start(depth)
  if (depthBeside($last) !== depth || $last.start(depth) !== start) return false
  const all = withItems(
    lines.map(pos => formerOf(tr.doc.resolve(pos), type)),
    lines.map(pos => isWrittenSince(tr.doc.nodeAt(pos)!)),
  )
  const formers = new Map(lines.map((pos, i) => [pos, all[i]]))
  let pos = $first.posAtIndex($first.index(depth), depth)
  for (const block of $first.node(depth).children.slice($first.index(depth), $last.index(depth) + 1)) {
    if (!isList(block) && !formers.has(pos) && !isEmptyLine(block)) return false
    pos += block.nodeSize
  }
  for (const [pos, former] of formers) {
    const { attrs } = tr.doc.nodeAt(pos)!
    // A clause that has a bullet for now stays one.
    const isClause = type.name === 'bulletList' && former.clause
    if (attrs.formerNumber && !isClause) tr.setNodeAttribute(pos, 'formerNumber', null)
    if (attrs.indent) tr.setNodeAttribute(pos, 'indent', null)
  }
  const steps = tr.steps.length
  const isNew = new Map<PmNode, FormerNumber>()
  for (const [pos, former] of formers) {
    const place = tr.mapping.slice(steps).map(pos + 1) - 1
    isNew.set(tr.doc.nodeAt(place)!, former)
    addLast(tr, place, isNew, type, itemType)
  }
  const end = start + tr.doc.resolve(start).parent.content.size
  tr.doc.nodesBetween(start, end, (list, pos) => {
    const former = isNew.get(list.firstChild?.firstChild ?? list)
    const isWhole =
      list.type.name === 'orderedList' && list.children.every(item => isNew.has(item.firstChild!))
    if (former?.list && isWhole) countOn(tr, pos, former)
    else if (former && isWhole) countPastGap(tr, pos)
    return !list.isTextblock
  })
  return true
}

/** Makes an item of a line, below others that are new ones already. */
function addLast(
  tr: Transaction,
  pos: number,
  isNew: ReadonlyMap<PmNode, FormerNumber>,
  type: NodeType,
  itemType: NodeType,
): void {
  const $line = tr.doc.resolve(pos)
  const depth = depthBeside($line)
  const [start, index, around] = [$line.start(depth), $line.index(depth), $line.node(depth)]
  const rowsIn = (list: PmNode, level: number): (Row | NewRow)[] =>
    list.children.flatMap(item =>
      item.children.flatMap((block, i) => {
        if (isList(block) && i) return rowsIn(block, level + 1)
        const former = isNew.get(block)
        return former ? { block, former } : { block, level, isFirst: !i, item, list }
      }),
    )
  const rowsOf = (block: PmNode) =>
    isList(block) ? rowsIn(block, 1 + levelApart(block)) : [{ block, former: isNew.get(block)! }]
  let [from, to] = [index, index]
  while (from && isList(around.child(from - 1))) from--
  while (to + 1 < around.childCount && isList(around.child(to + 1))) to++
  const rows = around.children.slice(index, to + 1).map(rowsOf)
  const all = rows.flat()
  const next = all[all.findLastIndex(({ former }) => former) + 1]
  const below = next?.former ? undefined : next
  // The lists below join it one after the other, so that each step only changes what is around some of the lines.
  for (let last = index; last <= to; last++) {
    const lists = new Lists(type, itemType, around.children.slice(from, index))
    if (!isList(around.child(index))) lists.reopen(line => isNew.get(line))
    for (const row of rows.slice(0, last + 1 - index).flat()) {
      if (row.former) lists.addNew(row, below)
      else lists.add(row)
    }
    lists.closeTo(0)
    const [above, others] = [around.children.slice(0, from), around.children.slice(last + 1)]
    restructure(tr, start, around.copy(Fragment.from([...above, ...lists.blocks, ...others])))
  }
}
