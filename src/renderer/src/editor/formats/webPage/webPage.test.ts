/*
 * Writes small documents as web pages and looks in the markup for what word processors take from
 * it. `pageOf` takes content the whole way: `input` adds layout and title, `writeHtml` gives
 * bytes, and `inert` turns the decoded text into a tree for selectors. The test of title and
 * design also searches the text itself, since rules in a style sheet are no elements. The last
 * test goes on through `readHtml` and compares what comes back with what was written.
 */
import { Window } from 'happy-dom'
import { expect, test } from 'vitest'
import { COLOR_SCHEMES } from '../../../themes'
import { DEFAULT_LAYOUT } from '../../pageLayout/model'
import type { DocumentJson, NodeJson } from '../../schema/json'
import type { SaveInput } from '../records'
import { EVERYTHING, mark, node, p, text } from '../testing/everything'
import { fieldsAsText } from '../withoutFields'
import { HTML_KEEPS, writeHtml } from '.'
import { readHtml } from './reading'

/**
 * Parses in a happy-dom window, so the tests need no browser. The cast passes its document off as
 * the DOM's own type, which `readHtml` also takes as a `Node`.
 */
const inert = (html: string) =>
  new new Window().DOMParser().parseFromString(html, 'text/html') as unknown as Document

/**
 * The title holds brackets to show whether they are escaped. `more` is spread last, so a test can
 * replace the layout.
 */
const input = (content: NodeJson[], more: Partial<SaveInput> = {}): SaveInput => ({
  doc: { type: 'doc', content } as DocumentJson,
  layout: DEFAULT_LAYOUT,
  title: 'a <b>',
  toc: [{ level: 1, text: 'One', page: 1 }],
  ...more,
})
const pageOf = (...content: NodeJson[]) => inert(new TextDecoder().decode(writeHtml(input(content))))

const item = (...content: NodeJson[]) => node('listItem', {}, ...content)
const row = (...cells: NodeJson[]) => node('tableRow', {}, ...cells)
const cell = (words: string, attrs = {}) => node('tableCell', attrs, p(words))
const table = (...rows: NodeJson[]) => node('table', {}, ...rows)
/**
 * One side alone, thinner than a pixel: the case below expects 0.5 to come out as a line of 1px.
 */
const thin = { top: { s: 'solid', w: 0.5, c: '#8eaadb' } }
/**
 * Wider than the room for text, so that the written widths show the fitting. A page of 794 px less
 * two margins of 96 leaves 602; half of that, 301, less 7 px of padding at either side leaves 287
 * in a cell.
 */
const wide = `data:image/gif;base64,${btoa('GIF89a\x84\x03\x30\x02\0\0\0')}` // 900 by 560 px
const linked = { ...node('image', { src: wide }), marks: [mark('link', { href: 'https://a.b' })] }
const page = node('pageBreak', {})
/**
 * `^=` asks that the break comes first in the style, so it is no match for a line that has it
 * after other rules.
 */
const before = '[style^="page-break-before: always"]'

// Each case is a name, the blocks and the selectors that must all find something. Widths of 100
// and 300 in a table that fits the window become 100/400 = 25% and 75%; a column of 120 in any
// other table stays 120. `:not` and `:only-child` check that a mark is on no other line or row.
test.each<[string, NodeJson[], string[]]>([
  ['the side of a line', [p('عربي'), p('b')], ['p[align="right"][dir="rtl"]', 'p[dir="ltr"]:not([align])']],
  ['the side of lists and tables', [node('bulletList', {}, item(p('عربي')))], ['ul[dir="rtl"]']],
  [
    'the height of an empty line and of blanks',
    [p(), p(' ', text(' ', mark('bold')))],
    ['p > br', 'p + p > strong'],
  ],
  [
    'the numbers of a list in a list',
    [node('orderedList', {}, item(p('a'), node('orderedList', {}, item(p('b')))))],
    ['ol ol[type="a"]'],
  ],
  [
    'columns of one width',
    [table(row(cell('a'), cell('b')))],
    ['table[width="100%"][border="1"] col[width="1*"] + col[width="1*"]'],
  ],
  [
    'columns of their own widths',
    [table(row(cell('a', { colwidth: [120] })))],
    ['table[width="120"] col[width="120"]'],
  ],
  [
    'columns that are shares of any page',
    [node('table', { fit: 'window' }, row(cell('a', { colwidth: [100] }), cell('b', { colwidth: [300] })))],
    ['table[width="100%"] col[width="25%"] + col[width="75%"]'],
  ],
  [
    'cells without lines, and their height',
    [table(row(cell('a', { borderless: true, cellHeight: 90 })))],
    ['table[border="0"] td[height="82"] > p.close'],
  ],
  [
    'thin lines, and room inside',
    [table(row(cell('a', { borders: thin })))],
    ['td[style^="padding: 3px 7px; border-top: 1px"]'],
  ],
  [
    'a first row on every page',
    [table(node('tableRow', { repeatHeader: true }, cell('a')), row(cell('b')))],
    ['thead > tr:only-child', 'tbody > tr:only-child'],
  ],
  [
    'a table at a side',
    [node('table', { tableAlign: 'center' }, row(cell('a', { colwidth: [90] })))],
    ['div[align="center"] > table'],
  ],
  [
    'a box with its blocks',
    [node('textBox', {}, p('عربي'), p('two'))],
    ['div[align="right"] > table[width="240"] td > p + p'],
  ],
  [
    'a box beside the text',
    [node('textBox', { float: 'left' }, p('a'))],
    ['table[align="left"][hspace="12"]'],
  ],
  [
    'the first line behind a break, and no other',
    [p('a'), page, p('b'), p('c')],
    [`div + p${before}`, `p${before} + p:not(${before})`],
  ],
  ['a list behind a break', [page, node('bulletList', {}, item(p('b')))], [`li > p${before}`]],
  ['a line that begins a page', [node('paragraph', { pageBreakBefore: true }, text('b'))], [`p${before}`]],
  [
    'the line of an Arabic quotation',
    [node('blockquote', {}, p('عربي'))],
    ['blockquote[dir="rtl"][style^="border-left: none"]'],
  ],
  [
    'marked words',
    [p(text('a', mark('highlight', { color: '#ffff00' })))],
    ['mark > span[style="background: #ffff00"]'],
  ],
  ['a linked picture, no wider than its column', [p(linked)], ['a > img[border="0"][width="602"]']],
  [
    'a picture in a cell',
    [table(row(cell('a'), node('tableCell', {}, p(node('image', { src: wide })))))],
    ['img[width="287"]'],
  ],
  ['dots up to a page number', [node('tableOfContents', { levels: 1 })], ['p > .leader-tab.dot']],
])('a web page tells word processors %s', (_name, content, selectors) => {
  const shown = pageOf(...content)
  // Compares the selectors that found nothing with an empty list, so a failure names them.
  expect(selectors.filter(selector => !shown.querySelector(selector))).toEqual([])
})

// `close` marks the lines without distance. Of the first list only "d" lacks it: "b" is the last
// item's own line, but the inner list follows it. "f" also ends a list, yet that list stands in a
// quotation.
test('the last line of a list keeps its distance, if nothing else stands around the list', () => {
  const inner = node('bulletList', {}, item(p('c')), item(p('d')))
  const shown = pageOf(
    node('bulletList', {}, item(p('a')), item(p('b'), inner)),
    node('taskList', {}, node('taskItem', {}, p('e'))),
    node('blockquote', {}, node('bulletList', {}, item(p('f')))),
  )
  const open = [...shown.querySelectorAll('p:not(.close)')].map(line => line.textContent)
  expect(open).toEqual(['d'])
})

test('title, paper and design are those of the document, in rules that LibreOffice reads', () => {
  const layout = { ...DEFAULT_LAYOUT, colorScheme: COLOR_SCHEMES[0], styleSet: 'centered' }
  const html = new TextDecoder().decode(
    writeHtml(input([node('heading', { level: 1, dir: 'auto' }, text('عنوان'))], { layout })),
  )
  expect(html).toContain('<title>a &lt;b&gt;</title>')
  expect(html).toContain('@page { size: 794px 1123px; margin: 96px 96px 96px 96px }')
  // The heading is Arabic, but the centred style set decides its side, not the direction of its
  // words.
  expect(inert(html).querySelector('h1')!.getAttribute('align')).toBe('center')
  // No sides by the way the text runs, each distance by its own name, and none after a bracket.
  expect(html).toMatch(/^p \{ line-height: 1\.15; margin-top: 0pt; margin-bottom: 8pt \}$/m)
  expect(html).not.toContain('block-end')
  expect(html.indexOf('\nh1 {')).toBeLessThan(html.indexOf('\n['))
})

test('a document with everything in it comes back out of its web page with all its words and blocks', () => {
  // Done before writing, so that both sides of the comparison hold the same text for what the page
  // cannot keep as a field.
  const plain = fieldsAsText(EVERYTHING.doc, HTML_KEEPS)
  const blocks = plain.content.filter(({ type }) => !['tableOfContents', 'controlBlock'].includes(type))
  const doc = { ...plain, content: blocks }
  const read = readHtml(writeHtml({ ...EVERYTHING, doc }), inert)
  const wordsOf = (node: NodeJson): string => node.text ?? (node.content ?? []).map(wordsOf).join('')
  // Only the type and the words of each outermost block are compared, in their order; marks and
  // attributes may differ.
  const facts = ({ content }: DocumentJson) => content.map(block => `${block.type} ${wordsOf(block)}`)
  expect(facts(read)).toEqual(facts(doc))
})
