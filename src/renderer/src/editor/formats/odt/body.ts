// The body of an OpenDocument text, written in one walk through the document.
import { escapeXml } from '../../../office'
import type { HeadingFacts } from '../../design'
import type { MarkJson, NodeJson } from '../../schema/json'
import type { CellBorders } from '../../schema/tables'
import { CODE_FONT, hexColor, isRtl, runStyle, runsRtl, textOf } from '../looks'
import { formOfLevel } from '../numbers'
import { type DecodedPictures, loadImage } from '../pictures'
import { type ListPlace, listMarker, listPlace, tableGrid } from '../plain'
import { OdtStyles } from './styles'

export interface OdtPicture {
  name: string
  mime: string
  bytes: Uint8Array
}

const NUMBER_FORMATS: Record<string, string> = {
  decimal: '1',
  lowerLetter: 'a',
  upperLetter: 'A',
  lowerRoman: 'i',
  upperRoman: 'I',
  hindiNumbers: '١, ٢, ٣, ...',
}
const QUOTE_INDENT = 24 // px
const CELL = 'fo:border="0.75pt solid #8b949e" fo:padding="0.05in"'
const CELL_SIDES = ['top', 'bottom', 'left', 'right'] as const
const PARAGRAPH_LINES: Record<string, readonly string[]> = { box: [''], top: ['-top'], bottom: ['-bottom'] }
const ALIGNMENTS = ['center', 'justify', 'left', 'right']

export const pt = (px: number) => `${(px * 0.75).toFixed(2)}pt`

/** The same font or size for every script. */
const both = (name: string, value: string) => `fo:${name}="${value}" style:${name}-complex="${value}"`
export const fontFamily = (font: string) => both('font-family', `'${escapeXml(font.replaceAll("'", ''))}'`)
export const fontSize = (points: number) => both('font-size', `${points}pt`)

type Attrs = Record<string, any>

export class OdtBody {
  readonly styles = new OdtStyles()
  readonly pictures: OdtPicture[] = []
  /** Names of list styles by how their numbers look. */
  readonly numberStyles = new Map<string, string>()
  private readonly decoded: DecodedPictures = new Map()
  /** Of spaces side by side a reader keeps one, also across runs, and none at a paragraph's start. */
  private afterSpace = true
  /** The look of the heading being written. */
  private heads: HeadingFacts | null = null

  constructor(private readonly headings: readonly HeadingFacts[]) {}

  blocks(nodes: readonly NodeJson[], extraIndent = 0): string {
    return nodes.map(node => this.block(node, extraIndent)).join('')
  }

  private block(node: NodeJson, extraIndent: number): string {
    const { type, content = [] } = node
    switch (type) {
      case 'paragraph':
        return this.paragraph(node, extraIndent)
      case 'heading':
        return this.heading(node)
      case 'bulletList':
      case 'orderedList':
      case 'taskList':
        return this.list(node)
      case 'blockquote':
        return content
          .map(child => this.block(child, child.type === 'paragraph' ? extraIndent + QUOTE_INDENT : 0))
          .join('')
      case 'codeBlock':
        return this.code(node)
      case 'horizontalRule':
        return this.emptyParagraph('fo:border-bottom="0.75pt solid #a0a0a0"')
      case 'pageBreak':
        return this.emptyParagraph('fo:break-after="page"')
      case 'table':
        return this.table(node)
      default:
        return ''
    }
  }

  private emptyParagraph(properties: string): string {
    return `<text:p text:style-name="${this.styles.name('paragraph', properties)}"/>`
  }

  private paragraphStyle(node: NodeJson, extraIndent = 0): string {
    return this.styles.name('paragraph', paragraphProperties(node, extraIndent))
  }

  private paragraph(node: NodeJson, extraIndent: number, prefix = ''): string {
    const style = this.paragraphStyle(node, extraIndent)
    return `<text:p text:style-name="${style}">${prefix}${this.inline(node.content, prefix !== '')}</text:p>`
  }

  private heading(node: NodeJson): string {
    const level = Math.min(6, Math.max(1, Number(node.attrs?.level) || 1))
    // One look for each run: of a span directly in another, readers keep the inner one's alone.
    this.heads = this.headings[level - 1]
    const text = this.inline(node.content)
    this.heads = null
    return `<text:h text:style-name="${this.paragraphStyle(node)}" text:outline-level="${level}">${text}</text:h>`
  }

  private list(node: NodeJson, around?: ListPlace): string {
    const { type, attrs, content = [] } = node
    const place = listPlace(node, around)
    const before = (Number(attrs?.start) || 1) - 1
    // What the format has no numbers for stands in the text.
    const isWritten =
      type === 'taskList' ||
      (type === 'orderedList' && !NUMBER_FORMATS[formOfLevel(place.style, place.level).format])
    const items = content.map((item, i) => {
      const [first, ...rest] = item.content ?? []
      const marker = isWritten ? listMarker(type, before + i, Boolean(item.attrs?.checked), place) : ''
      const isText = first?.type === 'paragraph'
      const start = isText ? this.paragraph(first, 0, marker) : first ? this.block(first, 0) : ''
      const from = i === 0 && Number(attrs?.start) > 1 ? ` text:start-value="${attrs?.start}"` : ''
      const more = rest.map(inner =>
        /List$/.test(inner.type) ? this.list(inner, place) : this.block(inner, 0),
      )
      return `<text:list-item${from}>${start}${more.join('')}</text:list-item>`
    })
    const style = type === 'orderedList' ? this.numberStyle(place) : 'BulletList'
    return `<text:list text:style-name="${style}">${items.join('')}</text:list>`
  }

  private numberStyle({ style, level }: ListPlace): string {
    const { format, before, after } = formOfLevel(style, level)
    const name = `Numbers${this.numberStyles.size + 1}`
    const known = NUMBER_FORMATS[format] ?? ''
    const key = [
      `style:num-format="${known}"`,
      known && before && `style:num-prefix="${before}"`,
      known && after && `style:num-suffix="${after}"`,
    ]
      .filter(Boolean)
      .join(' ')
    if (!this.numberStyles.has(key)) this.numberStyles.set(key, name)
    return this.numberStyles.get(key)!
  }

  private code(node: NodeJson): string {
    const style = this.styles.name('text', `fo:font-family="'${CODE_FONT}'" fo:font-size="10pt"`)
    return textOf(node)
      .split('\n')
      .map(line => {
        this.afterSpace = true
        return `<text:p><text:span text:style-name="${style}">${this.odfText(line)}</text:span></text:p>`
      })
      .join('')
  }

  private table(node: NodeJson): string {
    const { columns, rows } = tableGrid(node)
    const plain = this.styles.name('table-cell', CELL)
    const lines = rows.map(cells => {
      const places = cells.map(({ cell, covered, columns, rows }) => {
        if (covered) return '<table:covered-table-cell/>'
        const style = cell ? this.cellStyle(cell) : plain
        const spans =
          (columns > 1 ? ` table:number-columns-spanned="${columns}"` : '') +
          (rows > 1 ? ` table:number-rows-spanned="${rows}"` : '')
        const text = (cell && this.blocks(cell.content ?? [])) || '<text:p/>'
        return (
          `<table:table-cell table:style-name="${style}" office:value-type="string"${spans}>${text}</table:table-cell>` +
          '<table:covered-table-cell/>'.repeat(columns - 1)
        )
      })
      return `<table:table-row>${places.join('')}</table:table-row>`
    })
    // Without it the first column of an Arabic table stands at the left.
    const side = runsRtl(node)
      ? ` table:style-name="${this.styles.name('table', 'style:writing-mode="rl-tb" table:align="margins"')}"`
      : ''
    return (
      `<table:table${side}><table:table-column table:number-columns-repeated="${columns}"/>` +
      `${lines.join('')}</table:table>`
    )
  }

  private cellStyle({ attrs }: NodeJson): string {
    const fill = hexColor(attrs?.backgroundColor)
    const own: CellBorders | null = attrs?.borderless ? {} : (attrs?.borders ?? null)
    const lines = CELL_SIDES.map(side => {
      const { s, w = 0.75, c } = own?.[side] ?? { s: attrs?.borderless ? 'none' : 'solid', c: '#8b949e' }
      return `fo:border-${side}="${s === 'none' ? s : `${w}pt ${s} #${hexColor(c) ?? '000000'}`}"`
    })
    const middle = attrs?.verticalAlign && `style:vertical-align="${attrs.verticalAlign}"`
    return this.styles.name(
      'table-cell',
      [
        own ? `${lines.join(' ')} fo:padding="0.05in"` : CELL,
        fill && `fo:background-color="#${fill}"`,
        middle,
      ]
        .filter(Boolean)
        .join(' '),
    )
  }

  private inline(nodes: readonly NodeJson[] = [], afterSpace = true): string {
    this.afterSpace = afterSpace
    return nodes.map(node => this.inlineNode(node)).join('')
  }

  private inlineNode(node: NodeJson): string {
    if (node.type === 'text') return this.run(node.text ?? '', node.marks)
    this.afterSpace = node.type === 'hardBreak'
    if (node.type === 'hardBreak') return '<text:line-break/>'
    return node.type === 'image' ? this.picture(node.attrs ?? {}) : ''
  }

  private run(text: string, marks?: readonly MarkJson[]): string {
    const style = runStyle(marks)
    const properties = runProperties(style, this.heads)
    let xml = this.odfText(text)
    if (properties)
      xml = `<text:span text:style-name="${this.styles.name('text', properties)}">${xml}</text:span>`
    return style.href
      ? `<text:a xlink:type="simple" xlink:href="${escapeXml(style.href)}">${xml}</text:a>`
      : xml
  }

  private odfText(text: string): string {
    const xml = escapeXml(text).replace(/\t| +/g, (found, at: number) => {
      if (found === '\t') return '<text:tab/>'
      const isLost = at === 0 && this.afterSpace
      const more = isLost ? found.length : found.length - 1
      return `${isLost ? '' : ' '}${more ? `<text:s text:c="${more}"/>` : ''}`
    })
    if (text) this.afterSpace = text.endsWith(' ')
    return xml
  }

  private picture(attrs: Attrs): string {
    const picture = loadImage(attrs, this.decoded)
    if (!picture) return ''
    const { bytes, mime, ext, width, height } = picture
    const name = `Pictures/${this.pictures.length + 1}.${ext}`
    this.pictures.push({ name, mime, bytes })
    return [
      `<draw:frame text:anchor-type="as-char" svg:width="${pt(width)}" svg:height="${pt(height)}">`,
      `<draw:image xlink:href="${name}" xlink:type="simple" xlink:show="embed" xlink:actuate="onLoad"/>`,
      '</draw:frame>',
    ].join('')
  }
}

function paragraphProperties(node: NodeJson, extraIndent: number): string {
  const { textAlign, lineHeight, spaceBefore, spaceAfter, indent, textIndent } = node.attrs ?? {}
  const { indentRight, shading, border, pageBreakBefore, keepNext, keepLines } = node.attrs ?? {}
  const fill = hexColor(shading)
  const rtl = isRtl(node)
  const isSet = (value: unknown): value is number => value !== null && value !== undefined
  const start = (Number(indent) || 0) + extraIndent
  const align = ALIGNMENTS.includes(textAlign) ? textAlign : rtl ? 'right' : ''
  return [
    `style:writing-mode="${rtl ? 'rl-tb' : 'lr-tb'}"`,
    align && `fo:text-align="${align}"`,
    lineHeight && `fo:line-height="${Math.round(lineHeight * 100)}%"`,
    isSet(spaceBefore) && `fo:margin-top="${pt(spaceBefore)}"`,
    isSet(spaceAfter) && `fo:margin-bottom="${pt(spaceAfter)}"`,
    start && `fo:margin-left="${pt(start)}"`, // counted from the line's start, whichever side that is
    indentRight && `fo:margin-right="${pt(indentRight)}"`,
    textIndent && `fo:text-indent="${pt(textIndent)}"`,
    fill && `fo:background-color="#${fill}"`,
    ...(PARAGRAPH_LINES[border] ?? []).map(
      side => `fo:border${side}="0.75pt solid #000000" fo:padding${side}="4pt"`,
    ),
    pageBreakBefore && 'fo:break-before="page"',
    keepNext && 'fo:keep-with-next="always"',
    keepLines && 'fo:keep-together="always"',
  ]
    .filter(Boolean)
    .join(' ')
}

function runProperties(style: ReturnType<typeof runStyle>, heading: HeadingFacts | null): string {
  const font = style.code ? CODE_FONT : (style.font ?? heading?.font)
  const color = style.color ?? heading?.color
  const size = style.size ?? heading?.pt
  const isBold = style.bold ?? heading?.bold
  return [
    (isBold || heading) && both('font-weight', isBold ? 'bold' : 'normal'),
    (style.italic ?? heading?.italic) && both('font-style', 'italic'),
    style.underline &&
      'style:text-underline-style="solid" style:text-underline-width="auto" style:text-underline-color="font-color"',
    style.strike && 'style:text-line-through-style="solid"',
    style.sub && 'style:text-position="sub 58%"',
    style.sup && 'style:text-position="super 58%"',
    color && `fo:color="#${color}"`,
    style.highlight && `fo:background-color="#${style.highlight}"`,
    font && fontFamily(font),
    size && fontSize(size),
  ]
    .filter(Boolean)
    .join(' ')
}
