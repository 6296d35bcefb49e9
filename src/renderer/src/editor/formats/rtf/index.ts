// Rich Text Format files: plain ASCII, with every other letter as an escape.
import { toHex } from '../../../office'
import { type Design, designOf, type HeadingFacts, headingLooks } from '../../design'
import { type DocLayout, pageDimensions } from '../../pageLayout/model'
import { withDirections } from '../../paragraph/sides'
import type { NodeJson } from '../../schema/json'
import type { CellBorders } from '../../schema/tables'
import { type TabStop, tabStopsOf } from '../../schema/tabStops'
import { CODE_FONT, hasRtlLetters, hexColor, isRtl, type RunStyle, runStyle, runsRtl, textOf } from '../looks'
import { loadImage } from '../pictures'
import { expandToc, type ListPlace, listMarker, listPlace, tableGrid } from '../plain'
import type { SaveInput } from '../records'

const TWIPS = 15 // per px
const LIST_INDENT = 360 // twips
const LINK_COLOR = '0B57D0'
const ALIGNMENTS: Record<string, string> = { center: '\\qc', justify: '\\qj', left: '\\ql', right: '\\qr' }
const SIDES = [
  ['top', 't'],
  ['left', 'l'],
  ['bottom', 'b'],
  ['right', 'r'],
] as const
const BORDERS = SIDES.map(([, name]) => `\\clbrdr${name}\\brdrs`).join('')
const LINES: Record<string, string> = { dashed: '\\brdrdash', dotted: '\\brdrdot', double: '\\brdrdb' }
const PARAGRAPH_LINES: Record<string, readonly string[]> = {
  box: SIDES.map(([, name]) => name),
  top: ['t'],
  bottom: ['b'],
}

const twips = (px: unknown) => Math.round((Number(px) || 0) * TWIPS)

/** Like an OpenDocument text, but the pictures are PNG or JPEG. */
export function rtfBytes({ doc, layout, toc, home }: SaveInput): Uint8Array {
  const writer = new RtfWriter(layout, designOf(layout))
  const body = writer.blocks(expandToc(withDirections(doc, home), toc).content, 0)
  const text = [
    '{\\rtf1\\ansi\\ansicpg1252\\uc1\\deff0',
    writer.tables(),
    `\n${pageSettings(layout)}\n`,
    band('header', layout.header, ''),
    band('footer', layout.footer, layout.pageNumbers ? '{\\field{\\*\\fldinst PAGE}{\\fldrslt 1}}' : ''),
    body,
    '}',
  ]
  return new TextEncoder().encode(text.join(''))
}

function pageSettings(layout: DocLayout): string {
  const { w, h } = pageDimensions(layout)
  const { marginLeft, marginRight, marginTop, marginBottom, orientation } = layout
  return [
    `\\paperw${twips(w)}\\paperh${twips(h)}`,
    `\\margl${twips(marginLeft)}\\margr${twips(marginRight)}\\margt${twips(marginTop)}\\margb${twips(marginBottom)}`,
    orientation === 'landscape' ? '\\landscape' : '',
  ].join('')
}

function band(kind: string, text: string, field: string): string {
  if (!text && !field) return ''
  const rtl = hasRtlLetters(text)
  const between = text && field ? ' \\u8212? ' : ''
  return [
    `{\\${kind}\\pard\\plain${rtl ? '\\rtlpar' : ''}\\qc{${rtl ? '\\rtlch' : ''} `,
    `${escapeRtf(text)}${between}${field}}\\par}\n`,
  ].join('')
}

const SIGNS: Record<string, string> = { '\\': '\\\\', '{': '\\{', '}': '\\}', '\t': '\\tab ' }

/** One escape for each UTF-16 unit beyond ASCII; other control characters mean nothing in text and go. */
export function escapeRtf(text: string): string {
  return text.replace(/[^ -[\]-z|~]/g, unit => {
    const code = unit.charCodeAt(0)
    if (code > 127) return `\\u${code > 32767 ? code - 65536 : code}?`
    return SIGNS[unit] ?? ''
  })
}

interface Indent {
  extra?: number // twips
  hanging?: number
}

class RtfWriter {
  private readonly fonts = new Map<string, number>()
  private readonly colors = new Map<string, number>()
  private readonly headings: readonly HeadingFacts[]

  constructor(
    private readonly layout: DocLayout,
    private readonly design: Design,
  ) {
    this.headings = headingLooks(design)
    this.font(design.fonts.body)
  }

  private font(name: string): number {
    return numberOf(this.fonts, name, 0)
  }

  private color(digits: string): number {
    return numberOf(this.colors, digits, 1) // 0 is the automatic colour
  }

  /** The fonts and colours met so far. */
  tables(): string {
    const fonts = [...this.fonts].map(([name, n]) => `{\\f${n}\\fnil\\fcharset0 ${escapeRtf(name)};}`)
    const colors = [...this.colors.keys()].map(digits => {
      const [red, green, blue] = [0, 2, 4].map(at => Number.parseInt(digits.slice(at, at + 2), 16))
      return `\\red${red}\\green${green}\\blue${blue};`
    })
    return `{\\fonttbl${fonts.join('')}}{\\colortbl;${colors.join('')}}`
  }

  blocks(nodes: readonly NodeJson[], level: number, list?: ListPlace): string {
    return nodes.map(node => this.block(node, level, list)).join('')
  }

  private block(node: NodeJson, level: number, list?: ListPlace): string {
    const { type, content = [] } = node
    switch (type) {
      case 'paragraph':
        return `${this.paragraphProperties(node, { extra: level * LIST_INDENT })} ${this.inline(node)}\\par\n`
      case 'heading':
        return this.heading(node)
      case 'bulletList':
      case 'orderedList':
      case 'taskList':
        return this.list(node, level, list)
      case 'blockquote':
        return this.blocks(content, level + 1)
      case 'codeBlock':
        return this.code(node)
      case 'horizontalRule':
        return '\\pard\\plain\\brdrb\\brdrs\\brdrw10\\brsp20\\par\n'
      case 'pageBreak':
        return '\\pard\\plain\\page\n'
      case 'table':
        return this.table(node)
      default:
        return ''
    }
  }

  private heading(node: NodeJson): string {
    const level = Math.min(6, Math.max(1, Number(node.attrs?.level) || 1))
    const text = this.inline(node, this.headings[level - 1])
    return `${this.paragraphProperties(node)}\\keepn\\outlinelevel${level - 1} ${text}\\par\n`
  }

  private list(node: NodeJson, level: number, around?: ListPlace): string {
    const { type, attrs, content = [] } = node
    const place = listPlace(node, around)
    const before = (Number(attrs?.start) || 1) - 1
    const items = content.map((item, i) => {
      const [first, ...rest] = item.content ?? []
      if (!first) return ''
      const isText = first.type === 'paragraph' || first.type === 'heading'
      const marker = escapeRtf(listMarker(type, before + i, Boolean(item.attrs?.checked), place).trimEnd())
      const line = isText ? first : { type: 'paragraph', attrs: { dir: isRtl(first) ? 'rtl' : 'ltr' } }
      const properties = this.paragraphProperties(line, {
        extra: (level + 1) * LIST_INDENT,
        hanging: LIST_INDENT,
      })
      const more = isText ? rest : [first, ...rest]
      return [
        `${properties} {\\f0\\b0\\ab0 ${marker}}\\tab ${this.inline(line)}\\par\n`,
        this.blocks(more, level + 1, place),
      ].join('')
    })
    return items.join('')
  }

  private code(node: NodeJson): string {
    const font = this.font(CODE_FONT)
    return textOf(node)
      .split('\n')
      .map(line => `\\pard\\plain\\ltrpar\\sa0 {\\f${font}\\fs20 ${escapeRtf(line)}}\\par\n`)
      .join('')
  }

  private table(node: NodeJson): string {
    const { columns, rows } = tableGrid(node)
    const { w } = pageDimensions(this.layout)
    const width = Math.floor(((w - this.layout.marginLeft - this.layout.marginRight) * TWIPS) / columns)
    const direction = runsRtl(node) ? '\\rtlrow' : '\\ltrrow'
    const lines = rows.map(cells => {
      const definitions = cells.map(({ cell, covered, column, columns, rows }) => {
        const edge = `\\cellx${width * (column + columns)}`
        if (covered) return `\\clvmrg${BORDERS}${edge}`
        if (!cell) return edge
        const fill = hexColor(cell.attrs?.backgroundColor)
        const lines = this.cellLines(cell)
        return `${rows > 1 ? '\\clvmgf' : ''}${lines}${fill ? `\\clcbpat${this.color(fill)}` : ''}${edge}`
      })
      const contents = cells.map(({ cell }) => (cell ? this.cell(cell) : '\\pard\\intbl\\cell '))
      return `\\trowd\\trgaph108${direction}${definitions.join('')}\n${contents.join('')}\\row\n`
    })
    return `${lines.join('')}\\pard\\plain\n`
  }

  private cellLines({ attrs }: NodeJson): string {
    const own: CellBorders = attrs?.borders ?? {}
    return SIDES.map(([side, name]) => {
      const { s = 'solid', w = 0.5, c } = attrs?.borderless ? { s: 'none' } : (own[side] ?? {})
      if (s === 'none') return ''
      const color = hexColor(c)
      return `\\clbrdr${name}${LINES[s] ?? '\\brdrs'}\\brdrw${Math.round(w * 20)}${color ? `\\brdrcf${this.color(color)}` : ''}`
    }).join('')
  }

  /** Shading, lines and breaks beside what the text's own place needs. */
  private paragraphProperties(node: NodeJson, indent?: Indent): string {
    const { shading, border, indentRight, pageBreakBefore, keepLines, keepNext } = node.attrs ?? {}
    const fill = hexColor(shading)
    const lines = (PARAGRAPH_LINES[border] ?? []).map(name => `\\brdr${name}\\brdrs\\brdrw10\\brsp80`)
    return [
      paragraphProperties(node, indent),
      indentRight ? `\\ri${twips(indentRight)}` : '',
      pageBreakBefore ? '\\pagebb' : '',
      keepLines ? '\\keep' : '',
      keepNext ? '\\keepn' : '',
      lines.join(''),
      fill ? `\\cbpat${this.color(fill)}` : '',
    ].join('')
  }

  /** A table inside a cell gives its words, a line for each of its cells: rows cannot stand in rows here. */
  private cell(cell: NodeJson): string {
    const text = this.blocks((cell.content ?? []).flatMap(withoutTables), 0)
      .replaceAll('\\pard\\plain', '\\pard\\plain\\intbl')
      .replace(/\\par\n$/, '')
    return `${text || '\\pard\\plain\\intbl '}\\cell\n`
  }

  private inline(node: NodeJson, base?: HeadingFacts): string {
    return (node.content ?? [])
      .map(child => {
        if (child.type === 'text') return this.run(child.text ?? '', runStyle(child.marks), base)
        if (child.type === 'hardBreak') return '\\line '
        return child.type === 'image' ? picture(child.attrs ?? {}) : ''
      })
      .join('')
  }

  private run(text: string, style: RunStyle, base?: HeadingFacts): string {
    const properties = this.runProperties(style, base)
    // Readers keep a look for each direction, and give the Latin words of an Arabic run the first.
    const arabic = hasRtlLetters(text) ? `\\rtlch${properties}` : ''
    const run = `{\\ltrch${properties}${arabic} ${escapeRtf(text)}}`
    if (!style.href) return run
    const address = escapeRtf(style.href.replaceAll('"', ''))
    return `{\\field{\\*\\fldinst HYPERLINK "${address}"}{\\fldrslt ${run}}}`
  }

  private runProperties(style: RunStyle, base?: HeadingFacts): string {
    const font = this.font(style.code ? CODE_FONT : (style.font ?? this.design.fonts.body))
    const size = Math.round((style.size ?? base?.pt ?? this.design.bodySize) * 2)
    const color = style.color ?? (style.href ? LINK_COLOR : base?.color)
    return [
      `\\f${font}\\af${font}\\fs${size}\\afs${size}`,
      (style.bold ?? base?.bold) ? '\\b\\ab' : '\\b0\\ab0',
      (style.italic ?? base?.italic) ? '\\i\\ai' : '\\i0\\ai0',
      style.underline || style.href ? '\\ul' : '',
      style.strike ? '\\strike' : '',
      style.sub ? '\\sub' : '',
      style.sup ? '\\super' : '',
      color ? `\\cf${this.color(color)}` : '',
      style.highlight ? `\\chcbpat${this.color(style.highlight)}` : '',
    ].join('')
  }
}

function numberOf(table: Map<string, number>, key: string, first: number): number {
  let number = table.get(key)
  if (number === undefined) {
    number = table.size + first
    table.set(key, number)
  }
  return number
}

function withoutTables(node: NodeJson): NodeJson[] {
  if (node.type !== 'table')
    return [{ ...node, ...(node.content && { content: node.content.flatMap(withoutTables) }) }]
  return (node.content ?? []).flatMap(row =>
    (row.content ?? []).flatMap(cell => (cell.content ?? []).flatMap(withoutTables)),
  )
}

function paragraphProperties(node: NodeJson, { extra = 0, hanging = 0 }: Indent = {}): string {
  const { textAlign, indent, textIndent, spaceBefore, spaceAfter, lineHeight } = node.attrs ?? {}
  const rtl = isRtl(node)
  const start = twips(indent) + extra
  const first = hanging ? -hanging : twips(textIndent)
  const isSet = (value: unknown) => value !== null && value !== undefined
  return [
    `\\pard\\plain${rtl ? '\\rtlpar' : '\\ltrpar'}`,
    // Both name real sides, whichever way the paragraph runs.
    ALIGNMENTS[textAlign] ?? (rtl ? '\\qr' : ''),
    start ? `\\li${start}` : '',
    first ? `\\fi${first}` : '',
    isSet(spaceBefore) ? `\\sb${twips(spaceBefore)}` : '',
    `\\sa${isSet(spaceAfter) ? twips(spaceAfter) : 160}`,
    `\\sl${Math.round((lineHeight || 1.15) * 240)}\\slmult1`,
    ...tabStopsOf(node.attrs?.tabStops).map(tabStop),
  ].join('')
}

const STOP_SIDES = { left: '', center: '\\tqc', right: '\\tqr', decimal: '\\tqdec' }
const STOP_LEADERS = { dot: '\\tldot', dash: '\\tlhyph', line: '\\tlul' }

const tabStop = ({ at, align, leader }: TabStop) =>
  `${STOP_SIDES[align]}${leader ? STOP_LEADERS[leader] : ''}\\tx${twips(at)}`

function picture(attrs: Record<string, any>): string {
  const loaded = loadImage(attrs)
  if (!loaded) return ''
  const { bytes, mime, width, height } = loaded
  const kind = mime === 'image/jpeg' ? '\\jpegblip' : '\\pngblip'
  return `{\\pict${kind}\\picwgoal${twips(width)}\\pichgoal${twips(height)} ${toHex(bytes)}}`
}
