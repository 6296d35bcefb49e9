// Looks for what was changed in a file: copies of its own with only that new, at the end of its lists.

import {
  attribute,
  childrenNamed,
  type Edit,
  edited,
  elementsIn,
  elementXml,
  parseXml,
  spansOf,
  tag,
  type XmlElement,
} from '../../../../office'
import type { FileLook } from '../../../conditional/fileRules'
import { sameValue } from '../../../model/plain'
import type { CellStyle } from '../../../model/records'
import type { ReadColor } from '../colors'
import { descendants, first, numberOf } from '../parts'
import type { FileStyles } from '../styles'
import { OWN_STYLE } from '../tables'
import { checkboxXml } from '../write/checkboxes'
import type { Looks } from '../write/context'
import {
  alignmentXml,
  borderXml,
  fillXml,
  fontXml,
  protectionXml,
  STYLE_LISTS,
  type StyleList,
  StyleWriter,
} from '../write/styles'
import { filled, prefixed, prefixOf } from './xml'

type Field = keyof CellStyle
/** By the elements or attributes that hold them. */
type Fields = Readonly<Record<string, readonly Field[]>>

/** In the order that other programs want. What belongs to a typeface goes with it. */
const FONT: Fields = {
  b: ['b'],
  i: ['i'],
  strike: ['strike'],
  condense: [],
  extend: [],
  outline: [],
  shadow: [],
  u: ['u', 'ul'],
  vertAlign: ['script'],
  sz: ['size'],
  color: ['color'],
  name: ['font'],
  family: ['font'],
  charset: ['font'],
  scheme: ['font'],
}
const BORDER: Fields = {
  start: ['bl'],
  left: ['bl'],
  end: ['br'],
  right: ['br'],
  top: ['bt'],
  bottom: ['bb'],
  diagonal: ['bd', 'bu'],
}
const ALIGNMENT: Fields = {
  horizontal: ['ha'],
  vertical: ['va'],
  textRotation: ['rot'],
  wrapText: ['wrap'],
  indent: ['indent'],
  justifyLastLine: ['jd'],
  shrinkToFit: ['shrink'],
  readingOrder: ['dir'],
}
const PROTECTION: Fields = { locked: ['unlocked'], hidden: ['hiddenF'] }
const FILL: readonly Field[] = ['fill', 'pat', 'grad']

/** With the children, and the attributes, of the new element where these fields are others. */
function mixed(
  old: XmlElement | undefined,
  xml: string,
  fields: Fields,
  isOther: (field: Field) => boolean,
): string {
  const next = xml ? parseXml(xml) : undefined
  if (!old) return xml
  const isNew = (name: string) => !!fields[name]?.some(isOther)
  const [kept, added] = [
    Object.entries(old.attributes).filter(([name]) => !isNew(name)),
    Object.entries(next?.attributes ?? {}).filter(([name]) => isNew(name)),
  ]
  const order = Object.keys(fields)
  const children = [
    ...elementsIn(old).filter(({ local }) => !isNew(local)),
    ...(next ? elementsIn(next).filter(({ local }) => isNew(local)) : []),
  ].sort((a, b) => order.indexOf(a.local) - order.indexOf(b.local))
  const attributes = Object.fromEntries([...kept, ...added])
  return elementXml({ ...old, name: old.local, attributes, children: children.map(plain) })
}

/** The prefix is put back when the whole is written. */
const plain = (element: XmlElement): XmlElement => ({
  ...element,
  name: element.local,
  children: element.children.map(child => (typeof child === 'string' ? child : plain(child))),
})

const textOf = (style: CellStyle) =>
  JSON.stringify(Object.entries(style).sort(([a], [b]) => (a < b ? -1 : 1)))

export class FileLooks implements Looks {
  private readonly root: XmlElement
  private readonly writer: StyleWriter
  private readonly known = new Map<string, number>()
  private readonly made = new Map<string, number>()
  private readonly tableStyles: Set<string>

  constructor(
    private readonly source: string,
    readonly styles: FileStyles,
    readonly color: ReadColor,
  ) {
    this.root = parseXml(source)
    const list = (name: StyleList) => {
      const element = first(this.root, name)
      return element ? elementsIn(element) : []
    }
    const counts = Object.fromEntries(STYLE_LISTS.map(name => [name, list(name).length]))
    const formats = list('numFmts').map(
      one => [attribute(one, 'formatCode'), numberOf(one, 'numFmtId') ?? 0] as const,
    )
    this.writer = new StyleWriter({
      counts: counts as Record<StyleList, number>,
      formats: new Map(formats),
      lastFormat: Math.max(0, ...formats.map(([, id]) => id)),
    })
    this.tableStyles = new Set(list('tableStyles').map(style => attribute(style, 'name')))
    for (let i = counts.cellXfs - 1; i >= 0; i--) this.known.set(textOf(styles.cell(i) ?? {}), i)
  }

  cell = (style: CellStyle): number => this.known.get(textOf(style)) ?? this.writer.cell(style)
  look = (look: FileLook): number => this.writer.look(look)
  table = (id: string): string =>
    this.tableStyles.has(OWN_STYLE + id) ? OWN_STYLE + id : this.writer.table(id)

  /** The look of that number with what was changed in it: theme colours and all else stay. */
  changed(number: number, was: CellStyle, is: CellStyle): number {
    const key = `${number} ${textOf(was)} ${textOf(is)}`
    let made = this.made.get(key)
    if (made === undefined) {
      made = this.copyOf(number, was, is)
      this.made.set(key, made)
    }
    return made
  }

  private copyOf(number: number, was: CellStyle, is: CellStyle): number {
    const old = this.at('cellXfs', number)
    // A plain cell has nothing to keep: what was sorted or moved into it brings the file's own look along.
    const known = number === 0 ? this.known.get(textOf(is)) : undefined
    if (!old || known !== undefined) return known ?? this.cell(is)
    const isOther = (field: Field) => !sameValue(was[field], is[field])
    const attributes: Record<string, string> = { ...old.attributes }
    const set = (name: string, applied: string, value: number) => {
      attributes[name] = String(value)
      attributes[applied] = '1'
    }
    const others = (fields: Fields) => Object.values(fields).flat().some(isOther)
    if (isOther('fmt') || isOther('check')) set('numFmtId', 'applyNumberFormat', this.writer.formatOf(is))
    if (others(FONT)) {
      const font = mixed(this.at('fonts', numberOf(old, 'fontId')), fontXml(is), FONT, isOther)
      set('fontId', 'applyFont', this.writer.number('fonts', font))
    }
    if (FILL.some(isOther)) set('fillId', 'applyFill', this.writer.number('fills', fillXml(is)))
    if (others(BORDER)) {
      const border = mixed(this.at('borders', numberOf(old, 'borderId')), borderXml(is), BORDER, isOther)
      set('borderId', 'applyBorder', this.writer.number('borders', withDiagonals(border, is)))
    }
    let [alignment, protection] = ['alignment', 'protection'].map(name => {
      const element = first(old, name)
      return element ? elementXml(plain(element)) : ''
    })
    if (others(ALIGNMENT)) {
      alignment = mixed(first(old, 'alignment'), alignmentXml(is), ALIGNMENT, isOther)
      attributes.applyAlignment = '1'
    }
    if (others(PROTECTION)) {
      protection = mixed(first(old, 'protection'), protectionXml(is), PROTECTION, isOther)
      attributes.applyProtection = '1'
    }
    const own = attribute(descendants(old, 'xfComplement')[0], 'i')
    const hasCheckbox = isOther('check') ? is.check : own
    const rest = hasCheckbox ? checkboxXml(own || undefined) : ''
    return this.writer.number('cellXfs', tag('xf', attributes, alignment + protection + rest))
  }

  private at(list: StyleList, number = 0): XmlElement | undefined {
    return childrenNamed(first(this.root, list), list === 'cellXfs' ? 'xf' : list.slice(0, -1))[number]
  }

  /** The part with what came to it; the source itself when nothing did. */
  xml(): string {
    const { root, source } = this
    const entries = this.writer.entries()
    const spans = spansOf(source, root)
    const prefix = prefixOf(root.name)
    const edits: Edit[] = []
    for (const list of STYLE_LISTS) {
      const added = entries[list]
      if (!added.length) continue
      const element = first(root, list)
      const count = (element ? elementsIn(element).length : 0) + added.length
      const content = prefixed(added.join(''), prefix)
      if (!element) {
        edits.push({
          ...this.placeOf(list, spans),
          xml: `<${prefix}${list} count="${count}">${content}</${prefix}${list}>`,
        })
        continue
      }
      const { start, end, from, to } = spans.get(element)!
      const head = source.slice(start, from).replace(/\bcount="\d*"/, `count="${count}"`)
      if (from === end) {
        edits.push({ start, end, xml: filled(head, content) })
      } else {
        edits.push({ start, end: from, xml: head }, { start: to, end: to, xml: content })
      }
    }
    return edits.length ? edited(source, edits) : source
  }

  /** Where a list goes that the file does not have yet. */
  private placeOf(list: string, spans: ReturnType<typeof spansOf>): { start: number; end: number } {
    const place = ORDER.indexOf(list)
    const next = elementsIn(this.root).find(({ local }) => ORDER.indexOf(local) > place)
    const at = next ? spans.get(next)!.start : spans.get(this.root)!.to
    return { start: at, end: at }
  }
}

const ORDER =
  'numFmts fonts fills borders cellStyleXfs cellXfs cellStyles dxfs tableStyles colors extLst'.split(' ')

/** Which way a line across the cell runs stands on the border itself. */
const withDiagonals = (border: string, { bd, bu }: CellStyle) => {
  const element = parseXml(border)
  const { diagonalUp: _up, diagonalDown: _down, ...rest } = element.attributes
  return elementXml({
    ...element,
    attributes: { ...rest, ...(bu && { diagonalUp: '1' }), ...(bd && { diagonalDown: '1' }) },
  })
}
