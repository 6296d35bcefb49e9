// Protection through the commands: what a protected sheet refuses, and its passwords.

import { expect, test, vi } from 'vitest'
import type { SheetCommands } from '../commands'
import { parseRange, rangeName } from '../model/address'
import { bookToData } from '../model/bookData'
import { findAll } from '../model/find'
import { createTable } from '../model/lists/tableEdits'
import { PROTECT_OPTIONS } from '../model/protection'
import { bookOf, typedIn } from '../testing/books'
import { screenOf } from '../testing/screen'
import { askNewRange, editRangesOf, replaceRange } from '../tools/protect/editRanges'
import { protectSheet } from '../tools/protect/protecting'

// Vitest moves this above the imports, so the commands get this bridge from the start. Everything
// else in the module is kept. The hash depends only on password and salt, so checking a password
// with the stored salt gives the stored hash again.
vi.mock('../../../../bridge', async original => ({
  ...(await original<object>()),
  bridge: {
    async protectionHash(password: string, salt = 'salt') {
      if (password === 'fails') throw new Error('the host is gone')
      return { hash: btoa(password + salt), salt }
    },
  },
}))

const NOTICE = 'ورقة محمية'
const WRONG = 'كلمة مرور غير صحيحة'
/**
 * A timer runs after all pending promises, so hashing, forms and notices that hang on resolved
 * promises are done by then.
 */
const settled = () => new Promise(resolve => setTimeout(resolve))

/**
 * B3 calculates 2 * 1234 = 2468, a result that the tests on hidden formulas look for.
 */
function form() {
  const { book, sheet } = bookOf([
    ['name', 'sum'],
    ['b', 2],
    ['a', '=B2*1234'],
  ])
  return { book, sheet, ...screenOf(book) }
}

type Call = (cmd: SheetCommands) => unknown
/**
 * Lists, for each permission, commands that have to be refused without it. Those under `never`
 * belong to no permission and are refused even when all are given.
 */
const NEEDS: Record<string, Call[]> = {
  formatCells: [cmd => cmd.merge('merge')],
  insertRows: [cmd => cmd.insert('rows')],
  insertColumns: [cmd => cmd.insert('cols')],
  deleteRows: [cmd => cmd.remove('rows')],
  deleteColumns: [cmd => cmd.remove('cols')],
  formatRows: [cmd => cmd.askSize('rows'), cmd => cmd.autoFit('rows'), cmd => cmd.hide('rows', true)],
  formatColumns: [cmd => cmd.askSize('cols'), cmd => cmd.autoFit('cols'), cmd => cmd.hide('cols', true)],
  sort: [cmd => cmd.sort(false), cmd => cmd.sortDialog()],
  autoFilter: [cmd => cmd.toggleFilter(), cmd => cmd.clearFilters(), cmd => cmd.data.clearAll()],
  insertHyperlinks: [cmd => cmd.link()],
  pivot: [cmd => cmd.pivotTools.refresh(), cmd => cmd.pivotTools.removePivot()],
  objects: [
    ...(['order', 'align', 'group', 'rotate'] as const).map(name => (cmd: any) => cmd.layout[name]()),
    ...(['pick', 'eraser', 'lasso'] as const).map(name => (cmd: any) => cmd.draw[name]()),
    cmd => cmd.review.newComment(),
    cmd => cmd.review.deleteComment(),
    cmd => cmd.review.newNote(),
  ],
  never: [
    cmd => cmd.insert('cellsDown'),
    cmd => cmd.insert('cellsRight'),
    cmd => cmd.remove('cellsUp'),
    cmd => cmd.remove('cellsLeft'),
    cmd => cmd.textToColumns(),
    cmd => cmd.removeDuplicates(),
    cmd => cmd.data.group('rows'),
    cmd => cmd.data.ungroup('rows'),
    cmd => cmd.data.subtotal(),
    cmd => cmd.data.autoOutline(),
    cmd => cmd.review.lockCell(),
    cmd => cmd.setSheet({ protect: null }),
  ],
}
// Commands of `ins` are collected by name instead of being listed, so one that is added to it is
// tested as well. Members that are no functions are skipped.
for (const [name, member] of Object.entries(form().cmd.ins)) {
  if (typeof member === 'function')
    NEEDS[/pivot/i.test(name) ? 'pivot' : 'objects'].push((cmd: any) => cmd.ins[name]())
}

test.each(Object.entries(NEEDS))('all other actions together do not stand in for %s', async (need, calls) => {
  const { book, sheet, ctl, cmd, told, select } = form()
  // Everything is allowed except the one in question. No option is called "never", so for that
  // entry the filter removes nothing.
  const allow = PROTECT_OPTIONS.map(({ value }) => value).filter(value => value !== need)
  await protectSheet(ctl, sheet, '', allow)
  select('A1:B3')
  const before = bookToData(book)
  for (const call of calls) {
    call(cmd)
    await settled()
    // Emptying the list lets each command be judged alone: exactly one notice. The command's
    // source is the message if that fails, as the loop would not tell which one it was.
    expect(told.splice(0), String(call)).toEqual([NOTICE])
  }
  expect(bookToData(book)).toEqual(before)
})

test('only its password takes a protection off: not undo, nor redo after an undone unprotecting', async () => {
  const { sheet, ctl, cmd, told, answers } = form()
  const unprotect = (password?: string) => {
    // Without a password no answer is queued, as if the form had been dismissed.
    if (password) answers.push({ password })
    cmd.review.protectSheet()
    return settled()
  }
  await protectSheet(ctl, sheet, 'open', ['sort'])
  cmd.undo()
  await unprotect()
  await unprotect('shut')
  // Neither the undo nor the dismissed form took the protection off, and only the wrong password
  // led to a notice.
  expect([cmd.review.sheetProtected, told]).toEqual([true, [WRONG]])
  await unprotect('open')
  expect(cmd.review.sheetProtected).toBe(false)
  // This undo reverts the unprotecting, so the redo would repeat it without asking for the
  // password. The sheet has to end up protected, with its old permissions.
  cmd.undo()
  await settled()
  cmd.redo()
  expect(sheet.field('protect')?.allow).toEqual(['sort'])
})

test('without a password the history stays, and nothing is asked', async () => {
  const { sheet, ctl, cmd } = form()
  await protectSheet(ctl, sheet, '', [])
  // Empty texts are stored in place of a hash, and earlier steps can still be undone.
  expect([sheet.field('protect'), cmd.canUndo]).toEqual([{ hash: '', salt: '', allow: [] }, true])
  // The same command takes the protection off again. No answer is queued, so a form asking for a
  // password would leave the sheet protected.
  cmd.review.protectSheet()
  await settled()
  expect(cmd.review.sheetProtected).toBe(false)
})

test('a password that the host cannot hash protects nothing, and the user is told', async () => {
  const { sheet, ctl, cmd, told } = form()
  // Keeps one expected error out of the test's output; later ones would still be printed.
  vi.spyOn(console, 'error').mockReturnValueOnce()
  await protectSheet(ctl, sheet, 'fails', [])
  expect([cmd.review.sheetProtected, told.length]).toEqual([false, 1])
})

test('the structure is protected by two passwords that agree', async () => {
  const { book, cmd, told, answers } = form()
  // `again` is the repeated password, the same unless a test gives another. The command both
  // protects and unprotects, depending on the current state.
  const toggle = (password: string, again = password) => {
    answers.push({ password, again })
    cmd.review.protectBook()
    return settled()
  }
  await toggle('one', 'two')
  expect(cmd.review.bookProtected).toBe(false)
  await toggle('one')
  await toggle('two')
  cmd.addSheet()
  await settled()
  // The three notices, in order: the passwords that differed, the wrong one, and the sheet that
  // could not be added.
  expect([book.sheets().length, told]).toEqual([1, ['حماية المصنف', WRONG, 'المصنف محمي']])
  await toggle('one')
  expect(cmd.review.bookProtected).toBe(false)
})

test('a new range takes a free title, unless the user types one that is in use', async () => {
  const { sheet, ctl, answers } = form()
  const add = (cells: string, title = '') => {
    answers.push({ title, cells, password: '' })
    return askNewRange(ctl)
  }
  const listed = () => editRangesOf(sheet).map(({ title, range }) => `${title} ${rangeName(range)}`)
  await add('A1')
  await add('A2')
  // Without a replacement the range is removed. The next one is still called نطاق3, as نطاق2 is in
  // use.
  replaceRange(ctl, sheet, 'نطاق1')
  await add('$A$3')
  await add('no cells')
  // Absolute references are accepted, and text that is no reference adds nothing.
  expect(listed()).toEqual(['نطاق2 A2', 'نطاق3 A3'])
  // The typed title is trimmed and then matches an existing range, which is replaced and goes to
  // the end of the list.
  await add('B1:B2', ' نطاق2 ')
  await protectSheet(ctl, sheet, '', [])
  // The sheet is protected by now, so this removal has no effect.
  replaceRange(ctl, sheet, 'نطاق3')
  expect(listed()).toEqual(['نطاق3 A3', 'نطاق2 B1:B2'])
})

test('a paste reaches unlocked cells, and a range from its password until the next protecting', async () => {
  const { sheet, ctl, cmd, answers, select } = form()
  const paste = (text: string) => {
    select('A1')
    // Three lines for A1:A3, which stand for the three cases: locked, unlocked, and open by
    // password.
    cmd.pasteData(`${text}\n${text}\n${text}`, '')
    return settled().then(() => typedIn(sheet).map(([first]) => first))
  }
  select('A2')
  cmd.review.lockCell()
  answers.push({ title: 'staff', cells: 'A3', password: 'key' })
  await askNewRange(ctl)
  await protectSheet(ctl, sheet, '', [])
  expect(await paste('x')).toEqual(['name', 'x', 'a'])
  answers.push({ password: 'key' })
  // The answer at once is no, but asking also brings up the password form, which takes the queued
  // answer. A3 is open only after that has settled.
  expect(ctl.protection.mayEdit(2, 0)).toBe(false)
  await settled()
  expect(await paste('y')).toEqual(['name', 'y', 'y'])
  cmd.review.protectSheet()
  await settled()
  // Protecting anew closes the range again: z reaches A2 alone, and A3 keeps its y.
  await protectSheet(ctl, sheet, '', [])
  expect(await paste('z')).toEqual(['name', 'z', 'y'])
})

// In the first case the row under the table is empty but locked. In the second its first cell is
// unlocked but taken, so the totals would need a row of their own.
test.each([
  ['locked cells', undefined],
  ['a row that would have to be inserted', { v: 'below', s: { unlocked: true } }],
])('a table gets no totals in %s', async (_name, below) => {
  const { book, sheet, ctl, cmd, told } = form()
  createTable(book, sheet, parseRange('A1:B3')!, true)
  if (below) book.setCell(sheet, 3, 0, below)
  await protectSheet(ctl, sheet, '', ['objects'])
  const before = bookToData(book)
  cmd.ins.tableTotals()
  await settled()
  expect([bookToData(book), told]).toEqual([before, [NOTICE]])
})

test('Find does not look into a hidden formula', async () => {
  const { book, sheet, ctl, cmd, select } = form()
  const hits = () =>
    findAll(book, ctl.calc, '*1234', {
      sheet,
      inFormulas: true,
      allSheets: false,
      matchCase: false,
      whole: false,
    })
  select('B3')
  cmd.setStyle({ hiddenF: true })
  // Marking the formula as hidden does not hide it yet; that takes the protection as well.
  expect(hits()).toHaveLength(1)
  await protectSheet(ctl, sheet, '', [])
  expect(hits()).toEqual([])
})

test('a hidden formula fills an edit range with its result', async () => {
  const { sheet, ctl, cmd, select } = form()
  select('B3')
  cmd.setStyle({ hiddenF: true })
  // Opens B4:B5 for editing while B3 stays locked, and has to be set before the protection.
  cmd.setSheet({ editRanges: [{ title: 'open', range: parseRange('B4:B5')! }] })
  await protectSheet(ctl, sheet, '', [])
  cmd.fillRange(parseRange('B3')!, parseRange('B3:B5')!)
  // The cells get the plain value 2468. A copied formula could be read in the open cells and would
  // give away the hidden one.
  expect([3, 4].map(r => sheet.cell(r, 1))).toEqual(Array(2).fill({ v: 2468 }))
})
