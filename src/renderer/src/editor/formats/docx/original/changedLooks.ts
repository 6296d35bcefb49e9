// Properties of a file's runs and paragraphs with what was changed here, and nothing else, changed in them.
import { elementsIn, type XmlElement } from '../../../../office'
import type { MarkJson } from '../../../schema/json'
import { elementsFrom, PARAGRAPH_ORDER, RUN_ORDER } from '../elementOrder'
import { child, isOn } from '../read/elements'
import type { BaseLook } from '../read/styles'
import { twips } from '../write/blocks'
import {
  BOLD,
  fill,
  fonts,
  ITALIC,
  NOT_BOLD,
  NOT_ITALIC,
  type Props,
  paragraphProps,
  runOptions,
  runProps,
  sizes,
  value,
} from '../write/props'

export const NO_SETTINGS: XmlElement = { name: 'w:pPr', local: 'pPr', attributes: {}, children: [] }

/** In the order that Word's schema demands. */
export const CELL_ORDER =
  `cnfStyle tcW gridSpan hMerge vMerge tcBorders shd noWrap tcMar textDirection tcFitText vAlign hideMark headers
  cellIns cellDel cellMerge tcPrChange`.split(/\s+/)
export const ROW_ORDER =
  `cnfStyle divId gridBefore gridAfter wBefore wAfter cantSplit trHeight tblHeader tblCellSpacing jc hidden ins del
  trPrChange`.split(/\s+/)

/** What says the same in other words, and goes when the first is set. */
const RIVALS: Record<string, readonly string[]> = {
  ascii: ['asciiTheme'],
  hAnsi: ['hAnsiTheme'],
  eastAsia: ['eastAsiaTheme'],
  cs: ['cstheme'],
  val: ['themeColor', 'themeTint', 'themeShade'],
  fill: ['themeFill', 'themeFillTint', 'themeFillShade'],
  start: ['left', 'startChars', 'leftChars'],
  end: ['right', 'endChars', 'rightChars'],
  firstLine: ['hanging', 'firstLineChars', 'hangingChars'],
  hanging: ['firstLine', 'firstLineChars', 'hangingChars'],
  before: ['beforeAutospacing', 'beforeLines'],
  after: ['afterAutospacing', 'afterLines'],
}

/** What says how the first is meant: it is always written with it. */
const MEANINGS: Record<string, string> = { 'w:line': 'w:lineRule' }

/** How a paragraph's text looks without marks, spelled out: below it lie the file's own styles. */
const plainLook = ({ bold, italic, color, font, size }: BaseLook): Props => ({
  ...(bold ? BOLD : NOT_BOLD),
  ...(italic ? ITALIC : NOT_ITALIC),
  color: value(color?.slice(1) ?? 'auto'),
  ...fonts(font),
  ...sizes(Math.round(size * 2)),
})

/** What says that there is none of it. */
const NONE: Props = { u: value('none'), strike: value('0'), vertAlign: value('baseline') }

/** What the style of a paragraph gives by itself. */
export interface GivenLook {
  bold?: boolean
  italic?: boolean
  font?: string
  size?: number // points
  color?: string
}

/** How text looks without marks, but for what its style says already. The font is the one that the style has for it. */
function unsaid(base: BaseLook, given: GivenLook): Props {
  const { b, bCs, i, iCs, color, sz, szCs } = plainLook(base)
  return {
    ...(base.bold !== Boolean(given.bold) && { b, bCs }),
    ...(base.italic !== Boolean(given.italic) && { i, iCs }),
    ...((base.color ?? '') !== (given.color ?? '') && { color }),
    ...(base.size !== given.size && { sz, szCs }),
  }
}

/** The properties of a run that no text of the file is like. `given` is missing where more than its style says how it looks. */
export const ownLook = (
  marks: readonly MarkJson[],
  base: BaseLook,
  given?: GivenLook,
): XmlElement | undefined => {
  const look: Props = { ...(given ? unsaid(base, given) : plainLook(base)), ...runOptions(marks) }
  const said: Props = {
    ...(given?.font && fonts(given.font)),
    ...(given?.size && sizes(Math.round(given.size * 2))),
  }
  for (const [name, same] of Object.entries(said)) if (look[name] === same) delete look[name]
  return changed(undefined, 'w:rPr', {}, look, runProps, RUN_ORDER)
}

/** The properties of a run whose text had some marks and now has others. */
export function changedLook(
  properties: XmlElement | undefined,
  before: readonly MarkJson[],
  after: readonly MarkJson[],
  base: BaseLook,
): XmlElement | undefined {
  const [was, is] = [runOptions(before), runOptions(after)]
  const plain = { ...plainLook(base), ...NONE }
  const gone = Object.keys(was).filter(name => !(name in is))
  const changes: Props = { ...is }
  for (const name of gone) if (name in plain) changes[name] = plain[name]
  const result = changed(properties, 'w:rPr', was, changes, runProps, RUN_ORDER)
  // A highlight stands above the shading that marks it here.
  return result && is.shd !== was.shd ? without(result, 'highlight') : result
}

/** The properties of a paragraph that had some settings and now has others. */
export function changedSettings(
  properties: XmlElement | undefined,
  before: Props,
  after: Props,
  base: BaseLook,
): XmlElement | undefined {
  const plain = plainSettings(base)
  const spelled = (props: Props, others: Props) => {
    const result = { ...props }
    for (const name of Object.keys({ ...props, ...others })) {
      if (DISTANCES.includes(name)) result[name] = withUsual(props[name], plain[name])
      else if (name in plain) result[name] ??= plain[name]
    }
    return result
  }
  const [was, is] = [spelled(before, after), spelled(after, before)]
  return changed(properties, 'w:pPr', was, is, paragraphProps, PARAGRAPH_ORDER)
}

const DISTANCES = ['spacing', 'ind']
const NO_LINES = ['top', 'left', 'bottom', 'right']
  .map(side => `<w:${side} w:val="none" w:sz="0" w:space="0" w:color="auto"/>`)
  .join('')

/** A paragraph without settings, spelled out: below it lie the file's own styles. */
const plainSettings = ({ before = 0, after = 0, line = 1 }: BaseLook): Props => ({
  keepNext: value('0'),
  keepLines: value('0'),
  pageBreakBefore: value('0'),
  widowControl: value('1'),
  numPr: '<w:numId w:val="0"/>',
  suppressLineNumbers: value('0'),
  pBdr: NO_LINES,
  shd: fill('auto'),
  bidi: value('0'),
  spacing: `w:before="${twips(before)}" w:after="${twips(after)}" w:line="${Math.round(line * 240)}" w:lineRule="auto"`,
  ind: 'w:start="0" w:end="0" w:hanging="0"',
  jc: value('left'),
})

/** Attributes as text, with the usual ones for those that are not given. */
function withUsual(given = '', usual: string): string {
  const attributesOf = (text: string) => [...text.matchAll(/w:(\w+)="[^"]*"/g)]
  const names = attributesOf(given).flatMap(([, name]) => [name, ...(RIVALS[name] ?? [])])
  const others = attributesOf(usual).filter(([, name]) => !names.includes(name))
  return [...attributesOf(given), ...others]
    .map(([text]) => text)
    .sort()
    .join(' ')
}

/** The properties of a style that came to some looks and now comes to others. */
export const changedProperties = (
  properties: XmlElement | undefined,
  kind: 'run' | 'paragraph',
  before: Props,
  after: Props,
): XmlElement | undefined =>
  kind === 'run'
    ? changed(properties, 'w:rPr', before, after, runProps, RUN_ORDER)
    : changed(properties, 'w:pPr', before, after, paragraphProps, PARAGRAPH_ORDER)

export const without = (holder: XmlElement, ...names: string[]): XmlElement => ({
  ...holder,
  children: elementsIn(holder).filter(({ local }) => !names.includes(local)),
})

const RTL: XmlElement = { name: 'w:rtl', local: 'rtl', attributes: {}, children: [] }

/** The properties of a run whose letters run from that side; `former` is its tracked look, if it still has one. */
export function withSide(
  properties: XmlElement | undefined,
  rtl: boolean,
  former: XmlElement | undefined,
): XmlElement | undefined {
  const isTracked = former || child(properties, 'rPrChange')
  if (!isTracked && isOn(child(properties, 'rtl')) === rtl) return properties
  const given = properties ?? { name: 'w:rPr', local: 'rPr', attributes: {}, children: [] }
  const children = elementsIn(without(given, 'rPrChange', 'rtl'))
  if (rtl) {
    const after = children.findIndex(({ local }) =>
      /^(cs|em|lang|eastAsianLayout|specVanish|oMath)$/.test(local),
    )
    children.splice(after < 0 ? children.length : after, 0, RTL)
  }
  if (former) children.push(former)
  return children.length ? { ...given, children } : undefined
}

function changed(
  holder: XmlElement | undefined,
  name: string,
  before: Props,
  after: Props,
  write: (props: Props) => string,
  order: readonly string[],
): XmlElement | undefined {
  const names = [...new Set([...Object.keys(before), ...Object.keys(after)])].filter(
    key => before[key] !== after[key],
  )
  if (!names.length) return holder
  const children = holder ? elementsIn(holder) : []
  for (const key of names) {
    const at = children.findIndex(({ local }) => local === key)
    const [was] = key in before ? elementsFrom(write({ [key]: before[key] })) : []
    const [is] = key in after ? elementsFrom(write({ [key]: after[key] })) : []
    const own = children[at]
    const next = is && own && !is.children.length ? withChanges(own, was, is) : is
    if (at >= 0) children.splice(at, 1, ...(next ? [next] : []))
    else if (next) children.push(next)
  }
  const place = ({ local }: XmlElement) => order.indexOf(local)
  children.sort((a, b) => place(a) - place(b))
  return children.length
    ? { name, local: name.slice(2), attributes: holder?.attributes ?? {}, children }
    : undefined
}

/** Of an element that has several settings, the others stay. */
export function withChanges(own: XmlElement, was: XmlElement | undefined, is: XmlElement): XmlElement {
  const attributes = { ...own.attributes }
  for (const name of new Set([...Object.keys(was?.attributes ?? {}), ...Object.keys(is.attributes)])) {
    const text = is.attributes[name]
    if (text === was?.attributes[name]) continue
    if (text === undefined) delete attributes[name]
    else attributes[name] = text
    for (const rival of RIVALS[name.slice(2)] ?? []) delete attributes[`w:${rival}`]
    const meaning = MEANINGS[name]
    if (meaning && meaning in is.attributes) attributes[meaning] = is.attributes[meaning]
  }
  if (!('w:val' in is.attributes)) delete attributes['w:val'] // "on" without a value
  return { ...own, attributes }
}
