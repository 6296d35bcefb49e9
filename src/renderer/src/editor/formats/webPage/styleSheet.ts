// The style sheet of a web page: what the editor has in its own, and the paper.

import { escapeXml } from '../../../office'
import { type Design, designCss, designOf } from '../../design'
import { type DocLayout, pageDimensions } from '../../pageLayout/model'
import type { NodeJson } from '../../schema'
import { BULLETS } from '../docx/names'
import { formOfLevel, fullStyle } from '../numbers'
import { withKinds } from './fonts'

/**
 * For these the bullet's name is also the CSS keyword. The others are written as a quoted mark
 * with two blanks behind it.
 */
const PLAIN_BULLETS = ['disc', 'circle', 'square'] // every browser draws them itself

/** From the list's own start, where the browser can read that. */
const COUNT = 'counter-reset: multilevel; counter-reset: multilevel calc(attr(start type(<integer>), 1) - 1)'
/**
 * Matches only a list that carries the style itself, so lists nested in it need the added " ol" of
 * the next selector.
 */
const LEVELS = '[data-list-style="multilevel"]'
/**
 * An ordered list outside the multilevel ones, with such a list directly in one of its items. It
 * has to count in the same counter: its first item makes 1, the list inside opens a counter of the
 * same name and makes 1 again, and counters() joins them to "1.1". Without a count out here the
 * inner item would say only "1". Lists that are multilevel themselves, or stand in one, are left
 * out because the rules for LEVELS already count them.
 */
const ABOVE_LEVELS = `ol:not(${LEVELS}, ${LEVELS} ol):has(> li > ${LEVELS})`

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
  `[data-list-style="multilevel"], [data-list-style="multilevel"] ol { ${COUNT}; list-style: none }`,
  '[data-list-style="multilevel"] li { counter-increment: multilevel }',
  // "Article 1" above "1.1".
  `${ABOVE_LEVELS} { ${COUNT} }`,
  `${ABOVE_LEVELS} > li { counter-increment: list-item multilevel }`,
  '[data-list-style="multilevel"] ul > li { counter-increment: none }',
  // Lists in it with marks of their own keep those.
  '[data-list-style="multilevel"] > li::marker, [data-list-style="multilevel"] ol:not([data-list-style]) > li::marker { content: counters(multilevel, ".") var(--stop, ".") " " !important }',
  '[data-bare-from="0"], [data-bare-from="1"] > li > ol, [data-bare-from="2"] > li > ol > li > ol { --stop: "" }',
  'p:has(> .leader-tab) { display: flex; align-items: baseline }',
  // Boxes of their own would each make a column.
  'p:has(> .leader-tab) :is(span:not(.leader-tab), a, strong, em, u, s) { display: contents }',
  '.leader-tab { flex: 1 0 24px; margin-inline: 4px; border-bottom: 1px none }',
  ...['dot:dotted', 'dash:dashed', 'line:solid'].map(look => {
    // "dot:dotted" becomes .leader-tab.dot with a dotted line. Two classes outweigh the single one
    // of the rule before, whose border style is none, so a tab without one of these classes stays
    // blank.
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
  'ul[data-type="taskList"] > li { display: flex; gap: 6px; align-items: baseline }',
]

/**
 * From the format that formOfLevel gives to the name of a CSS counter style. All are built into
 * browsers but abjad, which needs the ABJAD rule in the sheet. A new format needs its entry here,
 * since listRules writes the name found straight into the marker.
 */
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
  // Lists of the same look produce the same text, and the set keeps it once. It also keeps the
  // order of adding.
  const rules = new Set<string>()
  const visit = ({ type, attrs, content }: NodeJson) => {
    const style = String(attrs?.listStyle ?? '')
    // Ordered lists without a style of their own get no rule here; the general ones in LOOKS and
    // the browser's numbers serve them.
    if (type === 'orderedList' && style) {
      // Only the form of level 0 is needed, because the rule reaches no further than the list's
      // own items.
      const { format, before, after } = formOfLevel(fullStyle({ type, attrs }), 0)
      const counter = COUNTERS[format]
      if (counter === 'abjad') rules.add(ABJAD)
      // With "(" before, ")" after and lowerLetter, the third item shows "(c) ". The counter
      // list-item is the browser's own, so it follows the start of the list without any reset
      // here.
      const marker = `"${before}" counter(list-item, ${counter}) "${after} "`
      // A form with nothing behind the number holds only for lists marked as bare from the first
      // level. The added attribute also makes that selector the heavier one, so it wins over a
      // rule for the same style with a stop, whichever list comes first in the document.
      const bare = after ? '' : '[data-bare-from="0"]'
      // The child selector keeps the marker away from nested lists. A multilevel list gets a rule
      // here too, but the marker in LOOKS is !important and goes on showing the joined numbers.
      rules.add(`ol[data-list-style="${escapeXml(style)}"]${bare} > li::marker { content: ${marker} }`)
    }
    // Goes into every node, as lists also stand in cells, boxes and items of other lists.
    content?.forEach(visit)
  }
  visit(doc)
  return [...rules]
}

/**
 * Looks at any depth and stops at the first task list found.
 */
const hasTasks = (node: NodeJson): boolean =>
  node.type === 'taskList' || Boolean(node.content?.some(hasTasks))

/**
 * The order of the rules counts. The plain ones come first, then those of the design, which lose
 * their "body" prefix in withPlainRules and so often weigh no more than the plain ones: they win
 * by coming later. LOOKS follows with what single blocks say of themselves, and the numbers of the
 * document's lists come last.
 */
export function styleSheet(doc: NodeJson, layout: DocLayout): string[] {
  const { w, h } = pageDimensions(layout)
  // Used twice: as the margins of the printed page, and taken from the paper's width for the
  // screen. Paper 800 wide with 100 at each side gives a text of at most 600px, and the body's
  // padding comes on top of that.
  const { marginTop, marginRight, marginBottom, marginLeft } = layout
  const design = designOf(layout)
  return [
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
    'td ul, td ol, th ul, th ol { margin-bottom: 0 }',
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
