// The blocks of a Word file: paragraphs with their settings, lists, tables, and what several paragraphs make together.
import { append } from '../../../../../../common/longLists'
import { attribute, elementsIn, textIn, type XmlElement } from '../../../../office'
import { commentsAttribute, commentsOn } from '../../../schema/commented'
import type { MarkJson, NodeJson } from '../../../schema/json'
import { LOCKABLE } from '../../../schema/locks'
import { textOf } from '../../cssTerms'
import { LIST_STEP } from '../../numbers'
import { TASK_MARKS, TASK_STEP } from '../names'
import { allNamed, child, type Element, isTrue, valueIn } from './elements'
import { tableSpecFor } from './fields'
import { isOfForm, isOpenInForm, LOCKS, notePrompt } from './formControls'
import { readRange } from './inline'
import { sameMarks } from './marks'
import type { ListInfo, ListKind } from './numbering'
import { isEmpty, type Paragraph, paragraphNodes, type Role } from './paragraph'
import { DEEPEST, inside, type OpenTable, type Place, type Reading } from './reading'
import { marksLike } from './revisions'
import type { Unit } from './sources'
import { tableNode } from './tables'

type Attrs = Record<string, any>

/** The content of a cell, a box or another container inside the text; `place` is what is other in it. */
export function readInner(container: XmlElement, reading: Reading, place: Partial<Place>): NodeJson[] {
  const depth = reading.place.depth + 1
  if (depth > DEEPEST) return plainParagraphs(container)
  return inside(reading, { ...place, depth }, () => readBlocks(container, reading))
}

function plainParagraphs(container: XmlElement): NodeJson[] {
  const texts = allNamed(container, 'p').map(p => allNamed(p, 't').map(textIn).join(''))
  return texts.filter(text => text).map(text => ({ type: 'paragraph', content: [{ type: 'text', text }] }))
}

export function readBlocks(container: XmlElement, reading: Reading): NodeJson[] {
  const reader = new BlockReader(reading)
  reader.read(container)
  return reader.finish()
}

interface OpenList {
  node: NodeJson
  count: string
  kind: ListKind
  number: number // of its last item
  indent: number // px, of its text
}

interface DropCap {
  attrs: Attrs
  content: NodeJson[]
}

/** Between two paragraphs, such an element parts nothing. */
const RANGE_MARK = /(?:Start|End)$|^proofErr$/

const WRAPPERS = ['customXml', 'smartTag', 'ins', 'del', 'moveFrom', 'moveTo', 'sdtContent']

class BlockReader {
  private readonly out: NodeJson[] = []
  /** The outermost first. */
  private lists: OpenList[] = []
  private topLevel = 0 // that of the outermost list in the file
  /** Those that the last block, a table or heading, may stand in. */
  private listsAround: OpenList[] = []
  private dropCap: DropCap | null = null
  /** The last block, when it may be the title of contents. */
  private tocTitle: NodeJson | null = null
  /** A field without an end was found here: others are not looked for to the end of a long text each. */
  private isBroken = false
  /** Of elements that the next one belongs to as well. */
  private unit: Unit | null = null

  constructor(private readonly reading: Reading) {}

  read(container: XmlElement): void {
    const elements = elementsIn(container)
    const blocks = elements.filter(({ local }) => !RANGE_MARK.test(local))
    let next = 0 // of the blocks
    let tableEnd = -1
    elements.forEach((element, i) => {
      if (!this.reading.place.table && element.local === 'p') tableEnd = this.openTable(elements, i)
      const before = blocks[next - 1]
      if (element === blocks[next]) next++
      this.readOne(element, [before, blocks[next]])
      if (i === tableEnd) this.reading.place.table = null
      if (!this.reading.place.table && !this.dropCap) this.unit = null
    })
  }

  private noteSource(element: XmlElement, nodes: readonly NodeJson[]): void {
    if (!this.reading.place.sources) return
    this.unit ??= { elements: [], base: this.reading.place.base }
    this.unit.elements.push(element)
    this.reading.place.sources.addUnit(this.unit, nodes)
  }

  finish(): NodeJson[] {
    // A letter in a frame of its own, after which no paragraph came.
    if (this.dropCap) this.out.push({ type: 'paragraph', content: this.dropCap.content })
    return this.out
  }

  private readOne(element: XmlElement, neighbours: readonly Element[]): void {
    const { reading } = this
    if (element.local === 'p') {
      const paragraph = paragraphNodes(element, neighbours, reading)
      if (!paragraph.nodes.length) return // hidden
      this.noteSource(element, paragraph.nodes)
      this.add(paragraph)
    } else if (element.local === 'tbl') this.addTable(element)
    else if (element.local === 'sdt') this.addControl(element)
    else if (WRAPPERS.includes(element.local)) this.read(element)
    else if (element.local === 'AlternateContent') {
      const form = child(element, 'Choice') ?? child(element, 'Fallback')
      if (form && allNamed(form, 'p').length) this.read(form)
      else reading.skipped.shapes++
    } else if (element.local === 'altChunk') {
      reading.limits.add('otherFiles')
    } else if (!readRange(element, reading) && element.local === 'bookmarkStart')
      reading.bookmarks.push(element)
  }

  private addBlocks(nodes: readonly NodeJson[]): void {
    this.lists = []
    this.listsAround = []
    const title = this.tocTitle
    this.tocTitle = null
    if (title && nodes[0]?.type === 'tableOfContents') {
      this.out.pop()
      const comments = commentsAttribute((title.content ?? []).flatMap(commentsOn))
      nodes[0].attrs = { ...nodes[0].attrs, title: textOf(title), ...(comments && { comments }) }
      this.reading.place.sources?.joinUnits(title, nodes[0])
    }
    append(this.out, nodes)
  }

  private addTable(element: XmlElement): void {
    const isDeep = this.reading.place.depth >= DEEPEST
    const table = isDeep ? null : tableNode(element, this.reading)
    if (isDeep) this.addBlocks(plainParagraphs(element))
    else if (table) {
      this.noteSource(element, [table])
      const { lists } = this
      this.addBlocks([table])
      this.listsAround = lists
    }
  }

  /** Only a control of this program's own stays one: Word uses them for much that is no form. */
  private addControl(element: XmlElement): void {
    const holder = child(element, 'sdtContent') ?? element
    const isOpen = this.reading.place.isOpen || (this.reading.isForm && isOpenInForm(element))
    const content = inside(this.reading, { isOpen }, () => readBlocks(holder, this.reading))
    if (isOpen) notePrompt(element, content)
    const properties = child(element, 'sdtPr')
    const isRepeating = child(properties, 'repeatingSection')
    const isKept =
      this.reading.dialect.keepsControls &&
      (isRepeating || child(properties, 'richText')) &&
      content.length > 0 &&
      !content.some(({ type }) => TOP_ONLY.includes(type))
    const attrs = {
      kind: isRepeating ? 'repeat' : 'rich',
      title: valueIn(properties, 'alias'),
      tag: valueIn(properties, 'tag'),
      lockDelete: /^sdt/.test(valueIn(properties, 'lock')),
    }
    if (!isKept && isOfForm(element) && content.length) this.reading.limits.add('controls')
    const locked = isKept ? undefined : LOCKS[valueIn(properties, 'lock')]
    if (locked)
      for (const node of content) if (LOCKABLE.includes(node.type)) node.attrs = { ...node.attrs, locked }
    const control = { type: 'controlBlock', attrs, content }
    if (isKept) {
      this.noteSource(element, [control])
      this.reading.place.sources?.holders.set(control, holder)
    }
    this.addBlocks(isKept ? [control] : content)
  }

  private add(paragraph: Paragraph): void {
    const { table } = this.reading.place
    const { list, role } = paragraph
    let { nodes } = paragraph
    if (table) {
      nodes = nodes.filter(node => !isEmpty(node))
      if (table.spec.kind !== 'toc') for (const node of nodes) markRow(node, table.gen)
      if (nodes.length) this.addBlocks(nodes)
      return
    }
    const [first] = nodes
    const cap = first && dropCapOf(first)
    if (cap) {
      this.dropCap = cap
      return
    }
    if (this.dropCap && first?.content) {
      first.attrs = { ...first.attrs, ...this.dropCap.attrs }
      const isBold = first.content[0]?.marks?.some(({ type }) => type === 'bold')
      // This program shows every such letter bold.
      const letter =
        this.reading.dialect.hasBoldCaps && !isBold ? withoutBold(this.dropCap.content) : this.dropCap.content
      first.content = joined([...letter, ...first.content])
      this.dropCap = null
    }
    const isItem =
      (first?.type === 'paragraph' || (first?.type === 'textBox' && role === 'listContinue')) &&
      nodes.slice(1).every(({ type }) => type === 'paragraph' || type === 'textBox')
    const start = nodes.findIndex(({ type }) => type === 'paragraph')
    if (list && start >= 0) this.addItem(paragraph, list, start)
    else if (!role || !isItem || !this.addRole(role, paragraph)) {
      const { lists } = this
      this.addBlocks(besideText(nodes))
      if (first?.type === 'heading' && nodes.length === 1) this.listsAround = lists
    }
  }

  /** Breaks in the same paragraph stand before and after the item. */
  private addItem({ nodes, numberLook }: Paragraph, list: ListInfo, start: number): void {
    const end = nodes.findIndex(({ type }, i) => i > start && type !== 'paragraph' && type !== 'textBox')
    const item = nodes.slice(start, end < 0 ? undefined : end)
    if (start) this.addBlocks(nodes.slice(0, start))
    if (this.reading.dialect.warns) noteLimits(this.reading, list)
    const attrs = numberLook && { numberLook }
    this.pushListItem(list, { type: 'listItem', ...(attrs && { attrs }), content: item })
    if (end > 0) this.addBlocks(nodes.slice(end))
  }

  /** False when the paragraph does not hold what its style promises. */
  private addRole(role: Role, { nodes, indent }: Paragraph): boolean {
    const [first, ...rest] = nodes
    const own =
      first.type === 'textBox'
        ? first
        : { ...first, attrs: { ...first.attrs, indent: undefined, indentRight: undefined } }
    if (this.unit) this.reading.place.sources?.addUnit(this.unit, [own])
    switch (role) {
      case 'quote':
        return this.addQuote([own, ...rest])
      case 'code':
        return !rest.length && this.addCode(first)
      case 'rule':
        return this.addRule(first)
      case 'tocTitle':
        return this.addTocTitle(nodes)
      case 'task':
        return this.addTask(own, rest, indent)
      case 'listContinue':
        return this.continueItem([own, ...rest], indent)
    }
  }

  /** What the next paragraph may go on with. */
  private get last(): NodeJson | undefined {
    return this.lists.length ? undefined : this.out.at(-1)
  }

  private addQuote(content: readonly NodeJson[]): true {
    const { last } = this
    const quote = last?.type === 'blockquote' ? last : { type: 'blockquote', content: [] }
    if (quote !== last) this.addBlocks([quote])
    quote.content!.push(...content)
    return true
  }

  private addCode(paragraph: NodeJson): boolean {
    // Other programs' files set letters and whole pages of forms in this style.
    const line = this.reading.dialect.stylesNameBlocks && codeLine(paragraph)
    if (!line) return false
    const { last, unit } = this
    const { sources } = this.reading.place
    const { trackBlock } = paragraph.attrs ?? {}
    if (last?.type === 'codeBlock') {
      const marks = marksLike(last.attrs?.trackBlock)
      const lineBreak = { type: 'text', text: '\n', ...(marks.length && { marks }) }
      last.content = joined([...(last.content ?? []), lineBreak, ...line])
      last.attrs = { ...last.attrs, trackBlock }
      if (unit) sources?.addTo(last, unit)
      return true
    }
    const code = {
      type: 'codeBlock',
      ...(trackBlock && { attrs: { trackBlock } }),
      ...(line.length && { content: line }),
    }
    this.addBlocks([code])
    if (unit) sources?.addUnit(unit, [code])
    return true
  }

  private addRule({ attrs, content }: NodeJson): boolean {
    if (content?.length) return false
    const { trackBlock } = attrs ?? {}
    this.addBlocks([{ type: 'horizontalRule', ...(trackBlock && { attrs: { trackBlock } }) }])
    return true
  }

  private addTocTitle(nodes: readonly NodeJson[]): boolean {
    if (!this.reading.dialect.stylesNameBlocks) return false
    this.addBlocks(nodes)
    this.tocTitle = nodes[0]
    return true
  }

  private addTask(paragraph: NodeJson, rest: readonly NodeJson[], indent: number): boolean {
    const [mark, ...others] = paragraph.content ?? []
    const text = mark?.text ?? ''
    const checked = text.startsWith(TASK_MARKS.done)
    if (!checked && !text.startsWith(TASK_MARKS.open)) return false
    const words = text.slice(TASK_MARKS.done.length)
    paragraph.content = [...(words ? [{ ...mark, text: words }] : []), ...others]
    const level = Math.min(8, Math.max(0, Math.round(indent / TASK_STEP) - 1))
    const content = [paragraph, ...rest]
    this.pushListItem({ ...TASKS, level }, { type: 'taskItem', attrs: { checked }, content })
    return true
  }

  /** Puts more text into the last item of the list that is indented like it. */
  private continueItem(nodes: NodeJson[], indent: number): boolean {
    const { stylesNameBlocks } = this.reading.dialect
    const isBehindTable = this.out.at(-1)?.type === 'table' && this.listsAround.length > 0
    const isTableEnd = stylesNameBlocks && isEmpty(nodes[0]) && isBehindTable
    if (isTableEnd) this.lists = this.listsAround
    const isAbove = (list: OpenList) => list.indent < indent + SAME_INDENT
    this.takeHeading(this.listsAround.findLastIndex(isAbove) + 1)
    if (!this.lists.length) return false
    const holder = this.lists.findLastIndex(isAbove)
    this.lists.length = Math.max(0, holder) + 1
    const room = this.reading.textWidth - this.lists.length * LIST_STEP
    const item = this.lists.at(-1)!.node.content!.at(-1)!
    item.content!.push(...(isTableEnd ? [fittedTable(this.out.pop()!, room)] : nodes))
    return true
  }

  /** In this program's own files, a heading before what only an item can hold stands in that item too. */
  private takeHeading(level: number): void {
    const around = this.listsAround.slice(0, level)
    const isHeading = this.out.at(-1)?.type === 'heading'
    if (this.lists.length || !around.length || !isHeading || this.reading.dialect.listsGoOn) return
    around.at(-1)!.node.content!.at(-1)!.content!.push(this.out.pop()!)
    this.lists = around
  }

  /** What goes on below a level that stands before other text, or leaves one out, begins a list of its own: nothing is there to hold it. */
  private pushListItem(given: ListPlace, item: NodeJson): void {
    this.takeHeading(given.level)
    const beginsAnywhere = this.reading.dialect.listsGoOn
    const skipsLevel = given.level > this.topLevel + this.lists.length
    if (given.level < this.topLevel || (skipsLevel && beginsAnywhere)) this.lists = []
    if (!this.lists.length) this.topLevel = beginsAnywhere || given.kind !== 'taskList' ? given.level : 0
    const info = { ...given, level: given.level - this.topLevel }
    const { level, kind, count, number } = info
    this.lists.length = Math.min(this.lists.length, level + 1)
    const inner = this.lists[level]
    const goesOn =
      inner?.kind === kind &&
      (level > 0 || inner.count === count) &&
      (kind !== 'orderedList' || number === inner.number + 1)
    if (inner && !goesOn) this.lists.pop()
    while (this.lists.length <= level) this.openList(info)
    const list = this.lists[level]
    list.number = number
    list.node.content!.push(item)
  }

  private openList({ level, kind, count, number, para, styleIn, bareFrom, under }: ListPlace): void {
    const isOwn = this.lists.length === level // not one that only holds it
    const around = this.lists.at(-1)
    const listStyle = isOwn ? styleIn(this.lists.map(({ node }) => node)) : null
    const attrs = {
      // It goes on below a level that stands before other text.
      ...(!around &&
        this.topLevel && {
          indent: Math.max(0, Math.round((para.indent ?? (this.topLevel + 1) * LIST_STEP) - LIST_STEP)),
        }),
      ...(!around && this.topLevel && listStyle === 'multilevel' && under && { under }),
      ...(isOwn && kind === 'orderedList' && number !== 1 && { start: number }),
      ...(listStyle && { listStyle }),
      ...((listStyle === 'decimal' || listStyle === 'multilevel') && bareFrom !== null && { bareFrom }),
    }
    const node: NodeJson = { type: kind, ...(Object.keys(attrs).length && { attrs }), content: [] }
    if (around) {
      const items = around.node.content!
      if (!items.length) items.push(emptyItem(around.kind))
      items.at(-1)!.content!.push(node)
    } else this.out.push(node)
    const step = kind === 'taskList' ? TASK_STEP : LIST_STEP
    const indent = (isOwn && para.indent) || step * (this.lists.length + 1)
    this.lists.push({ node, count, kind, number: number - 1, indent })
  }

  /**
   * Contents that list lines without a heading in the text are made of something else, and their lines stay as they are, also
   * once somebody has written a heading.
   */
  private isOfOther(begin: XmlElement, line: XmlElement): boolean {
    const { otherContents, formerOthers, headings } = this.reading
    const isOther = formerOthers ? formerOthers.has(begin) : !headings.areThere && isOfContents(line)
    if (isOther) otherContents.add(begin)
    return isOther || isLocked(begin)
  }

  /** The place of the paragraph in which the table ends whose field begins here; -1 when none does. */
  private openTable(elements: readonly XmlElement[], start: number): number {
    if (this.isBroken) return -1
    const table = fieldOfTable(elements[start])
    if (!table || (table.spec.kind === 'toc' && this.isOfOther(table.begin, elements[start]))) return -1
    let depth = 0
    let isInside = false
    for (let i = start; i < elements.length; i++) {
      for (const mark of fieldMarks(elements[i])) {
        isInside ||= mark === table.begin
        if (!isInside) continue
        const type = attribute(mark, 'fldCharType')
        if (type === 'begin') depth++
        if (type !== 'end' || --depth) continue
        const made = isLocked(table.begin) && { made: '' } // its owner has locked it
        const gen = table.spec.kind === 'toc' ? '' : JSON.stringify({ ...table.spec, ...made })
        this.reading.place.table = { ...table, gen, end: mark, isMuted: false }
        return i
      }
    }
    this.isBroken = true
    return -1
  }
}

/** What a list is made of when its first item comes. */
type ListPlace = Pick<
  ListInfo,
  'count' | 'level' | 'kind' | 'number' | 'para' | 'styleIn' | 'bareFrom' | 'under'
>

const TASKS: Omit<ListPlace, 'level'> = {
  count: 'task',
  kind: 'taskList',
  number: 1,
  para: {},
  styleIn: () => null,
  bareFrom: null,
  under: '',
}

/** Blocks that only the document itself may hold. */
const TOP_ONLY = ['pageBreak', 'columnBreak', 'sectionBreak', 'tableOfContents']

const SAME_INDENT = 4 // px: less is the same level

/** In a list there is less room than the file's table has. */
function fittedTable(table: NodeJson, room: number): NodeJson {
  const widths = table.content?.[0].content?.flatMap(({ attrs }) => attrs?.colwidth ?? []) ?? []
  const scale = room / widths.reduce((sum, width) => sum + width, 0)
  if (scale < 1) {
    for (const { attrs } of table.content!.flatMap(({ content = [] }) => content))
      if (attrs?.colwidth) attrs.colwidth = attrs.colwidth.map((width: number) => Math.floor(width * scale))
  }
  return table
}

const emptyItem = (kind: ListKind): NodeJson => ({
  type: kind === 'taskList' ? 'taskItem' : 'listItem',
  content: [{ type: 'paragraph' }],
})

function markRow(node: NodeJson, gen: string): void {
  if (node.type === 'paragraph' || node.type === 'heading') node.attrs = { ...node.attrs, gen }
}

/** Boxes at a side stand before their paragraph, whose first line begins beside them. */
function besideText(nodes: readonly NodeJson[]): readonly NodeJson[] {
  const isBeside = ({ type, attrs }: NodeJson) => type === 'textBox' && attrs?.float !== 'none'
  const text = nodes.findIndex(({ type }) => type === 'paragraph' || type === 'heading')
  if (text < 0 || !nodes.some(isBeside)) return nodes
  return [
    ...nodes.slice(0, text),
    ...nodes.filter(isBeside),
    ...nodes.slice(text).filter(node => !isBeside(node)),
  ]
}

const withoutBold = (nodes: readonly NodeJson[]): NodeJson[] =>
  nodes.map(({ marks, ...node }) => {
    const others = marks?.filter(({ type }) => type !== 'bold') ?? []
    return { ...node, ...(others.length && { marks: others }) }
  })

/** Neighbouring texts with the same marks as one. */
function joined(nodes: readonly NodeJson[]): NodeJson[] {
  const result: NodeJson[] = []
  for (const node of nodes) {
    const last = result.at(-1)
    if (node.type === 'text' && last?.type === 'text' && sameMarks(last.marks, node.marks)) {
      result[result.length - 1] = { ...last, text: `${last.text}${node.text}` }
    } else result.push(node)
  }
  return result
}

const CODE_MARKS = ['insertion', 'deletion', 'comment', 'editException', 'proofLanguage']

/** Null for a line that has more than plain letters. */
function codeLine({ content = [] }: NodeJson): NodeJson[] | null {
  const line: NodeJson[] = []
  for (const { type, text, marks = [] } of content) {
    const kept = marks.filter(mark => mark.type !== 'textStyle')
    const letters = type === 'hardBreak' ? '\n' : text
    if (!letters || kept.some(mark => !CODE_MARKS.includes(mark.type))) return null
    line.push({ type: 'text', text: letters, ...(kept.length && { marks: kept }) })
  }
  return joined(line)
}

/** What may stand between a paragraph and the marks of its fields. */
const FIELD_HOLDERS = new Set([
  ...['r', 'hyperlink', 'fldSimple', 'ins', 'del', 'moveFrom', 'moveTo', 'sdt', 'sdtContent'],
  ...['smartTag', 'customXml', 'dir', 'bdo', 'p', 'tbl', 'tr', 'tc'],
])

const CODES = ['instrText', 'delInstrText']

function fieldMarks(element: XmlElement, found: XmlElement[] = []): XmlElement[] {
  for (const inner of element.children) {
    if (typeof inner === 'string') continue
    if (inner.local === 'fldChar' || CODES.includes(inner.local)) found.push(inner)
    else if (FIELD_HOLDERS.has(inner.local)) fieldMarks(inner, found)
  }
  return found
}

const isLocked = (begin: XmlElement) => isTrue(attribute(begin, 'fldLock'))

/** It leads to a place or names its page, as the words in place of all lines do not. */
const isOfContents = (line: XmlElement): boolean =>
  ['hyperlink', 'tab', 'ptab'].some(name => allNamed(line, name).length) ||
  /\p{Nd}\s*$/u.test(allNamed(line, 't').map(textIn).join(''))

/** The first field in a paragraph that makes a table, with the mark that it begins at. */
function fieldOfTable(p: XmlElement): Pick<OpenTable, 'spec' | 'begin'> | null {
  let begin: XmlElement | null = null
  let code = ''
  for (const mark of fieldMarks(p)) {
    if (CODES.includes(mark.local)) {
      code += textIn(mark)
      continue
    }
    const spec = begin && tableSpecFor(code)
    if (begin && spec) return { spec, begin }
    begin = attribute(mark, 'fldCharType') === 'begin' ? mark : null
    code = ''
  }
  const spec = begin && tableSpecFor(code)
  return begin && spec ? { spec, begin } : null
}

function dropCapOf(node: NodeJson): DropCap | null {
  const { frame, ...attrs } = node.attrs ?? {}
  if (!frame) return null
  node.attrs = attrs
  // Its size follows from the lines that it takes.
  const content = (node.content ?? []).map(({ marks, ...letter }) => {
    const kept = (marks ?? []).flatMap((mark): MarkJson[] => {
      const { color, fontFamily } = mark.attrs ?? {}
      if (mark.type !== 'textStyle') return [mark]
      const look = { ...(color && { color }), ...(fontFamily && { fontFamily }) }
      return Object.keys(look).length ? [{ type: 'textStyle', attrs: look }] : []
    })
    return { ...letter, ...(kept.length && { marks: kept }) }
  })
  return { attrs: frame, content }
}

function noteLimits({ limits }: Reading, list: ListInfo): void {
  if (list.kind !== 'orderedList' || list.isShown) return
  limits.add(/\p{L}/u.test(list.label) ? 'labelWords' : 'numberForms')
}
