// What word processors need of each node and mark of a web page: they pass over much of its style sheet, and take attributes
// and styles of the elements instead.

import type { Mark, Node as PmNode } from '@tiptap/pm/model'
import type { Design } from '../../design'
import type { NodeJson } from '../../schema'
import {
  type Content,
  type Element,
  element,
  isElement,
  styleOf,
  stylesOf,
  withAttributes,
  withStyle,
  wordsIn,
} from './elements'

/** Where a block stands. */
export interface Place {
  design: Design
  /** What holds a line, when that leaves no room below it. */
  holder?: 'cell' | 'item'
  /** It ends all the lists around it, and these stand in the text itself: there room follows. */
  endsLists: boolean
}

/** `json` also has what the schema does not know. */
type Adapt = (own: Element, node: PmNode, place: Place, json: NodeJson) => Element

const BEGINS_PAGE = 'page-break-before: always'

const line: Adapt = (own, node, { design, holder, endsLists }) => {
  const { border, pageBreakBefore, textAlign, level } = node.attrs
  let shown = own
  if (own.attributes.dir === 'rtl') {
    const usual = design.set.headings[Number(level) - 1]?.align
    shown = withAttributes(shown, { align: textAlign || usual || 'right' })
  }
  if (['box', 'top', 'bottom'].includes(border)) {
    const side = border === 'box' ? '' : `-${border}`
    const look = stylesOf(own)['--border-line'] ?? '1px solid #000000'
    shown = withStyle(shown, `border${side}: ${look}; padding${side}: 4pt`)
  }
  if (pageBreakBefore) shown = withStyle(shown, BEGINS_PAGE)
  if (holder && !endsLists && own.tag === 'p') shown = withAttributes(shown, { class: 'close' })
  return { ...shown, content: withHeight(shown.content) }
}

/** A line without words has no height, and one of blanks alone is left out. */
function withHeight(content: Content[]): Content[] {
  if (!content.length) return [element('br')]
  const isBlank = !content.some(hasObjects) && /^ +$/.test(content.map(wordsIn).join(''))
  return isBlank ? content.map((part, i) => (i ? part : firm(part))) : content
}

const firm = (content: Content): Content =>
  isElement(content) ? { ...content, content: content.content.map(firm) } : '\u00a0'

const hasObjects = (content: Content): boolean =>
  isElement(content) && (!content.content.length || content.content.some(hasObjects))

const CELL_PADDING = 4 // px, which word processors add to the height of a cell

const cell: Adapt = (own, { attrs }) => {
  const height = attrs.cellHeight && { height: Math.max(1, Number(attrs.cellHeight) - 2 * CELL_PADDING) }
  const shown = withAttributes(own, { ...height, valign: attrs.verticalAlign || 'top' })
  return attrs.borders ? withFirmLines(shown) : shown
}

const SIDES = ['top', 'right', 'bottom', 'left']
const NO_LINE = ['medium', 'none', 'currentcolor']

/**
 * There is no line thinner than a pixel, and beside lines of its own a cell has no room that it doesn't name. Where all four
 * are set, they are told together: told one by one, they make LibreOffice's rows lower.
 */
function withFirmLines(own: Element): Element {
  const styles = stylesOf(own)
  const lines = SIDES.map(side => {
    const line = styles[`border-${side}`]?.replace(/^0\.\d+px/, '1px')
    if (line) styles[`border-${side}`] = line
    return line === 'none' ? NO_LINE : line?.split(' ')
  })
  if (lines.every(line => line !== undefined)) {
    for (const side of SIDES) delete styles[`border-${side}`]
    for (const [i, part] of ['width', 'style', 'color'].entries()) {
      const values = lines.map(line => line[i])
      styles[`border-${part}`] = new Set(values).size > 1 ? values.join(' ') : values[0]
    }
  }
  return withAttributes(own, { style: styleOf({ padding: '3px 7px', ...styles }) })
}

/** Only what stands around a table moves it to a side without text beside it. */
const table: Adapt = (own, node) => {
  const isWhole = node.attrs.fit === 'window'
  const width = isWhole ? undefined : /^(\d+)px$/.exec(stylesOf(own).width ?? '')?.[1]
  const side = node.attrs.tableAlign ?? (own.attributes.dir === 'rtl' ? 'right' : 'left')
  const hasLines = node.children.some(row => row.children.some(({ attrs }) => !attrs.borderless))
  const indent = node.attrs.tableIndent
  const sized = isWhole ? withShares(own) : own
  const placed = indent ? withStyle(sized, `margin-inline-start: ${indent}px`) : sized
  const shown = {
    ...withAttributes(placed, {
      width: width ?? '100%',
      border: hasLines ? 1 : 0,
      cellspacing: 0,
      cellpadding: CELL_PADDING,
    }),
    content: placed.content.flatMap(part =>
      isElement(part) && part.tag === 'tbody' ? withHead(part, node) : part,
    ),
  }
  return width !== undefined && side !== 'left' ? element('div', { align: side }, [shown]) : shown
}

/** Of a table as wide as the page, whose columns are shares of that. */
function withShares(own: Element): Element {
  const part = own.content.find(one => isElement(one) && one.tag === 'colgroup')
  const columns = part && isElement(part) ? part.content.filter(isElement) : []
  const widths = columns.map(({ attributes }) => Number(attributes.width))
  const total = widths.reduce((sum, width) => sum + width, 0)
  const shares = columns.map((each, i) => {
    const width = `${Math.round((1000 * widths[i]) / total) / 10}%`
    return withAttributes(each, { width, style: `width: ${width}` })
  })
  const whole = withAttributes(own, { style: styleOf({ ...stylesOf(own), width: '100%' }) })
  // Those without a width are all alike.
  const content = own.content.map(one => (one === part ? element('colgroup', {}, shares) : one))
  return total ? { ...whole, content } : whole
}

/** A first row that is repeated on every page. */
function withHead(body: Element, { firstChild, childCount }: PmNode): Element[] {
  const [head, ...rows] = body.content
  const isHead = firstChild?.attrs.repeatHeader && childCount > 1
  const holdsTable = firstChild?.children.some(({ children }) =>
    children.some(({ type }) => type.name === 'table'),
  )
  return isHead && !holdsTable ? [element('thead', {}, [head]), element('tbody', {}, rows)] : [body]
}

/** Columns by an attribute; those of no width of their own are all alike. */
export const column = (own: Element): Element => {
  const width = /^(\d+)px$/.exec(stylesOf(own).width ?? '')?.[1]
  return withAttributes(own, width ? { width } : { width: '1*', style: 'width: auto' })
}

/** Only the cell of a table holds blocks together. */
const textBox: Adapt = (own, { attrs, firstChild }) => {
  const { '--width': _, 'border-color': line, ...styles } = stylesOf(own)
  const side = /^(left|right)$/.test(attrs.float) ? attrs.float : null
  const box = element(
    'table',
    {
      width: Number.parseInt(attrs.width, 10) || 240,
      cellspacing: 0,
      cellpadding: 8,
      ...(side && { align: side, hspace: 12 }),
      ...(/^#[\da-f]{6}$/i.test(attrs.fill) && { bgcolor: attrs.fill }),
      ...own.attributes,
      style: styleOf({ ...(side && { float: side }), ...styles, border: 'none' }),
    },
    [
      element('tr', {}, [
        element('td', { valign: 'top', style: `border: 1px solid ${line}; padding: 8px 12px` }, own.content),
      ]),
    ],
  )
  return !side && firstChild?.attrs.dir === 'rtl' ? element('div', { align: 'right' }, [box]) : box
}

const image: Adapt = (own, { attrs }, _place, json) => {
  // Browsers take the style, word processors the attribute.
  const depth = json.attrs?.depth
  const shown = depth
    ? withStyle(withAttributes(own, { align: 'absmiddle' }), `vertical-align: ${-Math.round(depth)}px`)
    : own
  if (!/^(left|right)$/.test(attrs.wrap)) return shown
  const other = attrs.wrap === 'left' ? 'right' : 'left'
  return withStyle(withAttributes(shown, { align: attrs.wrap }), `margin-${other}: 12px`)
}

/** The line of every quotation would stand at its left. */
const RTL_QUOTE = 'border-left: none; border-right: 3px solid #bfc5cc; padding-left: 0; padding-right: 14px'

const quote: Adapt = (own, _node, _place, { attrs }) => {
  const shown = attrs?.dir ? withAttributes(own, { dir: attrs.dir }) : own
  return attrs?.dir === 'rtl' ? withStyle(shown, RTL_QUOTE) : shown
}

const bullets: Adapt = (own, { attrs }) =>
  /^(circle|square)$/.test(attrs.listStyle) ? withAttributes(own, { type: attrs.listStyle }) : own

export const NODES: Readonly<Record<string, Adapt>> = {
  paragraph: line,
  heading: line,
  table,
  tableCell: cell,
  tableHeader: cell,
  textBox,
  image,
  blockquote: quote,
  bulletList: bullets,
  leaderTab: own => ({ ...own, content: ['\u2003'] }),
}

const CASES: Record<string, string> = { caps: 'text-transform: uppercase', small: 'font-variant: small-caps' }

/** `own.content` is still being filled. */
export const MARKS: Readonly<Record<string, (own: Element, mark: Mark) => Element>> = {
  highlight: (own, { attrs }) =>
    attrs.color
      ? { ...own, content: [element('span', { style: `background: ${attrs.color}` }, own.content)] }
      : own,
  textStyle: (own, { attrs }) =>
    Object.hasOwn(CASES, attrs.letterCase ?? '') ? withStyle(own, CASES[attrs.letterCase]) : own,
}

/** A page begins with words alone, so the first line or table behind a break says it once more. */
export function beginningPage(own: Element): Element {
  if (/^(p|h\d|table)$/.test(own.tag)) return withStyle(own, BEGINS_PAGE)
  const [first, ...rest] = own.content
  return /^([uo]l|li|blockquote)$/.test(own.tag) && isElement(first)
    ? { ...own, content: [beginningPage(first), ...rest] }
    : own
}
