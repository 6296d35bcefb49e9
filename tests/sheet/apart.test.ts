// A workbook that was changed without a connection and closed, while another device inserted rows too.

import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import * as Y from 'yjs'
import type { Session } from '../../src/common/session'
import { type SaveState, SyncClient } from '../../src/renderer/src/lib/syncClient'
import { shiftCells } from '../../src/renderer/src/sheet/model/positions'
import { Workbook } from '../../src/renderer/src/sheet/model/workbook'
import { type Program, startProgram } from '../program'
import { ServerProcess } from '../sync/serverProcess'
import { ask, poll, ready, shown } from './workbooks'

// `SyncClient` also runs in the test process here, through `elsewhere`, and this gives it a global
// `WebSocket` to connect with.
vi.stubGlobal('WebSocket', WebSocket)

let program: Program
/**
 * Started by the first test that needs two devices at once; later tests reuse it and restart it
 * with `kill` and `run`.
 */
let other: Program | undefined
let server: ServerProcess
/**
 * Both programs and the visits of `elsewhere` use this one account, so they see the same list of
 * workbooks.
 */
let account: Session

beforeAll(async () => {
  server = await ServerProcess.create()
  account = { ...(await server.register()), serverUrl: server.url }
  program = await startProgram({ args: ['--app=sheet'] })
})
afterAll(async () => {
  await program?.stop()
  await other?.stop()
  await server?.remove()
})

/** Connects for one visit only. */
async function elsewhere<T>(docId: string, work: (book: Workbook) => T): Promise<T> {
  const ydoc = new Y.Doc()
  const events = { onUnauthorized: vi.fn(), onDocsChanged: vi.fn(), onStatus: vi.fn() }
  const client = new SyncClient(server.url, account.token, events, account.user.id)
  // Starts as `offline` so that the first poll has to wait for the client's own report. Until then
  // the new document is empty and `work` would find no sheets. The second poll waits again before
  // the client is destroyed, so that the changes of `work` can reach the server.
  let state: SaveState = 'offline'
  client.attach(docId, ydoc, null, '', { onSaveState: next => (state = next) })
  await poll(() => state).toBe('saved')
  const result = work(new Workbook(ydoc))
  await poll(() => state).toBe('saved')
  client.destroy()
  return result
}

async function signIn(program: Program) {
  const page = await program.window('sheet')
  await page.getByText('مصنف فارغ').waitFor() // it has entered the account of this computer
  // The session is stored first and the page reloaded afterwards, so that it starts again with the
  // shared account.
  await page.evaluate(next => globalThis.quorvel!.session.save(next), account)
  await program.reload(page)
  return page
}

/**
 * Empty cells become empty text between the commas, so four filled rows read `a,b,c,d,,`.
 */
const firstColumn = (book: Workbook) =>
  Array.from({ length: 6 }, (_, r) => book.sheets()[0].cell(r, 0)?.v).join()

test('both devices keep their rows, although they are never connected together', async () => {
  const page = await signIn(program)
  await page.getByText('مصنف فارغ').click()
  await ready(page, 'مصنف')
  await page.keyboard.type('a\nb\nc\nd\n')
  const headers = { authorization: `Bearer ${account.token}` }
  const listed = async () => (await (await fetch(`${server.url}/api/docs`, { headers })).json()).docs
  await poll(listed).toHaveLength(1)
  const [{ id }] = await listed()
  // A workbook that has just been listed may still have no sheet. The length 0 is then the result
  // and the poll goes on, where `firstColumn` would fail on a missing sheet.
  await poll(() => elsewhere(id, book => book.sheets().length && firstColumn(book))).toBe('a,b,c,d,,')

  // From here the program works without a connection, and the server keeps `a,b,c,d` while a row
  // is inserted and filled on this side.
  await server.stop('SIGTERM')
  await ask(page, 'select', '2:2')
  await ask(page, 'cmd', 'insert', 'rows')
  await ask(page, 'set', 'A2', 'mine')
  await page.waitForTimeout(1000) // what is promised to outlast a crash is all but the last second
  // Killed and not stopped, so the program gets no chance to write anything as it closes; the
  // change must already be on the disk.
  await program.kill()

  await server.start()
  await elsewhere(id, book => {
    book.ydoc.clientID = 2 ** 32 - 1 // where both devices write one entry, this one's stands
    const [sheet] = book.sheets()
    // This side still sees `a,b,c,d` and inserts at index 3, which gives `a,b,c,theirs,d`. The
    // program had made `a,mine,b,c,d` from the same start. Put together, both rows keep their
    // neighbours: `a,mine,b,c,theirs,d`.
    shiftCells(book, sheet, 'rows', 3, 1)
    book.setCell(sheet, 3, 0, { v: 'theirs' })
  })
  await program.run(['--app=sheet'])
  // The workbook is not opened again: signing in has to be enough for the kept changes to reach
  // the server.
  await signIn(program)
  await poll(() => elsewhere(id, firstColumn)).toBe('a,mine,b,c,theirs,d')
})

test('both devices keep the records that they began in the same free row', async () => {
  const page = await signIn(program)
  await page.getByText('مصنف فارغ').click()
  await ready(page, 'مصنف')
  await page.keyboard.type('a\nb\n')
  const headers = { authorization: `Bearer ${account.token}` }
  const listed = async () => (await (await fetch(`${server.url}/api/docs`, { headers })).json()).docs
  // The workbook of the test before is still in the account, so the new one is recognised by its
  // content.
  await poll(listed).toHaveLength(2)
  const isThisOne = (book: Workbook) => book.sheets().length > 0 && firstColumn(book) === 'a,b,,,,'
  let id = ''
  await poll(async () => {
    for (const doc of await listed()) if (await elsewhere(doc.id, isThisOne)) id = doc.id
    return id
  }).not.toBe('')

  await server.stop('SIGTERM')
  await page.keyboard.type('mine\nmy\n')
  await page.waitForTimeout(1000)
  await server.start()
  await elsewhere(id, book => {
    const [sheet] = book.sheets()
    // `one` and `two` go to indexes 2 and 3, the rows where the program, cut off from the server,
    // has put `mine` and `my`. A merge by cell would lose two of the four; here the records of one
    // side move below the others.
    for (const [r, v] of ['one', 'two'].entries()) book.setCell(sheet, r + 2, 0, { v })
  })
  await poll(() => elsewhere(id, firstColumn)).toBe('a,b,mine,my,one,two')
  // The cursor must have moved along with the records: `next` is expected at index 6, behind all
  // six rows, and not on top of `one`.
  await page.keyboard.type('next\n')
  await poll(() => elsewhere(id, book => book.sheets()[0].cell(6, 0)?.v)).toBe('next')

  // No Enter yet, so the entry in A8 is still open when the other device fills that cell. After
  // the page has shown `early`, the remaining `r` completes `later`, which goes into the row
  // below.
  await page.keyboard.type('late')
  await elsewhere(id, book => book.setCell(book.sheets()[0], 7, 0, { v: 'early' }))
  await poll(() => shown(page, 'A8')).toEqual(['early'])
  await page.keyboard.type('r\n')
  await poll(() => elsewhere(id, book => [7, 8].map(r => book.sheets()[0].cell(r, 0)?.v).join())).toBe(
    'early,later',
  )
})

test('a cell that both changed keeps what each did, and who had closed the workbook is told of his lost value', async () => {
  await program.kill()
  await program.run(['--app=sheet'])
  const page = await signIn(program)
  await page.getByText('مصنف فارغ').click()
  await ready(page, 'مصنف')
  await page.keyboard.type('first\nsecond\n')
  const headers = { authorization: `Bearer ${account.token}` }
  const listed = async () => (await (await fetch(`${server.url}/api/docs`, { headers })).json()).docs
  const isThisOne = (book: Workbook) => book.sheets().length > 0 && firstColumn(book) === 'first,second,,,,'
  let id = ''
  await poll(async () => {
    for (const doc of await listed()) if (await elsewhere(doc.id, isThisOne)) id = doc.id
    return id
  }).not.toBe('')

  await server.stop('SIGTERM')
  await ask(page, 'select', 'A1')
  // The two cells test different things. In A1 one side changes the format and the other the
  // value, so both can stay; in A2 both write a value, and one of them has to give way.
  await page.keyboard.press('Control+b')
  await ask(page, 'select', 'A2')
  await page.keyboard.type('mine\n')
  await page.waitForTimeout(9000) // by then, what was replaced is kept as well
  await program.kill()

  await server.start()
  await elsewhere(id, book => {
    const [sheet] = book.sheets()
    book.setCell(sheet, 0, 0, { v: 'new' })
    book.setCell(sheet, 1, 0, { v: 'his' })
  })
  await program.run(['--app=sheet'])
  const again = await signIn(program)
  await again.waitForTimeout(4000)
  // Checked before the workbook is opened: the value of the other device stands on the server, and
  // the lost one is not yet mentioned anywhere.
  expect(await elsewhere(id, firstColumn)).toBe('new,his,,,,')
  await again.getByRole('listitem').first().getByRole('button').first().click()
  await ready(again, 'مصنف')
  const card = again.getByRole('alertdialog')
  await poll(() => card.getByRole('textbox').inputValue()).toBe('mine')
  // A1 has the new value together with the bold that was set offline. A2 still holds `his` while
  // the card is open, because `mine` is merely offered until its button is pressed.
  await poll(() => elsewhere(id, book => [0, 1].map(r => book.sheets()[0].cell(r, 0)))).toEqual([
    { v: 'new', s: { b: true } },
    { v: 'his' },
  ])
  await card.getByRole('button', { name: 'إعادة ما حُذف' }).click()
  await poll(() => elsewhere(id, firstColumn)).toBe('new,mine,,,,')
})

test('an entry that a killed program left open goes on in its record, or is offered with that', async () => {
  // Gives a fresh start page after a crash. The old page object belongs to the killed program, so
  // the tests go on with the one returned here.
  const start = async () => {
    await program.kill()
    await program.run(['--app=sheet'])
    return signIn(program)
  }
  const page = await start()
  await page.getByText('مصنف فارغ').click()
  await ready(page, 'مصنف')
  await page.keyboard.type('ink\npen\nglue\n')
  const headers = { authorization: `Bearer ${account.token}` }
  const listed = async () => (await (await fetch(`${server.url}/api/docs`, { headers })).json()).docs
  const isThisOne = (book: Workbook) => book.sheets().length > 0 && firstColumn(book) === 'ink,pen,glue,,,'
  let id = ''
  await poll(async () => {
    for (const doc of await listed()) if (await elsewhere(doc.id, isThisOne)) id = doc.id
    return id
  }).not.toBe('')
  // A positive count inserts rows before index `at`, a negative one removes them.
  const shift = (at: number, count: number) =>
    elsewhere(id, book => shiftCells(book, book.sheets()[0], 'rows', at, count))
  const reopen = async () => {
    const again = await start()
    await again.getByRole('listitem').first().getByRole('button').first().click()
    await ready(again, 'مصنف')
    return again
  }

  await ask(page, 'select', 'B2')
  await page.keyboard.type('half a wor')
  await page.waitForTimeout(1000)
  await program.kill()
  // Three rows come in above while the program is not running, so `pen` moves from index 1 to 4.
  // The open entry must follow it: just the missing `d` is typed after reopening, and `half a
  // word` has to appear beside `pen`.
  await shift(0, 3)
  const second = await reopen()
  await second.waitForTimeout(1000)
  await second.keyboard.type('d\n')
  // Reads the indexes 3 to 5, where the three records stand after the shift, with both columns of
  // a row joined by a comma.
  const rows = () =>
    elsewhere(id, book => [3, 4, 5].map(r => [0, 1].map(c => book.sheets()[0].cell(r, c)?.v ?? '').join()))
  await poll(rows).toEqual(['ink,', 'pen,half a word', 'glue,'])

  await ask(second, 'select', 'B6')
  await second.keyboard.type('it holds')
  await second.waitForTimeout(1000)
  await program.kill()
  // Removes the row of `glue`, and with it the record to which the open entry belonged. The text
  // is therefore offered in a card; taking it back restores the record and leaves the entry open,
  // so ` well` is added to it.
  await shift(5, -1)
  const third = await reopen()
  const card = third.getByRole('alertdialog')
  await poll(() => card.getByRole('textbox').inputValue()).toBe('it holds')
  await card.getByRole('button', { name: 'إعادة ما حُذف' }).click()
  await third.keyboard.type(' well\n')
  await poll(rows).toEqual(['ink,', 'pen,half a word', 'glue,it holds well'])
})

test('two who work in one list keep their steps of undo, and what each writes in a cell at the same time', async () => {
  await program.kill()
  await program.run(['--app=sheet'])
  const here = await signIn(program)
  await here.getByText('مصنف فارغ').click()
  await ready(here, 'مصنف')
  await here.keyboard.type('fig\nkiwi\nplum\ndate\nlime\n')
  other = await startProgram({ args: ['--app=sheet'] })
  const there = await signIn(other)
  await there.getByRole('listitem').first().getByRole('button').first().click()
  await ready(there, 'مصنف')
  const rows = (page: typeof here) => shown(page, 'A1', 'A2', 'A3', 'A4', 'A5', 'A6')
  await poll(() => rows(there)).toEqual(['fig', 'kiwi', 'plum', 'date', 'lime', ''])

  // A record that one deletes comes back, whatever the other did to the list since.
  await ask(here, 'select', '3:3')
  await ask(here, 'cmd', 'remove', 'rows')
  await poll(() => rows(there)).toEqual(['fig', 'kiwi', 'date', 'lime', '', ''])
  await ask(there, 'select', 'A1')
  await ask(there, 'cmd', 'sort', true)
  // `fig` stays at the top and the rest is in descending order. The undo that follows must bring
  // back `plum` without taking back this sorting, which was the step of the other person.
  await poll(() => rows(here)).toEqual(['fig', 'lime', 'kiwi', 'date', '', ''])
  await here.keyboard.press('Control+z')
  for (const page of [here, there])
    await poll(() => rows(page)).toEqual(['fig', 'lime', 'plum', 'kiwi', 'date', ''])

  // With the server stopped neither page sees the other's entry in A2, so both write over the same
  // `kiwi` or `lime` and the clash appears when it returns.
  await server.stop('SIGTERM')
  for (const [page, text] of [
    [here, 'mine'],
    [there, 'his'],
  ] as const) {
    await ask(page, 'select', 'A2')
    await page.keyboard.type(`${text}\n`)
  }
  await server.start()
  const cards = [here, there].map(page => page.getByRole('alertdialog'))
  // Which of the two entries stands is not fixed, so the test reads the lost text from the cards
  // and derives the rest. Both people are shown the same one.
  const [lost, same] = await Promise.all(cards.map(card => card.getByRole('textbox').inputValue()))
  expect(same).toBe(lost)
  // If `mine` was lost, `his` is left in the cell, the first card belongs to the loser and the
  // second to the winner; otherwise the cards are swapped. The button differs between them, but
  // the loser's choice must reach both pages.
  const [left, loser, winner] = lost === 'mine' ? ['his', ...cards] : ['mine', ...cards.toReversed()]
  for (const page of [here, there]) await poll(() => shown(page, 'A2')).toEqual([left])
  await winner.getByRole('button', { name: 'استخدام هذا بدلًا منه' }).waitFor()
  await loser.getByRole('button', { name: 'إعادة ما حُذف' }).click()
  for (const page of [here, there]) await poll(() => shown(page, 'A2')).toEqual([lost])
})

test('a row that one deletes from a sorted list comes back to its old place once the other has taken the sorting back', async () => {
  await program.kill()
  await program.run(['--app=sheet'])
  const here = await signIn(program)
  await here.getByText('مصنف فارغ').click()
  await ready(here, 'مصنف')
  for (const [name, price] of Object.entries({ fig: 5, kiwi: 3, plum: 9, date: 1, lime: 7 })) {
    await here.keyboard.type(name)
    await here.keyboard.press('Tab')
    await here.keyboard.type(`${price}\n`)
  }
  await ask(here, 'select', 'D20')
  // These formulas in D20 to D22 show 9, 1 and 7, the prices of `plum`, `date` and `lime`. They
  // reveal whether references survive the steps below, not just whether the names return to their
  // rows.
  await here.keyboard.type('=B3\n=B4\n=B5\n')
  other ??= await startProgram({ args: ['--app=sheet'] })
  await other.kill()
  await other.run(['--app=sheet'])
  const there = await signIn(other)
  await there.getByRole('listitem').first().getByRole('button').first().click()
  await ready(there, 'مصنف')
  const state = async () => {
    // D19 is read too because removing a row above moves the formulas up by one. The empty cell
    // before them gives the double space, and `trim` drops an empty D22, so the expected texts
    // have the same shape in both situations.
    const seen = await Promise.all(
      [here, there].map(page => shown(page, 'A1', 'A2', 'A3', 'A4', 'A5', 'D19', 'D20', 'D21', 'D22')),
    )
    return seen.map(cells => cells.join(' ').trim())
  }
  const both = (text: string) => poll(state).toEqual([text, text])
  await both('fig kiwi plum date lime  9 1 7')

  await ask(there, 'select', 'B1')
  await ask(there, 'cmd', 'sort', true)
  await both('plum lime fig kiwi date  5 3 1')
  await ask(here, 'select', '1:1')
  // After sorting, row 1 is `plum`. The formulas move up but still show the prices of `fig`,
  // `kiwi` and `date`.
  await ask(here, 'cmd', 'remove', 'rows')
  await both('lime fig kiwi date  5 3 1')
  // This takes back the sorting while `plum` is gone: the formula that meant its price has nothing
  // to point to and shows `#REF!`. When the other side then undoes the removal, the row returns to
  // third place, not to the top where it was deleted, and the formula shows 9 again.
  await there.keyboard.press('Control+z')
  await both('fig kiwi date lime  #REF! 1 7')
  await here.keyboard.press('Control+z')
  await both('fig kiwi plum date lime  9 1 7')
})

test('two who add records at the same time go on in rows of their own, and a row that one deletes under the other comes back with his words', async () => {
  await program.kill()
  await program.run(['--app=sheet'])
  const here = await signIn(program)
  await here.getByText('مصنف فارغ').click()
  await ready(here, 'مصنف')
  await here.keyboard.type('oats\nrice\n')
  other ??= await startProgram({ args: ['--app=sheet'] })
  await other.kill()
  await other.run(['--app=sheet'])
  const there = await signIn(other)
  await there.getByRole('listitem').first().getByRole('button').first().click()
  await ready(there, 'مصنف')
  const pages = [here, there]
  const rows = async (page: typeof here) => {
    const cells = await shown(page, ...[1, 2, 3, 4, 5, 6].flatMap(r => [`A${r}`, `B${r}`]))
    // The cells come as one flat list, A1, B1, A2 and so on, so index 2 and 3 form the second row.
    // An empty price leaves a trailing space, as in `oats `.
    return [0, 2, 4, 6, 8, 10].map(i => `${cells[i]} ${cells[i + 1]}`)
  }
  await poll(() => rows(there)).toEqual(['oats ', 'rice ', ' ', ' ', ' ', ' '])

  for (const page of pages) await ask(page, 'select', 'A3')
  const add = async (page: typeof here, records: string[][]) => {
    for (const [name, price] of records) {
      // The delay between keys stretches the typing, so that the records of both people really
      // overlap, from the same free row A3 onwards.
      await page.keyboard.type(name, { delay: 80 })
      await page.keyboard.press('Tab')
      await page.keyboard.type(`${price}\n`, { delay: 80 })
    }
  }
  await Promise.all([
    add(here, [
      ['corn', '11'],
      ['beans', '12'],
    ]),
    add(there, [
      ['salt', '21'],
      ['flour', '22'],
    ]),
  ])
  const added = ['beans 12', 'corn 11', 'flour 22', 'salt 21']
  // Whose records come first is not fixed, so the rows are sorted before comparing. Name and price
  // are compared as one text: a price that landed beside another name would fail.
  for (const page of pages) await poll(async () => (await rows(page)).slice(2).sort()).toEqual(added)
  for (const page of pages) expect(await page.getByRole('alertdialog').count()).toBe(0)

  await ask(there, 'select', 'B1')
  // The entry in B1 is still open when the other person deletes its row. The rest of the typing
  // must not end up in `rice`, which has moved up to row 1.
  await there.keyboard.type('rolled an')
  await ask(here, 'select', '1:1')
  await ask(here, 'cmd', 'remove', 'rows')
  const card = there.getByRole('alertdialog')
  await card.waitFor()
  // Tab ends a cell: the words that follow go into the next one, and not to a button.
  await there.keyboard.type('d')
  await there.keyboard.press('Tab')
  await there.keyboard.type('very fine')
  expect((await rows(there))[0]).toBe('rice ')
  // Brings back the row with what was typed since: `rolled and` was ended by Tab, while `very
  // fine` is still open in the next cell until Enter.
  await card.getByRole('button', { name: 'إعادة ما حُذف' }).click()
  await there.keyboard.press('Enter')
  for (const page of pages)
    await poll(() => shown(page, 'A1', 'B1', 'C1', 'A2')).toEqual(['oats', 'rolled and', 'very fine', 'rice'])
})
