import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { rangesOf } from '../../commands'
import { parseRange, rangeName } from '../../model/address'
import { bookOf, typedIn } from '../../testing/books'
import { screenOf } from '../../testing/screen'
import { onCopyEvent } from './commands'

/** Also on a busy computer, what is copied here is short enough to be in the clipboard at once. */
beforeEach(() => void vi.spyOn(performance, 'now').mockReturnValue(0))
afterEach(() => void vi.restoreAllMocks())

/** Rows 1 to 5 with what each adds up to. */
function open() {
  const { book, sheet } = bookOf(
    Array.from({ length: 5 }, (_, r) => [`name ${r + 1}`, r + 1, `=B${r + 1}*10`]),
  )
  const screen = screenOf(book)
  const { ctl, cmd, select } = screen
  /** As the keys do it: by the system's clipboard. */
  const copy = (areas: string, type = 'copy') => {
    const [range, ...others] = areas.split(',').map(area => parseRange(area)!)
    const first = { r: range.top, c: range.left }
    ctl.select({ active: first, anchor: first, range, areas: others })
    const data: Record<string, string> = {}
    const clipboardData = { setData: (kind: string, text: string) => void (data[kind] = text) }
    onCopyEvent(ctl, { type, preventDefault: () => undefined, clipboardData } as unknown as ClipboardEvent)
    return data
  }
  /** What stands from column E on. */
  const pasted = () => typedIn(sheet).flatMap(row => (row[4] ? [row.slice(4)] : []))
  const paste = (at: string, mode?: 'values') => {
    select(at)
    cmd.pasteData(ctl.state.clip!.text, ctl.state.clip!.html, mode)
    return rangesOf(ctl.sel).map(rangeName).join()
  }
  return { ...screen, copy, paste, pasted }
}

test('blocks of the same columns are copied as one, in the order of the sheet and with results in place of formulas', () => {
  const { copy, paste, pasted } = open()
  expect(copy('A5:C5,A1:C1,A3:C3')['text/plain']).toBe('name 1\t1\t10\nname 3\t3\t30\nname 5\t5\t50')
  expect(paste('E1')).toBe('E1:G3')
  expect(pasted()).toEqual([
    ['name 1', 1, 10],
    ['name 3', 3, 30],
    ['name 5', 5, 50],
  ])
})

test('what cannot be copied or cut together says so, and the clipboard keeps what it has', () => {
  const { ctl, copy, told } = open()
  copy('A1')
  const { clip } = ctl.state
  expect([copy('A1:A5,C1:C5'), copy('A1:C1,A3:C3', 'cut')]).toEqual([{}, {}])
  expect([told.length, ctl.state.clip]).toEqual([2, clip])
})

test('values of copied rows are those that were copied, also once these rows are deleted', () => {
  const { cmd, copy, paste, pasted, select } = open()
  copy('B2:C3')
  select('A2')
  cmd.remove('rows')
  paste('E1', 'values')
  expect(pasted()).toEqual([
    [2, 20],
    [3, 30],
  ])
})
