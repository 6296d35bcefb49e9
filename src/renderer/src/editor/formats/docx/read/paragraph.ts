// A paragraph of a Word file: its settings, its place in a list, its text, and the boxes and the section's end in it.
import { attribute, textIn, type XmlElement } from '../../../../office'
import { emptyLookText } from '../../../schema/emptyLook'
import type { FormerLook } from '../../../schema/formerLook'
import type { NodeJson } from '../../../schema/json'
import { numberLookText } from '../../../schema/numberLook'
import { promptStart } from '../../../schema/prompts'
import { tellingText } from '../../../schema/sides'
import { tabStopsText } from '../../../schema/tabStops'
import { startsRtl, textOf } from '../../cssTerms'
import { CAP_STYLE, PARAGRAPH_STYLES } from '../names'
import { readInner } from './blocks'
import type { Box } from './drawings'
import { allNamed, child, type Element, hundredths, lookUp, numberOf, valueIn } from './elements'
import { type InlineText, type Part, readInline } from './inline'
import { marksFor, withAutomaticColor } from './marks'
import type { LineNumber, ListInfo } from './numbering'
import { layOver, type ParaProps, type RunProps, readParaProps, readRunProps } from './properties'
import { inside, ownText, type Reading } from './reading'
import { blockRevision, revisionFrom } from './revisions'
import { readColumns } from './sections'
import { alignmentOf, baseLook, complexScript, isAtStart, styleAlignment } from './styles'

type Attrs = Record<string, any>

export const isEmpty = ({ type, content }: NodeJson): boolean => type === 'paragraph' && !content?.length

/** What a paragraph came to. */
export interface Paragraph {
  nodes: NodeJson[]
  list?: ListInfo
  numberLook?: string | null
  role?: Role
  indent: number // px
}

/** By the names of the paragraph styles that tell what a paragraph belongs to. */
const ROLES = ['quote', 'code', 'task', 'listContinue', 'rule', 'tocTitle'] as const
export type Role = (typeof ROLES)[number]
const ROLE_NAMES = new Map(ROLES.map(role => [PARAGRAPH_STYLES[role].name.toLowerCase(), role]))
const OWN_STYLES = Object.values(PARAGRAPH_STYLES).map(({ name }) => name.toLowerCase())
const NOTE_STYLES = ['footnote text', 'endnote text']

/** What its style and its own settings come to. */
interface Styled {
  pPr: Element
  styleId: string
  /** Lower-case name of its style. */
  styleName: string
  para: ParaProps
  /** Of the text, before what its runs say. */
  run: RunProps
  level: number // of a heading; 0 for text
  namedStyle?: string
  /** What that style says of its paragraphs. */
  said: Pick<ParaProps, 'shading' | 'indent'>
}

export function paragraphNodes(p: XmlElement, neighbours: readonly Element[], reading: Reading): Paragraph {
  const styled = styledBy(p, neighbours, reading)
  const { pPr, para, styleName } = styled
  const text = readInline(p, reading, styled.run, para)
  const section = reading.place.depth ? undefined : child(pPr, 'sectPr')
  if (!section && (isHidden(text, styled, reading) || isLeftHolder(text, styled, neighbours)))
    return { nodes: [], indent: 0 }
  const numbers = numbersOf(p, styled, reading)
  const lines = linesOf(text.parts, styled, numbers, neighbours, reading)
  // Boxes and the end of a section need no line of their own.
  const isOnlyHolder = (text.boxes.length > 0 || section) && lines.every(isEmpty)
  const nodes = [...(isOnlyHolder ? [] : lines), ...text.boxes.map(box => boxNode(box, reading))]
  const role = ROLE_NAMES.get(styleName)
  // Quotes have a line at their side here too.
  if (para.hasOtherLines && reading.dialect.warns && role !== 'quote') reading.limits.add('borderLines')
  const frame = child(pPr, 'framePr')
  if (attribute(frame, 'w') && !frameOf(pPr) && !reading.inBand && reading.dialect.warns)
    reading.limits.add('boxPlaces') // such frames are Word's older text boxes
  const { list, line, numberLook } = numbers
  const { indent = 0 } = para
  const place = { list, numberLook, indent }
  if (!section) return { nodes, role: list || line ? undefined : role, ...place }
  const end = sectionEnd(section, blockRevision(child(pPr, 'rPr')), reading)
  if (nodes.at(-1)?.type === 'pageBreak') reading.sections.at(-1)!.pageEnd = nodes.at(-1)
  return { nodes: [...nodes, end], ...place }
}

/** The look of the place becomes that of its style, by which its marks are measured. */
function styledBy(p: XmlElement, neighbours: readonly Element[], reading: Reading): Styled {
  const { styles, dialect, headings } = reading
  const pPr = child(p, 'pPr')
  const styleId = valueIn(pPr, 'pStyle') || styles.defaultPara
  const style = styles.resolve(styleId)
  const { cell, inNote } = reading.place
  const para = layOver(
    layOver(layOver({ ...styles.docPara }, cell?.para ?? {}), style.para),
    readParaProps(pPr),
  )
  if (child(p, 'oMathPara')) para.jc ??= 'center'
  para.jc = sideOfFrame(pPr, para) ?? para.jc
  if (para.isClose && dialect.spacesByStyle) {
    const [before, after] = neighbours.map(one => one?.local === 'p' && styleOf(one) === styleOf(p))
    if (before) para.before = 0
    if (after) para.after = 0
  }
  const level = headings.levelOf(styleId, para)
  const { id: namedStyle, role } = reading.ownStyles.of(styleId) ?? {}
  const styleName = role ? PARAGRAPH_STYLES[role].name.toLowerCase() : (style.chain[0] ?? '')
  // On the pages, headers and footers are drawn like text.
  const hasOwnLook =
    !reading.inBand &&
    (namedStyle ||
      (dialect.stylesNameBlocks && OWN_STYLES.includes(styleName)) ||
      (inNote && NOTE_STYLES.includes(styleName)))
  reading.place.base = level
    ? headings.bases[level - 1]
    : hasOwnLook
      ? baseLook(styles, styleId, reading.mostlyRtl)
      : reading.normalBase
  const run = layOver(layOver({ ...styles.docRun }, cell?.run ?? {}), style.run)
  if (namedStyle || (level && dialect.stylesNameBlocks)) delete run.u // the line runs under all that is in the style
  return { pPr, styleId, styleName, para, run, level, namedStyle, said: namedStyle ? style.para : {} }
}

/** Nothing but a label stands beside it. */
function isWholePrompt(words: string, content: readonly NodeJson[]): boolean {
  const text = content.map(textOf).join('')
  return text.slice(promptStart(text)) === words
}

const hasText = ({ before, content }: Part) => Boolean(before) || content.length > 0

/** Nothing stands in it, and its end is hidden. */
function isHidden({ parts, boxes }: InlineText, { pPr, run }: Styled, { dialect, theme }: Reading): boolean {
  if (!dialect.hidesText || boxes.length || parts.some(hasText)) return false
  return Boolean(layOver({ ...run }, readRunProps(child(pPr, 'rPr'), theme)).vanish)
}

/**
 * The end of a section behind a table stands in a line of 1 pt. LibreOffice gives it another one, and leaves that. Another
 * such line stands above an index.
 */
function isLeftHolder({ parts, boxes }: InlineText, { para }: Styled, [, next]: readonly Element[]): boolean {
  if (para.exact !== 1 || boxes.length || parts.some(hasText) || !next) return false
  if (!child(next, 'r')) return Boolean(child(child(next, 'pPr'), 'sectPr'))
  return allNamed(next, 'instrText').some(code => /^\s*INDEX\b/.test(textIn(code)))
}

interface Numbers {
  /** Of an item. */
  list?: ListInfo
  /** Of a heading, or a clause that stands for itself. */
  line?: LineNumber
  numberLook?: string | null
  /** Where its list puts it. */
  para?: ParaProps
}

function placeByList(para: ParaProps, ofList: ParaProps = {}): void {
  if (para.isIndentOfList) para.indent = ofList.indent ?? para.indent
  if (para.isTextIndentOfList) para.textIndent = ofList.textIndent ?? para.textIndent
}

/** Its place in a list, whose indents it takes over. */
function numbersOf(p: XmlElement, { pPr, styleId, para, run, level }: Styled, reading: Reading): Numbers {
  const { dialect, place } = reading
  if (para.numId === undefined || para.numId === '0') return {}
  const info = place.lists.next(para.numId, para.ilvl, styleId)
  if (!info) return {}
  if (dialect.listsGoOn) placeByList(para, info.para)
  // A level may show nothing before its text.
  if (info.kind === 'bulletList' && info.label.trim() === '') return {}
  const hasLook = dialect.numbersHaveLooks || (child(p, 'r') && tellsLook(child(pPr, 'rPr')))
  return {
    ...(level || info.isApart ? { line: info.lineNumber() } : { list: info }),
    ...(dialect.listsGoOn && { para: info.para }),
    numberLook: hasLook ? lookOfNumber(pPr, para, run, info, reading) : null,
  }
}

/** Its text as paragraphs or headings, with the breaks between them. */
function linesOf(
  parts: readonly Part[],
  styled: Styled,
  numbers: Numbers,
  neighbours: readonly Element[],
  reading: Reading,
): NodeJson[] {
  const { list, line, numberLook } = numbers
  const { place } = reading
  const { pPr, styleId, para, run, level, namedStyle } = styled
  const type = level ? 'heading' : 'paragraph'
  const attrs = ownAttrs(styled, list !== undefined, parts, neighbours, reading)
  const formerLook = formerLookOf(styled, numbers, parts, neighbours, reading)
  const trackBlock = blockRevision(child(pPr, 'rPr'))
  const isWhole = parts.length === 1
  const isEmptyLine = isWhole && !parts[0].content.length && !attrs.exactLine
  const emptyLook = isEmptyLine && lookOfEmpty(pPr, para, run, reading)
  const nodes: NodeJson[] = []
  parts.forEach(({ before, content, prompt }, i) => {
    if (before) nodes.push(before)
    // Between breaks and beside them an empty part is no line of its own.
    if (!content.length && !isWhole) return
    const isFirst = !nodes.some(node => node.type === type)
    const all: Attrs = {
      ...(level && { level }),
      ...(isFirst && line?.numbered && { ...line, ...(numberLook && { numberLook }) }),
      ...directionOf(para, content, trackBlock),
      ...attrs,
      ...(emptyLook && { emptyLook }),
      ...(hasTab(content) && para.stops?.length && { tabStops: tabStopsText(para.stops) }),
      ...(namedStyle && { namedStyle }),
      ...(!level && hasOwnLetters(styleId, reading) && { fileStyle: styleId }),
      ...(prompt && isWholePrompt(prompt, content) && { prompt: textOf({ type, content }) }),
      ...(i === 0 && para.pageBreakBefore && !place.depth && { pageBreakBefore: true }),
      ...(i === parts.length - 1 && trackBlock && { trackBlock }),
      ...(formerLook && { formerLook }),
    }
    nodes.push({
      type,
      ...(Object.keys(all).length && { attrs: all }),
      ...(content.length && { content }),
    })
  })
  const [first] = nodes
  const caption = first?.content?.find(node => node.type === 'seqField')?.attrs?.label
  if (caption && !place.table) first.attrs = { ...first.attrs, caption }
  const frame = frameOf(pPr)
  if (frame && first?.type === 'paragraph' && first.content) first.attrs = { ...first.attrs, frame }
  return nodes
}

/** What its style and its own settings make of it, where that differs from the usual. */
function ownAttrs(
  { para, level, said }: Styled,
  isItem: boolean,
  parts: readonly Part[],
  neighbours: readonly Element[],
  reading: Reading,
): Attrs {
  const { dialect, place } = reading
  const attrs = paragraphAttrs(para, reading, Boolean(level), isItem, largestSize(parts, reading))
  // The text below a list keeps its distance, if the last item does not say that there is none.
  const endsList = isItem && !child(child(neighbours[1], 'pPr'), 'numPr')
  if (endsList && dialect.spacesByStyle && para.after === 0 && place.base.after) attrs.spaceAfter = 0
  // The list has that distance itself: with its last item it would go among the others.
  if (endsList && para.isClose && para.after === place.base.after) delete attrs.spaceAfter
  if (said.shading && attrs.shading === said.shading) delete attrs.shading
  if (said.indent && !isItem) {
    if (para.indent === said.indent) delete attrs.indent
    else attrs.indent ??= 0
  }
  return attrs
}

/** How it was set before a tracked change. One that came into a list or left it can't go back, nor a heading with a number of its own. */
function formerLookOf(
  { pPr, para: { numId, ilvl }, level: levelNow, styleName }: Styled,
  { list, line, para: ofList }: Numbers,
  parts: readonly Part[],
  neighbours: readonly Element[],
  reading: Reading,
): string | undefined {
  const change = child(pPr, 'pPrChange')
  const settings = child(change, 'pPr')
  if (!change || !settings) return undefined
  if (reading.inBand) {
    reading.limits.add('otherLooks')
    return undefined
  }
  return inside(reading, {}, () => {
    const styled = styledBy({ ...settings, local: 'p', children: [settings] }, neighbours, reading)
    const { para, level, namedStyle, styleId } = styled
    const hasOtherNumber = para.numId !== numId || para.ilvl !== ilvl
    if (hasOtherNumber || (line && !level !== !levelNow)) {
      reading.limits.add('otherLooks')
      return undefined
    }
    placeByList(para, ofList)
    // A quotation or task has its indents from where it stands.
    const isPlaced = !list && !line && ROLE_NAMES.has(styleName)
    const look: FormerLook = {
      ...revisionFrom(change),
      type: level ? 'heading' : 'paragraph',
      attrs: {
        ...(level && { level }),
        ...directionOf(
          para,
          parts.flatMap(({ content }) => content),
          undefined,
        ),
        ...ownAttrs(styled, list !== undefined, parts, neighbours, reading),
        ...(isPlaced && { indent: undefined, indentRight: undefined }),
        ...(namedStyle && { namedStyle }),
        ...(!level && hasOwnLetters(styleId, reading) && { fileStyle: styleId }),
        ...(para.pageBreakBefore && !reading.place.depth && { pageBreakBefore: true }),
      },
    }
    return JSON.stringify(look)
  })
}

/** Headers and footers are not written in. */
const hasOwnLetters = (style: string, { inBand, looks }: Reading) =>
  !inBand && looks.some(({ id }) => id === style)

function boxNode({ content, attrs, isDark }: Box, reading: Reading): NodeJson {
  const { cellWidth, isOnDark, sources } = reading.place
  const place = { ...ownText(reading, reading.sideLists), cellWidth, isOnDark: isDark ?? isOnDark }
  const blocks = readInner(content, reading, place)
  const box = { type: 'textBox', attrs, content: blocks.length ? blocks : [{ type: 'paragraph' }] }
  sources?.holders.set(box, content)
  return box
}

/** `trackBlock` is the revision of the paragraph mark that the section ends with. */
function sectionEnd(properties: XmlElement, trackBlock: string | undefined, { sections }: Reading): NodeJson {
  const columns = JSON.stringify(readColumns(properties))
  const node = {
    type: 'sectionBreak',
    attrs: { kind: 'nextPage', columns, ...(trackBlock && { trackBlock }) },
  }
  sections.push({ node, properties })
  return node
}

/** The side of the paper at which a frame of its own puts a paragraph, such as the page number in a footer. */
function sideOfFrame(pPr: Element, { bidi }: ParaProps): string | undefined {
  const frame = child(pPr, 'framePr')
  if (!frame || frameOf(pPr) || attribute(frame, 'w')) return undefined
  const side = lookUp({ center: 'center', right: 'right', outside: 'right' }, attribute(frame, 'xAlign'))
  return bidi && side === 'right' ? 'left' : side
}

/** For a paragraph in a frame that holds the first letter of the next. */
function frameOf(pPr: Element): Attrs | undefined {
  const frame = child(pPr, 'framePr')
  const [named, margin, ofStyle] = (frame && CAP_STYLE.exec(valueIn(pPr, 'pStyle'))) ?? []
  const dropCap = named ? (margin ? 'margin' : 'drop') : attribute(frame, 'dropCap')
  if (dropCap !== 'drop' && dropCap !== 'margin') return undefined
  const lines = numberOf(ofStyle ?? attribute(frame, 'lines')) ?? 3
  const dropLines = Math.min(10, Math.max(2, Math.round(lines)))
  return { dropCap, dropLines }
}

/** Where Latin and Arabic letters differ in size, the line is as high as the ones, and what is typed as the others. */
function lookOfEmpty(pPr: Element, para: ParaProps, base: RunProps, reading: Reading): string | null {
  const { bidi } = para
  const run = layOver({ ...base }, readRunProps(child(pPr, 'rPr'), reading.theme))
  const marks = marksFor(withAutomaticColor(run, para, reading), !!bidi, reading.place.base)
  return emptyLookText(marks, bidi && run.size !== complexScript(run).size ? {} : undefined)
}

const tellsLook = (mark: Element) => ['b', 'i', 'sz', 'color'].some(name => child(mark, name))

/** A number looks like the end of its paragraph, but for what its list says. */
function lookOfNumber(
  pPr: Element,
  para: ParaProps,
  base: RunProps,
  { look }: ListInfo,
  reading: Reading,
): string | null {
  const run = layOver(layOver({ ...base }, readRunProps(child(pPr, 'rPr'), reading.theme)), look)
  return numberLookText(marksFor(withAutomaticColor(run, para, reading), !!para.bidi, reading.place.base))
}

const styleOf = (p: Element) => valueIn(child(p, 'pPr'), 'pStyle')

const hasTab = (content: readonly NodeJson[]) => content.some(({ text }) => text?.includes('\t'))

/** Lines of an exact height are as high as that for the largest letters. */
const largestSize = (parts: readonly Part[], { place: { base } }: Reading) =>
  Math.max(
    base.size,
    ...parts.flatMap(({ content }) =>
      content.map(({ marks = [] }) =>
        Number.parseFloat(marks.find(({ type }) => type === 'textStyle')?.attrs?.fontSize ?? '0'),
      ),
    ),
  )

/** Only a text whose letters would say otherwise needs to be told that it runs from left to right. */
function directionOf({ bidi, border }: ParaProps, content: readonly NodeJson[], trackBlock: unknown): Attrs {
  if (bidi) return { dir: 'rtl' }
  const text = tellingText({ type: 'paragraph', content: [...content] })
  // The border of an empty line shows where it starts, and so does the mark of one that is new.
  const isShown = trackBlock || (border && border !== 'none')
  return startsRtl(text) || (isShown && !text) ? { dir: 'ltr' } : {}
}

/** Times its letters; Arabic ones stand higher. */
const SINGLE_LINE = { ltr: 1.2, rtl: 1.8 }

function paragraphAttrs(
  para: ParaProps,
  reading: Reading,
  isHeading: boolean,
  isItem: boolean,
  largest: number, // points, of its letters
): Attrs {
  const { inBand, dialect } = reading
  const { base, inNote } = reading.place
  const differing = (value: number | undefined, standard: number | undefined) =>
    value !== undefined && value !== standard ? value : undefined
  const line = differing(para.line, base.line)
  // Items of a list stand close together here, if they are not given any space.
  const space = (value: number | undefined, standard: number | undefined) =>
    isItem && dialect.spacesByStyle ? value || undefined : differing(value, standard)
  const [before, after] = [space(para.before, base.before), space(para.after, base.after)]
  const px = (length: number | undefined) => (length ? Math.round(length) || undefined : undefined)
  const attrs: Attrs = {}
  const set = (name: string, value: unknown) => {
    if (value !== undefined) attrs[name] = value
  }
  const align = alignmentOf(para.jc, para.bidi)
  const ofStyle = inBand ? undefined : styleAlignment(base, reading)
  const isCentered = isHeading && base.jc === 'center' // by the design that the file's headings come to
  const isByStyle = ofStyle ? align === ofStyle : !isCentered && isAtStart(para.jc, dialect)
  set('textAlign', isByStyle ? undefined : align)
  const height =
    para.exact || ((para.least ?? 0) > SINGLE_LINE[para.bidi ? 'rtl' : 'ltr'] * largest && para.least)
  if (height) {
    const factor = hundredths(height / largest)
    set('lineHeight', factor)
    set('exactLine', `${height}/${factor}`)
  } else set('lineHeight', line && hundredths(line))
  set('spaceBefore', before === undefined ? undefined : Math.round(before))
  set('spaceAfter', after === undefined ? undefined : Math.round(after))
  set('indent', isItem ? undefined : px(para.indent))
  set('indentRight', px(para.indentEnd))
  set('textIndent', isItem ? undefined : px(para.textIndent))
  // Headings keep with the next block unless told not to.
  set('keepNext', para.keepNext === !isHeading ? para.keepNext : undefined)
  set('keepLines', para.keepLines || undefined)
  set('noWidow', para.noWidow || undefined)
  set('suppressLineNumbers', (!inNote && para.suppressLineNumbers) || undefined)
  set('shading', para.shading || undefined)
  if (para.border !== 'none') {
    set('border', para.border)
    set('borderLine', para.border && para.borderLine)
  }
  // No document keeps them, but its pages show headers by them.
  if (inBand) set('stops', para.stops)
  return attrs
}
