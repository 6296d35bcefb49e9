// @vitest-environment happy-dom
import { Fragment, DOMParser as MarkupReader, Slice } from '@tiptap/pm/model'
import { EditorState, TextSelection } from '@tiptap/pm/state'
import { expect, test } from 'vitest'
import { documentSchema, type NodeJson } from '../schema'
import { plainMarkup } from '.'
import { withoutLostGround } from './grounds'
import { widenForLetters } from './tables'

/**
 * Takes the way of a paste: plainMarkup changes the parsed page in place, then the document's
 * schema reads its body. Answers the top blocks as JSON.
 */
function read(html: string): NodeJson[] {
  const page = new DOMParser().parseFromString(html, 'text/html')
  plainMarkup(page)
  return MarkupReader.fromSchema(documentSchema()).parse(page.body).toJSON().content
}

/**
 * Goes down by first children to the first leaf and answers the marks of its text by type, with
 * true for a mark without attributes. Later texts of the node are not looked at; a node without
 * children, or with a leaf that is no text, gives an empty object.
 */
const looks = (node: NodeJson): Record<string, unknown> => {
  const leaf = node.content?.[0]
  if (leaf?.type !== 'text') return leaf ? looks(leaf) : {}
  return Object.assign({}, ...(leaf.marks ?? []).map(({ type, attrs }) => ({ [type]: attrs ?? true })))
}

/**
 * The marks of one text itself, each with its font size, or true where it has none.
 */
const looksOf = ({ marks = [] }: NodeJson) =>
  Object.fromEntries(marks.map(({ type, attrs }) => [type, attrs?.fontSize ?? true]))

test('colours, sizes and sides of style sheets, old attributes and blocks reach the text', () => {
  const content = read(`<style>p.red { color: #c00000 } #x { font-size: 24px } p { color: #111111 }</style>
    <p class="red">a</p><p id="x" align="center"><font color="#0000ff" face="Amiri">b</font></p>
    <div style="text-align: right; color: #00aa00">c</div>
    <p style="background-color: #deeaf6; border: 1px solid #1f4e79">d <span style="background-color: #ffff00">e</span></p>
    <h1 style="color: #123456">f</h1>`)
  // "p.red" weighs 101 and "p" weighs 1, so the class wins although the rule for all paragraphs
  // comes later in the sheet.
  expect(looks(content[0]).textStyle).toMatchObject({ color: '#c00000' })
  // The size comes from the sheet, 24px × 0.75 = 18pt, while colour and font come from the old
  // font element inside.
  expect(looks(content[1]).textStyle).toMatchObject({
    color: '#0000ff',
    fontFamily: 'Amiri',
    fontSize: '18pt',
  })
  expect(content[1].attrs).toMatchObject({ textAlign: 'center' })
  expect(content[2].attrs).toMatchObject({ textAlign: 'right' })
  expect(looks(content[2]).textStyle).toMatchObject({ color: '#00aa00' })
  // A border of 1px is 0.75pt, the unit in which the line is kept.
  expect(content[3].attrs).toMatchObject({ shading: '#deeaf6', border: 'box', borderLine: '0.75 #1f4e79' })
  expect(content[3].content![1].marks).toContainEqual({ type: 'highlight', attrs: { color: '#ffff00' } })
  // The heading keeps the colour that it was given, but no size is written on its text.
  expect(looks(content[4]).textStyle).toMatchObject({ color: '#123456', fontSize: null })
})

test('raised letters have the size of their line, of which they show a part by themselves', () => {
  const [line] = read('<p style="font-size: 18pt">10<sup style="font-size: 0.667em">6</sup></p>')
  // 0.667em of 18pt would be about 12pt. Kept as a size, it would make the raised 6 small twice.
  expect(line.content!.map(looksOf)).toEqual([
    { textStyle: '18pt' },
    { textStyle: '18pt', superscript: true },
  ])
})

// Rules for bare names weigh 1 ("p") or 2 ("td p"), less than a class with 100, so they give way
// to an align or dir attribute. ".mid" weighs 100 and wins over align="right". The third paragraph
// has dir but no align, so the sheet's left side holds for it.
test('a paragraph keeps the side that it says itself, unless its class says another', () => {
  const content =
    read(`<style>h1, p { text-align: left; direction: ltr } td p { text-align: left } .mid { text-align: center }</style>
    <h1 dir="rtl" align="right">a</h1><p dir="rtl" align="justify">b</p><p dir="rtl">c</p><p class="mid" align="right">d</p>
    <table><tr><td><p align="right">e</p></td></tr></table>`)
  // Down from the table by its row and cell to the paragraph, so that its side can stand in one
  // list with the others.
  const cell = content.at(-1)!.content![0].content![0].content![0]
  const sides = [...content.slice(0, -1), cell].map(({ attrs }) => attrs!.textAlign)
  expect(sides).toEqual(['right', 'justify', 'left', 'center', 'right'])
  expect(content[1].attrs!.dir).toBe('rtl')
})

test('what a dark page says around its text does not come along, and light words stay to be read', () => {
  const around = 'color: #ffffff; background-color: #0d1117; -webkit-text-stroke-width: 0px'
  const content = read(`<p style="${around}">a</p><ul style="${around}"><li>b</li></ul>
    <p style="color: #ffffff; background-color: #1f4e79">c</p>
    <table style="${around}"><tr><td>d</td><td style="background-color: #1f4e79">e</td></tr></table>`)
  expect(content[0].attrs!.shading).toBe(null)
  // Paragraph, list and table have lost their dark ground, and white words would vanish on white
  // paper, so they have no colour of their own.
  expect([content[0], content[1], content[3]].map(node => looks(node).textStyle)).toEqual(
    Array(3).fill(undefined),
  )
  // Here the dark ground stays, and the white words with it. The same holds below for the second
  // cell, which has a fill of its own.
  expect(looks(content[2]).textStyle).toMatchObject({ color: '#ffffff' })
  expect(looks(content[3].content![0].content![1]).textStyle).toMatchObject({ color: '#ffffff' })
})

// The comma in the quoted title and the one inside :is() belong to their selectors; only the one
// before ".none" parts two. No element has the class "none", yet its neighbours in both lists must
// still be applied.
test('commas inside a selector part nothing', () => {
  const [first, second] =
    read(`<style>a[title="x,y"] { color: red } :is(.a, .b:not(.c)) p, .none { color: #00aa00 }
    .none, .d { color: #0000ff }</style><div class="a"><p>a</p></div><p class="d">b</p>`)
  expect(looks(first).textStyle).toMatchObject({ color: '#00aa00' })
  expect(looks(second).textStyle).toMatchObject({ color: '#0000ff' })
})

test('tables keep the shares of their columns, their fills, borders and the sides of their text', () => {
  const [table] = read(`<table><colgroup><col width="108*"><col width="54*"><col width="54*"></colgroup>
    <tr bgcolor="#1f4e79"><td><font color="#ffffff">a</font></td><td align="right">b</td><td style="border: none">c</td></tr>
    <tr><td colspan="2">d</td><td style="writing-mode: vertical-rl">e</td></tr></table>`)
  const [[a, b, c], [d, e]] = table.content!.map(({ content }) => content!)
  expect([d, e].map(({ attrs }) => attrs!.textDir)).toEqual([null, 'down'])
  // The shares 108, 54 and 54 make 216, and 600px of room over 216 gives 300, 150 and 150. The
  // cell over two columns names both widths.
  expect([a, b, c, d].map(({ attrs }) => attrs!.colwidth)).toEqual([[300], [150], [150], [300, 150]])
  // The fill of the first row reaches its cells, but not the cell of the row below.
  expect([a, b, d].map(({ attrs }) => attrs!.backgroundColor)).toEqual(['#1f4e79', '#1f4e79', null])
  expect(b.content![0].attrs!.textAlign).toBe('right')
  expect(c.attrs!.borderless).toBe(true)
})

test('the head of a table stands on each of its pages, as in the browser', () => {
  const rows = '<thead><tr><th>Month</th></tr></thead><tbody><tr><td>May</td></tr></tbody>'
  const [table] = read(`<table>${rows}</table>`)
  // Only the row from the thead repeats.
  expect(table.content!.map(({ attrs }) => attrs!.repeatHeader)).toEqual([true, false])
})

test("Word's numbered paragraphs are lists in lists", () => {
  // One paragraph as Word's clipboard has it: the level stands in its style, and the number is
  // text in a span marked Ignore, with hard spaces after it.
  const line = (level: number, mark: string, words: string) =>
    `<p class="MsoListParagraph" dir=RTL style='text-indent:-.25in;mso-list:l0 level${level} lfo1'><![if !supportLists]>` +
    `<span style='mso-list:Ignore'>${mark}<span>&nbsp;&nbsp;</span></span><![endif]>${words}</p>`
  const content = read(
    `${line(1, '1.', 'one') + line(2, 'a)', 'deep') + line(1, '2.', 'two')}<p>text</p>${line(1, '·', 'dot')}`,
  )
  // The plain paragraph ends the first list. The dot after it is neither letter nor digit, so it
  // opens a list with bullets.
  expect(content.map(({ type }) => type)).toEqual(['orderedList', 'paragraph', 'bulletList'])
  const [first, second] = content[0].content!
  // The list of level 2 stands inside the first item, after its paragraph; "a)" gives the form
  // lowerLetter with its bracket. A paragraph has no listStyle, so its type is shown instead.
  expect(first.content!.map(({ type, attrs }) => attrs?.listStyle ?? type)).toEqual([
    'paragraph',
    'lowerLetter)',
  ])
  expect(second.content![0].attrs!.dir).toBe('rtl')
  // The number has gone from the text, as the list counts by itself.
  expect(second.content![0].content).toEqual([{ type: 'text', text: 'two' }])
})

test('light words of a dark paragraph take the colour of the line that they join, and keep theirs in a paragraph of their own', () => {
  const schema = documentSchema()
  const page = new DOMParser().parseFromString(
    `<p style="color: #ffffff; background-color: #1f4e79">a<b>b</b></p><p style="color: #ffffff; background-color: #1f4e79">c</p>`,
    'text/html',
  )
  plainMarkup(page)
  // Unlike parse, parseSlice leaves the ends open, so the first and last paragraphs can join the
  // line that they are pasted in.
  const all = MarkupReader.fromSchema(schema).parseSlice(page.body)
  // Pastes at a position in a document of one paragraph, and answers each paragraph as its shading
  // followed by its texts with their colours.
  const pasted = (words: string, at: number, slice = all) => {
    const paragraph = schema.node('paragraph', null, words ? [schema.text(words)] : [])
    const state = EditorState.create({ doc: schema.node('doc', null, [paragraph]) })
    const { selection, tr } = state.apply(state.tr.setSelection(TextSelection.create(state.doc, at)))
    // The same selection serves both steps, since where the slice lands decides which words lose
    // their ground.
    const { doc } = tr.setSelection(selection).replaceSelection(withoutLostGround(slice, selection))
    return doc.children.map(({ attrs, children }) => [
      attrs.shading,
      ...children.map(({ text, marks }) => [text, marks.find(({ attrs }) => attrs.color)?.attrs.color]),
    ])
  }
  const own = (text: string) => [text, '#ffffff']
  // Between x and y the first paragraph joins a line without shading, so its words drop their
  // white, and "a" melts into one text with "x". The second paragraph is new there and keeps
  // ground and colour; the "y" that ends up in it has no colour.
  expect(pasted('xy', 2)).toEqual([
    [null, ['xa', undefined], ['b', undefined]],
    ['#1f4e79', own('c'), ['y', undefined]],
  ])
  // An empty paragraph has no words to join, so the pasted ones keep their shading and colours.
  expect(pasted('', 1)).toEqual([
    ['#1f4e79', own('a'), own('b')],
    ['#1f4e79', own('c')],
  ])
  // One paragraph, open at both ends: its words can go into a line without parting it. Among other
  // words they lose their white; in an empty line they bring their ground along.
  const first = new Slice(Fragment.from(all.content.firstChild), 1, 1)
  expect(pasted('', 1, first)).toEqual([['#1f4e79', own('a'), own('b')]])
  expect(pasted('xy', 2, first)).toEqual([[null, ['xa', undefined], ['b', undefined], ['y', undefined]]])
})

// A sheet's letters are 11pt, about 14.67px, so 22px is 1.5 times as large and the column of 100
// becomes 150. Without the data attribute the width stays 100.
test.each([
  ['a sheet', ' data-gridmont-dates="dmy"', '150'],
  ['another program', '', '100'],
])('columns from %s suit letters that are half as large again', (_name, from, width) => {
  const row = '<tr><td>17/1/2027</td><td>9:00</td></tr>'
  const html = `<table${from}><colgroup><col width="100"><col width="80"></colgroup>${row}</table>`
  const page = new DOMParser().parseFromString(html, 'text/html')
  // Has to come first: it changes the width of each col, from which the colwidth of the cells is
  // then taken.
  widenForLetters(page.body, 22)
  plainMarkup(page)
  expect(page.querySelector('td')!.getAttribute('colwidth')).toBe(width)
})
