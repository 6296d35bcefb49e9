// @vitest-environment happy-dom
// One cuts lines and pastes them elsewhere while another is writing in them: he goes on where they stand by then.
import { prosemirrorJSONToYDoc } from '@tiptap/y-tiptap'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../lib/testing/line'
import { collectRevisions, resolveRevisions } from '../review'
import { documentSchema, type NodeJson } from '../schema'
import { watchCards } from '../testing/cards'
import { behind, type Client, openClient } from '../testing/clients'
import { cut, press, select, type } from '../testing/edits'
import { Writer } from '../testing/writer'
import { endStep } from '../undo/history'
import { wishesOf } from '../undo/wishes'
import { headingsOf, moveSection } from '../view'

// Only these two are faked, so that settle() and wait() decide when timeouts run; other clocks go
// on as usual. With real timeouts, what a client does after a delay would come at some unknown
// moment between the steps of a test.
beforeAll(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }))
afterAll(() => void vi.useRealTimers())

/**
 * Without text, or with an empty one, the content is left out, since ProseMirror allows no empty
 * text node. Used as names.map(p), it gets the index as a second argument and ignores it.
 */
const p = (text?: string): NodeJson => ({
  type: 'paragraph',
  ...(text && { content: [{ type: 'text', text }] }),
})

/** The second of them cuts; the first is writing, with the caret behind "TWO". */
function open(lines: readonly NodeJson[]) {
  // The given lines stand between FIRST LINE and LAST LINE, with OTHER PLACE and an empty line
  // below as targets for pasting. PLACES counts its positions from these words, and the caret
  // needs a TWO in the given lines.
  const clients = openAll([p('FIRST LINE'), ...lines, p('LAST LINE'), p('OTHER PLACE'), p()])
  select(clients[0].editor, behind(clients[0], 'TWO'))
  return { other: clients[1], ...watch(clients) }
}

function openAll(content: readonly NodeJson[], names = 'AB'): Client[] {
  // One encoded state for all, so that the same letters carry the same Yjs ids in each client.
  // Only then can a cut by one and a letter by another concern the same line; documents built
  // separately would merge into doubled lines.
  const state = Y.encodeStateAsUpdate(
    prosemirrorJSONToYDoc(documentSchema(), { type: 'doc', content }, 'default'),
  )
  return [...names].map((name, i) => openClient(name, state, undefined, 1000 + i))
}

/** The first of them is writing. */
function watch(clients: readonly Client[]) {
  const line = new Line(clients, () => 2)
  const writer = new Writer(clients[0])
  // A single tick of the line and then the timeouts pending by then, so that a test can go on
  // typing while changes of others are still on their way.
  const wait = () => {
    line.tick()
    vi.runOnlyPendingTimers()
  }
  const settle = () => {
    // Timeouts can write to the document, and what they write has to travel too, so settling and
    // timeouts take turns. With a single round, the clients could be compared while such a change
    // has not arrived.
    for (let i = 0; i < 3; i++) {
      line.settle()
      vi.runOnlyPendingTimers()
    }
  }
  // Fails unless all clients agree and the writer has no words left in a card; tests that expect a
  // card read writer.inCard instead. Runs of bars become one and the last goes, so ONE||TWO| reads
  // ONE|TWO: empty lines that a cut leaves do not count here, while openThree() shows them.
  const text = () => {
    const [first, ...others] = clients.map(({ editor }) => editor.getText({ blockSeparator: '|' }))
    for (const other of others) expect(other).toBe(first)
    expect(writer.inCard).toBe(null)
    return first.replace(/\|+/g, '|').replace(/\|$/, '')
  }
  const close = () => {
    writer.stop()
    for (const { close } of clients) close()
  }
  return { line, writer, wait, settle, text, close }
}

// Positions are counted as in ProseMirror, one for each letter and one for each start or end of a
// block. Behind ONE plus 2 is thus before TWO, and behind FOUR minus 4 before FOUR. The first
// range takes in the ends of both lines, the second leaves the end of THREE, and the third begins
// with the end of ONE.
test.each([
  ['lines with their ends', (who: Client) => [behind(who, 'ONE') + 2, behind(who, 'FOUR') - 4]],
  ['the words of lines', (who: Client) => [behind(who, 'ONE') + 2, behind(who, 'THREE')]],
  ['lines from the end of another one on', (who: Client) => [behind(who, 'ONE'), behind(who, 'THREE')]],
])(
  '%s that two have cut stand in their old place once one has taken his cut back and the other what she had pasted',
  (_what, placesIn) => {
    const names = ['ONE', 'TWO', 'THREE', 'FOUR', 'FIVE']
    for (const place of ['FIVE', 'ONE']) {
      const clients = openAll([...names.map(p), p()])
      const { settle, text, close } = watch(clients)
      // Both cut before anything is settled, so neither knows of the other's cut. Of the two paste
      // functions only the second client's is used; the first has just his cut to take back.
      const [, paste] = clients.map(client => {
        const [from, to] = placesIn(client)
        const write = cut(client.editor, from, to)
        endStep(client.undoManager)
        return write
      })
      settle()
      paste(behind(clients[1], place))
      endStep(clients[1].undoManager)
      settle()
      const pasted = text()
      // Three undos. With i = 0 the first client takes back his cut, which changes nothing, as the
      // lines stand where they were pasted. With i = 1 and 2, Math.min picks the second client,
      // who takes back the paste and then the cut. The lines are in their old place from the
      // paste's undo on.
      for (const [i, expected] of [pasted, names.join('|'), names.join('|')].entries()) {
        clients[Math.min(i, 1)].editor.commands.undo()
        settle()
        expect(text()).toBe(expected)
      }
      close()
    }
  },
)

test('words that were deleted long ago stay away when others take back what they had pasted elsewhere', () => {
  const names = ['ONE', 'TWO', 'THREE', 'FOUR', 'FIVE']
  const clients = openAll([...names.map(p), p()])
  const { settle, text, close } = watch(clients)
  const [one, other] = clients
  // Both cut the word at once, the second pastes it behind FIVE, and then the first takes his cut
  // back. The word stays where it was pasted, which gives FIVETWO.
  const both = (word: string) => {
    const [, paste] = clients.map(client => {
      const write = cut(client.editor, behind(client, word) - word.length, behind(client, word))
      endStep(client.undoManager)
      return write
    })
    settle()
    paste(behind(other, 'FIVE'))
    endStep(other.undoManager)
    settle()
    one.editor.commands.undo()
    settle()
  }
  both('TWO')
  expect(text()).toContain('FIVETWO')
  const end = behind(other, 'TWO')
  other.editor.commands.deleteRange({ from: end - 3, to: end })
  endStep(other.undoManager)
  settle()
  // Of very many deletions, the first ones are forgotten.
  const wishes = wishesOf(other.ydoc)
  wishes.delete(0, wishes.length)
  settle()
  both('THREE')
  expect(text()).toContain('FIVETHREE')
  // Takes back only the paste of THREE. That lets THREE stand in its old line again, while TWO,
  // which went through the same steps but was deleted afterwards, must not come back with it.
  other.editor.commands.undo()
  settle()
  expect(text()).toMatch(/^ONE\|+THREE\|FOUR\|FIVE$/)
  close()
})

test('words that two cut and paste at once stand again when both take that back, one after the other', () => {
  const content = [p('FIRST LINE'), p('ONE TWO'), p('LAST LINE'), p()]
  const state = Y.encodeStateAsUpdate(
    prosemirrorJSONToYDoc(documentSchema(), { type: 'doc', content }, 'default'),
  )
  const clients = ['A', 'B'].map((name, i) => openClient(name, state, undefined, 1000 + i))
  const [first, second] = clients
  // Yjs joins changes that follow each other within this time into one step. With infinity, a step
  // ends just where endStep says so, and it is known what each undo below takes back.
  for (const { undoManager } of clients) undoManager.captureTimeout = Number.POSITIVE_INFINITY
  const line = new Line(clients, () => 1)
  const settle = () => {
    for (let i = 0; i < 3; i++) {
      line.settle()
      vi.runOnlyPendingTimers()
    }
  }
  const cutWords = (client: Client) => cut(client.editor, behind(client, 'ONE') - 3, behind(client, 'TWO'))
  // The cut has already happened when this runs, as it is an argument of the call or was made
  // before. The first endStep parts it from the paste; Enter and the pasted words together make up
  // the next step.
  const paste = (client: Client, write: (at: number) => void, place: string) => {
    endStep(client.undoManager)
    select(client.editor, behind(client, place))
    press(client.editor, 'Enter')
    write(client.editor.state.selection.from)
    endStep(client.undoManager)
  }
  paste(first, cutWords(first), 'LAST LINE')
  settle()
  first.editor.commands.undo()
  // Cuts the words where the first had pasted them, as his undo has not arrived here yet. So one
  // takes the paste back while the other cuts the same words; then the first takes back his cut as
  // well, and the second pastes.
  const write = cutWords(second)
  settle()
  first.editor.commands.undo()
  paste(second, write, 'FIRST LINE')
  settle()
  for (let i = 0; i < 2; i++) {
    second.editor.commands.undo()
    settle()
  }
  const [text, other] = clients.map(({ editor }) => editor.getText())
  expect(other).toBe(text)
  expect(text.match(/ONE TWO/g)).toHaveLength(1)
  for (const { close } of clients) close()
})

test.each(['at once', 'while one of them has no connection'])(
  'lines that two cut %s stay where one pastes them, each once whoever takes his part back, and the rest of the line beside them',
  when => {
    const old = 'FIRST LINE|ONE TWO|THREE FOUR|OTHER PLACE'
    const without = 'FIRST LINE|OTHER PLACE'
    // The first pasted line joins the words before the place, and the last one those behind it: at
    // "OTHER " this gives OTHER ONE TWO and THREE FOURPLACE.
    for (const [place, pasted] of [
      ['OTHER ', 'FIRST LINE|OTHER ONE TWO|THREE FOURPLACE'],
      ['OTHER PLACE', 'FIRST LINE|OTHER PLACEONE TWO|THREE FOUR'],
    ])
      for (const [i, texts] of [
        [pasted, pasted],
        [without, old, without, pasted],
      ].entries()) {
        const clients = openAll([p('FIRST LINE'), p('ONE TWO'), p('THREE FOUR'), p('OTHER PLACE'), p()])
        const { line, settle, text, close } = watch(clients)
        if (when !== 'at once') line.disconnect(clients[0])
        const [, paste] = clients.map(client => {
          const write = cut(client.editor, behind(client, 'ONE') - 3, behind(client, 'FOUR'))
          endStep(client.undoManager)
          return write
        })
        if (when !== 'at once') line.reconnect(clients[0])
        settle()
        paste(behind(clients[1], place))
        settle()
        expect(text()).toBe(pasted)
        const { commands } = clients[i].editor
        for (const [step, expected] of texts.entries()) {
          // The first half of the texts belongs to undos, the second to redos: with four texts,
          // steps 0 and 1 undo, 2 and 3 redo.
          if (step < texts.length / 2) commands.undo()
          else commands.redo()
          settle()
          expect(text()).toBe(expected)
        }
        close()
      }
  },
)

/** "TRIM" is struck out, and "CUT" stands in its place. */
const CHANGED: NodeJson = {
  type: 'paragraph',
  content: [
    ...['deletion', 'insertion'].map((type, i) => ({
      type: 'text',
      text: ['TRIM', 'CUT'][i],
      marks: [{ type, attrs: { author: 'A', date: '2027-01-01T10:00' } }],
    })),
    { type: 'text', text: ' IT' },
  ],
}

test('a line with struck-out words stands once where two have moved it, and as it was when both take that back', () => {
  const clients = openAll([p('ONE'), p('TWO'), CHANGED, p('THREE'), p('FOUR'), p()])
  const { settle, text, close } = watch(clients)
  for (const [i, place] of ['FOUR', 'ONE'].entries()) {
    // From before the struck-out TRIM to behind IT, so the line's own end is not cut. Both do this
    // before anything is settled, one for the place below FOUR and one for that below ONE.
    const paste = cut(clients[i].editor, behind(clients[i], 'TWO') + 2, behind(clients[i], ' IT'))
    endStep(clients[i].undoManager)
    select(clients[i].editor, behind(clients[i], place))
    press(clients[i].editor, 'Enter')
    paste(clients[i].editor.state.selection.from)
    endStep(clients[i].undoManager)
  }
  settle()
  // TRIM has not gone along: getText() does show struck-out words, as the text after all the undos
  // proves, so the pasted line consists of CUT and IT alone. Of the two places, the one below ONE
  // holds the line.
  expect(text()).toBe('ONE|CUT IT|TWO|THREE|FOUR')
  // The second client takes everything back before the first does, until no step is left, and each
  // undo arrives everywhere before the next.
  for (const { editor, undoManager } of clients.toReversed())
    while (undoManager.undoStack.length) {
      editor.commands.undo()
      settle()
    }
  expect(text()).toBe('ONE|TWO|TRIMCUT IT|THREE|FOUR')
  close()
})

test('whoever writes in a line with struck-out words that another cuts goes on where that is pasted', () => {
  const clients = openAll([p('ONE'), p('TWO'), CHANGED, p('THREE'), p()])
  const { settle, text, close, writer } = watch(clients)
  const [typist, other] = clients
  select(typist.editor, behind(typist, ' IT'))
  writer.type(' now')
  settle()
  const paste = cut(other.editor, behind(other, 'TWO') + 2, behind(other, ' now'))
  settle()
  // By now the cut has arrived, so these letters have no line to go to. They must not be lost:
  // after the paste they follow " now" in the new place, and text() checks that no card keeps
  // them.
  writer.type(' please')
  select(other.editor, behind(other, 'ONE'))
  press(other.editor, 'Enter')
  paste(other.editor.state.selection.from)
  settle()
  expect(text()).toBe('ONE|CUT IT now please|TWO|THREE')
  close()
})

/** Both cut the same two lines; the second one pastes them, if not said otherwise. */
function openCut(names = 'AB') {
  const clients = openAll([p('FIRST LINE'), p('ONE TWO'), p('THREE FOUR'), p('OTHER PLACE'), p()], names)
  const watched = watch(clients)
  // The cut happens at the call, the paste when the returned function is called, which settles as
  // well. The place behind "OTHER " is looked up only then, since positions change in between.
  // Each is a step of its own, so a client who has done both needs two undos.
  const cutLines = (client: Client) => {
    const paste = cut(client.editor, behind(client, 'ONE') - 3, behind(client, 'FOUR'))
    endStep(client.undoManager)
    return () => {
      paste(behind(client, 'OTHER '))
      endStep(client.undoManager)
      watched.settle()
    }
  }
  return { clients, cutLines, ...watched }
}

test.each(['he', 'a third one', 'he, and they look otherwise by then'])(
  'lines that two cut and one pastes stay when %s hears of the other cut and of the paste at once',
  who => {
    const { clients, cutLines, line, settle, text, close } = openCut('ABC')
    const [first, second, third] = clients
    // "He" is the second client, who has cut the lines too; the third one has touched nothing.
    const away = who.startsWith('he') ? second : third
    line.disconnect(first)
    if (who.endsWith('then')) {
      select(first.editor, behind(first, 'ONE'))
      // Without connection, so the first client cuts a heading and a plain line where the second
      // still has two paragraphs.
      first.editor.commands.toggleHeading({ level: 2 })
      endStep(first.undoManager)
    }
    const paste = cutLines(first)
    cutLines(second)
    settle()
    // Swaps who is away: the first client's cut and paste reach the rest while this one is gone,
    // so that both come to him in one go when he reconnects.
    line.disconnect(away)
    line.reconnect(first)
    settle()
    paste()
    line.reconnect(away)
    settle()
    expect(text()).toBe('FIRST LINE|OTHER ONE TWO|THREE FOURPLACE')
    close()
  },
)

test('lines that two cut stay where one pastes them, though the other has undone and redone his cut', () => {
  const { clients, cutLines, line, settle, text, close } = openCut()
  const [first, second] = clients
  line.disconnect(first)
  const paste = cutLines(first)
  cutLines(second)
  // Undo and redo leave the second client with the lines cut, as before, but he has brought them
  // back once on the way. The first hears of all that at once, and then pastes lines that are cut
  // on both sides.
  second.editor.commands.undo()
  second.editor.commands.redo()
  line.reconnect(first)
  settle()
  paste()
  expect(text()).toBe('FIRST LINE|OTHER ONE TWO|THREE FOURPLACE')
  close()
})

test('lines that two cut stay where one pastes them after the other has deleted what he had pasted himself', () => {
  const { clients, cutLines, settle, text, close } = openCut()
  const [first] = clients
  const pastes = clients.map(cutLines)
  settle()
  pastes[0]()
  // What the first client deletes here is his own pasted copy, of lines that the second has cut as
  // well. That deletion comes before the second's paste and must not reach it: afterwards the
  // lines stand again.
  select(first.editor, behind(first, 'ONE') - 3, behind(first, 'FOUR'))
  press(first.editor, 'Backspace')
  settle()
  expect(text()).toBe('FIRST LINE|OTHER PLACE')
  pastes[1]()
  expect(text()).toBe('FIRST LINE|OTHER ONE TWO|THREE FOURPLACE')
  close()
})

// The first client has a cut and a paste to take back; the second, marked "other", only a cut. In
// the three rows the second's undo comes before, between and behind the first's two. The last row
// leaves out the second's redo.
test.each([
  ['other undo', 'undo', 'undo', 'redo', 'redo', 'other redo'],
  ['undo', 'other undo', 'undo', 'other redo', 'redo', 'redo'],
  ['undo', 'undo', 'other undo', 'redo', 'redo'],
])(
  'lines that two cut and one pastes stand once when both have taken their part back and done it again: %s, %s, %s, %s',
  (...steps) => {
    const { clients, cutLines, settle, text, close } = openCut()
    const [paste] = clients.map(cutLines)
    settle()
    paste()
    for (const step of steps) {
      const { commands } = clients[Number(step.startsWith('other'))].editor
      if (step.endsWith('undo')) commands.undo()
      else commands.redo()
      settle()
    }
    // Checks that each line stands once and no more, but not where, hence the sorting.
    expect(
      text()
        .match(/ONE TWO|THREE FOUR/g)
        ?.sort(),
    ).toEqual(['ONE TWO', 'THREE FOUR'])
    close()
  },
)

test('of two lines that one pastes, the one stays that another has cut, and the one goes that he has deleted', () => {
  const { clients, cutLines, settle, text, close } = openCut()
  const [first, second] = clients
  const paste = cutLines(first)
  select(second.editor, behind(second, 'ONE') - 3, behind(second, 'TWO'))
  // Backspace here and cut() below both remove a line, yet the difference decides what the first
  // client's paste brings: THREE FOUR, which was only cut, stays, and ONE TWO, which was deleted,
  // goes.
  press(second.editor, 'Backspace')
  endStep(second.undoManager)
  cut(second.editor, behind(second, 'THREE') - 5, behind(second, 'FOUR'))
  settle()
  paste()
  expect([text().includes('ONE TWO'), text().includes('THREE FOUR')]).toEqual([false, true])
  close()
})

test('points that one puts under another stay in their order where somebody moves that one meanwhile', () => {
  const point = (text: string, ...below: NodeJson[]): NodeJson => ({
    type: 'listItem',
    content: [p(text), ...(below.length ? [{ type: 'bulletList', content: below }] : [])],
  })
  const points = [point('ONE', point('HALF')), point('TWO', point('MORE')), point('THREE')]
  const clients = openAll([p('FIRST LINE'), { type: 'bulletList', content: points }, p('LAST LINE')])
  const { line, text, close } = watch(clients)
  const [first, second] = clients
  select(first.editor, behind(first, 'TWO') - 3)
  // Tab puts TWO, with MORE below it, into the list under ONE, behind HALF. At the same moment the
  // other moves ONE with HALF past TWO to before THREE. TWO has to follow into ONE's list, which
  // gives ONE, HALF, TWO, MORE, THREE.
  press(first.editor, 'Tab')
  cut(second.editor, behind(second, 'ONE') - 3, behind(second, 'TWO') - 3)(behind(second, 'THREE') - 5)
  line.settle()
  expect(text()).toBe('FIRST LINE|ONE|HALF|TWO|MORE|THREE|LAST LINE')
  close()
})

/**
 * A position is the end of the word plus the number: ['OTHER', -5] is the start of OTHER PLACE,
 * and ['PLACE', 2] steps over that line's end and the next one's start into the empty last line.
 */
type Place = [word: string, by: number]
const PLACES: Record<string, Place> = {
  'in the middle of a line': ['OTHER', 0],
  'at the start of a line': ['OTHER', -5],
  'at the end of a line': ['PLACE', 0],
  'in an empty line': ['PLACE', 2],
}

// Each range holds TWO, where the writer's caret is. With ['LAST', -4] it runs up to the start of
// LAST LINE and so takes the line's own end; with ['FIRST LINE', 0] it takes the end of the line
// above instead.
test.each<[string, Place, Place]>([
  ['its words', ['ONE', -3], ['THREE', 0]],
  ['it with its end', ['ONE', -3], ['LAST', -4]],
  ['it with the end of the line above', ['FIRST LINE', 0], ['THREE', 0]],
  ['the rest of it with its end', ['ONE', 0], ['LAST', -4]],
])('whoever writes in a line from which another cuts %s goes on where that is pasted', (_what, from, to) => {
  for (const place of Object.values(PLACES)) {
    const { other, writer, wait, settle, text, close } = open([p('ONE TWO THREE')])
    const at = ([word, by]: Place) => behind(other, word) + by
    // One tick after each letter, so that the cut and the paste can arrive in the middle of a word
    // and not just between two of them.
    const write = (letters: string) => {
      for (const letter of letters) {
        writer.type(letter)
        wait()
      }
    }
    write(' and')
    const paste = cut(other.editor, at(from), at(to))
    // Typed while the words are cut: the first letters perhaps still into the line, the later ones
    // when it is gone. All of them have to stand between " and" and " of it all", in the order in
    // which they were typed.
    write(' half')
    paste(at(place))
    write(' of it all')
    settle()
    expect(text()).toContain('TWO and half of it all THREE')
    expect(text().match(/TWO/g)).toHaveLength(1)
    close()
  }
})

test.each(['before', 'while they are cut', 'afterwards'])(
  'lines that one cuts and pastes are whole again in their old place when he takes that back, though another has written in them %s',
  when => {
    const names = ['ONE', 'TWO', 'THREE']
    const list = {
      type: 'bulletList',
      content: names.map(name => ({ type: 'listItem', content: [p(name)] })),
    }
    for (const lines of [[list], names.map(p)])
      for (const place of Object.values(PLACES)) {
        const { other, writer, settle, text, close } = open(lines)
        const { editor, undoManager } = other
        const at = ([word, by]: Place) => behind(other, word) + by
        // Writes at one of the three moments but settles at each, so the cases differ in nothing
        // but when the words are typed.
        const writeAt = (now: string) => {
          if (now === when) writer.type(' AND A HALF')
          settle()
        }
        writeAt('before')
        const paste = cut(editor, at(['ONE', -3]), at(['THREE', 0]))
        writeAt('while they are cut')
        endStep(undoManager)
        paste(at(place))
        settle()
        writeAt('afterwards')
        // The first undo takes back the paste, the second the cut, as endStep has parted them. AND
        // A HALF must be behind TWO again whether it was typed in the old place, in the new one or
        // while there was none.
        editor.commands.undo()
        editor.commands.undo()
        settle()
        expect(text()).toBe('FIRST LINE|ONE|TWO AND A HALF|THREE|LAST LINE|OTHER PLACE')
        editor.commands.redo()
        editor.commands.redo()
        settle()
        // Where the lines stand now differs with the place, so only their order is checked, and
        // that TWO occurs once.
        expect(text()).toMatch(/ONE\|TWO AND A HALF\|THREE/)
        expect(text().match(/TWO/g)).toHaveLength(1)
        close()
      }
  },
)

test.each([
  'writes in it',
  'deletes it and undoes that',
  'deletes it, undoes that, and a third one writes in it',
])('a line that one moves without a connection stands once, with all words, when another %s', what => {
  const content = ['ONE', 'TWO', 'THREE', 'FOUR', 'FIVE'].map(p)
  const state = Y.encodeStateAsUpdate(
    prosemirrorJSONToYDoc(documentSchema(), { type: 'doc', content }, 'default'),
  )
  const clients = ['A', 'B', 'C'].map((name, i) => openClient(name, state, undefined, 1000 + i))
  const cards = clients.map(watchCards)
  const [here, away, third] = clients
  const line = new Line(clients, () => 1)
  const settle = () => {
    for (let i = 0; i < 3; i++) {
      line.settle()
      vi.runOnlyPendingTimers()
    }
  }
  line.disconnect(away)
  // The second line is not the last that he moves.
  for (const [from, to, before] of [
    ['TWO', 'THREE', 'FIVE'],
    ['THREE', 'FOUR', 'ONE'],
  ]) {
    const startOf = (word: string) => behind(away, word) - word.length
    const paste = cut(away.editor, startOf(from), startOf(to))
    endStep(away.undoManager)
    paste(startOf(before))
    endStep(away.undoManager)
  }
  if (what.startsWith('deletes')) {
    // Only the word goes and comes back, its line stays. The one without connection has moved the
    // word as it was before that, and it must not appear twice when he returns.
    select(here.editor, behind(here, 'TWO') - 3, behind(here, 'TWO'))
    here.editor.commands.deleteSelection()
    settle()
    here.editor.commands.undo()
    settle()
  }
  const writer = what.startsWith('writes') ? here : third
  if (what.includes('writes')) {
    select(writer.editor, behind(writer, 'TWO'))
    for (const letter of ' MORE') type(writer.editor, letter)
    settle()
  }
  line.reconnect(away)
  settle()
  const words = what.includes('writes') ? 'TWO MORE' : 'TWO'
  for (const { editor } of clients)
    expect(editor.getText({ blockSeparator: '|' })).toBe(`THREE|ONE|FOUR|${words}|FIVE`)
  expect(cards.map(({ next }) => next())).toEqual([undefined, undefined, undefined])
  for (const { stop } of cards) stop()
  for (const { close } of clients) close()
})

/** Three people in six lines, of whom two move the second one. */
function openThree() {
  const content = ['ONE', 'TWO', 'THREE', 'FOUR', 'FIVE', 'SIX'].map(p)
  const state = Y.encodeStateAsUpdate(
    prosemirrorJSONToYDoc(documentSchema(), { type: 'doc', content }, 'default'),
  )
  const clients = ['A', 'B', 'C'].map((name, i) => openClient(name, state, undefined, 1000 + i))
  const line = new Line(clients, () => 1)
  const settle = () => {
    for (let i = 0; i < 3; i++) {
      line.settle()
      vi.runOnlyPendingTimers()
    }
  }
  // Unlike the text() of watch(), this one leaves empty lines visible, as two bars in a row, and
  // looks at no card. The expected texts therefore also fix what a cut leaves behind.
  const text = () => {
    const [first, ...others] = clients.map(({ editor }) => editor.getText({ blockSeparator: '|' }))
    expect(others).toEqual([first, first])
    return first
  }
  const startOf = (client: Client, word: string) => behind(client, word) - word.length
  // The next line has to be the one directly below at that moment: from start to start, a line
  // goes with its end. cutLine(first, 'TWO', 'THREE')('FIVE') turns ONE, TWO, THREE, FOUR, FIVE
  // into ONE, THREE, FOUR, TWO, FIVE. Cut and paste are a step each, and the place is looked up at
  // pasting.
  const cutLine = (client: Client, word: string, next: string) => {
    endStep(client.undoManager)
    const paste = cut(client.editor, startOf(client, word), startOf(client, next))
    return (before: string) => {
      endStep(client.undoManager)
      paste(startOf(client, before))
      endStep(client.undoManager)
    }
  }
  const take = (client: Client, ...ways: ('undo' | 'redo')[]) => {
    for (const way of ways) {
      client.editor.commands[way]()
      settle()
    }
  }
  const close = () => {
    for (const { close } of clients) close()
  }
  const wait = (ticks: number) => {
    for (let i = 0; i < ticks; i++) {
      line.tick()
      vi.runOnlyPendingTimers()
    }
  }
  return { clients, line, settle, wait, text, cutLine, take, close }
}

test.each([
  ['he', 1],
  ['the other', 0],
])('words that one cuts and pastes stand there also when %s has no connection in between', (_who, away) => {
  const content = [p('FIRST LINE'), p('ONE TWO THREE'), p('LAST LINE')]
  const state = Y.encodeStateAsUpdate(
    prosemirrorJSONToYDoc(documentSchema(), { type: 'doc', content }, 'default'),
  )
  const clients = ['A', 'B'].map((name, i) => openClient(name, state, undefined, 1000 + i))
  const line = new Line(clients, () => 1)
  const client = clients[1]
  const paste = cut(client.editor, behind(client, 'ONE '), behind(client, 'TWO '))
  // The cut is made while both are connected, but nothing is settled before one of them is gone:
  // with 1 the one who pastes, with 0 the other. "TWO " must still leave the second line and stand
  // once behind "FIRST ".
  line.disconnect(clients[away])
  paste(behind(client, 'FIRST '))
  line.reconnect(clients[away])
  line.settle()
  for (const { editor, close } of clients) {
    expect(editor.getText({ blockSeparator: '|' })).toBe('FIRST TWO LINE|ONE THREE|LAST LINE')
    close()
  }
})

test('a line that one moves and another moves on stands once, with all words, whoever takes that back', () => {
  for (const more of ['', ' MORE']) {
    const { clients, settle, text, cutLine, take, close } = openThree()
    const [first, second, third] = clients
    cutLine(first, 'TWO', 'THREE')('FIVE')
    settle()
    cutLine(second, 'TWO', 'FIVE')('SIX')
    settle()
    select(third.editor, behind(third, 'TWO'))
    if (more) type(third.editor, more)
    settle()
    const moved = `ONE|THREE|FOUR|FIVE|TWO${more}|SIX`
    expect(text()).toBe(moved)
    take(first, 'undo')
    // TWO has been moved on since, from before FIVE to before SIX, so taking back the first paste
    // must not touch it.
    expect(text()).toBe(moved)
    take(second, 'undo', 'undo')
    // The second client's two undos lead back to where he had found the line, before FIVE, and not
    // to the place that it had at first.
    expect(text()).toBe(`ONE|THREE|FOUR|TWO${more}|FIVE|SIX`)
    take(second, 'redo', 'redo')
    expect(text()).toBe(moved)
    close()
  }
})

test.each(['headings', 'numbered points'])(
  'a moved line goes back to its old place though another has made %s of all lines since',
  kind => {
    const { clients, settle, text, cutLine, take, close } = openThree()
    const [first, second] = clients
    const all = ({ editor }: Client) => {
      select(editor, 1, behind(second, 'SIX'))
      return editor.commands
    }
    // Points are made before the move and numbered only after it, while headings are made after
    // it: in both cases the lines or their list have changed their kind by the time of the undo.
    if (kind !== 'headings') all(second).toggleBulletList()
    settle()
    cutLine(first, 'FIVE', 'SIX')('TWO')
    settle()
    if (kind === 'headings') all(second).toggleHeading({ level: 2 })
    else all(second).toggleOrderedList()
    settle()
    const lines = () => text().match(/\w+/g)?.join(' ')
    // After one undo FIVE is gone, as the paste is taken back and the cut still holds; the second
    // undo brings it back between FOUR and SIX. The second round starts from what the redos have
    // left, so it also covers an undo of those.
    for (let i = 0; i < 2; i++) {
      take(first, 'undo')
      expect(lines()).toBe('ONE TWO THREE FOUR SIX')
      take(first, 'undo')
      expect(lines()).toBe('ONE TWO THREE FOUR FIVE SIX')
      take(first, 'redo', 'redo')
      expect(lines()).toBe('ONE FIVE TWO THREE FOUR SIX')
    }
    close()
  },
)

test.each([
  ['stands', 'ONE|TWO|THREE|FOUR|FIVE|SIX'],
  ['is deleted by then', 'ONE|TWO|THREE|FOUR|SIX'],
])(
  'a line moved while changes are tracked, which another has accepted, goes back where it %s',
  (how, old) => {
    const { clients, settle, text, cutLine, take, close } = openThree()
    const [first, second] = clients
    // Only the first client tracks changes, so his cut and paste become revisions, which the
    // second then accepts all at once. The undo has to cope with lines that no longer carry the
    // marks they had when he moved them.
    Object.assign(first.editor.storage.trackChanges, { enabled: true, author: 'A' })
    cutLine(first, 'FIVE', 'SIX')('TWO')
    settle()
    resolveRevisions(second.editor, collectRevisions(second.editor.state.doc), true)
    settle()
    const moved = 'ONE|FIVE|TWO|THREE|FOUR|SIX'
    expect(text()).toBe(moved)
    if (how !== 'stands') {
      // From the end of ONE to the end of FIVE: that removes the moved line together with one line
      // end. The first client's undo must then not bring FIVE back in either place.
      select(second.editor, behind(second, 'ONE'), behind(second, 'FIVE'))
      press(second.editor, 'Backspace')
      settle()
    }
    for (let i = 0; i < 2; i++) {
      take(first, 'undo', 'undo')
      expect(text()).toBe(old)
      for (const { editor } of clients) expect(collectRevisions(editor.state.doc)).toEqual([])
      take(first, 'redo', 'redo')
      if (how === 'stands') expect(text()).toBe(moved)
    }
    close()
  },
)

test('a line moved while changes are tracked stays away once another has deleted it, and accepted that too', () => {
  const { clients, settle, text, cutLine, take, close } = openThree()
  const [first, second] = clients
  // Both track, under the authors A and B, so the second client's deletion is a revision too and
  // needs an accept of its own before FIVE is gone.
  for (const [i, { editor }] of [first, second].entries())
    Object.assign(editor.storage.trackChanges, { enabled: true, author: 'AB'[i] })
  const accept = () => {
    resolveRevisions(second.editor, collectRevisions(second.editor.state.doc), true)
    settle()
  }
  cutLine(first, 'FIVE', 'SIX')('TWO')
  settle()
  accept()
  select(second.editor, behind(second, 'ONE'), behind(second, 'FIVE'))
  press(second.editor, 'Backspace')
  settle()
  accept()
  expect(text()).toBe('ONE|TWO|THREE|FOUR|SIX')
  for (const way of ['undo', 'redo'] as const) {
    take(first, way, way)
    expect(text()).toBe('ONE|TWO|THREE|FOUR|SIX')
  }
  close()
})

test.each([
  ['dragged', 'accepted'],
  ['dragged', 'accepted and written in'],
  ['cut and pasted', 'accepted and written in'],
])(
  'a line %s while changes are tracked, which another has %s, goes back and forth, and stands once',
  (move, since) => {
    const { clients, settle, text, cutLine, take, close } = openThree()
    const [first, second] = clients
    Object.assign(first.editor.storage.trackChanges, { enabled: true, author: 'A' })
    const isDragged = move === 'dragged'
    if (isDragged) {
      // A drag is one transaction with the meta that ProseMirror sets for a drop. The range is the
      // whole paragraph FIVE, from behind FOUR's end to behind its own. The slice comes from the
      // document before the deletion, and the place needs no mapping because it lies before the
      // deleted range.
      const { doc, tr } = first.editor.state
      const [from, to] = [behind(first, 'FOUR') + 1, behind(first, 'FIVE') + 1]
      const place = behind(first, 'ONE') + 1
      tr.delete(from, to).replaceRange(place, place, doc.slice(from, to))
      first.editor.view.dispatch(tr.setMeta('uiEvent', 'drop'))
    } else cutLine(first, 'FIVE', 'SIX')('TWO')
    settle()
    resolveRevisions(second.editor, collectRevisions(second.editor.state.doc), true)
    settle()
    const isWritten = since !== 'accepted'
    if (isWritten) {
      select(second.editor, behind(second, 'FIVE'))
      type(second.editor, ' MORE')
      settle()
    }
    const line = isWritten ? 'FIVE MORE' : 'FIVE'
    const moved = text()
    expect(moved).toBe(`ONE|${line}|TWO|THREE|FOUR|SIX`)
    for (let i = 0; i < 2; i++) {
      // The drag was a single transaction and needs one undo, cut and paste need two.
      take(first, ...Array<'undo'>(isDragged ? 1 : 2).fill('undo'))
      expect(text()).toBe(`ONE|TWO|THREE|FOUR|${line}|SIX`)
      take(first, ...Array<'redo'>(isDragged ? 1 : 2).fill('redo'))
      expect(text()).toBe(moved)
    }
    close()
  },
)

test('what is cut and pasted goes back and forth with what others write in it', () => {
  const { clients, settle, text, cutLine, take, close } = openThree()
  const [first, second] = clients
  cutLine(first, 'TWO', 'THREE')('FIVE')
  settle()
  select(second.editor, behind(second, 'TWO'))
  type(second.editor, ' MORE')
  settle()
  for (let i = 0; i < 2; i++) {
    // MORE was typed where the line had been pasted. Taking back the paste must not drop these
    // words with it: they go home with the line, and return with the redo.
    take(first, 'undo', 'undo')
    expect(text()).toBe('ONE|TWO MORE|THREE|FOUR|FIVE|SIX')
    take(first, 'redo', 'redo')
    expect(text()).toBe('ONE|THREE|FOUR|TWO MORE|FIVE|SIX')
  }
  close()
})

test.each([
  ['begins', 'above', 'ONE|TWO|NEW|THREE|FOUR'],
  ['begins', 'below', 'ONE|TWO|THREE|NEW|FOUR'],
  ['pastes', 'above', 'TWO|ONE|THREE|FOUR'],
  ['pastes', 'below', 'TWO|THREE|ONE|FOUR'],
])(
  'a line that one %s %s another that becomes a heading at that moment stays there',
  (what, side, expected) => {
    for (const first of [1000, 1010]) {
      const content = ['ONE', 'TWO', 'THREE', 'FOUR'].map(p)
      const state = Y.encodeStateAsUpdate(
        prosemirrorJSONToYDoc(documentSchema(), { type: 'doc', content }, 'default'),
      )
      const clients = ['A', 'B'].map((name, i) => openClient(name, state, undefined, Math.abs(first - 5 * i)))
      const [{ editor }, other] = clients
      const line = new Line(clients, () => 1)
      const startOf = (word: string) => behind(clients[0], word) - word.length
      // ONE goes with its end to before THREE or, for below, to before FOUR. That gives TWO, ONE,
      // THREE, FOUR or TWO, THREE, ONE, FOUR.
      if (what === 'pastes')
        cut(editor, startOf('ONE'), startOf('TWO'))(startOf(side === 'above' ? 'THREE' : 'FOUR'))
      else {
        select(editor, side === 'above' ? startOf('THREE') : behind(clients[0], 'THREE'))
        // Split at its start, THREE goes to the lower line and the caret with it; the new empty
        // line is two positions before. Split at its end, the caret is already in the new line
        // below.
        editor.commands.splitBlock()
        if (side === 'above') select(editor, startOf('THREE') - 2)
        type(editor, 'NEW')
      }
      select(other.editor, behind(other, 'THREE'))
      // A Y.XmlElement cannot change its name, so a paragraph that becomes a heading is a new
      // element in the shared document. The line put beside the old one at the same moment has to
      // find its side of the new one.
      other.editor.commands.toggleHeading({ level: 2 })
      line.settle()
      const texts = clients.map(({ editor }) => editor.getText({ blockSeparator: '|' }))
      expect(texts).toEqual([expected, expected])
      for (const { close } of clients) close()
    }
  },
)

test('an undo on a line that another has cut takes back nothing else in its place', () => {
  const { clients, settle, text, cutLine, take, close } = openThree()
  const [first, second] = clients
  cutLine(first, 'TWO', 'THREE')('FIVE')
  select(first.editor, behind(first, 'SIX'))
  first.editor.commands.toggleHeading({ level: 3 })
  settle()
  select(second.editor, behind(second, 'SIX') - 3, behind(second, 'SIX'))
  second.editor.commands.deleteSelection()
  settle()
  // The first client's last step made SIX a heading, and its word is deleted by now. This undo
  // shows nothing in the text, and must not take back the paste of TWO instead; the next two undos
  // deal with paste and cut.
  take(first, 'undo')
  expect(text()).toBe('ONE|THREE|FOUR|TWO|FIVE|')
  take(first, 'undo', 'undo')
  expect(text()).toBe('ONE|TWO|THREE|FOUR|FIVE|')
  close()
})

test('an undo on a heading that another has cut and pasted elsewhere says that it stays, and takes back nothing else', () => {
  const { clients, settle, text, cutLine, take, close } = openThree()
  const [first, second] = clients
  const told: boolean[] = []
  // Collects each call: one with false for the undo of the heading, and none for the next undo,
  // which takes EARLY back as usual. The text alone could not tell an undo that reports from one
  // that silently does nothing.
  first.undo.onSkipped = isFilled => told.push(isFilled)
  type(first.editor, 'EARLY ')
  endStep(first.undoManager)
  select(first.editor, behind(first, 'TWO'))
  first.editor.commands.toggleHeading({ level: 1 })
  settle()
  cutLine(second, 'TWO', 'THREE')('FIVE')
  settle()
  take(first, 'undo')
  expect([text(), told]).toEqual(['EARLY ONE|THREE|FOUR|TWO|FIVE|SIX', [false]])
  take(first, 'undo')
  expect([text(), told]).toEqual(['ONE|THREE|FOUR|TWO|FIVE|SIX', [false]])
  close()
})

test.each([
  ['once more copies it', 'ONE|THREE|FOUR|TWO|FIVE|TWO|SIX'],
  ['after an undo of the cut copies it', 'ONE|TWO|THREE|FOUR|FIVE|TWO|SIX'],
  ['where another has brought it back moves it', 'ONE|THREE|FOUR|FIVE|TWO|SIX'],
])('pasting what was cut %s', (what, expected) => {
  const { clients, settle, text, cutLine, take, close } = openThree()
  const [first, second] = clients
  const writer = new Writer(second)
  select(second.editor, behind(second, 'TWO'))
  const paste = cutLine(first, 'TWO', 'THREE')
  settle()
  // Three states before the paste at SIX: TWO stands through an earlier paste, through an undo of
  // the cut, or because the other writer has put it back. In the first two, the line appears a
  // second time; in the last, the one that was put back goes to before SIX.
  if (what.startsWith('once')) paste('FIVE')
  else if (what.startsWith('after')) take(first, 'undo')
  else writer.putBack()
  settle()
  paste('SIX')
  settle()
  expect(text()).toBe(expected)
  writer.stop()
  close()
})

test('two who write in a line that a third one cuts both go on where it is pasted', () => {
  const { clients, settle, wait, text, cutLine, close } = openThree()
  const [first, second, third] = clients
  const writers = [new Writer(second), new Writer(third)]
  // Called before the cut and again while the line is cut. With the carets behind TW and TWO, this
  // gives TW+O- and then TW++O--: each writer's second sign stands behind his first.
  const write = () => {
    writers[0].type('+')
    writers[1].type('-')
  }
  select(second.editor, behind(second, 'TW'))
  select(third.editor, behind(third, 'TWO'))
  write()
  wait(1)
  const paste = cutLine(first, 'TWO', 'THREE')
  settle()
  write()
  paste('FIVE')
  settle()
  expect(writers.map(({ inCard }) => inCard)).toEqual([null, null])
  expect(text()).toBe('ONE|THREE|FOUR|TW++O--|FIVE|SIX')
  for (const writer of writers) writer.stop()
  close()
})

test('a line stands once when its writer brings it back with what he has typed on, and whoever deleted it undoes that', () => {
  const { clients, settle, text, take, close } = openThree()
  const [first, second] = clients
  const writer = new Writer(second)
  select(second.editor, behind(second, 'TW'))
  writer.type('+')
  settle()
  select(first.editor, behind(first, 'TW+O') - 4, behind(first, 'TW+O'))
  first.editor.commands.deleteSelection()
  settle()
  writer.type('+')
  // The line comes back twice at the same time, by its writer and by the undo of the deletion,
  // with no settling in between. One line with both plus signs has to be left.
  writer.putBack()
  take(first, 'undo')
  expect(text()).toBe('ONE|TW++O|THREE|FOUR|FIVE|SIX')
  writer.stop()
  close()
})

test('whoever only stands in a line that another deletes is not asked, and stands there again when it comes back', () => {
  const { clients, settle, text, take, close } = openThree()
  const [first, second] = clients
  const writer = new Writer(second)
  select(second.editor, behind(second, 'TW'))
  // Plus 2 reaches the start of THREE, so the line goes with its end. The writer has typed nothing
  // in it, so no card holds it, and his caret has to return between W and O: the next sign gives
  // TW+O.
  select(first.editor, behind(first, 'TWO') - 3, behind(first, 'TWO') + 2)
  first.editor.commands.deleteSelection()
  settle()
  expect([text(), writer.inCard]).toEqual(['ONE|THREE|FOUR|FIVE|SIX', null])
  take(first, 'undo')
  writer.type('+')
  settle()
  expect(text()).toBe('ONE|TW+O|THREE|FOUR|FIVE|SIX')
  writer.stop()
  close()
})

test('a line stands once when one cuts it again while another puts it back, and takes that back at any moment', () => {
  // The undo comes one tick later in each run, so that it can meet the second cut and the line put
  // back at different points of their way. The number of ticks is in both compared values just to
  // show in a failure which moment it was.
  for (let ticks = 0; ticks < 10; ticks++) {
    const { clients, settle, wait, text, cutLine, close } = openThree()
    const [second, first] = clients
    const writer = new Writer(second)
    select(second.editor, behind(second, 'TWO'))
    const paste = cutLine(first, 'TWO', 'THREE')
    settle()
    paste('FIVE')
    writer.putBack()
    wait(1)
    // This cut is not pasted; the returned function is dropped, and the undo below takes back just
    // the cut.
    cutLine(first, 'TWO', 'FIVE')
    wait(ticks)
    first.editor.commands.undo()
    settle()
    expect([ticks, text().match(/TWO/g)]).toEqual([ticks, ['TWO']])
    writer.stop()
    close()
  }
})

test('a line that one moves with the words of the next one takes along what another has made two lines of', () => {
  const { clients, line, settle, text, take, close } = openThree()
  const [first, second] = clients
  line.disconnect(first)
  // FOUR with its end, but FIVE without its own: hence the empty line before SIX afterwards.
  // Meanwhile the other splits FOUR into FO and UR. Both halves must go along, and come back as
  // two lines with the undo.
  const paste = cut(first.editor, behind(first, 'FOUR') - 4, behind(first, 'FIVE'))
  endStep(first.undoManager)
  paste(behind(first, 'TWO') - 3)
  endStep(first.undoManager)
  select(second.editor, behind(second, 'FO'))
  press(second.editor, 'Enter')
  line.reconnect(first)
  settle()
  expect(text()).toBe('ONE|FO|UR|FIVE|TWO|THREE||SIX')
  take(first, 'undo', 'undo')
  expect(text()).toBe('ONE|TWO|THREE|FO|UR|FIVE|SIX')
  close()
})

test('words that their writer takes back come back whole in a line that another has moved with some of them', () => {
  const { clients, settle, text, cutLine, take, close } = openThree()
  const [first, second] = clients
  // Makes " AND" and " A HALF" one step although a settling lies between. The undo takes back
  // both, but the other has seen only " AND" and moves the line with it. The redo has to put the
  // whole phrase into the moved line.
  first.undoManager.captureTimeout = Number.POSITIVE_INFINITY
  select(first.editor, behind(first, 'TWO'))
  type(first.editor, ' AND')
  settle()
  type(first.editor, ' A HALF')
  first.editor.commands.undo()
  cutLine(second, 'TWO', 'THREE')('FIVE')
  settle()
  take(first, 'redo')
  expect(text()).toBe('ONE|THREE|FOUR|TWO AND A HALF|FIVE|SIX')
  close()
})

test('a sentence that another begins behind a half one, in a line that he has moved, stands behind all of it', () => {
  for (const ticks of [0, 2, 4]) {
    const { clients, settle, wait, text, cutLine, close } = openThree()
    const [second, first] = clients
    const writer = new Writer(first)
    select(first.editor, behind(first, 'TWO'))
    writer.type(' AND')
    settle()
    const paste = cutLine(second, 'TWO', 'THREE')
    writer.type(' A')
    wait(1)
    paste('FIVE')
    wait(ticks)
    select(second.editor, behind(second, 'AND'))
    // Five letters and five plus signs, in turns. The other begins behind AND, perhaps before " A"
    // has arrived there; still the signs may not part the sentence and have to stand behind HALF.
    for (const letter of ' HALF') {
      writer.type(letter)
      type(second.editor, '+')
      wait(1)
    }
    settle()
    expect([ticks, text()]).toEqual([ticks, 'ONE|THREE|FOUR|TWO AND A HALF+++++|FIVE|SIX'])
    writer.stop()
    close()
  }
})

/**
 * Leaves the line looking as before: it becomes a heading, and the undo makes it a paragraph
 * again. A change of kind needs a new element in the shared document, so what another client has
 * placed beside the old one has lost its neighbour.
 */
const remake = (client: Client, word: string, settle: () => void) => {
  const { editor, undoManager } = client
  select(editor, behind(client, word))
  editor.commands.toggleHeading({ level: 3 })
  endStep(undoManager)
  settle()
  editor.commands.undo()
  settle()
}

test.each([
  ['pastes a line', 'THREE'],
  ['cuts a line and pastes it', 'FOUR'],
  ['begins a line', 'NEW'],
])(
  'where one %s without a connection, it stands alone, though others write and remake lines beside it',
  (what, moved) => {
    for (const remade of ['TWO', 'FIVE', 'ONE'])
      for (const isBegun of [false, true])
        for (const first of [1000, 1010]) {
          const content = ['ONE', 'TWO', 'THREE', 'FOUR', 'FIVE'].map(p)
          const state = Y.encodeStateAsUpdate(
            prosemirrorJSONToYDoc(documentSchema(), { type: 'doc', content }, 'default'),
          )
          const clients = ['A', 'B'].map((name, i) => openClient(name, state, undefined, Math.abs(first - i)))
          const [here, away] = clients
          const line = new Line(clients, () => 1)
          const settle = () => {
            for (let i = 0; i < 3; i++) {
              line.settle()
              vi.runOnlyPendingTimers()
            }
          }
          line.disconnect(away)
          const startOf = (word: string) => behind(away, word) - word.length
          if (what.startsWith('cuts')) cut(away.editor, startOf('FOUR'), startOf('FIVE'))(startOf('TWO'))
          else if (what.startsWith('begins')) {
            select(away.editor, startOf('TWO'))
            away.editor.commands.splitBlock()
            select(away.editor, startOf('TWO') - 2)
            type(away.editor, moved)
          } else {
            const { state, view } = away.editor
            // A paste from elsewhere: a new paragraph goes in as a whole between ONE and TWO, one
            // position before TWO's first letter. It says THREE, so two lines have that word
            // afterwards, and both have to stay.
            const pasted = state.schema.nodeFromJSON(p(moved))
            view.dispatch(state.tr.insert(startOf('TWO') - 1, pasted).setMeta('uiEvent', 'paste'))
          }
          // In half of the runs the other begins a line in the same gap below ONE, so that two new
          // lines meet there.
          if (isBegun) {
            select(here.editor, behind(here, 'ONE'))
            here.editor.commands.splitBlock()
            type(here.editor, 'THEIRS')
            endStep(here.undoManager)
            settle()
          }
          remake(here, remade, settle)
          line.reconnect(away)
          settle()
          const [text, other] = clients.map(({ editor }) => editor.getText({ blockSeparator: '|' }))
          expect(other).toBe(text)
          // The lines below the moved one. A cut line stands only once, so FOUR is left out then,
          // which gives ONE, FOUR, TWO, THREE, FIVE. THEIRS may come before or after the moved
          // line, so it is taken out before comparing, and the last check wants it on a line of
          // its own.
          const left = ['TWO', 'THREE', 'FOUR', 'FIVE'].filter(
            word => !what.startsWith('cuts') || word !== moved,
          )
          expect(text.replace('THEIRS|', '')).toBe(['ONE', moved, ...left].join('|'))
          expect(text.includes('|THEIRS|')).toBe(isBegun)
          for (const { close } of clients) close()
        }
  },
)

const inItems = (lines: NodeJson[]): NodeJson[] => [
  { type: 'bulletList', content: lines.map(line => ({ type: 'listItem', content: [line] })) },
]
/**
 * One row with one cell for each line. A whole line with its end would reach into the next cell,
 * so in cells only the words are moved.
 */
const inCells = (lines: NodeJson[]): NodeJson[] => [
  {
    type: 'table',
    content: lines.map(line => ({ type: 'tableRow', content: [{ type: 'tableCell', content: [line] }] })),
  },
]
const asHeadings = (lines: NodeJson[]): NodeJson[] =>
  lines.map(line => ({ ...line, type: 'heading', attrs: { level: 2 } }))

/** Each with the words that it leaves. */
const WORK: Record<string, [act: (client: Client) => unknown, words: string]> = {
  'deletes a word': [client => replace(client, 'OLD '), 'THE BOOKS ARE HERE'],
  'deletes the last word': [client => replace(client, ' HERE'), 'THE OLD BOOKS ARE'],
  'corrects a word': [client => replace(client, 'OLD', 'NEW'), 'THE NEW BOOKS ARE HERE'],
  'cuts a word and pastes it elsewhere': [
    client => {
      const end = behind(client, 'OLD ')
      cut(client.editor, end - 4, end)(behind(client, 'LAST'))
    },
    'THE BOOKS ARE HERE',
  ],
  'takes back a deletion': [
    client => {
      replace(client, 'OLD ')
      client.editor.commands.undo()
    },
    'THE OLD BOOKS ARE HERE',
  ],
}

/**
 * Deletes the words and types the others one by one in their place. A word that goes entirely is
 * given with a space beside it, so THE OLD BOOKS without "OLD " leaves THE BOOKS with a single
 * space.
 */
function replace({ editor, ...client }: Client, words: string, others = ''): void {
  const end = behind({ editor, ...client }, words)
  select(editor, end - words.length, end)
  editor.commands.deleteSelection()
  for (const letter of others) type(editor, letter)
}

/** The first moves a line, or its words, and the second does something in it. */
function moveAndWork(content: NodeJson[], isWhole: boolean, act: (client: Client) => unknown, away?: 0 | 1) {
  const state = Y.encodeStateAsUpdate(
    prosemirrorJSONToYDoc(documentSchema(), { type: 'doc', content }, 'default'),
  )
  const clients = ['A', 'B', 'C'].map((name, i) => openClient(name, state, undefined, 1000 + i))
  const [mover, other] = clients
  const line = new Line(clients, () => 1)
  const settle = () => {
    for (let i = 0; i < 3; i++) {
      line.settle()
      vi.runOnlyPendingTimers()
    }
  }
  const lines = () => {
    const texts = clients.map(({ editor }) => editor.getText({ blockSeparator: '|' }).replace(/\|+/g, '|'))
    expect(new Set(texts).size).toBe(1)
    return texts[0].split('|').filter(text => text)
  }
  if (away !== undefined) line.disconnect(clients[away])
  const startOf = (word: string) => behind(mover, word) - word.length
  // As a whole, the line goes with its end to before LAST. Otherwise only its words go, to behind
  // THIRD, whose line they then share.
  const paste = cut(mover.editor, startOf('THE OLD'), isWhole ? startOf('SECOND') : behind(mover, 'HERE'))
  endStep(mover.undoManager)
  paste(isWhole ? startOf('LAST') : behind(mover, 'THIRD'))
  endStep(mover.undoManager)
  // With the mover away, this gives the timeouts their turn before the other acts. In the other
  // cases nothing is settled here, because the other has to act on the line in its old place,
  // before he hears of the move.
  if (away === 0) settle()
  act(other)
  settle()
  // Apart from the rest, so that a test can do something before the one who is away comes back,
  // such as closing the other client.
  const reconnect = () => {
    if (away !== undefined) line.reconnect(clients[away])
    settle()
  }
  const close = () => {
    for (const { close } of clients) close()
  }
  return { clients, mover, other, settle, lines, reconnect, close }
}

const LINES = ['FIRST', 'THE OLD BOOKS ARE HERE', 'SECOND', 'THIRD', 'LAST'].map(p)

test.each(Object.entries(WORK))('whoever %s does so where another moves the line', (_name, [act, words]) => {
  for (const around of [(lines: NodeJson[]) => lines, asHeadings, inItems, inCells])
    for (const isWhole of around === inCells ? [false] : [true, false])
      for (const away of [0, 1, undefined] as const) {
        const { mover, settle, lines, reconnect, close } = moveAndWork(around(LINES), isWhole, act, away)
        reconnect()
        const moved = lines()
        const place = moved.findIndex(line => line.includes('BOOKS'))
        // Words moved alone stand behind THIRD in one line, so that word is taken out before
        // comparing. The details of the case are in both arrays just to tell in a failure which
        // one it was.
        const found = [around.name, isWhole, away, moved[place].replace('THIRD', '')]
        expect([...found, moved.join().match(/BOOKS/g)]).toEqual([
          around.name,
          isWhole,
          away,
          words,
          ['BOOKS'],
        ])
        expect(place).toBeGreaterThan(moved.indexOf('SECOND'))
        // Two undos, for paste and cut. Only the first three lines count then, since a word that
        // the other has pasted behind LAST stays there.
        for (let i = 0; isWhole && i < 2; i++) {
          mover.editor.commands.undo()
          settle()
        }
        if (isWhole) expect(lines().slice(0, 3)).toEqual(['FIRST', words, 'SECOND'])
        close()
      }
})

test('what one does to a line follows it also when he has closed the document before its mover comes back', () => {
  for (const [act, words] of Object.values(WORK)) {
    const { clients, other, lines, reconnect, close } = moveAndWork(LINES, true, act, 0)
    other.close()
    // lines() and close() read the same array, so the closed client has to go from it, or its text
    // would still be compared. The mover keeps index 0, under which reconnect() looks for him.
    // What the closed client did has reached the third one before.
    clients.splice(1, 1)
    reconnect()
    expect(lines().slice(1, 4)).toEqual(['SECOND', 'THIRD', words])
    close()
  }
})

test.each<[string, (client: Client) => unknown, string[]]>([
  ['heading', ({ editor }) => editor.commands.toggleHeading({ level: 2 }), ['heading']],
  ['item', ({ editor }) => editor.commands.toggleBulletList(), ['bulletList']],
  ['centred line', ({ editor }) => editor.commands.setTextAlign('center'), ['paragraph center']],
  ['line of two', ({ editor }) => press(editor, 'Enter'), ['paragraph', 'paragraph']],
])(
  'a line that one makes a new %s is that where another has moved it, and where he takes that back',
  (name, act, kinds) => {
    for (const away of [0, 1, undefined] as const) {
      const make = (client: Client) => {
        select(client.editor, behind(client, 'BOOKS'))
        act(client)
      }
      const { clients, mover, settle, lines, reconnect, close } = moveAndWork(LINES, true, make, away)
      reconnect()
      // The kinds of the blocks that hold BOOKS or HERE, with the alignment if there is one:
      // "paragraph center", or two entries once Enter has split the line. Only blocks directly in
      // the document count, so an item shows as its bulletList.
      const blocks = ({ editor }: Client) =>
        editor.state.doc.children.flatMap(({ type, attrs, textContent }) =>
          /BOOKS|HERE/.test(textContent) ? [[type.name, attrs.textAlign].filter(each => each).join(' ')] : [],
        )
      const words = kinds.length > 1 ? ['THE OLD BOOKS', ' ARE HERE'] : ['THE OLD BOOKS ARE HERE']
      expect([away, ...lines()]).toEqual([away, 'FIRST', 'SECOND', 'THIRD', ...words, 'LAST'])
      for (const client of clients) expect(blocks(client)).toEqual(kinds)
      // Where the other was away, he has put it there.
      if (away !== 1) {
        for (let i = 0; i < 2; i++) mover.editor.commands.undo()
        settle()
        expect(lines()).toEqual(['FIRST', ...words, 'SECOND', 'THIRD', 'LAST'])
        if (name !== 'centred line') for (const client of clients) expect(blocks(client)).toEqual(kinds)
      }
      close()
    }
  },
)

test('who takes away an empty line while another writes in it has deleted none of his words', () => {
  const clients = openAll([p('ONE TWO'), p(), p('LAST LINE')])
  const [{ editor }, other] = clients
  const { settle, text, close } = watch(clients)
  // Behind TWO plus 2 is inside the empty line. The other's Backspace there takes the line away
  // before NEW has arrived. As that deleted no letters, NEW stays in a line of its own, and "!"
  // goes behind it.
  select(editor, behind(clients[0], 'TWO') + 2)
  type(editor, 'NEW')
  select(other.editor, behind(other, 'TWO') + 2)
  press(other.editor, 'Backspace')
  settle()
  type(editor, '!')
  settle()
  expect(text()).toBe('ONE TWO|NEW!|LAST LINE')
  close()
})

test('words that one has pasted into a line are his again when two others move that line, one of them without connection', () => {
  const clients = openAll([p('ONE TWO'), p('LAST LINE'), p('MOVED '), p()], 'ABC')
  const [first, second, third] = clients
  const { line, settle, text, close } = watch(clients)
  const cutLine = (client: Client) => cut(client.editor, behind(client, 'ONE') - 3, behind(client, 'TWO') + 2)
  line.disconnect(third)
  const pasteSecond = cutLine(second)
  // While the second client has cut the line, the first puts "MOVED " at its start. The third,
  // without connection, cuts the line as it was without that. After both pastes it has to stand
  // once, still with MOVED before ONE.
  cut(first.editor, behind(first, 'MOVED ') - 6, behind(first, 'MOVED '))(behind(first, 'ONE') - 3)
  settle()
  pasteSecond(behind(second, 'LAST LINE') + 2)
  settle()
  const pasteThird = cutLine(third)
  line.reconnect(third)
  settle()
  pasteThird(behind(third, 'LAST LINE') + 2)
  settle()
  expect(text()).toBe('LAST LINE|MOVED ONE TWO')
  close()
})

test('an item that one begins below words which another pastes into a table stays in their cell, and no cell goes', () => {
  const cells = [
    ['ONE', 'TWO'],
    ['THREE', 'FOUR'],
  ]
  const content = cells.map(row => ({
    type: 'tableRow',
    content: row.map(text => ({ type: 'tableCell', content: [p(text)] })),
  }))
  const items = ['SIX', 'SEVEN'].map(text => ({ type: 'listItem', content: [p(text)] }))
  const clients = openAll([{ type: 'bulletList', content: items }, { type: 'table', content }, p()])
  const [first, second] = clients
  const { line, settle, text, close } = watch(clients)
  line.disconnect(first)
  // Enter at the start of SEVEN makes an empty item above it, and NEW is typed before SEVEN. At
  // the same time the other takes the words of SIX out of the item above and into the cell of
  // THREE.
  select(first.editor, behind(first, 'SEVEN') - 5)
  press(first.editor, 'Enter')
  type(first.editor, 'NEW ')
  cut(second.editor, behind(second, 'SIX') - 3, behind(second, 'SIX'))(behind(second, 'THREE'))
  line.reconnect(first)
  settle()
  expect(text()).toBe('|NEW SEVEN|ONE|TWO|THREESIX|FOUR')
  // text() shows no cells, so the rows are counted too: an empty cell more or less would leave the
  // words as they are.
  const rows: number[] = []
  first.editor.state.doc.descendants(node => {
    if (node.type.name === 'tableRow') rows.push(node.childCount)
  })
  expect(rows).toEqual([2, 2])
  close()
})

test('a card keeps its words while only some of them stand again', () => {
  const { other, writer, settle, close } = open([p('ONE TWO')])
  writer.type('!')
  settle()
  // Computed anew at each use, as the words move with the paste. All eight characters of ONE TWO!
  // are pasted, and the last four deleted before the writer hears of it, so just "ONE " stands
  // again. The card still has to hold all eight, and text() is not used because it wants no card.
  const end = () => behind(other, 'TWO!')
  const paste = cut(other.editor, end() - 8, end())
  settle()
  paste(behind(other, 'OTHER PLACE'))
  select(other.editor, end() - 4, end())
  other.editor.commands.deleteSelection()
  settle()
  expect(writer.inCard).toBe('ONE TWO!')
  close()
})

test('a sentence goes back in one piece with the line that its writer is in, when its mover takes paste and cut back', () => {
  const clients = openAll([p('AGENDA'), p('DECISIONS'), p('TILL'), p('REMARKS'), p('OLD TILL'), p('NEXT')])
  const [writing, mover] = clients
  const { writer, wait, settle, text, close } = watch(clients)
  // Three lines, without the last one's end, go before DECISIONS. The sentence is then typed in
  // three parts: in the pasted line, after the paste is taken back, and after the cut is. Each
  // part has to follow the one before, though the line changes its place under the caret.
  const paste = cut(mover.editor, behind(mover, 'REMARKS') - 7, behind(mover, 'NEXT'))
  endStep(mover.undoManager)
  paste(behind(mover, 'DECISIONS') - 9)
  settle()
  select(writing.editor, behind(writing, 'NEXT'))
  const write = (words: string) => {
    for (const letter of words) {
      writer.type(letter)
      wait()
    }
  }
  write(' MEETING')
  mover.editor.commands.undo()
  write(' IS ON')
  mover.editor.commands.undo()
  write(' THURSDAY')
  settle()
  expect(text()).toBe('AGENDA|DECISIONS|TILL|REMARKS|OLD TILL|NEXT MEETING IS ON THURSDAY')
  close()
})

test.each(['FIRST TITLE', 'SECOND LINE', 'LAST WORD'])(
  'a line that one begins below %s goes along where another moves that chapter, with his caret',
  place => {
    const heading = (text: string): NodeJson => ({ ...p(text), type: 'heading', attrs: { level: 1 } })
    const chapter = [heading('FIRST TITLE'), p('SECOND LINE'), p('LAST WORD')]
    for (const isDown of [true, false])
      for (const words of ['', 'NEW']) {
        const clients = openAll([
          heading('A'),
          p('a'),
          p('aa'),
          ...chapter,
          heading('B'),
          p('b'),
          p('bb'),
          heading('C'),
        ])
        const [{ editor }, mover] = clients
        const { writer, settle, text, close } = watch(clients)
        // The headings are A, FIRST TITLE, B and C; the second is moved, either to before C or to
        // the top. The other presses Enter before that arrives, so he still splits a line at its
        // old place.
        const [, moved, ...others] = headingsOf(mover.editor.state.doc)
        select(editor, behind(clients[0], place))
        moveSection(mover.editor, moved, isDown ? others[1].pos : 0)
        press(editor, 'Enter')
        if (words) writer.type(words)
        settle()
        writer.type(' LINE')
        settle()
        const lines = chapter.map(({ content }) => content![0].text!)
        // The new line belongs directly below the one it was begun in. Without words it is " LINE"
        // alone, typed after the move has arrived: that shows whether the caret went along with
        // the empty line.
        lines.splice(lines.indexOf(place) + 1, 0, `${words} LINE`)
        const own = lines.join('|')
        expect(text()).toBe(isDown ? `A|a|aa|B|b|bb|${own}|C` : `${own}|A|a|aa|B|b|bb|C`)
        close()
      }
  },
)

test('points that one has cut, and another puts back from his card, are points again on their levels', () => {
  const item = (text: string, ...more: NodeJson[]): NodeJson => ({
    type: 'listItem',
    content: [p(text), ...more],
  })
  const list = (...content: NodeJson[]): NodeJson => ({ type: 'orderedList', content })
  const points = list(item('ONE'), item('TWO', list(item('FIRST'), item('SECOND'))), item('THREE'))
  for (const [own, levels] of Object.entries({ TWO: 1, FIRST: 2 })) {
    const clients = openAll([p('ABOVE'), points, p('BELOW')])
    const [first, second] = clients
    const { line, writer, settle, close } = watch(clients)
    line.disconnect(first)
    select(first.editor, behind(first, own))
    writer.type(' MORE')
    // From ONE to behind FIRST, so the cut takes points of the outer list and the beginning of the
    // inner one. What was typed without connection meanwhile ends up in the writer's card.
    cut(second.editor, behind(second, 'ONE') - 3, behind(second, 'FIRST'))
    line.reconnect(first)
    settle()
    expect(writer.inCard).toBe(`${own} MORE`)
    writer.putBack()
    settle()
    for (const client of clients) {
      const $line = client.editor.state.doc.resolve(behind(client, `${own} MORE`))
      // The blocks around the line from the document down, without the line itself; the ordered
      // lists among them give its level. The last check wants the line as the first child of an
      // item, and not as a second paragraph behind another one.
      const around = Array.from({ length: $line.depth }, (_, depth) => $line.node(depth).type.name)
      expect(around.filter(name => name === 'orderedList')).toHaveLength(levels)
      expect([$line.node(-1).type.name, $line.index(-1)]).toEqual(['listItem', 0])
    }
    close()
  }
})

test('a new point whose list somebody was cutting follows its neighbour to where that is pasted', () => {
  const point = (text: string, ...below: NodeJson[]): NodeJson => ({
    type: 'listItem',
    content: [p(text), ...(below.length ? [{ type: 'orderedList', content: below }] : [])],
  })
  const points = [
    point('FAIR', point('FOOD', point('BREAD'), point('JUICE'), point('CUPS')), point('GAMES')),
    point('LIBRARY'),
  ]
  const clients = openAll([p('FIRST LINE'), { type: 'orderedList', content: points }, p()])
  const { writer, settle, text, close } = watch(clients)
  const [first, second] = clients
  for (const { undoManager } of clients) undoManager.captureTimeout = Number.POSITIVE_INFINITY
  const levelOf = (word: string) => first.editor.state.doc.resolve(behind(first, word)).depth
  select(first.editor, behind(first, 'JUICE'))
  press(first.editor, 'Enter')
  writer.type('ICE')
  // Takes the point FOOD with its whole list, up to the start of GAMES. ICE has not arrived here,
  // so it is not among what is cut and goes to a card. Put back after the paste, it has to stand
  // between JUICE and CUPS in the new place, on their level.
  const paste = cut(second.editor, behind(second, 'FOOD') - 4, behind(second, 'GAMES') - 5)
  settle()
  expect(writer.inCard).toBe('ICE')
  endStep(second.undoManager)
  paste(behind(second, 'LIBRARY') - 7)
  settle()
  endStep(first.undoManager)
  writer.putBack()
  settle()
  expect(text()).toBe('FIRST LINE|FAIR|GAMES|FOOD|BREAD|JUICE|ICE|CUPS|LIBRARY')
  expect(levelOf('ICE')).toBe(levelOf('JUICE'))
  // The writer's undo takes ICE away again; the other's two then bring FOOD and its list home
  // without it.
  first.editor.commands.undo()
  settle()
  for (let i = 0; i < 2; i++) {
    second.editor.commands.undo()
    settle()
  }
  expect(text()).toBe('FIRST LINE|FAIR|FOOD|BREAD|JUICE|CUPS|GAMES|LIBRARY')
  close()
})

test.each([
  ['a line', '', true],
  ['a part of one', ' REST', true],
  ['a part of one, which stays with its writer', ' REST', false],
])(
  'a word typed among others that somebody else has pasted elsewhere without connection stands with them: %s',
  (_what, rest, isMovedTwice) => {
    for (const away of [0, 1]) {
      const clients = openAll(['ONE', `TWO WORDS${rest}`, 'THREE', 'FOUR'].map(p))
      // Each of the two clients is once the one without connection, while their order for watch()
      // stays the same.
      const [absent, other] = away ? clients.toReversed() : clients
      const { line, settle, text, close } = watch(clients)
      const move = (client: Client, place: string) => {
        const paste = cut(client.editor, behind(client, 'TWO') - 3, behind(client, 'WORDS'))
        select(client.editor, behind(client, place))
        press(client.editor, 'Enter')
        paste(client.editor.state.selection.from)
      }
      line.disconnect(absent)
      move(absent, 'FOUR')
      // In the third row the other moves nothing: NEW is typed in the old place and has to follow
      // the words to below FOUR, where the absent one has pasted them. In the first two it is
      // typed in the other's own paste below ONE.
      if (isMovedTwice) move(other, 'ONE')
      select(other.editor, behind(other, 'TWO'))
      type(other.editor, ' NEW')
      line.reconnect(absent)
      settle()
      // Sorted on both sides, so that the place where the words end up is left open. REST comes
      // first because its leading space sorts before letters.
      const lines = [...(rest ? [rest] : []), 'FOUR', 'ONE', 'THREE', 'TWO NEW WORDS']
      expect(text().split('|').toSorted()).toEqual(lines)
      close()
    }
  },
)

test('a word typed in a chapter stays in its sentence, where one moves the chapter and another, without connection, lines out of it', () => {
  const heading = (text: string): NodeJson => ({ ...p(text), type: 'heading', attrs: { level: 1 } })
  const chapters = [heading('TWO'), p('ALPHA WORDS'), p('BETA WORDS'), heading('THREE'), p('PLACE')]
  for (const away of [0, 1]) {
    const clients = openAll([heading('ONE'), ...chapters, heading('FOUR')])
    const [absent, other] = away ? clients.toReversed() : clients
    const { line, settle, text, close } = watch(clients)
    line.disconnect(absent)
    // Both lines leave the chapter for below PLACE, while the other moves the chapter to before
    // FOUR and types in BETA. NEW must stay between BETA and WORDS wherever that line ends up; the
    // sorted texts leave the place open.
    const paste = cut(absent.editor, behind(absent, 'ALPHA') - 5, behind(absent, 'BETA WORDS'))
    select(absent.editor, behind(absent, 'PLACE'))
    press(absent.editor, 'Enter')
    paste(absent.editor.state.selection.from)
    const headings = headingsOf(other.editor.state.doc)
    moveSection(other.editor, headings[1], headings[3].pos)
    select(other.editor, behind(other, 'BETA'))
    type(other.editor, ' NEW')
    line.reconnect(absent)
    settle()
    const lines = ['ALPHA WORDS', 'BETA NEW WORDS', 'FOUR', 'ONE', 'PLACE', 'THREE', 'TWO']
    expect(text().split('|').toSorted()).toEqual(lines)
    close()
  }
})
