// @vitest-environment happy-dom
import { act, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test } from 'vitest'
import { useFields } from '../../../ui'
import { ControllerContext } from '../../commands'
import { shiftCells } from '../../model/positions'
import type { Workbook } from '../../model/workbook'
import { screenOf } from '../../testing/screen'
import { twoWindows } from '../../testing/twoWindows'
import { useAskedObject } from '../objects'
import { cellPick } from './picking'
import { RangeBox } from './RangeBox'

// Needed for `act`, here as in any test that renders without a library.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

/**
 * The array becomes an object with the keys 0, 1 and so on, so each box is a field of one shared
 * form state.
 */
function Boxes({ first }: { first: string[] }) {
  const { field } = useFields({ ...first })
  return first.map((_, i) => <RangeBox key={i.toString()} label="x" {...field(i)} />)
}

/**
 * Anchored in row 1, counted from 0, so two rows inserted above bring it to 3.
 */
const OBJECT = { kind: 'picture', w: 10, h: 10, anchor: { r: 1, c: 0, dx: 0, dy: 0 } } as const
const RowOfObject = () => <input readOnly value={useAskedObject(['id', OBJECT])!.shown.anchor.r} />

/** The texts of its boxes, as they are when asked for. */
function shownIn(book: Workbook, dialog: ReactNode) {
  // Components find their controller through the context, so this one must belong to the book that
  // receives the change.
  const { ctl } = screenOf(book)
  const place = document.createElement('div')
  const shown = createRoot(place)
  onTestFinished(() => act(() => shown.unmount()))
  act(() => shown.render(<ControllerContext value={ctl}>{dialog}</ControllerContext>))
  // Reads the boxes at each call; a list made once would keep the texts from before the shift.
  return () => [...place.querySelectorAll('input')].map(input => input.value)
}

// Two rows come in above the first on the dialog's own sheet: row numbers there grow by 2, with or
// without dollar signs, while references to the other sheet and texts that are no reference stay
// as typed.
test.each([
  ['A1:H9', 'A3:H11'],
  ['=$A$1:$B$2', '=$A$3:$B$4'],
  ['A1,Other!B2', 'A3,Other!B2'],
  ['Other!A1:H9', 'Other!A1:H9'],
  ['half a refer', 'half a refer'],
  ['', ''],
])('"%s" in an open dialog goes along with rows that another device inserts', (first, moved) => {
  const { here, there } = twoWindows([['a'], ['b']])
  here.book.addSheet('Other')
  const texts = shownIn(here.book, <Boxes first={[first]} />)
  // The change is made in the other window's book. `act` has React draw the boxes again before
  // they are read.
  act(() => void shiftCells(there.book, there.sheet, 'rows', 0, 2))
  expect(texts()).toEqual([moved])
})

test('all boxes of a dialog go along, also when rows come twice at once', () => {
  const { here, there } = twoWindows([['a'], ['b']])
  const texts = shownIn(here.book, <Boxes first={['A1:A9', 'B1:B9', 'D1']} />)
  // Both shifts come before a redraw, so the second must start from the result of the first: A1:A9
  // becomes A3:A11, then B3:B11. Starting from the drawn text would lose the rows.
  act(() => {
    shiftCells(there.book, there.sheet, 'rows', 0, 2)
    shiftCells(there.book, there.sheet, 'cols', 0, 1)
  })
  expect(texts()).toEqual(['B3:B11', 'C3:C11', 'E3'])
})

test('so does the object that it was asked about', () => {
  const { here, there } = twoWindows([['a'], ['b']])
  const rows = shownIn(here.book, <RowOfObject />)
  act(() => void shiftCells(there.book, there.sheet, 'rows', 0, 2))
  expect(rows()).toEqual(['3'])
})

test('so does the box of a form that takes cells', () => {
  const { here, there } = twoWindows([['a'], ['b']])
  const { ctl } = screenOf(here.book)
  let text = 'A1:A2'
  // Watching begins here, before the shift, and what `watch` returns ends it after the test.
  onTestFinished(
    cellPick(ctl).watch(follow => {
      text = follow(text)
    }),
  )
  // Needs no `act`, since no component is drawn.
  shiftCells(there.book, there.sheet, 'rows', 0, 2)
  expect(text).toBe('A3:A4')
})

test('so does what a quick conditional rule compares with', async () => {
  const { here, there } = twoWindows([[1], [2]])
  const { ctl, select } = screenOf(here.book)
  select('A1:A2')
  // Takes the place of the form: rows arrive while it is open, and its answer is given only after
  // that.
  ctl.dialogs.form = async (_title, [{ watch }]) => {
    let a = '=$A$2'
    const stop = watch!(follow => {
      a = follow(a)
    })
    shiftCells(there.book, there.sheet, 'rows', 0, 2)
    stop()
    return { a, look: '' }
  }
  await ctl.cmd.styles.compare('gt', 'Greater Than')
  // Both the compared cell and the range of the rule must have moved: $A$2 to $A$4, and rows 0 to
  // 1 to rows 2 to 3, counted from 0.
  expect(here.sheet.field('cond')).toMatchObject([{ a: '=$A$4', range: { top: 2, bottom: 3 } }])
})

// A reference to cells comes out with # and its sheet's name, even if typed without them or after
// a space. A web address stays as it is, although it ends like a cell.
test.each([
  ['#A2', '#Sheet1!A4'],
  [' Sheet1!A1:A2', '#Sheet1!A3:A4'],
  ['https://a2.example.org/A2', 'https://a2.example.org/A2'],
])('so does the address of a link: "%s"', async (typed, link) => {
  const { here, there } = twoWindows([['a'], ['b']])
  const { ctl, select } = screenOf(here.book)
  select('C1')
  ctl.dialogs.form = async (_title, [{ watch }]) => {
    let address = typed
    const stop = watch!(follow => {
      address = follow(address)
    })
    shiftCells(there.book, there.sheet, 'rows', 0, 2)
    stop()
    return { address, text: 'there' }
  }
  ctl.cmd.link()
  // The command is not awaited, so the link is polled for. It lands in C3, where the selected C1
  // has moved.
  await expect.poll(() => here.sheet.cell(2, 2)?.link).toBe(link)
})
