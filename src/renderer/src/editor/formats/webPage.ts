// Web pages: a document as one file that any browser shows and prints on its own paper.
import { Extension, type Extensions, generateHTML } from '@tiptap/core'
import { escapeXml, withoutForbidden } from '../../office'
import { designCss, designOf } from '../design'
import { pageDimensions } from '../pageLayout/model'
import { withDirections } from '../paragraph/sides'
import { type DocumentJson, type NodeJson, schemaExtensions } from '../schema'
import { startsRtl, textOf } from './looks'
import { formOfLevel } from './numbers'
import { expandToc } from './plain'
import type { SaveInput } from './records'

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
      const { format, before, after } = formOfLevel(style, 0)
      const counter = COUNTERS[format]
      if (counter === 'abjad') rules.add(ABJAD)
      const marker = `"${before}" counter(list-item, ${counter}) "${after} "`
      rules.add(`ol[data-list-style="${escapeXml(style)}"] > li::marker { content: ${marker} }`)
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
  { doc, layout, title, toc, home }: SaveInput,
  render: (doc: DocumentJson, extensions: Extensions) => string = generateHTML,
): Uint8Array {
  const { w, h } = pageDimensions(layout)
  const { marginTop, marginRight, marginBottom, marginLeft } = layout
  const rules = [
    `@page { size: ${w}px ${h}px; margin: ${marginTop}px ${marginRight}px ${marginBottom}px ${marginLeft}px }`,
    `body { max-width: ${w - marginLeft - marginRight}px; margin: 40px auto; padding: 0 16px; ` +
      `font-family: Calibri, 'Segoe UI', Arial, sans-serif; font-size: 11pt; line-height: 1.15 }`,
    'p { margin: 0 0 8pt }',
    'h1, h2, h3, h4, h5, h6 { line-height: 1.15 }',
    'table { width: 100%; border-collapse: collapse }',
    'td, th { border: 1px solid #8b949e; padding: 3px 7px; vertical-align: top }',
    'td p, th p { margin: 0 }',
    'img { max-width: 100%; height: auto }',
    'blockquote { margin: 0 0 8pt; padding-inline-start: 14px; border-inline-start: 3px solid #bfc5cc }',
    'div[data-page-break] { break-after: page }',
    ...(hasTasks(doc) ? TASK_RULES : []),
    ...listRules(doc),
    designCss(designOf(layout), 'body'),
  ]
  const page = [
    '<!doctype html>',
    `<html lang="${home === 'ltr' && !startsRtl(textOf(doc)) ? 'en' : 'ar'}">`,
    '<head>',
    '<meta charset="utf-8">',
    `<title>${escapeXml(title)}</title>`,
    '<style>',
    ...rules,
    '</style>',
    '</head>',
    '<body>',
    withoutForbidden(
      render(withDirections(expandToc(doc, toc), home), [...schemaExtensions(), QuoteDirection]),
    ),
    '</body>',
    '</html>',
    '',
  ]
  return new TextEncoder().encode(page.join('\n'))
}

/** The editor finds the side of a quotation anew each time; a page needs it written down. */
export const QuoteDirection = Extension.create({
  name: 'quoteDirection',
  addGlobalAttributes: () => [{ types: ['blockquote'], attributes: { dir: { default: null } } }],
})
