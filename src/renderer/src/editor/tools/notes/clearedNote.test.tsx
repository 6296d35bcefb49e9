// @vitest-environment happy-dom
// Two people have one footnote open, and one of them clears it.
import { prosemirrorJSONToYDoc } from '@tiptap/y-tiptap'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test, vi } from 'vitest'
import * as Y from 'yjs'
import { orphansOf } from '../../../lib/orphans'
import { placesOf } from '../../positions/objectPositions'
import { NOTE_EVENT } from '../../references'
import { documentSchema, type NodeJson } from '../../schema'
import { type Client, merge, openClient } from '../../testing/clients'
import { type } from '../../testing/edits'
import { lettersOf } from './clearedNote'
import { NoteEditor } from './NoteEditor'
import { lettersEditor, writeOpenNote } from './openNote'

/** A star is a citation. */
const note = (text: string) => {
  // Splits the text at stars: 'See *, p. 5' gives 'See ', a citation and ', p. 5'. Empty text
  // matches nothing, hence the fallback to an empty list.
  const content = (text.match(/\*|[^*]+/g) ?? []).map(part =>
    part === '*' ? { type: 'citation', attrs: { tag: 'Smith' } } : { type: 'text', text: part },
  )
  // Spreading an empty string adds no key, so an empty note is a paragraph without content.
  // ProseMirror refuses text nodes that have no letters.
  return JSON.stringify({ type: 'doc', content: [{ type: 'paragraph', ...(text && { content }) }] })
}
const markIn = ({ editor }: Client) => placesOf(editor.state.doc, 'noteRef')[0]
/**
 * Reads the note from the mark in the document, not from the open note's editor, so typing shows
 * here once it has been written. Paragraphs are joined by '|', and a node without text counts as
 * '*'.
 */
const textOf = (client: Client): string =>
  (JSON.parse(markIn(client).node.attrs.content).content as NodeJson[])
    .map(({ content = [] }) => content.map(({ text = '*' }) => text).join(''))
    .join('|')

/**
 * Builds one document with one footnote and opens it twice. `here` has the note open in
 * NoteEditor; `there` has no note editor and changes the mark's attribute directly.
 */
function openTwo(text = 'See Smith') {
  const mark = { type: 'noteRef', attrs: { id: 'n', kind: 'footnote', content: note(text) } }
  const content = [{ type: 'paragraph', content: [{ type: 'text', text: 'text' }, mark] }]
  const doc = prosemirrorJSONToYDoc(documentSchema(), { type: 'doc', content } as never, 'default')
  // Both start from the same encoded state, so their later edits merge as changes to one document.
  const [here, there] = ['here', 'there'].map(name => openClient(name, Y.encodeStateAsUpdate(doc)))
  const { dom } = here.editor.view
  Object.assign(here.editor.storage, { pagination: { paused: false } })
  document.body.append(dom)
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  const open = (id: string) =>
    flushSync(() => root.render(<NoteEditor editor={here.editor} id={id} onClose={() => undefined} />))
  // React keeps the mounted NoteEditor when the same id is rendered again, so a note that is
  // already open is not built anew.
  dom.addEventListener(NOTE_EVENT, event => open((event as CustomEvent<string>).detail))
  open('n')
  const orphans = orphansOf(here.ydoc)
  const stop = orphans.subscribe(() => undefined)
  // The component goes first, while the editor it was given still exists; the clients are closed
  // after that.
  onTestFinished(() => {
    stop()
    flushSync(() => root.unmount())
    for (const { close } of [here, there]) close()
    dom.remove()
  })
  // Two rounds, each with a timer's wait, so that what a client does in answer to the first merge
  // can reach the other in the second. Returns the note's text on both devices, `here` first.
  const meet = async () => {
    for (let i = 0; i < 2; i++) {
      merge([there, here])
      await new Promise(resolve => setTimeout(resolve))
    }
    return [here, there].map(textOf)
  }
  // Replaces the whole content attribute on `there`, leaving only `left`. The other device hears
  // of it at the next `meet`.
  const clear = (left = '') => {
    const { editor } = there
    editor.view.dispatch(editor.state.tr.setNodeAttribute(markIn(there).pos, 'content', note(left)))
  }
  return { here, there, meet, clear, orphans }
}

test.each(['had seen', 'had not seen'])(
  'whoever is writing in a note has his words from a card when another clears it, who %s them, and they stand once',
  async how => {
    const { here, there, meet, clear, orphans } = openTwo()
    // The letters go into the open note's editor. `writeOpenNote` then puts them into the document
    // without waiting for a pause in the typing.
    for (const letter of ' 1999') type(lettersEditor(here.editor), letter)
    writeOpenNote(here.editor)
    if (how === 'had seen') await meet()
    clear()
    await meet()
    const [card] = orphans.get()
    // The caret counts letters: 9 of 'See Smith' and 5 of ' 1999' make 14.
    expect([card?.text, card?.caret]).toEqual(['See Smith 1999', 14])
    card.putBack!('See Smith 1999, p. 5', 20)
    const whole = Array(2).fill('See Smith 1999, p. 5')
    expect(await meet()).toEqual(whole)
    // A position in the note counts the paragraph's opening too, so 20 letters end at 21.
    expect(lettersEditor(here.editor).state.selection.head).toBe(21)
    // The other's undo comes after the words are back, and must neither remove nor double them.
    there.editor.commands.undo()
    expect(await meet()).toEqual(whole)
  },
)

test('whoever has just written in a note has his words from a card when another types over it, beside what that has written', async () => {
  const { here, meet, clear, orphans } = openTwo()
  for (const letter of ' 1999') type(lettersEditor(here.editor), letter)
  writeOpenNote(here.editor)
  await meet()
  // This last letter is not written out by the test, yet the card must have it.
  type(lettersEditor(here.editor), '!')
  // To `isWrittenOver`, 'See' is only a rest of the 15 letters 'See Smith 1999!'. 'See Jo' is not:
  // it shares just 'See ' with them, and twice 4 is less than 15.
  for (const text of ['See', 'See Jo', 'See Jones']) {
    clear(text)
    expect(await meet()).toEqual([text, text])
  }
  expect(orphans.get().map(({ text, caret }) => [text, caret])).toEqual([['See Smith 1999!', 15]])
  orphans.get()[0].putBack!('See Smith 1999!?', 16)
  // 'See Jones' is neither the card's text nor a rest of it, so `putBack` appends the words as a
  // paragraph of their own.
  expect(await meet()).toEqual(Array(2).fill('See Jones|See Smith 1999!?'))
  // The caret is moved on by the text above: 9 letters, 1 for the line break and the card's 16.
  expect(
    lettersOf(lettersEditor(here.editor).state.doc, lettersEditor(here.editor).state.selection.head),
  ).toBe('See Jones\nSee Smith 1999!?')
  // `putBack` splits the history before and after its change, so one undo takes back the added
  // paragraph and nothing else.
  here.editor.commands.undo()
  expect(await meet()).toEqual(['See Jones', 'See Jones'])
})

// Each row has what the other does, the texts he leaves one after another, the cards expected and
// the note once they are put back. Brackets bring no card although no end is shared, because
// '1999' is still in the text. After 'See Smith 199' the words replace the note instead of going
// below it, as that text is a rest of them.
test.each<[string, string[], string[], string]>([
  [
    'rubs it out and writes anew',
    ['See Smith', 'See', '', 'Mil', 'Miller'],
    ['See Smith 1999'],
    'Miller|See Smith 1999',
  ],
  ['writes over it twice', ['Jo', 'Jones', 'Mi', 'Miller'], ['See Smith 1999'], 'Miller|See Smith 1999'],
  [
    'writes over it and takes that back but for a letter',
    ['J', 'See Smith 199'],
    ['See Smith 1999'],
    'See Smith 1999',
  ],
  ['clears it and leaves it empty', ['See', ''], ['See Smith 1999'], 'See Smith 1999'],
  ['deletes a part', ['See Smith', 'See'], [], 'See'],
  ['puts it in brackets', ['(see Smith 1999)'], [], '(see Smith 1999)'],
  [
    'writes on around it',
    ['Jones 2001, p. 5; Smith 1999; Miller'],
    [],
    'Jones 2001, p. 5; Smith 1999; Miller',
  ],
])(
  'whoever has just written in a note has his words from one card at most when another %s',
  async (_how, texts, cards, after) => {
    const { here, meet, clear, orphans } = openTwo()
    for (const letter of ' 1999') type(lettersEditor(here.editor), letter)
    writeOpenNote(here.editor)
    await meet()
    for (const text of texts) {
      clear(text)
      expect(await meet()).toEqual([text, text])
    }
    expect(orphans.get().map(({ text }) => text)).toEqual(cards)
    // Without a caret `putBack` only writes the words and does not open the note.
    for (const { text, putBack } of orphans.get()) putBack!(text!)
    expect(await meet()).toEqual([after, after])
  },
)

test('whoever has written in a note long ago is told nothing when another writes over it', async () => {
  const { here, meet, clear, orphans } = openTwo()
  type(lettersEditor(here.editor), '!')
  writeOpenNote(here.editor)
  await meet()
  const now = Date.now()
  // Only the clock's reading moves on ten minutes; the timers that `meet` waits for run as usual.
  vi.spyOn(Date, 'now').mockReturnValue(now + 10 * 60_000)
  onTestFinished(() => void vi.restoreAllMocks())
  // 'Jones' shares no end with 'See Smith!' and lacks the '!', so by its text alone it would count
  // as written over. The time passed is what keeps the card away.
  clear('Jones')
  expect([await meet(), orphans.get()]).toEqual([['Jones', 'Jones'], []])
})

test('whoever takes back what he has written in a note is shown no card', async () => {
  const { here, meet, clear, orphans } = openTwo()
  const letters = lettersEditor(here.editor)
  // With everything selected, the first letter typed replaces the old text.
  letters.commands.selectAll()
  for (const letter of 'Notes') type(letters, letter)
  writeOpenNote(here.editor)
  await meet()
  here.editor.commands.undo()
  expect([await meet(), orphans.get()]).toEqual([['See Smith', 'See Smith'], []])
  // After the undo nothing of his own stands in the note, so there are no words to offer.
  clear('Jones')
  expect([await meet(), orphans.get()]).toEqual([['Jones', 'Jones'], []])
})

test('what is written in a note stands there when another types over what he had known without it', async () => {
  const { here, meet, clear, orphans } = openTwo()
  for (const letter of ' 1999') type(lettersEditor(here.editor), letter)
  writeOpenNote(here.editor)
  // Sent before any `meet`, so the other has not heard of ' 1999'. His new text replaces 'See
  // Smith' and the addition is kept behind it.
  clear('New text')
  expect([await meet(), orphans.get()]).toEqual([['New text 1999', 'New text 1999'], []])
  // Still only in the note's editor when the next change arrives; it is written after the merge.
  type(lettersEditor(here.editor), '!')
  clear('Jones 1999')
  await meet()
  writeOpenNote(here.editor)
  expect([await meet(), orphans.get()]).toEqual([['Jones 1999!', 'Jones 1999!'], []])
})

// ' *, p. 5' is a shared end of 8 out of 11 characters, the citation counting as one, so more than
// half is left. Capitals are evened out before comparing.
test.each([
  ['See *, p. 5', 'Cf. *, p. 5'],
  ['see smith', 'SEE SMITH'],
])('a note %j that another makes %j is not written over', async (before, after) => {
  const { here, meet, clear, orphans } = openTwo(before.slice(1))
  // The note opens without its first letter, which is then typed at the start, so that the user
  // has written in it himself.
  lettersEditor(here.editor).commands.setTextSelection(1)
  type(lettersEditor(here.editor), before[0])
  writeOpenNote(here.editor)
  await meet()
  clear(after)
  expect([await meet(), orphans.get()]).toEqual([[after, after], []])
})

test('whoever has his words back in a note that is still open goes on where he was writing', async () => {
  const { here, there, meet, clear, orphans } = openTwo()
  const caretAfter = async (words: string, caret: number) => {
    // The newest card is taken, because the earlier one stays in the list after its words were put
    // back.
    orphans.get().at(-1)!.putBack!(words, caret)
    await meet()
    return lettersEditor(here.editor).state.selection.head - 1
  }
  type(lettersEditor(here.editor), '!')
  clear()
  await meet()
  // 'See my' has 6 letters: the caret stays behind the inserted word and does not jump to the end.
  expect(await caretAfter('See my Smith!', 6)).toBe(6)
  clear()
  await meet()
  expect(orphans.get().map(({ text }) => text)).toEqual(['See Smith!', 'See my Smith!'])
  there.editor.commands.undo()
  await meet()
  expect(await caretAfter('See my old Smith!', 10)).toBe(10)
})

test('whoever only stands in a note that another clears is asked when he types, and has it once if that is undone', async () => {
  const { here, there, meet, clear, orphans } = openTwo()
  await meet()
  clear()
  expect([await meet(), orphans.get()]).toEqual([['', ''], []])
  const { dom } = lettersEditor(here.editor).view
  // The event itself inserts no letter; the key press alone must bring up the card.
  dom.dispatchEvent(new KeyboardEvent('keydown', { key: 'x', bubbles: true }))
  const [card] = orphans.get()
  expect(card?.text).toBe('See Smith')
  const onBack = vi.fn()
  const end = card.whenBack!(onBack)
  there.editor.commands.undo()
  await meet()
  // `whenBack` looks at the note in a timer after each transaction, so the call may come late.
  await vi.waitFor(() => expect(onBack).toHaveBeenCalled())
  end()
  // The note holds 'See Smith' again, so `putBack` joins the 'x' into it instead of adding a
  // second paragraph.
  card.putBack!('See Smithx', 10)
  expect(await meet()).toEqual(['See Smithx', 'See Smithx'])
})

test('a note of which a citation is left is not cleared', async () => {
  const { here, meet, clear, orphans } = openTwo('See *')
  type(lettersEditor(here.editor), ', p. 5')
  writeOpenNote(here.editor)
  // For `hasWords` a citation counts as words, so this change does not clear the note.
  clear('*')
  expect([await meet(), orphans.get()]).toEqual([['*, p. 5', '*, p. 5'], []])
})

// A citation adds no letters, so in 'See *' positions 5 and 6 both lie behind 4 letters. The caret
// given here decides between them when words are only added. In the last row 'Smith' is replaced
// from the later position, so the citation stays.
test.each([
  ['typed on behind a citation', 'See *', 6, 'See , p. 5', 'See *, p. 5'],
  ['typed on before a citation', 'See Smi*', 8, 'See Smith', 'See Smith*'],
  ['written anew behind a citation', 'See *Smith', 11, 'See Jones', 'See *Jones'],
])('words %s in the card stand there in the note', async (_how, before, caret, words, after) => {
  const { here, meet, clear, orphans } = openTwo(before)
  const letters = lettersEditor(here.editor)
  letters.commands.setTextSelection(caret)
  clear()
  await meet()
  letters.view.dom.dispatchEvent(new KeyboardEvent('keydown', { key: 'x', bubbles: true }))
  orphans.get()[0].putBack!(words)
  expect(await meet()).toEqual([after, after])
})
