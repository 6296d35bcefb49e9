/*
 * Checks macros from both ends: steps recorded from commands and entries, and steps that are saved
 * directly and then played. The helper below opens a screen on a small book and adds ways to
 * record, type and play. Recording starts only after its dialog has been answered, so it has to be
 * awaited, and a second call of the same command ends it. Results are read from the cells, from
 * the stored steps and from the notices collected in told.
 */
import { expect, test, vi } from 'vitest'
import { onGridKey } from '../commands'
import { cleanBook } from '../files/cleanBook'
import { parseRange } from '../model/address'
import { macrosOf, saveMacro } from '../model/macros'
import type { SheetMacroStep } from '../model/records'
import { bookOf, type Typed, typedIn } from '../testing/books'
import { screenOf } from '../testing/screen'

const at = (reference: string): SheetMacroStep => ({ kind: 'select', ...parseRange(reference)! })

function open(rows: Typed[][] = [], lists: Parameters<typeof screenOf>[1] = {}) {
  const { book, sheet } = bookOf(rows)
  const screen = screenOf(book, lists)
  const { ctl, cmd, answers } = screen
  return {
    ...screen,
    book,
    sheet,
    // The answer is queued before the command asks for it. The name has spaces around it, yet the
    // tests run the macro as "M", so the trimming is covered too.
    async record(key = '') {
      answers.push({ name: ' M ', key, description: '' })
      cmd.view.record()
      await vi.waitUntil(() => cmd.view.recording)
    },
    type(text: string) {
      ctl.editing.start(text, 'enter')
      ctl.editing.commit()
    },
    // Bypasses the recorder, so a test can play steps that no recording would give. The macro is
    // not relative: its selections mean the cells they name.
    play(...steps: SheetMacroStep[]) {
      saveMacro(book, { name: 'M', steps, relative: false }, 'M')
      cmd.view.runMacro('M')
    },
  }
}

test('entries along a range run by their key from another cell, as one undo step', async () => {
  const { ctl, cmd, sheet, select, record, type } = open()
  select('C3:C4')
  cmd.view.toggleRelative()
  await record('l')
  type('1')
  type('2')
  cmd.view.record()
  cmd.clear('all')
  select('A1')
  // A keyboard layout on which the L key gives another character: the macro must be found by the
  // code of the key. The check of the filter shows that the press did nothing besides.
  const press = { key: '/', code: 'KeyL', ctrlKey: true, shiftKey: true, preventDefault: () => undefined }
  onGridKey(ctl, press as KeyboardEvent)
  expect(typedIn(sheet)).toEqual([[1], [2]])
  expect(sheet.field('filter')).toBeUndefined()
  cmd.undo()
  expect(typedIn(sheet)).toEqual([])
})

test('what is done to several areas is recorded for each of them', async () => {
  const { ctl, cmd, sheet, record } = open([[1], [], [3], []])
  await record()
  ctl.selectRange(parseRange('A4')!, [parseRange('A2')!])
  // Typed in A4 and committed to both areas, the formula shifts with the cell, so A2 gets =A1*2.
  ctl.editing.start('=A3*2', 'enter')
  ctl.editing.commit('down', true)
  cmd.setStyle({ b: true })
  ctl.selectRange(parseRange('A3')!, [parseRange('A1')!])
  cmd.clear('contents')
  cmd.view.record()
  const state = () => [0, 1, 2, 3].map(r => sheet.cell(r, 0))
  const done = state()
  expect(done.map(cell => [cell?.f, cell?.s?.b])).toEqual([
    [undefined, undefined],
    ['=A1*2', true],
    [undefined, undefined],
    ['=A3*2', true],
  ])
  // Entry, style and clearing are three undo steps. Taking them back restores the start, so the
  // macro has to do all the work again.
  for (let i = 0; i < 3; i++) cmd.undo()
  cmd.view.runMacro('M')
  expect(state()).toEqual(done)
})

test('an entry is recorded once it is let through', async () => {
  // The text is the index of its verdict: "0" is dropped and "1" accepted.
  const verdicts = ['drop', 'accept'] as const
  const { ctl, cmd, book, record, type } = open([], {
    commitChecks: [async (_, { text }) => verdicts[+text]],
  })
  await record()
  for (const text of ['0', '1']) {
    type(text)
    // The check answers later, so the next entry has to wait until this editor has closed.
    await vi.waitUntil(() => !ctl.editing.edit)
  }
  cmd.view.record()
  expect(macrosOf(book).M.steps).toEqual([at('A1'), { kind: 'enter', text: '1' }])
})

test('a format that was taken off is still taken off after a trip through a file', async () => {
  const { cmd, book, sheet, record, select } = open([[1, { v: 2, s: { fill: '#ff0000' } }]])
  await record()
  select('B1')
  cmd.setStyle({ fill: undefined })
  cmd.view.record()
  cmd.undo()
  // JSON leaves out properties that are undefined. A recorded step that held the missing fill that
  // way would come back empty, and the macro would leave the colour on.
  const file = JSON.stringify({ sheets: [], props: { macros: macrosOf(book) } })
  book.setProp('macros', cleanBook(JSON.parse(file))!.props!.macros)
  cmd.view.runMacro('M')
  expect(sheet.cell(0, 1)).toEqual({ v: 2 })
})

test('says so when it skipped a move of cells', () => {
  const { play, told, sheet } = open([[1]])
  play(at('A1'), { kind: 'insert', what: 'cellsDown' }, { kind: 'enter', text: '2' })
  // Had the cells moved, the 1 would stand in A2 below the new 2. The step is passed over, the
  // next one still runs, and there is one notice.
  expect([typedIn(sheet), told]).toEqual([[[2]], ['وحدات الماكرو']])
})

test('spares the rows that a filter hides', () => {
  const { play, book, sheet, told } = open([
    ['k', 'v'],
    ['a', 1],
    ['b', 2],
    ['a', 3],
  ])
  // Keeps the records with "a" in sight, rows 2 and 4. Row 3 lies inside the selected B2:B4 but
  // must keep its 2, get no bold and survive the deletion.
  book.setSheet(sheet.id, { filter: { range: parseRange('A1:B4')!, criteria: { 0: ['a'] } } })
  play(
    at('B2:B4'),
    { kind: 'clear', what: 'all' },
    { kind: 'enter', text: '=A2', all: true },
    { kind: 'style', change: { b: true } },
  )
  expect(typedIn(sheet).map(row => row[1])).toEqual(['v', '=A2', 2, '=A4'])
  expect(sheet.cell(2, 1)?.s).toBe(undefined)
  play(at('B2:B4'), { kind: 'remove', what: 'rows' })
  expect(typedIn(sheet).map(row => row[1])).toEqual(['v', 2])
  expect(told).toEqual([])
})

test('leaves locked cells and the rows of a protected sheet alone, with one notice', async () => {
  const { play, book, sheet, told } = open([[1, { s: { unlocked: true } }]])
  // Cells are locked unless they say otherwise, so A1 keeps its 1 while B1 takes the 9. The
  // refused deletion adds no second notice.
  book.setSheet(sheet.id, { protect: { hash: '', salt: '', allow: [] } })
  play(at('A1:B1'), { kind: 'enter', text: '9', all: true }, { kind: 'remove', what: 'rows' })
  await vi.waitUntil(() => told.length)
  expect([typedIn(sheet), told]).toEqual([[[1, 9]], ['ورقة محمية']])
})

// "toString" is a name that plain objects inherit, so looking up the kind carelessly would find
// something for it.
test.each([
  ['a selection off the sheet', { kind: 'select', top: -1, left: 0, bottom: 0, right: 0 }],
  ['a colour that is none', { kind: 'style', change: { fill: 'url(x)' } }],
  ['an unknown kind', { kind: 'toString' }],
  ['no step at all', null],
])('a macro with %s is listed, and refuses to run', (_name, step) => {
  const { play, book, sheet, told } = open([[1]])
  play(step as SheetMacroStep, { kind: 'clear', what: 'all' })
  // The bad step is dropped from the listed macro and the good one kept. The macro still does not
  // run in part: the clearing would have emptied A1.
  expect(macrosOf(book).M).toMatchObject({ damaged: true, steps: [{ kind: 'clear' }] })
  expect([typedIn(sheet), told]).toEqual([[[1]], ['وحدات الماكرو']])
})
