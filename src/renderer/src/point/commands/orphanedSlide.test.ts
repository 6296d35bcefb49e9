// @vitest-environment happy-dom
import { Editor } from '@tiptap/core'
import { createElement } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test, vi } from 'vitest'
import * as Y from 'yjs'
import { takeDelivery } from '../../../../common/sync'
import * as clipboard from '../../lib/clipboard'
import { registerDraft } from '../../lib/drafts'
import { orphansOf } from '../../lib/orphans'
import { type Cell, changeTable, type TableChange } from '../insert'
import { Deck, lettersBeforeCell, plainText, TYPING, textOf } from '../model'
import { NotesField } from '../stage/NotesField'
import { deckWith, el, slideOf } from '../testing/decks'
import { followLetters, lettersBefore, putCaret, textExtensions } from '../text'
import { LISTS } from '../workspace/lists'
import { changeAsked } from './askedElement'
import { Controller, type Host } from './controller'

// With `spy: true` the module keeps its real functions, each wrapped in a spy. The tests that cut
// and paste then put their own `writeClip` and `readClip` in place, so the clip stays in a
// variable and no system clipboard is needed.
vi.mock(import('../../lib/clipboard'), { spy: true })

/**
 * Sets up two devices on one talk: `here` is a full controller, whose user gets the offers, and
 * `there` is a bare deck on a document of its own. Nothing passes between them until `meet` is
 * called, so whatever a test does before that call happened without the other one knowing.
 */
function openTwo() {
  const { ydoc } = deckWith([
    slideOf('one'),
    slideOf('two', [el('box', { text: textOf(['A point']) })], { notes: 'Say it' }),
    slideOf('three'),
  ])
  // Just a user id and a document id, forced into the type. A command that reads anything else
  // from the host finds undefined here, so a test of such a command has to add it.
  const host = { session: { user: { id: 'me' } }, docId: 'talk' } as unknown as Host
  const here = new Controller(ydoc, host, LISTS)
  const there = new Deck(new Y.Doc())
  // Sends `there` what it lacks, then `here` what it lacks, by comparing state vectors. The order
  // matters: what `there` writes in answer to the first delivery still goes along with the second,
  // but what `here` writes in answer to the second reaches `there` at the next call. That is why
  // several tests call it twice before they compare both decks.
  const meet = () => {
    for (const [from, to] of [
      [ydoc, there.ydoc],
      [there.ydoc, ydoc],
    ])
      takeDelivery(to, { updates: [Y.encodeStateAsUpdate(from, Y.encodeStateVector(to))] }, 'server')
  }
  const orphans = orphansOf(ydoc)
  // A listener that does nothing stays subscribed until the test ends, as a notice on the screen
  // would. The tests themselves read the offers with `orphans.get()`.
  const stop = orphans.subscribe(() => undefined)
  // Registered as a hook and not written at the end of a test, so that both decks are closed also
  // when an expectation fails.
  onTestFinished(() => {
    stop()
    here.close()
    there.destroy()
  })
  // The document of `there` is empty up to here. This first exchange hands it the three slides;
  // without it there would be nothing for the other device to delete.
  meet()
  return { here, there, meet, orphans }
}

/** The keyboard goes into that cell of the table "table". */
function writeInCell(here: Controller, row: number, col: number) {
  // A plain element stands for the cell, since no table is drawn here. It has to be in the page to
  // take the focus, and a div takes it only with a `tabIndex`.
  const cell = document.body.appendChild(document.createElement('div'))
  onTestFinished(() => cell.remove())
  cell.tabIndex = 0
  cell.focus()
  // Row and column count from zero, so 1, 1 is the second cell of the second row. The element must
  // have the id "table".
  here.set({ tableCell: { el: 'table', row, col } })
}

/** The keyboard goes into the notes of the slide "two", or into its box. */
function writeIn(here: Controller, isNotes: boolean, caret: number) {
  const page = document.body.appendChild(document.createElement('div'))
  if (isNotes) {
    const root = createRoot(page)
    // `flushSync` makes React draw at once; otherwise the textarea might not be there yet for the
    // query in the next line.
    flushSync(() => root.render(createElement(NotesField, { deck: here.deck, slideId: 'two' })))
    const field = page.querySelector('textarea')!
    field.focus()
    field.setSelectionRange(caret, caret)
    return {
      stop: () => {
        root.unmount()
        page.remove()
      },
    }
  }
  // The box is opened in the controller first, then an editor is made from the text that the deck
  // holds by now, and handed over with `setTyping`. Bringing a line back goes through
  // `controller.typing` to place the caret in a box, so without that step it would have no editor
  // to put it in.
  here.edit('box')
  const content = here.deck.element('two', 'box')!.text
  const typing = new Editor({ element: page, extensions: textExtensions(), content })
  here.setTyping(typing)
  // Ties the open editor to the box, so that changes from the other device reach it while the user
  // stands in it. The function it returns ends this, and `stop` calls it before the page goes.
  const end = followLetters(typing, here.deck, 'two', 'box')
  typing.view.dom.focus()
  // Here the caret is a count of letters, with a line break as one, and not a position in the
  // editor's document. It is set after the focus, as for the notes above.
  putCaret(typing, caret)
  return {
    typing,
    stop: () => {
      end()
      page.remove()
    },
  }
}

test.each(['stays deleted', 'is undone by the other'])(
  'a slide deleted under the keyboard comes back with all that was typed; the deletion %s',
  how => {
    const { here, there, meet, orphans } = openTwo()
    here.goTo('two')
    here.edit('box')
    const typing = new Editor({
      extensions: textExtensions(),
      content: here.deck.element('two', 'box')!.text,
    })
    here.setTyping(typing)
    // Positions in the editor count the opening of the paragraph, too: 1 is before the first
    // letter, so 8 is behind the seven letters of "A point". The offer below therefore names 7 as
    // its caret.
    typing.commands.setTextSelection(8)
    there.remove(['two'])
    meet()
    // The user is moved to the slide behind the deleted one, so the offer is the one way back to
    // his words.
    expect([here.state.currentId, here.deck.ids()]).toEqual(['three', ['one', 'three']])
    const [{ text, caret, putBack }] = orphans.get()
    expect([text, caret]).toEqual(['A point', 7])
    // When the other undoes his deletion, the slide already stands again as `putBack` is called.
    // The words must then go into that slide: the list of ids below would show a second one.
    if (how !== 'stays deleted') there.undo.undo()
    meet()
    putBack!('A point, and more')
    meet()
    expect([here.state.currentId, here.state.editingId]).toEqual(['two', 'box'])
    for (const deck of [here.deck, there]) {
      expect(deck.ids()).toEqual(['one', 'two', 'three'])
      expect([plainText(deck.element('two', 'box')?.text), deck.slide('two')?.notes]).toEqual([
        'A point, and more',
        'Say it',
      ])
    }
  },
)

test.each(['a box', 'a slide'])(
  'what a dialog was asked about is there again with the answer at a press when another deletes %s meanwhile',
  what => {
    const { here, there, meet, orphans } = openTwo()
    here.goTo('two')
    const { slide, slides } = here
    // Holds the slide and the box as they were when the dialog opened. Both are stale once the
    // deletion arrives, and `changeAsked` has to cope with a target that the deck no longer has.
    const asked = { slide: slide!, slides, el: slide!.els[0] }
    if (what === 'a slide') there.remove(['two'])
    else there.removeEls('two', ['box'])
    meet()
    changeAsked(here, asked, () => ({ alt: 'Pupils by year' }))
    // The last offer is the one that carries the answer of the dialog; the deletion of the slide
    // under the user can have left one before it.
    orphans.get().at(-1)!.putBack!('')
    meet()
    // This time the undo comes after the slide or box was put back. It must neither add a second
    // one nor lay the old state over the new `alt`.
    there.undo.undo()
    meet()
    expect([here.state.currentId, here.state.selected]).toEqual(['two', ['box']])
    for (const deck of [here.deck, there]) {
      expect(deck.ids()).toEqual(['one', 'two', 'three'])
      expect(deck.slide('two')!.els).toMatchObject([{ id: 'box', alt: 'Pupils by year' }])
    }
  },
)

test('a slide that one brings back stands where the other removed it, who had moved others before', () => {
  const { here, there, meet, orphans } = openTwo()
  here.goTo('three')
  // The order on the other device is two, one, three when "three" goes, and `here` knows nothing
  // of the move yet. The slide has to return to the end of that new order, and the move has to
  // stay.
  there.move('two', 0)
  there.remove(['three'])
  meet()
  orphans.get()[0].putBack!('')
  meet()
  for (const deck of [here.deck, there]) expect(deck.ids()).toEqual(['two', 'one', 'three'])
})

test('a box that another device deletes and brings back keeps what was written in it meanwhile', () => {
  const { here, there, meet, orphans } = openTwo()
  here.goTo('two')
  // Written before any exchange, so the other deletes the box and brings it back without having
  // seen these words. Both of his steps arrive at once, which leaves the box standing: there is
  // nothing to offer, and the words must not be lost to the older text that his undo restored.
  here.deck.updateEl('two', 'box', { text: textOf(['A point, and more']) }, TYPING)
  there.removeEls('two', ['box'])
  there.undo.undo()
  meet()
  meet()
  for (const deck of [here.deck, there])
    expect(plainText(deck.element('two', 'box')?.text)).toBe('A point, and more')
  expect(orphans.get()).toHaveLength(0)
})

test.each(['box', 'table'])('a dose that was corrected in a %s stands once that comes back', what => {
  const { here, there, meet } = openTwo()
  here.deck.addEl('two', el('table', { kind: 'table', table: { rows: [['Dose', 'x']] } }))
  const write = (text: string) =>
    what === 'box'
      ? here.deck.updateEl('two', what, { text: textOf(['Dose', text]) }, TYPING)
      : here.deck.updateEl('two', what, { table: { rows: [['Dose', text]] } }, TYPING)
  // The first two ranges are known to both sides before the last is written. All three share
  // digits, so letters of an earlier one left beside the last would give another dose, and the
  // exact comparison at the end would show it.
  for (const text of ['5-10 mg', '25-100 mg']) {
    write(text)
    meet()
    meet()
  }
  // Not exchanged before the deletion and its undo, so the other side brings back "25-100 mg"
  // while the correction is still on its way.
  write('50-100 mg')
  there.removeEls('two', [what])
  there.undo.undo()
  meet()
  meet()
  for (const deck of [here.deck, there]) {
    const { text, table } = deck.element('two', what)!
    // A table gives its first row; a box has no table, so its text is split into lines. Both come
    // to the same two strings.
    expect(table?.rows[0] ?? plainText(text).split('\n')).toEqual(['Dose', '50-100 mg'])
  }
})

test('a box that stands since others wrote in it keeps their words when its deletion is undone', () => {
  const { here, there, meet } = openTwo()
  here.deck.updateEl('two', 'box', { text: textOf(['A point, and more']) }, TYPING)
  // Has the deck write what was typed before the deletion is made. The box then stands on both
  // sides without any undo, as the first comparison shows, and the later undo must not put the
  // older "A point" over the longer text.
  here.deck.writeTyped()
  there.removeEls('two', ['box'])
  const words = () => [here.deck, there].map(deck => plainText(deck.element('two', 'box')?.text))
  meet()
  meet()
  expect(words()).toEqual(Array(2).fill('A point, and more'))
  there.undo.undo()
  meet()
  meet()
  expect(words()).toEqual(Array(2).fill('A point, and more'))
})

test('whoever writes in the notes of a slide that comes back goes on there, whatever box was open', () => {
  const { here, there, meet, orphans } = openTwo()
  here.goTo('two')
  // A box is left open on purpose while the keyboard is in the notes. What counts is where the
  // user writes: after `putBack` the same textarea has the focus again and no box is being edited.
  here.edit('box')
  const page = document.body.appendChild(document.createElement('div'))
  const root = createRoot(page)
  flushSync(() => root.render(createElement(NotesField, { deck: here.deck, slideId: 'two' })))
  onTestFinished(() => {
    root.unmount()
    page.remove()
  })
  const field = page.querySelector('textarea')!
  field.focus()
  there.remove(['two'])
  meet()
  field.blur() // the card has the keyboard
  orphans.get()[0].putBack!('Say it now')
  expect([document.activeElement, here.state.editingId]).toEqual([field, null])
  expect(here.deck.slide('two')?.notes).toBe('Say it now')
})

test.each([
  ['adds one before it', (deck: Deck) => deck.put(slideOf('new'), 0), ['new', 'one', 'two', 'three']],
  ['deletes the one before it', (deck: Deck) => deck.remove(['one']), ['two', 'three']],
  ['moves the one behind it', (deck: Deck) => deck.move('three', 0), ['three', 'one', 'two']],
])('a deleted slide comes back to its place when the other also %s', (_how, change, order) => {
  const { here, there, meet, orphans } = openTwo()
  // The user wrote on this slide but stands on another when it goes, so the offer comes from what
  // he wrote and not from where he is.
  here.deck.updateEl('two', 'box', { text: textOf(['A point, and more']) }, TYPING)
  here.goTo('three')
  there.remove(['two'])
  // Done after the removal and before the exchange, so both changes arrive together. The place
  // can't be a remembered number: with "three" moved to the front, "two" was at index 1 and has to
  // come back at index 2, behind "one".
  change(there)
  meet()
  orphans.get()[0].putBack!('')
  meet()
  expect([here.deck, there].map(deck => deck.ids())).toEqual([order, order])
})

test.each([
  ['box', 'stays deleted'],
  ['box', 'is undone by the other'],
  ['table', 'stays deleted'],
  ['table', 'is undone by the other'],
])(
  'a %s deleted under the keyboard comes back with the words that the other had not seen; the deletion %s',
  (what, how) => {
    const { here, there, meet, orphans } = openTwo()
    here.goTo('two')
    const rows = [
      ['Hall', 'Use'],
      ['North', 'Meeting'],
    ]
    if (what === 'table') here.deck.addEl('two', el('table', { kind: 'table', table: { rows } }))
    meet()
    here.edit(what)
    const words = 'Meeting rooms and halls'
    // The two kinds differ in what takes the keyboard: a focused cell with its row and column in
    // the state, or an editor set as the one being typed in. In both the words are written after
    // the last exchange, so the other has not seen them.
    if (what === 'table') {
      writeInCell(here, 1, 1)
      here.deck.updateEl('two', 'table', { table: { rows: [rows[0], ['North', words]] } }, TYPING)
    } else {
      here.deck.updateEl('two', 'box', { text: textOf([words]) }, TYPING)
      here.setTyping(new Editor({ extensions: textExtensions(), content: textOf([words]) }))
    }
    there.removeEls('two', [what])
    meet()
    // The slide is still there, so the user stays on it, but the box he had open is closed.
    expect([here.state.currentId, here.state.editingId]).toEqual(['two', null])
    expect(orphans.get().map(({ text }) => text)).toEqual([words])
    // The undo brings back the version that the other knew. `putBack` then has to write the newer
    // words into it and not add a second box or table.
    if (how !== 'stays deleted') there.undo.undo()
    meet()
    orphans.get()[0].putBack!(words)
    meet()
    expect(here.state.editingId).toBe(what)
    for (const deck of [here.deck, there]) {
      const { text, table } = deck.element('two', what)!
      expect(table ? table.rows : plainText(text)).toEqual(table ? [rows[0], ['North', words]] : words)
    }
  },
)

test('a comment in the making goes on in the notice when its slide is deleted, and comes back with it', () => {
  const { here, there, meet, orphans } = openTwo()
  here.goTo('two')
  const field = document.body.appendChild(document.createElement('textarea'))
  onTestFinished(() => field.remove())
  let kept = ''
  const write = (text: string) => {
    kept = text
  }
  // The draft lives outside the deck, and `write` is its one way out. `kept` shows what has
  // arrived there, first from typing in the notice and then from putting it back.
  registerDraft(field, { box: 'comment:two', write })
  // Setting the value by script leaves the caret at the end, behind 11 letters, which is the caret
  // that the offer has to give.
  field.value = 'Are these f'
  field.focus()
  there.remove(['two'])
  meet()
  const [{ text, caret, onType, putBack }] = orphans.get()
  expect([text, caret]).toEqual(['Are these f', 11])
  onType!('Are these fig')
  expect(kept).toBe('Are these fig')
  putBack!('Are these figures final?')
  expect([kept, here.state.currentId, here.state.panel]).toEqual([
    'Are these figures final?',
    'two',
    'comments',
  ])
})

test.each([
  ['row', 'stays deleted'],
  ['row', 'is undone by the other'],
  ['row', 'is followed by a new row'],
  ['row', 'is followed by another'],
  ['row', 'is followed by a new row above'],
  ['column', 'is followed by a new row above'],
  ['row', 'comes with a column of his'],
  ['column', 'comes with a row of his'],
  ['column', 'stays deleted'],
  ['column', 'is undone by the other'],
])(
  'a %s deleted under the keyboard leaves no letters in other cells, and comes back; the deletion %s',
  (line, how) => {
    const { here, there, meet, orphans } = openTwo()
    const rows = [
      ['Hall', 'Use', 'Seats'],
      ['North', 'Meet', '20'],
      ['South', 'Talks', '90'],
    ]
    const table = (deck: Deck) => deck.element('two', 'table')!.table!.rows
    here.goTo('two')
    here.deck.addEl('two', el('table', { kind: 'table', table: { rows } }))
    // Writes the middle cell as typing would, with the caret behind its last letter. The caret
    // counts through the whole table, so the letters before the cell are added to the length of
    // the text. `with` copies, so `rows` stays as it was.
    const type = (text: string) => {
      const typed = rows.with(1, ['North', text, '20'])
      here.deck.updateEl(
        'two',
        'table',
        { table: { rows: typed } },
        TYPING,
        lettersBeforeCell(typed, 1, 1) + text.length,
      )
      return typed
    }
    // The other knows the cell as "Meeti"; the rest of "Meetings" follows after the exchange. His
    // deletion thus meets letters that were added within a word he had seen.
    type('Meeti')
    meet()
    here.edit('table')
    writeInCell(here, 1, 1)
    const whole = type('Meetings')
    // What the other has after his deletion: without the row, the rows of "Hall" and "South" are
    // left; without the column, each row keeps two cells. A row of his own, added to a table that
    // has lost a column, is therefore two cells wide.
    let left = line === 'row' ? rows.toSpliced(1, 1) : rows.map(cells => cells.toSpliced(1, 1))
    if (how === 'comes with a column of his') left = left.map(cells => ['', ...cells])
    if (how === 'comes with a row of his') left = [['', ''], ...left]
    const press = (change: TableChange, at: Cell) =>
      there.updateEl('two', 'table', changeTable(there.element('two', 'table')!, change, at)!)
    // His own column or row is added first, then the deletion follows at row 1, column 1. The
    // index still fits, since the new line lies across the one that goes: a column in front does
    // not shift the rows, nor a row on top the columns.
    if (how.startsWith('comes')) press(line === 'row' ? 'colBefore' : 'rowAbove', { row: 0, col: 0 })
    if (how.startsWith('comes')) press(line === 'row' ? 'delRow' : 'delCol', { row: 1, col: 1 })
    else there.updateEl('two', 'table', { table: { rows: left } })
    meet()
    meet()
    // Two exchanges let the answers of both sides arrive. The late letters "ngs" must be in none
    // of the cells that are left, where a merge by position could have put them.
    expect([here.deck, there].map(table)).toEqual([left, left])
    expect([here.state.editingId, ...orphans.get().map(({ text }) => text)]).toEqual([null, 'Meetings'])
    const change = (rows: string[][]) => there.updateEl('two', 'table', { table: { rows } })
    let expected = whole
    if (how === 'comes with a column of his') expected = whole.map(cells => ['', ...cells])
    if (how === 'comes with a row of his') expected = [['', '', ''], ...whole]
    if (how.startsWith('is undone')) there.undo.undo()
    if (how.endsWith('new row')) {
      change([...left, ['West', 'Tea', '5']])
      expected = [...whole, ['West', 'Tea', '5']]
    }
    if (how.endsWith('above')) {
      // The new row is as wide as the table is at the time. With a column gone it is cut to two
      // cells, an empty one and "West". When the deleted column returns at index 1, this row gets
      // an empty cell there, so "West" ends up third.
      const above = ['', 'West', '5']
      change([above.slice(0, left[0].length), ...left])
      expected = [line === 'row' ? above : ['', '', 'West'], ...whole]
    }
    if (how.endsWith('another')) {
      // He goes on to delete the row of "South" as well. `putBack` returns just the row the user
      // wrote in, so the first two rows are expected and the third stays deleted.
      change(left.slice(0, 1))
      expected = whole.slice(0, 2)
    }
    meet()
    orphans.get()[0].putBack!('Meetings')
    meet()
    expect([here.deck, there].map(table)).toEqual([expected, expected])
    if (how !== 'stays deleted') return
    // It is no other one to him who deleted it.
    const steps: [Deck, string[][]][] = [
      [there, whole],
      [here.deck, left],
    ]
    for (const [deck, now] of steps) {
      deck.undo.undo()
      meet()
      expect([here.deck, there].map(table)).toEqual([now, now])
    }
  },
)

test.each(['row', 'column'])(
  'words in a table go to the user wherever he is when another, who had not seen them, deletes their %s',
  line => {
    const { here, there, meet, orphans } = openTwo()
    const rows = [
      ['Hall', 'Use', 'Seats'],
      ['North', 'Meet', '20'],
      ['South', 'Talks', '90'],
    ]
    here.deck.addEl('two', el('table', { kind: 'table', table: { rows } }))
    meet()
    const typed = rows.with(1, ['North', 'Meetings', '20'])
    // The 8 is the length of "Meetings", so the caret is at the end of that cell. The table is
    // never opened here, and that is why the offer has no caret and nothing is being edited after
    // `putBack`.
    here.deck.updateEl('two', 'table', { table: { rows: typed } }, TYPING, lettersBeforeCell(typed, 1, 1) + 8)
    const left = line === 'row' ? rows.toSpliced(1, 1) : rows.map(cells => cells.toSpliced(1, 1))
    there.updateEl('two', 'table', { table: { rows: left } })
    const tables = () => [here.deck, there].map(deck => deck.element('two', 'table')!.table!.rows)
    meet()
    meet()
    expect(tables()).toEqual([left, left])
    expect(orphans.get().map(({ text, caret }) => [text, caret])).toEqual([['Meetings', undefined]])
    orphans.get()[0].putBack!('Meetings, too')
    meet()
    const whole = rows.with(1, ['North', 'Meetings, too', '20'])
    expect(tables()).toEqual([whole, whole])
    expect(here.state.editingId).toBe(null)
  },
)

test.each([
  ['row', 'stays deleted'],
  ['row', 'is undone by the other'],
  ['column', 'stays deleted'],
  ['column', 'is undone by the other'],
])('all that was written in the cells of a %s comes back in one press; the deletion %s', (line, how) => {
  const { here, there, meet, orphans } = openTwo()
  const rows = [
    ['Drug', 'Dose', 'Times'],
    ['Enalapril', '25-100', '2'],
    ['Atenolol', '50', '1'],
  ]
  here.deck.addEl('two', el('table', { kind: 'table', table: { rows } }))
  meet()
  let written = rows
  const cells = [0, 1, 2].map(i => (line === 'row' ? [1, i] : [i, 1]))
  for (const [row, col] of cells) {
    // Replaces the first two characters and adds a mark at the end, so that the old and new texts
    // overlap: "25-100" becomes "50-100!", "Enalapril" becomes "50alapril!", and "2", which has
    // nothing behind its second place, becomes "50!".
    const text = `50${rows[row][col].slice(2)}!`
    // Builds on the result of the round before, so the last write holds the new words of all three
    // cells.
    written = written.with(row, written[row].with(col, text))
    const caret = lettersBeforeCell(written, row, col) + text.length
    here.deck.updateEl('two', 'table', { table: { rows: written } }, TYPING, caret)
  }
  const press = line === 'row' ? 'delRow' : 'delCol'
  there.updateEl('two', 'table', changeTable(there.element('two', 'table')!, press, { row: 1, col: 1 })!)
  if (how !== 'stays deleted') there.undo.undo()
  meet()
  meet()
  // Three cells were written but one offer is expected, and one press with its own text has to
  // bring back the words of all of them.
  const [{ text, putBack }, ...more] = orphans.get()
  expect(more).toEqual([])
  putBack!(text!)
  meet()
  for (const deck of [here.deck, there]) expect(deck.element('two', 'table')!.table!.rows).toEqual(written)
})

test.each([
  ['who typed', 2, 1],
  ['who deleted', 1, 2],
])(
  'a table is as high as before when a deleted row comes back: the record of him %s holds',
  (_who, own, others) => {
    const { here, there, meet, orphans } = openTwo()
    // When two devices set the same key of a Yjs map without knowing of each other, the one with
    // the higher client id wins. Fixing the ids to 2 and 1, then to 1 and 2, has each side win
    // once; with random ids, the case covered would change from run to run.
    here.deck.ydoc.clientID = own
    there.ydoc.clientID = others
    const rows = [['Hall'], ['North']]
    here.deck.addEl('two', el('table', { kind: 'table', h: 100, table: { rows } }))
    meet()
    here.deck.updateEl('two', 'table', { table: { rows: [['Hall'], ['North gate']] } }, TYPING)
    here.deck.writeTyped()
    there.updateEl('two', 'table', changeTable(there.element('two', 'table')!, 'delRow', { row: 1, col: 0 })!)
    meet()
    meet()
    orphans.get()[0].putBack!('North gate')
    meet()
    for (const deck of [here.deck, there])
      expect(deck.element('two', 'table')).toMatchObject({
        h: 100,
        table: { rows: [['Hall'], ['North gate']] },
      })
  },
)

test.each(['at once', 'from the server, when he is back'])(
  'a row is offered also where nobody had typed in the table, and another row is no news; he hears of it %s',
  how => {
    // The user stands in row 1, "North". When that goes, he is offered it although he typed
    // nothing; when row 2 goes, he gets no offer. The optional call below is for that second
    // round.
    for (const row of [1, 2]) {
      const { here, there, meet, orphans } = openTwo()
      const rows = [['Hall'], ['North'], ['South']]
      here.goTo('two')
      here.deck.addEl('two', el('table', { kind: 'table', table: { rows } }))
      meet()
      here.edit('table')
      writeInCell(here, 1, 0)
      const left = rows.toSpliced(row, 1)
      there.updateEl('two', 'table', { table: { rows: left } })
      if (how !== 'at once') {
        // The server's copy is built from the other's whole state and delivered in one piece, as
        // to a device that was away, and not as the small difference that `meet` sends.
        const server = new Y.Doc()
        Y.applyUpdate(server, Y.encodeStateAsUpdate(there.ydoc))
        takeDelivery(here.deck.ydoc, { updates: [Y.encodeStateAsUpdate(server)] }, 'server')
      }
      meet()
      expect(orphans.get().map(({ text }) => text)).toEqual(row === 1 ? ['North'] : [])
      orphans.get()[0]?.putBack?.('North')
      expect(here.deck.element('two', 'table')!.table!.rows).toEqual(row === 1 ? rows : left)
    }
  },
)

test('a slide that the user deletes himself, or that others move, is no news', () => {
  const { here, there, meet, orphans } = openTwo()
  here.goTo('two')
  // Two changes that must stay silent follow each other: a move by the other, which leaves the
  // slide in the deck, and a removal by the user himself, of which he needs no word.
  there.move('two', 0)
  meet()
  here.deck.remove(['two'])
  meet()
  expect(orphans.get()).toEqual([])
})

test.each([
  ['two', 'A point'],
  ['three', '3'],
])(
  'the slide "%s" that others delete is named to whoever was on it, since another stands there',
  (id, name) => {
    const { here, there, meet, orphans } = openTwo()
    here.goTo(id)
    there.remove([id])
    meet()
    // The slide with text is named by its words, and "three", which was made without any, by its
    // number in the deck.
    expect(orphans.get().map(({ message }) => message.includes(name))).toEqual([true])
  },
)

test.each(['slide', 'box'])(
  'a %s in which the user wrote is offered to him wherever he is, unless he who deleted it had seen that',
  what => {
    for (const isSeen of [false, true]) {
      const { here, there, meet, orphans } = openTwo()
      here.goTo('two')
      here.deck.updateEl('two', 'box', { text: textOf(['A point, and more']) }, TYPING)
      here.goTo('one')
      // The one difference between the two rounds. After this exchange the other has the words in
      // front of him when he deletes, so the deletion stands without an offer.
      if (isSeen) meet()
      if (what === 'slide') there.remove(['two'])
      else there.removeEls('two', ['box'])
      meet()
      if (isSeen) {
        expect(orphans.get()).toEqual([])
        continue
      }
      const [{ message, caret, putBack }] = orphans.get()
      // The user is on slide "one" by now. The message therefore quotes the words so that he knows
      // which ones are meant, and there is no caret to return to.
      expect([message.includes('A point, and more'), caret]).toEqual([true, undefined])
      putBack!('')
      meet()
      for (const deck of [here.deck, there]) {
        expect(deck.ids()).toEqual(['one', 'two', 'three'])
        expect(plainText(deck.element('two', 'box')?.text)).toBe('A point, and more')
      }
    }
  },
)

test.each(['at once', 'while he is away'])(
  'whoever writes on a slide that another cuts and pastes goes on there; both arrive %s',
  async how => {
    const {
      here,
      there: { ydoc },
      meet,
      orphans,
    } = openTwo()
    const host = { session: { user: { id: 'me' } }, docId: 'talk' } as unknown as Host
    const other = new Controller(ydoc, host, LISTS)
    onTestFinished(() => other.close())
    const isAway = how !== 'at once'
    here.goTo('two')
    here.edit('box')
    const open = () => {
      const text = here.deck.element('two', 'box')!.text
      const typing = new Editor({ extensions: textExtensions(), content: text })
      here.setTyping(typing)
      return typing
    }
    const typing = open()
    const stop = followLetters(typing, here.deck, 'two', 'box')
    // Writes to the deck and sets the editor's caret to match; the editor counts one more for the
    // opening of the paragraph. For "A fine point" and 6 both stand behind "A fine".
    const write = (words: string, caret: number) => {
      here.deck.updateEl('two', 'box', { text: textOf([words]) }, TYPING, caret)
      typing.commands.setTextSelection(caret + 1)
    }
    write('A fine point', 6)
    other.goTo('two')
    let clip: Parameters<typeof clipboard.writeClip>[0]
    // Keeps what was written without waiting for it, since it can be a promise; `readClip` below
    // awaits it when the paste asks for it.
    vi.spyOn(clipboard, 'writeClip').mockImplementation(async written => {
      clip = written
    })
    vi.spyOn(clipboard, 'readClip').mockImplementation(async () => (await clip)!)
    // The cut is made before "fine" has reached the other device, so his clip holds the older
    // text. If both are connected, the deletion is exchanged now and the words are offered; if
    // not, cut and paste arrive together later.
    other.cmd.cutSlide()
    if (!isAway) {
      meet()
      expect(orphans.get().map(({ text, caret }) => [text, caret])).toEqual([['A fine point', 6]])
    }
    other.goTo('three')
    await other.cmd.paste()
    const pasted = `${plainText(other.deck.element('two', 'box')!.text)}!`
    // The other writes in the pasted slide as well. The final text has to hold the letters of
    // both: "fine" or "finer" from one side and the exclamation mark from the other.
    other.deck.updateEl('two', 'box', { text: textOf([pasted]) }, TYPING, pasted.length)
    const isBack = vi.fn()
    if (!isAway) orphans.get()[0].whenBack!(isBack)
    meet()
    await Promise.resolve()
    if (!isAway) {
      await vi.waitFor(() => expect(isBack).toHaveBeenCalled())
      orphans.get()[0].putBack!('A finer point', 7)
    } else
      expect([orphans.get(), typing.getText(), typing.state.selection.head]).toEqual([[], 'A fine point!', 7])
    stop()
    meet()
    expect([here.state.currentId, here.state.editingId]).toEqual(['two', 'box'])
    const words = isAway ? 'A fine point!' : 'A finer point!'
    for (const deck of [here.deck, other.deck]) {
      expect(deck.ids()).toEqual(['one', 'three', 'two'])
      expect(plainText(deck.element('two', 'box')?.text)).toBe(words)
    }
    // Takes back all that the other did, down to his cut. The slide must be there once and still
    // hold the user's words; its place may differ, so the ids are sorted before they are compared.
    while (other.deck.undo.canUndo()) other.deck.undo.undo()
    meet()
    for (const deck of [here.deck, other.deck]) {
      expect(deck.ids().toSorted()).toEqual(['one', 'three', 'two'])
      expect(plainText(deck.element('two', 'box')?.text)).toContain(isAway ? 'fine' : 'finer')
    }
  },
)

test.each(['two', 'three'])(
  'whoever writes in a box that another cuts and pastes on slide %s goes on there',
  async to => {
    const { here, there, meet, orphans } = openTwo()
    const host = { session: { user: { id: 'me' } }, docId: 'talk' } as unknown as Host
    const other = new Controller(there.ydoc, host, LISTS)
    onTestFinished(() => other.close())
    here.goTo('two')
    here.edit('box')
    const open = () => {
      const content = here.deck.element(here.state.currentId, 'box')!.text
      here.setTyping(new Editor({ extensions: textExtensions(), content }))
    }
    open()
    let clip: Parameters<typeof clipboard.writeClip>[0]
    vi.spyOn(clipboard, 'writeClip').mockImplementation(async written => {
      clip = written
    })
    vi.spyOn(clipboard, 'readClip').mockImplementation(async () => (await clip)!)
    other.goTo('two')
    other.select(['box'])
    other.cmd.cut()
    meet()
    const [{ text, whenBack, putBack }] = orphans.get()
    expect(text).toBe('A point')
    const isBack = vi.fn()
    // `whenBack` is set while the box is gone and has to fire once the paste arrives. It is
    // awaited, as the call can come later than the delivery itself.
    whenBack!(isBack)
    other.goTo(to)
    await other.cmd.paste()
    meet()
    await vi.waitFor(() => expect(isBack).toHaveBeenCalled())
    putBack!('A point, and more')
    meet()
    expect([here.state.currentId, here.state.editingId]).toEqual([to, 'box'])
    // Lists the boxes of the whole deck with their slides. A single entry proves that `putBack`
    // wrote into the pasted box, on whichever slide it is now, and left no copy on the old one.
    for (const deck of [here.deck, other.deck])
      expect(deck.all().flatMap(({ id, els }) => els.map(({ text }) => [id, plainText(text)]))).toEqual([
        [to, 'A point, and more'],
      ])
  },
)

test.each([
  ['the box', 'stays deleted', ['x'], 'tea\nsugarx\ncoffee'],
  ['the notes', 'stays deleted', ['x'], 'tea\nsugarx\ncoffee'],
  ['the box', 'is undone by the other', ['x'], 'tea\nsugar\ncoffee'],
  ['the notes', 'is undone by the other', ['x'], 'tea\nsugar\ncoffee'],
  ['the box', 'stays deleted', ['ArrowUp', 'x'], 'tea\ncoffee'],
  ['the last line of the box', 'stays deleted', ['x'], 'tea\ncoffee\nsugarx'],
])(
  'whoever stands in a line of %s that another deletes has it from a card when he types; it %s',
  (what, how, keys, words) => {
    const { here, there, meet, orphans } = openTwo()
    const isNotes = what === 'the notes'
    const lines = what.includes('last') ? ['tea', 'coffee', 'sugar'] : ['tea', 'sugar', 'coffee']
    const write = (deck: Deck, text: string[]) =>
      isNotes
        ? deck.setSlide('two', { notes: text.join('\n') }, TYPING, 0)
        : deck.updateEl('two', 'box', { text: textOf(text) }, TYPING, 0)
    const read = (deck: Deck) =>
      isNotes ? deck.slide('two')!.notes : plainText(deck.element('two', 'box')?.text)
    write(there, lines)
    meet()
    // Ends the undo step that holds the writing of the three lines. Without it the deletion, made
    // right after, could join that step, and the undo below would take back the lines as well.
    there.undo.stopCapturing()
    here.goTo('two')
    // Behind the last letter of "sugar": 4 letters before the word and 5 in it make 9, and 16
    // where it is the last line, after "tea" and "coffee".
    const caret = lines.join('\n').indexOf('sugar') + 'sugar'.length
    const { typing, stop } = writeIn(here, isNotes, caret)
    write(there, ['tea', 'coffee'])
    meet()
    // The line is gone but no card has come, for the user wrote nothing in it. He is asked at his
    // next key.
    expect([orphans.get(), read(here.deck)]).toEqual([[], 'tea\ncoffee'])
    if (how !== 'stays deleted') there.undo.undo()
    meet()
    const { activeElement } = document
    // These keys type nothing by themselves; they show what the first key sets off. A letter
    // brings the card, or, if the line stands again, moves the caret back into it. An arrow first
    // means that he has moved on, so the letter after it brings no card.
    for (const key of keys) activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
    const [card] = orphans.get()
    expect(!!card).toBe(words.includes('sugarx'))
    if (typing && how !== 'stays deleted')
      expect(lettersBefore(typing.state.doc, typing.state.selection.head)).toBe(caret)
    if (card) {
      const field = document.activeElement as HTMLElement
      // Takes the focus away, as a card would, so that the check after `putBack` proves that the
      // keyboard was really given back.
      field.blur() // the card had the keyboard
      card.putBack!(`${card.text}x`, card.caret! + 1)
      expect(document.activeElement).toBe(field)
    }
    meet()
    for (const deck of [here.deck, there]) expect(read(deck)).toBe(words)
    stop()
  },
)

test.each([
  ['one of its lines', 'tea\nsugar\ncoffee', 'tea\ncoffee'],
  ['the words of a line', 'tea\nsugar\ncoffee', 'tea\n\ncoffee'],
  ['all of them', 'sugar', ''],
])(
  'whoever has written in the notes has it from a card at once when another deletes %s',
  (_name, words, left) => {
    const { here, there, meet, orphans } = openTwo()
    const caret = words.indexOf('sugar') + 'sugar'.length
    there.setSlide('two', { notes: words.replace('sugar', 'su') }, TYPING, 0)
    meet()
    here.goTo('two')
    const page = document.body.appendChild(document.createElement('div'))
    const root = createRoot(page)
    flushSync(() => root.render(createElement(NotesField, { deck: here.deck, slideId: 'two' })))
    const field = page.querySelector('textarea')!
    // The other wrote "su" and the user completes it to "sugar", which makes the line his. That it
    // is exchanged before the deletion does not matter here: he stands in it and has just written,
    // so the card comes without a key.
    here.deck.setSlide('two', { notes: words }, TYPING, caret)
    field.focus()
    field.setSelectionRange(caret, caret)
    meet()
    // In the second case the words go but their empty line stays. "sugars" has to fill that line:
    // a new one would leave an empty line too many. Notes with nothing left in them are set to
    // null.
    there.setSlide('two', { notes: left || null }, TYPING, 0)
    meet()
    const [card] = orphans.get()
    expect(card?.text).toBe('sugar')
    card.putBack!('sugars', 6)
    meet()
    for (const deck of [here.deck, there])
      expect(deck.slide('two')!.notes).toBe(words.replace('sugar', 'sugars'))
    root.unmount()
    page.remove()
  },
)

test.each([
  ['has just written in a line is told', 'sugar'],
  ['only stands in a line goes on there', 'su'],
])('whoever %s when another writes something else in its place', (_who, known) => {
  const { here, there, meet, orphans } = openTwo()
  const write = (deck: Deck, line: string) =>
    deck.setSlide('two', { notes: `tea\n${line}\ncoffee` }, TYPING, 'tea\n'.length + line.length)
  write(there, 'su')
  meet()
  here.goTo('two')
  // Only in the first case does the user write, which makes the line his own. In the second he
  // just stands in "su", and replacing it gives no offer. Either way "honey" stays in the notes.
  if (known !== 'su') write(here.deck, known)
  meet()
  const { stop } = writeIn(here, true, 'tea\n'.length + known.length)
  write(there, 'honey')
  meet()
  expect(orphans.get().map(({ text }) => text)).toEqual(known === 'su' ? [] : [known])
  expect(here.deck.slide('two')!.notes).toBe('tea\nhoney\ncoffee')
  stop()
})

test.each([
  ['the line', 'tea\nquarterly results\ncoffee', 'tea\nQUARTERLY RESULTS\ncoffee'],
  ['all lines', 'tea\nquarterly results\ncoffee', 'TEA\nQUARTERLY RESULTS\nCOFFEE'],
])(
  'whoever has just written in a line of a box goes on in it when another gives %s capitals',
  (_what, known, written) => {
    const { here, there, meet, orphans } = openTwo()
    const write = (deck: Deck, text: string) =>
      deck.updateEl('two', 'box', { text: textOf(text.split('\n')) }, TYPING, 0)
    // The other starts the line with "quarterly" and the user adds " results", so he counts as
    // having written in it. A change to capitals keeps the number of letters, so the caret has to
    // stay at 21: 4 for "tea" and its break, 17 for the line.
    write(there, known.replace(' results', ''))
    meet()
    here.goTo('two')
    write(here.deck, known)
    meet()
    const caret = known.indexOf('\ncoffee')
    const { typing, stop } = writeIn(here, false, caret)
    write(there, written)
    meet()
    expect([orphans.get(), lettersBefore(typing!.state.doc, typing!.state.selection.head)]).toEqual([
      [],
      caret,
    ])
    stop()
  },
)

test.each([
  ['writes something else in it', ['Cairo', 'Tea'], ['Juice']],
  ['empties it', ['Cairo', ''], ['Juice']],
  ['gives them capitals', ['Cairo', 'jUICE'], []],
  ['writes something else in it, beside a longer word', ['Juices', 'Tea'], ['Juice']],
  ['moves the words to another', ['Juice', ''], []],
  ['writes in another', ['Cairo, now', 'Juice'], []],
])('whoever has just written in a cell has his words when another %s', (_how, row, words) => {
  const { here, there, meet, orphans } = openTwo()
  const write = (deck: Deck, cells: string[]) =>
    deck.updateEl('two', 'table', { table: { rows: [['City', 'Drink'], cells] } }, TYPING)
  there.addEl(
    'two',
    el('table', {
      kind: 'table',
      table: {
        rows: [
          ['City', 'Drink'],
          ['Cairo', ''],
        ],
      },
    }),
  )
  write(there, ['Cairo', 'x'])
  meet()
  here.goTo('two')
  write(here.deck, ['Cairo', 'Juice'])
  meet()
  here.edit('table')
  writeInCell(here, 1, 1)
  write(there, row)
  meet()
  // An offer is made when no cell has the words as a whole line any more. "Juices" does not count
  // as "Juice", so he gets his words; "Juice" in the cell beside it does count, and "jUICE" is
  // taken as the same words in other letters.
  expect(orphans.get().map(({ text }) => text)).toEqual(words)
  expect(here.deck.element('two', 'table')!.table!.rows[1]).toEqual(row)
})

test.each(['the notes', 'the box'])(
  'a line of %s that one puts back is no second one to him who deleted it, whatever else went with it',
  where => {
    const isNotes = where === 'the notes'
    const read = (deck: Deck) =>
      isNotes ? deck.slide('two')!.notes : plainText(deck.element('two', 'box')?.text)
    const write = (deck: Deck, text: string, caret: number) =>
      isNotes
        ? deck.setSlide('two', { notes: text }, TYPING, caret)
        : deck.updateEl('two', 'box', { text: textOf(text.split('\n')) }, TYPING, caret)
    // Nine characters with line ends at 2, 5 and 9 and an empty line between. The loops go through
    // each range that covers both letters of the chosen line, from just these two up to all that
    // lies around them, 36 ranges in all.
    const text = 'ab\ncd\n\nef'
    for (const end of [2, 5, 9])
      for (let from = 0; from <= end - 2; from++)
        for (let to = end; to <= text.length; to++) {
          const { here, there, meet, orphans } = openTwo()
          // First the text without the last letter of the line, then the whole text with the caret
          // behind that letter. For 5 the "d" is added to "ab, c, empty, ef", so the line "cd" is
          // the one just written in.
          write(here.deck, text.slice(0, end - 1) + text.slice(end), 0)
          write(here.deck, text, end)
          meet()
          here.goTo('two')
          const { stop } = writeIn(here, isNotes, end)
          write(there, text.slice(0, from) + text.slice(to), from)
          meet()
          meet()
          const [card] = orphans.get()
          card.putBack!(`${card.text}x`, 3)
          meet()
          const back = read(there)
          // What the one who deleted must see after his undo: all of the old text, with the line
          // in its new form and just once. For 5 this is "cdx" between "ab" and the empty line.
          const whole = `${text.slice(0, end)}x${text.slice(end)}`
          const found = [back!.split('\n').includes(`${card.text}x`)]
          // The undo brings back the rest of the range around the line that stands already, the
          // redo takes exactly that away again, and a second undo has to give the same as the
          // first.
          for (const [way, wanted] of [
            ['undo', whole],
            ['redo', back],
            ['undo', whole],
          ] as const) {
            there.undo[way]()
            meet()
            found.push([here.deck, there].every(deck => read(deck) === wanted))
          }
          // The bounds stand on both sides of the comparison so that a failure names the range it
          // belongs to.
          expect([from, to, found]).toEqual([from, to, [true, true, true, true]])
          // Ends this round's editor or notes field before the next one is made; the hooks of
          // `openTwo` do not run until all the rounds are over.
          stop()
        }
  },
)

test.each(['box', 'slide'])('a line that is put back when its %s has gone, too, can be copied', what => {
  const { here, there, meet, orphans } = openTwo()
  here.deck.updateEl('two', 'box', { text: textOf(['tea', 'sugar']) }, TYPING, 9)
  meet()
  here.goTo('two')
  const { stop } = writeIn(here, false, 9)
  there.updateEl('two', 'box', { text: textOf(['tea']) }, TYPING, 3)
  meet()
  const [{ putBack }] = orphans.get()
  // The card was made while the box still stood, so its `putBack` has lost its target by the time
  // it is pressed. It answers with a new offer that holds the words as changed in the card and the
  // caret given with them, but has no `putBack`: they can be copied only.
  if (what === 'box') there.removeEls('two', ['box'])
  else there.remove(['two'])
  meet()
  putBack!('sugar, brown', 5)
  const card = orphans.get().at(-1)
  expect([card?.text, card?.caret, card?.putBack]).toEqual(['sugar, brown', 5, undefined])
  stop()
})

test('what an undo brings back around a line that stands again has its looks and its list', () => {
  const { here, there, meet, orphans } = openTwo()
  const item = { type: 'text', text: 'second', marks: [{ type: 'bold' }] }
  const list = [{ type: 'listItem', content: [{ type: 'paragraph', content: [item] }] }]
  const text = {
    type: 'doc',
    content: [...textOf(['first']).content!, { type: 'bulletList', content: list }],
  }
  here.deck.updateEl('two', 'box', { text }, TYPING, 5)
  meet()
  here.goTo('two')
  const { stop } = writeIn(here, false, 5)
  // Read from the deck before the deletion and compared as a whole, so that a lost bold mark or a
  // list item turned into a plain paragraph shows up, which a comparison of the plain text would
  // miss.
  const whole = there.element('two', 'box')!.text
  there.updateEl('two', 'box', { text: textOf(['']) }, TYPING, 0)
  meet()
  // Just the first line returns this way. The undo after it has to add the list around a line that
  // stands already, without a second "first".
  orphans.get()[0].putBack!('first')
  meet()
  there.undo.undo()
  meet()
  for (const deck of [here.deck, there]) expect(deck.element('two', 'box')!.text).toEqual(whole)
  stop()
})
