// The blocks of a document as paragraphs, tables and boxes of a Word file.
import { escapeXml } from '../../../../office'
import { controlPropsXml } from '../../../developer/model/wordControls'
import { tableSpecOf } from '../../../references/model/tables'
import { emptyLookOf, typedLookOf, typedMarksOf } from '../../../schema/emptyLook'
import { readFormerLook, withFormerLook } from '../../../schema/formerLook'
import { marksOf } from '../../../schema/inlineFormat'
import type { MarkJson, NodeJson } from '../../../schema/json'
import { numberLookMarks } from '../../../schema/numberLook'
import { borderLineOf } from '../../../schema/paragraphs'
import { promptStart } from '../../../schema/prompts'
import { contentsSide, ownSide } from '../../../schema/sides'
import { type TabStop, tabStopsOf } from '../../../schema/tabStops'
import { wordStyleId } from '../../../styles/model'
import { CODE_FONT, hexColor, isRtl, mostlyRtl, startsRtl, textOf } from '../../cssTerms'
import { largeLetter } from '../../firstLines'
import {
  fullStyle,
  LIST_STEP,
  levelApart,
  NUMBERS,
  numberForm,
  styleParts,
  withShownMarks,
} from '../../numbers'
import { heightsInBox, roomInBox } from '../../pictures'
import { headingsFor } from '../../plain'
import type { Section } from '../../sections'
import {
  capStyleId,
  EMPTY_TOC,
  PARAGRAPH_STYLES,
  type ParagraphStyle,
  rolledStyleId,
  TASK_MARKS,
  TASK_STEP,
} from '../names'
import { type DocxWriteContext, type Scope, unlessHidden } from './context'
import { closeField, fieldLanguage, fieldStartXml, runXml, tableInstruction, textRun } from './fields'
import { bookmarked, inlineRuns, type Piece, partedPieces, withSides } from './inline'
import {
  alignment,
  BOLD,
  fill,
  fonts,
  type Props,
  paragraphProps,
  runOptions,
  runProps,
  sizes,
  UNALIGNED,
  value,
} from './props'
import { isHiddenMark, leadingMarks, titleStart } from './references'
import { blockRevisionOf, blockRevisionXml, formerSettings, revisedBlockXml } from './revisions'
import { tableBlock } from './tables'

const TWIPS = 15 // per px
export const twips = (px: unknown) => Math.round((Number(px) || 0) * TWIPS)

type Attrs = Record<string, any>

/** What a paragraph gets beside its own settings, which `props` goes before. */
export interface Extra {
  props?: Props
  before?: string // finished runs
  after?: string
  sectPr?: string
  /** The look of all its runs. */
  look?: Props
  /** A list that must not grow together with the one before it. */
  isApart?: boolean
  /** Another list comes next. */
  isBeforeList?: boolean
  /** What it belongs to, told by the style in `props`. */
  role?: ParagraphStyle
}

const LEADERS: Record<string, string> = { dot: 'dot', dash: 'hyphen', line: 'underscore', none: 'none' }
const FIRST_CONTROL = 100_000
const LINE = 'w:val="single"'
const LIST = /^(bullet|ordered|task)List$/

/** The end of a section: its properties as an element, and the revision of its break. */
export interface SectionEnd {
  properties: string
  trackBlock?: unknown
}

/** `lead` is put in front of the first paragraph's text, `end` into the last paragraph of a section. */
export function blocksXml(nodes: readonly NodeJson[], scope: Scope, lead = '', end?: SectionEnd): string {
  const out: string[] = []
  const fields = fieldEdges(nodes)
  const last = nodes.at(-1)
  // An empty last paragraph would be taken for the break alone, and the revision of its mark for that of both.
  const isInLast =
    end &&
    last?.content?.length &&
    isText(last) &&
    (last.attrs?.trackBlock ?? null) === (end.trackBlock ?? null)
  nodes.forEach((node, i) => {
    if (isPageEnd(nodes, i) || isColumnStart(nodes, i + 1)) return
    const isLast = i === nodes.length - 1
    const edges = fields.get(node)
    const pageEnd = isPageEnd(nodes, i + 1) ? PAGE_BREAK : ''
    out.push(
      blockXml(node, scope, {
        before: (i === 0 ? lead : '') + (isColumnStart(nodes, i) ? COLUMN_BREAK : '') + (edges?.before ?? ''),
        after: (edges?.after ?? '') + pageEnd,
        sectPr: isLast && isInLast ? end.properties : undefined,
        isApart: nodes[i - 1]?.type === node.type,
        isBeforeList: LIST.test(nodes[i + 1]?.type ?? '') && !levelApart(node) && !levelApart(nodes[i + 1]),
      }),
    )
    if (needsSpacer(node, nodes[i + 1]) && !(isLast && end)) out.push(spacer(node))
  })
  if (end && !isInLast) out.push(sectionEnd(end, scope))
  return out.join('')
}

const PAGE_BREAK = '<w:r><w:br w:type="page"/></w:r>'

/** A break stands in the paragraph before it where it can: one of its own would open a page behind a full one. */
function isPageEnd(nodes: readonly NodeJson[], i: number): boolean {
  const [before, node] = [nodes[i - 1], nodes[i]]
  if (node?.type !== 'pageBreak' || node.attrs?.trackBlock || i === nodes.length - 1) return false
  return before?.type === 'paragraph' && Boolean(before.content?.length) && !before.attrs?.trackBlock
}

const COLUMN_BREAK = '<w:r><w:br w:type="column"/></w:r>'

/** A break stands before the text that it brings to the next column: one of its own would leave an empty line above it. */
function isColumnStart(nodes: readonly NodeJson[], i: number): boolean {
  const [before, node] = [nodes[i - 1], nodes[i]]
  if (before?.type !== 'columnBreak' || before.attrs?.trackBlock || i === 1) return false
  return Boolean(node?.content?.length && isText(node)) && !node.attrs?.dropCap
}

const isText = ({ type }: NodeJson) => type === 'paragraph' || type === 'heading'
const isParagraph = ({ type }: NodeJson) => type !== 'table' && type !== 'controlBlock'

/** Two tables would grow together, and a cell, a note and a page must end in a paragraph. */
export const needsSpacer = (node: NodeJson, next: NodeJson | undefined) =>
  !isParagraph(node) && !(next && isParagraph(next))

const THIN = 'w:before="0" w:after="0" w:line="20" w:lineRule="exact"'

/** Sheets of labels have no room for a line between their tables. */
function spacer(node: NodeJson): string {
  if (!node.content?.[0]?.content?.[0]?.attrs?.cellHeight) {
    return '<w:p><w:pPr><w:spacing w:after="0"/></w:pPr></w:p>'
  }
  return `<w:p><w:pPr><w:spacing ${THIN}/></w:pPr>${runXml('', { props: sizes(2) })}</w:p>`
}

/**
 * LibreOffice loses the headers and footers of all pages up to an index that a section on the same page begins with: a
 * line of 1 pt above it keeps them.
 */
export const lineAbove = ({ kind, nodes: [first] }: Section): string =>
  kind === 'continuous' && tableSpecOf(first?.attrs ?? {})?.kind === 'index'
    ? `<w:p><w:pPr><w:spacing ${THIN}/></w:pPr></w:p>`
    : ''

/** A paragraph for the end alone. */
export function sectionEnd({ properties, trackBlock }: SectionEnd, { context }: Scope): string {
  const revision = blockRevisionXml(context, trackBlock)
  const mark = revision && `<w:rPr>${revision}</w:rPr>`
  return `<w:p><w:pPr><w:spacing ${THIN}/>${mark}${properties}</w:pPr></w:p>`
}

export interface FieldEdges {
  before?: string
  after?: string
}

/** Where the field of each generated table opens and closes. A bibliography's title stays outside. */
export function fieldEdges(nodes: readonly NodeJson[]): Map<NodeJson, FieldEdges> {
  const edges = new Map<NodeJson, FieldEdges>()
  for (let i = 0; i < nodes.length; i++) {
    const spec = tableSpecOf(nodes[i].attrs ?? {})
    if (!spec) continue
    let end = i
    while (end + 1 < nodes.length && tableSpecOf(nodes[end + 1].attrs ?? {})?.id === spec.id) end++
    const start = spec.kind === 'bibliography' && nodes[i].type === 'heading' && end > i ? i + 1 : i
    const instruction = tableInstruction(spec)
    if (instruction) {
      edges.set(nodes[start], { before: fieldStartXml(instruction) })
      edges.set(nodes[end], { ...edges.get(nodes[end]), after: closeField() })
    }
    i = end
  }
  return edges
}

type Block = (node: NodeJson, scope: Scope, extra: Extra) => string

const BLOCKS: Record<string, Block> = {
  paragraph: paragraphXml,
  heading: paragraphXml,
  bulletList: marked,
  orderedList: marked,
  taskList: marked,
  blockquote: quoteXml,
  codeBlock: codeXml,
  horizontalRule: (node, scope) => {
    const border = `<w:bottom ${LINE} w:sz="6" w:space="1" w:color="A0A0A0"/>`
    const look = { pStyle: value(PARAGRAPH_STYLES.rule.id), suppressLineNumbers: '', pBdr: border }
    return paragraph(scope, node, look, '')
  },
  pageBreak: (node, scope) => {
    const run = revisedBlockXml(scope.context, node.attrs?.trackBlock, runXml('<w:br w:type="page"/>'))
    return paragraph(scope, node, { spacing: THIN }, run) // it finds room also under a full page
  },
  columnBreak: (node, scope) => {
    const run = revisedBlockXml(scope.context, node.attrs?.trackBlock, runXml('<w:br w:type="column"/>'))
    return paragraph(scope, node, {}, run)
  },
  tableOfContents: tocXml,
  textBox: (node, scope, extra) =>
    scope.isInner ? blocksXml(node.content ?? [], scope, extra.before) : boxXml(node, scope),
  controlBlock: controlXml,
  table: tableBlock,
}

function blockXml(node: NodeJson, scope: Scope, extra: Extra): string {
  return Object.hasOwn(BLOCKS, node.type) ? BLOCKS[node.type](node, scope, extra) : ''
}

/** Arabic letters have a font of their own; the other one tells how high the empty line is. */
function emptyLookXml(attrs: Attrs = {}): string {
  if (!attrs.emptyLook) return ''
  const height = emptyLookOf(attrs.emptyLook)
  const line: MarkJson = { type: 'textStyle', attrs: { ...height } }
  const { sz: _, rFonts: _font, ...typed } = runOptions(typedMarksOf(attrs.emptyLook))
  const { fontFamily } = typedLookOf(attrs.emptyLook)
  const font = attrs.dir === 'rtl' && fontFamily !== height.fontFamily && fontFamily
  return runProps({ ...runOptions([line]), ...typed, ...(font && { rFonts: `w:cs="${escapeXml(font)}"` }) })
}

/** What the paragraph's mark says: the node's revision and, without text, how high the line is. */
export function markXml({ context }: Scope, { attrs, content }: NodeJson): string {
  const revision = attrs?.trackBlock ? blockRevisionXml(context, attrs.trackBlock) : ''
  return revision + (content?.length ? '' : emptyLookXml(attrs))
}

/** What the mark of a paragraph says, which its number looks like. */
export const numberLookXml = ({ attrs, content }: NodeJson): string =>
  attrs?.numberLook && content?.length ? runProps(runOptions(numberLookMarks(attrs.numberLook))) : ''

/** Text and notes are aligned like Normal; contents, code and the holders of boxes are not. */
const besideText = ({ context, noteOf }: Scope): Props =>
  !noteOf && context.input.layout.namedStyles?.some(({ id, align }) => id === 'p' && align)
    ? { jc: UNALIGNED }
    : {}

/** A finished paragraph. `former` are its settings before a tracked change of its look. */
function paragraph(scope: Scope, node: NodeJson, props: Props, runs: string, former = ''): string {
  const rPr = markXml(scope, node) + numberLookXml(node) + fieldLanguage(node)
  const properties = paragraphProps({ ...besideText(scope), ...props, ...(rPr && { rPr }) })
  const own = properties + former
  return `<w:p>${own && `<w:pPr>${own}</w:pPr>`}${runs}</w:p>`
}

function formerXml(node: NodeJson, scope: Scope, settingsOf: (node: NodeJson) => Props): string {
  const { attrs = {} } = node
  const former = readFormerLook(attrs.formerLook)
  if (!former) return ''
  const was = { ...node, type: former.type, attrs: withFormerLook(attrs, former) }
  return formerSettings(scope.context, former, settingsOf(was))
}

/**
 * Digits of an Arabic line are drawn elsewhere in the font of its letters, which is wider. Where they stand alone, as in a
 * table's column, the room is that of the text's own font.
 */
function digitLook(node: NodeJson, { context }: Scope): Props {
  const { type, attrs } = node
  const isOwn = type === 'paragraph' && !attrs?.namedStyle && !context.prefix
  const isNumber = isOwn && isRtl(node) && /^[^\p{L}]*[0-9][^\p{L}]*$/u.test(textOf(node))
  return isNumber ? { rFonts: `w:cs="${escapeXml(context.font)}"` } : {}
}

function paragraphXml(node: NodeJson, scope: Scope, extra: Extra = {}): string {
  const { attrs = {}, content = [] } = node
  const { before = '', after = '', look = {} } = extra
  const runLook = { ...scope.look, ...digitLook(node, scope), ...look }
  // What stands before the text, as the box of a task, would come behind its first letter.
  const cap = before ? null : dropCapParts(node, scope, runLook)
  const pieces: Piece[] = content.map(child => ({ node: child }))
  if (cap) {
    const first = pieces.find(({ node }) => node.type !== 'bookmark')!
    first.text = first.node.text!.slice(cap.letter.length)
  }
  const settingsOf = (line: NodeJson): Props => ({
    ...paragraphSettings(line, scope),
    ...extra.props,
    ...(extra.role && rolledStyle(line, extra.role, scope)),
  })
  const props = { ...settingsOf(node), ...(extra.sectPr && { sectPr: extra.sectPr }) }
  const sided = withSides(pieces, isRtl(node))
  const runs =
    before + (promptXml(sided, attrs, scope, runLook) ?? targetXml(sided, attrs, scope, runLook)) + after
  return (cap?.xml ?? '') + paragraph(scope, node, props, runs, formerXml(node, scope, settingsOf))
}

/** Its words stand in a control that the first letter typed takes the place of. Null for a line that is no prompt. */
function promptXml(
  pieces: readonly Piece[],
  { prompt, dropCap }: Attrs,
  scope: Scope,
  look: Props,
): string | null {
  const isPlain = pieces.every(({ node }) => node.type === 'text' || node.type === 'bookmark')
  const hasMark = pieces.some(({ node }) => isHiddenMark(node))
  if (!prompt || dropCap || !isPlain || hasMark || prompt !== textOf({ type: '', content: nodesOf(pieces) }))
    return null
  const [label, rest] = partedPieces(pieces, promptStart(prompt))
  const end = rest.findLastIndex(({ node }) => node.type === 'text') + 1
  const words = rest.slice(0, end)
  const [first] = words.filter(({ node }) => node.type === 'text')
  const typed = runProps({ ...look, ...runOptions(marksOf(first.node)) })
  const runs = (some: readonly Piece[]) => inlineRuns(some, scope, look)
  return `${runs(label)}<w:sdt>${promptProperties(scope, typed)}<w:sdtContent>${runs(words)}</w:sdtContent></w:sdt>${runs(rest.slice(end))}`
}

/** With the look of what will be typed there. */
export function promptProperties({ context }: Scope, look = ''): string {
  const id = context.ids.next('control', FIRST_CONTROL)
  return `<w:sdtPr>${look && `<w:rPr>${look}</w:rPr>`}<w:id w:val="${id}"/><w:temporary/><w:showingPlcHdr/></w:sdtPr>`
}

const nodesOf = (pieces: readonly Piece[]) => pieces.map(({ node }) => node)

/** The user's own style stays with a paragraph that another one tells something of. */
function rolledStyle({ attrs = {} }: NodeJson, role: ParagraphStyle, { context }: Scope): Props {
  if (context.prefix || !isNamed(attrs, context)) return {}
  const own = wordStyleId(String(attrs.namedStyle))
  const id = rolledStyleId(own, role)
  context.rolled.set(id, { own, role })
  return { pStyle: value(id) }
}

/** A style that the document lacks would take the paragraph to the other side in LibreOffice. */
const isNamed = ({ namedStyle }: Attrs, { input }: DocxWriteContext) =>
  Boolean(input.layout.namedStyles?.some(({ id }) => id === namedStyle))

/** The hidden bookmark of a cross-reference encloses what the reference shows: of a caption label and number, or the words behind. */
function targetXml(pieces: readonly Piece[], attrs: Attrs, scope: Scope, look: Props): string {
  const content = pieces.map(({ node }) => node)
  const marks = leadingMarks(content)
  const end = titleStart({ type: '', attrs, content }) || pieces.length
  const title = content.findIndex((node, i) => i >= end && isHiddenMark(node))
  const runs = (from: number, to?: number) => inlineRuns(pieces.slice(from, to), scope, look)
  const head = runs(marks.length, end)
  const inner = marks.pop()
  const xml =
    (inner ? bookmarked(scope, inner, head) : head) +
    (title < 0 ? runs(end) : runs(end, title) + targetXml(pieces.slice(title), {}, scope, look))
  return marks.reduceRight((inside, mark) => bookmarked(scope, mark, inside), xml)
}

const HEADING_STYLE = (level: unknown) => {
  const number = Number(level ?? 1)
  return number >= 1 && number <= 6 ? `Heading${number}` : undefined
}

export function paragraphSettings(node: NodeJson, scope: Scope): Props {
  const { type, attrs = {}, content = [] } = node
  const isStyled = isNamed(attrs, scope.context)
  const style =
    type === 'heading'
      ? HEADING_STYLE(attrs.level)
      : isStyled
        ? wordStyleId(String(attrs.namedStyle))
        : attrs.caption
          ? PARAGRAPH_STYLES.caption.id
          : scope.noteOf && PARAGRAPH_STYLES[scope.noteOf].id
  const rtl = isRtl(node)
  const shade = hexColor(attrs.shading)
  const jc = alignment(attrs.textAlign, rtl)
  const spacing = spacingOf(attrs)
  const indent = indentation(attrs)
  const leader = content.find(child => child.type === 'leaderTab')?.attrs?.leader
  const tabs = leader === undefined ? tabStopsOf(attrs.tabStops).map(tabStop).join('') : endTab(scope, leader)
  return {
    ...(style && { pStyle: value(style) }),
    ...(attrs.keepNext != null && { keepNext: attrs.keepNext ? '' : value('0') }),
    ...(attrs.numbered && { numPr: scope.context.numbering.line(attrs) }),
    ...(attrs.keepLines != null && { keepLines: attrs.keepLines ? '' : value('0') }),
    ...(attrs.pageBreakBefore && { pageBreakBefore: '' }),
    ...(attrs.noWidow && { widowControl: value('0') }),
    ...(attrs.suppressLineNumbers && { suppressLineNumbers: '' }),
    ...(BORDERS[attrs.border] && { pBdr: bordersXml(BORDERS[attrs.border], attrs.borderLine) }),
    ...(shade && { shd: fill(shade) }),
    ...(tabs && { tabs }),
    ...(rtl && { bidi: '' }),
    ...(spacing && { spacing }),
    ...(indent && { ind: indent }),
    ...(jc && { jc: value(jc) }),
  }
}

const BORDERS: Record<string, string[]> = {
  box: ['top', 'left', 'bottom', 'right'],
  top: ['top'],
  bottom: ['bottom'],
}
function bordersXml(sides: string[], borderLine: unknown): string {
  const [points, color] = borderLineOf(borderLine)
  const look = `w:sz="${Math.round(points * 8)}" w:space="4" w:color="${color.slice(1)}"`
  return sides.map(side => `<w:${side} ${LINE} ${look}/>`).join('')
}

const endTab = ({ page }: Scope, leader: unknown) =>
  `<w:tab w:val="right" w:leader="${LEADERS[String(leader)] ?? 'dot'}" w:pos="${Math.round(page.textTwips)}"/>`

export const tabStop = ({ at, align, leader }: TabStop) =>
  `<w:tab w:val="${align}"${leader ? ` w:leader="${LEADERS[leader]}"` : ''} w:pos="${twips(at)}"/>`

/** A word where a number belongs would make Word refuse the whole file. */
const isNumber = (setting: unknown): setting is number => Number.isFinite(setting)

function spacingOf({ lineHeight, exactLine, spaceBefore, spaceAfter }: Attrs): string {
  const [points, factor] = String(exactLine ?? '')
    .split('/')
    .map(Number)
  const isExact = points > 0 && factor === lineHeight
  return [
    isNumber(spaceBefore) && `w:before="${twips(spaceBefore)}"`,
    isNumber(spaceAfter) && `w:after="${twips(spaceAfter)}"`,
    isExact
      ? `w:line="${Math.round(points * 20)}" w:lineRule="exact"`
      : isNumber(lineHeight) && `w:line="${Math.round(lineHeight * 240)}" w:lineRule="auto"`,
  ]
    .filter(Boolean)
    .join(' ')
}

function indentation({ indent, indentRight, textIndent }: Attrs): string {
  return [
    isNumber(indent) && `w:start="${twips(indent)}"`, // 0 where it takes away that of the style
    indentRight && `w:end="${twips(indentRight)}"`,
    textIndent > 0 && `w:firstLine="${twips(textIndent)}"`,
    textIndent < 0 && `w:hanging="${-twips(textIndent)}"`,
  ]
    .filter(Boolean)
    .join(' ')
}

const CAP_WIDTH = 230 // twips, of a letter for each line that it takes

/** The first letter in a frame of its own, which the paragraph flows around. */
function dropCapParts(node: NodeJson, scope: Scope, look: Props): { letter: string; xml: string } | null {
  const { attrs = {}, content } = node
  const first = content?.find(({ type }) => type !== 'bookmark')
  if (!attrs.dropCap || first?.type !== 'text' || !first.text) return null
  const lines = Number(attrs.dropLines) || 3
  const letter = largeLetter(first.text)
  if (!letter.trim()) return null
  const rtl = isRtl(node)
  const kind = attrs.dropCap === 'margin' ? 'margin' : 'drop'
  const place = rtl ? 'w:xAlign="right" w:yAlign="top"' : 'w:x="0" w:y="0"'
  const anchored = (to: string) => `w:wrap="around" w:vAnchor="text" w:hAnchor="${to}"`
  const cap = `w:dropCap="${kind}" w:lines="${lines}" ${anchored(kind === 'margin' ? 'page' : 'text')}`
  const { caps } = scope.context
  // LibreOffice counts places in lines from right to left from the other side, and knows the edge of the page alone there.
  const beside = rtl
    ? `${anchored('page')} ${place}`
    : `${anchored('text')} w:x="${-lines * CAP_WIDTH}" w:y="0"`
  const style = capStyleId(kind, lines)
  caps?.set(style, cap)
  const props: Props = {
    ...(caps && { pStyle: value(style) }),
    framePr: !caps ? `${cap} ${place}` : kind === 'margin' ? beside : `${anchored('text')} ${place}`,
    ...(rtl && { bidi: '' }),
    spacing: `w:before="0" w:after="0" w:line="${lines * 276}" w:lineRule="exact"`,
  }
  const run = textRun(letter, {
    props: { ...look, ...runOptions(first.marks), ...BOLD, ...sizes(lines * 26) },
  })
  return { letter, xml: paragraph(scope, { type: 'paragraph' }, props, run) }
}

interface ListPlace {
  level: number
  style: unknown
  /** The numbered list around this one, whose levels it may go on with. */
  around?: { style: string; number: number }
  /** An item of the list around it comes next. */
  isFollowed?: boolean
  isBeforeList?: boolean
  isApart?: boolean
  /** No items of the levels above are around it. */
  isBelow?: boolean
}

const DEEPEST = 8

function marked(list: NodeJson, scope: Scope, { isApart, isBeforeList }: Extra): string {
  const level = levelApart(list)
  const place = { level, isBelow: level > 0, style: null, isApart, isBeforeList }
  return listBlocks(withShownMarks(list), scope, place)
}

interface OpenList {
  level: number
  isTask: boolean
  /** Of the list in the file. */
  number: number
  /** What lists in its items are told. */
  inner: ListPlace
}

function openList(list: NodeJson, { context: { numbering } }: Scope, place: ListPlace): OpenList {
  const level = Math.min(place.level, DEEPEST)
  const style = fullStyle(list, level) ?? place.style
  const inner = { level: place.level + 1, style, isBeforeList: place.isBeforeList }
  // A list inside an item starts anew by itself, and only there can its numbers repeat those of the levels above.
  const isOwn = place.isBelow ? list.attrs?.listStyle !== 'multilevel' : Boolean(list.attrs?.listStyle)
  if (list.type !== 'orderedList') {
    const number = numbering.bullets(style, level, isOwn, place.isApart)
    return { level, isTask: list.type === 'taskList', number, inner }
  }
  const { name } = styleParts(style)
  const numbers = Object.hasOwn(NUMBERS, name) || numberForm(style) ? String(style) : 'decimal'
  const at = Number(list.attrs?.start) || 1
  const goesOn = at === 1 && place.around?.style === numbers && (!isOwn || name === 'multilevel')
  const number =
    (goesOn && place.around!.number) ||
    (place.isBelow
      ? numbering.numbersBelow(numbers, level, isOwn, at, String(list.attrs?.under ?? ''))
      : numbering.numbers(numbers, level, isOwn, at, list.content?.length ?? 0))
  return { level, isTask: false, number, inner: { ...inner, around: { style: numbers, number } } }
}

function listBlocks(list: NodeJson, scope: Scope, place: ListPlace): string {
  const open = openList(list, scope, place)
  const items = list.content ?? []
  return items
    .map((item, i) => itemBlocks(item, scope, open, place.isFollowed || i < items.length - 1))
    .join('')
}

/** The first paragraph of an item has its mark. `isItemFollowed`: another one comes next, here or around the list. */
function itemBlocks(item: NodeJson, scope: Scope, list: OpenList, isItemFollowed: boolean): string {
  const { numbering } = scope.context
  const { level, isTask, number } = list
  const more = continued(level, isTask)
  const parts = item.content ?? []
  let { around } = list.inner
  let isMarked = false
  const partXml = (part: NodeJson, i: number): string => {
    const isFollowed = isItemFollowed || i < parts.length - 1
    const { child, close } = isFollowed ? closeTo(part, parts[i + 1]) : closeAtEnd(part, scope, list)
    if (LIST.test(child.type)) {
      const xml = listBlocks(child, scope, { ...list.inner, around, isFollowed })
      if (child.type === 'orderedList') around = undefined // a second one would count on
      return xml
    }
    if (child.type === 'textBox' && !scope.isInner)
      return numbering.inItem(() => boxXml(child, scope, { ...more, ...close }))
    if (child.type === 'table')
      return numbering.inItem(() => tableBlock(child, scope)) + tableEnd(level, isTask)
    if (child.type !== 'paragraph') return numbering.inItem(() => blocksXml([child], scope))
    if (isMarked) return paragraphXml(child, scope, { props: { ...more, ...close }, role: 'listContinue' })
    isMarked = true
    const { checked, numberLook } = item.attrs ?? {}
    if (isTask) {
      const before = textRun(checked ? TASK_MARKS.done : TASK_MARKS.open)
      return paragraphXml(child, scope, { props: { ...taskProps(level), ...close }, before, role: 'task' })
    }
    const numPr = `<w:ilvl w:val="${level}"/><w:numId w:val="${number}"/>`
    const numbered = numberLook ? { ...child, attrs: { ...child.attrs, numberLook } } : child
    const pStyle = hasListStyle(child, scope) && { pStyle: value(PARAGRAPH_STYLES.listItem.id) }
    return paragraphXml(numbered, scope, { props: { ...pStyle, numPr, ...close } })
  }
  return parts.map(partXml).join('')
}

interface Closed {
  child: NodeJson
  close: Props
}

/** One of its own, which the text below the list has not. Into another file go none but its own. */
const hasListStyle = ({ attrs }: NodeJson, { noteOf, context }: Scope) =>
  !attrs?.namedStyle && !attrs?.caption && !noteOf && !context.prefix

/** The last item keeps its distance to text of another style, and is as close as the others to an item added elsewhere. */
function closeAtEnd(part: NodeJson, scope: Scope, { inner: { isBeforeList } }: OpenList): Closed {
  const hasOwn = part.attrs?.spaceAfter != null || part.attrs?.spaceBefore
  const isClose = !isBeforeList && !hasOwn && hasListStyle(part, scope)
  return { child: part, close: isClose ? { contextualSpacing: '' } : {} }
}

/** Items stand close together unless they say otherwise. */
function closeTo(part: NodeJson, next: NodeJson | undefined): Closed {
  if (part.attrs?.spaceAfter != null) return { child: part, close: {} }
  // Contextual spacing would also take the space above that such an item has of its own, and gives way to a box.
  if (part.attrs?.spaceBefore || isBoxBeside(next))
    return { child: { ...part, attrs: { ...part.attrs, spaceAfter: 0 } }, close: {} }
  return { child: part, close: { contextualSpacing: '' } }
}

const taskProps = (level: number): Props => ({
  pStyle: value(PARAGRAPH_STYLES.task.id),
  ind: `w:start="${TASK_STEP * 15 * (level + 1)}"`,
})

const continued = (level: number, isTask: boolean): Props => ({
  pStyle: value(PARAGRAPH_STYLES.listContinue.id),
  ind: `w:start="${(isTask ? TASK_STEP : LIST_STEP) * 15 * (level + 1)}"`,
})

/** Tells that the table before it stands in the list. */
const tableEnd = (level: number, isTask: boolean) =>
  `<w:p><w:pPr>${paragraphProps({ ...continued(level, isTask), spacing: THIN })}</w:pPr></w:p>`

function quoteXml({ content = [] }: NodeJson, scope: Scope): string {
  return content
    .map(child => {
      if (child.type !== 'paragraph') return blocksXml([child], scope)
      const side = isRtl(child) ? 'right' : 'left'
      const pBdr = `<w:${side} ${LINE} w:sz="18" w:space="8" w:color="BFC5CC"/>`
      const props = { pStyle: value(PARAGRAPH_STYLES.quote.id), ind: 'w:start="360"', pBdr }
      return paragraphXml(child, scope, { props, role: 'quote' })
    })
    .join('')
}

const CODE_LOOK: Props = { ...fonts(CODE_FONT), ...sizes(20) }

/** A paragraph a line: what was inserted, deleted or commented in the code stays so. */
function codeXml({ attrs, content = [] }: NodeJson, scope: Scope): string {
  const lines: Piece[][] = [[]]
  const ends: unknown[] = [] // the revisions of the breaks between the lines, and of the last one's end
  for (const node of content) {
    const parts = textOf(node).split('\n')
    parts.forEach((text, i) => {
      if (i) {
        lines.push([])
        ends.push(blockRevisionOf(node.marks))
      }
      lines.at(-1)!.push({ node, text, isFirst: i === 0, isLast: i === parts.length - 1 })
    })
  }
  ends.push(attrs?.trackBlock)
  const props = { pStyle: value(PARAGRAPH_STYLES.code.id), shd: fill('F3F4F6'), spacing: 'w:after="0"' }
  return lines
    .map((line, i) => {
      const node = { type: 'paragraph', attrs: { trackBlock: ends[i] } }
      return paragraph(scope, node, props, inlineRuns(line, scope, CODE_LOOK))
    })
    .join('')
}

/** Without headings. */
export const emptyToc = (title: string, { content = [] }: NodeJson): string =>
  EMPTY_TOC[ownSide(null, title) ?? (mostlyRtl(content) ? 'rtl' : 'ltr')]

function tocXml(node: NodeJson, scope: Scope): string {
  const { attrs = {} } = node
  const depth = Number(attrs.levels) || 3
  const showPages = attrs.showPages !== false
  const atEnd = attrs.rightAlign !== false
  const instruction = `TOC \\o "1-${depth}" \\h \\z \\u${showPages ? (atEnd ? '' : ' \\p " "') : ' \\n'}`
  const entries = headingsFor(scope.context.input.toc, scope.document).filter(({ level }) => level <= depth)
  const title = String(attrs.title ?? '')
  const empty = emptyToc(title, scope.context.input.doc)
  const rtl = contentsSide(entries.length ? entries : [{ text: title || empty }]) === 'rtl'
  const line = (props: Props, runs: string) =>
    paragraph(
      scope,
      { type: 'paragraph', attrs: { trackBlock: attrs.trackBlock } },
      { suppressLineNumbers: '', ...(rtl && { bidi: '' }), ...props },
      revisedBlockXml(scope.context, attrs.trackBlock, runs),
    )
  // Comments on any of the lines stand at the first.
  const { comments } = scope
  const commented = (run: string) => (comments ? comments.opening(node) + run + comments.closing(node) : run)
  const heading =
    title &&
    line(
      {
        pStyle: value(PARAGRAPH_STYLES.tocTitle.id),
        keepNext: '',
        spacing: `w:before="${attrs.spaceBefore === 0 ? 0 : 240}" w:after="120"`,
      },
      commented(textRun(title, { props: { ...BOLD, ...sizes(28) } })),
    )
  if (!entries.length) {
    const words = title ? textRun(empty) : commented(textRun(empty))
    return heading + line({}, fieldStartXml(instruction) + words + closeField())
  }
  const rows = entries.map(({ level, text, page }, i) => {
    const props: Props = {
      spacing: `w:before="0"${i < entries.length - 1 ? ' w:after="0"' : ''}`,
      ...(atEnd && { tabs: endTab(scope, attrs.leader) }),
      ...(level > 1 && { ind: `w:start="${(level - 1) * 280}"` }),
    }
    const look = attrs.boldFirst && level === 1 ? { props: BOLD } : {}
    const runs = [
      i === 0 ? fieldStartXml(instruction, look) : '',
      i || title ? textRun(text, look) : commented(textRun(text, look)),
      showPages ? textRun(`${atEnd ? '\t' : ' '}${page}`, look) : '',
      i === entries.length - 1 ? closeField() : '',
    ]
    return line(props, runs.join(''))
  })
  return heading + rows.join('')
}

function controlXml({ attrs = {}, content = [] }: NodeJson, scope: Scope): string {
  const nextId = () => scope.context.ids.next('control', FIRST_CONTROL)
  const tagged = (properties: string, inner: string) =>
    `<w:sdt>${properties}<w:sdtContent>${inner}</w:sdtContent></w:sdt>`
  const properties = controlPropsXml(attrs, nextId())
  const blocks = blocksXml(content, scope)
  if (attrs.kind !== 'repeat') return tagged(properties, blocks)
  // Word repeats the items of a section, and a section may hold nothing else.
  const item = `<w:sdtPr><w:id w:val="${nextId()}"/><w15:repeatingSectionItem/></w:sdtPr>`
  return tagged(properties, tagged(item, blocks))
}

const BOX_LINE = 24 // points
const isBoxBeside = (node?: NodeJson) => node?.type === 'textBox' && /^(left|right)$/.test(node.attrs?.float)
const SAFE_COLOR = /^#[0-9a-f]{3,8}$/i
const BOX_TYPE =
  '<v:shapetype id="_x0000_t202" coordsize="21600,21600" o:spt="202" path="m,l,21600r21600,l21600,xe">' +
  '<v:stroke joinstyle="miter"/><v:path gradientshapeok="t" o:connecttype="rect"/></v:shapetype>'

/** `around` is for the paragraph that holds it. */
function boxXml(box: NodeJson, scope: Scope, around: Props = {}): string {
  const { type, attrs = {}, content = [] } = box
  const { float } = attrs
  const isBeside = isBoxBeside(box)
  const color = (name: string, given: unknown, standard: string) => {
    const text = String(given ?? standard)
    if (text === 'transparent') return name === 'fillcolor' ? ' filled="f"' : ' stroked="f"'
    return SAFE_COLOR.test(text) ? ` ${name}="${text}"` : ''
  }
  const beside = [
    'position:absolute',
    `mso-position-horizontal:${float}`,
    'mso-position-horizontal-relative:text', // its column
    'mso-wrap-style:square',
  ]
  const style = [
    `width:${Math.round((Number(attrs.width) || 240) * 0.75)}pt`,
    `height:${content.length * BOX_LINE}pt`, // a first guess: the box fits itself to its text
    ...(isBeside ? beside : []),
    // Or the box stands away from the margin.
    `mso-wrap-distance-left:${float === 'right' ? 9 : 0}pt`,
    `mso-wrap-distance-right:${float === 'left' ? 9 : 0}pt`,
    ...(attrs.hidden ? ['visibility:hidden'] : []),
  ].join(';')
  const room = roomInBox(attrs, scope.room ?? scope.page.textTwips / TWIPS)
  const page = { ...scope.page, heights: heightsInBox(scope.page.heights) }
  const text = blocksXml(content, { ...scope, page, isInner: true, room })
  const shape = [
    `<w:pict>${BOX_TYPE}<v:shape id="_x0000_s${scope.context.ids.next('shape', 3001)}" type="#_x0000_t202"`,
    ` style="${style}"${color('fillcolor', attrs.fill, '#ffffff')}${color('strokecolor', attrs.border, '#5e6b78')}>`,
    `<v:textbox style="mso-fit-shape-to-text:t" inset="9pt,6pt,9pt,6pt"><w:txbxContent>${text}</w:txbxContent></v:textbox>`,
    `${isBeside ? '<w10:wrap type="square"/>' : ''}</v:shape></w:pict>`,
  ].join('')
  const props: Props = {
    ...around,
    ...(startsRtl(textOf({ type, content })) && { bidi: '' }),
    // The text beside a box begins as high as the box, on the same page.
    ...(isBeside && { keepNext: '', suppressLineNumbers: '', spacing: THIN }),
  }
  return paragraph(scope, { type: 'paragraph' }, props, runXml(unlessHidden(attrs, shape)))
}
