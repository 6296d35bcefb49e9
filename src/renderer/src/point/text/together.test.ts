// @vitest-environment happy-dom
// Two people write in one box, over a slow line.
import { Editor } from '@tiptap/core'
import { TextSelection } from '@tiptap/pm/state'
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../lib/testing/line'
import { Deck, plainText, type RichText, TYPING, textOf } from '../model'
import { deckWith, el, slideOf } from '../testing/decks'
import { followLetters, lettersBefore, textExtensions } from '.'

/**
 * The two alphabets share no letter, so either sentence can be found in mixed text, and a letter
 * out of place breaks its sentence.
 */
const SENTENCES = ['abcdefghijklmnopqrstuvwxyz', 'αβγδεζηθικλμνξοπρστυφχψω']
const RUNS = Number(process.env.RUNS ?? 10)

/** As the stage opens a box. */
function openBox(state: Uint8Array, clientId: number) {
  // Yjs orders inserts made at the same spot by client ID, so the callers fix the IDs and swap
  // them to try both orders.
  const ydoc = new Y.Doc()
  ydoc.clientID = clientId
  Y.applyUpdate(ydoc, state)
  const deck = new Deck(ydoc)
  const editor = new Editor({
    extensions: textExtensions(),
    content: deck.element('a', 'p')!.text,
    onUpdate: ({ editor: { state }, transaction }) => {
      const caret = lettersBefore(state.doc, state.selection.head)
      const write = () => deck.updateEl('a', 'p', { text: state.doc.toJSON() as RichText }, TYPING, caret)
      // ProseMirror sets this meta on a paste but not on a plain dispatch, so `pasteHTML` goes
      // through `transact` while letters from `type` are written directly.
      if (transaction.getMeta('uiEvent')) deck.transact(write)
      else write()
    },
  })
  const stop = followLetters(editor, deck, 'a', 'p')
  const close = () => {
    stop()
    editor.destroy()
    deck.destroy()
  }
  return { ydoc, deck, editor, close }
}
type Box = ReturnType<typeof openBox>

/**
 * Puts the caret behind the word: a text node at 3 with the word at 0 and 5 letters long gives 8.
 * The word must lie within one text node. If several nodes hold it, the last one wins; if none
 * does, the caret stays.
 */
function goBehind({ editor }: Box, word: string): void {
  editor.state.doc.descendants((node, pos) => {
    const at = node.isText ? node.text!.indexOf(word) : -1
    if (at < 0) return
    const place = editor.state.doc.resolve(pos + at + word.length)
    editor.view.dispatch(editor.state.tr.setSelection(TextSelection.between(place, place)))
  })
}

const type = ({ editor }: Box, letter: string) => editor.view.dispatch(editor.state.tr.insertText(letter))
const wordsOf = ({ deck }: Box) => plainText(deck.element('a', 'p')!.text)

/**
 * What the second writer does once in mid-sentence. Typing goes on afterwards, so an act that
 * moves the caret must put it back.
 */
const ACTS: Record<string, (box: Box) => void> = {
  'only types': () => undefined,
  'nudges the box': ({ deck }) => deck.updateEl('a', 'p', { x: deck.element('a', 'p')!.x + 1 }),
  'makes its font larger': ({ deck }) => deck.updateEl('a', 'p', { size: 40 }),
  'makes a word bold': box => {
    const { from } = box.editor.state.selection
    box.editor.chain().setTextSelection({ from: 1, to: 4 }).toggleBold().setTextSelection(from).run()
  },
  'takes the bullets away': ({ editor }) => editor.commands.toggleBulletList(),
  'cuts the first line and pastes it below': box => {
    const { editor } = box
    const places: number[] = []
    // `void` matters: a callback that returns false keeps `descendants` out of the node's
    // children, and a list is no textblock, so its lines would never be reached.
    editor.state.doc.descendants((node, pos) => void (node.isTextblock && places.push(pos + 1)))
    editor.commands.setTextSelection({ from: places[0], to: places[1] })
    const { dom } = editor.view.serializeForClipboard(editor.state.selection.content())
    editor.commands.deleteSelection()
    // Steps back over the closing ends of paragraph, item and list, to the end of the last line.
    // The size must be read after the deletion.
    editor.commands.setTextSelection(editor.state.doc.content.size - 3)
    editor.commands.splitListItem('listItem')
    editor.view.pasteHTML(dom.innerHTML)
    // The paste leaves the caret elsewhere. The act comes after at least six Greek letters, so
    // there is a match.
    goBehind(box, /[α-ω]+/.exec(wordsOf(box))![0])
  },
  'moves the first line down': ({ deck }) => {
    const [first, ...others] = plainText(deck.element('a', 'p')!.text).split('\n')
    deck.transact(() => deck.updateEl('a', 'p', { text: textOf([...others, first], true) }, TYPING, 0))
  },
}

test.each(Object.keys(ACTS))('both sentences stay whole when one writer %s', name => {
  for (let seed = 1; seed <= RUNS; seed++)
    for (const places of [
      ['First', 'Second'],
      ['Second', 'Second'],
    ]) {
      const deck = deckWith([slideOf('a', [el('p', { text: textOf(['First point', 'Second'], true) })])])
      const state = Y.encodeStateAsUpdate(deck.ydoc)
      // Odd seeds give the boxes IDs 10 and 11, even seeds 11 and 10.
      const boxes = [1, 2].map(id => openBox(state, 10 + ((id + seed) % 2)))
      let next = seed
      // A repeatable sequence instead of random numbers, so a failing seed fails again: seed 1
      // steps through 10, 7, 8 and hands over 4, 1, 2.
      const line = new Line(boxes, () => (next = (next * 7 + 3) % 11) % 6)
      for (const [i, box] of boxes.entries()) goBehind(box, places[i])
      for (let i = 0; i < 26; i++) {
        // The Greek sentence has 24 letters and ends two rounds before the Latin one.
        for (const [n, box] of boxes.entries()) if (SENTENCES[n][i]) type(box, SENTENCES[n][i])
        // Falls between rounds 5 and 13, while both are still typing: seed 1 acts in round 6, seed
        // 9 in round 5.
        if (i === 5 + (seed % 9)) ACTS[name](boxes[1])
        line.tick()
      }
      line.settle()
      const words = wordsOf(boxes[0])
      for (const sentence of SENTENCES) expect(words).toContain(sentence)
      // Catches doubled or lost text outside the sentences. `deck` still holds the starting 18
      // characters, since the boxes work on copies, so 68 are expected here.
      expect(words.length - SENTENCES.join('').length).toBe(wordsOf({ ...boxes[0], deck }).length)
      for (const box of boxes) {
        expect(wordsOf(box)).toBe(words)
        expect(plainText(box.editor.getJSON() as RichText)).toBe(words)
      }
      for (const way of ['undo', 'redo'] as const) {
        // Runs until nothing is left to undo or redo. Only the first writer's sentence may go and
        // come back; the second's must outlast both.
        while (boxes[0].deck.undo[way]());
        line.settle()
        expect(wordsOf(boxes[1]).includes(SENTENCES[0])).toBe(way === 'redo')
        expect(wordsOf(boxes[1])).toContain(SENTENCES[1])
      }
      for (const box of boxes) box.close()
    }
})

test('who clicks behind a word that is being typed parts none of it, and stays in its line', () => {
  const deck = deckWith([slideOf('a', [el('p', { text: textOf(['First point', 'Second'], true) })])])
  const state = Y.encodeStateAsUpdate(deck.ydoc)
  for (const ids of [
    [1, 2],
    [2, 1],
  ]) {
    const [here, there] = ids.map(id => openBox(state, id))
    const line = new Line([here, there], () => 0)
    const write = (box: Box, words: string) => {
      for (const letter of words) {
        type(box, letter)
        line.settle()
      }
    }
    goBehind(here, 'First point')
    write(here, ' wo')
    goBehind(there, 'wo')
    write(here, 'rd')
    for (const letter of ' yes') {
      write(there, letter)
      // Both carets stand behind "word". One side adds "s!!!" and the other " yes", by turns, and
      // neither may end up inside the other's letters.
      write(here, letter === ' ' ? 's' : '!')
    }
    expect(wordsOf(there)).toBe('First point words!!! yes\nSecond')
    goBehind(there, '!!!')
    here.editor.commands.enter()
    line.settle()
    // Enter has just pushed " yes" to a new line; this caret must stay behind "!!!" in the old
    // one.
    write(there, '?')
    for (const box of [here, there]) {
      expect(wordsOf(box)).toBe('First point words!!!?\n yes\nSecond')
      box.close()
    }
  }
})

test('a sentence stays whole when somebody begins behind it who has not heard of its next letters', () => {
  const deck = deckWith([slideOf('a', [el('p', { text: textOf(['First point', 'Second'], true) })])])
  const state = Y.encodeStateAsUpdate(deck.ydoc)
  for (let seed = 1; seed <= 4 * RUNS; seed++) {
    const boxes = [1, 2].map(id => openBox(state, 10 + ((id + seed) % 2)))
    const [first, second] = boxes
    let next = seed
    const line = new Line(boxes, () => (next = (next * 7 + 3) % 11) % 4)
    goBehind(first, 'First point')
    for (let i = 0; i < 40; i++) {
      if (SENTENCES[0][i]) type(first, SENTENCES[0][i])
      // Clicks at the end of the line as the second box knows it, which may lack letters already
      // typed in the first.
      if (i === 10) goBehind(second, wordsOf(second).split('\n')[0])
      if (i >= 10 && SENTENCES[1][i - 10]) type(second, SENTENCES[1][i - 10])
      line.tick()
    }
    line.settle()
    for (const box of boxes) expect(wordsOf(box)).toBe(`First point${SENTENCES.join('')}\nSecond`)
    while (first.deck.undo.undo());
    line.settle()
    for (const box of boxes) expect(wordsOf(box)).toBe(`First point${SENTENCES[1]}\nSecond`)
    for (const box of boxes) box.close()
  }
})

test('selected letters stay selected, and none that somebody types behind them', () => {
  const deck = deckWith([slideOf('a', [el('p', { text: textOf(['First point', 'Second'], true) })])])
  const boxes = [1, 2].map(id => openBox(Y.encodeStateAsUpdate(deck.ydoc), id))
  const [here, there] = boxes
  const line = new Line(boxes, () => 0)
  goBehind(here, 'First point')
  for (const letter of ' more words') {
    type(here, letter)
    line.settle()
    if (letter !== 'm') continue
    goBehind(there, ' m')
    const { $head } = there.editor.state.selection
    // Selects from the start of the line through "m"; the remaining "ore words" then arrives right
    // at the selection's end.
    there.editor.commands.setTextSelection({ from: $head.start(), to: $head.pos })
  }
  const { state } = there.editor
  expect(state.doc.textBetween(state.selection.from, state.selection.to)).toBe('First point m')
  for (const box of boxes) box.close()
})

test('after a paste one types on behind it, also where its looks are not taken as they are', () => {
  const deck = deckWith([slideOf('a', [el('p', { text: textOf(['First point', 'Second'], true) })])])
  const box = openBox(Y.encodeStateAsUpdate(deck.ydoc), 1)
  goBehind(box, 'First')
  // The second paste lands behind the first "!", so the expected text shows that the caret
  // followed both pastes.
  for (const look of ['', 'font-size: 3vw']) {
    box.editor.view.pasteHTML(`<ul><li><p>one</p></li><li><p><span style="${look}">two</span></p></li></ul>`)
    type(box, '!')
  }
  expect(wordsOf(box)).toBe('Firstone\ntwo!one\ntwo! point\nSecond')
  box.close()
})
