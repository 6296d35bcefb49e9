// A long document inside the page, with everything that an open document runs, and clocks around it.
import { Editor } from '@tiptap/core'
import { Node } from '@tiptap/pm/model'
import { prosemirrorToYXmlFragment } from '@tiptap/y-tiptap'
import { Awareness } from 'y-protocols/awareness'
import * as Y from 'yjs'
import { replaceAll, type SearchOptions, searchInfo, setSearch } from '../../src/renderer/src/editor/find'
import { setInputViaContext } from '../../src/renderer/src/editor/input'
import { editorExtensions } from '../../src/renderer/src/editor/live/extensions'
import { proofStorage } from '../../src/renderer/src/editor/review/proofing'
import { documentSchema } from '../../src/renderer/src/editor/schema'
import type { NodeJson } from '../../src/renderer/src/editor/schema/json'
import '../../src/renderer/src/ui/styles/variables.css'
import '../../src/renderer/src/editor/workspace/document.css'
import '../../src/renderer/src/editor/view/features.css'

/**
 * Of these, 31 become tables and the other multiples of 25 headings cut to 40 characters. The rest
 * keep their 49 words.
 */
const BLOCKS = 3080
const WORDS_IN_BLOCK = 49
const ARABIC =
  'في من على إلى الكتاب المدرسة يكتب الطالب الدرس كل صباح ثم يعود البيت مع أصدقائه ليقرأ قصة طويلة عن مدينة قديمة'
const ENGLISH =
  'the a of people report shows that every year more students read long books about old cities and their history'

/**
 * Two copies of one document: the editor is bound to `here`, and `elsewhere` plays the other
 * device. `open` fills all three variables, so it has to be called before any other function that
 * is exported here.
 */
let editor: Editor
let elsewhere: Y.Doc
let here: Y.Doc

/** The same text at every run. */
function makeText(seed: number, words: readonly string[]): string {
  // The seed alone decides the text. The products grow beyond the whole numbers that a double
  // holds exactly, but they are rounded alike at every run, so the text stays the same.
  let state = seed * 2654435761
  const next = () => {
    state = (state * 1103515245 + 12345) % 2147483648
    return words[Math.floor(state / 65536) % words.length]
  }
  // Every twelfth word ends a sentence, so 49 words have four full stops.
  const text = Array.from({ length: WORDS_IN_BLOCK }, (_, i) => next() + (i % 12 === 11 ? '.' : ''))
  // Ten words on a page that no dictionary has.
  text[seed % WORDS_IN_BLOCK] = `zz${text[0]}`
  return text.join(' ')
}

const arabic = ARABIC.split(' ')
const english = ENGLISH.split(' ')

function makeBlock(i: number): NodeJson {
  // Blocks with an odd index are English and the others Arabic, so the scripts alternate through
  // the whole document.
  const text = makeText(i + 1, i % 2 ? english : arabic)
  const paragraph = (content: string): NodeJson => ({
    type: 'paragraph',
    content: [{ type: 'text', text: content }],
  })
  // Has to come before the test for headings: 50, 150 and so on are multiples of 25 as well and
  // would all become headings.
  if (i % 100 === 50) {
    const cells = text.split(' ').slice(0, 48)
    // 48 words make six rows of eight, and each row is cut into four cells of two words.
    const rows = Array.from({ length: 6 }, (_, row) => cells.slice(row * 8, row * 8 + 8))
    return {
      type: 'table',
      attrs: { tableStyle: 'blue' },
      content: rows.map(row => ({
        type: 'tableRow',
        content: [0, 2, 4, 6].map(cell => ({
          type: 'tableCell',
          content: [paragraph(row.slice(cell, cell + 2).join(' '))],
        })),
      })),
    }
  }
  if (i % 25 === 0)
    return {
      type: 'heading',
      attrs: { level: 1 + (i % 3) },
      content: [{ type: 'text', text: text.slice(0, 40) }],
    }
  // One block in seven, such as 3, 10 and 17, goes on to get a bold stretch with a comment on it.
  // The index in the comment's id keeps the ids apart.
  if (i % 7 !== 3) return paragraph(text)
  // The third piece cannot be empty, which ProseMirror would refuse as a text: 49 words with 48
  // spaces between them have at least 97 characters.
  const [start, bold, end] = [text.slice(0, 60), text.slice(60, 90), text.slice(90)]
  return {
    type: 'paragraph',
    content: [
      { type: 'text', text: start },
      { type: 'text', text: bold, marks: [{ type: 'bold' }, { type: 'comment', attrs: { id: `c${i}` } }] },
      { type: 'text', text: end },
    ],
  }
}

/**
 * Resolves after the next frame. A frame callback still runs before the painting, but the message
 * posted from it arrives as a task of its own afterwards, without the least delay that a timer may
 * have.
 */
const painted = () =>
  new Promise<void>(resolve =>
    requestAnimationFrame(() => {
      const { port1, port2 } = new MessageChannel()
      port1.onmessage = () => {
        port1.close()
        resolve()
      }
      port2.postMessage(null)
    }),
  )

/** Milliseconds from the first line of code to the first picture. */
export async function open(viaContext: boolean): Promise<{ opened: number; words: number }> {
  // The document is built, checked against the schema and encoded before the clock starts. Only
  // the encoded bytes go into the opening, as with a document that was stored.
  const content = Array.from({ length: BLOCKS }, (_, i) => makeBlock(i))
  elsewhere = new Y.Doc()
  const doc = Node.fromJSON(documentSchema(), { type: 'doc', content })
  prosemirrorToYXmlFragment(doc, elsewhere.getXmlFragment('default'))
  const stored = Y.encodeStateAsUpdate(elsewhere)
  const style = document.createElement('style')
  style.textContent = `
    .doc-content { width: 794px; margin: auto; padding: 96px; font: 11pt/1.5 'Noto Naskh Arabic', Calibri, sans-serif }
    .doc-content p { margin: 0 0 8pt }`
  document.head.append(style)
  document.body.style.cssText = 'margin: 0; height: 100vh; overflow: auto'

  const start = performance.now()
  // The copy is filled before the editor is made, so the editor starts with the whole text and
  // does not take it in as a later change.
  here = new Y.Doc()
  Y.applyUpdate(here, stored)
  editor = new Editor({
    element: document.body,
    injectCSS: false,
    editorProps: { attributes: { class: 'doc-content', dir: 'rtl' } },
    // It compares the document at every change, for events that nobody listens to.
    enableCoreExtensions: { delete: false },
    extensions: editorExtensions({
      ydoc: here,
      awareness: new Awareness(here),
      user: { name: 'Bench', color: '#0f6e6e' },
    }),
  })
  await painted()
  const opened = performance.now() - start
  // Set after the first picture, so the choice of input is not part of the time to open.
  setInputViaContext(editor, viaContext)
  // Only a change that follows a key is timed. Edits from the other copy, replacing and undo find
  // `pressed` at 0 and add nothing.
  editor.on('transaction', ({ transaction }) => {
    if (transaction.docChanged && pressed) finish(pressed)
  })
  return { opened, words: editor.state.doc.textContent.split(' ').length }
}

/**
 * The time stamp of the key whose change is still awaited, or 0 if there is none.
 */
let pressed = 0
let times: number[] = []

async function finish(start: number): Promise<void> {
  // Cleared before the wait, so a second transaction for the same key does not give a second time.
  pressed = 0
  await painted()
  times.push(performance.now() - start)
}

// Listens in the capture phase, so the stamp is set before the editor handles the key. It is on
// the same clock as `performance.now()`, so the time a key waits for a busy thread is counted.
addEventListener('keydown', event => (pressed = event.timeStamp), true)

/** Puts the caret into the middle of the document and forgets earlier keys. */
export async function startTyping(): Promise<void> {
  // Of 3,080 blocks this is number 1540, a plain Arabic paragraph, and 30 positions on the caret
  // stands within its text.
  const middle = Math.floor(editor.state.doc.childCount / 2)
  let pos = 0
  editor.state.doc.forEach((_node, offset, index) => {
    if (index === middle) pos = offset
  })
  editor
    .chain()
    .setTextSelection(pos + 30)
    .scrollIntoView()
    .run()
  editor.view.focus()
  await painted()
  // Emptied last, after the scrolling has been painted, so the list holds only the keys of the
  // coming round.
  times = []
}

/**
 * The times since the last `startTyping`. A key whose frame is not painted yet is still absent.
 */
export const keyTimes = () => times

/**
 * Asks for words already checked and also for an issue found. The issues do come, because each
 * block gets a word with "zz", which the bench's dictionary rejects, and many of these words stay
 * whole.
 */
export const isChecked = () => proofStorage(editor).known.size > 0 && proofStorage(editor).issues.length > 0

/** Each edit is made on another device, half of them at both ends of the document at once. */
export async function remoteEdits(count: number): Promise<number[]> {
  const results: number[] = []
  const fragment = elsewhere.getXmlFragment('default')
  // The other copy first receives what was typed here. The state vector says what it already has,
  // so only the rest is encoded.
  Y.applyUpdate(elsewhere, Y.encodeStateAsUpdate(here, Y.encodeStateVector(elsewhere)))
  const write = (block: number) => {
    const text = (fragment.get(block) as Y.XmlElement).get(0)
    // A block whose first child is not a text, such as a table, is passed over without an edit.
    if (text instanceof Y.XmlText) text.insert(10, 'س')
  }
  for (let i = 0; i < count; i++) {
    // Marks where the other copy stood, so the update below holds this edit alone and not the
    // whole document.
    const before = Y.encodeStateVector(elsewhere)
    elsewhere.transact(() => {
      // With i = 1 the blocks 2 and 3069 change in one transaction. With an even i it is only the
      // one near the start.
      write(1 + i)
      if (i % 2) write(BLOCKS - 10 - i)
    })
    const update = Y.encodeStateAsUpdate(elsewhere, before)
    // Waits for a frame before the clock starts, so what is left of the previous edit is not
    // counted with this one.
    await painted()
    const start = performance.now()
    Y.applyUpdate(here, update)
    await painted()
    results.push(performance.now() - start)
  }
  return results
}

/**
 * The time to find covers only the call that sets the search. Replacing and undoing also include
 * the frame that shows them. The count is read between the clocks and belongs to neither.
 */
export async function replaceEverywhere(query: string, replacement: string, options: SearchOptions) {
  const before = editor.state.doc.textContent
  const start = performance.now()
  setSearch(editor, query, options)
  const found = performance.now()
  const { count } = searchInfo(editor.state)
  const began = performance.now()
  replaceAll(editor, replacement)
  await painted()
  const replaced = performance.now()
  editor.commands.undo()
  await painted()
  const undone = performance.now()
  // Compares the text alone, so a difference in formatting would not show here.
  const restored = editor.state.doc.textContent === before
  // Ends the search, so its matches are not still marked when the next query is timed.
  setSearch(editor, '', {})
  return { count, find: found - start, replace: replaced - began, undo: undone - replaced, restored }
}
