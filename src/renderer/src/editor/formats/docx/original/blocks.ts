// The text of the file with what was changed here: blocks that are as they were keep their elements.

import { type Comparable, pairing } from '../../../../../../common/pairing'
import { attribute, childrenNamed, elementsIn, elementXml, textIn, type XmlElement } from '../../../../office'
import { ownSide } from '../../../paragraph/sides'
import type { NodeJson } from '../../../schema/json'
import { isRtl, textOf } from '../../cssTerms'
import { allNamed, child, valueIn } from '../read/elements'
import type { Reading } from '../read/reading'
import type { Sources, Unit } from '../read/sources'
import type { BaseLook } from '../read/styles'
import { markXml, paragraphSettings, sectionEnd } from '../write/blocks'
import type { Scope } from '../write/context'
import { withBoxes } from './boxes'
import { changedSettings, elementsFrom, PARAGRAPH_ORDER, withElements, without } from './changedLooks'
import { asInFile, CommentsInWay, type Comparison, type Line, Unpatchable } from './compare'
import type { DeeperLevels } from './levels'
import type { OwnBlocks } from './newBlocks'
import { TextPatch } from './paragraph'
import { Places, type Replaced, withoutBinding, withReplaced } from './replacedElements'
import { NEW_SECTION } from './setup'
import { TablePatch } from './tables'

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
  /** What comes after them. */
  next?: NodeJson
}

const REVISIONS = ['ins', 'del', 'moveFrom', 'moveTo']
const NO_SETTINGS: XmlElement = { name: 'w:pPr', local: 'pPr', attributes: {}, children: [] }
const NO_UNIT: Unit = { elements: [], base: { font: '', size: 0, bold: false, italic: false, caps: false } }

export interface BlockChange {
  sources: Sources
  comparison: Comparison
  own: OwnBlocks
  scope: Scope
  reading: Reading
  levels: DeeperLevels
  hasOtherHeadings: boolean
  /** Word's numbers of comments whose marks go in any case. */
  goneComments: ReadonlySet<string>
}

export class BlockPatch {
  private readonly text: TextPatch
  private readonly tables: TablePatch
  /** Paragraphs of the file, for new ones to be like. */
  private readonly models: Block[] = []
  /** The lists of today in which items of the file stand. */
  private readonly lists = new Map<Block, NodeJson>()

  constructor(private readonly given: BlockChange) {
    const { sources, comparison, own, scope, reading } = given
    this.text = new TextPatch(sources, comparison, own, scope)
    const contents = {
      holder: (...change: Parameters<BlockPatch['holder']>) => this.holder(...change),
      like: (model: readonly NodeJson[], content: readonly NodeJson[]) => {
        const place = { near: this.blocksOf(model), isInner: true }
        return byTop(comparison.linesOf(content)).flatMap(lines => this.added(lines, true, place))
      },
    }
    this.tables = new TablePatch(sources, comparison, contents, reading)
  }

  /** The body, a cell or a box with its new content. */
  holder(holder: XmlElement, before: readonly NodeJson[], after: readonly NodeJson[]): XmlElement {
    const blocks = this.blocksOf(before)
    this.models.push(...blocks)
    const lines = this.given.comparison.linesOf(after)
    const { is, pairs } = withBoxesBeside(
      blocks,
      lines,
      pairing(
        blocks.flatMap(({ lines }) => lines.map(comparable)),
        lines.map(comparable),
      ),
    )
    const places = new Places()
    let next = 0 // of the new lines
    let at = 0 // of the old ones
    const matched = new Set(pairs.values())
    for (const [block, line] of firstLines(blocks, pairs)) this.lists.set(block, is[line].top)
    const isInner = holder.local !== 'body'
    const addUpTo = (end: number, i: number) => {
      if (next === end) return
      const near = nearest(blocks, i)
      const groups = byTop(is.slice(next, end))
      groups.forEach((lines, j) => {
        const [{ node, top }] = lines
        const isWhole = top === node || !is.some((line, k) => line.top === top && matched.has(k))
        const following = groups[j + 1]?.[0].top ?? is[end]?.top
        places.add(this.added(lines, isWhole, { near, isInner, next: following }))
      })
      next = end
    }
    blocks.forEach((block, i) => {
      const now = block.lines.map((_line, j) => pairs.get(at + j) ?? -1)
      const [start = -1] = now.filter(place => place >= 0)
      const like = start < 0 ? undefined : this.placed(block, is[start], blocks, i)
      const isThere = like && (hasBoxes(block) || now.every((place, j) => place === start + j))
      const section = block.lines.findIndex(({ node }) => node.type === 'sectionBreak')
      const end = section < 0 ? undefined : pairs.get(at + section)
      at += block.lines.length
      if (!isThere) {
        // The end of a section stays when its last paragraph goes.
        if (end !== undefined) addUpTo(end, i)
        const rest = end === undefined ? [] : elementsFrom(sectionEnd(sectionOf(block)))
        places.pass(block.unit.elements, [...removed(block, this.given.goneComments), ...rest])
        if (end !== undefined) next = end + 1
        return
      }
      addUpTo(start, i)
      next = Math.max(...now) + 1
      const lines = now.map((place, j) => is[place] ?? emptied(block.lines[j]))
      const isSame = lines.every(({ key, node }, j) => key === block.lines[j].key && !this.isOutdated(node))
      const changed = isSame ? undefined : this.changed(block, lines, isInner)
      places.pass(block.unit.elements, changed && (like === block ? changed : withPlaceOf(like, changed)))
    })
    addUpTo(is.length, blocks.length)
    return places.fill(holder)
  }

  /** Who tells the place of a line in its list: the block itself, or another where that was changed. */
  private placed(block: Block, now: Line, blocks: readonly Block[], at: number): Block | undefined {
    const [was] = block.lines
    if (was.around === now.around || was.node.type !== now.node.type) return block
    return isParagraph(block) ? this.modelOf(now, nearest(blocks, at)) : undefined
  }

  private blocksOf(nodes: readonly NodeJson[]): Block[] {
    const blocks: Block[] = []
    for (const line of this.given.comparison.linesOf(nodes)) {
      // A list that begins on a deeper level has items around it that the file does not.
      const unit = this.given.sources.units.get(line.node) ?? NO_UNIT
      if (blocks.at(-1)?.unit === unit) blocks.at(-1)!.lines.push(line)
      else blocks.push({ unit, lines: [line] })
    }
    return blocks
  }

  private changed(block: Block, lines: readonly Line[], isInner: boolean): XmlElement[] {
    const [element, ...others] = block.unit.elements
    const [before, after] = [block.lines, lines].map(list => list.map(asInFile))
    if (!element) throw new Unpatchable('text from nowhere')
    // Such lines look alike, and all files that have them as code have them from here.
    if (before[0].type === 'codeBlock') return this.anew(block, after, isInner)
    if (others.length === 1 && before[0].attrs?.dropCap) return this.besideCap(block, lines, isInner)
    if (after.some(({ type }) => type === 'tableOfContents')) return this.contents(block.unit, after)
    if (others.length) throw new Unpatchable('a field over several paragraphs')
    if (element.local === 'tbl') return this.table(block, before[0], after[0], isInner)
    if (before[0].type === 'controlBlock') return [this.control(element, before[0], after[0])]
    const text = after.filter(({ type }) => type !== GONE)
    const content = this.text.changed({ unit: block.unit, paragraph: element, nodes: before }, text)
    if (!content) throw new Unpatchable('text from nowhere')
    const boxes: Replaced = new Map()
    const drawn: XmlElement[] = []
    before.forEach((node, i) => {
      if (this.given.comparison.keyOf(node) === this.given.comparison.keyOf(after[i])) return
      if (node.type !== 'textBox') return
      const box = this.given.sources.holders.get(node)
      if (!box) throw new Unpatchable('a box')
      const isGone = after[i].type === GONE
      const isSame =
        !isGone && this.given.comparison.shellOf(node) === this.given.comparison.shellOf(after[i])
      boxes.set(box, isSame ? [this.holder(box, node.content ?? [], after[i].content ?? [])] : [])
      // In another place or size it is drawn anew, in the same paragraph.
      if (!isSame && !isGone)
        drawn.push(...runsIn(this.given.own.write([after[i]], { ...this.given.scope, isInner })))
    })
    const paragraph = this.paragraph(element, content, before, after, block.unit.base, [
      block.lines[0],
      lines[0],
    ])
    const changed = boxes.size ? withBoxes(paragraph, boxes) : paragraph
    return [drawn.length ? { ...changed, children: [...changed.children, ...drawn] } : changed]
  }

  /** In this program's form. */
  private anew(block: Block, nodes: readonly NodeJson[], isInner: boolean): XmlElement[] {
    const own = this.given.own.write(nodes, { ...this.given.scope, isInner })
    return [...own, ...removed(block, this.given.goneComments)]
  }

  /** A large first letter has a paragraph of its own in the file, before that of the other text. */
  private besideCap({ unit, lines }: Block, now: readonly Line[], isInner: boolean): XmlElement[] {
    const [cap, rest] = unit.elements
    const { length } = textIn(cap)
    const split = (all: readonly Line[]) => {
      const [{ node, ...line }, ...others] = all
      const { dropCap, dropLines, ...attrs } = node.attrs ?? {}
      const [letter, text] = divided(node.content ?? [], length)
      const key = this.given.comparison.keyOf({ ...node, attrs: { dropCap, dropLines }, content: letter })
      return { key, lines: [{ ...line, node: { ...node, attrs, content: text } }, ...others] }
    }
    const [was, is] = [lines, now].map(split)
    if (was.key !== is.key) return this.anew({ unit, lines }, now.map(asInFile), isInner)
    return [
      cap,
      ...this.changed({ unit: { ...unit, elements: [rest] }, lines: was.lines }, is.lines, isInner),
    ]
  }

  /** The file keeps the lines of its contents; with other headings they are no longer true. */
  private isOutdated({ type }: NodeJson): boolean {
    return type === 'tableOfContents' && this.given.hasOtherHeadings
  }

  /** New lines in the looks of those that were there, each of its level. */
  private contents({ elements }: Unit, nodes: readonly NodeJson[]): XmlElement[] {
    const levels = this.given.scope.context.input.toc.map(({ level }) => level)
    const { levels: lowest, title } = nodes.find(({ type }) => type === 'tableOfContents')?.attrs ?? {}
    const shown = levels.filter(level => level <= (Number(lowest) || 3))
    if (title) shown.unshift(0)
    const lines = this.given.own.write(nodes, this.given.scope)
    return lines.map((line, i) => {
      const level = lines.length === shown.length ? shown[i] : 0
      const model = elements.find(
        one => this.given.own.nameOf(valueIn(child(one, 'pPr'), 'pStyle')) === `toc ${level}`,
      )
      const settings = model && child(model, 'pPr')
      if (!settings) return line
      const isSpread = allNamed(without(model, 'pPr'), 'tab').length > 1
      const content = elementsIn(isSpread ? withNumberApart(line) : line).filter(
        ({ local }) => local !== 'pPr',
      )
      const side = childrenNamed(child(line, 'pPr'), 'bidi').map(elementXml).join('')
      const turned = withElements(without(settings, 'sectPr'), { bidi: side }, PARAGRAPH_ORDER)
      return { ...line, children: [turned, ...content] }
    })
  }

  private control(element: XmlElement, before: NodeJson, after: NodeJson): XmlElement {
    const { comparison, sources } = this.given
    const holder = sources.holders.get(before)
    if (!holder || comparison.shellOf(before) !== comparison.shellOf(after))
      throw new Unpatchable('a control')
    const now = this.holder(holder, before.content ?? [], after.content ?? [])
    return withoutBinding(withReplaced(element, new Map([[holder, now]])))
  }

  /** One with other columns or another look is a new table. */
  private table(block: Block, before: NodeJson, after: NodeJson, isInner: boolean): XmlElement[] {
    const [table] = block.unit.elements
    try {
      return [this.tables.changed(table, before, after)]
    } catch (error) {
      if (!(error instanceof Unpatchable)) throw error
      const numbers = allNamed(table, 'commentReference').map(mark => attribute(mark, 'id'))
      const staying = numbers.filter(number => !this.given.goneComments.has(number))
      if (staying.length) throw new CommentsInWay(staying)
      const [own] = this.given.own.write([after], { ...this.given.scope, isInner })
      return [own, ...removed(block, this.given.goneComments)] // the file has a paragraph after it where it needs one
    }
  }

  private paragraph(
    element: XmlElement,
    content: readonly XmlElement[],
    before: readonly NodeJson[],
    after: readonly NodeJson[],
    base: BaseLook,
    lines: readonly [was: Line, is: Line],
  ): XmlElement {
    const isText = ({ type }: NodeJson) => type === 'paragraph' || type === 'heading'
    const was = before.find(isText)
    const is = withSide(after.find(isText), was, lines)
    const given = child(element, 'pPr')
    const [old, now] = [was, is].map(node => (node ? paragraphSettings(node, this.given.scope) : {}))
    const changed = was && is ? changedSettings(given, old, now, base) : given
    const styled = changed && old.pStyle !== now.pStyle ? this.given.own.styled(changed) : changed
    const settings = was && is ? this.withMark(styled, was, is) : styled
    return { ...element, children: [...(settings ? [settings] : []), ...content] }
  }

  /** Who inserted or deleted the end of the paragraph, and the look of an empty one, stand at its mark. */
  private withMark(settings: XmlElement | undefined, was: NodeJson, is: NodeJson): XmlElement | undefined {
    const isSame = (name: string) => (was.attrs?.[name] ?? null) === (is.attrs?.[name] ?? null)
    const isNewLook = !is.content?.length && !isSame('emptyLook')
    if (isSame('trackBlock') && !isNewLook) return settings
    const own = elementsFrom(markXml(this.given.scope, is))
    const given = child(settings, 'rPr')
    const kept = given && !isNewLook ? elementsIn(without(given, ...REVISIONS)) : []
    const mark = elementXml({ name: 'w:rPr', local: 'rPr', attributes: {}, children: [...own, ...kept] })
    return withElements(
      settings ?? NO_SETTINGS,
      { rPr: own.length + kept.length ? mark : '' },
      PARAGRAPH_ORDER,
    )
  }

  /** Lines of one list or quotation, or a single one. `isWhole` when nothing of it was in the file. */
  private added(lines: readonly Line[], isWhole: boolean, place: Place): XmlElement[] {
    if (lines[0].node.type === 'sectionBreak') return elementsFrom(sectionEnd(NEW_SECTION))
    const scope = { ...this.given.scope, isInner: place.isInner }
    const models = lines.map(line => this.modelOf(line, place.near))
    // A new numbered list counts for itself.
    const isList = lines[0].top.type === 'orderedList'
    if (isWhole && (isList || models.includes(undefined)))
      return this.given.own.write([lines[0].top], scope, place.next)
    return lines.flatMap(({ node, around }, i) => {
      const model = models[i]
      if (model) return [this.paragraphLike(model, lines[i])]
      const item = this.onOwnLevel(lines[i], place.near)
      if (item) return [item]
      const other = this.likeIn(place.near, lines[i])
      if (other) return [this.paragraphLike(other, lines[i])]
      if (!around.endsWith('*')) throw new Unpatchable(`the first ${formOf(node, around)}`)
      if (node.type === 'table') return this.given.own.write([node], scope, place.next)
      // One more paragraph of an item, which stands after the one with the number.
      const depth = Math.max(1, around.match(/\/\w+List/g)?.length ?? 0)
      let inner = node
      for (let i = 0; i < depth; i++) {
        const item = { type: 'listItem', content: [{ type: 'paragraph' }, inner] }
        inner = { type: 'bulletList', content: [item] }
      }
      return this.given.own.write([inner], scope).slice(depth)
    })
  }

  /** An item below those of the file, like the one above it. */
  private onOwnLevel({ top, ...line }: Line, near: readonly Block[]): XmlElement | undefined {
    let { around } = line
    for (let steps = 1; ; steps++) {
      const [, outer] = /^(.*)\*\/[^/]*\/listItem$/.exec(around) ?? []
      if (!outer) return undefined
      around = outer
      const model = this.modelOf({ ...line, top, around }, near)
      if (!model) continue
      const numPr = this.given.levels.below(model.unit.elements[0], steps, listsAround(line.node, top))
      const item = this.paragraphLike(model, { ...line, top })
      const settings = withElements(child(item, 'pPr') ?? NO_SETTINGS, { numPr, ind: '' }, PARAGRAPH_ORDER)
      return { ...item, children: [settings, ...without(item, 'pPr').children] }
    }
  }

  /** For an item of a list that the file has, another one of it: others count for themselves. */
  private modelOf(line: Line, near: readonly Block[]): Block | undefined {
    const own = line.around ? near.filter(block => this.lists.get(block) === line.top) : []
    return own.length ? this.likeIn(own, line, []) : this.likeIn(near, line)
  }

  private likeIn(
    near: readonly Block[],
    { node, around }: Line,
    others: readonly Block[] = this.models,
  ): Block | undefined {
    if (node.type !== 'paragraph' && node.type !== 'heading') return undefined
    const form = formOf(node, around)
    const isLike = (block: Block) =>
      isParagraph(block) && formOf(block.lines[0].node, block.lines[0].around) === form
    const shell = this.given.comparison.shellOf(node)
    const same = near.find(
      block => isLike(block) && this.given.comparison.shellOf(block.lines[0].node) === shell,
    )
    // Nothing of a title or the like is to be in a plain line.
    if (same || (shell === node.type && !around)) return same
    return near.find(isLike) ?? others.find(isLike)
  }

  private paragraphLike({ unit, lines }: Block, line: Line): XmlElement {
    const node = asInFile(line)
    const [element] = unit.elements
    const before = [asInFile(lines[0])]
    const content = this.text.typed({ unit, paragraph: element, nodes: before }, node)
    const settings = child(element, 'pPr')
    const plain: XmlElement = {
      ...element,
      attributes: {},
      children: settings ? [without(settings, 'sectPr', 'framePr', 'pPrChange')] : [],
    }
    return this.paragraph(plain, content, before, [node], unit.base, [lines[0], line])
  }
}

/** A line of contents whose number stands at a tab stop of its own. */
function withNumberApart(line: XmlElement): XmlElement {
  const number = /(<w:t\b[^>]*>)([^<\s]*\p{N}[^<\s]*) /u
  return elementsFrom(elementXml(line).replace(number, '$1$2</w:t><w:tab/>$1'))[0]
}

/**
 * A line of digits or none runs like the one that it is made from, and so does an item, whose paragraph tells the side of
 * its mark: unless its letters are Arabic, or its list runs the other way now.
 */
function withSide(
  node: NodeJson | undefined,
  model: NodeJson | undefined,
  [was, is]: readonly [was: Line, is: Line],
): NodeJson | undefined {
  if (!node || !model) return node
  const own = ownSide(node.attrs?.dir, textOf(node))
  const isItem = is.isRight !== undefined
  if (own && (own === 'rtl' || !isItem)) return node
  const isRight = isItem && was.isRight !== is.isRight ? is.isRight : isRtl(model)
  return { ...node, attrs: { ...node.attrs, dir: isRight ? 'rtl' : 'ltr' } }
}

/** On the level of another item, or beside the lists like another paragraph. */
function withPlaceOf({ unit }: Block, [paragraph]: readonly XmlElement[]): XmlElement[] {
  const settings = child(unit.elements[0], 'pPr')
  const xmlOf = (name: string) => childrenNamed(settings, name).map(elementXml).join('')
  const place = Object.fromEntries(['pStyle', 'numPr', 'ind'].map(name => [name, xmlOf(name)]))
  const now = withElements(child(paragraph, 'pPr') ?? NO_SETTINGS, place, PARAGRAPH_ORDER)
  return [{ ...paragraph, children: [now, ...without(paragraph, 'pPr').children] }]
}

/** The new lines that the blocks of the file begin with, of those that are still there. */
function firstLines(blocks: readonly Block[], pairs: ReadonlyMap<number, number>): [Block, number][] {
  let at = 0
  return blocks.flatMap(block => {
    const line = block.lines.map((_line, j) => pairs.get(at + j)).find(place => place !== undefined)
    at += block.lines.length
    return line === undefined ? [] : [[block, line]]
  })
}

const listsAround = (node: NodeJson, top: NodeJson): NodeJson[] => {
  const inner = top.content?.find(child => holds(child, node))
  const lists = inner ? listsAround(node, inner) : []
  return top.type.endsWith('List') ? [top, ...lists] : lists
}
const holds = (holder: NodeJson, node: NodeJson): boolean =>
  holder === node || (holder.content ?? []).some(child => holds(child, node))

/** The first letters of a text, and the others. */
function divided(nodes: readonly NodeJson[], length: number): [NodeJson[], NodeJson[]] {
  const parts: [NodeJson[], NodeJson[]] = [[], []]
  let left = length
  for (const node of nodes) {
    const { text } = node
    const own = text === undefined ? 0 : Math.min(left, text.length)
    left -= own
    if (own) parts[0].push({ ...node, text: text!.slice(0, own) })
    if (text === undefined || own < text.length)
      parts[1].push(own ? { ...node, text: text!.slice(own) } : node)
  }
  return parts
}

const runsIn = (paragraphs: readonly XmlElement[]) =>
  paragraphs.flatMap(elementsIn).filter(({ local }) => local !== 'pPr')

const GONE = 'gone'
const isBox = ({ node }: Line) => node.type === 'textBox'

/** A paragraph with the boxes that stand in it. */
const hasBoxes = ({ lines }: Block) =>
  lines.some(isBox) && lines.every(line => isBox(line) || line.node.type === 'paragraph')

/** What is left in the file of a deleted line: the paragraph that holds the boxes. */
function emptied({ node, ...line }: Line): Line {
  return { ...line, key: GONE, node: isBox({ node, ...line }) ? { type: GONE } : { ...node, content: [] } }
}

/** What was typed between a paragraph and its boxes comes after them: in the file they stand in the paragraph. */
function withBoxesBeside(
  blocks: readonly Block[],
  is: readonly Line[],
  pairs: ReadonlyMap<number, number>,
): { is: readonly Line[]; pairs: ReadonlyMap<number, number> } {
  const order = is.map((_line, i) => i)
  let at = 0
  for (const block of blocks) {
    const now = block.lines.flatMap((_line, j) => pairs.get(at + j) ?? [])
    at += block.lines.length
    if (!hasBoxes(block) || now.length < 2) continue
    const [first, ...rest] = now
    const others = order.filter(i => !rest.includes(i))
    order.splice(0, order.length, ...others.toSpliced(others.indexOf(first) + 1, 0, ...rest))
  }
  const places = new Map(order.map((before, i) => [before, i]))
  return {
    is: order.map(i => is[i]),
    pairs: new Map([...pairs].map(([before, after]) => [before, places.get(after)!])),
  }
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
  kind: formOf(node, ''),
  text: textOf(node),
})

const sectionOf = ({ unit: { elements } }: Block) =>
  elements.flatMap(one => allNamed(one, 'sectPr').map(elementXml)).join('')

const EDGES: Record<string, string> = {
  bookmarkStart: 'bookmarkEnd',
  permStart: 'permEnd',
}

/** What began or ends in another paragraph stays behind. */
function removed({ unit: { elements } }: Block, goneComments: ReadonlySet<string>): XmlElement[] {
  const all = { name: '', local: '', attributes: {}, children: elements }
  const count = (type: string) =>
    allNamed(all, 'fldChar').filter(mark => attribute(mark, 'fldCharType') === type).length
  if (count('begin') !== count('end')) throw new Unpatchable('a field over several paragraphs')
  const ids = (name: string) => {
    const found = allNamed(all, name).map(edge => attribute(edge, 'id'))
    return new Set(found.filter(id => !goneComments.has(id)))
  }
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
