// Results of formulas in tables, through files and back.
import { expect, test } from 'vitest'
import { openArchive } from '../../office'
import { mergeNow } from '../mailings/model/engine'
import { DEFAULT_LAYOUT } from '../pageLayout/model'
import type { DocumentJson, NodeJson } from '../schema/json'
import { textOf } from '../schema/sides'
import { savedDocx } from './docx/original'
import { readDocx } from './docx/read'
import { tablesIn, withNewResults, withResultFields } from './tableResults'
import { mark, node, p, text } from './testing/everything'
import { cell, changed, p as line, replace, wordFile, words } from './testing/wordFile'

const INPUT = { layout: DEFAULT_LAYOUT, title: '', toc: [] }
/**
 * A stored formula has its parts between bars: formula, form of numbers, result and, at times, a
 * fourth with the number counted. Without content of its own the cell shows the third part, so
 * "=SUM(ABOVE)||1700" stands there as 1700.
 */
const ownCell = (formula: string, ...own: NodeJson[]): NodeJson => ({
  type: 'tableCell',
  attrs: { formula },
  content: [p(...(own.length ? own : [formula.split('|')[2]]))],
})
/**
 * The walk stops at a cell, so cells of a table nested in it are not listed. Cells come in
 * document order, and the tests pick them by index.
 */
const cellsOf = (doc: NodeJson): NodeJson[] =>
  doc.type === 'tableCell' ? [doc] : (doc.content ?? []).flatMap(cellsOf)

// The second case carries both a result in Arabic digits and the 1313.5 that was counted. The
// words around the result and its bold mark must stay outside and inside the field respectively.
test.each([
  ['alone', '=SUM(ABOVE)|#,##0.00|1,313.50', [text('1,313.50')]],
  [
    'among words, written over',
    '=SUM(ABOVE)||٣١٣|1313.5',
    [text('المجموع: '), text('٣١٣', mark('bold')), text(' ريال')],
  ],
])('a result that stands %s comes back from a Word file with its formula', async (_name, formula, own) => {
  const last = ownCell(formula, ...own)
  const rows = [node('tableCell', {}, p('1,313.5')), last].map(one => node('tableRow', {}, one))
  const doc = { type: 'doc', content: [node('table', {}, ...rows), p('end')] } as DocumentJson
  const { bytes } = await savedDocx({ ...INPUT, doc })
  expect(openArchive(bytes).text('word/document.xml')).toContain('=SUM(ABOVE)')
  // The first cell only holds the number that is counted, so it is skipped.
  const [, read] = cellsOf((await readDocx(bytes)).content)
  expect(read.attrs?.formula).toBe(formula)
  // Extra attributes on the read nodes are allowed, but the number of text nodes must agree: the
  // result may not melt into the words beside it.
  expect(read.content![0].content).toMatchObject(own)
})

const edge = (type: string) => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`
/**
 * The result is bold, so the tests can see whether its look outlives reading and writing.
 */
const fieldXml = (code: string, result: string) =>
  `${edge('begin')}<w:r><w:instrText xml:space="preserve"> ${code} </w:instrText></w:r>${edge('separate')}${words(result, '<w:b/>')}${edge('end')}`
/**
 * One column of three rows, 10, 20 and the field, so a sum of what is above is 30. The paragraph
 * after the table gives tests something to change outside it.
 */
const file = (code: string, result: string) => {
  const rows = [cell('10'), cell('20'), `<w:tc>${line(fieldXml(code, result))}</w:tc>`]
  const grid = '<w:tblGrid><w:gridCol w:w="3000"/></w:tblGrid>'
  return wordFile(
    `<w:tbl><w:tblPr/>${grid}${rows.map(row => `<w:tr>${row}</w:tr>`).join('')}</w:tbl>`,
    line(words('end')),
  )
}

// A formula is taken over only where both it and its form of numbers are known: MERGEFORMAT is
// dropped and the case of the letters kept, while a range such as A1:A2 or a form with a unit
// leaves the cell without one.
test.each([
  ['=SUM(ABOVE)', '30', '=SUM(ABOVE)||30'],
  ['=sum(above) \\# "0.00" \\* MERGEFORMAT', '30.00', '=sum(above)|0.00|30.00'],
  ['=SUM(A1:A2)', '30', undefined],
  ['=SUM(ABOVE) \\# "0 EUR"', '30 EUR', undefined],
  ['=SUM(ABOVE)', '20', undefined], // counted otherwise there
])('of another program, %s with %s', async (code, result, formula) => {
  const { content } = await readDocx(file(code, result))
  const last = cellsOf(content)[2]
  expect(last.attrs?.formula).toBe(formula)
  expect(last.content![0].content).toMatchObject([{ text: result, marks: [{ type: 'bold' }] }])
  // Only the paragraph after the table changes here, so the field has to be written back exactly
  // as it came, known formula or not.
  const { xml } = await changed(file(code, result), doc => void (doc.content[1].content![0].text = 'finis'))
  expect(xml).toContain(fieldXml(code, result))
})

// 9 + 7 + 100 is 116 but the field shows 120, so both are stored: 120 as the result, 116 as what
// was counted. With 2026 in the heading the sum is open to doubt, and the cell gets no formula.
test.each([
  ['Votes', '=SUM(ABOVE)||120|116'],
  ['2026', undefined], // may be counted there, or not
  ['Votes 2026', undefined],
])(
  'under %s, a result that another program has left behind its numbers, or that was written over',
  async (heading, formula) => {
    const rows = [
      cell(heading),
      cell('9'),
      cell('7'),
      cell('100'),
      `<w:tc>${line(fieldXml('=SUM(ABOVE)', '120'))}</w:tc>`,
    ]
    const table = `<w:tbl><w:tblPr/><w:tblGrid><w:gridCol w:w="3000"/></w:tblGrid>${rows.map(row => `<w:tr>${row}</w:tr>`).join('')}</w:tbl>`
    const file = wordFile(table, line(words('end')))
    const { content } = await readDocx(file)
    expect(cellsOf(content).at(-1)!.attrs?.formula).toBe(formula)
    const { xml } = await changed(file, doc => replace(doc, 'end', 'finis'))
    expect(xml).toContain(fieldXml('=SUM(ABOVE)', '120'))
  },
)

test('a result that followed its numbers is written into the field of the opened file', async () => {
  // Text and formula are changed together, as both hold the result: 15 + 20 gives 35. If they
  // differed, the result would not be found in the cell's text.
  const { xml } = await changed(file('=SUM(ABOVE)', '30'), doc => {
    const [first, , last] = cellsOf(doc)
    first.content![0].content![0].text = '15'
    last.content![0].content![0].text = '35'
    last.attrs!.formula = '=SUM(ABOVE)||35'
  })
  // A single field start shows that the old field was filled again, not wrapped in a second one;
  // the bold of its old result must also remain.
  expect(xml.match(/fldCharType="begin"/g)).toHaveLength(1)
  expect(xml).toMatch(/=SUM\(ABOVE\).*"separate".*<w:b\/>.*>35<.*"end"/)
  expect(xml).not.toContain('>30<')
})

test('a new formula in an opened file is a field there, and what is beside it can be changed again', async () => {
  // The result stands between "= " and " EUR", so only the middle of the text may become a field.
  const add = (result: string) => (doc: DocumentJson) => {
    const [first, second] = cellsOf(doc)
    first.content![0].content![0].text = result
    second.content![0].content![0].text = `= ${result} EUR`
    second.attrs = { ...second.attrs, formula: `=SUM(ABOVE)||${result}` }
  }
  const { xml } = await changed(file('=SUM(A1:A2)', '30'), add('10'))
  expect(xml).toMatch(/=SUM\(ABOVE\) .*"separate".*>10<.*> EUR<.*=SUM\(A1:A2\)/)
  // 1.5 is no whole number, so no plain range can be given for it. The field then stands in a
  // Choice, with the bare result as Fallback for programs that don't know it.
  const others = await changed(file('=SUM(A1:A2)', '30'), add('1.5'))
  expect(others.xml).toMatch(/<mc:Choice [^>]*Requires="w15">.*=SUM\(ABOVE\) .*>1\.5<.*<mc:Fallback>.*>1\.5</)
  // The saved file is opened and saved once more: the Choice and its Fallback must neither double
  // nor get lost when a word beside them changes.
  const again = await changed(others.bytes, doc => replace(doc, 'EUR', 'USD'))
  const marks = (text: string) => text.match(/<mc:Choice|=SUM\(ABOVE\)|>1\.5</g)
  expect(marks(again.xml)).toEqual(marks(others.xml))
  expect(again.xml).toContain('>USD<')
})

// A range is given only for whole numbers in plain digits without gaps. For Amount, 7, 8 the count
// goes up from the total, takes 8 and 7 and stops at the word, hence A2:A3. With an empty cell
// between 7 and 8 a number is left beyond the gap, so there is no range.
test.each([
  [['7', '8'], '=SUM(ABOVE)||15', 'A1:A2'],
  [['Amount', '7', '8'], '=SUM(ABOVE)||15', 'A2:A3'],
  [['7', '', '8'], '=SUM(ABOVE)||15', null],
  [['٧', '٨'], '=SUM(ABOVE)||١٥', null],
  [['7', '8 EUR'], '=SUM(ABOVE)||15', null],
  [['7', '8'], '=SUM(ABOVE)|0.00|15.00', null],
  [['7', '8'], '=SUM(ABOVE)||20|15', null],
])('other programs count %j as %s in %s', (above, formula, range) => {
  const cells = [...above.map(words => node('tableCell', {}, p(words))), ownCell(formula)]
  const table = node('table', {}, ...cells.map(one => node('tableRow', {}, one)))
  const field = cellsOf(withResultFields(table)).at(-1)!.content![0].content![0]
  expect(field.attrs?.range).toBe(range)
})

test('a merge counts what stands in controls, and leaves tables without fields alone', () => {
  const control = (value: string) => node('contentControl', { kind: 'text', value })
  const row = (...cells: NodeJson[]) => node('tableRow', {}, ...cells)
  const offer = node(
    'table',
    {},
    ...[control('1500'), control('200'), node('mergeField', { name: 'Fee' })].map(one =>
      row(node('tableCell', {}, p(one))),
    ),
    row(ownCell('=SUM(ABOVE)||1700')),
  )
  // Between English lines it runs from the left.
  const prices = node('table', {}, row(node('tableCell', {}, p('12')), ownCell('=SUM(LEFT)||12')))
  const main: DocumentJson = { type: 'doc', content: [p('Dear'), offer, prices] }
  const [{ doc }] = mergeNow(main, [{ Fee: '30' }])
  // Tables are known by identity: the merge makes a new node of the one with a field, which is
  // therefore counted anew, while the other is still in the set.
  const { content } = withNewResults(doc, new Set(tablesIn(main)))
  // 1500 + 200 + 30 is 1730. The text reads 301730 because the controls add nothing to it: it is
  // the filled 30 followed by the total.
  expect([textOf(content[1]), content[2]]).toEqual(['301730', prices])
})

test('in each letter of a merge, a total and what is counted from it are those of its own amounts', () => {
  const amounts = [
    node('mergeField', { name: 'Stay' }),
    { type: 'text', text: '-' },
    node('mergeField', { name: 'Paid' }),
  ]
  // The minus sign and the field share a cell, so Paid is subtracted: 800 is counted as -800. The
  // last cell counts the total above it as well, and its stored 1 is wrong from the start.
  const cells = [
    node('tableCell', {}, p(amounts[0])),
    node('tableCell', {}, p(...amounts.slice(1))),
    ownCell('=SUM(ABOVE)|0.00|3100.00', text('3100.00', mark('bold')), text(' MAD')),
    ownCell('=SUM(ABOVE)||1'),
  ]
  const table = node('table', {}, ...cells.map(one => node('tableRow', {}, one)))
  const records = [
    { Stay: '3,360.00', Paid: '800' },
    { Stay: '900', Paid: '0' },
  ]
  const unfilled = new Set([table])
  const copies = mergeNow({ type: 'doc', content: [table] }, records).map(({ doc }) =>
    withNewResults(doc, unfilled),
  )
  const results = copies.map(doc => cellsOf(doc).slice(2))
  // In the first letter 3360 - 800 is 2560, and the last cell adds that to the same amounts: 2560
  // + 2560 is 5120. This needs the cells worked out in order, each new result being put back
  // before the next is counted.
  expect(results.map(each => each.map(cell => textOf(cell)))).toEqual([
    ['2560.00 MAD', '5120'],
    ['900.00 MAD', '1800'],
  ])
  expect(results[0][0].attrs?.formula).toBe('=SUM(ABOVE)|0.00|2560.00')
  expect(results[0][0].content![0].content![0].marks).toEqual([mark('bold')])
  // Right results change no cell, so the very same document is handed back, although its table is
  // not in the set.
  expect(withNewResults(copies[0], unfilled)).toBe(copies[0])
})
