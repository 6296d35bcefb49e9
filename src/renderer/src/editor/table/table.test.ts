// @vitest-environment happy-dom
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openEditor } from '../testing/plainEditor'
import { textExtensions } from '../text'
import { withGained } from './commands/room'
import { type CellLook, cellLook, type LookOptions, TABLE_LOOKS, tableExtensions } from './index'
import { fitted } from './pasted'

/**
 * Checks tables from their looks to what pasting, arrow keys and selections do to them. The looks,
 * the fitting of pasted columns and the room for a gained column are called as plain functions
 * with numbers. The other tests open an editor on HTML, set the selection by position, paste or
 * press a key, and read the document or the element back. Here the looks are asked for the middle
 * one of three columns, where options for the first and last column have no say.
 */
const rows = (options: LookOptions, count: number) =>
  Array.from({ length: count }, (_, row) => cellLook(options, row, 1, count, 3))

const blue = (fields: Omit<CellLook, 'line'>) => ({ line: '#8eaadb', ...fields })

test('a look colours header and bands, and makes the rest bold', () => {
  // Bands are counted from the first row below the header: row 1 is filled, row 2 is not, row 3 is
  // again.
  expect(rows({ tableStyle: 'blue' }, 4)).toEqual([
    blue({ fill: '#4472c4', color: '#ffffff', bold: true }),
    blue({ fill: '#d9e2f3' }),
    blue({}),
    blue({ fill: '#d9e2f3' }),
  ])
  // Without a header the count starts at row 0, and the total row keeps the fill of its band while
  // it turns bold.
  expect(rows({ tableStyle: 'blue', headerRow: false, totalRow: true }, 3)).toEqual([
    blue({ fill: '#d9e2f3' }),
    blue({}),
    blue({ fill: '#d9e2f3', bold: true }),
  ])
  expect(cellLook({ tableStyle: 'plain', bandedColumns: true }, 0, 0, 2, 2)).toEqual({
    line: '#bfbfbf',
    fill: '#f2f2f2',
    bold: true,
  })
  expect(cellLook({ tableStyle: 'nothing' }, 0, 0, 1, 1)).toBeNull()
})

test('the style sheet draws every look in the colours of the table', () => {
  const css = readFileSync(join(import.meta.dirname, 'table.css'), 'utf8')
  for (const { id, head, headText, band, line } of TABLE_LOOKS.slice(1)) {
    // The dot stands for either kind of quote. A look without a rule gives an empty text, so the
    // comparison below fails and names it.
    const rule = css.match(new RegExp(`\\[data-tstyle=.${id}.\\] \\{([^}]*)\\}`))?.[1] ?? ''
    const wanted = { head, 'head-text': headText, band, line }
    // Look and property are compared along with the colour, so that a failure tells which one is
    // wrong.
    for (const [name, color] of Object.entries(wanted))
      expect([id, name, rule.match(new RegExp(`--look-${name}: ([^;]*);`))?.[1] ?? '']).toEqual([
        id,
        name,
        color,
      ])
  }
})

test('the element on screen follows the attributes without being drawn anew', () => {
  const editor = openEditor(
    '<table data-tstyle="blue" data-brows="1"><tr><td><p>x</p></td></tr></table>',
    tableExtensions,
  )
  const table = editor.view.dom.querySelector('table')!
  expect(table.dataset).toMatchObject({ tstyle: 'blue', brows: '1' })
  expect(table.dataset.head).toBeUndefined()
  editor.commands.updateAttributes('table', {
    tableStyle: null,
    headerRow: true,
    lastColumn: true,
    tableAlign: 'center',
    fit: 'window',
    cellPad: { t: 1, b: 2, l: 3, r: 4 },
  })
  // Identity counts here, not likeness: an element drawn anew could have the same attributes and
  // would still fail.
  expect(editor.view.dom.querySelector('table')).toBe(table)
  expect(table.dataset).toMatchObject({ head: '1', lastc: '1', fit: 'window' })
  expect(table.dataset.tstyle).toBeUndefined()
  // The alignment is on the wrapper around the table, not on the table itself.
  expect(table.parentElement?.dataset.talign).toBe('center')
  expect(table.style.getPropertyValue('--cell-pl')).toBe('3px')
  // A table fitted to the window must not keep the least width that the framework writes for fixed
  // columns.
  expect(table.style.minWidth).toBe('')
})

// Each case gives the room, the least width of each column and the widths expected of 300 and 100.
// In a room of 200 both are halved to 150 and 50; where the second needs 68 it gets that, and the
// first has the remaining 132.
test.each([
  ['stay as they are where they fit', 500, [20, 20], [300, 100]],
  ['shrink alike', 200, [20, 20], [150, 50]],
  ['keep the room of their words', 200, [20, 68], [132, 68]],
  ['stay apart where a long word breaks', 200, [100, 110], [100, 100]],
  ['whose margins leave no room to the words have narrow ones', 60, [30, 50], [20, 40], 2],
])('pasted columns %s', (_name, room, least, widths, margin?: number) => {
  const wide = `<table><tr><td colspan="2" colwidth="300,100"><p>w</p></td></tr>
    <tr><td colwidth="300"><p>x</p></td><td colwidth="100"><p>y</p></td></tr></table>`
  const table = openEditor(wide, tableExtensions).state.doc.firstChild!
  const { children: rows, attrs } = fitted(table, room, () => least)
  // Cases without a margin expect undefined here: the padding is touched only where it has to give
  // way.
  expect(attrs.cellPad?.l).toBe(margin)
  // The merged cell holds both widths and the cells below it one each, and they must agree, being
  // the same columns.
  expect(rows.map(row => row.children.map(({ attrs }) => attrs.colwidth))).toEqual([
    [widths],
    widths.map(width => [width]),
  ])
})

test('a table that gains a column grows to the end of its lines, and then its columns make room', () => {
  const least = () => [20, 20, 20]
  // The columns together may take the larger of the two numbers. 280 fits into 300 and stays; 400
  // is brought to 300 by three quarters, with 112.5 rounded to 113 and 112 so that the sum holds;
  // 500 is brought to 400 by four fifths.
  expect(withGained([100, 100, 80], 200, 300, least)).toEqual([100, 100, 80])
  expect(withGained([150, 150, 100], 300, 300, least)).toEqual([113, 112, 75])
  expect(withGained([300, 100, 100], 400, 300, least)).toEqual([240, 80, 80])
})

test.each([
  ['an empty line', '<p>Results</p><p></p>', ''],
  ['the end of a line', '<p>Results</p>', ''],
  ['an empty line, with all its cells marked,', '<p>Results</p><p></p>', ' data-pm-slice="1 1 []"'],
])('below a table pasted into %s the caret has a line of its own', (_name, above, marked) => {
  const editor = openEditor(`${above}<h1>Palm station</h1>`, tableExtensions)
  const { doc } = editor.state
  editor.commands.setTextSelection(doc.content.size - doc.lastChild!.nodeSize - 1)
  editor.view.pasteHTML(`<table${marked}><tr><td>12</td><td>34</td></tr></table>`)
  const blocks = editor.state.doc.children.map(({ type }) => type.name)
  expect(blocks).toEqual(['paragraph', 'table', 'paragraph', 'heading'])
  const { $from } = editor.state.selection
  // Block 2 is the line between table and heading, and it must be empty.
  expect([$from.index(0), $from.parent.textContent]).toEqual([2, ''])
})

test('words that come from within a cell are no table', () => {
  const editor = openEditor('<p>Results</p>', tableExtensions)
  editor.commands.setTextSelection(8)
  // ProseMirror notes on copied HTML the nodes that were around it, outermost first, as pairs of
  // type and attributes. The quotes are escaped because the list goes into an attribute.
  const around = JSON.stringify(['table', null, 'tableRow', null, 'tableCell', {}]).replaceAll('"', '&quot;')
  editor.view.pasteHTML(`<p data-pm-slice="1 1 ${around}">12</p>`)
  expect(editor.state.doc.children.map(({ type }) => type.name)).toEqual(['paragraph'])
  expect(editor.state.doc.textContent).toBe('Results12')
})

test('cells pasted from a sheet have the lines of the table into which they come, and their own if they bring some', () => {
  const lines = (side: string) => JSON.stringify({ [side]: { s: 'double', w: 1, c: '#808080' } })
  const cell = (text: string, side: string) => `<td data-borders='${lines(side)}'>${text}</td>`
  const row = (...cells: string[]) => `<table><tr>${cells.join('')}</tr></table>`
  const editor = openEditor(row(cell('a', 'left'), cell('b', 'right')), tableExtensions)
  editor.commands.setTextSelection(9) // in b
  editor.view.pasteHTML(row('<td>1</td>', '<td>2</td>', cell('3', 'top')))
  // Read afresh at each call, as every paste makes a new document.
  const rows = () =>
    editor.state.doc.firstChild!.children.map(each =>
      each.children.map(({ textContent, attrs }) => `${textContent} ${Object.keys(attrs.borders)}`),
    )
  // 1 takes the place of b and 2 comes in a new column, both with the right line of b, while 3
  // brings its own.
  expect(rows()).toEqual([['a left', '1 right', '2 right', '3 top']])
  editor.commands.setTextSelection(9)
  editor.view.pasteHTML('<table><tr><td>4</td></tr><tr><td>5</td></tr></table>')
  // The second row is new, and each of its cells has the lines of the one above, also where
  // nothing was pasted.
  expect(rows()).toEqual([
    ['a left', '4 right', '2 right', '3 top'],
    [' left', '5 right', ' right', ' top'],
  ])
})

test('cells pasted into labels get no frames, and the labels keep their height', () => {
  const label = '<td data-borderless="true" data-cell-height="150" data-height-rule="exact">a</td>'
  const editor = openEditor(`<table><tr>${label}</tr></table>`, tableExtensions)
  editor.commands.setTextSelection(4)
  editor.view.pasteHTML('<table><tr><td>1</td></tr><tr><td>2</td></tr></table>')
  // The second row did not exist before the paste, so it shows that new rows take over frame and
  // height as well.
  for (const { firstChild: cell } of editor.state.doc.firstChild!.children)
    expect(cell!.attrs).toMatchObject({ borderless: true, cellHeight: 150, heightRule: 'exact' })
})

test('copied rows become a table in the empty line into which they are pasted', () => {
  const editor = openEditor('<p>Results</p><p></p>', tableExtensions)
  editor.commands.setTextSelection(10)
  // The -2 has ProseMirror step past two wrapping elements, table and tbody, so what arrives is
  // bare rows that need a table around them.
  editor.view.pasteHTML('<table data-pm-slice="1 1 -2 []"><tr><td>Votes</td><td>9</td></tr></table>')
  expect(editor.state.doc.children.map(({ type }) => type.name)).toEqual(['paragraph', 'table', 'paragraph'])
})

test('the line below a pasted table looks as the one that it was pasted into, and not as its last cell', () => {
  for (const isItalic of [false, true]) {
    const editor = openEditor('<p>Results</p><p></p>', [...tableExtensions, ...textExtensions])
    editor.commands.setTextSelection(10)
    // In an empty line this marks no text, only what is typed next, and that must outlast the
    // paste.
    if (isItalic) editor.commands.toggleItalic()
    editor.view.pasteHTML('<table><tr><td><b>Total</b></td></tr></table>')
    editor.view.dispatch(editor.state.tr.insertText('x'))
    expect(String(editor.state.doc.child(2))).toBe(isItalic ? 'paragraph(italic("x"))' : 'paragraph("x")')
  }
})

test('an arrow leaves selected words at their end, selects letter by letter, and goes on to the next cell from the last', () => {
  const editor = openEditor('<table><tr><td>Azm</td><td>1,200</td></tr></table>', tableExtensions)
  editor.view.endOfTextblock = () => true // as the framework says of selected Arabic letters
  // Sets the selection, then tells whether a plugin takes the key; false leaves it to the browser.
  const isTaken = (from: number, to: number, shiftKey = false) => {
    editor.commands.setTextSelection({ from, to })
    const event = new KeyboardEvent('keydown', { key: 'ArrowRight', shiftKey })
    return !!editor.view.someProp('handleKeyDown', take => take(editor.view, event))
  }
  // Azm lies from 4 to 7. Without shift the selection is merely left, and at 6 there is still a
  // letter to select.
  expect([isTaken(4, 7), isTaken(4, 6, true)]).toEqual([false, false])
  // The key is pressed first and the selection read after it, as an array is evaluated from left
  // to right.
  expect([isTaken(7, 7), editor.state.selection.$head.parent.textContent]).toEqual([true, '1,200'])
  // A cell selection has one range for each cell, so two ranges mean that both cells are selected.
  expect([isTaken(4, 7, true), editor.state.selection.ranges.length]).toEqual([true, 2])
})

test.each([
  ['into an empty cell stays', ['Above', 'Day', ''], 'Above', '', 'AboveDay'],
  ['to the words of a cell ends above the table', ['Above', 'Day', ''], 'Above', 'Day', 'Above'],
  ['of several lines keeps them all', ['Above</p><p>Title', 'Day', ''], 'Above', 'Day', 'AboveTitle'],
  ['to a later cell keeps those before', ['Above', 'Day', 'Sum'], 'Above', 'Sum', 'AboveDay'],
])('a selection from beside a table %s', (_name, lines, from, to, selected) => {
  // A line may close its paragraph and open another, which is how one case gets two lines above
  // the table.
  const [above, ...cells] = lines.map(line => `<p>${line}</p>`)
  const row = cells.map(cell => `<td>${cell}</td>`).join('')
  const editor = openEditor(`${above}<table><tr>${row}</tr></table><p>Below</p>`, tableExtensions)
  // Finds the first text block with just this text; adding 1 goes from before the block to inside
  // it.
  const startOf = (line: string) => {
    let found = -1
    editor.state.doc.descendants((node, pos) => {
      if (node.isTextblock && node.textContent === line && found < 0) found = pos + 1
    })
    return found
  }
  editor.commands.setTextSelection({ from: startOf(from), to: startOf(to) })
  const { doc, selection } = editor.state
  // Blocks are joined without a separator, hence AboveDay for two of them.
  expect(doc.textBetween(selection.from, selection.to)).toBe(selected)
  editor.destroy()
})
