// @vitest-environment happy-dom
import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { Selection } from '@tiptap/pm/state'
import { CellSelection, cellAround, TableMap } from '@tiptap/pm/tables'
import { describe, expect, onTestFinished, test } from 'vitest'
import { resolveAll } from '../../review'
import type { NodeJson } from '../../schema'
import { merge, openClient, openEditor, randomNumbers } from '../../testing/clients'
import { select, type } from '../../testing/edits'
import { paragraph, placeOf } from '../../testing/plainEditor'
import * as table from '../index'
import { formatResult } from '../model/formula'
import { cellAt, cellsIn, gridOf } from './grid'

/**
 * A string stands for a plain cell with one paragraph; a cell with attributes or other blocks
 * comes ready made.
 */
type Cell = string | NodeJson

/**
 * An array is taken as the finished blocks of the cell, so lists, pictures or a nested table can
 * stand in it.
 */
const cell = (text: string | NodeJson[], attrs = {}): NodeJson => ({
  type: 'tableCell',
  attrs,
  content: typeof text === 'string' ? [paragraph(text)] : text,
})
const tableOf = (rows: Cell[][], attrs = {}): NodeJson => ({
  type: 'table',
  attrs,
  content: rows.map(row => ({
    type: 'tableRow',
    content: row.map(each => (typeof each === 'string' ? cell(each) : each)),
  })),
})
const marked = (text: string, mark: string, attrs = {}): NodeJson => ({
  type: 'text',
  text,
  marks: [{ type: mark, attrs }],
})

/**
 * The empty paragraph at the end gives the document a place outside the table. Content given first
 * stays first, which `first` relies on, and the editor is destroyed when the running test ends,
 * also if it fails.
 */
function open(...content: NodeJson[]): Editor {
  const editor = openEditor({ type: 'doc', content: [...content, paragraph('')] })
  onTestFinished(() => editor.destroy())
  select(editor, 0)
  return editor
}

const caretAt = (editor: Editor, text: string) => select(editor, placeOf(editor, text))

/**
 * The corners are pairs of row and column in the grid, not child indexes. The caret has to be in
 * the table already, because the grid is taken from the current selection.
 */
function selectCells(editor: Editor, from: [number, number], to: [number, number]): void {
  const grid = gridOf(editor.state)!
  const selection = CellSelection.create(editor.state.doc, cellAt(grid, ...from), cellAt(grid, ...to))
  editor.view.dispatch(editor.state.tr.setSelection(selection))
}

/** Rows parted by "/", cells by blanks; an empty cell is "_" and a merged one says its size. */
function sketch(node: PmNode): string {
  // The size is columns by rows: "a(2x3)" covers two columns and three rows. A row whose places
  // are all covered from above has no cells of its own and comes out empty.
  const cellText = ({ textContent, attrs: { colspan, rowspan } }: PmNode) =>
    (textContent || '_') + (colspan * rowspan > 1 ? `(${colspan}x${rowspan})` : '')
  return node.children.map(row => row.children.map(cellText).join(' ')).join(' / ')
}
/**
 * Read anew at each call, because a dispatched change leaves the earlier document node as it was.
 */
const first = (editor: Editor) => editor.state.doc.firstChild!

const SQUARE = [
  ['a', 'b', 'c'],
  ['d', 'e', 'f'],
  ['g', 'h', 'i'],
]
const PEN = { s: 'solid', w: 2, c: '#c00000' }

describe('left and right are those on screen', () => {
  // Cells without borders are left out, so the list shows just where a command drew lines. The
  // sides are sorted to make the text independent of the order in which they were set.
  const sides = (editor: Editor) =>
    cellsIn(gridOf(editor.state)!)
      .filter(({ node }) => node.attrs.borders)
      .map(({ node }) => `${node.textContent}:${Object.keys(node.attrs.borders).sort()}`)

  // The same row is read in both directions. From left to right, the cell left of "x" is "1"; from
  // right to left it is "20", the next one in the document. A column added on the right then comes
  // before "x" in the row. The Arabic table has no `dir` and is turned by its first letter alone.
  // The result of the formula is written at the caret, hence "1x" and "20x".
  test.each([
    ['English', ['a', '1', 'x', '20'], {}, ['1:right', 'x:left'], '1', 'a 1 1x _ 20'],
    ['Arabic', ['س', '1', 'x', '20'], {}, ['x:left', '20:right'], '20', 'س 1 _ 20x 20'],
    ['turned', ['a', '1', 'x', '20'], { dir: 'rtl' }, ['x:left', '20:right'], '20', 'a 1 _ 20x 20'],
  ])('in a table that is %s', (_name, row, attrs, borders, sum, grown) => {
    const editor = open(tableOf([row], attrs))
    caretAt(editor, 'x')
    table.applyBorders(editor, 'left', PEN)
    expect(sides(editor)).toEqual(borders)
    expect(table.tableFormula(editor, '=SUM(LEFT)', '')).toBe(sum)
    table.addColumn(editor, 'right')
    expect(sketch(first(editor))).toBe(grown)
  })

  // The marked cells have one line between them, right of "a" and left of "b". The line that runs
  // under the two columns of "a" must get no border, nor must the outer edge.
  test('a merged cell has no inner sides', () => {
    const editor = open(tableOf([[cell('a', { colspan: 2 }), 'b']]))
    table.selectWhole(editor, 'table')
    table.applyBorders(editor, 'inside', PEN)
    expect(sides(editor)).toEqual(['a:right', 'b:left'])
  })

  // The caret is in the first row, whose Arabic letter gave the direction. With that row gone, "b"
  // alone would read from left to right, so the deletion has to write the direction into the
  // table.
  test('a table does not turn round when its first letter goes', () => {
    const editor = open(tableOf([['س'], ['b']]))
    table.deleteRows(editor)
    expect(first(editor).attrs.dir).toBe('rtl')
  })
})

// Each case gives the cells before and after an ascending sort. Among the numbers, an empty cell
// comes first and 9.5 in other digits falls between 9 and 10, while "1,000" is a thousand and so
// last. In the day-first case, 28 cannot be a month, so "03/02/2025" is 3 February and stands
// before 28 February; read as 2 March it would come after it. Both "-$5" and "$-7" are negative.
// "Item-2" comes before "Item-10" because the digits count as a number, and "b" and "B" are equal.
test.each([
  [
    'numbers in any digits',
    ['١٠', '9', '1,000', '۹٫۵', '\u200f−5', ''],
    ['', '\u200f−5', '9', '۹٫۵', '١٠', '1,000'],
  ],
  ['dates', ['2024-01-05', '12/31/2023', '2023-02-01'], ['2023-02-01', '12/31/2023', '2024-01-05']],
  [
    'dates with the day first, as one of them tells',
    ['03/02/2025', '28/02/2025', '١/١٢/٢٠٢٤', '15\u200f/01\u200f/2025', '5 March 2024'],
    ['5 March 2024', '١/١٢/٢٠٢٤', '15\u200f/01\u200f/2025', '03/02/2025', '28/02/2025'],
  ],
  [
    'Hijri dates',
    ['٩ شعبان ١٣٧٤هـ', '١٩ رمضان ١٤٠٠هـ', '13 جمادى الآخرة 1378', '٢١ صفر ١٣٣٠ هـ'],
    ['٢١ صفر ١٣٣٠ هـ', '٩ شعبان ١٣٧٤هـ', '13 جمادى الآخرة 1378', '١٩ رمضان ١٤٠٠هـ'],
  ],
  [
    'amounts',
    ['1,200 ريال', '300 ريال', '−5 ريال', '7.25 ريال', '7.5 ريال', '—'],
    ['—', '−5 ريال', '7.25 ريال', '7.5 ريال', '300 ريال', '1,200 ريال'],
  ],
  ['sums of money', ['$1,200', '-$5', '$300', '$-7'], ['$-7', '-$5', '$300', '$1,200']],
  [
    'texts, equal ones as they stood',
    ['b', 'Item-10', 'B', 'Axe-20', 'Item-2'],
    ['Axe-20', 'b', 'B', 'Item-2', 'Item-10'],
  ],
])('sorting %s', (_name, before, after) => {
  // The row "z" on top is the heading, as the last argument of the sort says. It has to stay first
  // whatever kind of values the column holds.
  const editor = open(tableOf([['z'], ...before.map(text => [text])]))
  table.sortTable(editor, [{ col: 0, desc: false }], true)
  expect(first(editor).children.map(row => row.textContent)).toEqual(['z', ...after])
})

test('the caret stays in the table when its last row or column is deleted', () => {
  const editor = open(
    tableOf([
      ['a', 'b', 'c'],
      ['d', 'e', 'f'],
      ['g', 'h', 'i'],
    ]),
  )
  let last = 0
  // `void` matters here: a callback that returns false keeps `descendants` from entering the node,
  // and the comparison is false for the table itself, so "i" would never be reached.
  editor.state.doc.descendants((node, pos) => void (node.text === 'i' && (last = pos)))
  editor.commands.setTextSelection(last)
  // Deleting the column of "i" moves the caret to "h" beside it, and deleting that row moves it up
  // to "e". The second command needs this, as it acts on the table around the caret.
  table.deleteColumns(editor)
  expect(editor.state.selection.$head.parent.textContent).toBe('h')
  table.deleteRows(editor)
  expect(editor.state.selection.$head.parent.textContent).toBe('e')
})

test('headings that repeat and totals keep their places in a sort', () => {
  const editor = open(tableOf([['Sales'], ['Amount'], ['7'], ['30'], ['12'], ['']]))
  // `row` is counted down at table rows alone and meets zero at the wanted one. From the position
  // before a row, three steps lead into the row, its first cell and the paragraph there.
  const caretIn = (row: number) => {
    let at = 0
    editor.state.doc.descendants((node, pos) => {
      if (node.type.name === 'tableRow' && row-- === 0) at = pos
    })
    editor.commands.setTextSelection(at + 3)
  }
  caretIn(5)
  // The empty last cell becomes 7 + 30 + 12 = 49. It is this formula that makes the row a total
  // for the sort below.
  table.tableFormula(editor, '=SUM(ABOVE)', '')
  // Repeated headings are a run from the top. Row 2 is refused both times because row 1 does not
  // repeat yet, while row 1 is allowed once row 0 has the flag.
  for (const row of [0, 1]) {
    caretIn(2)
    expect(table.canRepeatRows(editor)).toBe(false)
    caretIn(row)
    expect(table.canRepeatRows(editor)).toBe(true)
    table.setRowFlag(editor, 'repeatHeader', true)
  }
  // In a descending sort 49 would come first if it were a record, yet it stays at the end, and
  // both headings stay on top.
  table.sortTable(editor, [{ col: 0, desc: true }], true)
  expect(first(editor).children.map(row => row.textContent)).toEqual([
    'Sales',
    'Amount',
    '30',
    '12',
    '7',
    '49',
  ])
  // A row added above the first heading repeats too, since the run has to begin at the top. The
  // one added below "Amount", the last heading, does not, and neither does the record after it.
  caretIn(0)
  table.addRow(editor, 'above')
  caretIn(2)
  table.addRow(editor, 'below')
  const repeats = first(editor).children.map(row => row.attrs.repeatHeader)
  expect(repeats.slice(0, 5)).toEqual([true, true, true, false, false])
})

test('rows are sorted below the title of their group, and the columns are known by their headings', () => {
  // A single word becomes a cell over both columns, which makes the row a title; two words make
  // two plain cells.
  const row = (cells: string[]) => ({
    type: 'tableRow',
    content: cells.map(text => ({
      type: 'tableCell',
      attrs: { colspan: cells.length > 1 ? 1 : 2 },
      content: [{ type: 'paragraph', content: [{ type: 'text', text }] }],
    })),
  })
  const rows = 'Orders/Item 1/b 2/Sales/d 5/c 1/Accounts/a 4/e 3'.split('/').map(each => row(each.split(' ')))
  const editor = open({ type: 'table', content: rows })
  // The names come from the second row, because the first is a title over the whole width. The
  // heading "1" is a number like those below it and must still not be sorted among them.
  expect(table.columnNames(editor).map(({ label }) => label)).toEqual(['Item', '1'])
  table.sortTable(editor, [{ col: 1, desc: false }], true)
  const sorted = first(editor).children.map(each => each.children.map(cell => cell.textContent).join(' '))
  expect(sorted.join('/')).toBe('Orders/Item 1/b 2/Sales/c 1/d 5/Accounts/e 3/a 4')
})

// Rows are parted by "|" and cells by "/", and "(2)" is the number of columns a cell covers.
// "Price(2)" names both its columns when no row of headings follows; if "/net/gross" follows, the
// names come from there.
test.each([
  ['Item/Price(2)|c/1/2|a/3/4|b/5/6', 'Item/Price/Price', 'Item/Price(2)|a/3/4|b/5/6|c/1/2'],
  ['Item/Price(2)|/net/gross|c/1/2|a/3/4', '/net/gross', 'Item/Price(2)|/net/gross|a/3/4|c/1/2'],
  ['Offer(3)|Item/net/gross|c/1/2|a/3/4', 'Item/net/gross', 'Offer(3)|Item/net/gross|a/3/4|c/1/2'],
  // What stands in a merged cell alone is a record, too.
  ['Item/1/2|d/1/2|b(2)/|c/1/2|a/3/4', 'Item/1/2', 'Item/1/2|a/3/4|b(2)/|c/1/2|d/1/2'],
])('a sort below merged headings: %s', (before, names, after) => {
  // "Price(2)" gives the text "Price" and a colspan of 2. Without brackets the match is null and
  // the colspan 1. A single digit is read, so nine columns are the most that can be written.
  const read = (text: string) =>
    cell(text.replace(/\(.*/, ''), { colspan: Number(/\d(?=\))/.exec(text) ?? 1) })
  const editor = open(tableOf(before.split('|').map(row => row.split('/').map(read))))
  const named = table.columnNames(editor).map(({ label }) => label)
  expect(named.join('/')).toBe(names)
  table.sortTable(editor, [{ col: 0, desc: false }], true)
  // The rows are written back in the notation of the cases, so that the result can be compared as
  // one text.
  const rows = first(editor).children.map(({ children }) =>
    children.map(({ textContent, attrs: { colspan } }) => textContent + (colspan > 1 ? `(${colspan})` : '')),
  )
  expect(rows.map(row => row.join('/')).join('|')).toBe(after)
})

test('rows that reach over columns are no records: titles and totals stay around them', () => {
  const editor = open(tableOf(['Offer', 'Item', 'b', 'a', 'c', 'Total'].map(text => [text, 'x'])))
  // The first and the last row are merged into one cell each. The positions are collected again in
  // each round, since the first merge shifts all cells after it.
  for (const row of [0, 5]) {
    const cells: number[] = []
    editor.state.doc.descendants((node, pos) => void (node.type.name === 'tableCell' && cells.push(pos)))
    const at = row ? cells.length - 2 : 0
    editor.commands.setCellSelection({ anchorCell: cells[at], headCell: cells[at + 1] })
    editor.commands.mergeCells()
  }
  // Position 4 is the start of the text in the first cell: table, row, cell and paragraph take one
  // step each. It also replaces the marked cells by a plain caret.
  editor.commands.setTextSelection(4)
  table.sortTable(editor, [{ col: 0, desc: true }], true)
  expect(first(editor).children.map(row => row.firstChild!.firstChild!.textContent)).toEqual([
    'Offer',
    'Item',
    'c',
    'b',
    'a',
    'Total',
  ])
})

test('the result of a formula takes the place of no marked number', () => {
  const editor = open(tableOf([['7'], ['30'], ['']]))
  // The table has one column, so the number of a cell is that of its row, and the first `rows`
  // cells get marked.
  const mark = (rows: number) => {
    const cells: number[] = []
    editor.state.doc.descendants((node, pos) => void (node.type.name === 'tableCell' && cells.push(pos)))
    editor.commands.setCellSelection({ anchorCell: cells[0], headCell: cells[rows - 1] })
  }
  // With two cells marked, both hold numbers and a result would overwrite one. The third is empty
  // and can take it: 7 + 30 = 37.
  mark(2)
  expect(table.hasPlaceForFormula(editor)).toBe(false)
  mark(3)
  expect(table.hasPlaceForFormula(editor)).toBe(true)
  table.tableFormula(editor, '=SUM(ABOVE)', '')
  expect(first(editor).children.map(row => row.textContent)).toEqual(['7', '30', '37'])
  // The caret goes back into the cell of the result. What stands there is still just the earlier
  // result, so 37 is replaced by the maximum, 30.00.
  editor.commands.setTextSelection(editor.state.selection.to - 1)
  table.tableFormula(editor, '=MAX(ABOVE)', '0.00')
  expect(first(editor).lastChild?.textContent).toBe('30.00') // in place of the earlier result
  // Once other words follow the result, the cell is no longer the result alone. The next formula
  // therefore adds its 7 at the caret and leaves 30.00 as it is.
  editor.commands.insertContent(', least: ')
  table.tableFormula(editor, '=MIN(ABOVE)', '')
  expect(first(editor).lastChild?.textContent).toBe('30.00, least: 7') // where the caret is
})

describe('rows show by their place', () => {
  const line = { s: 'solid', w: 1, c: '#000000' }
  const none = { s: 'none' }
  /** A header, then rows that take turns in colour, with lines around the table alone. */
  const banded = () =>
    tableOf(
      ['H', 'd', 'c', 'b', 'a'].map((text, i) => {
        // The line on top belongs to the first row and the one at the bottom to the last, so a row
        // that comes to or leaves an edge has to change its borders.
        const borders = { top: i ? none : line, bottom: i < 4 ? none : line }
        return [cell(text, { backgroundColor: i ? (i % 2 ? '#dddddd' : null) : '#000080', borders })]
      }),
    )
  // "d-" is a grey row, "H#" the dark header, and "top" or "bottom" names a solid line. A row
  // without colour finds no sign, and `join` turns the undefined entry into nothing.
  const looks = (editor: Editor) =>
    first(editor)
      .children.map(({ firstChild, textContent }) => {
        const { backgroundColor, borders } = firstChild!.attrs
        const lines = ['top', 'bottom'].filter(side => borders[side].s === 'solid')
        return [
          textContent || '_',
          { '#dddddd': '-', '#000080': '#' }[backgroundColor as string],
          ...lines,
        ].join('')
      })
      .join(' ')

  // The expected texts are to be read against "H#top d- c b- abottom". With a row added below "d",
  // the new one is plain, "c" turns grey and "b" plain, so that the colours still take turns. If
  // "H" is deleted, "d" gets the line on top but not the dark colour.
  test.each([
    ['one below', 'd', (editor: Editor) => table.addRow(editor, 'below'), 'H#top d- _ c- b a-bottom'],
    ['one below', 'H', (editor: Editor) => table.addRow(editor, 'below'), 'H#top _- d c- b a-bottom'],
    ['one above', 'H', (editor: Editor) => table.addRow(editor, 'above'), '_#top H# d- c b- abottom'],
    ['Tab at the end', 'a', (editor: Editor) => editor.commands.addRowAfter(), 'H#top d- c b- a _-bottom'],
    ['deleted', 'H', table.deleteRows, 'd-top c b- abottom'],
    ['deleted', 'a', table.deleteRows, 'H#top d- c b-bottom'],
    ['deleted', 'd', table.deleteRows, 'H#top c- b a-bottom'],
    [
      'sorted',
      'd',
      (editor: Editor) => table.sortTable(editor, [{ col: 0, desc: false }], true),
      'H#top a- b c- dbottom',
    ],
  ])('%s, in the row "%s"', (_name, at, change, expected) => {
    const editor = open(banded())
    expect(looks(editor)).toBe('H#top d- c b- abottom')
    caretAt(editor, at)
    change(editor)
    expect(looks(editor)).toBe(expected)
  })

  describe('also beside joined cells and one coloured by hand', () => {
    // The order of the sides is shared: `outer` and the signs "^<>v" below are looked up by the
    // same index.
    const around = ['top', 'left', 'right', 'bottom']
    /** A title over both columns, then rows that take turns; `y` is yellow and the first cell of `c` covers two rows. */
    const joined = () => {
      const made = (text: string, row: number, col: number, attrs = {}) => {
        // The table runs from right to left, so column 1 has the left edge and column 0 the right
        // one.
        const outer = [row === 0, col === 1, col === 0 || row === 0, row === 6]
        return cell(text, {
          backgroundColor: row ? (row % 2 ? '#dddddd' : null) : '#000080',
          borders: Object.fromEntries(around.map((side, i) => [side, outer[i] ? line : none])),
          ...attrs,
        })
      }
      // The title reaches both edges, which its row and column alone would not tell, so its
      // borders are given by hand. They win because `attrs` is spread last.
      const borders = Object.fromEntries(around.map(side => [side, side === 'bottom' ? none : line]))
      return tableOf(
        [
          [made('ت', 0, 0, { colspan: 2, borders })],
          [made('a', 1, 0), made('1', 1, 1)],
          [made('b', 2, 0), made('y', 2, 1, { backgroundColor: '#ffff00' })],
          [made('c', 3, 0, { rowspan: 2 }), made('3', 3, 1)],
          [made('4', 4, 1)],
          [made('e', 5, 0), made('5', 5, 1)],
          [made('f', 6, 0), made('6', 6, 1)],
        ],
        { dir: 'rtl' },
      )
    }
    // "a->" is a grey cell with a line on its right, "y!<" a yellow one with a line on its left.
    const shown = (editor: Editor) =>
      first(editor)
        .children.map(row =>
          row.children
            .map(({ textContent, attrs: { backgroundColor, borders } }) => {
              const fill = { '#dddddd': '-', '#000080': '#', '#ffff00': '!' }[backgroundColor as string] ?? ''
              const lines = around.map((side, i) => (borders[side].s === 'solid' ? '^<>v'[i] : ''))
              return (textContent || '_') + fill + lines.join('')
            })
            .join(' '),
        )
        .join(' / ')

    // "y" stays yellow in all cases that keep it, and "c", which covers two rows, keeps its grey
    // even where "3" beside it turns plain. A column added on the left comes last in the rows and
    // takes over the line at that edge; beside "y" it is yellow as well. When the column of "6" is
    // deleted, the row of "4" has no cell of its own left, which shows as nothing between two
    // slashes.
    test.each<[string, string, (editor: Editor) => unknown, string]>([
      [
        'a row below',
        'a',
        editor => table.addRow(editor, 'below'),
        'ت#^<> / a-> 1-< / _> _< / b-> y!< / c-> 3< / 4-< / e> 5< / f->v 6-<v',
      ],
      [
        'Tab at the end',
        '6',
        editor => editor.commands.addRowAfter(),
        'ت#^<> / a-> 1-< / b> y!< / c-> 3-< / 4< / e-> 5-< / f> 6< / _->v _-<v',
      ],
      ['a row deleted', '6', table.deleteRows, 'ت#^<> / a-> 1-< / b> y!< / c-> 3-< / 4< / e->v 5-<v'],
      [
        'a column at the edge',
        '6',
        editor => table.addColumn(editor, 'left'),
        'ت#^> _#^< / a-> 1- _-< / b> y! _!< / c-> 3- _-< / 4 _< / e-> 5- _-< / f>v 6v _<v',
      ],
      ['a column deleted', '6', table.deleteColumns, 'ت#^<> / a-<> / b<> / c-<> /  / e-<> / f<>v'],
    ])('%s, at "%s"', (_name, at, change, expected) => {
      const editor = open(joined())
      caretAt(editor, at)
      change(editor)
      expect(shown(editor)).toBe(expected)
    })

    test('cells merged at the edge and parted again', () => {
      const editor = open(joined())
      const before = shown(editor)
      caretAt(editor, '5')
      // The cells of "5" and "6" lie at the left edge, and the lower one at the bottom too, so the
      // merged cell has to show both lines.
      selectCells(editor, [5, 1], [6, 1])
      table.mergeCells(editor)
      expect(shown(editor)).toContain('e-> 56-<v / f>v')
      table.unmergeCell(editor)
      // Parting does not give the text back: "56" stays in the upper cell and the lower one is
      // empty. The lower one also keeps the grey of the merged cell, but the bottom line is on it
      // alone again.
      expect(shown(editor)).toBe(before.replace('5-< ', '56-< ').replace('6<v', '_-<v'))
    })
  })

  // A single coloured row is no pattern of turns. Yellow therefore moves down with "b" from the
  // second place to the third, and the new row has no colour.
  test('but a row coloured by hand takes its colour along', () => {
    const editor = open(tableOf([['a'], [cell('b', { backgroundColor: '#ffff00' })], ['c']]))
    caretAt(editor, 'a')
    table.addRow(editor, 'below')
    expect(first(editor).children.map(row => row.firstChild!.attrs.backgroundColor)).toEqual([
      null,
      null,
      '#ffff00',
      null,
    ])
  })
})

test('what is typed in an added row looks like the letters of the row beside it', () => {
  const editor = open(tableOf([['a'], ['b']]))
  caretAt(editor, 'b')
  const at = editor.state.selection.$from
  // The marks are set on the whole text of "b". The new cell has no text that could carry them, so
  // its empty paragraph keeps them in `emptyLook`.
  editor.commands.setTextSelection({ from: at.start(), to: at.end() })
  editor.commands.setMark('textStyle', { fontSize: '14pt', fontFamily: 'Amiri', color: '#c00000' })
  editor.commands.setMark('underline', { variant: 'double' })
  editor.commands.setMark('bold')
  table.addRow(editor, 'below')
  expect(first(editor).lastChild!.firstChild!.firstChild!.attrs.emptyLook).toBe(
    '14pt|Amiri|||#c00000 bold underline-double',
  )
})

// The text is inserted at the selection as the command left it. It lands in the new cell of the
// same row, so adding a column has to move the caret there.
test.each([
  ['left', ['d', 'new', 'e', 'f']],
  ['right', ['d', 'e', 'new', 'f']],
] as const)('what is typed after a column was added on the %s stands in it', (side, cells) => {
  const editor = open(tableOf(SQUARE))
  caretAt(editor, 'e')
  table.addColumn(editor, side)
  editor.view.dispatch(editor.state.tr.insertText('new'))
  expect(
    first(editor)
      .child(1)
      .children.map(({ textContent }) => textContent),
  ).toEqual(cells)
})

test('beside a header or a total that looks otherwise, a new row is like the others', () => {
  const editor = open(tableOf([['head'], ['a'], ['b'], ['sum']]))
  for (const text of ['head', 'sum']) {
    caretAt(editor, text)
    const { $from } = editor.state.selection
    editor.commands.setTextSelection({ from: $from.start(), to: $from.end() })
    editor.commands.setMark('bold')
  }
  const looks = () => first(editor).children.map(row => row.firstChild!.firstChild!.attrs.emptyLook)
  caretAt(editor, 'head')
  table.addRow(editor, 'below')
  // The caret moves into the added row, so the next command adds below that one and still above
  // the total. That makes seven rows with "sum" at the end.
  caretAt(editor, 'sum')
  table.addRow(editor, 'above')
  table.addRow(editor, 'below')
  expect(looks()).toEqual(Array(7).fill(null))
  // Below "sum" there is no other row to go by, so this time the new one takes over the bold
  // letters.
  caretAt(editor, 'sum')
  table.addRow(editor, 'below')
  expect(looks().at(-1)).toBe('||||bold')
})

// Column 2 of the first row holds "1", though the third cell there is "9", as "a" covers two
// columns. Going by the number of the cell would put that row first. The other two are equal in
// column 2, and column 3 decides with 5 before 0.
test('the key of a sort is the cell that covers its column', () => {
  const editor = open(
    tableOf([
      [cell('a', { colspan: 2 }), '1', '9'],
      ['b', 'c', '2', '0'],
      ['d', 'e', '2', '5'],
    ]),
  )
  table.sortTable(
    editor,
    [
      { col: 2, desc: true },
      { col: 3, desc: true },
    ],
    false,
  )
  expect(sketch(first(editor))).toBe('d e 2 5 / b c 2 0 / a(2x1) 1 9')
})

// Four cells count: 12.5, −5, 1,000 and the inserted 20, which add up to 1027.5. Dates, "n/a" and
// the deleted 10 do not. The average 256.875 is shown as 257, and a product of no numbers is 0. A
// blank before "=" or a range of cells makes the formula unknown: the result is null and the cell
// stays as it was.
test.each([
  ['=sum(above)', '', '1027.5'],
  ['= SUM ( ABOVE ) ', '#,##0.00', '1,027.50'],
  ['=AVERAGE(ABOVE)', '0', '257'],
  ['=COUNT(ABOVE)', '', '4'],
  ['=MIN(ABOVE)', '0.00', '-5.00'],
  ['=PRODUCT(BELOW)', '', '0'],
  [' =SUM(ABOVE)', '', null],
  ['=SUM(A1:A3)', '', null],
])('formula %j in format %j', (formula, format, result) => {
  const changed = cell([
    { type: 'paragraph', content: [marked('10', 'deletion'), marked('20', 'insertion')] },
  ])
  const editor = open(
    tableOf([['31.1.2026'], ['٣١/١/٢٠٢٦'], ['١٢٫٥ ريال'], ['−5'], ['1,000'], ['n/a'], [changed], ['x']]),
  )
  caretAt(editor, 'x')
  expect(table.tableFormula(editor, formula, format)).toBe(result)
  expect(first(editor).lastChild!.textContent).toBe(`${result ?? ''}x`)
})

// As binary fractions both numbers lie slightly nearer to zero than they read, so plain rounding
// with `toFixed` would give 2.67 and -1.00.
test('results are rounded as their numbers read', () => {
  expect([formatResult(2.675, '0.00'), formatResult(-1.005, '#,##0.00')]).toEqual(['2.68', '-1.01'])
})

test('a sum follows its amounts, in their digits, until someone writes over it', () => {
  const editor = open(tableOf([['٣٥'], ['٣٨'], ['٢٤٠'], ['x']]))
  const last = () => first(editor).lastChild!.textContent
  // Replaces the whole text of a cell and then brings the formulas up to date itself, as the
  // transaction is dispatched directly.
  const correct = (cell: string, text: string) => {
    caretAt(editor, cell)
    const { $from } = editor.state.selection
    editor.view.dispatch(editor.state.tr.insertText(text, $from.start(), $from.end()))
    table.followFormulas(editor)
  }
  caretAt(editor, 'x')
  // 35 + 38 + 240 = 313, and 317 once 38 has become 42. The "x" after the result is no part of it
  // and stays. When the whole cell reads "none", the formula has lost its result, and a later
  // change leaves it alone.
  expect(table.tableFormula(editor, '=SUM(ABOVE)', '')).toBe('٣١٣')
  correct('٣٨', '٤٢')
  expect(last()).toBe('٣١٧x')
  correct('٣١٧x', 'none')
  correct('٤٢', '1')
  expect(last()).toBe('none')
})

test('a total that came written over in a file stays until its numbers change, and follows from then on', () => {
  // The cell shows 120, while 9 + 107 is 116; the attribute holds both numbers beside the formula.
  const total = cell('120', { formula: '=SUM(ABOVE)||120|116' })
  const editor = open(tableOf([['Votes'], ['9'], ['107'], [total]]))
  const after = (from: string, to: string) => {
    caretAt(editor, from)
    const { $from } = editor.state.selection
    editor.view.dispatch(editor.state.tr.insertText(to, $from.start(), $from.end()))
    table.followFormulas(editor)
    return first(editor).lastChild!.textContent
  }
  // The calls run in order on the same table. A new heading leaves the sum at 116, so the 120
  // written by hand stays. With 13 the sum really is 120, and from then on it follows, back to
  // 116.
  expect([after('Votes', 'All'), after('9', '13'), after('13', '9')]).toEqual(['120', '120', '116'])
})

test('rows come and go beside cells that are merged both ways', () => {
  const [wide, tall] = [cell('a', { colspan: 2, rowspan: 2 }), cell('c', { rowspan: 2 })]
  const editor = open(tableOf([[wide, 'b', tall], ['d']]))
  caretAt(editor, 'b')
  // Only the third column is free in the new row: "a" and "c" reach past it and grow to three
  // rows. The caret is then in the new row, so the deletion takes just that one away and both
  // shrink again.
  table.addRow(editor, 'below')
  expect(sketch(first(editor))).toBe('a(2x3) b c(1x3) / _ / d')
  table.deleteRows(editor)
  expect(sketch(first(editor))).toBe('a(2x2) b c(1x2) / d')
  expect(table.addRow(editor, 'above')).toBe(true)
})

test('a new row has cells joined as rows beside each other have them, but not those of a title or total', () => {
  const wide = (text: string) => cell(text, { colspan: 2, colwidth: [60, 40] })
  const rows = [
    [cell('T', { colspan: 3 })],
    ['a', 'b', 'c'],
    ['d', wide('e')],
    ['f', wide('g')],
    [cell('S', { colspan: 2 }), 'h'],
  ]
  // Opens a fresh table for each text, so no added row influences the next. The new row is found
  // as the one without text.
  const below = (text: string) => {
    const editor = open(tableOf(rows))
    caretAt(editor, text)
    table.addRow(editor, 'below')
    const added = first(editor).children.find(row => !row.textContent)!
    return added.children.map(({ attrs }) => `${attrs.colspan}:${attrs.colwidth}`).join(' ')
  }
  // The single cells of the last two columns get 60 and 40 from the list of the joined cells. The
  // first column has no width anywhere.
  const single = '1:null 1:60 1:40'
  expect(['T', 'a', 'e', 'f', 'S'].map(below)).toEqual([
    single,
    single,
    '1:null 2:60,40',
    '1:null 2:60,40',
    single,
  ])
})

test('a split cell is spanned by its neighbours', () => {
  const editor = open(tableOf(SQUARE))
  caretAt(editor, 'e')
  // A width of 10 is raised to 20, the least a column can have here.
  table.setColumnWidth(editor, 10)
  expect(first(editor).child(0).child(1).attrs.colwidth).toEqual([20])
  // "e" becomes three columns by two rows. So "b" and "h" stretch over three columns and "d" and
  // "f" over two rows, which keeps the grid complete. The widths set before are dropped.
  table.splitCellsInto(editor, 3, 2)
  expect(sketch(first(editor))).toBe('a b(3x1) c / d(1x2) e _ _ f(1x2) / _ _ _ / g h(3x1) i')
  expect(cellsIn(gridOf(editor.state)!).some(({ node }) => node.attrs.colwidth)).toBe(false)
})

// Going to fixed columns clears `fit` and must leave 100 and 300 untouched. Going back clears the
// widths, because the columns then follow the room there is.
test('fixed columns are as wide as they were in a table that ends with its line', () => {
  const cells = [cell('a', { colwidth: [100] }), cell('b', { colwidth: [300] })]
  const editor = open(tableOf([cells], { fit: 'window' }))
  const state = () => [
    first(editor).attrs.fit,
    ...first(editor)
      .child(0)
      .children.map(one => one.attrs.colwidth),
  ]
  caretAt(editor, 'a')
  table.autoFit(editor, 'fixed')
  expect(state()).toEqual([null, [100], [300]])
  table.autoFit(editor, 'window')
  expect(state()).toEqual(['window', null, null])
})

test('a split table cuts the cells that reach across', () => {
  const editor = open(
    tableOf(
      [
        ['a', cell('b', { rowspan: 3 }), 'c'],
        ['d', 'e'],
        ['f', 'g'],
      ],
      { tableStyle: 'blue' },
    ),
  )
  caretAt(editor, 'd')
  // The cut runs above the row of "d", through "b", which covers three rows. The text stays in the
  // upper part; the lower one gets an empty cell over its two rows and the same table style.
  table.splitTable(editor)
  const [upper, between, lower] = editor.state.doc.children
  expect([sketch(upper), sketch(lower), lower.attrs.tableStyle]).toEqual([
    'a b c',
    'd _(1x2) e / f g',
    'blue',
  ])
  expect(editor.state.selection.$from.parent).toBe(between)
})

test('to text and back, looks, objects, comments and revisions stay with their words', () => {
  const picture = { type: 'image', attrs: { src: 'data:image/png;base64,AAAA' } }
  const rich = [marked('bold', 'bold'), picture, marked('x,y', 'deletion'), marked('why', 'comment')]
  const editor = open(
    tableOf([
      [cell([{ type: 'paragraph', content: rich }, paragraph('more')]), 'b'],
      ['', 'd'],
    ]),
  )
  const inlines = (block: PmNode) =>
    block.children.map(
      node => `${node.text ?? node.type.name}${node.marks.map(mark => `:${mark.type.name}`)}`,
    )

  table.tableToText(editor, ',')
  // The two paragraphs of the cell are joined by a blank and the cells by the comma, while the
  // marks and the picture stay on their own pieces.
  expect(inlines(first(editor))).toEqual(['bold:bold', 'image', 'x,y:deletion', 'why:comment', ' more,b'])
  expect(table.textToTable(editor)).toBe(false)
  // Both lines are marked, up to the end of ",d". The comma in the deleted "x,y" does not part
  // cells, and the one at the start of the second line gives an empty first cell.
  select(editor, 1, placeOf(editor, ',d') + 2)
  expect(table.textToTable(editor)).toBe(true)
  expect(sketch(first(editor))).toBe('boldx,ywhy more b / _ d')
  const words = first(editor).firstChild!.firstChild!.firstChild!
  expect(inlines(words)).toEqual(['bold:bold', 'image', 'x,y:deletion', 'why:comment', ' more'])
  expect(editor.state.doc.childCount).toBe(2)
})

// The first selection ends just before "e", so that item is not part of it. The second starts
// after "a" and ends before "d", and still both items are taken whole. In both cases the list
// keeps "e" alone, without an empty item before it.
test.each([
  ['up to the next one, as Shift+Down does', 0, 'e', 0],
  ['but for their outer letters', 1, 'c,d', 2],
])('items that become a table leave none behind, selected %s', (_name, from, last, to) => {
  const items = ['a,b', 'c,d', 'e'].map(text => ({ type: 'listItem', content: [paragraph(text)] }))
  const editor = open({ type: 'bulletList', content: items })
  select(editor, placeOf(editor, 'a,b') + from, placeOf(editor, last) + to)
  table.textToTable(editor)
  const [made, list] = editor.state.doc.children
  expect([sketch(made), list.type.name, list.textContent]).toEqual(['a b / c d', 'bulletList', 'e'])
})

describe('random commands', () => {
  const tablesOf = (doc: PmNode) => {
    const found: { node: PmNode; pos: number }[] = []
    doc.descendants((node, pos) => void (node.type.name === 'table' && found.push({ node, pos })))
    return found
  }
  // Sorted letters are the same in whatever order the cells stand, so they tell whether text was
  // lost or doubled even after a sort or a merge.
  const letters = (doc: PmNode) => [...doc.textContent].sort().join('')

  /** With whether the command may take text away. */
  const commands = (editor: Editor, below: (limit: number) => number): [() => unknown, boolean?][] => [
    [() => table.addRow(editor, below(2) ? 'above' : 'below')],
    [() => table.addColumn(editor, below(2) ? 'left' : 'right')],
    [() => table.deleteRows(editor), true],
    [() => table.deleteColumns(editor), true],
    [() => table.mergeCells(editor)],
    [() => table.mergeCells(editor)],
    [() => table.unmergeCell(editor)],
    [() => table.splitCellsInto(editor, 1 + below(3), 1 + below(3))],
    [() => table.splitTable(editor)],
    [() => table.applyBorders(editor, 'outside', PEN)],
    [() => table.alignCells(editor, 'center', 'middle')],
    [() => table.setColumnWidth(editor, 40 + below(50))],
    [() => table.sortTable(editor, [{ col: 0, desc: !below(2) }], false)],
  ]

  test.each([false, true])(
    'leave whole tables, one step each, the same elsewhere; tracked: %s',
    tracked => {
      // 552 undoes the merging of a cell whose blocks an earlier undo had brought back.
      for (const seed of [...Array.from({ length: 30 }, (_, i) => i + 1), 552]) {
        const random = randomNumbers(seed)
        const below = (limit: number) => Math.floor(random() * limit)
        const [here, there] = [openClient('a'), openClient('b')]
        const { editor, undoManager } = here
        // A table inside a cell is found by `tablesOf` as well, so the commands also run in it and
        // on cells around it.
        const nested = cell([
          paragraph('j'),
          tableOf([
            ['k', 'l'],
            ['m', 'n'],
          ]),
          paragraph('o'),
        ])
        editor.commands.setContent({
          type: 'doc',
          content: [paragraph(''), tableOf([...SQUARE, [nested, 'p', 'q'], ['r', 's', 't']]), paragraph('')],
        })
        Object.assign(editor.storage.trackChanges, { enabled: tracked, author: 'a' })
        const original = letters(editor.state.doc)
        // The framework mends a broken table by itself: that it never has to is what counts.
        editor.on('transaction', ({ transaction }) => {
          for (const { node } of tablesOf(transaction.doc)) {
            // Differing column widths are no broken grid and are let through. Overlapping or
            // missing cells make the test fail at the very transaction that caused them.
            const problems = TableMap.get(node).problems?.filter(({ type }) => type !== 'colwidth mismatch')
            expect(problems ?? [], `seed ${seed}: ${sketch(node)}`).toEqual([])
          }
        })

        for (let step = 0; step < 20; step++) {
          const tables = tablesOf(editor.state.doc)
          if (!tables.length) break
          const { node, pos } = tables[below(tables.length)]
          const { map, width, height } = TableMap.get(node)
          const { doc, tr } = editor.state
          const [row, col] = [below(height), below(width)]
          // Positions in the map count from inside the table, which is `pos + 1`; one more step
          // enters the cell.
          editor.view.dispatch(tr.setSelection(Selection.near(doc.resolve(pos + 2 + map[row * width + col]))))
          const far: [number, number] = [
            Math.min(height - 1, row + below(2)),
            Math.min(width - 1, col + below(2)),
          ]
          // In the cell with the inner table the caret may land in that one, where `row` and `col`
          // would mean other cells. Otherwise two times in three a block of up to two by two cells
          // is marked.
          if (gridOf(editor.state)?.table === node && below(3)) selectCells(editor, [row, col], far)

          const all = commands(editor, below)
          const index = below(all.length)
          const [command, deletes] = all[index]
          const where = `seed ${seed}, step ${step}, command ${index}`
          const depth = undoManager.undoStack.length
          command()
          const after = editor.state.doc
          after.check()
          if (!deletes) expect(letters(after), where).toBe(letters(doc))
          // A command that did not apply has nothing to undo, and an undo here would take back the
          // step before it.
          if (after.eq(doc)) continue
          // However many changes a command makes, one undo has to bring back the exact document.
          // The redo lets the next step build on the changed table.
          expect(undoManager.undoStack.length, where).toBe(depth + 1)
          undoManager.undo()
          expect(editor.getJSON(), where).toEqual(doc.toJSON())
          undoManager.redo()
        }
        // The other client has seen none of the steps until now and must arrive at the same
        // document.
        merge([here, there])
        expect(there.editor.getJSON(), `seed ${seed}`).toEqual(editor.getJSON())
        if (tracked) {
          const rejects = seed % 2 === 0
          // Odd seeds accept the tracked changes and even ones reject them. After a rejection the
          // letters of the start must all be back, also those from deleted rows and columns.
          resolveAll(editor, !rejects)
          if (rejects) expect(letters(editor.state.doc), `seed ${seed}`).toBe(original)
        }
        here.close()
        there.close()
      }
    },
    240_000,
  )
})

test('typing just before a command is another step', () => {
  const { editor, undoManager, close } = openClient('a')
  onTestFinished(close)
  editor.commands.setContent({ type: 'doc', content: [tableOf(SQUARE), paragraph('')] })
  caretAt(editor, 'e')
  type(editor, 'x')
  table.setCellsAttr(editor, 'backgroundColor', '#ffffff')
  // One undo takes back the colour and must leave the typed "x". If both had become one step, the
  // cell would read "e" again.
  undoManager.undo()
  expect(first(editor).child(1).child(1).toJSON()).toMatchObject(cell('xe', { backgroundColor: null }))
})

describe('what is added looks like its neighbours', () => {
  const look = { backgroundColor: '#fff2cc', borders: { top: { s: 'none' } }, verticalAlign: 'middle' }
  const dressed = (text: string, width: number): NodeJson =>
    cell([{ ...paragraph(text), attrs: { textAlign: 'center' } }], { ...look, colwidth: [width] })
  const rows = () => [
    [dressed('a', 100), dressed('b', 200)],
    [dressed('c', 100), dressed('d', 200)],
  ]
  const widths = (editor: Editor) =>
    first(editor).children.map(row => row.children.map(({ attrs }) => attrs.colwidth?.[0]))

  test('a column takes room from the others, and the table keeps its width', () => {
    const editor = open(tableOf(rows()))
    caretAt(editor, 'd')
    table.addColumn(editor, 'right')
    // The new column starts with the 200 of its neighbour, 500 in all. Brought back to 300, the
    // widths shrink by the factor 0.6 to 60, 120 and 120.
    expect(widths(editor)).toEqual(Array(2).fill([60, 120, 120]))
    expect(first(editor).lastChild!.lastChild!.attrs).toMatchObject(look)
    expect(first(editor).lastChild!.lastChild!.firstChild!.attrs.textAlign).toBe('center')
  })

  test('a row, also one that Tab adds', () => {
    const editor = open(tableOf(rows()))
    caretAt(editor, 'd')
    // In the last cell there is no next one, so a row is added first and the caret then moves into
    // it. Unlike a column, the row takes the widths unchanged.
    editor.chain().addRowAfter().goToNextCell().run()
    expect(sketch(first(editor))).toBe('a b / c d / _ _')
    expect(widths(editor)[2]).toEqual([100, 200])
    expect(first(editor).lastChild!.firstChild!.attrs).toMatchObject(look)
  })
})

test('the header row option makes header cells and takes them back', () => {
  const editor = open(
    tableOf([
      ['a', 'b'],
      ['c', 'd'],
    ]),
  )
  const types = () => first(editor).children.map(row => row.children.map(({ type }) => type.name).join())
  expect(table.showsHeaderRow(editor)).toBe(false)
  table.setTableOption(editor, 'headerRow', true)
  expect(types()).toEqual(['tableHeader,tableHeader', 'tableCell,tableCell'])
  expect(table.showsHeaderRow(editor)).toBe(true)
  table.setTableOption(editor, 'headerRow', false)
  expect(types()).toEqual(['tableCell,tableCell', 'tableCell,tableCell'])
})

test('of marked rows, only they are sorted', () => {
  const editor = open(tableOf([['h'], ['2'], ['3'], ['1'], ['6']]))
  caretAt(editor, '2')
  selectCells(editor, [1, 0], [3, 0])
  // The sort is told that there is a heading, but "2", the first marked row, is sorted like the
  // others. "6" is the largest and stays last because it is not marked.
  table.sortTable(editor, [{ col: 0, desc: true }], true)
  expect(sketch(first(editor))).toBe('h / 3 / 2 / 1 / 6')
})

test('a selection that began beside a table takes it row by row', () => {
  const editor = open(
    paragraph('above'),
    tableOf([
      ['1', '2'],
      ['3', ''],
      ['', ''],
    ]),
    paragraph('below'),
  )
  // Returns the selected text with blanks squeezed, so that empty cells and borders between blocks
  // leave no trace in it.
  const press = (key: string) => {
    editor.view.dom.dispatchEvent(new KeyboardEvent('keydown', { key, shiftKey: true, bubbles: true }))
    const { doc, selection } = editor.state
    return doc.textBetween(selection.from, selection.to, ' ').trim().replace(/ +/g, ' ')
  }
  select(editor, 1, placeOf(editor, '1') + 1)
  const keys = ['ArrowDown', 'ArrowDown', 'ArrowUp', 'ArrowDown']
  expect(keys.map(press)).toEqual(['above 1 2', 'above 1 2 3', 'above 1 2', 'above 1 2 3'])
  press('ArrowDown') // the empty row
  // An empty row adds no text, so the row is told by the head of the selection: `index(-1)` at the
  // cell is the number of its row in the table.
  expect(cellAround(editor.state.selection.$head)?.index(-1)).toBe(2)
  press('ArrowDown')
  expect(editor.state.selection.$head.parent.textContent).toBe('below')
})

test('a new row in a numbered column has the next number, and those below count on, also once sorted', () => {
  const item = (text: string, start: number) => {
    const items = [{ type: 'listItem', content: [paragraph(text)] }]
    return cell([{ type: 'orderedList', attrs: { start }, content: items }])
  }
  const editor = open(tableOf([['No.'], [item('a', 1)], [item('b', 2)], [item('c', 3)]]))
  // Gives the start of the list and then its text, so "2" alone is an empty numbered cell.
  const numbers = () => {
    const found: string[] = []
    editor.state.doc.descendants(node => {
      if (node.type.name === 'orderedList') found.push(`${node.attrs.start}${node.textContent}`)
    })
    return found.join(' ')
  }
  editor.commands.setTextSelection(placeOf(editor, 'a'))
  table.addRow(editor, 'below')
  expect(numbers()).toBe('1a 2 3b 4c')
  editor.commands.setTextSelection(placeOf(editor, 'c'))
  table.addRow(editor, 'below')
  expect(numbers()).toBe('1a 2 3b 4c 5')
  editor.commands.setTextSelection(placeOf(editor, 'a'))
  table.deleteRows(editor)
  expect(numbers()).toBe('1 2b 3c 4')
  // The numbers belong to the places and the texts move: "c" comes first with number 1. The two
  // empty cells end up last in the descending sort and are numbered 3 and 4.
  table.sortTable(editor, [{ col: 0, desc: true }], true)
  expect(numbers()).toBe('1c 2b 3 4')
})
