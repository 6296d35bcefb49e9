// The text of the file with what was changed here: blocks that are as they were keep their elements.
import { attribute, elementsIn, type XmlElement } from '../../../../office'
import { ownSide } from '../../../paragraph/sides'
import type { NodeJson } from '../../../schema/json'
import { isRtl, textOf } from '../../looks'
import { allNamed, child, valueIn } from '../read/elements'
import type { Sources, Unit } from '../read/sources'
import { paragraphSettings } from '../write/blocks'
import type { Scope } from '../write/context'
import { type Comparison, type Line, Unpatchable } from './compare'
import { changedSettings, without } from './looks'
import type { OwnBlocks } from './own'
import { type Comparable, pairing } from './pairing'
import { TextPatch } from './paragraph'

/** Lines of the document that came from the same elements. */
interface Block {
  unit: Unit
  lines: Line[]
}

/** Where new lines stand. */
interface Place {
  /** The blocks of the file around it, the nearest first. */
  near: readonly Block[]
  isInner: boolean
}

type Replaced = Map<XmlElement, XmlElement[]>

const NO_UNIT: Unit = { elements: [], base: { font: '', size: 0, bold: false, italic: false, caps: false } }

export class BlockPatch {
  private readonly text: TextPatch
  /** Paragraphs of the file, for new ones to be like. */
  private readonly models: Block[] = []

  constructor(
    private readonly sources: Sources,
    private readonly comparison: Comparison,
    private readonly own: OwnBlocks,
    private readonly scope: Scope,
    private readonly hasOtherHeadings: boolean,
  ) {
    this.text = new TextPatch(sources, comparison, own, scope)
  }

  /** The body, a cell or a box with its new content. */
  holder(holder: XmlElement, before: readonly NodeJson[], after: readonly NodeJson[]): XmlElement {
    const blocks = this.blocksOf(before)
    this.models.push(...blocks)
    const is = this.comparison.linesOf(after)
    const pairs = pairing(
      blocks.flatMap(({ lines }) => lines.map(comparable)),
      is.map(comparable),
    )
    const places = new Places()
    let next = 0 // of the new lines
    let at = 0 // of the old ones
    const matched = new Set(pairs.values())
    const addUpTo = (end: number, i: number) => {
      if (next === end) return
      const place = { near: nearest(blocks, i), isInner: holder.local !== 'body' }
      for (const lines of byTop(is.slice(next, end))) {
        const isWhole = !is.some(({ top }, j) => top === lines[0].top && matched.has(j))
        places.add(this.added(lines, isWhole, place))
      }
      next = end
    }
    blocks.forEach((block, i) => {
      const start = pairs.get(at) ?? -1
      const isThere = start >= 0 && block.lines.every((_line, j) => pairs.get(at + j) === start + j)
      at += block.lines.length
      if (!isThere) {
        places.pass(block.unit.elements, removed(block))
        return
      }
      addUpTo(start, i)
      next = start + block.lines.length
      const lines = is.slice(start, next)
      const isSame = lines.every(({ key, node }, j) => key === block.lines[j].key && !this.isOutdated(node))
      places.pass(block.unit.elements, isSame ? undefined : this.changed(block, lines))
    })
    addUpTo(is.length, blocks.length)
    return places.fill(holder)
  }

  private blocksOf(nodes: readonly NodeJson[]): Block[] {
    const blocks: Block[] = []
    for (const line of this.comparison.linesOf(nodes)) {
      // A list that begins on a deeper level has items around it that the file does not.
      const unit = this.sources.units.get(line.node) ?? NO_UNIT
      if (blocks.at(-1)?.unit === unit) blocks.at(-1)!.lines.push(line)
      else blocks.push({ unit, lines: [line] })
    }
    return blocks
  }

  private changed(block: Block, lines: readonly Line[]): XmlElement[] {
    const [element, ...others] = block.unit.elements
    const [before, after] = [block.lines, lines].map(list => list.map(({ node }) => node))
    if (!element) throw new Unpatchable('text from nowhere')
    if (after.some(({ type }) => type === 'tableOfContents')) return this.contents(block.unit, after)
    if (others.length) throw new Unpatchable('a field over several paragraphs')
    if (element.local === 'tbl') return [this.table(element, before[0], after[0])]
    const content = this.text.changed({ unit: block.unit, paragraph: element, nodes: before }, after)
    if (!content) throw new Unpatchable('text from nowhere')
    const boxes: Replaced = new Map()
    before.forEach((node, i) => {
      if (this.comparison.keyOf(node) === this.comparison.keyOf(after[i])) return
      if (node.type !== 'textBox') return
      const box = this.sources.holders.get(node)
      if (!box || this.comparison.shellOf(node) !== this.comparison.shellOf(after[i]))
        throw new Unpatchable('a box')
      boxes.set(box, [this.holder(box, node.content ?? [], after[i].content ?? [])])
    })
    const paragraph = this.paragraph(element, content, before, after)
    return [boxes.size ? withBoxes(paragraph, boxes) : paragraph]
  }

  /** The file keeps the lines of its contents; with other headings they are no longer true. */
  private isOutdated({ type }: NodeJson): boolean {
    return type === 'tableOfContents' && this.hasOtherHeadings
  }

  /** New lines in the looks of those that were there, each of its level. */
  private contents({ elements }: Unit, nodes: readonly NodeJson[]): XmlElement[] {
    const levels = this.scope.context.input.toc.map(({ level }) => level)
    const depth = Number(nodes.find(({ type }) => type === 'tableOfContents')?.attrs?.levels) || 3
    const shown = levels.filter(level => level <= depth)
    const lines = this.own.write(nodes, this.scope)
    return lines.map((line, i) => {
      const level = lines.length === shown.length ? shown[i] : 0
      const model = elements.find(
        one => this.own.nameOf(valueIn(child(one, 'pPr'), 'pStyle')) === `toc ${level}`,
      )
      const settings = model && child(model, 'pPr')
      if (!settings) return line
      const content = elementsIn(line).filter(({ local }) => local !== 'pPr')
      return { ...line, children: [without(settings, 'sectPr'), ...content] }
    })
  }

  private paragraph(
    element: XmlElement,
    content: readonly XmlElement[],
    before: readonly NodeJson[],
    after: readonly NodeJson[],
  ): XmlElement {
    const isText = ({ type }: NodeJson) => type === 'paragraph' || type === 'heading'
    const was = before.find(isText)
    const is = withSide(after.find(isText), was)
    const given = child(element, 'pPr')
    const [old, now] = [was, is].map(node => (node ? paragraphSettings(node, this.scope) : {}))
    const changed = was && is ? changedSettings(given, old, now) : given
    const settings = changed && old.pStyle !== now.pStyle ? this.withStyle(changed) : changed
    return { ...element, children: [...(settings ? [settings] : []), ...content] }
  }

  private withStyle(settings: XmlElement): XmlElement {
    const children = elementsIn(settings).map(one => (one.local === 'pStyle' ? this.own.styled(one) : one))
    return { ...settings, children }
  }

  /** Lines of one list or quotation, or a single one. `isWhole` when nothing of it was in the file. */
  private added(lines: readonly Line[], isWhole: boolean, place: Place): XmlElement[] {
    const scope = { ...this.scope, isInner: place.isInner }
    const models = lines.map(line => this.modelOf(line, place.near))
    // A new numbered list counts for itself.
    const isList = lines[0].top.type === 'orderedList'
    if (isWhole && (isList || models.includes(undefined))) return this.own.write([lines[0].top], scope)
    return lines.flatMap(({ node, around }, i) => {
      const model = models[i]
      if (model) return [this.paragraphLike(model, node)]
      if (!around.endsWith('*')) throw new Unpatchable(`the first ${formOf(node, around)}`)
      // One more paragraph of an item, which stands after the one with the number.
      const item = { type: 'listItem', content: [{ type: 'paragraph' }, node] }
      return this.own.write([{ type: 'bulletList', content: [item] }], scope).slice(1)
    })
  }

  private modelOf({ node, around }: Line, near: readonly Block[]): Block | undefined {
    if (node.type !== 'paragraph' && node.type !== 'heading') return undefined
    const form = formOf(node, around)
    const isLike = (block: Block) =>
      isParagraph(block) && formOf(block.lines[0].node, block.lines[0].around) === form
    return near.find(isLike) ?? this.models.find(isLike)
  }

  private paragraphLike({ unit, lines }: Block, node: NodeJson): XmlElement {
    const [element] = unit.elements
    const before = [lines[0].node]
    const content = this.text.typed({ unit, paragraph: element, nodes: before }, node)
    const settings = child(element, 'pPr')
    const plain: XmlElement = {
      ...element,
      attributes: {},
      children: settings ? [without(settings, 'sectPr', 'framePr', 'pPrChange')] : [],
    }
    return this.paragraph(plain, content, before, [node])
  }

  private table(table: XmlElement, before: NodeJson, after: NodeJson): XmlElement {
    const { comparison } = this
    if (comparison.shellOf(before) !== comparison.shellOf(after)) throw new Unpatchable('another table')
    const rows = (node: NodeJson) =>
      (node.content ?? []).map(row => ({
        key: comparison.keyOf(row),
        form: String(row.content?.length),
        text: textOf(row),
      }))
    const [was, is] = [before.content ?? [], after.content ?? []]
    const pairs = pairing(rows(before), rows(after))
    const places = new Places()
    let next = 0
    was.forEach((row, i) => {
      const element = this.sources.holders.get(row)
      const at = pairs.get(i) ?? -1
      if (!element) throw new Unpatchable('a row from nowhere')
      if (at < 0) {
        places.pass([element], [])
        return
      }
      for (; next < at; next++) places.add([this.rowLike(was, i, is[next])])
      next = at + 1
      const isSame = comparison.keyOf(row) === comparison.keyOf(is[at])
      places.pass([element], isSame ? undefined : [this.row(element, row, is[at])])
    })
    for (; next < is.length; next++) places.add([this.rowLike(was, was.length, is[next])])
    return places.fill(table)
  }

  /** A new row, made like the nearest one with such cells. */
  private rowLike(rows: readonly NodeJson[], at: number, row: NodeJson): XmlElement {
    const { holders } = this.sources
    const shells = (node: NodeJson) => (node.content ?? []).map(cell => this.comparison.shellOf(cell)).join()
    const candidates = rows
      .map((node, i) => ({ node, distance: Math.abs(i - at) + (shells(node) === shells(row) ? 0 : 1000) }))
      .filter(
        ({ node }) =>
          node.content?.length === row.content?.length && node.content?.every(cell => holders.has(cell)),
      )
      .sort((a, b) => a.distance - b.distance)
    const model = candidates[0]?.node
    if (!model || row.content?.some(({ attrs }) => (attrs?.rowspan ?? 1) > 1))
      throw new Unpatchable('a new kind of row')
    const places: Replaced = new Map()
    model.content?.forEach((cell, i) => {
      const element = holders.get(cell)!
      const near = this.blocksOf(cell.content ?? [])
      const lines = this.comparison.linesOf(row.content![i].content ?? [])
      const content = byTop(lines).flatMap(list => this.added(list, true, { near, isInner: true }))
      const properties = child(element, 'tcPr')
      places.set(element, [
        { ...element, children: [...(properties ? [without(properties, 'vMerge')] : []), ...content] },
      ])
    })
    return { ...rebuilt(holders.get(model)!, places), attributes: {} }
  }

  private row(row: XmlElement, before: NodeJson, after: NodeJson): XmlElement {
    const { comparison } = this
    if (comparison.shellOf(before) !== comparison.shellOf(after)) throw new Unpatchable('another row')
    const places: Replaced = new Map()
    before.content?.forEach((cell, i) => {
      const now = after.content![i]
      if (comparison.keyOf(cell) === comparison.keyOf(now)) return
      const element = this.sources.holders.get(cell)
      if (!element || comparison.shellOf(cell) !== comparison.shellOf(now))
        throw new Unpatchable('another cell')
      places.set(element, [this.holder(element, cell.content ?? [], now.content ?? [])])
    })
    return rebuilt(row, places)
  }
}

/** A line of digits or none runs like the one that it is made from. */
function withSide(node: NodeJson | undefined, model: NodeJson | undefined): NodeJson | undefined {
  if (!node || !model || ownSide(node.attrs?.dir, textOf(node))) return node
  return { ...node, attrs: { ...node.attrs, dir: isRtl(model) ? 'rtl' : 'ltr' } }
}

/** Neighbours of one list or quotation together. */
function byTop(lines: readonly Line[]): Line[][] {
  const groups: Line[][] = []
  for (const line of lines) {
    if (groups.at(-1)?.[0].top === line.top) groups.at(-1)!.push(line)
    else groups.push([line])
  }
  return groups
}

/** Those before a place and those after it in turn. */
const nearest = (blocks: readonly Block[], at: number): Block[] =>
  blocks
    .map((block, i) => ({ block, distance: i < at ? at - 1 - i : i - at + 0.5 }))
    .sort((a, b) => a.distance - b.distance)
    .map(({ block }) => block)

const isParagraph = ({ unit: { elements }, lines }: Block) =>
  lines.length === 1 && elements.length === 1 && elements[0].local === 'p'

const formOf = ({ type, attrs }: NodeJson, around: string) =>
  `${around}>${type}${type === 'heading' ? attrs?.level : ''}`

const comparable = ({ node, around, key }: Line): Comparable => ({
  key,
  form: formOf(node, around),
  text: textOf(node),
})

/** What stands at the places of the old elements. New ones follow those before them. */
class Places {
  private readonly replaced: Replaced = new Map()
  private readonly first: XmlElement[] = []
  private last: XmlElement | undefined

  add(elements: readonly XmlElement[]): void {
    if (this.last) this.replaced.get(this.last)!.push(...elements)
    else this.first.push(...elements)
  }

  /** Goes on to the next old elements, which stay unless others are given for them. */
  pass(elements: readonly XmlElement[], now?: readonly XmlElement[]): void {
    for (const element of elements) {
      const own = now ? (element === elements[0] ? now : []) : [element]
      this.replaced.set(element, this.last ? [...own] : [...this.first, ...own])
      this.last = element
    }
  }

  fill(holder: XmlElement): XmlElement {
    if (!this.last) throw new Unpatchable('an empty holder')
    return rebuilt(holder, this.replaced)
  }
}

const EDGES: Record<string, string> = {
  bookmarkStart: 'bookmarkEnd',
  permStart: 'permEnd',
}

/** What began or ends in another paragraph stays behind. */
function removed({ unit: { elements } }: Block): XmlElement[] {
  const all = { name: '', local: '', attributes: {}, children: elements }
  const count = (type: string) =>
    allNamed(all, 'fldChar').filter(mark => attribute(mark, 'fldCharType') === type).length
  if (count('begin') !== count('end')) throw new Unpatchable('a field over several paragraphs')
  const ids = (name: string) => new Set(allNamed(all, name).map(edge => attribute(edge, 'id')))
  const [opened, closed] = [ids('commentRangeStart'), ids('commentRangeEnd')]
  if ([...opened].some(id => !closed.has(id)) || [...closed].some(id => !opened.has(id)))
    throw new Unpatchable('a comment over several paragraphs')
  return Object.entries(EDGES).flatMap(([start, end]) => {
    const [starts, ends] = [allNamed(all, start), allNamed(all, end)]
    const without = (list: readonly XmlElement[], others: readonly XmlElement[]) =>
      list.filter(one => !others.some(other => attribute(other, 'id') === attribute(one, 'id')))
    return [...without(ends, starts), ...without(starts, ends)]
  })
}

/** The holder with other elements at their places, also inside what wraps them. */
function rebuilt(holder: XmlElement, places: Replaced): XmlElement {
  let isChanged = false
  const children = holder.children.flatMap((one): (XmlElement | string)[] => {
    if (typeof one === 'string') return [one]
    const now = places.get(one) ?? (one.local === 'p' || one.local === 'tbl' ? [one] : [rebuilt(one, places)])
    isChanged ||= now.length !== 1 || now[0] !== one
    return now
  })
  if (!isChanged) return holder
  // Word would put the bound value back in the place of the words.
  return withoutBinding({ ...holder, children })
}

export const withoutBinding = (holder: XmlElement): XmlElement =>
  holder.local === 'sdt'
    ? {
        ...holder,
        children: elementsIn(holder).map(one =>
          one.local === 'sdtPr' ? without(one, 'dataBinding', 'showingPlcHdr') : one,
        ),
      }
    : holder

/** A box is told twice, for newer and for older programs: the older form would still have the old words. */
function withBoxes(element: XmlElement, boxes: Replaced): XmlElement {
  const children = element.children.flatMap((one): (XmlElement | string)[] => {
    if (typeof one === 'string') return [one]
    return boxes.get(one) ?? [withBoxes(one, boxes)]
  })
  const isSame = children.every((one, i) => one === element.children[i])
  if (isSame) return element
  const isChoice = element.local === 'AlternateContent'
  return {
    ...element,
    children: isChoice
      ? children.filter(one => typeof one !== 'string' && one.local !== 'Fallback')
      : children,
  }
}
