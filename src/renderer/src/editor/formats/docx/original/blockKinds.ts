// What saving does with each kind of block in the file. A new kind is one more row, with the functions that it needs.
import { attribute, elementsIn, elementXml, textIn, type XmlElement } from '../../../../office'
import type { NodeJson } from '../../../schema/json'
import { withoutBinding } from '../boundControls'
import { elementsFrom, PARAGRAPH_ORDER, withElements } from '../elementOrder'
import { allNamed, child, isOn, valueIn } from '../read/elements'
import { LIMITS, shapesNamed } from '../read/limits'
import type { Sources } from '../read/sources'
import { sectionEnd } from '../write/blocks'
import type { Scope } from '../write/context'
import { withBoxes } from './boxes'
import { without } from './changedLooks'
import { asInFile, CommentsInWay, type Line, Unpatchable } from './compare'
import type { ContentsLinks } from './contentsLinks'
import { type Block, type BlockChange, GONE } from './fileBlocks'
import type { LineEnds } from './lineEnds'
import { isMoved, type LineRoom } from './lineRooms'
import type { TextPatch } from './paragraph'
import { type ParagraphPatch, textsIn } from './paragraphPatch'
import { type Replaced, withReplaced } from './replacedElements'
import type { TablePatch } from './tables'

/** What the kinds write with. */
export interface BlockTools extends BlockChange {
  text: TextPatch
  paragraphs: ParagraphPatch
  tables: TablePatch
  links: ContentsLinks
  ends: LineEnds
  /** The body, a cell or a box with its new content. */
  holder(holder: XmlElement, before: readonly NodeJson[], after: readonly NodeJson[]): XmlElement
}

/** A block of the file with its lines of today, one for each that it had. */
export interface ChangedBlock extends Block {
  now: readonly Line[]
  /** In a cell or a box. */
  isInner: boolean
}

interface BlockKind {
  /** The first kind that says so has the block. */
  has(block: Block): boolean
  /** Its elements with what was changed in its lines; an `Unpatchable` has the whole file written anew. */
  changed(block: ChangedBlock, tools: BlockTools): XmlElement[]
  /** Whether it is to be changed although its lines are the same. */
  isOutdated?(tools: BlockTools, room: LineRoom): boolean
}

const startsWith =
  (type: string) =>
  ({ lines }: Block) =>
    lines[0].node.type === type

const BLOCK_KINDS: readonly BlockKind[] = [
  // Such lines look alike, and all files that have them as code have them from here.
  { has: startsWith('codeBlock'), changed: anew },
  {
    has: ({ unit, lines }) => unit.elements.length === 2 && Boolean(lines[0].node.attrs?.dropCap),
    changed: besideCap,
  },
  {
    has: ({ lines }) => lines.some(({ node }) => node.type === 'tableOfContents'),
    changed: contents,
    // The file keeps its lines, and with other headings they are no longer true.
    isOutdated: ({ hasOtherHeadings }) => hasOtherHeadings,
  },
  { has: ({ unit }) => unit.elements.length > 1, changed: paragraphs },
  {
    has: ({ unit }) => unit.elements[0]?.local === 'tbl',
    changed: table,
    isOutdated: (_tools, room) => isMoved(room),
  },
  { has: startsWith('controlBlock'), changed: control },
  { has: () => true, changed: paragraph },
]

export const kindOf = (block: Block): BlockKind => BLOCK_KINDS.find(kind => kind.has(block))!

/** The block's elements with what was changed in its lines. */
export function changedBlock(block: ChangedBlock, tools: BlockTools): XmlElement[] {
  if (!block.unit.elements.length) throw new Unpatchable('text from nowhere')
  return kindOf(block).changed(block, tools)
}

/** In this program's form. */
function anew(block: ChangedBlock, { own, scope, goneComments, rooms }: BlockTools): XmlElement[] {
  const { now, isInner } = block
  const there = { ...rooms.scopeAt(now[0], scope), isInner }
  return [...own.write(now.map(asInFile), there), ...removed(block, goneComments)]
}

/** A large first letter has a paragraph of its own in the file, before that of the other text. */
function besideCap(block: ChangedBlock, tools: BlockTools): XmlElement[] {
  const { unit, lines, now, isInner } = block
  const [cap, rest] = unit.elements
  const { length } = textIn(cap)
  const split = (all: readonly Line[]) => {
    const [{ node, ...line }, ...others] = all
    const { dropCap, dropLines, ...attrs } = node.attrs ?? {}
    const [letter, text] = divided(node.content ?? [], length)
    const key = tools.comparison.keyOf({ ...node, attrs: { dropCap, dropLines }, content: letter })
    return { key, lines: [{ ...line, node: { ...node, attrs, content: text } }, ...others] }
  }
  const [was, is] = [lines, now].map(split)
  if (was.key !== is.key) return anew(block, tools)
  const text = { unit: { ...unit, elements: [rest] }, lines: was.lines, now: is.lines, isInner }
  return [cap, ...changedBlock(text, tools)]
}

/** New lines in the looks of those that were there, each of its level. */
function contents({ unit, lines: was, now: is }: ChangedBlock, tools: BlockTools): XmlElement[] {
  const { own, scope, goneComments, comparison, hasOtherHeadings, links, ends, rooms } = tools
  const [before, after] = [was, is].map(all =>
    all.map(({ node }) => comparison.keyOf({ ...node, attrs: { ...node.attrs, comments: null } })).join(),
  )
  if (before === after && !hasOtherHeadings) return withComments(unit.elements, is, scope)
  // They would go with their lines.
  const comments = unit.elements
    .flatMap(element => allNamed(element, 'commentReference'))
    .map(mark => attribute(mark, 'id'))
    .filter(number => !goneComments.has(number))
  if (comments.length) throw new CommentsInWay(comments)
  const nodes = is.map(asInFile)
  const { levels: lowest, title } = nodes.find(({ type }) => type === 'tableOfContents')?.attrs ?? {}
  const headings = scope.context.input.toc.filter(({ level }) => level <= (Number(lowest) || 3))
  const shown = title ? [undefined, ...headings] : headings
  const lines = own.write(nodes, rooms.scopeAt(is[0], scope))
  const isWhole = lines.length === shown.length
  const written = lines.map((line, i) => {
    const level = (isWhole && shown[i]?.level) || 0
    const model = unit.elements.find(
      one => own.nameOf(valueIn(child(one, 'pPr'), 'pStyle')) === `toc ${level}`,
    )
    const settings = model && ends.moved(child(model, 'pPr'), was[0], is[0])
    if (!settings) return line
    const isSpread = allNamed(without(model, 'pPr'), 'tab').length > 1
    const content = elementsIn(isSpread ? withNumberApart(line) : line).filter(({ local }) => local !== 'pPr')
    const isRtl = isOn(child(child(line, 'pPr'), 'bidi'))
    const side = isRtl ? '<w:bidi/>' : own.isRtl(valueIn(settings, 'pStyle')) ? '<w:bidi w:val="0"/>' : ''
    const turned = withElements(without(settings, 'sectPr'), { bidi: side }, PARAGRAPH_ORDER)
    return { ...line, children: [turned, ...content] }
  })
  const now = withEndBelow(written, unit.elements.at(-1)!)
  const hadLinks = unit.elements.some(element => allNamed(element, 'hyperlink').length > 0)
  if (hadLinks && isWhole) links.add(now.flatMap((line, i) => (shown[i] ? [[line, shown[i]]] : [])))
  return now
}

/** Word ends the field of contents in an empty line below them, which stays there. */
function withEndBelow(lines: readonly XmlElement[], below: XmlElement): XmlElement[] {
  const isEnd = (one: XmlElement) => {
    const marks = allNamed(one, 'fldChar').map(mark => attribute(mark, 'fldCharType'))
    return marks.length > 0 && marks.every(type => type === 'end') // a line's own number may be a whole field
  }
  const content = elementsIn(below).filter(({ local }) => local !== 'pPr')
  const end = lines.at(-1)?.children.at(-1)
  if (!end || typeof end === 'string' || !isEnd(end) || !content.every(isEnd) || !content.length)
    return [...lines]
  const last = { ...lines.at(-1)!, children: lines.at(-1)!.children.slice(0, -1) }
  return [...lines.slice(0, -1), last, below]
}

/** Those that are new, or other ones than in the file, stand on the first line. */
function withComments(
  [first, ...others]: XmlElement[],
  now: readonly Line[],
  { comments }: Scope,
): XmlElement[] {
  const node = now.find(({ node }) => node.type === 'tableOfContents')?.node
  if (!comments || !node) return [first, ...others]
  const [opening, closing] = [comments.opening(node), comments.closing(node)].map(elementsFrom)
  const settings = elementsIn(first).filter(({ local }) => local === 'pPr')
  const content = elementsIn(first).filter(({ local }) => local !== 'pPr')
  return [{ ...first, children: [...settings, ...opening, ...content, ...closing] }, ...others]
}

/** One with another style is a new table. */
function table(block: ChangedBlock, tools: BlockTools): XmlElement[] {
  const { own, scope, goneComments, tables, rooms } = tools
  const [element] = block.unit.elements
  const [before, after] = [block.lines, block.now].map(([line]) => asInFile(line))
  const room = rooms.of(block.lines[0], block.now[0])
  try {
    return [tables.changed(element, before, after, room)]
  } catch (error) {
    if (!(error instanceof Unpatchable)) throw error
    const numbers = allNamed(element, 'commentReference').map(mark => attribute(mark, 'id'))
    const staying = numbers.filter(number => !goneComments.has(number))
    if (staying.length) throw new CommentsInWay(staying)
    for (const name of unseenIn(element, tools.sources)) own.gone.add(name)
    const there = { ...rooms.scopeAt(block.now[0], scope), isInner: block.isInner }
    const [now] = own.write([after], there)
    return [now, ...removed(block, goneComments)] // the file has a paragraph after it where it needs one
  }
}

/** Arabic names of what a table of the file has beside what is shown here of it. */
function unseenIn(table: XmlElement, sources: Sources): string[] {
  const isShown = (shape: XmlElement) => sources.isShown(shape) || allNamed(shape, 'txbxContent').length > 0
  const shapes = allNamed(table, 'r')
    .flatMap(elementsIn)
    .filter(one => SHAPES.includes(one.local) && !isShown(one))
  return [
    ...(shapes.length ? [shapesNamed(shapes.length)] : []),
    ...(allNamed(table, 'ffData').length ? [LIMITS.controls] : []),
  ]
}
const SHAPES = ['drawing', 'pict', 'object', 'AlternateContent']

function control({ unit, lines, now }: ChangedBlock, { comparison, sources, holder }: BlockTools) {
  const [before, after] = [lines, now].map(([line]) => asInFile(line))
  const inner = sources.holders.get(before)
  if (!inner || comparison.shellOf(before) !== comparison.shellOf(after)) throw new Unpatchable('a control')
  const changed = holder(inner, before.content ?? [], after.content ?? [])
  return [withoutBinding(withReplaced(unit.elements[0], new Map([[inner, changed]])))]
}

/** Its first letter gets a paragraph of its own. */
function withNewCap(block: ChangedBlock, tools: BlockTools): XmlElement[] {
  const [{ node, ...line }, ...others] = block.now
  const { dropCap: _dropCap, dropLines: _dropLines, ...attrs } = node.attrs ?? {}
  const plain = (content: NodeJson[] = []) =>
    paragraph({ ...block, now: [{ ...line, node: { ...node, attrs, content } }, ...others] }, tools)
  const letters = node.content?.find(({ type }) => type !== 'bookmark')
  const first = { ...node, content: letters ? [letters] : [] }
  const [cap] = tools.own.write([first], { ...tools.scope, comments: undefined, isInner: block.isInner })
  if (!child(child(cap, 'pPr'), 'framePr')) return plain(node.content) // it begins with no letter
  return [cap, ...plain(divided(node.content ?? [], textIn(cap).length)[1])]
}

function paragraphs(block: ChangedBlock, tools: BlockTools): XmlElement[] {
  if (block.unit.elements.length > 1) throw new Unpatchable('a field over several paragraphs')
  return paragraph(block, tools)
}

/** With the boxes that stand in it. */
function paragraph(block: ChangedBlock, tools: BlockTools): XmlElement[] {
  const { unit, lines, now, isInner } = block
  if (now[0].node.attrs?.dropCap) return withNewCap(block, tools)
  const [element] = unit.elements
  const text = textsIn(
    lines,
    now.filter(({ node }) => node.type !== GONE),
  )
  const source = { unit, paragraph: element, nodes: lines.map(asInFile), isInner }
  const content = tools.text.changed(source, text)
  if (!content) throw new Unpatchable('text from nowhere')
  const { boxes, drawn } = changedBoxes(block, tools)
  const settled = tools.paragraphs.changed(element, content, block, now)
  const changed = boxes.size ? withBoxes(settled, boxes) : settled
  const whole = drawn.length ? { ...changed, children: [...changed.children, ...drawn] } : changed
  return withEndApart(whole, text, tools.scope)
}

/** A paragraph mark says one thing: a section's end that was inserted or deleted without the line gets a paragraph of its own. */
function withEndApart(paragraph: XmlElement, nodes: readonly NodeJson[], scope: Scope): XmlElement[] {
  const settings = child(paragraph, 'pPr')
  const section = child(settings, 'sectPr')
  const line = nodes.find(({ type }) => type === 'paragraph' || type === 'heading')
  const end = nodes.find(({ type }) => type === 'sectionBreak')
  const trackBlock = end?.attrs?.trackBlock ?? null
  if (!settings || !section || !line || !end || (line.attrs?.trackBlock ?? null) === trackBlock)
    return [paragraph]
  const children = paragraph.children.map(one => (one === settings ? without(settings, 'sectPr') : one))
  const own = sectionEnd({ properties: elementXml(section), trackBlock }, scope)
  return [{ ...paragraph, children }, ...elementsFrom(own)]
}

/** What is in the boxes of a paragraph now. In another place or size one is drawn anew, in the same paragraph. */
function changedBoxes(
  { lines, now, isInner }: ChangedBlock,
  { comparison, sources, own, scope, holder }: BlockTools,
): { boxes: Replaced; drawn: XmlElement[] } {
  const boxes: Replaced = new Map()
  const drawn: XmlElement[] = []
  lines.forEach(({ node: was }, i) => {
    const { node: is } = now[i]
    if (was.type !== 'textBox' || comparison.keyOf(was) === comparison.keyOf(is)) return
    const box = sources.holders.get(was)
    if (!box) throw new Unpatchable('a box')
    const isGone = is.type === GONE
    const isSame = !isGone && comparison.shellOf(was) === comparison.shellOf(is)
    boxes.set(box, isSame ? [holder(box, was.content ?? [], is.content ?? [])] : [])
    if (!isSame && !isGone) drawn.push(...runsIn(own.write([is], { ...scope, isInner })))
  })
  return { boxes, drawn }
}

const runsIn = (paragraphs: readonly XmlElement[]) =>
  paragraphs.flatMap(elementsIn).filter(({ local }) => local !== 'pPr')

/** A line of contents whose number stands at a tab stop of its own. */
function withNumberApart(line: XmlElement): XmlElement {
  const number = /(<w:t\b[^>]*>)([^<\s]*\p{N}[^<\s]*) /u
  return elementsFrom(elementXml(line).replace(number, '$1$2</w:t><w:tab/>$1'))[0]
}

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

const EDGES: Record<string, string> = {
  bookmarkStart: 'bookmarkEnd',
  permStart: 'permEnd',
}

/** What stays of a block that was deleted, whatever its kind: what began or ends in another paragraph. */
export function removed({ unit: { elements } }: Block, goneComments: ReadonlySet<string>): XmlElement[] {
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
