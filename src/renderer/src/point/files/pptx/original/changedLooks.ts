// Changed looks of words and shapes, written into what the file says of them: all else there stays.
import { elementsIn, escapeXml, parseXml, spansOf } from '../../../../office'
import type { TextMark } from '../../../model'
import { flag, num } from '../read/nodes'
import { fontXml, NO_FILL, schemeFill, solidFill, themeFontXml } from '../write/paint'

const FILLS = ['noFill', 'solidFill', 'gradFill', 'blipFill', 'pattFill', 'grpFill']
/** The order that the format asks for, in letters, shapes and outlines. */
const ORDER = [
  ...['xfrm', 'custGeom', 'prstGeom'],
  ...['ln', 'fill', 'prstDash', 'custDash', 'round', 'bevel', 'miter', 'headEnd', 'tailEnd'],
  ...['effectLst', 'effectDag', 'highlight', 'uLnTx', 'uLn', 'uFillTx', 'uFill'],
  ...['latin', 'ea', 'cs', 'sym', 'hlinkClick', 'hlinkMouseOver', 'rtl', 'scene3d', 'sp3d', 'extLst'],
]
/** A shape has its outline behind its fill, letters have it in front. Tables have a style besides. */
const SHAPE_ORDER = [
  'xfrm',
  'custGeom',
  'prstGeom',
  'fill',
  'ln',
  'effectLst',
  'effectDag',
  'scene3d',
  'sp3d',
  'tableStyle',
  'tableStyleId',
  'extLst',
]

const groupOf = (local: string) => (FILLS.includes(local) ? 'fill' : local)

interface Change {
  /** Undefined takes an attribute away. */
  attributes?: Record<string, string | number | undefined>
  /** By group, such as "fill"; the empty text takes an element away. */
  children?: Record<string, string>
}

/** An element's XML with some of its attributes and children exchanged. `xml` may be that of an empty one. */
export function withLook(xml: string, { attributes = {}, children = {} }: Change, order = ORDER): string {
  const root = parseXml(xml)
  const spans = spansOf(xml, root)
  const { start, end, from, to } = spans.get(root)!
  const isEmpty = from === end
  let head = xml.slice(start, from).replace(/\s*\/?>$/, '')
  for (const [name, value] of Object.entries(attributes)) {
    head = head.replace(RegExp(`\\s${name}="[^"]*"`), '')
    if (value !== undefined) head += ` ${name}="${escapeXml(String(value))}"`
  }
  const kept = elementsIn(root).map(each => {
    const span = spans.get(each)!
    return { group: groupOf(each.local), xml: xml.slice(span.start, span.end) }
  })
  let inner = isEmpty ? '' : xml.slice(from, to)
  if (Object.keys(children).length) {
    const pieces = kept.filter(({ group }) => !Object.hasOwn(children, group))
    for (const [group, own] of Object.entries(children)) {
      if (!own) continue
      const place = order.indexOf(group)
      const at = pieces.findIndex(piece => order.indexOf(piece.group) > place)
      pieces.splice(at < 0 ? pieces.length : at, 0, { group, xml: own })
    }
    inner = pieces.map(piece => piece.xml).join('')
  }
  return inner ? `${head}>${inner}</${root.name}>` : `${head}/>`
}

/** What letters have of their own, whether from a mark or from their box. */
export interface Letters {
  bold?: boolean
  italic?: boolean
  underline?: boolean
  strike?: boolean
  size?: number // points in the file
  color?: string // or what the theme calls it
  font?: string // "+mj" and "+mn" are the theme's
  raised?: number // per cent of their size
  capitals?: string
}

/** Undefined for marks that are no mere look. */
export function lettersOf(marks: readonly TextMark[] = [], scale = 1): Letters | undefined {
  const letters: Letters = {}
  for (const { type, attrs = {} } of marks) {
    if (type === 'bold' || type === 'italic' || type === 'underline' || type === 'strike')
      letters[type] = true
    else if (type === 'raised') letters.raised = attrs.by
    else if (type === 'capitals') letters.capitals = attrs.kind
    else if (type !== 'textStyle') return undefined
    const size = Number.parseFloat(attrs.fontSize)
    if (attrs.fontSize && !(size > 0 && /pt$/.test(attrs.fontSize))) return undefined
    if (size) letters.size = size / scale
    if (attrs.color) letters.color = attrs.color
    if (attrs.fontFamily) letters.font = attrs.fontFamily
  }
  return letters
}

/** What letters say of their own in a file, where that is written as it is here. */
export function lettersTold(look: string): Letters {
  const own = look ? parseXml(look) : undefined
  const told: Letters = {}
  const [bold, italic] = [flag(own, 'b'), flag(own, 'i')]
  const size = num(own, 'sz')
  if (bold !== undefined) told.bold = bold || undefined
  if (italic) told.italic = italic
  if (size) told.size = size / 100
  return told
}

const colorFill = (color: string) => (/^(tx|bg|accent)\d$/.test(color) ? schemeFill(color) : solidFill(color))
const facesXml = (font: string) =>
  font === '+mj' || font === '+mn' ? themeFontXml(font === '+mj' ? 'mj' : 'mn') : fontXml(font)

const ON_OFF = { bold: 'b', italic: 'i' } as const

export function restyled(look: string, was: Letters, is: Letters): string {
  const attributes: Change['attributes'] = {}
  const children: Change['children'] = {}
  const differs = (name: keyof Letters) => was[name] !== is[name]
  for (const [name, attribute] of Object.entries(ON_OFF) as ['bold' | 'italic', string][])
    if (!!was[name] !== !!is[name]) attributes[attribute] = Number(!!is[name])
  if (!!was.underline !== !!is.underline) attributes.u = is.underline ? 'sng' : 'none'
  if (!!was.strike !== !!is.strike) attributes.strike = is.strike ? 'sngStrike' : 'noStrike'
  if (differs('raised')) attributes.baseline = 1000 * (is.raised ?? 0)
  if (differs('capitals')) attributes.cap = is.capitals ?? 'none'
  if (differs('size')) attributes.sz = is.size && Math.round(100 * is.size)
  if (differs('color')) children.fill = is.color ? colorFill(is.color) : ''
  if (differs('font')) {
    const fonts = is.font ? elementsIn(parseXml(`<a:x>${facesXml(is.font)}</a:x>`)) : []
    for (const local of ['latin', 'ea', 'cs']) children[local] = ''
    for (const { local, name, attributes: own } of fonts)
      children[local] = `<${name} typeface="${escapeXml(own.typeface)}"/>`
  }
  return withLook(look, { attributes, children })
}

export interface ShapeLook {
  fill?: string // XML
  line?: string // its colour, or "none"
  lineW?: number // EMU
  /** By name, XML; the empty text takes one away. */
  effects?: Partial<Record<'glow' | 'outerShdw', string>>
}

const EFFECTS_ORDER = [
  'blur',
  'fillOverlay',
  'glow',
  'innerShdw',
  'outerShdw',
  'prstShdw',
  'reflection',
  'softEdge',
]

export function withShapeLook(properties: string, { fill, line, lineW, effects }: ShapeLook): string {
  const children: Record<string, string> = {}
  const ownOf = (name: string) => {
    const root = parseXml(properties)
    const own = elementsIn(root).find(({ local }) => local === name)
    const span = own && spansOf(properties, root).get(own)!
    return span && properties.slice(span.start, span.end)
  }
  if (fill) children.fill = fill
  if (line) {
    const own = ownOf('ln') ?? '<a:ln/>'
    children.ln = withLook(own, {
      attributes: lineW === undefined ? {} : { w: lineW },
      children: { fill: line === 'none' ? NO_FILL : solidFill(line) },
    })
  }
  // An empty list says that it has none, also where its style gives it some.
  if (effects) {
    children.effectLst = withLook(
      ownOf('effectLst') ?? '<a:effectLst/>',
      { children: effects },
      EFFECTS_ORDER,
    )
    children.effectDag = ''
  }
  return withLook(properties, { children }, SHAPE_ORDER)
}
