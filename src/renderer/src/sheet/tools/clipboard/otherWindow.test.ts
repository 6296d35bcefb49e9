// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { InsertKind } from '../../commands'
import { renameSheet } from '../../model/positions'
import { typedIn } from '../../testing/books'
import { screenOf } from '../../testing/screen'
import { twoWindows } from '../../testing/twoWindows'
import { followCutBlocks, followMoves } from '../entry'
import { onCopyEvent } from './commands'
import { endCopy } from './otherWindow'

/** Also on a busy computer, what is copied here is short enough to be in the clipboard at once. */
beforeEach(() => void vi.spyOn(performance, 'now').mockReturnValue(0))
afterEach(() => void vi.restoreAllMocks())

/**
 * The formula names a cell of its own row and one of another sheet. A move leaves Prices!A1 as it
 * is, while a copy shifts it with the rows, so the result shows which of the two took place.
 */
const PIPE = ['Pipe', 3, '=B1*Prices!A1']
const SAND = ['Sand', 5, '=B2*Prices!A1']

/** Two windows of one workbook. What is copied in the first can be pasted in either. */
function open(list: Parameters<typeof twoWindows>[0] = [PIPE, SAND]) {
  const { here, there } = twoWindows(list)
  here.book.addSheet('Prices')
  const windows = [here.book, there.book].map(book => {
    const screen = screenOf(book, { onOpen: [followMoves, followCutBlocks] })
    // Both windows get the same document id, so that a clip from one is known in the other as
    // coming from the same workbook.
    Object.assign(screen.ctl.screen, { docId: 'book' })
    return screen
  })
  const [{ ctl, select }] = windows
  // Copying is done in the first window. The answer pastes the same data as often as it is called,
  // in window 0 or 1, as a clipboard does that keeps its content.
  const take = (type: 'copy' | 'cut', range: string) => {
    const data: Record<string, string> = {}
    const clipboardData = { setData: (kind: string, text: string) => void (data[kind] = text) }
    select(range)
    onCopyEvent(ctl, { type, preventDefault: () => undefined, clipboardData } as unknown as ClipboardEvent)
    return (window: number, at: string) => {
      windows[window].select(at)
      windows[window].cmd.pasteData(data['text/plain'], data['text/html'])
    }
  }
  /** The rows that hold something, each after its number. */
  const rows = () =>
    typedIn(here.sheet).flatMap((row, i) => (row.some(v => v !== null) ? [[i + 1, ...row]] : []))
  return { here: windows[0], there: windows[1], take, rows }
}

test('what is cut in one window of a workbook moves when it is pasted in another, and undo there brings it back', () => {
  const { there, take, rows } = open()
  take('cut', 'A1:C1')(1, 'A4')
  expect(rows()).toEqual([
    [2, ...SAND],
    [4, 'Pipe', 3, '=B4*Prices!A1'],
  ])
  // One step in the second window has to bring back both halves of the move: the filled row 4 is
  // emptied, and row 1 is filled again.
  there.cmd.undo()
  expect(rows()).toEqual([
    [1, ...PIPE],
    [2, ...SAND],
  ])
})

test.each([
  ['a letter', '<p>6</p>'],
  [
    'another workbook',
    '<table data-gridmont-dates="mdy" data-gridmont-origin="other 1 s A1; 1 1 "><tr><td>6</td></tr></table>',
  ],
])('a result that went to %s and is copied there again comes back as a number', (_name, html) => {
  const { here, take, rows } = open([[3, '=A1*2']])
  const paste = take('copy', 'B1')
  here.select('B2')
  // The text 6 is also the result of B1, so it does not tell this paste from one of the copied
  // cell. The markup does: it shows that the 6 comes from elsewhere, and a plain number is pasted.
  // The copied data itself, pasted after that, still brings the formula.
  here.cmd.pasteData('6', html)
  paste(0, 'B3')
  expect(rows()).toEqual([
    [1, 3, '=A1*2'],
    [2, null, 6],
    [3, null, '=A3*2'],
  ])
})

test.each([
  ['moves there, also when its result is another one by now', 'A1', '7', [7, null], '=A1*2'],
  ['comes there as its result when another one was typed over it', 'B1', '=A1*5', [3, '=A1*5'], 6],
])('a formula that is cut in one window and pasted in another %s', (_name, at, typed, first, pasted) => {
  const { here, take, rows } = open([[3, '=A1*2']])
  // In the first case A1 becomes 7: the formula is the same, so it moves and B1 is left empty. In
  // the second another formula takes its place: that one stays in B1, and 6, which is 3*2 from the
  // time of the cut, comes to B4.
  const paste = take('cut', 'B1')
  here.select(at)
  here.ctl.editing.start(typed, 'enter')
  here.ctl.editing.commit('none')
  paste(1, 'B4')
  expect(rows()).toEqual([
    [1, ...first],
    [4, null, pasted],
  ])
})

test('a formula that is cut in one window moves in another also when its columns and sheets are called otherwise by then', () => {
  const { here, take, rows } = open([[3, '=SUM(C:C)+Prices!A1', 5]])
  const paste = take('cut', 'B1')
  here.select('C1')
  // Column C becomes D and the sheet gets another name after the cut, so the formula in the
  // clipboard is out of date. The paste must go by what the cell in the book says now.
  here.cmd.insert('cols')
  here.ctl.apply('cells', () => renameSheet(here.ctl.book, here.ctl.book.sheets()[1], 'Rates'))
  paste(1, 'B4')
  expect(rows()).toEqual([
    [1, 3, null, null, 5],
    [4, null, '=SUM(D:D)+Rates!A1', null, null],
  ])
})

test('a cut row that is pasted a second time calculates with its own cells', () => {
  const { here, take, rows } = open([[3, '=A1*2', '=B1+A1']])
  const paste = take('cut', 'A1:C1')
  paste(0, 'A2')
  // The first paste has moved the row to row 2, so nothing is left to move. The second makes a
  // copy, whose formulas name row 4 and not the cells in row 2.
  paste(0, 'A4')
  expect(rows()).toEqual([
    [2, 3, '=A2*2', '=B2+A2'],
    [4, 3, '=A4*2', '=B4+A4'],
  ])
  expect(here.told).toEqual([])
})

test('a cut that was pasted in another window empties nothing where it is pasted again', () => {
  const { take, rows } = open()
  const paste = take('cut', 'A1:C1')
  paste(1, 'A4')
  // The first window made the cut, but the other one has pasted it already. Here it is a copy that
  // lands on top of Sand, and row 4 must keep its Pipe.
  paste(0, 'A2')
  expect(rows().map(([row, name]) => [row, name])).toEqual([
    [2, 'Pipe'],
    [4, 'Pipe'],
  ])
})

test.each<[InsertKind, unknown[][]]>([
  [
    'rows',
    [
      [1, 'Yes', 2],
      [2, 'Yes', 1],
      [4, 'Yes', 3],
    ],
  ],
  // Where these went is not told: the cell is copied, and none that only looks the same is taken away.
  [
    'cellsDown',
    [
      [1, 'Yes', 1],
      [2, 'Yes', 2],
      [3, 'Yes', 3],
      [4, 'Yes', null],
    ],
  ],
])(
  'cut cells move from where they stand when room was made for them in the other window: %s',
  (kind, all) => {
    const { there, take, rows } = open([
      ['Yes', 1],
      ['Yes', 2],
      ['Yes', 3],
    ])
    const paste = take('cut', kind === 'rows' ? 'A2:B2' : 'A2')
    there.select('A1')
    there.cmd.insert(kind)
    // With a new row on top, the cut record stands in row 3 and is taken from there, which leaves
    // that row empty. With cells pushed down only in column A, the numbers in B stay where they
    // are, and all three words remain beside the pasted one.
    paste(1, 'A1')
    expect(rows()).toEqual(all)
  },
)

test.each([false, true])(
  'Escape after a cut leaves alone what is copied right behind it: %s',
  async isCopied => {
    const { here, take } = open()
    const write = vi.spyOn(navigator.clipboard, 'write').mockResolvedValue()
    take('cut', 'A1:C1')
    // Noted before Escape, because a copy made during the read replaces the clip in the state.
    const { text } = here.ctl.state.clip!
    vi.spyOn(navigator.clipboard, 'read').mockImplementation(async () => {
      // The new copy falls between the start of the read and its answer, which still gives the old
      // text. So the text alone would suggest that the clipboard is unchanged, and writing then
      // would destroy what was just copied.
      if (isCopied) take('copy', 'A2:C2')
      return [{ types: ['text/plain'], getType: async () => new Blob([text]) }] as unknown as ClipboardItems
    })
    await endCopy(here.ctl)
    expect(write).toHaveBeenCalledTimes(isCopied ? 0 : 1)
  },
)

test('formulas that name other sheets come along to another window of the workbook', () => {
  const { take, rows } = open()
  take('copy', 'A2:C2')(1, 'A4')
  // Copied two rows down, both references move along: B2 to B4 and Prices!A1 to Prices!A3.
  expect(rows().at(-1)).toEqual([4, 'Sand', 5, '=B4*Prices!A3'])
})

test.each(['copy', 'cut'] as const)(
  'after Escape formulas that name other sheets still come along: %s',
  async type => {
    const { here, take, rows } = open()
    const paste = take(type, 'A2:C2')
    const { text } = here.ctl.state.clip!
    const items: ClipboardItem[] = []
    vi.spyOn(navigator.clipboard, 'write').mockImplementation(async written => void items.push(...written))
    vi.spyOn(navigator.clipboard, 'read').mockImplementation(
      async () =>
        [{ types: ['text/plain'], getType: async () => new Blob([text]) }] as unknown as ClipboardItems,
    )
    await endCopy(here.ctl)
    if (type === 'copy') paste(0, 'A4')
    else {
      here.select('A4')
      // After a cut, Escape writes the clipboard anew, and its markup is what must be pasted.
      // After a copy, the data from before serves.
      here.cmd.pasteData(text, await (await items[0].getType('text/html')).text())
    }
    // Both cases end alike, since a cut that was ended is only a copy: row 2 stays, and the price
    // reference shifts to A3 instead of staying at A1.
    expect(rows()).toEqual([
      [1, ...PIPE],
      [2, ...SAND],
      [4, 'Sand', 5, '=B4*Prices!A3'],
    ])
  },
)

test('keys wait while Paste in the menu reads the clipboard, and for what it brings', async () => {
  const { here, rows } = open()
  const clip = { types: ['text/plain'], getType: async () => new Blob(['Lime']) } as unknown as ClipboardItem
  vi.spyOn(navigator.clipboard, 'read').mockResolvedValue([clip])
  here.select('A4')
  // Not awaited on purpose: the next line has to see the pending step while the clipboard is still
  // being read.
  void here.cmd.paste()
  expect(here.ctl.pendingSteps.any).toBe(true)
  // Ends only after the text has been pasted, not merely read, so the rows can be checked at once.
  await here.ctl.pendingSteps.ended()
  expect(rows().at(-1)).toEqual([4, 'Lime', null, null])
})
