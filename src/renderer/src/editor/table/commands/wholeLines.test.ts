// @vitest-environment happy-dom
import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { TableMap } from '@tiptap/pm/tables'
import { expect, onTestFinished, test } from 'vitest'
import * as Y from 'yjs'
import { random } from '../../../lib/testing/random'
import { resolveAll } from '../../review'
import { type Client, merge, openClient } from '../../testing/clients'
import { select, type } from '../../testing/edits'
import { placeOf } from '../../testing/plainEditor'
import { splitHistory } from '../../undo/steps'
import { mergeCells, selectWhole } from '../index'

/** Rows parted by "/", cells by blanks; an empty cell is "_" and a merged one says its size. */
const sketch = ({ state }: Editor): string[] => {
  const cellText = ({ textContent, attrs: { colspan, rowspan } }: PmNode) =>
    (textContent || '_') + (colspan * rowspan > 1 ? `(${colspan}x${rowspan})` : '')
  return state.doc.children
    .filter(({ type }) => type.name === 'table')
    .map(table => table.children.map(row => row.children.map(cellText).join(' ')).join(' / '))
}

function open(...tables: string[]): Client {
  const client = openClient('a')
  onTestFinished(client.close)
  const cell = (text: string) => {
    const [, words, span] = /^(\w)(\d?)$/.exec(text)!
    return `<td rowspan="${span || 1}"><p>${words}</p></td>`
  }
  const table = (rows: string) =>
    `<table>${rows
      .split(' / ')
      .map(row => `<tr>${row.split(' ').map(cell).join('')}</tr>`)
      .join('')}</table>`
  client.editor.commands.setContent(`${tables.map(table).join('<p>between</p>')}<p>end</p>`)
  client.undoManager.clear()
  return client
}

const clipboard = (editor: Editor) => {
  const clipboardData = new DataTransfer()
  return (type: 'cut' | 'copy' | 'paste') =>
    editor.view.dom.dispatchEvent(new ClipboardEvent(type, { clipboardData, cancelable: true }))
}

const SQUARE = 'a b c / d e f / g h i'

test.each([
  ['row', 'a', 'g', [SQUARE], 'd e f / g h i', 'd e f / a b c / g h i'],
  ['row', 'g', 'a', [SQUARE], 'a b c / d e f', 'g h i / a b c / d e f'],
  ['column', 'a', 'f', [SQUARE], 'b c / e f / h i', 'b a c / e d f / h g i'],
  ['row', 'a', 'y', ['a b / c d', 'x y z'], 'c d', 'c d|a b _ / x y z'],
  ['row', 'a', 'x', ['a b c / d e f', 'x / y'], 'd e f', 'd e f|a b c / x _ _ / y _ _'],
  ['column', 'a', 'x', ['a b / c d / e f', 'x y'], 'b / d / f', 'b / d / f|a x y / c _ _ / e _ _'],
  // A merged cell stays whole.
  ['row', 'g', 'e', ['a2 b / e / g h'], 'a(1x2) b / e', 'g h / a(1x2) b / e'],
] as const)('a %s with %s is moved before %s', (part, from, to, tables, left, moved) => {
  const { editor, undoManager } = open(...tables)
  const before = sketch(editor)
  const send = clipboard(editor)
  select(editor, placeOf(editor, from))
  selectWhole(editor, part)
  send('cut')
  expect(sketch(editor)[0]).toBe(left)
  splitHistory(editor)
  select(editor, placeOf(editor, to))
  send('paste')
  const after = sketch(editor)
  expect(after.join('|')).toBe(moved)
  undoManager.undo()
  expect(sketch(editor)[0]).toBe(left)
  undoManager.undo()
  expect(sketch(editor)).toEqual(before)
  undoManager.redo()
  undoManager.redo()
  expect(sketch(editor)).toEqual(after)
})

test.each([
  ['row', 'g', 'd e f / a b c / g h i'],
  ['column', 'c', 'b a c / e d f / h g i'],
] as const)('a %s that is moved while changes are tracked', (part, to, moved) => {
  for (const accepts of [true, false]) {
    const { editor } = open(SQUARE)
    Object.assign(editor.storage.trackChanges, { enabled: true, author: 'a' })
    const send = clipboard(editor)
    select(editor, placeOf(editor, 'a'))
    selectWhole(editor, part)
    send('cut')
    expect(sketch(editor)).toEqual([SQUARE])
    select(editor, placeOf(editor, to))
    send('paste')
    resolveAll(editor, accepts)
    expect(sketch(editor)).toEqual([accepts ? moved : SQUARE])
  }
})

test('a column that a table gains by pasted cells has their width and colour, also while changes are tracked', () => {
  for (const enabled of [false, true]) {
    const { editor } = open('a b / c d')
    Object.assign(editor.storage.trackChanges, { enabled, author: 'a' })
    select(editor, placeOf(editor, 'b'))
    const row = '<tr><td>1</td><td style="background-color: yellow">2</td></tr>'
    editor.view.pasteHTML(`<table><colgroup><col width="91"><col width="92"></colgroup>${row}${row}</table>`)
    for (const { lastChild: cell } of editor.state.doc.firstChild!.children)
      expect(cell!.attrs).toMatchObject({ backgroundColor: 'yellow', colspan: 1 })
    if (enabled) resolveAll(editor, false)
    expect(sketch(editor)).toEqual([enabled ? 'a b / c d' : 'a 1 2 / c 1 2'])
  }
})

test('a column and then a row of it that are moved while changes are tracked leave none behind', () => {
  for (const accepts of [true, false]) {
    const { editor } = open(SQUARE)
    Object.assign(editor.storage.trackChanges, { enabled: true, author: 'a' })
    const send = clipboard(editor)
    for (const [part, from, to] of [
      ['column', 'a', 'c'],
      ['row', 'i', 'e'],
    ] as const) {
      select(editor, placeOf(editor, from))
      selectWhole(editor, part)
      send('cut')
      select(editor, placeOf(editor, to))
      send('paste')
    }
    resolveAll(editor, accepts)
    expect(sketch(editor)).toEqual([accepts ? 'b a c / h g i / e d f' : SQUARE])
  }
})

test('a row or column that is pasted right after it was cut is back in its place', () => {
  for (const part of ['row', 'column'] as const)
    for (const at of ['a', 'e', 'i'])
      for (const tracks of [false, true]) {
        const { editor, undoManager } = open(SQUARE)
        Object.assign(editor.storage.trackChanges, { enabled: tracks, author: 'a' })
        const send = clipboard(editor)
        select(editor, placeOf(editor, at))
        selectWhole(editor, part)
        send('cut')
        const left = sketch(editor)
        splitHistory(editor)
        send('paste')
        undoManager.undo()
        expect(sketch(editor)).toEqual(left)
        undoManager.redo()
        if (tracks) resolveAll(editor, true)
        expect([part, at, tracks, ...sketch(editor)]).toEqual([part, at, tracks, SQUARE])
      }
})

test.each([
  ['row', 'a b c / d e f / g h i / g h i'],
  ['column', 'a b c c / d e f f / g h i i'],
] as const)('the last %s stands there twice when it is cut and pasted twice', (part, twice) => {
  for (const tracks of [false, true]) {
    const { editor, undoManager } = open(SQUARE)
    Object.assign(editor.storage.trackChanges, { enabled: tracks, author: 'a' })
    const send = clipboard(editor)
    select(editor, placeOf(editor, 'i'))
    selectWhole(editor, part)
    for (const type of ['cut', 'paste', 'paste'] as const) {
      send(type)
      splitHistory(editor)
    }
    if (tracks) resolveAll(editor, true)
    expect(sketch(editor)).toEqual([twice])
    if (tracks) continue
    undoManager.undo()
    expect(sketch(editor)).toEqual([SQUARE])
  }
})

/** Cells parted by blanks, with their width and height where they are merged: "T31" is three columns wide. */
const withMerged = (rows: string) =>
  `<table>${rows
    .split(' / ')
    .map(row => {
      const cells = row.split(' ').map(([text, cols = 1, rows = 1]) => {
        return `<td colspan="${cols}" rowspan="${rows}"><p>${text === '_' ? '' : text}</p></td>`
      })
      return `<tr>${cells.join('')}</tr>`
    })
    .join('')}</table><p>end</p>`

test.each([
  // A heading over all columns, or beside all rows, stays that.
  ['column', 'b', 'c', 'a b c / T31 / d e f', 'a b c / T(3x1) / d e f'],
  ['column', 'a', 'c', 'a b c / T31 / d e f', 'b a c / T(3x1) / e d f'],
  ['column', 'c', 'a', 'a b c / T31 / d e f', 'c a b / T(3x1) / f d e'],
  ['column', 'c', '', 'a b c / T31 / d e f', 'a b c / T(3x1) / d e f'],
  ['row', 'c', '', 'a T13 x / b y / c z', 'a T(1x3) x / b y / c z'],
  // Also where the selection would have to begin or end in it.
  ['column', 'b', 'c', 'T31 / a b c / d e f', 'T(3x1) / a b c / d e f'],
  ['column', 'c', 'a', 'T31 / a b c / d e f', 'T(3x1) / c a b / f d e'],
  ['column', 'c', '', 'a b c / d e f / T31', 'a b c / d e f / T(3x1)'],
  ['row', 'c', 'a', 'T13 a x / b y / c z', '_ c z / T(1x2) a x / b y'],
  ['row', 'b', '', 'a x G13 / b y / c z', 'a x G(1x3) / b y / c z'],
  // So does one over some of them; its words stand once wherever they begin.
  ['row', 'c', 'b', 'a G13 x / b y / c z / d e f', 'a G(1x3) x / c z / b y / d e f'],
  ['row', 'd', 'b', 'a G13 x / b y / c z / d e f', 'd e f / a G(1x3) x / b y / c z'],
  ['row', 'a', 'd', 'a G13 x / b y / c z / d e f', 'b G(1x2) y / c z / a _ x / d e f'],
  ['column', 'a', 'z', 'a b c z / G31 y / d e f x', 'b c a z / G(2x1) _ y / e f d x'],
] as const)(
  'merged cells keep their words and what they stand for when a %s with %s is pasted at "%s": %s',
  (part, from, to, rows, moved) => {
    for (const tracks of [false, true])
      for (const accepts of [true, false]) {
        const { editor, undoManager } = open(SQUARE)
        editor.commands.setContent(withMerged(rows))
        const before = sketch(editor)
        undoManager.clear()
        Object.assign(editor.storage.trackChanges, { enabled: tracks, author: 'a' })
        const send = clipboard(editor)
        select(editor, placeOf(editor, from))
        selectWhole(editor, part)
        send('cut')
        splitHistory(editor)
        if (to) select(editor, placeOf(editor, to))
        send('paste')
        undoManager.undo()
        undoManager.redo()
        if (tracks) resolveAll(editor, accepts)
        expect([tracks, accepts, ...sketch(editor)]).toEqual([
          tracks,
          accepts,
          ...(tracks && !accepts ? before : [moved]),
        ])
      }
  },
)

test('whatever is merged, a row or column that is moved loses no word, and undo or rejecting it leads back', () => {
  // In 84 a cell that is merged crosswise stands above the column.
  for (const seed of [...Array.from({ length: 40 }, (_, i) => i + 1), 84]) {
    const below = random(seed)
    const { editor, undoManager } = open('a b c d / e f g h / i j k l / m n o p')
    const cellAt = () => {
      const { map } = TableMap.get(editor.state.doc.firstChild!)
      return 1 + map[below(map.length)]
    }
    for (let i = below(4); i > 0; i--) {
      editor.commands.setCellSelection({ anchorCell: cellAt(), headCell: cellAt() })
      if (editor.state.selection.ranges.length < 5) mergeCells(editor)
    }
    undoManager.clear()
    const tracks = below(3) === 0
    Object.assign(editor.storage.trackChanges, { enabled: tracks, author: 'a' })
    const send = clipboard(editor)
    const [before] = sketch(editor)
    const letters = () => [...editor.state.doc.textContent].sort().join('')
    const all = letters()
    select(editor, cellAt() + 2)
    selectWhole(editor, below(2) ? 'row' : 'column')
    const { ranges } = editor.state.selection
    if (ranges.length === editor.state.doc.firstChild!.children.flatMap(row => row.children).length) continue
    send('cut')
    splitHistory(editor)
    select(editor, cellAt() + 2)
    send('paste')
    const accepts = tracks && below(2) === 0
    if (tracks) resolveAll(editor, accepts)
    const where = `seed ${seed}: ${before}`
    expect([where, letters()]).toEqual([where, all])
    expect([where, TableMap.get(editor.state.doc.firstChild!).problems]).toEqual([where, null])
    if (accepts) continue
    for (let i = tracks ? 0 : 2; i > 0; i--) undoManager.undo()
    expect(sketch(editor)).toEqual([before])
  }
})

test.each([
  ['column', '1', '3', 'I P21 / a 1 2 / b 3 4', 'I P / a 2 / b 4', 'I P(2x1) / a _ 2 / b _ 4'],
  ['row', 'c', 'd', 'G12 a b / c d / e f g', 'G a b / e f g', 'G(1x2) a b / _ _ / e f g'],
] as const)(
  'a %s goes beside a merged cell, and the same cells marked by hand are only emptied',
  (part, from, to, rows, left, emptied) => {
    const { editor, undoManager } = open(SQUARE)
    editor.commands.setContent(withMerged(rows))
    const [before] = sketch(editor)
    undoManager.clear()
    const send = clipboard(editor)
    select(editor, placeOf(editor, from))
    selectWhole(editor, part)
    for (let i = 0; i < 2; i++) {
      send('cut')
      expect(sketch(editor)).toEqual([left])
      undoManager.undo() // selects it again
      expect(sketch(editor)).toEqual([before])
    }
    const cellOf = (text: string) => placeOf(editor, text) - 2
    editor.commands.setCellSelection({ anchorCell: cellOf(from), headCell: cellOf(to) })
    send('cut')
    expect(sketch(editor)).toEqual([emptied])
    undoManager.undo()
    send('copy')
    select(editor, placeOf(editor, from))
    send('paste')
    expect(sketch(editor)).toEqual([before])
  },
)

test('titles of groups keep their words when the column below them is emptied', () => {
  for (const at of ['a', 'b']) {
    const { editor } = open(SQUARE)
    editor.commands.setContent(withMerged('a b / T21 / c d'))
    select(editor, placeOf(editor, at))
    selectWhole(editor, 'column')
    editor.view.dom.dispatchEvent(new KeyboardEvent('keydown', { key: 'Delete', bubbles: true }))
    expect(sketch(editor)).toEqual([at === 'a' ? '_ b / T(2x1) / _ d' : 'a _ / T(2x1) / c _'])
  }
})

test('a merged cell takes the place of copied cells that say the same, and not of other words', () => {
  for (const [copied, result, table = 'a b / T21 / c d'] of [
    ['x y / T21 / v w', 'a x b / T(3x1) / c v d'],
    ['x y / _ u / v w', 'a x b / T(3x1) / c v d'],
    ['x y / u T / v w', 'x a b / u T(2x1) / v c d'],
    // A title above belongs to neither of the two columns.
    ['x y / v w', 'T(3x1) / a x b / c v d', 'T21 / a b / c d'],
    ['S21 / x y / v w', 'a x b / c v d / e _ f', 'a b / c d / e f'],
  ]) {
    const { editor } = open(SQUARE)
    editor.commands.setContent(withMerged(table) + withMerged(copied))
    const send = clipboard(editor)
    select(editor, placeOf(editor, 'x'))
    selectWhole(editor, 'column')
    send('copy')
    select(editor, placeOf(editor, 'b'))
    send('paste')
    expect(sketch(editor)[0]).toBe(result)
  }
})

test.each([
  ['row', 'a b c / d e f / a b c / g h i', 'd e f / a b c / g h i'],
  ['column', 'a b a c / d e d f / g h g i', 'b a c / e d f / h g i'],
] as const)('a %s that is pasted on a selected one comes before it', (part, copied, moved) => {
  for (const [type, result] of [
    ['copy', copied],
    ['cut', moved],
  ] as const) {
    const { editor, undoManager } = open(SQUARE)
    const send = clipboard(editor)
    select(editor, placeOf(editor, 'a'))
    selectWhole(editor, part)
    send(type)
    const before = sketch(editor)
    splitHistory(editor)
    select(editor, placeOf(editor, 'i'))
    selectWhole(editor, part)
    send('paste')
    expect(sketch(editor)).toEqual([result])
    undoManager.undo()
    expect(sketch(editor)).toEqual(before)
    undoManager.redo()
    expect(sketch(editor)).toEqual([result])
  }
})

test('what others write meanwhile in a row or column that is moved goes along', () => {
  for (const [part, to, moved] of [
    ['row', 'g', 'd e f / ax b c / g h i'],
    ['column', 'c', 'b ax c / e d f / h g i'],
  ] as const) {
    const one = open(SQUARE)
    const other = openClient('b', Y.encodeStateAsUpdate(one.ydoc))
    onTestFinished(other.close)
    const send = clipboard(one.editor)
    select(one.editor, placeOf(one.editor, 'a'))
    selectWhole(one.editor, part)
    send('cut')
    select(one.editor, placeOf(one.editor, to))
    send('paste')
    select(other.editor, placeOf(other.editor, 'a') + 1)
    type(other.editor, 'x')
    merge([one, other])
    merge([one, other])
    for (const { editor } of [one, other]) expect(sketch(editor)).toEqual([moved])
  }
})

test('outside a table a cut row is a table, and copies go in before the caret one by one', () => {
  const { editor } = open(SQUARE)
  const send = clipboard(editor)
  select(editor, placeOf(editor, 'a'))
  selectWhole(editor, 'row')
  send('cut')
  select(editor, placeOf(editor, 'end'))
  send('paste')
  expect(sketch(editor)).toEqual(['d e f / g h i', 'a b c'])
  select(editor, placeOf(editor, 'h'))
  send('paste')
  send('paste')
  expect(sketch(editor)[0]).toBe('d e f / a b c / a b c / g h i')
  expect(editor.state.selection.$from.parent.textContent).toBe('h')
})

test('a moved row takes its turn in the colours of a table, and its cells keep those given by hand', () => {
  const { editor } = open('a b c / d e f / g h i / j k l / m n o')
  const { tr, doc } = editor.state
  doc.firstChild!.forEach((row, offset, index) => {
    row.forEach((cell, at) => {
      const colour = cell.textContent === 'd' ? 'yellow' : index % 2 ? 'white' : 'grey'
      tr.setNodeAttribute(offset + at + 2, 'backgroundColor', colour)
    })
  })
  editor.view.dispatch(tr)
  const send = clipboard(editor)
  select(editor, placeOf(editor, 'd'))
  selectWhole(editor, 'row')
  send('cut')
  select(editor, placeOf(editor, 'j'))
  send('paste')
  const colours = editor.state.doc.firstChild!.children.map(row =>
    row.children.map(({ textContent, attrs }) => `${textContent} ${attrs.backgroundColor}`).join(', '),
  )
  expect(colours).toEqual([
    'a grey, b grey, c grey',
    'g white, h white, i white',
    'd yellow, e grey, f grey',
    'j white, k white, l white',
    'm grey, n grey, o grey',
  ])
})
