// Web pages: a document as one file that any browser shows and prints on its own paper.
import { Extension, type Extensions, generateHTML } from '@tiptap/core'
import { firstFamily, standIns } from '../../fonts/families'
import { escapeXml, withoutForbidden } from '../../office'
import { type Design, designCss, designOf } from '../design'
import { pageDimensions } from '../pageLayout/model'
import { withDirections } from '../paragraph/sides'
import { type DocumentJson, type NodeJson, schemaExtensions } from '../schema'
import { BULLETS } from './docx/names'
import { isRtl, startsRtl, textOf } from './looks'
import { formOfLevel, fullStyle, shownStyle } from './numbers'
import {
  type DecodedPictures,
  fittedSize,
  heightsInBox,
  loadImage,
  type PageHeights,
  pageHeights,
  roomInBox,
} from './pictures'
import { expandToc } from './plain'
import type { SaveInput } from './records'
import { textWidth } from './sections'

/** Tells a page of this program, whose blanks and tabs all count. */
export const OWN_PAGE = '<meta name="generator" content="Quorvel">'

/** What such a page holds of a document's plain form as it is. */
export const HTML_KEEPS = ['bookmark', 'leaderTab', 'textBox'] as const

const PLAIN_BULLETS = ['disc', 'circle', 'square'] // every browser draws them itself

/** How the document's own attributes look: the editor has them in its style sheets. */
const LOOKS = [
  '[data-border="box"] { border: var(--border-line, 1px solid #000); padding: 4pt }',
  '[data-border="top"] { border-top: var(--border-line, 1px solid #000); padding-top: 4pt }',
  '[data-border="bottom"] { border-bottom: var(--border-line, 1px solid #000); padding-bottom: 4pt }',
  '[data-drop-cap]::first-letter { float: inline-start; padding-inline: 0.06em; font-size: calc(var(--drop-lines, 3) * 1.15em); font-weight: bold; line-height: 1 }',
  '[data-drop-cap] { display: flow-root }',
  '[data-drop-cap="margin"]::first-letter { margin-inline-start: -1.1em }',
  '[data-effect="shadow"] { text-shadow: 0.07em 0.07em 0.1em rgb(0 0 0 / 45%) }',
  '[data-effect="outline"] { -webkit-text-fill-color: transparent; -webkit-text-stroke: 0.03em currentColor }',
  '[data-effect="glow"] { text-shadow: 0 0 0.35em #f2c14e }',
  '[data-case="caps"] { text-transform: uppercase }',
  '[data-case="small"] { font-variant-caps: small-caps }',
  '[data-case="none"] { text-transform: none }',
  'code, pre { direction: ltr; font-family: Consolas, monospace; font-size: 0.92em }',
  'pre { margin: 8pt 0; padding: 8px 12px; background: #f2f2f2; text-align: left; white-space: pre-wrap }',
  'p, h1, h2, h3, h4, h5, h6 { white-space: pre-wrap; tab-size: 48px }',
  'li > p { margin: 0 }',
  'ol ol { list-style: lower-alpha }',
  'ol ol ol, [data-list-style="alpha"] ol { list-style: lower-roman }',
  '[data-list-style="arabic"] ol { list-style: arabic-indic }',
  ...Object.entries(BULLETS).map(
    ([name, [mark]]) =>
      `ul[data-list-style="${name}"] { list-style: ${PLAIN_BULLETS.includes(name) ? name : `"${mark}  "`} }`,
  ),
  '[data-list-style="multilevel"], [data-list-style="multilevel"] ol { counter-reset: multilevel; list-style: none }',
  '[data-list-style="multilevel"] li { counter-increment: multilevel }',
  '[data-list-style="multilevel"] ul > li { counter-increment: none }',
  // Lists in it with marks of their own keep those.
  '[data-list-style="multilevel"] > li::marker, [data-list-style="multilevel"] ol:not([data-list-style]) > li::marker { content: counters(multilevel, ".") var(--stop, ".") " " !important }',
  '[data-bare-from="0"], [data-bare-from="1"] > li > ol, [data-bare-from="2"] > li > ol > li > ol { --stop: "" }',
  'p:has(> .leader-tab) { display: flex; align-items: baseline }',
  '.leader-tab { flex: 1 0 24px; margin-inline: 4px; border-bottom: 1px none }',
  ...['dot:dotted', 'dash:dashed', 'line:solid'].map(look => {
    const [name, line] = look.split(':')
    return `.leader-tab.${name} { border-bottom-style: ${line} }`
  }),
  '.text-box { margin: 8px 0; max-width: 100% }',
  '.text-box > tbody > tr > td { padding: 8px 12px }',
  'img[data-wrap="left"], .text-box[data-float="left"] { float: left; margin-right: 12px }',
  'img[data-wrap="right"], .text-box[data-float="right"] { float: right; margin-left: 12px }',
  'img[data-wrap-type="topBottom"] { display: block; margin: 0 auto }',
  '[data-borderless] { border: none }',
  '[data-dir="down"] { writing-mode: vertical-rl }',
  '[data-dir="up"] { writing-mode: sideways-lr }',
  'table[data-talign="center"] { margin-inline: auto }',
]

/** A task's box stands beside its text. */
const TASK_RULES = [
  'ul[data-type="taskList"] { list-style: none; padding: 0 }',
  'ul[data-type="taskList"] > li { display: flex; gap: 6px }',
]

const COUNTERS: Record<string, string> = {
  decimal: 'decimal',
  lowerLetter: 'lower-alpha',
  upperLetter: 'upper-alpha',
  lowerRoman: 'lower-roman',
  upperRoman: 'upper-roman',
  hindiNumbers: 'arabic-indic',
  arabicAbjad: 'abjad',
  arabicAlpha: 'abjad',
}
// Arabic data: how the numbers of such a list look.
const ABJAD = '@counter-style abjad { system: alphabetic; symbols: "أ" "ب" "ج" "د" "هـ" "و" "ز" "ح" "ط" "ي" }'

/** How the numbers of the document's own lists look. */
function listRules(doc: NodeJson): string[] {
  const rules = new Set<string>()
  const visit = ({ type, attrs, content }: NodeJson) => {
    const style = String(attrs?.listStyle ?? '')
    if (type === 'orderedList' && style) {
      const { format, before, after } = formOfLevel(fullStyle({ type, attrs }), 0)
      const counter = COUNTERS[format]
      if (counter === 'abjad') rules.add(ABJAD)
      const marker = `"${before}" counter(list-item, ${counter}) "${after} "`
      const bare = after ? '' : '[data-bare-from="0"]'
      rules.add(`ol[data-list-style="${escapeXml(style)}"]${bare} > li::marker { content: ${marker} }`)
    }
    content?.forEach(visit)
  }
  visit(doc)
  return [...rules]
}

const hasTasks = (node: NodeJson): boolean =>
  node.type === 'taskList' || Boolean(node.content?.some(hasTasks))

/** For a document in its plain form. Needs a page to render in; elsewhere `render` does it. */
export function writeHtml(
  input: SaveInput,
  render: (doc: DocumentJson, extensions: Extensions) => string = generateHTML,
): Uint8Array {
  const { doc, layout, title, toc, home } = input
  const { w, h } = pageDimensions(layout)
  const { marginTop, marginRight, marginBottom, marginLeft } = layout
  const design = designOf(layout)
  const rules = [
    `@page { size: ${w}px ${h}px; margin: ${marginTop}px ${marginRight}px ${marginBottom}px ${marginLeft}px }`,
    `body { max-width: ${w - marginLeft - marginRight}px; margin-block: 40px; margin-inline: auto; padding: 0 16px; ` +
      `font-family: Calibri, 'Segoe UI', Arial, sans-serif; font-size: 11pt; line-height: 1.15 }`,
    'p { margin: 0 0 8pt; orphans: 2; widows: 2 }',
    'p.close { margin-bottom: 0.1pt }', // for none at all LibreOffice puts half a centimetre
    'h1, h2, h3, h4, h5, h6 { line-height: 1.15 }',
    'table { width: 100%; margin: 6px 0; border: none; border-collapse: collapse; table-layout: fixed }',
    'table[data-fit="contents"] { width: auto; table-layout: auto }',
    'td, th { border: 1px solid #000; padding: 3px 7px; text-align: start; vertical-align: top }',
    'td p, th p { margin: 0 }',
    'img { max-width: 100%; height: auto }',
    'blockquote { margin: 0 0 8pt; padding-inline-start: 14px; border-inline-start: 3px solid #bfc5cc }',
    'div[data-page-break] { break-after: page }',
    // LibreOffice reads no rule after the first of those below. Word processors know none for an element inside another.
    withKinds(withPlainRules(designCss(design, 'body'), design)),
    ...LOOKS,
    ...(layout.pageColor ? [`html { background: ${layout.pageColor} }`] : []),
    ...(hasTasks(doc) ? TASK_RULES : []),
    ...listRules(doc),
  ]
  const page = [
    '<!doctype html>',
    `<html lang="${home === 'ltr' && !startsRtl(textOf(doc)) ? 'en' : 'ar'}">`,
    '<head>',
    '<meta charset="utf-8">',
    OWN_PAGE,
    `<title>${escapeXml(title)}</title>`,
    '<style>',
    ...rules,
    '</style>',
    '</head>',
    `<body${layout.pageColor ? ` bgcolor="${escapeXml(layout.pageColor)}"` : ''}>`, // for word processors
    withoutForbidden(
      withPlainLooks(
        render(
          withPictureWidths(
            withPlainAttributes(withDirections(expandToc(doc, toc, true), home)),
            textWidth(layout),
            pageHeights(input),
          ),
          [...schemaExtensions(), QuoteDirection, PictureDepth],
        ),
        design,
      ),
    ),
    '</body>',
    '</html>',
    '',
  ]
  return new TextEncoder().encode(page.join('\n'))
}

/** As LibreOffice reads them: it knows no sides by the way the text runs, and for no distance it puts its own. */
const withPlainRules = (css: string, { spacing }: Design): string =>
  css
    .replace(/\bbody (?=\w)/g, '')
    .replace(
      /^p \{ margin: (\S+) 0 ([^; ]+)/m,
      `p { line-height: ${spacing.line}; margin-top: $1; margin-bottom: $2`,
    )
    .replaceAll('margin-bottom: 0pt', 'margin-bottom: 0.1pt')
    .replaceAll('-block-start', '-top')
    .replaceAll('-block-end', '-bottom')

const LIST_TYPES: Record<string, string> = {
  lowerLetter: 'a',
  upperLetter: 'A',
  lowerRoman: 'i',
  upperRoman: 'I',
}

/** Word processors know neither the side of "auto" nor the list marks of a style sheet. */
function withPlainAttributes<Node extends NodeJson>(node: Node, around: readonly NodeJson[] = []): Node {
  const { type, attrs, content } = node
  const style = attrs?.listStyle ?? shownStyle(type, around)
  const mark = type === 'orderedList' && LIST_TYPES[formOfLevel(style, 0).format]
  const inside = /List$/.test(type) ? [...around, node] : around
  const isOpen = attrs?.dir === 'auto' && textOf(node).trim() !== ''
  return {
    ...node,
    attrs: { ...attrs, ...(mark && { type: mark }), ...(isOpen && { dir: isRtl(node) ? 'rtl' : 'ltr' }) },
    ...(content && { content: content.map(child => withPlainAttributes(child, inside)) }),
  }
}

const CELL_SIDES = 14 // px, the room that a cell has beside its words

/** They know no widest size: a picture without a width of its own gets the one that it has here. */
function withPictureWidths<Node extends NodeJson>(
  node: Node,
  room: number,
  heights: PageHeights,
  known: DecodedPictures = new Map(),
): Node {
  const { type, attrs, content = [] } = node
  if (type === 'image') {
    const own =
      attrs?.width && attrs.height
        ? { width: Number(attrs.width), height: Number(attrs.height) }
        : loadImage(attrs ?? {}, known, room)
    if (!own) return node
    const shown = fittedSize(own, attrs ?? {}, room, heights)
    if (shown === own && attrs?.width) return node
    const [width, height] = [shown.width, shown.height].map(Math.round)
    return { ...node, attrs: { ...attrs, width, ...(attrs?.height && { height }) } }
  }
  if (!content.length) return node
  const inner = (child: NodeJson) => {
    if (type === 'textBox') return roomInBox(attrs ?? {}, room)
    if (type !== 'tableRow') return room
    const given = [child.attrs?.colwidth ?? []].flat().reduce((sum, width) => sum + (Number(width) || 0), 0)
    return Math.max(1, (given || room / content.length) - CELL_SIDES)
  }
  const own = type === 'textBox' ? heightsInBox(heights) : heights
  return { ...node, content: content.map(child => withPictureWidths(child, inner(child), own, known)) }
}

/** They have the line of every quotation at its left. */
const RTL_QUOTE = 'border-left: none; border-right: 3px solid #bfc5cc; padding-left: 0; padding-right: 14px'

/** They leave out a line of blanks alone. */
const BLANK_LINE = /(<(?:p|h\d)\b[^>]*>(?:<\w+[^>]*>)*) +(?=(?:<\/\w+>)*<\/(?:p|h\d)>)/g

/** They begin a page only with words. */
const AFTER_BREAK =
  /(?<=<div data-page-break[^>]*><\/div>(?:<(?:[uo]l|li|blockquote)\b[^>]*>)*)<(?:p|h\d|table)\b[^>]*/g

const CELL_PADDING = 4 // px, which word processors add to the height of a cell

/** Word processors pass over much of a page's style sheet, and take these attributes instead. */
const withPlainLooks = (html: string, { set }: Design): string =>
  withWholeBoxes(withPlacedTables(withClosedLines(html)))
    .replace(/<col style="width: (\d+)px/g, '<col width="$1" style="width: $1px')
    .replace(/<col style="min-width[^>]*/g, '<col width="1*" style="width: auto"') // all of one width
    .replace(REPEATED_ROW, '<thead>$1</thead><tbody>')
    .replace(
      /<t[dh](?=[^>]* data-cell-height="(\d+)")/g,
      (start, height: string) => `${start} height="${Math.max(1, Number(height) - 2 * CELL_PADDING)}"`,
    )
    .replace(
      /<t[dh]\b[^>]*/g,
      start => `${start} valign="${/vertical-align: (\w+)/.exec(start)?.[1] ?? 'top'}"`,
    )
    .replace(/<t[dh](?=[^>]* data-borders=)[^>]*/g, withFirmLines)
    .replace(/<(?:p|h(\d))(?=[^>]* dir="rtl")[^>]*/g, (start: string, level?: string) => {
      const usual = level && set.headings[Number(level) - 1]?.align
      const align = /\btext-align: (\w+)/.exec(start)?.[1] ?? (usual || 'right')
      return start.replace(' ', ` align="${align}" `)
    })
    .replace(/<(?:p|h\d)(?=[^>]* data-border="(box|top|bottom)")[^>]*/g, withOwnBorder)
    .replace(
      /(<mark data-color="([^"]*)"[^>]*>)(.*?)<\/mark>/gs,
      '$1<span style="background: $2">$3</span></mark>',
    )
    .replace(/<span(?=[^>]* data-case="(caps|small)")[^>]*/g, (start: string, name: string) =>
      withStyle(start, name === 'caps' ? 'text-transform: uppercase' : 'font-variant: small-caps'),
    )
    .replace(/<blockquote(?=[^>]* dir="rtl")/g, `$& style="${RTL_QUOTE}"`)
    .replace(/<ul(?=[^>]* data-list-style="(circle|square)")/g, '<ul type="$1"')
    .replace(/<img(?=[^>]*? data-wrap="(left|right)")[^>]*/g, (start: string, side: string) =>
      withStyle(
        start.replace('<img', `<img align="${side}"`),
        `margin-${side === 'left' ? 'right' : 'left'}: 12px`,
      ),
    )
    .replace(/(<a\b[^>]*><img)/g, '$1 border="0"')
    .replace(/<(?:p|h\d)(?=[^>]* data-page-before="true")[^>]*/g, start =>
      withStyle(start, 'page-break-before: always'),
    )
    .replace(AFTER_BREAK, start => withStyle(start, 'page-break-before: always'))
    .replace(/(<(p|h\d)\b[^>]*>)(?=<\/\2>)/g, '$1<br>') // or the line has no height
    .replace(BLANK_LINE, '$1&nbsp;')
    .replace(/(<span[^>]* class="leader-tab[^>]*>)(?=<\/span>)/g, '$1&emsp;')
    .replace(/<[^>]* style="[^>]*/g, withKinds)

/** Who lacks a font sees another of its kind. */
const withKinds = (css: string): string =>
  css.replace(/(font-family: )((?:&quot;|[^;"},])+)((?:&quot;|[^;"}])*)/g, (_, start, font, others) => {
    const own = standIns(firstFamily(font.replaceAll('&quot;', '')))
    return `${start}${font}${own ? `, ${own}` : others}`
  })

/** They have no line thinner than a pixel, and beside lines of its own a cell has no room that it doesn't name. */
const withFirmLines = (start: string): string =>
  withStyle(start.replace(/\b0\.\d+px/g, '1px'), 'padding: 3px 7px')

const REPEATED_ROW = /<tbody>(<tr(?=[^>]* data-repeat=)(?:(?!<table).)*?<\/tr>)(?=<tr)/gs

/** Only the cell of a table holds blocks together for them. */
function withWholeBoxes(html: string): string {
  const ends: string[] = []
  return html.replace(/<div[^>]*>|<\/div>/g, (tag, at: number) => {
    if (tag === '</div>') return ends.pop() ?? tag
    const isBox = tag.includes(' class="text-box"')
    const side = / data-float="(left|right)"/.exec(tag)?.[1]
    const isPlaced = isBox && !side && / dir="(\w+)"/.exec(html.slice(at))?.[1] === 'rtl'
    ends.push(isBox ? `</td></tr></table>${isPlaced ? '</div>' : ''}` : '</div>')
    return isBox ? `${isPlaced ? '<div align="right">' : ''}${boxStart(tag, side)}` : tag
  })
}

/** Its lines are those of the cell. Where one declaration is strange to them, they take none after it. */
function boxStart(tag: string, side?: string): string {
  const [width = 240] = / data-width="(\d+)/.exec(tag)?.slice(1) ?? []
  const fill = / data-fill="(#\w{6})"/.exec(tag)?.[1]
  const place = side ? ` align="${side}" hspace="12"` : ''
  return tag
    .replace(
      '<div',
      `<table width="${width}" cellspacing="0" cellpadding="8"${place}${fill ? ` bgcolor="${fill}"` : ''}`,
    )
    .replace(/--width: \w+; /, side ? `float: ${side}; ` : '')
    .replace(
      /border-color: ([^;"]*)(.*)/s,
      (_, color, end) => `border: none${end}<tr><td style="border: 1px solid ${color}; padding: 8px 12px">`,
    )
}

/** The end of the lists around an item's last line, as far as no other item follows. */
const LAST_LINE = /^.*?<\/p>((?:<\/(?:li|[uo]l)>)*)/s

/** They leave room below every paragraph, unless it says itself that it stands in a cell or an item with another below. */
function withClosedLines(html: string): string {
  const around: string[] = []
  const endsList = (at: number) => {
    const ends = LAST_LINE.exec(html.slice(at))?.[1].match(/<\/[uo]l>/g)?.length ?? 0
    return around.every(name => name === 'li') && ends === around.length
  }
  return html.replace(
    /<(\/?)(td|th|li|blockquote|p)(?=[ >])/g,
    (tag, end: string, name: string, at: number) => {
      if (name === 'p')
        return !end && /^(td|th|li)$/.test(around.at(-1) ?? '') && !endsList(at)
          ? `${tag} class="close"`
          : tag
      if (end) around.pop()
      else around.push(name)
      return tag
    },
  )
}

/** Only what stands around a table moves it to a side without text beside it. */
function withPlacedTables(html: string): string {
  const ends: string[] = []
  return html.replace(/<table([^>]*)|<\/table>/g, (tag, attributes: string | undefined, at: number) => {
    if (attributes === undefined) return tag + (ends.pop() ?? '')
    const width = / style="width: (\d+)px/.exec(attributes)?.[1]
    const side =
      / data-talign="(\w+)"/.exec(attributes)?.[1] ?? (attributes.includes(' dir="rtl"') ? 'right' : 'left')
    const isPlaced = width !== undefined && side !== 'left'
    ends.push(isPlaced ? '</div>' : '')
    const indent = / data-tindent="(\d+)"/.exec(attributes)?.[1]
    const own = indent
      ? attributes.replace(' style="', ` style="margin-inline-start: ${indent}px; `)
      : attributes
    const hasLines = /<t[dh](?![^>]* data-borderless)/.test(html.slice(at, html.indexOf('</table>', at)))
    return `${isPlaced ? `<div align="${side}">` : ''}<table width="${width ?? '100%'}" border="${hasLines ? 1 : 0}" cellspacing="0" cellpadding="${CELL_PADDING}"${own}`
  })
}

function withOwnBorder(start: string, border: string): string {
  const line = /--border-line: ([^;"]*)/.exec(start)?.[1] ?? '1px solid #000000'
  const side = border === 'box' ? '' : `-${border}`
  return withStyle(start, `border${side}: ${line}; padding${side}: 4pt`)
}

const withStyle = (start: string, look: string): string =>
  start.includes(' style="') ? start.replace(' style="', ` style="${look}; `) : `${start} style="${look}"`

/** Browsers take the style, word processors the attribute. */
const PictureDepth = Extension.create({
  name: 'pictureDepth',
  addGlobalAttributes: () => [
    {
      types: ['image'],
      attributes: {
        depth: {
          default: null,
          renderHTML: ({ depth }) =>
            depth ? { align: 'absmiddle', style: `vertical-align: ${-Math.round(depth)}px` } : {},
        },
      },
    },
  ],
})

/** The editor finds the side of a quotation anew each time; a page needs it written down. */
export const QuoteDirection = Extension.create({
  name: 'quoteDirection',
  addGlobalAttributes: () => [{ types: ['blockquote'], attributes: { dir: { default: null } } }],
})
