// Comments, notes and all ink, through the commands of the Review tab.

import { expect, test } from 'vitest'
import { cleanBook } from '../files/cleanBook'
import { parseRange, rangeName } from '../model/address'
import { copyRange } from '../model/clipboard'
import { addMessage, threadAt, threadCells, toggleResolved } from '../model/threads'
import { addObject, stackOf } from '../objects'
import { bookOf } from '../testing/books'
import { screenOf } from '../testing/screen'
import { followPins } from '../tools/comments'

/**
 * The refusal a protected sheet gives. Tests compare the whole `told` list with it, so the number
 * of notices counts too.
 */
const NOTICE = 'ورقة محمية'
const OPEN = { hash: '', salt: '' }
/**
 * The picture in the ink test gets this spec as well, so only `kind` can tell ink from it.
 */
const STROKE = { pen: { kind: 'pen', color: '#000000', width: 2 }, points: [0, 0, 9, 9], w0: 9, h0: 9, ms: 1 }
/**
 * A timeout without a delay runs after the promise callbacks already queued, so a command that is
 * not awaited can finish first.
 */
const settled = () => new Promise(resolve => setTimeout(resolve))
const said = (text: string) => ({ author: 'Omar', text, at: 5 })

/** Notes in B2, A5 and C5; only A5 is unlocked. */
function noted() {
  // Cells are filled as C5, B2, A5, so that a walk in the order of writing would differ from one
  // by rows.
  const { book, sheet } = bookOf()
  book.setCell(sheet, 4, 2, { note: 'third' })
  book.setCell(sheet, 1, 1, { v: 7, note: 'first' })
  book.setCell(sheet, 4, 0, { note: 'second', s: { unlocked: true } })
  return { book, sheet, ...screenOf(book, { onOpen: [followPins] }) }
}

test('steps go by rows and then columns, as numbers, and round the ends, past what is hidden', () => {
  const { book, sheet, cmd, select, active } = noted()
  const walk = (step: (forward: boolean) => void, ...ways: boolean[]) =>
    ways.map(forward => {
      step(forward)
      return active()
    })
  // With no threads yet, a comment step leaves C5 active. The notes run B2, A5, C5: forward from
  // C5 wraps to B2, back wraps to C5, and back again gives A5.
  select('C5')
  expect(walk(cmd.review.stepComment, true)).toEqual(['C5'])
  expect(walk(cmd.review.stepNote, true, false, false)).toEqual(['B2', 'C5', 'A5'])
  // The keys hold row and column from zero: A11, C2 and B10. As text "10,0" would come before
  // "9,1"; as numbers, the walk from A5 meets B10, then A11, and wraps to C2.
  for (const cell of ['10,0', '1,2', '9,1']) addMessage(sheet, cell, said('?'), 'last')
  expect(walk(cmd.review.stepComment, true, true, true)).toEqual(['B10', 'A11', 'C2'])
  book.setHidden(sheet, 'rows', [10], true)
  expect(walk(cmd.review.stepComment, true, true)).toEqual(['B10', 'C2'])
})

test('what stands at a cell or says what it takes goes with it, when it is cut or others come before it', () => {
  const { book, sheet, ctl, cmd, select } = noted()
  const places = () => [
    threadCells(sheet),
    [...sheet.sparks.keys()],
    sheet.field('validations')?.map(({ range }) => rangeName(range)),
  ]
  addMessage(sheet, '1,1', said('?'), 'last')
  // This thread stands at D9, where B2 will land, and has to give way to the one that moves there.
  addMessage(sheet, '8,3', said('covered'), 'last')
  sheet.sparks.set('1,2', { type: 'line', range: 'A1:A3' })
  book.setSheet(sheet.id, { validations: [{ range: parseRange('B1:B9')!, type: 'list', a: 'x,y' }] })
  ctl.set({ clip: copyRange(sheet, ctl.calc, parseRange('B2:C2')!, true) })
  select('D9')
  // B2:C2 lands on D9:E9, so the thread goes to 8,3 and the spark to 8,4. The validation still
  // covers B1:B9 and now holds at D9 too.
  cmd.pasteData(ctl.state.clip!.text, '')
  const cut = [['8,3'], ['8,4'], ['B1:B9', 'D9']]
  expect([...places(), threadAt(sheet, '8,3')?.items]).toEqual([...cut, [said('?')]])
  // Two rows of cells go in above, so row index 8 becomes 10 in both columns.
  select('D4:E5')
  cmd.insert('cellsDown')
  expect(places().slice(0, 2)).toEqual([['10,3'], ['10,4']])
  cmd.undo()
  expect(places()).toEqual(cut)
  cmd.undo()
  expect(places()).toEqual([['1,1', '8,3'], ['1,2'], ['B1:B9']])
})

test('a converted note leads its thread and opens it, in one undo step', async () => {
  const { sheet, cmd } = noted()
  addMessage(sheet, '1,1', said('older'), 'last')
  toggleResolved(sheet, '1,1')
  const before = threadAt(sheet, '1,1')!
  cmd.review.convertNotes()
  await settled()
  const items = [{ author: 'Huda', text: 'first' }, said('older')]
  // The thread keeps its id but is open again. An array has to match in length here, so the note
  // may be added only once.
  expect(threadAt(sheet, '1,1')).toMatchObject({ id: before.id, items, resolved: false })
  expect([sheet.cell(1, 1), cmd.review.anyNotes, cmd.commentsOpen]).toEqual([{ v: 7 }, false, true])
  // The threads made from A5 and C5 go in the same undo, and the old thread is resolved again.
  cmd.undo()
  expect([threadCells(sheet), threadAt(sheet, '1,1'), cmd.review.anyNotes]).toEqual([['1,1'], before, true])
})

test('a note in a locked cell stays a note and nothing else, however often it is tried', async () => {
  const { sheet, cmd, told } = noted()
  cmd.setSheet({ protect: { ...OPEN, allow: ['objects'] } })
  // The first round converts A5, the one unlocked note. The second finds only locked ones, yet
  // still gives one notice and adds no second thread to A5.
  for (const _ of [1, 2]) {
    cmd.review.convertNotes()
    await settled()
  }
  expect([threadCells(sheet), sheet.cell(1, 1)?.note, told]).toEqual([['4,0'], 'first', [NOTICE, NOTICE]])
})

test('a note stays pinned when a row comes above it', () => {
  const { cmd, select } = noted()
  select('B2')
  cmd.review.toggleNote()
  cmd.insert('rows')
  select('B3')
  expect(cmd.review).toMatchObject({ hasNote: true, notePinned: true })
})

test('all ink goes in one step; a protected sheet only hides it', async () => {
  const { book, sheet, cmd, told } = noted()
  const kinds = () => stackOf(sheet).map(([, { kind }]) => kind)
  for (const kind of ['ink', 'picture', 'ink'] as const)
    addObject(book, sheet, {
      kind,
      w: 20,
      h: 20,
      anchor: { r: 0, c: 0, dx: 0, dy: 0 },
      src: 'data:image/png,',
      spec: STROKE,
    })
  cmd.review.deleteInk()
  await settled()
  expect(kinds()).toEqual(['picture'])
  cmd.undo()
  // The undo brought back both strokes, so three objects stand here. Hiding works without a
  // notice; deleting leaves all three and gives the only one.
  cmd.setSheet({ protect: { ...OPEN, allow: [] } })
  cmd.review.hideInk()
  cmd.review.deleteInk()
  await settled()
  expect([kinds().length, cmd.review.inkHidden, told]).toEqual([3, true, [NOTICE]])
})

test('a damaged file keeps every message that has words, and stays protected', () => {
  const range = { top: 0, left: 0, bottom: 1, right: 1 }
  // Null and the numeric text are dropped, while "kept" stays with a blank author and time 0,
  // since 1e300 is a number but no usable time. A thread without messages goes, and so does one
  // whose key is no cell.
  const comments = {
    '0,0': {
      items: [null, { text: 'kept', author: {}, at: 1e300 }, { text: 4 }, said('too')],
      resolved: 'yes',
    },
    '0,1': { id: 'a', items: [] },
    nowhere: { id: 'b', items: [said('lost')] },
  }
  const damaged = {
    name: 'S',
    comments,
    protect: { hash: 'h', salt: 's', allow: 7 },
    editRanges: [{ range, title: {} }],
  }
  const [sheet] = cleanBook({ sheets: [damaged] })!.sheets
  const items = [{ author: '', text: 'kept', at: 0 }, said('too')]
  expect(sheet.comments).toEqual({ '0,0': { id: expect.any(String), items, resolved: false, damaged: true } })
  // An unreadable `allow` becomes an empty list, so damage never permits more. The edit range
  // takes its title from its own cells.
  expect(sheet).toMatchObject({
    protect: { hash: 'h', salt: 's', allow: [] },
    editRanges: [{ title: 'A1:B2', range }],
  })
})
