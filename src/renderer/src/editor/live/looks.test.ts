// @vitest-environment happy-dom
// Bold words, comments, sizes and the like stay with their letters, whatever somebody else does to the line.
import type { Transaction } from '@tiptap/pm/state'
import { prosemirrorJSONToYDoc } from '@tiptap/y-tiptap'
import { expect, test } from 'vitest'
import { applyAwarenessUpdate, encodeAwarenessUpdate } from 'y-protocols/awareness'
import * as Y from 'yjs'
import { takeDelivery } from '../../../../common/sync'
import { Line } from '../../lib/testing/line'
import { resolveAll, resolveInto } from '../review'
import { writeThread } from '../review/threads'
import { documentSchema } from '../schema'
import { behind, type Client, openClient } from '../testing/clients'
import { cut, press, select, type } from '../testing/edits'
import { endStep } from '../undo/history'
import { watchTornWords } from './lines/tornWords'

/**
 * This is the shared starting line: a single unmarked paragraph. A look that a test later finds on
 * it was therefore put there by that test.
 */
const START = {
  type: 'doc',
  content: [{ type: 'paragraph', content: [{ type: 'text', text: 'one WORD more' }] }],
}
/**
 * Position 0 stands before the paragraph and 1 before its first letter, so "one " spans 1 to 5,
 * WORD 5 to 9 and " more" 9 to 14. The bare numbers 1 and 14 in the tests below are the two ends
 * of this text.
 */
const [FROM, TO] = [5, 9]

type Act = (client: Client) => unknown
/**
 * Each of these works on the current selection, so select the words first, as `run` does. Size and
 * colour are two attributes of the same `textStyle` mark, which is why they get a test of their
 * own for two people.
 */
const LOOKS: Record<string, Act> = {
  bold: ({ editor }) => editor.commands.toggleBold(),
  comment: ({ editor }) => editor.commands.setMark('comment', { id: 'C1' }),
  size: ({ editor }) => editor.commands.setMark('textStyle', { fontSize: '20pt' }),
  colour: ({ editor }) => editor.commands.setMark('textStyle', { color: '#ff0000' }),
}
/**
 * The split narrows the selection to a caret before WORD, so "one " stays behind and "WORD more"
 * goes to a new paragraph. The other two change the block around whatever is selected.
 */
const REMAKING: Record<string, Act> = {
  splits: ({ editor }) => {
    select(editor, FROM)
    press(editor, 'Enter')
  },
  'makes a heading of': ({ editor }) => editor.commands.toggleHeading({ level: 2 }),
  'makes an item of': ({ editor }) => editor.commands.toggleBulletList(),
}

/** Each run of letters that has a look, with what it shows. */
function looksIn({ editor }: Client): string[] {
  const runs: string[] = []
  editor.state.doc.descendants(({ isText, marks, text }) => {
    // Bold has no attributes to show, so its name stands for it. Other marks show their attribute
    // values that are not null, so a mark without any, such as italic, leaves no trace here.
    const looks = marks.flatMap(({ type, attrs }) =>
      type.name === 'bold' ? ['bold'] : Object.values(attrs).filter(value => value !== null),
    )
    // Sorting makes the answer independent of the order of the marks: size and colour together
    // give "WORD: #ff0000,20pt" whichever was set first. Letters without a look are left out, so
    // an empty list means that the whole document is plain.
    if (isText && looks.length) runs.push(`${text}: ${looks.sort().join()}`)
  })
  return runs
}

function openBoth() {
  // Both clients start from the same encoded state and so share the same Yjs items. Converting
  // START once per client would create unrelated items, and merging those would double the line.
  const state = Y.encodeStateAsUpdate(prosemirrorJSONToYDoc(documentSchema(), START, 'default'))
  const clients = [...'AB'].map((name, i) => openClient(name, state, undefined, 1000 + i))
  const line = new Line(clients, () => 2)
  // The act gets an undo step of its own, because the open step is ended just before it. The
  // selection is always 5 to 9, which is WORD only as long as nothing in front of it has moved.
  const run = (client: Client, act: Act) => {
    select(client.editor, FROM, TO)
    endStep(client.undoManager)
    act(client)
  }
  // Updates are delivered first, then both editors must show exactly these runs in this order.
  // Called without arguments, it demands that no look is left anywhere.
  const expectLooks = (...looks: string[]) => {
    line.settle()
    for (const client of clients) expect(looksIn(client)).toEqual(looks)
  }
  // Only this client's own last step is taken back, but the result is checked in both editors.
  const undo = ({ editor }: Client, ...looks: string[]) => {
    editor.commands.undo()
    expectLooks(...looks)
  }
  const close = () => {
    for (const client of clients) client.close()
  }
  return { clients, line, run, expectLooks, undo, close }
}

/**
 * These are the texts that `looksIn` gives for the entries of LOOKS, under the same keys.
 */
const SHOWN: Record<string, string> = { bold: 'bold', comment: 'C1', size: '20pt', colour: '#ff0000' }

test.each(Object.keys(REMAKING))('words keep their look when someone else %s their line', name => {
  // With `absent` null both are connected, otherwise the client of that index is cut off while the
  // two act. Three looks by three connections make nine rounds for each way of remaking the line.
  for (const look of ['bold', 'comment', 'size'])
    for (const absent of [null, 0, 1]) {
      const { clients, line, run, expectLooks, undo, close } = openBoth()
      const [owner, other] = clients
      if (absent !== null) line.disconnect(clients[absent])
      // Nothing is settled between these two acts, so they count as simultaneous even when both
      // clients are connected.
      run(owner, LOOKS[look])
      run(other, REMAKING[name])
      if (absent !== null) line.reconnect(clients[absent])
      const shown = `WORD: ${SHOWN[look]}`
      // At this point the look may have spread to the word beside: "WORD more: bold" is read as
      // "WORD: bold". The checks after the undo go through `expectLooks` and allow no such
      // spreading.
      const found = () => looksIn(other).map(run => run.replace(' more', ''))
      line.settle()
      // The look and the absent client stand on both sides only so that a failure tells which
      // round it was.
      expect([look, absent, ...found()]).toEqual([look, absent, shown])
      // Whoever remade the line takes that back, and then the other his look.
      undo(other, shown)
      undo(owner)
      owner.editor.commands.redo()
      expectLooks(shown)
      close()
    }
})

test.each(Object.keys(REMAKING))(
  'words of several people are bold as a whole when someone %s their line without connection',
  name => {
    const { clients, line, expectLooks, close } = openBoth()
    const [one, other] = clients
    // The caret at 7 stands between WO and RD, so the word becomes WOnewRD, with letters from two
    // clients. Both must know it before the connection is cut.
    select(one.editor, FROM + 2)
    type(one.editor, 'new')
    line.settle()
    line.disconnect(one)
    // The three new letters move the end of the word from 9 to 12.
    select(other.editor, FROM, TO + 3)
    other.editor.commands.toggleBold()
    // This calls the act directly instead of through `run`, whose fixed end at 9 would now fall
    // inside the longer word.
    select(one.editor, FROM)
    REMAKING[name](one)
    line.reconnect(one)
    // A single run is expected. If the letters of one of the two writers had missed the bold, the
    // word would show up in pieces.
    expectLooks('WOnewRD: bold')
    close()
  },
)

test('without connection, what one has made of a line and its words last is what they stay', () => {
  const aligned = (textAlign: string): Act => {
    return ({ editor }) => editor.commands.updateAttributes('paragraph', { textAlign })
  }
  const toggled: Act = ({ editor }) => editor.commands.toggleBold()
  // In each pair the last act replaces or removes what the first one set. If the first came back
  // on reconnecting, the document would differ from the one made offline.
  const acts: [first: Act, last: Act][] = [
    [aligned('center'), aligned('left')],
    [toggled, toggled],
    [LOOKS.size, ({ editor }) => editor.commands.unsetMark('textStyle')],
  ]
  for (const [first, last] of acts) {
    const { clients, line, run, close } = openBoth()
    const [one] = clients
    line.disconnect(one)
    run(one, first)
    // This makes new letters of these words.
    run(one, REMAKING.splits)
    // The split closes one paragraph and opens another, which adds two positions: WORD now spans 7
    // to 11.
    select(one.editor, FROM + 2, TO + 2)
    last(one)
    // This is taken before the connection returns, so it holds what this client saw last. Both
    // documents must equal it entirely, attributes of the lines included.
    const made = one.editor.getJSON()
    line.reconnect(one)
    line.settle()
    expect(clients.map(({ editor }) => editor.getJSON())).toEqual([made, made])
    close()
  }
})

test.each([0, 1])(
  'words that two have moved look as they did, also where no. %i had no connection',
  absent => {
    const { clients, line, run, expectLooks, close } = openBoth()
    run(clients[0], LOOKS.bold)
    clients[0].editor.commands.insertContentAt(
      clients[0].editor.state.doc.content.size,
      '<p>TWO</p><p>THREE</p>',
    )
    expectLooks('WORD: bold')
    line.disconnect(clients[absent])
    // The first client moves the line behind THREE and the second moves it behind TWO. `cut` runs
    // before the argument of the second call is worked out, so the target is looked up in the
    // document as the cut has left it.
    for (const [i, place] of ['THREE', 'TWO'].entries())
      cut(clients[i].editor, 1, behind(clients[i], 'more'))(behind(clients[i], place))
    line.settle()
    line.reconnect(clients[absent])
    // The list must hold exactly one run. If both moves had left a bold copy of the word, there
    // would be two.
    expectLooks('WORD: bold')
    close()
  },
)

test('of two who set the size and the colour of the same words, at once or one after the other, each takes back his own', () => {
  for (const isAtOnce of [true, false])
    for (const [first, second] of [
      ['size', 'colour'],
      ['colour', 'size'],
    ]) {
      const { clients, line, run, expectLooks, undo, close } = openBoth()
      run(clients[0], LOOKS[first])
      // Settling here lets the second person act on words that already have the first look.
      // Without it neither has heard of the other.
      if (!isAtOnce) line.settle()
      run(clients[1], LOOKS[second])
      expectLooks('WORD: #ff0000,20pt')
      // Since both values live in one mark, taking back the whole mark would also remove what the
      // other person set. Only the second look may be left here, and nothing after the second
      // undo.
      undo(clients[0], `WORD: ${SHOWN[second]}`)
      undo(clients[1])
      close()
    }
})

test.each([0, 1])(
  'what two have struck out of a line at once is struck as a whole, and stands again with an undo (%i)',
  by => {
    // One person strikes the whole line and the other the range given here, so `both` is the part
    // that two have struck. The ranges lie in the middle, at the start and at the end of the line.
    for (const [from, to, both] of [
      [FROM, TO, 'WORD'],
      [1, TO, 'one WORD'],
      [FROM, 14, 'WORD more'],
    ] as const) {
      const { clients, line, close } = openBoth()
      // The number decides which of the two strikes everything and later undoes it. `toReversed`
      // gives a copy, so `clients` keeps its order for the checks.
      const [one, other] = by ? clients.toReversed() : clients
      const strike = ({ name, editor }: Client, from: number, to: number) => {
        Object.assign(editor.storage.trackChanges, { enabled: true, author: name })
        select(editor, from, to)
        press(editor, 'Backspace')
      }
      // This collects the text that has no deletion mark, for each client and after delivery.
      // Struck text that is still in the document counts as gone.
      const standing = () => {
        line.settle()
        return clients.map(({ editor }) => {
          let words = ''
          editor.state.doc.descendants(({ text, marks }) => {
            if (text && !marks.some(({ type }) => type.name === 'deletion')) words += text
          })
          return words
        })
      }
      strike(one, 1, 14)
      strike(other, from, to)
      expect(standing()).toEqual(['', ''])
      one.editor.commands.undo()
      // For "WORD" this is "one  more" with two spaces. The part that both struck is cut from the
      // results as well, so it may stand or be struck, but only as a whole: a leftover such as
      // "WO" would fail.
      const outside = 'one WORD more'.replace(both, '')
      expect(standing().map(words => words.replace(both, ''))).toEqual([outside, outside])
      close()
    }
  },
)

test.each(Object.keys(LOOKS))('%s goes on over the words beside, with others in the document', name => {
  // Inside this test START is a position and hides the document of that name above.
  const [START, END] = [1, 14]
  for (const [from, to, shown] of [
    [TO, END, 'WORD more'],
    [FROM, END, 'WORD more'],
    [START, FROM, 'one WORD'],
  ] as const) {
    const { clients, line, run, expectLooks, close } = openBoth()
    run(clients[0], LOOKS[name])
    line.settle()
    // The second range either touches the words that have the look or includes them. Where it
    // includes them, toggling bold still adds it, because part of the selection is plain. Text
    // with equal marks joins, so one single run must come out.
    select(clients[0].editor, from, to)
    LOOKS[name](clients[0])
    expectLooks(`${shown}: ${SHOWN[name]}`)
    close()
  }
})

test('all that one types with tracking on is tracked, with others in the document', () => {
  const { clients, line, close } = openBoth()
  const [{ editor }] = clients
  editor.storage.trackChanges.enabled = true
  // The caret stands behind "one", in front of " WORD". The typed text also ends in " W", so the
  // same letters follow one another and the text alone does not tell which are new.
  select(editor, FROM - 1)
  for (const letter of ' ab cd W') {
    type(editor, letter)
    // Delivering after every letter puts the other client's traffic between the keystrokes, so
    // caret and tracking have to survive it each time.
    line.settle()
  }
  for (const client of clients) {
    const tracked: string[] = []
    client.editor.state.doc.descendants(({ marks, text }) => {
      if (marks.some(mark => mark.type.name === 'insertion')) tracked.push(text!)
    })
    expect(tracked).toEqual([' ab cd W'])
  }
  close()
})

const struck = { author: 'C', date: '2026-01-01' }

test('of two tracked line breaks that two make in one line at once, each has its mark', () => {
  // Each pair holds the place of the first and of the second client's break: apart in both orders,
  // at the same spot, and at either end of the line.
  for (const places of [
    [FROM, TO],
    [TO, FROM],
    [TO, TO],
    [14, 14],
    [1, TO],
    [1, 1],
  ]) {
    const { clients, line, close } = openBoth()
    for (const [i, { name, editor }] of clients.entries()) {
      Object.assign(editor.storage.trackChanges, { enabled: true, author: name })
      select(editor, places[i])
      press(editor, 'Enter')
      type(editor, name)
    }
    line.settle()
    for (const { editor } of clients) {
      const { doc } = editor.state
      // Two breaks make three paragraphs. The mark of a break sits on the paragraph in front of
      // it, so the last one has none.
      expect(doc.children.map(({ attrs }) => !!attrs.trackBlock)).toEqual([true, true, false])
      // All changes are rejected in a transaction that is not dispatched, so the editor stays as
      // it is. A break that was left would show as "|", and a typed name that was left would show
      // as a letter.
      expect(resolveInto(editor.state.tr, false, () => true).doc.textBetween(0, 14, '|')).toBe(
        'one WORD more',
      )
    }
    close()
  }
})

test('words that are typed in or behind others, while somebody strikes these out or accepts that they are, stay as they are', () => {
  // The first place is inside WORD, between WO and RD, the second right behind it, where the mark
  // on WORD ends.
  for (const at of [FROM + 2, TO])
    for (const isAccepted of [false, true]) {
      const { clients, line, run, expectLooks, close } = openBoth()
      const [typist, other] = clients
      const strike: Act = ({ editor }) => editor.commands.setMark('deletion', struck)
      // To be accepted, the deletion must already be there and known to the typist. Otherwise the
      // striking happens later, at the same time as the typing.
      if (isAccepted) run(other, strike)
      line.settle()
      select(typist.editor, at)
      type(typist.editor, 'new')
      // Accepting is played by deleting the struck words. Whoever does so has not yet received
      // "new" and can neither strike nor delete it knowingly.
      run(other, isAccepted ? ({ editor }) => editor.commands.deleteSelection() : strike)
      line.settle()
      for (const { editor } of clients)
        editor.state.doc.descendants(({ isText, marks, text }) => {
          // The word " more" is checked along with the typed one, so that the deletion mark does
          // not run on past WORD either.
          if (isText && /new|more/.test(text!))
            expect([at, isAccepted, text, marks]).toMatchObject([at, isAccepted, text, []])
        })
      if (isAccepted) expectLooks()
      close()
    }
})

test('nobody strikes out words that somebody wrote without connection, also before his program was started again', () => {
  for (const at of [FROM + 2, TO, 14])
    for (const isStartedAgain of [false, true]) {
      const { clients, line, close } = openBoth()
      const [typist, other] = clients
      line.disconnect(typist)
      select(typist.editor, at)
      type(typist.editor, 'new')
      // This is a document without an editor. The watcher is attached while it is still empty,
      // before any update reaches it.
      const closed = new Y.Doc()
      const isLeftToEditor = watchTornWords(closed)
      if (isStartedAgain) {
        const copy = Y.encodeStateAsUpdate(typist.ydoc)
        Y.applyUpdate(closed, copy)
        typist.close()
        // The new client is copied into the old object, so `typist` and the entry in `clients`
        // both go on meaning the live one. It starts from the saved copy under another number, and
        // the line has to listen to it anew.
        Object.assign(typist, openClient('A', copy, undefined, 1002))
        line.listen(typist)
      }
      select(other.editor, 1, 14)
      other.editor.commands.setMark('deletion', struck)
      const [stateVector, updates] = [Y.encodeStateVector(other.ydoc), [Y.encodeStateAsUpdate(other.ydoc)]]
      takeDelivery(closed, { updates, stateVector }, 'network')
      // Only after a restart does the closed document hold "new" when the strike arrives. In the
      // other case it was empty until then, so there is nothing to leave to an editor.
      expect(isLeftToEditor()).toBe(isStartedAgain)
      line.reconnect(typist)
      for (const { editor } of clients) {
        // The other person struck the whole line without knowing of "new". So the typed word must
        // be the only text without a mark, in both editors.
        const standing = editor.state.doc.firstChild!.children.filter(({ marks }) => !marks.length)
        expect([at, isStartedAgain, standing.map(({ text }) => text)]).toEqual([at, isStartedAgain, ['new']])
      }
      close()
    }
})

test('while changes are tracked, what the same person is just writing on another device is struck out, never gone', () => {
  const state = Y.encodeStateAsUpdate(prosemirrorJSONToYDoc(documentSchema(), START, 'default'))
  const devices = [1000, 1001].map(id => openClient('Sara', state, undefined, id))
  const [one, other] = devices
  const line = new Line(devices, () => 2)
  // The devices are told of each other's presence by hand, and both carry the same author name.
  // The name alone therefore cannot tell whose text is whose.
  for (const { awareness, editor } of devices) {
    for (const to of devices)
      applyAwarenessUpdate(to.awareness, encodeAwarenessUpdate(awareness, [awareness.clientID]), 'test')
    Object.assign(editor.storage.trackChanges, { enabled: true, author: 'Sara' })
  }
  const struck = ({ editor }: Client) =>
    editor.state.doc.firstChild!.children.map(
      ({ text, marks }) => `${text}${marks.some(({ type }) => type.name === 'deletion') ? '-' : ''}`,
    )
  select(one.editor, FROM)
  type(one.editor, 'new ')
  line.settle()
  select(other.editor, 1)
  type(other.editor, 'own ')
  // One less than the content size is the end of the text, in front of the closing of the only
  // paragraph.
  select(other.editor, 1, other.editor.state.doc.content.size - 1)
  other.editor.commands.deleteSelection()
  line.settle()
  for (const device of devices) {
    // "own " was typed on the device that deletes, so it disappears altogether. "new " came from
    // the other device and stays as struck text, in a run of its own.
    expect(struck(device)).toEqual(['one -', 'new -', 'WORD more-'])
    device.close()
  }
})

test.each([true, false])(
  'changes of a long text that were all accepted (%s) or rejected are tracked again after the undo',
  accept => {
    const mark = (type: string, more = {}) => ({ type, attrs: { author: 'A', date: '', ...more } })
    const pieces = [
      { type: 'text', text: 'kept ' },
      { type: 'text', text: 'gone ', marks: [mark('deletion')] },
      { type: 'text', text: 'new ', marks: [mark('insertion'), { type: 'italic' }] },
      { type: 'text', text: 'bold', marks: [{ type: 'bold' }, mark('formatChange', { before: '[]' })] },
    ]
    // The four pieces are plain, deleted, inserted and reformatted text, repeated over 90
    // paragraphs so that one decision covers many changes.
    const content = Array.from({ length: 90 }, () => ({ type: 'paragraph', content: pieces }))
    const ydoc = prosemirrorJSONToYDoc(documentSchema(), { type: 'doc', content }, 'default')
    const client = openClient('A', Y.encodeStateAsUpdate(ydoc))
    const { editor } = client
    // The comparison uses the editor's own JSON instead of the input, since the editor fills in
    // default attributes that the input leaves out.
    const before = editor.getJSON()
    resolveAll(editor, accept)
    const after = editor.getJSON()
    expect(editor.getText()).not.toContain(accept ? 'gone' : 'new')
    for (const state of [before, after, before]) {
      // The states are compared by identity: reaching `after` takes a redo, reaching `before` an
      // undo. The sequence is undo, redo, undo, which shows that the first undo has not spoilt the
      // steps.
      editor.commands[state === after ? 'redo' : 'undo']()
      expect(editor.getJSON()).toEqual(state)
    }
    client.close()
  },
)

test('a line that is pasted over itself without its looks has them again after the undo', () => {
  const bold = [{ type: 'bold' }]
  const content = ['one', 'two'].map(text => ({
    type: 'paragraph',
    content: [
      { type: 'text', text: `${text} ` },
      { type: 'text', text: 'more', marks: bold },
    ],
  }))
  const ydoc = prosemirrorJSONToYDoc(documentSchema(), { type: 'doc', content }, 'default')
  const client = openClient('A', Y.encodeStateAsUpdate(ydoc))
  const { editor } = client
  const { state, view } = editor
  // The new lines have the same type and text but no marks, so the undo has nothing but looks to
  // bring back.
  const plain = state.doc.children.map(line => line.type.create(null, state.schema.text(line.textContent)))
  view.dispatch(state.tr.replaceWith(0, state.doc.content.size, plain))
  expect(looksIn(client)).toEqual([])
  editor.commands.undo()
  expect(looksIn(client)).toEqual(['more: bold', 'more: bold'])
  client.close()
})

test.each(['td', 'th'])(
  'headings (%s) over which a longer list is pasted have their looks again after the undo',
  cell => {
    const client = openClient('A')
    const { editor, undoManager } = client
    const table = (heading: string, rows: string[]) =>
      `<table>${[heading, ...rows.map(row => `<td>${row}</td>`)].map(row => `<tr>${row}</tr>`).join('')}</table>`
    const heading = `<${cell}><span style="color: #ff0000"><strong>Exam</strong></span></${cell}>`
    editor.commands.setContent(table(heading, ['Algebra', 'Logic']))
    // This separates filling the table from the paste. Otherwise one undo could take back both and
    // leave no table to compare.
    endStep(undoManager)
    const { doc: before } = editor.state
    select(editor, behind(client, 'Exam'))
    // Four rows are pasted over three, starting at the heading. The pasted heading is bold but has
    // no colour and is a plain cell, so the undo must restore the colour and, in the `th` case,
    // the kind of cell.
    editor.view.pasteHTML(table('<td><b>Exam</b></td>', ['Biology', 'Physics', 'Music']))
    const { doc: after } = editor.state
    expect(looksIn(client)).toEqual(['Exam: bold'])
    for (const [go, doc] of [
      ['undo', before],
      ['redo', after],
      ['undo', before],
    ] as const) {
      editor.commands[go]()
      expect(editor.state.doc.toJSON()).toEqual(doc.toJSON())
    }
    client.close()
  },
)

test.each(['bold', 'deletion'])(
  'undo of earlier steps leaves words as they were after that of their %s, others having typed in them',
  look => {
    const { clients, line, undo, expectLooks, close } = openBoth()
    const [one, other] = clients
    select(one.editor, 1)
    type(one.editor, 'So ')
    // The typed "So " has moved everything by three, so the word is looked up by its text instead
    // of by FROM and TO.
    select(one.editor, behind(one, 'one '), behind(one, 'WORD'))
    endStep(one.undoManager)
    for (const { editor, name } of clients)
      Object.assign(editor.storage.trackChanges, { enabled: look === 'deletion', author: name })
    if (look === 'bold') one.editor.commands.toggleBold()
    else press(one.editor, 'Delete')
    line.settle()
    select(other.editor, behind(other, 'WO'))
    type(other.editor, 'new')
    line.settle()
    one.editor.commands.undo()
    line.settle()
    // The typed letters have a look of their own, bold or that of a tracked insertion. It is kept
    // as found because the latter contains a date, and only the text before the first colon is
    // compared.
    const looks = looksIn(one)
    expect(looks.map(run => run.split(':')[0])).toEqual(['new'])
    // This second undo removes "So ", a step older than the look. The looks of "new" must come
    // through it unchanged, and through the redo as well.
    undo(one, ...looks)
    expect(one.editor.getText()).toBe('one WOnewRD more')
    one.editor.commands.redo()
    expectLooks(...looks)
    close()
  },
)

test('undo and redo of steps that each make another line of one lead through the looks that it had', () => {
  const ydoc = prosemirrorJSONToYDoc(
    documentSchema(),
    { type: 'doc', content: [{ type: 'paragraph' }] },
    'default',
  )
  const { editor, undoManager, close } = openClient('A', Y.encodeStateAsUpdate(ydoc))
  const { heading, paragraph, tableOfContents } = editor.schema.nodes
  // `setNodeMarkup` sets all attributes anew, so the heading loses the alignment and the undo must
  // bring it back. The last step replaces positions 0 to 2, which is the whole empty paragraph.
  const steps: ((tr: Transaction) => Transaction)[] = [
    tr => tr.setNodeAttribute(0, 'textAlign', 'center'),
    tr => tr.setNodeMarkup(0, heading, { level: 1 }),
    tr => tr.setNodeMarkup(0, paragraph, { namedStyle: 'own' }),
    tr => tr.replaceWith(0, 2, [tableOfContents.create(), paragraph.create({ namedStyle: 'own' })]),
  ]
  const states = [editor.getJSON()]
  for (const step of steps) {
    endStep(undoManager)
    editor.view.dispatch(step(editor.state.tr))
    states.push(editor.getJSON())
  }
  // Four steps give five states. Undo visits the first four from the latest to the earliest, redo
  // the last four in order.
  const back = states.slice(0, -1).reverse()
  for (const [command, past] of [
    ['undo', back],
    ['redo', states.slice(1)],
  ] as const)
    for (const state of past) {
      editor.commands[command]()
      expect(editor.getJSON()).toEqual(state)
    }
  close()
})

/**
 * "sold" is struck out, with a comment, and "auctioned" stands in its place. Answers the looks once both have acted, with each of them
 * or nobody without connection, and one has undone it where that is asked.
 */
function reviewedByTwo(acts: readonly [Act, Act], undoing?: 0 | 1): string[][] {
  const who = { author: 'A', date: '2026-01-01T10:00' }
  const [comment, deletion, insertion] = [
    { type: 'comment', attrs: { id: 'C1' } },
    { type: 'deletion', attrs: who },
    { type: 'insertion', attrs: who },
  ]
  // "It was " spans 1 to 8, "sold" 8 to 12 and "auctioned" 12 to 21. The places that the callers
  // below pass in refer to this line.
  const words = [
    { type: 'text', text: 'It was ' },
    { type: 'text', text: 'sold', marks: [comment, deletion] },
    { type: 'text', text: 'auctioned', marks: [insertion] },
    { type: 'text', text: ' in spring' },
  ]
  const content = [{ type: 'paragraph', content: words }]
  const ydoc = prosemirrorJSONToYDoc(documentSchema(), { type: 'doc', content }, 'default')
  // The thread is written before the state is encoded, so both clients open with it.
  writeThread(ydoc, { id: 'C1', author: 'B', text: 'Really?', createdAt: 1, resolved: false, replies: [] })
  // The three rounds are nobody absent, the first absent and the second absent, which is why
  // callers expect three lists. Each round opens new clients from the same state.
  return [null, 0, 1].map(absent => {
    const clients = [...'AB'].map((name, i) =>
      openClient(name, Y.encodeStateAsUpdate(ydoc), undefined, 1000 + i),
    )
    const line = new Line(clients, () => 2)
    if (absent !== null) line.disconnect(clients[absent])
    acts.forEach((act, i) => {
      endStep(clients[i].undoManager)
      act(clients[i])
    })
    if (absent !== null) line.reconnect(clients[absent])
    line.settle()
    // By now each knows what the other did, so this undoes one act with the other's already merged
    // in. The settling after it carries the undo across.
    if (undoing !== undefined) clients[undoing].editor.commands.undo()
    line.settle()
    const [looks, others] = clients.map(looksIn)
    expect(others).toEqual(looks)
    for (const client of clients) client.close()
    return looks
  })
}

const accept: Act = ({ editor }) => resolveAll(editor, true)
const reject: Act = ({ editor }) => resolveAll(editor, false)
const splitAt =
  (at: number): Act =>
  ({ editor }) => {
    select(editor, at)
    press(editor, 'Enter')
  }

test.each([
  ['before', 4, ['auctioned: C1']],
  ['in', 15, ['auc: C1', 'tioned: C1']],
])(
  'an accepted change stays accepted, and its comment on the new words, though another splits the line %s them meanwhile',
  (_name, at, looks) => {
    // Accepting removes "sold", and its comment passes to "auctioned". Place 4 splits behind "It
    // ", and place 15 splits the new word after three letters, so that both halves must carry C1.
    expect(reviewedByTwo([accept, splitAt(at)])).toEqual([looks, looks, looks])
  },
)

test('struck words come back struck, and with their comment, though another has split the line meanwhile', () => {
  // The undo also takes the comment off "auctioned" again. The values are in sorted order: date,
  // author, comment.
  const looks = ['sold: 2026-01-01T10:00,A,C1', 'auctioned: 2026-01-01T10:00,A']
  expect(reviewedByTwo([accept, splitAt(4)], 0)).toEqual([looks, looks, looks])
})

test('a comment stays where two have decided on a change otherwise, or one has not heard of it', () => {
  const all = (looks: string) => [[looks], [looks], [looks]]
  // It may have gone to the word beside them too, until the old one was there again.
  const decided = reviewedByTwo([accept, reject])
  // Accepting removes "sold" and rejecting removes "auctioned", so the two decisions contradict
  // each other. Only the last run is compared, which leaves room for the comment on a word in
  // front of it.
  expect(decided.map(looks => looks.at(-1))).toEqual(['sold: C1', 'sold: C1', 'sold: C1'])
  // Whoever takes back what both have decided opens the whole change.
  const isOpen = ['sold: 2026-01-01T10:00,A,C1', 'auctioned: 2026-01-01T10:00,A']
  for (const decide of [accept, reject])
    for (const who of [0, 1] as const)
      expect(reviewedByTwo([decide, decide], who)).toEqual([isOpen, isOpen, isOpen])
  const ask: Act = ({ editor, ydoc }) => {
    writeThread(ydoc, { id: 'C2', author: 'B', text: 'Why?', createdAt: 2, resolved: false, replies: [] })
    // This selects "sold", the word that the other person removes by accepting. The new comment
    // must then move to "auctioned" together with the old one.
    editor.commands.setTextSelection({ from: 8, to: 12 })
    editor.commands.setMark('comment', { id: 'C2' })
  }
  expect(reviewedByTwo([accept, ask])).toEqual(all('auctioned: C1,C2'))
})

test.each([
  ['with a line break', 1],
  ['of a long text', 90],
])('struck words come back struck when all changes %s are accepted and that is undone', (_name, count) => {
  const mark = (type: string) => ({ type, attrs: struck })
  // The old and the new words share many letters, and the struck "n" follows another "n". From the
  // text alone one could not tell which letters were removed, so the undo has to get the marks
  // exactly right.
  const changed = {
    type: 'paragraph',
    attrs: { trackBlock: JSON.stringify({ ...struck, kind: 'ins' }) },
    content: [
      { type: 'text', text: 'old line', marks: [mark('deletion')] },
      { type: 'text', text: 'older linen', marks: [mark('insertion')] },
      { type: 'text', text: 'n', marks: [mark('deletion')] },
    ],
  }
  // Each changed line is followed by an empty paragraph, so the tracked break has something behind
  // it. A count of 1 gives two paragraphs, 90 gives 180.
  const lines = Array.from({ length: count }, () => [changed, { type: 'paragraph' }]).flat()
  const doc = { type: 'doc', content: lines }
  const client = openClient(
    'A',
    Y.encodeStateAsUpdate(prosemirrorJSONToYDoc(documentSchema(), doc, 'default')),
  )
  const { editor } = client
  const before = editor.getJSON()
  resolveAll(editor, true)
  expect(editor.state.doc.firstChild!.textContent).toBe('older linen')
  const accepted = editor.getJSON()
  editor.commands.undo()
  expect(editor.getJSON()).toEqual(before)
  editor.commands.redo()
  expect(editor.getJSON()).toEqual(accepted)
  client.close()
})
