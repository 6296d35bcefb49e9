// @vitest-environment happy-dom
// Several people write in one footnote, whose text is stored whole.
import { prosemirrorJSONToYDoc } from '@tiptap/y-tiptap'
import { expect, onTestFinished, test } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../lib/testing/line'
import { placesOf } from '../positions/objectPositions'
import { documentSchema, type NodeJson } from '../schema'
import { type Client, openClient, randomNumbers } from '../testing/clients'
import { joinNoteTexts } from './joinedNotes'

/**
 * An empty text gives a paragraph with no content at all, since the schema allows no empty text
 * node.
 */
const line = (text: string): NodeJson => ({
  type: 'paragraph',
  ...(text && { content: [{ type: 'text', text }] }),
})
const note = (...lines: string[]) => JSON.stringify({ type: 'doc', content: lines.map(line) })

const noteOf = ({ editor }: Client) => placesOf(editor.state.doc, 'noteRef')[0]
/**
 * Reads back what `note` takes: lines are parted by "|", and one without content counts as an
 * empty string. So no text in these tests may hold a "|" of its own.
 */
const textOf = (client: Client): string =>
  (JSON.parse(noteOf(client).node.attrs.content).content as NodeJson[])
    .map(({ content = [] }) => content.map(({ text }) => text).join(''))
    .join('|')

/**
 * Replaces the whole attribute, however little has changed: two writes at once therefore compete
 * as whole values and have to be joined.
 */
function write(client: Client, change: (text: string) => string): void {
  const { editor } = client
  const content = note(...change(textOf(client)).split('|'))
  editor.view.dispatch(editor.state.tr.setNodeAttribute(noteOf(client).pos, 'content', content))
}

/**
 * Everybody starts from the same encoded state, so the note is one shared object and not a copy
 * for each.
 */
function open(text: string, people: number, delay = () => 1) {
  const mark = { type: 'noteRef', attrs: { id: 'n', kind: 'footnote', content: note(text) } }
  const content = [{ type: 'paragraph', content: [{ type: 'text', text: 'text' }, mark] }]
  const doc = prosemirrorJSONToYDoc(documentSchema(), { type: 'doc', content } as never, 'default')
  const clients = Array.from({ length: people }, (_, i) =>
    openClient(`${i}`, Y.encodeStateAsUpdate(doc), undefined, i + 1),
  )
  // Without this, writes that follow each other quickly would become one undo step.
  for (const { undoManager } of clients) undoManager.captureTimeout = 0
  onTestFinished(() => {
    for (const { close } of clients) close()
  })
  const wire = new Line(clients, delay)
  // Delivers all that is under way, then demands that every client shows the same text before it
  // is compared with anything.
  const settled = () => {
    wire.settle()
    const texts = clients.map(textOf)
    expect(new Set(texts).size).toBe(1)
    return texts[0]
  }
  return { clients, wire, settled }
}

// Each row gives the text before, one person's version, the other's as it stands now, and the
// result. Where both add at one place, what stands now goes first: "noteA" joined into "noteB"
// gives "noteBA".
test.each([
  ['at both ends', 'the note', 'In the note', 'the note.', 'In the note.'],
  ['at one place', 'note', 'noteA', 'noteB', 'noteBA'],
  ['two lines', 'one', 'one|two', 'zero|one', 'zero|one|two'],
  ['a word of what the other deletes', 'one two three', 'one three', 'one two and three', 'one and three'],
  ['what one of them has joined already', 'b', 'a b c', 'a b c d', 'a b c d'],
  [
    'what one of them has joined already, where nothing else is left',
    'one two',
    'one two three',
    ' three',
    ' three',
  ],
])('joins %s', (_name, before, changed, now, joined) => {
  const [old, one, other, both] = [before, changed, now, joined].map(text => note(...text.split('|')))
  expect(JSON.parse(joinNoteTexts(old, one, other) as string)).toEqual(JSON.parse(both))
})

test('an editor writes out more of formatted words than a file, which makes no other words of them', () => {
  const marks = [{ type: 'link', attrs: { href: 'https://a.org' } }, { type: 'bold' }]
  const asRead = (text: string): NodeJson => ({
    type: 'doc',
    content: [{ type: 'paragraph', content: [{ type: 'text', text, marks }] }],
  })
  const schema = documentSchema()
  // Going through the schema writes out the attributes that `asRead` leaves to their defaults.
  const asWritten = (text: string) => schema.nodeFromJSON(asRead(text)).toJSON() as NodeJson
  const joined = (...notes: NodeJson[]) => {
    const [before, changed, now] = notes.map(note => JSON.stringify(note))
    return schema.nodeFromJSON(JSON.parse(joinNoteTexts(before, changed, now) as string)).toJSON()
  }
  const file = asRead('See page 5')
  // The version from the file lacks "also", the other has gained "new": both changes show only if
  // the remaining words count as equal in either spelling.
  expect(joined(asWritten('also See page 5'), file, asWritten('also See new page 5'))).toEqual(
    asWritten('See new page 5'),
  )
  expect(joined(file, asWritten('See 5'), asWritten('See page 5 now'))).toEqual(asWritten('See 5 now'))
})

test('what two write in a note at once stays, and each takes back his own', () => {
  const { clients, settled } = open('note', 2)
  write(clients[0], text => `mine ${text}`)
  // Nothing is delivered between the two writes, so neither client knows of the other's.
  write(clients[1], text => `${text} yours`)
  expect(settled()).toBe('mine note yours')
  clients[0].editor.commands.undo()
  expect(settled()).toBe('note yours')
})

test('whoever has deleted the text of a note brings it back, though the other has written there since', () => {
  const { clients, settled } = open('note', 2)
  write(clients[0], () => '')
  settled()
  write(clients[1], () => 'more')
  settled()
  clients[0].editor.commands.undo()
  // Where "more" ends up is left open; only the old text has to be back.
  expect(settled().replace('more', '')).toBe('note')
})

test.each([2, 3])('no word is lost, however often %i people write at once', people => {
  for (let seed = 1; seed <= 15; seed++) {
    const random = randomNumbers(seed)
    const { clients, wire, settled } = open('start of the note', people, () => 1 + Math.floor(random() * 6))
    const words: string[] = []
    for (let n = 0; n < 24; n++) {
      // AAA to XXX: capitals, so that the starting text can never be taken for one of them.
      const word = String.fromCharCode(65 + n).repeat(3)
      words.push(word)
      write(clients[Math.floor(random() * people)], text => {
        const all = text.split(' ')
        return all.toSpliced(Math.floor(random() * (all.length + 1)), 0, word).join(' ')
      })
      // Between none and seven ticks, so some changes are still under way at the next write.
      for (let ticks = Math.floor(random() * 8); ticks > 0; ticks--) wire.tick()
    }
    const found = settled().match(/([A-Z])\1\1/g)
    // Between two people a word that stands twice fails as well; among three, only a lost or torn
    // one does.
    const all = people === 2 ? found : [...new Set(found)]
    // The seed stands on both sides so that a failure names the run to repeat.
    expect([seed, all?.toSorted()]).toEqual([seed, words.toSorted()])
  }
})
