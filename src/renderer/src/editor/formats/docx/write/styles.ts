// The styles part: what the document's design and the user's own styles come to in Word.
import { escapeXml } from '../../../../office'
import { resolveColor } from '../../../../themes'
import type { Design, HeadingLook } from '../../../design'
import { headingLine } from '../../../design/styleSheet'
import {
  type NamedStyle,
  userStyles,
  type WordParagraphStyle,
  wordParagraphStyles,
  wordStyleId,
} from '../../../styles/model'
import { TABLE_LOOKS } from '../../../table/model/tableStyles'
import { CODE_FONT, hexColor } from '../../cssTerms'
import { CODE_STYLE, PARAGRAPH_STYLES, tableStyleId } from '../names'
import { type DocxWriteContext, ROOT_ATTRIBUTES } from './context'
import {
  alignment,
  BOLD,
  fill,
  fonts,
  ITALIC,
  NOT_BOLD,
  NOT_ITALIC,
  type Props,
  paragraphProps,
  runProps,
  sizes,
  UNALIGNED,
  value,
} from './props'

const QUIET = '5E6B78' // headers and footers

interface Style {
  type: 'paragraph' | 'character' | 'table'
  id: string
  name: string
  basedOn?: string
  next?: string
  isDefault?: boolean
  /** Made by a user: LibreOffice keeps that, and not the id. */
  isCustom?: boolean
  quick?: boolean
  paragraph?: Props
  run?: Props
  more?: string
}

/**
 * Writes the parts in the order the schema asks of a style: name, basedOn, next, qFormat, pPr,
 * rPr, then what `more` brings, such as a table's properties. An empty property list leaves its
 * element out. `id` goes into the attribute as it is, so an id built from a user's style has to be
 * escaped before it gets here.
 */
function styleXml(style: Style): string {
  const { type, id, name, basedOn, next, isDefault, isCustom, quick, paragraph, run, more } = style
  const kind = (isDefault ? ' w:default="1"' : '') + (isCustom ? ' w:customStyle="1"' : '')
  const properties = (tag: string, xml: string) => xml && `<w:${tag}>${xml}</w:${tag}>`
  return [
    `<w:style w:type="${type}"${kind} w:styleId="${id}"><w:name ${value(name)}/>`,
    basedOn ? `<w:basedOn ${value(basedOn)}/>` : '',
    next ? `<w:next ${value(next)}/>` : '',
    quick ? '<w:qFormat/>' : '',
    properties('pPr', paragraph ? paragraphProps(paragraph) : ''),
    properties('rPr', run ? runProps(run) : ''),
    `${more ?? ''}</w:style>`,
  ].join('')
}

interface More {
  /** Finished styles. */
  more?: string
  /** No paragraph in a cell takes its distances from the document, so that what readers fill rows with can have none. */
  isClose?: boolean
  /** Most paragraphs run from the right. */
  rtl?: boolean
  /** No paragraph goes on over a page. */
  isWhole?: boolean
}

/** The whole part. */
export function wordStyles(
  design: Design,
  namedStyles: readonly NamedStyle[],
  { more = '', isClose, rtl = false, isWhole }: More = {},
): string {
  const { fonts: scheme, bodySize, spacing, set, colors } = design
  const color = (token: string) => hexColor(resolveColor(colors, token))!
  const closeRows = isClose && { paragraph: { spacing: 'w:after="0"' } }
  // Normal carries the design's alignment, and the styles based on it inherit that. Headers and
  // footers are based on Normal too but must not follow it, so `unaligned` takes it back, and only
  // where there is something to take back.
  const jc = alignment(design.align, rtl)
  const unaligned = jc && { jc: UNALIGNED }
  const styles: Style[] = [
    {
      type: 'paragraph',
      id: 'Normal',
      name: 'Normal',
      isDefault: true,
      quick: true,
      paragraph: { ...(isWhole && { keepLines: '' }), ...(jc && { jc: value(jc) }) },
    },
    ...set.headings.map((look, i) => headingStyle(design, look, i + 1, rtl)),
    {
      type: 'character',
      id: 'Hyperlink',
      name: 'Hyperlink',
      run: { color: value(color(colors.hlink)), u: value('single') },
    },
    ...wordParagraphStyles(namedStyles).map(style => ownStyle(style, rtl)),
    {
      ...PARAGRAPH_STYLES.caption,
      type: 'paragraph',
      basedOn: 'Normal',
      next: 'Normal',
      quick: true,
    },
    ...(['quote', 'code', 'task', 'listItem', 'listContinue', 'rule', 'tocTitle', 'comment'] as const).map(
      (key): Style => ({
        ...PARAGRAPH_STYLES[key],
        type: 'paragraph',
        basedOn: 'Normal',
      }),
    ),
    ...(['header', 'footer'] as const).map(
      (kind): Style => ({
        ...PARAGRAPH_STYLES[kind],
        type: 'paragraph',
        basedOn: 'Normal',
        paragraph: { spacing: 'w:after="0"', ...unaligned },
        run: { color: value(QUIET), ...sizes(20) },
      }),
    ),
    { type: 'character', ...CODE_STYLE, run: fonts(CODE_FONT) },
    ...(['footnote', 'endnote'] as const).flatMap((kind): Style[] => [
      {
        ...PARAGRAPH_STYLES[kind],
        type: 'paragraph',
        basedOn: 'Normal',
        paragraph: { suppressLineNumbers: '', spacing: 'w:after="0" w:line="240" w:lineRule="auto"' },
        run: sizes(20),
      },
      {
        type: 'character',
        id: kind === 'footnote' ? 'FootnoteReference' : 'EndnoteReference',
        name: `${kind} reference`,
        run: { vertAlign: value('superscript') },
      },
    ]),
    { type: 'table', id: 'TableNormal', name: 'Normal Table', isDefault: true, more: TABLE_MARGINS },
    {
      type: 'table',
      id: 'TableGrid',
      name: 'Table Grid',
      basedOn: 'TableNormal',
      ...closeRows,
      more: `<w:tblPr><w:tblBorders>${TABLE_LINES}</w:tblBorders></w:tblPr>`,
    },
    ...TABLE_LOOKS.map(
      ({ id }): Style => ({
        type: 'table',
        id: tableStyleId(id),
        name: `Quorvel ${id}`,
        basedOn: 'TableGrid',
        ...closeRows, // LibreOffice asks only the table's own style
      }),
    ),
  ]
  // Word counts font sizes in half points, so 10.5 pt becomes 21, and rounding keeps the number
  // whole.
  const base = runProps({
    ...fonts(scheme.body),
    ...sizes(Math.round(bodySize * 2)),
    lang: 'w:val="en-US" w:bidi="ar-SA"',
  })
  // The defaults come first, as the schema asks, then the styles built above, then the finished
  // ones from `more`. The body's spacing stands in the defaults alone: Normal does not repeat it,
  // and a style that names only a part of its spacing takes the rest from here.
  return [
    `<w:styles ${ROOT_ATTRIBUTES}><w:docDefaults><w:rPrDefault><w:rPr>${base}</w:rPr></w:rPrDefault>`,
    `<w:pPrDefault><w:pPr><w:spacing ${spacingOf(spacing)} ${lineOf(spacing.line)}`,
    `/></w:pPr></w:pPrDefault></w:docDefaults>${styles.map(styleXml).join('')}${more}</w:styles>`,
  ].join('')
}

/** They look as the user's own, and are named after both. */
export function rolledStyles({ rolled }: DocxWriteContext, namedStyles: readonly NamedStyle[]): string {
  // `own` is an id as the Word file has it, so the user's styles are compared by `wordStyleId` and
  // not by their id here. Where none fits, the Word id itself serves as the name.
  const nameOf = (own: string) => namedStyles.find(({ id }) => wordStyleId(id) === own)?.name ?? own
  return [...rolled]
    .map(([id, { own, role }]) => {
      const name = `${nameOf(own)} (${PARAGRAPH_STYLES[role].name})`
      // Only `basedOn` carries the look. No property is repeated, so that a change to the user's
      // style in Word reaches this one too.
      return styleXml({ type: 'paragraph', id: escapeXml(id), name, basedOn: own, isCustom: true })
    })
    .join('')
}

/**
 * One style for each entry of `caps`, holding nothing but its frame; a context without caps gives
 * an empty string.
 */
export const capStyles = ({ caps }: DocxWriteContext): string =>
  [...(caps ?? [])]
    .map(([id, framePr]) => {
      // A blank goes in where a small letter meets a capital or a digit: an id `DropCap3` would
      // get the name `Drop Cap 3`.
      const name = id.replace(/(?<=[a-z])(?=[A-Z\d])/g, ' ')
      return styleXml({ type: 'paragraph', id, name, basedOn: 'Normal', paragraph: { framePr } })
    })
    .join('')

/**
 * At 15 twips to a px this is 7 px beside the text and 3 px above and below it. `CELL_SIDES` in
 * tables.ts is the two sides together, 2 × 105 = 210, so a change here needs one there.
 */
const TABLE_MARGINS =
  '<w:tblPr><w:tblInd w:w="0" w:type="dxa"/><w:tblCellMar><w:top w:w="45" w:type="dxa"/>' +
  '<w:left w:w="105" w:type="dxa"/><w:bottom w:w="45" w:type="dxa"/><w:right w:w="105" w:type="dxa"/>' +
  '</w:tblCellMar></w:tblPr>'
/**
 * `w:sz` counts eighths of a point, so these lines are half a point wide.
 */
const TABLE_LINES = ['top', 'left', 'bottom', 'right', 'insideH', 'insideV']
  .map(side => `<w:${side} w:val="single" w:sz="4" w:space="0" w:color="000000"/>`)
  .join('')

/**
 * Word counts in 240ths of a single line: 1.15 becomes 276 and 2 becomes 480.
 */
const lineOf = (line: number) => `w:line="${Math.round(line * 240)}" w:lineRule="auto"`
/**
 * From points to twips: 12 pt become 240. The distances in `ownStyle` go into the file unconverted
 * and do not pass through here.
 */
const spacingOf = ({ before, after }: { before: number; after: number }) =>
  `w:before="${Math.round(before * 20)}" w:after="${Math.round(after * 20)}"`

/** What a style comes to in Word. */
export interface StyleLook {
  paragraph: Props
  run: Props
}

/** Of text and of the six levels of headings. */
export function designLooks(design: Design, rtl: boolean): StyleLook[] {
  const { fonts: scheme, bodySize, spacing, set } = design
  const jc = alignment(design.align, rtl)
  // In the file these settings are spread over the defaults and Normal. Here they are put
  // together, since a look has to be complete by itself.
  const text = {
    paragraph: { spacing: `${spacingOf(spacing)} ${lineOf(spacing.line)}`, ...(jc && { jc: value(jc) }) },
    run: { ...fonts(scheme.body), ...sizes(Math.round(bodySize * 2)) },
  }
  const headings = set.headings.map((look, i) => headingStyle(design, look, i + 1, rtl))
  // The index is the level: text stands at 0, the first heading at 1.
  return [text, ...headings.map(({ paragraph = {}, run = {} }) => ({ paragraph, run }))]
}

/** Of the styles that users made, by their ids here. */
export function ownLooks(namedStyles: readonly NamedStyle[], rtl: boolean): ReadonlyMap<string, StyleLook> {
  const looks = userStyles(namedStyles).map((style): [string, StyleLook] => {
    // A list of one goes in, so the first result belongs to this style. Passing through `ownStyle`
    // gives the same properties that `wordStyles` puts into the file.
    const [{ paragraph = {}, run = {} }] = wordParagraphStyles([style]).map(one => ownStyle(one, rtl))
    return [style.id, { paragraph, run }]
  })
  return new Map(looks)
}

function headingStyle(design: Design, look: HeadingLook, level: number, rtl: boolean): Style {
  const { colors, fonts: scheme, spacing } = design
  const line = headingLine(design, look)
  const color = (token: string) => hexColor(resolveColor(colors, token))!
  const rule = `w:val="single" w:sz="6" w:space="3" w:color="${color(look.lineColor ?? look.color)}"`
  // `top` and `bottom` draw that side alone, and another value draws both. The upper line is
  // written first, as the schema orders them.
  const lines = look.line && [
    look.line !== 'bottom' ? `<w:top ${rule}/>` : '',
    look.line !== 'top' ? `<w:bottom ${rule}/>` : '',
  ]
  const jc = alignment(look.align, rtl)
  // A heading inherits from Normal, so what it must not take over is said outright: an alignment
  // of the design is set back with `UNALIGNED`, and bold, italic and capitals are written even
  // when they are off. The line height is named only where it differs from the body's, which the
  // defaults already give.
  return {
    type: 'paragraph',
    id: `Heading${level}`,
    name: `heading ${level}`,
    basedOn: 'Normal',
    next: 'Normal',
    quick: true,
    paragraph: {
      keepNext: '',
      ...(lines && { pBdr: lines.join('') }),
      ...(look.shade && { shd: fill(color(look.shade)) }),
      spacing: spacingOf(look) + (line === spacing.line ? '' : ` ${lineOf(line)}`),
      ...((jc || design.align) && { jc: jc ? value(jc) : UNALIGNED }),
      outlineLvl: value(level - 1),
    },
    run: {
      ...fonts(look.font ?? scheme.heading),
      ...sizes(Math.round(look.size * 2)),
      ...(look.bold ? BOLD : NOT_BOLD),
      ...(look.italic ? ITALIC : NOT_ITALIC),
      caps: look.caps ? '' : value('0'),
      ...(look.underline && { u: value('single') }),
      color: value(color(look.color)),
    },
  }
}

function ownStyle(style: WordParagraphStyle, rtl: boolean): Style {
  const { id, name, basedOn, next, quickFormat, run, paragraph } = style
  const { before, after, line, indentStart, shading, align } = paragraph
  const jc = alignment(align, rtl)
  // Zero is a value of its own: `before: 0` is written and removes the distance of the style
  // underneath, while undefined leaves the attribute out and lets that distance through.
  const spacing = [
    before !== undefined && `w:before="${before}"`,
    after !== undefined && `w:after="${after}"`,
    line !== undefined && `w:line="${line}" w:lineRule="auto"`,
  ].filter(Boolean)
  // `bold` and `italic` have three states: true, false, which switches off what the base style
  // has, and undefined, which inherits it. The id is escaped here because `styleXml` does not do
  // so.
  return {
    type: 'paragraph',
    id: escapeXml(id),
    name,
    isCustom: true,
    basedOn,
    next,
    quick: quickFormat,
    paragraph: {
      ...(shading && { shd: fill(shading) }),
      ...(spacing.length && { spacing: spacing.join(' ') }),
      ...(indentStart !== undefined && { ind: `w:start="${indentStart}"` }),
      ...(jc && { jc: value(jc) }),
    },
    run: {
      ...(run.font && fonts(run.font)),
      ...(run.size && sizes(run.size)),
      ...(run.bold !== undefined && (run.bold ? BOLD : NOT_BOLD)),
      ...(run.italic !== undefined && (run.italic ? ITALIC : NOT_ITALIC)),
      ...(run.underline && { u: value(run.underline) }),
      ...(run.color && { color: value(run.color) }),
    },
  }
}
