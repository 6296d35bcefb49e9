// The text of the file with what was changed here: blocks that are as they were keep their elements, the others are
// written as their kind (`blockKinds.ts`), and new lines like those around them (`addedLines.ts`).

import { type Comparable, pairing } from '../../../../../../common/pairing'
import { childrenNamed, elementXml, type XmlElement } from '../../../../office'
import type { NodeJson } from '../../../schema/json'
import { textOf } from '../../cssTerms'
import { elementsFrom, PARAGRAPH_ORDER, withElements } from '../elementOrder'
import { child } from '../read/elements'
import type { Reading } from '../read/reading'
import { fieldEdges, sectionEnd } from '../write/blocks'
import { AddedLines } from './addedLines'
import { type BlockTools, changedBlock, kindOf, removed } from './blockKinds'
import { NO_SETTINGS, without } from './changedLooks'
import type { Line } from './compare'
import { ContentsLinks } from './contentsLinks'
import {
  type Block,
  type BlockChange,
  blocksOf,
  formOf,
  GONE,
  hasBoxes,
  isBox,
  isParagraph,
  nearest,
  sectionOf,
} from './fileBlocks'
import { inField, isOtherTable, rowOf } from './generated'
import { LineEnds } from './lineEnds'
import type { LineLooks } from './lineLooks'
import { TextPatch } from './paragraph'
import { ParagraphPatch } from './paragraphPatch'
import { Places, withoutThose } from './replacedElements'
import { TablePatch } from './tables'

export class BlockPatch {
  private readonly added: AddedLines
  private readonly tools: BlockTools

  constructor(
    private readonly given: BlockChange,
    reading: Reading,
  ) {
    const { sources, comparison, own, scope } = given
    const text = new TextPatch(sources, comparison, own, scope)
    const ends = new LineEnds(reading, given.rooms)
    const paragraphs = new ParagraphPatch(text, own, scope, ends)
    const holder: BlockTools['holder'] = (...change) => this.holder(...change)
    const like = (model: readonly NodeJson[], content: readonly NodeJson[]) => {
      const place = { near: this.blocksOf(model), isInner: true }
      return byTop(comparison.linesOf(content)).flatMap(lines => this.added.elements(lines, true, place))
    }
    const tables = new TablePatch(sources, comparison, { holder, like }, reading, scope.context)
    this.added = new AddedLines(given, paragraphs)
    const links = new ContentsLinks(own, scope.context.ids)
    this.tools = { ...given, text, paragraphs, tables, links, ends, holder }
  }

  /** All of the text. */
  body(body: XmlElement, before: readonly NodeJson[], after: readonly NodeJson[]): XmlElement {
    const now = this.tools.links.linked(this.holder(body, before, after))
    const { gone } = this.tools.text
    return gone.size ? withoutThose(now, gone) : now
  }

  /** The body, a cell or a box with its new content. */
  holder(holder: XmlElement, before: readonly NodeJson[], after: readonly NodeJson[]): XmlElement {
    const blocks = this.blocksOf(before)
    const { is, now } = matched(blocks, this.given.comparison.linesOf(after), this.given.looks)
    const lists = blocks.map((_block, i) => is[now[i].find(isThere) ?? -1]?.top)
    this.added.know(blocks, lists)
    const likes = blocks.map((block, i) => {
      const start = now[i].find(isThere)
      const isAnew = start === undefined || this.isAnew(is[start])
      return isAnew ? undefined : this.placed(block, is[start], blocks, i)
    })
    const staying = new Set(now.flatMap((places, i) => (likes[i] ? places : [])))
    const places = new Places()
    const fields = fieldEdges(is.map(({ node }) => node))
    const formerRows: Block[] = []
    const isInner = holder.local !== 'body'
    let next = 0 // of the lines of today
    const addUpTo = (end: number, i: number) => {
      if (next === end) return
      const near = [...nearest(blocks, i), ...formerRows]
      const groups = byTop(is.slice(next, end))
      groups.forEach((lines, j) => {
        const [{ node, top }] = lines
        const isWhole = top === node || !is.some((line, k) => line.top === top && staying.has(k))
        const following = groups[j + 1]?.[0].top ?? is[end]?.top
        const elements = this.added.elements(lines, isWhole, { near, isInner, next: following })
        places.add(inField(elements, fields.get(lines[0].node)))
      })
      next = end
    }
    for (const [i, block] of blocks.entries()) {
      const { lines, unit } = block
      const start = now[i].find(isThere)
      const like = likes[i]
      const isWhole = hasBoxes(block) || now[i].every((place, j) => place === start! + j)
      const isOther = isOtherTable(
        lines,
        now[i].filter(isThere).map(place => is[place]),
        is,
      )
      if (isOther) formerRows.push(rowOf(block))
      if (start === undefined || !like || !isWhole || isOther) {
        const gone = removed(block, this.given.goneComments)
        const end = now[i][lines.findIndex(({ node }) => node.type === 'sectionBreak')] ?? -1
        if (!isThere(end)) {
          places.pass(unit.elements, gone)
          continue
        }
        // The end of a section stays when its last paragraph goes.
        addUpTo(end, i)
        const { trackBlock } = is[end].node.attrs ?? {}
        const own = sectionEnd({ properties: sectionOf(block), trackBlock }, this.given.scope)
        places.pass(unit.elements, [...gone, ...elementsFrom(own)])
        next = end + 1
        continue
      }
      addUpTo(start, i)
      next = Math.max(...now[i]) + 1
      const today = now[i].map((place, j) => is[place] ?? emptied(lines[j]))
      const isSame = today.every(({ key }, j) => key === lines[j].key)
      const room = this.given.rooms.of(lines[0], today[0])
      if (isSame && !kindOf(block).isOutdated?.(this.tools, room)) {
        places.pass(unit.elements, this.tools.ends.within(unit.elements, lines[0], today[0]))
        continue
      }
      const changed = changedBlock({ ...block, now: today, isInner }, this.tools)
      places.pass(unit.elements, like === block ? changed : withPlaceOf(like, changed))
    }
    addUpTo(is.length, blocks.length)
    return places.fill(holder)
  }

  private isAnew({ node, top }: Line): boolean {
    const { newLists, comparison } = this.given
    return newLists.size > 0 && top !== node && newLists.has(comparison.keyOf(top))
  }

  /** Who tells the place of a line in its list: the block itself, or another where that was changed. */
  private placed(block: Block, now: Line, blocks: readonly Block[], at: number): Block | undefined {
    const [was] = block.lines
    const isClause = !now.around && now.node.attrs?.numbered // tells its place itself
    if (was.around === now.around || was.node.type !== now.node.type || isClause) return block
    return isParagraph(block) ? this.added.modelOf(now, nearest(blocks, at)) : undefined
  }

  private blocksOf(nodes: readonly NodeJson[]): Block[] {
    return blocksOf(this.given.comparison.linesOf(nodes), this.given.sources)
  }
}

/** On the level of another item, or beside the lists like another paragraph. */
function withPlaceOf({ unit }: Block, [paragraph]: readonly XmlElement[]): XmlElement[] {
  const settings = child(unit.elements[0], 'pPr')
  const xmlOf = (name: string) => childrenNamed(settings, name).map(elementXml).join('')
  const place = Object.fromEntries(['pStyle', 'numPr', 'ind'].map(name => [name, xmlOf(name)]))
  const now = withElements(child(paragraph, 'pPr') ?? NO_SETTINGS, place, PARAGRAPH_ORDER)
  return [{ ...paragraph, children: [now, ...without(paragraph, 'pPr').children] }]
}

/** What is left in the file of a deleted line: the paragraph that holds the boxes. */
function emptied({ node, ...line }: Line): Line {
  return { ...line, key: GONE, node: isBox({ node, ...line }) ? { type: GONE } : { ...node, content: [] } }
}

/** The lines of today, and for each block the places of its own among them: -1 for one that is gone. */
interface Matched {
  is: readonly Line[]
  now: readonly (readonly number[])[]
}

const isThere = (place: number) => place >= 0

function matched(blocks: readonly Block[], is: readonly Line[], looks: LineLooks): Matched {
  const was = blocks.flatMap(({ lines }) => lines)
  const pairs = pairing(was.map(comparable), is.map(comparable))
  const single = new Set(blocks.filter(isParagraph).flatMap(({ lines }) => lines))
  for (const [i, j] of pairs)
    if (single.has(was[i]) && isOther(was[i].node, is[j].node, looks)) pairs.delete(i)
  let at = 0
  return withBoxesBeside(blocks, {
    is,
    now: blocks.map(({ lines }) => lines.map(() => pairs.get(at++) ?? -1)),
  })
}

/** No word of it was in the paragraph, and it looks otherwise: a template's caption is no text that came in its place. */
function isOther(was: NodeJson, is: NodeJson, looks: LineLooks): boolean {
  const [before, after] = [was, is].map(node => textOf(node).match(WORDS))
  if (!before || !after || looks.strangeInPlace(was, is) < 1) return false
  const words = new Set(after)
  return !before.some(word => words.has(word))
}
const WORDS = /[\p{L}\p{N}]+/gu

/** What was typed between a paragraph and its boxes comes after them: in the file they stand in the paragraph. */
function withBoxesBeside(blocks: readonly Block[], { is, now }: Matched): Matched {
  let order = is.map((_line, i) => i)
  blocks.forEach((block, i) => {
    const [first, ...rest] = now[i].filter(isThere)
    if (!hasBoxes(block) || !rest.length) return
    const others = order.filter(place => !rest.includes(place))
    order = others.toSpliced(others.indexOf(first) + 1, 0, ...rest)
  })
  const places = new Map(order.map((before, i) => [before, i]))
  return { is: order.map(i => is[i]), now: now.map(own => own.map(place => places.get(place) ?? -1)) }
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

/** What stands among the words, such as a picture, counts as one of them: a line that has nothing else is not empty. */
const comparable = ({ node, around, key }: Line): Comparable => {
  const text = [textOf(node), ...objectsIn(node)].join(' ')
  return { key, form: formOf(node, around), kind: formOf(node, ''), text, isPlain: !text.trim() }
}

const objectsIn = ({ type, content = [] }: NodeJson): string[] =>
  type === 'paragraph' || type === 'heading'
    ? content.flatMap(child => (child.text === undefined ? child.type : []))
    : []
