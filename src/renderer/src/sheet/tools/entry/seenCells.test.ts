// Two people in one cell: one has it open while the other writes there. What each has typed stands, or its writer has it back.

import { expect, onTestFinished, test } from 'vitest'
import * as Y from 'yjs'
import { orphansOf } from '../../../lib/orphans'
import { Line } from '../../../lib/testing/line'
import { clippedRange } from '../../commands'
import { parseRange } from '../../model/address'
import { copyRange } from '../../model/clipboard'
import { Workbook } from '../../model/workbook'
import { bookOf, typedIn } from '../../testing/books'
import { screenOf } from '../../testing/screen'
import { RecordCursor } from '../dataForm/records'
import { followCutBlocks, followMoves, followRecords, joinMetRecords, tellOverruled } from './index'

/**
 * Tests what becomes of an entry when two workbooks, joined by a simulated line, write in one
 * cell. A test has both people act, lets the line settle, and then compares the cell on either
 * side and the cards that each was given. The order of steps is the point: an entry that was
 * opened before the other's word arrived gives way when it is committed after it. These listeners
 * run on each screen; `tellOverruled` makes the cards about overruled entries, and the others keep
 * open entries and records with their cells.
 */
const OPEN = { onOpen: [followMoves, followCutBlocks, followRecords, joinMetRecords, tellOverruled] }

const GOODS = [
  ['Name', 'Price', 'Stock', 'Value'],
  ['tea', 5, 1, '=B2*C2'],
  ['coffee', 7, 2, '=B3*C3'],
  ['sugar', 2, 3, '=B4*C4'],
]

function twoPeople() {
  const state = Y.encodeStateAsUpdate(bookOf(GOODS).book.ydoc)
  const [her, him] = [1, 2].map(clientID => {
    // Yjs picks random client ids by default. Fixed ones keep the order of simultaneous writes the
    // same from run to run; she is 1 and he is 2.
    const ydoc = Object.assign(new Y.Doc(), { clientID })
    Y.applyUpdate(ydoc, state)
    const orphans = orphansOf(ydoc)
    onTestFinished(orphans.subscribe(() => undefined))
    const screen = screenOf(new Workbook(ydoc), OPEN)
    const type = (cell: string, text: string) => {
      screen.select(cell)
      screen.ctl.editing.start(text, 'enter')
      screen.ctl.editing.commit('none')
    }
    return { ...screen, ydoc, type, cards: () => orphans.get() }
  })
  const line = new Line([her, him], () => 0)
  /** What both see; they see the same. */
  const cell = (name: string) => {
    // Settling comes first, since the two sides may differ while updates are still under way. B3
    // is then read as `[2][1]`, and an empty cell as null.
    line.settle()
    const { top, left } = parseRange(name)!
    const [one, other] = [her, him].map(({ ctl }) => typedIn(ctl.sheet)[top]?.[left] ?? null)
    expect(one).toEqual(other)
    return one
  }
  return { her, him, line, cell }
}

type People = ReturnType<typeof twoPeople>
type Person = People['her']

const paste = ({ select, ctl, cmd }: Person, from: string, to: string) => {
  select(from)
  // The last argument makes this a copy and not a cut, so the source cell keeps its value.
  ctl.set({ clip: copyRange(ctl.sheet, ctl.calc, clippedRange(ctl), false) })
  select(to)
  cmd.pasteData(ctl.state.clip!.text, '')
}

/** In B3, where 7 stood and he types 88. */
const ACTS: Record<string, [act: (her: Person) => unknown, left: unknown, cards: string[]]> = {
  'types a value': [her => her.type('B3', '77'), 77, ['88']],
  'types a formula': [her => her.type('B3', '=B2*2'), '=B2*2', ['88']],
  'types the same': [her => her.type('B3', '88'), 88, []],
  'pastes over it': [her => paste(her, 'C4', 'B3'), 3, ['88']],
  'fills over it': [her => [her.select('B2:B3'), her.cmd.fill('down')], 5, ['88']],
  'types into a range': [
    her => {
      // The whole range gets 9, but only B3 is contested: his 88 gives way there, and one card is
      // enough.
      her.select('B2:B4')
      her.ctl.editing.start('9', 'enter')
      her.ctl.editing.commit('none', true)
    },
    9,
    ['88'],
  ],
  'empties it': [her => [her.select('B3'), her.cmd.clear('contents')], 88, []],
  'gives it a look': [her => [her.select('B3'), her.cmd.setStyle({ b: true })], 88, []],
  'changes what a formula names': [her => her.type('B2', '6'), 88, []],
}

const WHEN = ['online', 'while he has no connection']

test.each(WHEN.flatMap(when => Object.keys(ACTS).map(name => [name, when])))(
  'who types in a cell while another %s (%s) loses nothing unsaid',
  (name, when) => {
    const { her, him, line, cell } = twoPeople()
    const [act, left, cards] = ACTS[name]
    if (when !== 'online') line.disconnect(him)
    // His entry is open with 8 before she acts, and becomes 88 only after her change has reached
    // him. The commit must therefore compare the cell with what stood there when he began, not
    // with what stands there now.
    him.select('B3')
    him.ctl.editing.start('8', 'enter')
    act(her)
    line.settle()
    if (when !== 'online') line.reconnect(him)
    him.ctl.editing.change({ text: '88' })
    him.ctl.editing.commit('none')
    expect(cell('B3')).toEqual(left)
    for (const { cards: shown } of [him, her]) expect(shown().map(({ text }) => text)).toEqual(cards)
    if (!cards.length) return
    him.cards()[0].putBack!('88')
    expect(cell('B3')).toBe(88)
    // The first undo takes back what the card wrote. The second must change nothing, because his
    // overruled commit wrote nothing in the cell. Her own undo then still finds the 7 from before
    // her entry.
    him.ctl.book.undo.undo()
    expect(cell('B3')).toBe(left)
    him.ctl.book.undo.undo()
    expect(cell('B3')).toBe(left)
    her.ctl.book.undo.undo()
    expect(cell('B3')).toBe(7)
  },
)

test('a text of digits comes back from its card as it was, and is shown there as in its cell', () => {
  const { her, him, line, cell } = twoPeople()
  her.type('B3', "'007")
  him.type('B3', "'3-4")
  line.settle()
  // Neither has heard of the other, so either word may win; the test reads which one did and
  // expects the other on both cards. The message holds the word between Unicode isolate marks.
  const [left, lost] = cell('B3') === '007' ? ['007', '3-4'] : ['3-4', '007']
  for (const { cards } of [her, him])
    expect(cards()).toMatchObject([{ text: lost, message: expect.stringContaining(`«\u2068${left}\u2069»`) }])
  her.cards()[0].putBack!(lost)
  expect(cell('B3')).toBe(lost)
})

test('the cards of a workbook with several sheets say on which one both wrote', () => {
  const { her, him, line } = twoPeople()
  // A second sheet is needed for this: with a single one the card names the cell without its
  // sheet.
  him.ctl.book.addSheet('Other')
  line.settle()
  const name = her.ctl.book.sheets()[0].name
  her.type('B3', '71')
  him.type('B3', '70')
  line.settle()
  for (const { cards } of [her, him])
    expect(cards()).toMatchObject([{ message: expect.stringContaining(`\u2068${name}!B3\u2069`) }])
})

/** `him` writes in the cell that she changes; what then stands there, and what he is told that he has written. */
test.each<[string, (people: People) => unknown, [cell: string, left: unknown][], string[]]>([
  [
    'he only looks at it',
    ({ her, him }) => {
      him.select('B3')
      him.ctl.editing.start(null, 'edit')
      her.type('B3', '77')
    },
    [['B3', 77]],
    [],
  ],
  [
    'he empties it',
    ({ her, him }) => {
      him.select('B3')
      // An emptied cell holds no words to lose, so 77 stands and nobody gets a card.
      him.ctl.editing.start('', 'enter') && him.ctl.editing.change({ emptied: true })
      her.type('B3', '77')
    },
    [['B3', 77]],
    [],
  ],
  [
    'she sorts the list after that',
    ({ her, him }) => {
      // Sorting by name puts coffee first, so the row both wrote in goes from 3 to 2. Her 77 goes
      // along, and his open entry has to be compared with B2, not with the sugar that now stands
      // in row 3.
      him.select('B3')
      him.ctl.editing.start('88', 'enter')
      her.type('B3', '77')
      her.select('A2')
      her.cmd.sort(false)
    },
    [
      ['A2', 'coffee'],
      ['B2', 77],
    ],
    ['88'],
  ],
  [
    'she sorts the list before that',
    ({ her, him }) => {
      him.select('B3')
      him.ctl.editing.start('88', 'enter')
      her.select('A2')
      her.cmd.sort(false)
      her.type('B2', '77')
    },
    [
      ['A2', 'coffee'],
      ['B2', 77],
    ],
    ['88'],
  ],
  [
    'she only sorts, and he looks at a formula',
    ({ her, him }) => {
      him.select('D3')
      him.ctl.editing.start(null, 'edit')
      her.select('A2')
      her.cmd.sort(false)
    },
    [['D2', '=B2*C2']],
    [],
  ],
  [
    'she only sorts, and he writes a formula',
    ({ her, him }) => {
      him.select('D3')
      // The formula goes with coffee to row 2, and its references with it: `=B3*C3+1` becomes
      // `=B2*C2+1`. D3 then belongs to sugar and must keep that row's own formula.
      him.ctl.editing.start('=B3*C3+1', 'edit')
      her.select('A2')
      her.cmd.sort(false)
    },
    [
      ['D2', '=B2*C2+1'],
      ['D3', '=B3*C3'],
    ],
    [],
  ],
  [
    'she inserts a row above his formula',
    ({ her, him }) => {
      him.select('D3')
      him.ctl.editing.start('=B3*C3+1', 'edit')
      her.select('B1')
      her.cmd.insert('rows')
    },
    [['D4', '=B4*C4+1']],
    [],
  ],
  [
    'he filters the list',
    ({ her, him }) => {
      him.select('A2')
      him.cmd.setFilterValues(0, ['coffee'])
      him.select('B3')
      him.ctl.editing.start('88', 'enter')
      her.type('B3', '77')
    },
    [['B3', 77]],
    ['88'],
  ],
])('so it is when %s', (_name, act, left, cards) => {
  const people = twoPeople()
  act(people)
  people.line.settle()
  // He commits last in each case, when her changes have already arrived.
  people.him.ctl.editing.commit('none')
  for (const [name, value] of left) expect([name, people.cell(name)]).toEqual([name, value])
  for (const { cards: shown } of [people.him, people.her])
    expect(shown().map(({ text }) => text)).toEqual(cards)
})

test.each(WHEN.flatMap(when => [true, false].map(isHers => [when, isHers] as const)))(
  'two who write in one cell at once (%s) are both told once what stood there, and either can have the other word (%s)',
  (when, isHers) => {
    const { her, him, line, cell } = twoPeople()
    if (when !== 'online') line.disconnect(him)
    him.type('B3', '88')
    her.type('B3', '77')
    if (when !== 'online') line.reconnect(him)
    // Which of the two stands is left open; what matters is that both sides agree and that both
    // cards offer the other word.
    const stands = cell('B3')
    const other = stands === 77 ? 88 : 77
    const told = () =>
      [her, him].map(({ cards }) => cards().map(({ text, message }) => [text, message.includes(`${stands}`)]))
    const both = [[[`${other}`, true]], [[`${other}`, true]]]
    expect(told()).toEqual(both)
    const { cards, ctl } = isHers ? her : him
    cards()[0].putBack!(`${other}`)
    expect(cell('B3')).toBe(other)
    ctl.book.undo.undo()
    expect(cell('B3')).toBe(stands)
    ctl.book.undo.redo()
    // Putting back, undo and redo must not produce further cards: both people still have the one
    // they were given.
    expect([cell('B3'), ...told()]).toEqual([other, ...both])
  },
)

test('the card about a cell names it where it stands, also when its row was away for a moment', () => {
  const { her, him, line, cell } = twoPeople()
  him.select('B3')
  him.ctl.editing.start('88', 'enter')
  her.type('B3', '77')
  line.settle()
  him.ctl.editing.commit('none')
  const [{ id, putBack }] = him.cards()
  const change = (act: (her: Person) => unknown) => {
    act(her)
    // Without this the undo below could take back the inserted row together with the deletion.
    her.ctl.book.undo.stopCapturing()
    line.settle()
    return /[A-Z]+\d+/.exec(him.cards().find(card => card.id === id)!.message)?.[0]
  }
  // The price of coffee goes from B3 to B4, is deleted and brought back there, and then goes on to
  // B5. When row 5 is deleted too, sugar moves up into it, which is why B5 holds 2 at the end and
  // must not be overwritten by 88.
  expect(change(({ select, cmd }) => [select('A1'), cmd.insert('rows')])).toBe('B4')
  change(({ select, cmd }) => [select('A4'), cmd.remove('rows')])
  change(({ ctl }) => ctl.book.undo.undo())
  expect(change(({ select, cmd }) => [select('A1'), cmd.insert('rows')])).toBe('B5')
  change(({ select, cmd }) => [select('A5'), cmd.remove('rows')])
  putBack!('88')
  // Its row is gone: the words are kept, and written in no other.
  expect([cell('B5'), him.cards().at(-1)!.text]).toEqual([2, '88'])
})

test.each([
  ['a whole range', ['B2:B4']],
  ['several areas', ['B2', 'B3:B4', 'B4']],
])('an entry for %s leaves what others have written there since it was begun', (_what, areas) => {
  const { her, him, line, cell } = twoPeople()
  const [main, ...others] = areas.map(area => parseRange(area)!)
  him.ctl.selectRange(main, others)
  him.ctl.editing.start('=C2*10', 'enter')
  her.type('B3', '77')
  her.select('B4')
  her.cmd.setStyle({ b: true })
  line.settle()
  him.ctl.editing.commit('none', true)
  // Only B3 was written in meanwhile, so it keeps 77 and the formula meant for it is offered as it
  // would have read there, `=C3*10`. Her bold type in B4 is no entry and holds nothing back. In
  // the second case B4 lies in two areas and is still filled once.
  expect(['B2', 'B3', 'B4'].map(cell)).toEqual(['=C2*10', 77, '=C4*10'])
  expect(him.cards().map(({ text }) => text)).toEqual(['=C3*10'])
  him.ctl.book.undo.undo()
  expect(['B2', 'B3', 'B4'].map(cell)).toEqual([5, 77, 2])
})

test.each(WHEN)('of two notes that are written in one cell at once, none is lost (%s)', async when => {
  const { her, him, line } = twoPeople()
  const noteOf = ({ ctl }: Person) => ctl.sheet.cell(2, 1)?.note
  const write = async ({ ctl, select, cmd }: Person, note: string, meanwhile?: () => Promise<unknown>) => {
    // Stands in for the dialog: `meanwhile` runs while his form is open, so her note arrives after
    // he has begun and before he saves.
    Object.assign(ctl.dialogs, {
      form: async () => {
        await meanwhile?.()
        return { note }
      },
    })
    select('B3')
    cmd.note()
    // The command gives no promise to wait for, so microtasks are let through until the note is in
    // the cell.
    while (noteOf({ ctl } as Person) === undefined || !noteOf({ ctl } as Person)?.includes(note))
      await Promise.resolve()
  }
  if (when === 'online') {
    await write(him, 'ask Sara', async () => {
      await write(her, 'new price')
      line.settle()
    })
  } else {
    line.disconnect(him)
    await write(him, 'ask Sara')
    await write(her, 'new price')
    line.reconnect(him)
  }
  line.settle()
  // Either note may come first, so the lines are sorted before they are compared.
  for (const person of [her, him])
    expect(noteOf(person)?.split('\n').sort()).toEqual(['ask Sara', 'new price'])
})

test('a record that is changed in its form keeps what others write there', () => {
  const { her, him, line, cell } = twoPeople()
  const cursor = new RecordCursor(him.ctl, him.ctl.sheet, parseRange('A1:D4')!)
  cursor.move(1)
  cursor.type(1, '88')
  cursor.type(2, '4')
  her.type('B3', '77')
  line.settle()
  // Saving settles each field by itself: the price gives way to her 77 and is offered, while the
  // stock, which she left alone, becomes 4.
  cursor.save()
  expect([cell('B3'), cell('C3'), him.cards().map(({ text }) => text)]).toEqual([77, 4, ['88']])
})

test.each([
  ['2027-03-05', 'B3'],
  ['15%', 'B4'],
])('a number that stands in place of %s is shown as one', (text, name) => {
  const { her, him, line, cell } = twoPeople()
  line.disconnect(him)
  him.type(name, text)
  her.type(name, '77')
  line.reconnect(him)
  const { top, left } = parseRange(name)!
  // A format that came with his date or percentage must not stay behind on her number, or 77 would
  // be shown as a date or a percentage.
  expect([cell(name), him.cards().length, him.ctl.sheet.cell(top, left)?.s?.fmt]).toEqual([77, 1, undefined])
})
