// @vitest-environment happy-dom
// Dialogs and menus that stay open while somebody else changes what they show.
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test } from 'vitest'
import { ControllerContext, contextItems, type SheetController } from '../commands'
import { parseRange } from '../model/address'
import { namesOf, setNames } from '../model/names'
import { shiftCells } from '../model/positions'
import type { CondRule, ValidationRule } from '../model/records'
import type { Sheet, Workbook } from '../model/workbook'
import { put, typedIn } from '../testing/books'
import { screenOf } from '../testing/screen'
import { twoWindows } from '../testing/twoWindows'
import { RULE_DIALOG } from '../tools/conditional'
import { defineName } from '../tools/names/defineName'
import { PAGE_SETUP_DIALOG } from '../tools/pageSetup'
import { Slots } from './hosts'
import { OpenMenu } from './SheetMenu'

// React expects this flag wherever `act` is used, and warns about updates without it.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

/**
 * Opens one workbook in two windows and renders the dialogs and the menu of the first. `first`
 * prepares the book before anything is rendered. A test then changes `there` to play the other
 * user and looks at the result in `book` and `sheet`, which belong to this window.
 */
function open(first: (book: Workbook, sheet: Sheet) => void) {
  const { here, there } = twoWindows([
    ['Name', 'Sum'],
    ['a', 1],
  ])
  first(here.book, here.sheet)
  const screen = screenOf(here.book)
  const place = document.body.appendChild(document.createElement('div'))
  const root = createRoot(place)
  // Unmounting comes before the removal of its container. A form or menu left in the document
  // would be found by the queries of the next test, which search all of it.
  onTestFinished(() => {
    act(() => root.unmount())
    place.remove()
  })
  act(() =>
    root.render(
      <ControllerContext value={screen.ctl}>
        <Slots list={screen.ctl.lists.dialogs} />
        <OpenMenu />
      </ControllerContext>,
    ),
  )
  // `requestSubmit` fires the submit event as a click on OK does, which `form.submit()` would not.
  // The first form in the document is taken, so a test should have one dialog open at a time.
  const submit = () => act(async () => document.querySelector('form')!.requestSubmit())
  return { ...screen, ...here, there, submit }
}

const CELLS = parseRange('A1:B2')!
const RULE: CondRule = { id: 'r', kind: 'cell', op: 'gt', a: '5', range: CELLS, style: { fill: '#ffc7ce' } }
const VALIDATION: ValidationRule = { range: CELLS, type: 'whole', op: 'between', a: '1', b: '9' }

/**
 * `first` is what the dialog opens with, `show` opens it, and `change` is what the other window
 * writes while it is open.
 */
interface Case {
  first: Partial<Parameters<Workbook['setSheet']>[1]>
  show: (ctl: SheetController) => void
  change: Partial<Parameters<Workbook['setSheet']>[1]>
}

test.each<[string, Case]>([
  [
    'Page Setup',
    {
      first: { page: { orientation: 'portrait', size: 'A4' } },
      show: ({ cmd }) => cmd.layout.pageSetup(),
      change: {
        page: { orientation: 'landscape', size: 'A4', margins: 'narrow', hf: { header: { c: 'x' } } },
      },
    },
  ],
  [
    'a conditional rule',
    {
      first: { cond: [RULE] },
      // The other user puts a copy with another id in front of the rule being edited, so the
      // dialog must find its rule by id: at the old place it would overwrite the new one.
      show: ctl => ctl.show(RULE_DIALOG, { edit: RULE }),
      change: {
        cond: [
          { ...RULE, id: 'new' },
          { ...RULE, a: '7', stop: true, style: { b: true } },
        ],
      },
    },
  ],
  [
    'Data Validation',
    {
      first: { validations: [VALIDATION] },
      show: ({ cmd }) => cmd.data.validation(),
      change: { validations: [{ ...VALIDATION, b: '20', input: { title: 'Only' } }] },
    },
  ],
])('OK in %s leaves what somebody else has changed meanwhile', async (_name, { first, show, change }) => {
  const { ctl, sheet, there, select, submit } = open((book, sheet) => book.setSheet(sheet.id, first))
  // These are the cells of VALIDATION, whose dialog is opened through a command that is given no
  // range.
  select('A1:B2')
  await act(async () => show(ctl))
  // The change must fall between opening and OK; made earlier, it would be in the dialog from the
  // start and the test would prove nothing.
  await act(async () => there.book.setSheet(there.sheet.id, change))
  await submit()
  // OK was pressed with nothing edited, so each field must still hold what the other window wrote,
  // not the values the dialog opened with.
  for (const [field, value] of Object.entries(change))
    expect(sheet.field(field as 'page')).toMatchObject(value as object)
})

test('a rule that somebody else deletes while its dialog is open stays deleted, and the user is told', async () => {
  const { ctl, sheet, there, submit, told } = open((book, sheet) => book.setSheet(sheet.id, { cond: [RULE] }))
  await act(async () => ctl.show(RULE_DIALOG, { edit: RULE }))
  // Null removes the field altogether, which is why it reads undefined below. Writing the edited
  // rule back would bring it to life again.
  await act(async () => there.book.setSheet(there.sheet.id, { cond: null }))
  await submit()
  expect(sheet.field('cond')).toBeUndefined()
  expect(told).toHaveLength(1)
})

test('a dialog closes with the sheet over which it was opened', async () => {
  // The second sheet is there so that the workbook still has one after the removal.
  const { ctl, book, sheet, there } = open(book => book.addSheet('Other'))
  await act(async () => ctl.cmd.layout.pageSetup())
  // Checked first, as a dialog that had not opened at all would also count as closed in the end.
  expect(ctl.isShown(PAGE_SETUP_DIALOG)).toBe(true)
  await act(async () => there.book.removeSheet(sheet.id))
  expect(book.sheet(sheet.id)).toBeNull()
  expect(ctl.isShown(PAGE_SETUP_DIALOG)).toBe(false)
})

test.each([
  ['the row that its menu was opened for, wherever that is by then', 0, 1, ['Name', 'b', 'c']],
  ['no other one when somebody else has deleted that already', 1, -1, ['Name', 'b', 'c']],
])('Delete Rows deletes %s', async (_what, at, count, left) => {
  // The rows are now Name, a, b, c, and the menu is opened for "a" in row 2. An inserted row at
  // index 0 pushes "a" to row 3, where it must still be the one deleted. A removal at index 1
  // takes "a" itself, and then "b", which has moved into row 2, must survive.
  const { ctl, sheet, there, select, told } = open((book, first) => put(book, first, [['b'], ['c']], 2))
  select('A2:XFD2')
  await act(async () => ctl.openMenu(0, 0, contextItems(ctl, 'row')))
  await act(async () => shiftCells(there.book, there.sheet, 'rows', at, count))
  const items = [...document.querySelectorAll<HTMLElement>('[role=menuitem]')]
  await act(async () => items.find(item => item.dataset.ar === 'حذف صفوف')!.click())
  // Rows with an empty first cell are dropped, so the row inserted in the first case does not show
  // up in the list.
  expect(typedIn(sheet).flatMap(([name]) => name ?? [])).toEqual(left)
  expect(told).toHaveLength(count < 0 ? 1 : 0)
})

test('a name that two change at once has what both did, also under its new name', async () => {
  const { ctl, book, there, answers, told } = open(book => setNames(book, { Rate: { ref: '=1/4' } }))
  const edit = () => defineName(ctl, { ...namesOf(book).Rate, key: 'Rate', name: 'Rate' })
  answers.push({ name: 'Rate', scope: '', comment: 'of 2026', ref: '=1/4' })
  // Not awaited yet: the edit has to be under way when the other window changes the names.
  const edited = edit()
  setNames(there.book, { Share: { ref: '=1/4' } })
  await edited
  // The other window replaced Rate by Share with the same reference. The comment lands on Share,
  // and Rate does not come back.
  expect(namesOf(book)).toEqual({ Share: { ref: '=1/4', comment: 'of 2026' } })
  setNames(book, { Rate: { ref: '=1/4' } })
  answers.push({ name: 'Rate', scope: '', comment: 'late', ref: '=1/4' })
  const late = edit()
  // This time the name is gone without a successor, so the late comment is dropped and the user is
  // told once.
  setNames(there.book, {})
  await late
  expect(namesOf(book)).toEqual({})
  expect(told).toHaveLength(1)
})
