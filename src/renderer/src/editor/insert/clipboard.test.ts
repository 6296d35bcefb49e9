// @vitest-environment happy-dom
import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { afterEach, expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import { isItem, isList } from '../../lib/listItems'
import { lineWithEnd } from '../../lib/selectedParagraphs'
import { setReferenceContext } from '../references'
import { resolveAll } from '../review'
import type { NodeJson } from '../schema'
import { LineNumbers } from '../schema/lineNumbers'
import { closeEditors, jsonOf, openEditor, paragraph } from '../testing/editors'
import { cut } from '../testing/edits'
import { placeOf } from '../testing/plainEditor'
import { CLIPBOARD_TYPE } from '.'
import { withShownWords } from './copiedMarkup'

afterEach(closeEditors)

/** What other programs get of all that is selected. */
function copied(editor: Editor): Document {
  // The transfer starts empty, and the editor's copy handler fills it while dispatchEvent runs, so
  // the HTML can be read right after. A selection must be set before the call. Parsing the string
  // as a document lets the tests query elements rather than compare markup.
  const data = new DataTransfer()
  editor.view.dom.dispatchEvent(new ClipboardEvent('copy', { clipboardData: data, cancelable: true }))
  return new DOMParser().parseFromString(data.getData('text/html'), 'text/html')
}

/**
 * Pastes the same clipboard with two flavours into a new editor, the JSON under the editor's own
 * type and HTML beside it, and returns the first block of the result. The tests tell from the
 * words which flavour was taken: "from HTML" can come from the fallback alone.
 */
function paste(content: NodeJson[], html = '<p>from HTML</p>') {
  const editor = openEditor()
  const data = new DataTransfer()
  data.setData('text/html', html)
  data.setData(CLIPBOARD_TYPE, JSON.stringify({ content }))
  editor.view.dom.dispatchEvent(new ClipboardEvent('paste', { clipboardData: data, cancelable: true }))
  return jsonOf(editor).content[0]
}

test('content that any page could have written is cleaned', () => {
  // Each text is the same letter "a", so what tells the pieces apart after the paste is their
  // marks. Neighbouring text nodes with equal marks are one node in ProseMirror, which the
  // expectations below count on.
  const marks = (...given: object[]) => ({ type: 'text', text: 'a', marks: given }) as NodeJson
  const safe = { type: 'link', attrs: { href: 'https://a.b' } }
  const pasted = paste([
    paragraph(
      marks({ type: 'link', attrs: { href: 'javascript:alert(1)' } }),
      marks({ type: 'textStyle', attrs: { color: 'red; background: url(//a.b)' } }),
      marks(safe),
      { type: 'image', attrs: { src: 'x', drawing: { kind: 'shape' } } },
    ),
  ])
  // Four nodes go in and three come out. The first two texts lose their link and their colour, are
  // then alike and join into one node, while the third keeps its link. The last undefined is the
  // image, which has no marks.
  expect(pasted.content?.map(node => node.marks?.map(mark => mark.attrs?.href))).toEqual([
    undefined,
    ['https://a.b'],
    undefined,
  ])
  // Shows that the words themselves stay when their marks are refused: "a" and "a" have become
  // "aa".
  expect(pasted.content?.[0].text).toBe('aa')
  // The image stays in the line too; what it loses is the drawing attribute.
  expect(pasted.content?.[2].attrs?.drawing).toBeNull()
})

test('light words of a dark cell take the colour of the text where they are pasted, unless that is dark, too', () => {
  const white = { type: 'textStyle', attrs: { color: '#ffffff' } }
  // Words in each cell are white, also on the pink ground. The colour found after a paste
  // therefore can't be told from the old word's, which is why the pasted text itself is looked at
  // below.
  const cell = (backgroundColor: string, word: string) => ({
    type: 'tableCell',
    attrs: { backgroundColor },
    content: [paragraph({ type: 'text', text: word, marks: [white] })],
  })
  const row = {
    type: 'tableRow',
    content: [cell('#1f3864', 'dark'), cell('#ffc0cb', 'pink'), cell('#262626', 'black')],
  }
  const shaded = { ...paragraph('band'), attrs: { shading: '#1f3864' } }
  const editor = openEditor([{ type: 'table', content: [row] }, paragraph('paper'), shaded] as NodeJson[])
  const select = (word: string, length: number) => {
    const from = placeOf(editor, word)
    editor.commands.setTextSelection({ from, to: from + length })
  }
  // One transfer serves the whole test: it is filled once by the copy and then read by four
  // pastes, so each target gets the very same content.
  const data = new DataTransfer()
  const send = (type: string) =>
    editor.view.dom.dispatchEvent(new ClipboardEvent(type, { clipboardData: data, cancelable: true }))
  select('dark', 4)
  send('copy')
  // Each target word is selected and replaced by "dark", one after the other. The order does no
  // harm, since the words still to be found are untouched by earlier pastes.
  const colors = ['pink', 'black', 'paper', 'band'].map(word => {
    select(word, word.length)
    send('paste')
    // After a paste the cursor stands behind what came in, so nodeBefore is the pasted text. With
    // no mark left on it the optional chain gives undefined, which stands for the colour of the
    // surrounding text.
    return editor.state.selection.$from.nodeBefore?.marks[0]?.attrs.color
  })
  // White is dropped on pink and on plain paper, where it would be hard to read, and kept in the
  // dark cell and in the paragraph with dark shading. So the ground may come from a cell or from
  // the line itself.
  expect(colors).toEqual([undefined, '#ffffff', undefined, '#ffffff'])
})

test('content of a later version is taken from the HTML beside it', () => {
  // The mock keeps the expected warning out of the test output and counts it. It has to be
  // restored at the end, or later tests in this file would run with a silent console.
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  // The schema has no node of this type, so the JSON can't be used as a whole and the paragraph
  // from the HTML takes its place. The paste doesn't fail, but it warns once.
  expect(paste([{ type: 'hologram' }]).content).toEqual([{ type: 'text', text: 'from HTML' }])
  expect(warn).toHaveBeenCalledOnce()
  warn.mockRestore()
})

test('other programs get the numbers of fields, and the borders and widths of cells', () => {
  const editor = openEditor()
  const cell = { type: 'tableCell', attrs: { colwidth: [120] }, content: [paragraph('a')] }
  // The field holds a label and no number. What a reader sees is counted from the document, so a
  // copy that took the stored content alone would end after "Table ".
  const number = { type: 'seqField', attrs: { label: 'Table' } }
  editor.commands.setContent({
    type: 'doc',
    content: [
      paragraph('Table ', number as NodeJson),
      { type: 'table', content: [{ type: 'tableRow', content: [cell] }] },
      paragraph('end'),
    ],
  })
  editor.commands.selectAll()
  const html = copied(editor)
  expect(html.querySelector('.seq-field')?.textContent).toBe('1')
  // The same step is checked without the detour through HTML: the slice that comes back has the
  // number as words, "Table " and "1", while the document keeps its field.
  const words = withShownWords(editor.view, editor.state.selection.content())
  expect(words.content.firstChild?.textContent).toBe('Table 1')
  expect(html.querySelector('td')?.getAttribute('width')).toBe('120')
  // The cell was given no border of its own, so this is the line that a table shows by default. It
  // has to be written out, as other programs don't have this editor's style sheet.
  expect(html.querySelector('td')?.getAttribute('style')).toContain('border-top: 0.5pt solid #000000')
})

test('other programs get the numbers of clauses, which this one counts itself', () => {
  // The number is an attribute of the paragraph and no part of its text. With this pattern the
  // three clauses count as §1, §2 and §3.
  const clause = (text: string) => ({ ...paragraph(text), attrs: { numbered: '0|decimal|§%1' } })
  const editor = openEditor([clause('one'), clause('two'), clause('three'), paragraph('end')])
  const texts = (from: string, to: string) => {
    // The end lies two letters into the last word, so "end" gives "en" and "three" gives "th".
    // That way one helper covers selections that stop within a line.
    editor.commands.setTextSelection({ from: placeOf(editor, from), to: placeOf(editor, to) + 2 })
    const html = copied(editor)
    return [...html.querySelectorAll('p')].map(({ textContent }) => textContent)
  }
  expect(texts('two', 'end')).toEqual(['§2 two', '§3 three', 'en'])
  // A line that is entered after its first letter gives no number, as its beginning isn't
  // selected: "two" from its second letter on is just "wo". The next line is entered from its
  // start and has its §3.
  expect(texts('wo', 'three')).toEqual(['wo', '§3 th'])
  // Here the selection begins at the start of the clause but stays within it. Some words of one
  // line are copied as words, without the number.
  expect(texts('three', 'three')).toEqual(['th'])
  // With its end included the line counts as a whole one, so even a single clause carries its
  // number. This is the counterpart of the "th" case above.
  editor.commands.setTextSelection(lineWithEnd(editor.state.doc.resolve(placeOf(editor, 'one'))))
  expect(copied(editor).body.textContent).toBe('§1 one')
  const data = new DataTransfer()
  editor.commands.setTextSelection({ from: placeOf(editor, 'one'), to: placeOf(editor, 'end') })
  // The HTML goes back in without the editor's own flavour beside it, as if it came from another
  // program. The written numbers must be recognised there, or the text would read "§1 one" instead
  // of "one".
  data.setData('text/html', copied(editor).body.innerHTML)
  editor.commands.setTextSelection(placeOf(editor, 'end'))
  editor.view.dom.dispatchEvent(new ClipboardEvent('paste', { clipboardData: data, cancelable: true }))
  expect(editor.state.doc.textContent).toBe('onetwothreeonetwothreeend')
})

test('other programs get the side to which lines, lists and tables run, which letters tell here', () => {
  const list = (...content: NodeJson[]) => ({ type: 'bulletList', content: [{ type: 'listItem', content }] })
  const row = { type: 'tableRow', content: [{ type: 'tableCell', content: [paragraph('المبلغ')] }] }
  const content = [
    paragraph('نهاية.'),
    paragraph('The end.'),
    paragraph('12'),
    list(paragraph('أول'), list(paragraph('inner'))),
    { type: 'table', content: [row] },
    paragraph('end'),
  ]
  const editor = openEditor(content)
  editor.commands.selectAll()
  const html = copied(editor)
  const sides = [...html.querySelectorAll<HTMLElement>('p, ul, table')].map(({ dir }) => dir)
  // The entries follow document order, a list before its lines. "12" has no letter that shows a
  // side and gets "auto". The inner list runs right to left like the one around it, although its
  // only line, "inner", is "ltr".
  expect(sides).toEqual(['rtl', 'ltr', 'auto', 'rtl', 'rtl', 'rtl', 'ltr', 'rtl', 'rtl', 'ltr'])
  const before = jsonOf(editor)
  const data = new DataTransfer()
  data.setData('text/html', html.body.innerHTML)
  // Everything is still selected, so the paste replaces the whole document with its own HTML.
  // Equal JSON before and after shows that the sides written for others leave no trace when they
  // come back.
  editor.view.dom.dispatchEvent(new ClipboardEvent('paste', { clipboardData: data, cancelable: true }))
  expect(jsonOf(editor)).toEqual(before)
})

test('other programs get nothing of what is struck out', () => {
  const editor = openEditor()
  const struck = { type: 'deletion', attrs: { author: 'A' } }
  const number = { type: 'seqField', attrs: { label: 'Table' } }
  editor.commands.setContent({
    type: 'doc',
    content: [
      paragraph({ ...number, marks: [struck] } as NodeJson, number as NodeJson, ': costs '),
      paragraph({ type: 'text', text: '100', marks: [struck] }, '200'),
    ],
  })
  editor.commands.selectAll()
  const html = copied(editor)
  // The text of both paragraphs is read without a break between them: "1: costs " and then "200".
  // The struck "100" is gone.
  expect(html.body.textContent).toBe('1: costs 200')
})

test('a whole line that is moved above a heading leaves both as they were', () => {
  const editor = openEditor()
  const heading: NodeJson = {
    type: 'heading',
    attrs: { level: 2 },
    content: [{ type: 'text', text: 'title' }],
  }
  editor.commands.setContent({ type: 'doc', content: [heading, paragraph('moved'), paragraph('last')] })
  // The heading takes positions 0 to 7, so "moved" begins at 8 and ends at 13. Leaving its
  // paragraph and entering the next one adds two, which gives 15.
  editor.commands.setTextSelection({ from: 8, to: 15 }) // from the start of one line to that of the next
  const send = (type: string, clipboardData: DataTransfer) =>
    editor.view.dom.dispatchEvent(new ClipboardEvent(type, { clipboardData, cancelable: true }))
  const data = new DataTransfer()
  send('cut', data)
  editor.commands.setTextSelection(1)
  send('paste', data)
  const lines = editor.state.doc.children.map(({ type, textContent }) => `${type.name} ${textContent}`)
  // The slice reaches into the line "last" and is put at the start of a heading. Neither end may
  // pass on its type: "moved" stays a paragraph, "title" stays a heading, and no empty line is
  // left where the text was cut.
  expect(lines).toEqual(['paragraph moved', 'heading title', 'paragraph last'])
  // The cursor ends in the line in front of which the text was put, not in the text that came in.
  expect(editor.state.selection.$from.parent.textContent).toBe('title')
})

test.each(['cut', 'copy', 'drag'])(
  'an article that was selected to its last letter stands whole in front of the title of another one: %s',
  way => {
    // Each way runs without and with tracked changes. With tracking, the outcome is compared after
    // the changes have been accepted.
    for (const tracks of [false, true]) {
      const editor = openEditor()
      const title = (text: string): NodeJson => ({
        type: 'heading',
        attrs: { level: 1 },
        content: [{ type: 'text', text }],
      })
      editor.commands.setContent({
        type: 'doc',
        content: [title('first'), paragraph('one'), title('second'), paragraph('two'), paragraph('end')],
      })
      Object.assign(editor.storage.trackChanges, { enabled: tracks, author: 'a' })
      const { view } = editor
      // The selection stops behind the last letter of "two" and doesn't include the line's end. An
      // ordinary paste would therefore join "two" to the title "first"; the test demands that the
      // article stay a block of its own.
      editor.commands.setTextSelection({ from: placeOf(editor, 'second'), to: placeOf(editor, 'two') + 3 })
      if (way === 'drag') {
        // The test DOM has no layout, so the view can't turn coordinates into a position. The
        // replaced method names the target itself, and looks it up at the time of the drop.
        view.posAtCoords = () => ({ pos: placeOf(editor, 'first'), inside: -1, affinity: 1 })
        // A drop takes its content from here, as no dragstart has been fired. The move flag makes
        // the drop remove the words from their old place.
        view.dragging = { slice: editor.state.selection.content(), move: true }
        const event = new DragEvent('drop', { cancelable: true })
        view.dom.dispatchEvent(Object.assign(event, { dataTransfer: new DataTransfer() }))
      } else {
        const clipboardData = new DataTransfer()
        const send = (type: string) =>
          view.dom.dispatchEvent(new ClipboardEvent(type, { clipboardData, cancelable: true }))
        send(way)
        editor.commands.setTextSelection(placeOf(editor, 'first'))
        send('paste')
      }
      // Deletions that are tracked stay in the document until they are resolved. Accepting them
      // brings the tracked run to the same lines as the plain one.
      if (tracks) resolveAll(editor, true)
      const lines = editor.state.doc.children.map(({ type, textContent }) => `${type.name} ${textContent}`)
      // Four lines are compared, since what follows depends on the way: a copy leaves the article
      // in its old place as well, a cut or a drag does not.
      expect(lines.slice(0, 4)).toEqual(['heading second', 'paragraph two', 'heading first', 'paragraph one'])
    }
  },
)

test.each(['above a table', 'in a cell', 'last'])(
  'a whole line takes the place of another one %s, and leaves no empty line',
  place => {
    // The runs are: no tracking, tracked and accepted, tracked and rejected. In the first one
    // accepts is undefined and isn't used.
    for (const [tracks, accepts] of [[false], [true, true], [true, false]]) {
      const editor = openEditor()
      const cell = { type: 'tableCell', content: [paragraph('in a cell')] }
      editor.commands.setContent({
        type: 'doc',
        content: [
          paragraph('new'),
          paragraph('other'),
          paragraph('above a table'),
          { type: 'table', content: [{ type: 'tableRow', content: [cell] }] },
          paragraph('last'),
        ],
      })
      const lines = () => {
        const found: string[] = []
        // The void matters. Without it the callback would return false for a table, and
        // descendants doesn't go into a node for which it gets false, so the words in the cell
        // would be missed.
        editor.state.doc.descendants(node => void (node.isTextblock && found.push(node.textContent)))
        return found
      }
      const before = lines()
      Object.assign(editor.storage.trackChanges, { enabled: !!tracks, author: 'a' })
      const clipboardData = new DataTransfer()
      const send = (type: string) =>
        editor.view.dom.dispatchEvent(new ClipboardEvent(type, { clipboardData, cancelable: true }))
      const selectLine = (words: string) =>
        editor.view.dispatch(
          editor.state.tr.setSelection(lineWithEnd(editor.state.doc.resolve(placeOf(editor, words)))),
        )
      selectLine('new')
      send('copy')
      selectLine(place)
      send('paste')
      if (tracks) resolveAll(editor, !!accepts)
      // One entry changes and the number of entries stays the same, so a leftover empty line
      // anywhere, even in the cell, would make the lists differ.
      const after = before.map(words => (words === place ? 'new' : words))
      // The two flags stand in the compared values just to show in a failure which run it was. A
      // rejected change must give back the lines as they were before the paste.
      expect([tracks, accepts, lines()]).toEqual([tracks, accepts, tracks && !accepts ? before : after])
    }
  },
)

test('a line in which several are pasted stays what it was', () => {
  const from = { type: 'heading', attrs: { level: 2 }, content: [{ type: 'text', text: 'title' }] }
  // "own" pastes the paragraph "text" and the first three letters of the heading, "plain" two
  // lines of bare text. In front of "ody" the "b" is split off and takes "text", while "tit" joins
  // "ody"; both halves stay paragraphs although "tit" came from a heading.
  const cases: [types: string, place: string, expected: string][] = [
    ['own', 'body', 'paragraph text|paragraph titbody'],
    ['own', 'ody', 'paragraph btext|paragraph titody'],
    ['plain', 'title', 'heading one|heading twotitle'],
  ]
  for (const [types, place, expected] of cases) {
    const editor = openEditor()
    editor.commands.setContent({
      type: 'doc',
      content: [paragraph('text'), from, paragraph('body')],
    } as never)
    const data = new DataTransfer()
    const send = (type: string) =>
      editor.view.dom.dispatchEvent(new ClipboardEvent(type, { clipboardData: data, cancelable: true }))
    editor.commands.setTextSelection({ from: placeOf(editor, 'text'), to: placeOf(editor, 'title') + 3 })
    if (types === 'own') send('copy')
    else data.setData('text/plain', 'one\ntwo')
    editor.commands.setTextSelection(placeOf(editor, place))
    send('paste')
    const lines = editor.state.doc.children.map(({ type, textContent }) => `${type.name} ${textContent}`)
    // Just a part is compared, because the lines that were copied from still stand elsewhere in
    // the document.
    expect(lines.join('|')).toContain(expected)
  }
})

test.each(['own', 'plain'])(
  'no part of a line is a second caption where several are pasted in it: %s',
  types => {
    // The paste happens at the start of the caption and after three of its letters. At 3, "title"
    // is split and gives "tittext" and "mole"; at 0 it gives "text" and "motitle".
    for (const at of [0, 3]) {
      const editor = openEditor()
      const attrs = { caption: 'Figure', pageBreakBefore: true, indent: 1 }
      editor.commands.setContent({
        type: 'doc',
        content: [paragraph('text'), paragraph('more'), { ...paragraph('title'), attrs }],
      } as never)
      const data = new DataTransfer()
      const send = (type: string) =>
        editor.view.dom.dispatchEvent(new ClipboardEvent(type, { clipboardData: data, cancelable: true }))
      editor.commands.setTextSelection({ from: placeOf(editor, 'text'), to: placeOf(editor, 'more') + 2 })
      if (types === 'own') send('copy')
      else data.setData('text/plain', 'text\nmo')
      editor.commands.setTextSelection(placeOf(editor, 'title') + at)
      send('paste')
      // The two source paragraphs come first and are skipped, which leaves the two halves of the
      // split line.
      const lines = editor.state.doc.children.slice(2)
      // The caption and the page break belong to a place that exists once, so the first half keeps
      // them and the second has null. The indent describes how a line looks, and both halves have
      // it.
      expect(lines.map(({ attrs }) => [attrs.caption, attrs.pageBreakBefore, attrs.indent])).toEqual([
        ['Figure', true, 1],
        [null, null, 1],
      ])
    }
  },
)

test('a caption stays one below lines that are pasted in front of it', () => {
  const editor = openEditor()
  const caption = paragraph({ type: 'seqField', attrs: { label: 'Figure' } }, ': title')
  const content = [{ ...caption, attrs: { caption: 'Figure' } }]
  editor.commands.setContent({ type: 'doc', content } as never)
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', 'one\ntwo')
  // Position 1 is in front of the number field. The field thus ends up in the second line, behind
  // "two", and the caption attribute must go with it, unlike in the test above, where the line has
  // no field and the first half keeps it.
  editor.commands.setTextSelection(1)
  editor.view.dom.dispatchEvent(new ClipboardEvent('paste', { clipboardData, cancelable: true }))
  expect(editor.state.doc.children.map(({ attrs }) => attrs.caption)).toEqual([null, 'Figure'])
})

test('a whole line that is dragged leaves others as they were, whatever stood behind it', () => {
  // The target decides the type of both halves. At "hree" the heading is split, giving "ttwo" and
  // "hree", two headings; at "ne" the paragraph "one" gives "otwo" and "ne".
  for (const [at, expected] of [
    ['one', 'paragraph: two|paragraph: one|heading: three'],
    ['ne', 'paragraph: otwo|paragraph: ne|heading: three'],
    ['hree', 'paragraph: one|heading: ttwo|heading: hree'],
  ]) {
    const editor = openEditor()
    const heading = { type: 'heading', attrs: { level: 1 }, content: [{ type: 'text', text: 'three' }] }
    editor.commands.setContent({ type: 'doc', content: [paragraph('one'), paragraph('two'), heading] })
    const { view } = editor
    const place = (word: string) => placeOf(editor, word)
    // The selection runs up to the start of the heading, so the slice ends in an empty piece of a
    // heading. That piece must not turn the target into a heading.
    editor.commands.setTextSelection({ from: place('two'), to: place('three') })
    view.posAtCoords = () => ({ pos: place(at), inside: -1, affinity: 1 })
    const slice = editor.state.selection.content()
    view.dragging = { slice, move: true }
    const event = new DragEvent('drop', { cancelable: true })
    Object.assign(event, { dataTransfer: new DataTransfer() })
    view.dom.dispatchEvent(event)
    // Lines without words are left out of the comparison, so this test makes no statement about
    // empty ones.
    const lines = editor.state.doc.children.filter(({ textContent }) => textContent)
    expect(lines.map(({ type, textContent }) => `${type.name}: ${textContent}`).join('|')).toBe(expected)
  }
})

test.each([
  ['a clause above an item', 'clause', 'two', '1one 2clause 3two'],
  ['an item above a clause', 'one', 'clause', '1two /1/one /2/clause'],
])('lines that are dragged are numbered as those around them: %s', (_name, dragged, place, expected) => {
  const editor = openEditor()
  const clause = '<p data-numbered="0|decimal|%1">clause</p>'
  editor.commands.setContent(`<ol><li><p>one</p></li><li><p>two</p></li></ol>${clause}<p>text</p>`)
  const { view } = editor
  const { from, to } = lineWithEnd(editor.state.doc.resolve(placeOf(editor, dragged)))
  editor.commands.setTextSelection({ from, to })
  view.posAtCoords = () => ({ pos: placeOf(editor, place), inside: -1, affinity: 1 })
  view.dragging = { slice: editor.state.selection.content(), move: true }
  const event = new DragEvent('drop', { cancelable: true })
  Object.assign(event, { dataTransfer: new DataTransfer() })
  view.dom.dispatchEvent(event)
  // Numbers of clauses aren't in the text, so they are counted here by going through the lines in
  // order. They are written between slashes, to tell them from the places of list items.
  const numbers = new LineNumbers()
  // A list item is shown with its index in its own list, so a list torn in two would start again
  // at 1. Lines with no number, such as "text", give an empty array and vanish.
  const shown = editor.state.doc.children.flatMap(node =>
    node.type.name === 'orderedList'
      ? node.children.map(({ textContent }, i) => `${i + 1}${textContent}`)
      : node.attrs.numbered
        ? `/${numbers.next(node.attrs)}/${node.textContent}`
        : [],
  )
  expect(shown.join(' ')).toBe(expected)
})

// The number is added to the start of the last word: 1 takes its letter in, 0 stops in front of
// it. From "c" to "d" this decides between "cd" and "c", as an item that is merely touched must
// not come along.
test.each([
  ['to the end of the last one', 'c', 'd', 1, ['cd']],
  ['to the start of the next', 'c', 'e', 0, ['cd']],
  ['to the start of the line below the list', 'c', 'f', 0, ['cd', 'e']],
  ['from one under another on', 'd', 'e', 1, ['d', 'e']],
  ['from one under another to the start of the next', 'b', 'e', 0, ['b', 'cd']],
  ['to the start of the first under it', 'c', 'd', 0, ['c']],
  ['from one under another to the start of one under the next', 'b', 'd', 0, ['b', 'c']],
])(
  'items that are moved above another leave it its level and what stands under it: %s',
  (_name, first, last, by, moved) => {
    const item = (text: string, ...under: NodeJson[]): NodeJson => ({
      type: 'listItem',
      content: [paragraph(text), ...(under.length ? [list(...under)] : [])],
    })
    const list = (...content: NodeJson[]): NodeJson => ({ type: 'orderedList', content })
    const editor = openEditor()
    // The tree is a with b under it, c with d under it, then e, and the paragraph f below the
    // list. Selections may start at the lower level and end at the upper one.
    const content = [list(item('a', item('b')), item('c', item('d')), item('e')), paragraph('f')]
    editor.commands.setContent({ type: 'doc', content })
    const send = (type: string, clipboardData: DataTransfer) =>
      editor.view.dom.dispatchEvent(new ClipboardEvent(type, { clipboardData, cancelable: true }))
    const data = new DataTransfer()
    editor.commands.setTextSelection({ from: placeOf(editor, first), to: placeOf(editor, last) + by })
    send('copy', data)
    editor.commands.setTextSelection(placeOf(editor, 'a'))
    send('paste', data)
    const items = editor.state.doc.child(0).children
    // The source is copied, so the original three items must follow unchanged. "ab" shows that the
    // target keeps b under it, and each moved text is an item on the level of "a".
    expect(items.map(({ textContent }) => textContent)).toEqual([...moved, 'ab', 'cd', 'e'])
    // Nothing without content may be left, such as an empty paragraph or item from the open end of
    // the slice. Text nodes are let through, as they have no content by nature.
    editor.state.doc.child(0).descendants(node => void expect(node.content.size || node.isText).toBeTruthy())
  },
)

test.each(['', '<p></p>'])(
  'a point that is moved from under another to below the list is its next item: %j',
  empty => {
    const editor = openEditor()
    const inner = '<ol><li><p>a</p></li><li><p>b</p></li></ol>'
    editor.commands.setContent(
      `<ol data-list-style="multilevel"><li><p>one</p>${inner}</li></ol>${empty}<p>text</p>`,
    )
    const { from, to } = lineWithEnd(editor.state.doc.resolve(placeOf(editor, 'a')))
    // The cut runs before the argument is worked out, so the target is looked up in the document
    // that the cut left. Two positions before "text" lie inside the empty paragraph: one leaves
    // the line "text", the next enters the line above.
    cut(editor, from, to)(placeOf(editor, 'text') - (empty ? 2 : 0))
    const lists = editor.state.doc.children.filter(({ type }) => type.name === 'orderedList')
    // A single list must remain, with "a" as its second item, whether the target was the line of
    // text or an empty line between. "oneb" is the first item, which keeps its other point.
    expect(lists.map(list => list.children.map(({ textContent }) => textContent))).toEqual([['oneb', 'a']])
  },
)

test('bullets copied from under a numbered item on to the next one stay bullets', () => {
  const editor = openEditor()
  const under = '<ul><li><p>a</p></li><li><p>bb</p></li><li><p>c</p></li></ul>'
  editor.commands.setContent(`<ol><li><p>one</p>${under}</li><li><p>two</p></li></ol><p>text</p>`)
  const send = (type: string, clipboardData: DataTransfer) =>
    editor.view.dom.dispatchEvent(new ClipboardEvent(type, { clipboardData, cancelable: true }))
  const data = new DataTransfer()
  // This takes "b" from the second bullet, the whole third one, and the item "two" of the outer
  // list, so the slice goes from the inner level up to the outer one.
  editor.commands.setTextSelection({ from: placeOf(editor, 'bb') + 1, to: placeOf(editor, 'two') + 3 })
  send('copy', data)
  editor.commands.setTextSelection(placeOf(editor, 'text') + 4)
  send('paste', data)
  const [, ...pasted] = editor.state.doc.children
  // The first piece joins the line of text. The remaining bullet and the numbered item become two
  // lists, each with its own type, although both came from one outer list.
  expect(pasted.map(({ type, textContent }) => `${type.name} ${textContent}`)).toEqual([
    'paragraph textb',
    'bulletList c',
    'orderedList two',
    'paragraph ',
  ])
})

// Directly above the heading the moved items meet the end of the list they came from and join it,
// behind "five". At the other places they form a list of their own, and the heading or line behind
// keeps its type.
test.each([
  ['above a heading', 'plan', 0, 'orderedList one five two three four|heading plan|paragraph '],
  ['above a line', 'text', 0, 'heading plan|orderedList two three four|paragraph text|paragraph '],
  ['into a heading', 'plan', 2, 'heading pltwo|orderedList three four|heading an|paragraph '],
  ['into an empty line', 'text', 5, 'paragraph text|orderedList two three four|paragraph '],
])('items that are moved %s make none of what follows them', (_name, word, by, expected) => {
  const editor = openEditor()
  const item = (text: string) => `<li><p>${text}</p></li>`
  const list = `<ol>${item('one')}<li><p>two</p><ol>${item('three')}${item('four')}</ol></li>${item('five')}</ol>`
  editor.commands.setContent(`${list}<h1>plan</h1><p>text</p><p></p>`)
  const send = (type: string, clipboardData: DataTransfer) =>
    editor.view.dom.dispatchEvent(new ClipboardEvent(type, { clipboardData, cancelable: true }))
  const data = new DataTransfer()
  // The end is the start of "five", so "two" goes with both items under it, and "five" stays as it
  // is.
  editor.commands.setTextSelection({ from: placeOf(editor, 'two'), to: placeOf(editor, 'five') })
  send('cut', data)
  // The last case needs the line below "text": four letters and the two steps out of one paragraph
  // and into the next make 6, which is the given 5 and one more. The lookup comes after the cut,
  // when positions have moved.
  editor.commands.setTextSelection(placeOf(editor, word) + by + (by > 4 ? 1 : 0))
  send('paste', data)
  const lines = editor.state.doc.children.map(
    node => `${node.type.name} ${node.textBetween(0, node.content.size, ' ')}`,
  )
  expect(lines.join('|')).toContain(expected)
})

test.each([
  ['some words of an item', 'on', 'on', 'text', '1one 2two 3 /1.1/ clause /1.2/ other ontext'],
  ['a line above an item', 'other', 'text', 'two', '1one 2other 3two 4 /1.1/ clause /1.2/ other text'],
  [
    'clauses above an item',
    'clause',
    'text',
    'two',
    '1one 2clause 3other 4two 5 /1.1/ clause /1.2/ other text',
  ],
  ['clauses into an empty item', 'clause', 'r', '', '1one 2two 3clause 4other /1.1/ clause /1.2/ other text'],
  ['items above a clause', 'one', 'two', 'other', '1one 2two 3 /1.1/ clause /1.2/ one /1.3/ other text'],
  [
    'clauses into an empty line',
    'clause',
    'text',
    '|',
    '1one 2two 3 /1.1/ clause /1.2/ other /1.3/ clause /1.4/ other text',
  ],
])('pasted lines are numbered as those around them: %s', (_name, first, last, place, expected) => {
  const editor = openEditor()
  const item = (text: string) => `<li><p>${text}</p></li>`
  const clause = (text: string) => `<p data-numbered="1|decimal,decimal|%1.%2">${text}</p>`
  const empty = place === '|' ? '<p></p>' : ''
  editor.commands.setContent(
    `<ol>${item('one')}${item('two')}${item('')}</ol>${clause('clause')}${clause('other')}${empty}<p>text</p>`,
  )
  const send = (type: string, clipboardData: DataTransfer) =>
    editor.view.dom.dispatchEvent(new ClipboardEvent(type, { clipboardData, cancelable: true }))
  const data = new DataTransfer()
  // A word of fewer than three letters is included and a longer one is where the selection stops.
  // "on" thus gives two letters of an item, "r" takes "other" to its end, and "text" selects up to
  // the start of that line, ends of lines included.
  const end = placeOf(editor, last) + (last.length < 3 ? last.length : 0)
  editor.commands.setTextSelection({ from: placeOf(editor, first), to: end })
  send('copy', data)
  // The empty item has no word to look for. From the start of "two" it is three letters, two steps
  // out of paragraph and item, and two into the next ones: 7. The empty paragraph lies two before
  // "text".
  const places = { '': placeOf(editor, 'two') + 7, '|': placeOf(editor, 'text') - 2 }
  editor.commands.setTextSelection(places[place as ''] ?? placeOf(editor, place))
  send('paste', data)
  const numbers = new LineNumbers()
  const shown = editor.state.doc.children.flatMap(node =>
    node.type.name === 'orderedList'
      ? node.children.map(({ textContent }, i) => `${i + 1}${textContent}`)
      : `${node.attrs.numbered ? `/${numbers.next(node.attrs)}/ ` : ''}${node.textContent}`,
  )
  // Empty lines are dropped, but an empty item still shows its number, as the lone "3" in the
  // first case does.
  expect(shown.filter(Boolean).join(' ')).toBe(expected)
})

test('lines pasted among clauses or at the top of a page: further ones of an item have no number, and the page begins there', () => {
  const clause = '<p data-numbered="1|decimal,decimal|%1.%2">clause</p>'
  const list = '<ol><li><p>one</p><p>more</p></li><li><p>two</p></li></ol>'
  const top = '<p data-page-before="true"></p>'
  const editor = openEditor()
  editor.commands.setContent(`${list}${clause}<p>x</p><p>y</p><p>z</p>${top}<p>end</p>${top}<p>last</p>`)
  const paste = (from: string, to: string, at: number) => {
    const clipboardData = new DataTransfer()
    const send = (type: string) =>
      editor.view.dom.dispatchEvent(new ClipboardEvent(type, { clipboardData, cancelable: true }))
    // Up to "z" the selection stops in front of the letter, so x and y are whole lines with their
    // ends. Otherwise one more letter is taken, and the last piece is open.
    editor.commands.setTextSelection({
      from: placeOf(editor, from),
      to: placeOf(editor, to) + (to !== 'z' ? 1 : 0),
    })
    send('copy')
    editor.commands.setTextSelection(at)
    send('paste')
  }
  paste('x', 'z', placeOf(editor, 'last') - 2)
  // Whole lines go in above the empty one, which stays, and the cursor stays in it as well.
  expect(editor.state.selection.from).toBe(placeOf(editor, 'last') - 2)
  paste('x', 'y', placeOf(editor, 'end') - 2)
  paste('one', 'two', placeOf(editor, 'clause'))
  const shown = editor.state.doc.children.map(
    ({ attrs, textContent }) =>
      `${attrs.numbered ? '§' : ''}${attrs.pageBreakBefore ? '/' : ''}${textContent}`,
  )
  // Where a page began at an empty line, it now begins at the pasted "x", and the mark isn't
  // repeated on a later line. "more" is the second paragraph of its item and has no number among
  // the clauses, whereas "one" and "t", which joins "clause", have one.
  const pages = ['onemoretwo §one more §tclause x y z ', 'x y end ', 'x y  last']
  expect(shown.join(' ')).toEqual(pages.join('/'))
})

test('clauses pasted among items keep their levels, also where the last one is a deeper one', () => {
  const levels = ['0|decimal|%1.', '1|decimal,decimal|%1.%2', '2|decimal,decimal,lowerLetter|%3)']
  // The five clauses have the levels 1, 2, 2, 1, 2. The highest of them is not 0, so their depth
  // in the list must be counted from the first one.
  const clauses = [1, 2, 2, 1, 2].map((level, i) => `<p data-numbered="${levels[level]}">c${i}</p>`)
  const editor = openEditor()
  editor.commands.setContent(
    `<ol><li><p>one</p></li><li><p></p></li><li><p>two</p></li></ol>${clauses.join('')}`,
  )
  const clipboardData = new DataTransfer()
  const send = (type: string) =>
    editor.view.dom.dispatchEvent(new ClipboardEvent(type, { clipboardData, cancelable: true }))
  editor.commands.setTextSelection({ from: placeOf(editor, 'c0'), to: placeOf(editor, 'c4') + 2 })
  send('copy')
  // Four positions before "two" lie in the empty item: two steps out of the paragraph and item of
  // "two", and two into those above.
  editor.commands.setTextSelection(placeOf(editor, 'two') - 4)
  send('paste')
  const shown = (node: PmNode): string =>
    node.isTextblock ? node.textContent : `(${node.children.map(shown).join(' ')})`
  // Each pair of brackets is a list or an item. c1 and c2 are under c0, and c4 is under c3. The
  // last clause being a deep one must not pull "two" down with it.
  expect(shown(editor.state.doc.child(0))).toBe('((one) (c0 ((c1) (c2))) (c3 ((c4))) (two))')
})

/**
 * Brings the selection to a position by drop or by copy and paste. The drag moves and the paste
 * copies, so callers expect different results. The place is a position in the document as it is
 * before the call, which holds for both ways, as nothing is removed before the content goes in.
 */
function bringSelected(editor: Editor, way: string, place: number): void {
  const { view } = editor
  const data = new DataTransfer()
  if (way === 'dragged') {
    view.posAtCoords = () => ({ pos: place, inside: -1, affinity: 1 })
    view.dragging = { slice: editor.state.selection.content(), move: true }
    const event = new DragEvent('drop', { cancelable: true })
    view.dom.dispatchEvent(Object.assign(event, { dataTransfer: data }))
  } else {
    const send = (type: string) =>
      view.dom.dispatchEvent(new ClipboardEvent(type, { clipboardData: data, cancelable: true }))
    send('copy')
    editor.commands.setTextSelection(place)
    send('paste')
  }
}

test.each([
  ['dragged', 'AcDbefgend'],
  ['pasted', 'AcDbcDefgend'],
])('items of two levels that are %s into another leave one list there, which counts on', (way, expected) => {
  const editor = openEditor()
  const inner = (...items: string[]) => `<ol>${items.map(item => `<li><p>${item}</p></li>`).join('')}</ol>`
  const items = `<li><p>A</p>${inner('b', 'c')}</li><li><p>D</p>${inner('e', 'f')}</li><li><p>g</p></li>`
  editor.commands.setContent(`<ol>${items}</ol><p>end</p>`)
  // The first list begins at position 0. The double negation turns the transaction into the
  // boolean that a command has to return.
  editor.commands.command(({ tr }) => !!tr.setNodeAttribute(0, 'listStyle', 'multilevel'))
  const place = placeOf(editor, 'b')
  // This takes "c" from under A and the letter of D without the items under D. Put in front of
  // "b", the D joins it as "Db", and e and f have to find a place without their item when it was
  // dragged away.
  editor.commands.setTextSelection({ from: placeOf(editor, 'c'), to: placeOf(editor, 'D') + 1 })
  bringSelected(editor, way, place)
  expect(editor.state.doc.textContent).toBe(expected)
  // Throws if a node holds content that the schema doesn't allow, which a comparison of the text
  // alone would not notice.
  editor.state.doc.check()
  editor.state.doc.descendants(node => {
    // Two lists side by side in one item would each count from 1, so an item may hold one at most
    // here.
    expect(node.children.filter(child => isItem(node) && isList(child)).length).toBeLessThan(2)
  })
})

test.each([
  ['pasted', 'd', '(a((b)(c)(dg)(h)) alpha((e)(f)))(g)(h)(i)', '(j)'],
  ['pasted', 'i', '(a((b)(c)(d)) alpha((e)(f)))(g)(h)(ig)(h)', '(j)'],
  ['dragged', 'd', '(a((b)(c)(dg)(h)) alpha((e)(f)))()(i)', '(j)'],
  ['dragged', 'i', '(a((b)(c)(d)) alpha((e)(f)))()(ig)(h)', '(j)'],
])('items %s behind %s join none of the lists below, which are others', (way, word, ...expected) => {
  // The rest parameter gathers two strings, one for each list at the top of the document. That
  // "(j)" stands alone shows that the second list was not drawn into the first.
  const editor = openEditor()
  const list = (...items: string[]) => `<ol>${items.map(item => `<li>${item}</li>`).join('')}</ol>`
  // A replace with a string changes the first match only, so the attribute lands on the list's own
  // tag and not on its items.
  const below = list('<p>e</p>', '<p>f</p>').replace('>', ' data-list-style="alpha">')
  const first = `<p>a</p>${list('<p>b</p>', '<p>c</p>', '<p>d</p>')}${below}`
  editor.commands.setContent(
    `${list(first, '<p>g</p>', '<p>h</p>', '<p>i</p>')}${list('<p>j</p>')}<p>end</p>`,
  )
  const place = placeOf(editor, word) + 1
  // The end lies behind the letter "h" and not at the next item. That is why the dragged cases
  // leave one empty item, shown as "()", in the old place.
  editor.commands.setTextSelection({ from: placeOf(editor, 'g'), to: placeOf(editor, 'h') + 1 })
  bringSelected(editor, way, place)
  // Writes the tree as brackets and puts a list's style before its own. The "alpha" list with e
  // and f can thus be seen to stay apart from the items that come in above it.
  const shape = (node: PmNode): string => {
    if (node.isTextblock) return node.textContent
    const inner = node.children.map(shape).join('')
    if (isItem(node)) return `(${inner})`
    return node.attrs.listStyle ? ` ${node.attrs.listStyle}(${inner})` : `(${inner})`
  }
  const lists = editor.state.doc.children.filter(isList)
  expect(lists.map(node => node.children.map(shape).join(''))).toEqual(expected)
})

test('thousands of lines are pasted into an item', () => {
  const editor = openEditor()
  editor.commands.setContent('<ol><li><p>one</p></li></ol>')
  const data = new DataTransfer()
  data.setData('text/html', '<p>line</p>'.repeat(12_000))
  // Position 6 is the end of "one": list, item and paragraph take one step each, and the word
  // three.
  editor.commands.setTextSelection(6)
  editor.view.dom.dispatchEvent(new ClipboardEvent('paste', { clipboardData: data, cancelable: true }))
  // The first pasted line joins "one", and the other 11,999 become items of their own, which makes
  // 12,000 with the first.
  expect(editor.state.doc.firstChild!.childCount).toBe(12_000)
})

test('headings of another document look as the styles of the one that they come into set theirs', () => {
  const opened = (content: NodeJson[], line?: object) => {
    const editor = openEditor(content)
    // Without a line there are no looks at all, which stands for a document that sets nothing for
    // its headings.
    const fileLooks = line && [{ kind: 'h1', line }]
    setReferenceContext(editor, { ydoc: new Y.Doc(), layout: () => ({ fileLooks }) })
    editor.commands.selectAll()
    return editor
  }
  const heading = (text: string, attrs = {}) => ({
    ...paragraph(text),
    type: 'heading',
    attrs: { level: 1, ...attrs },
  })
  const draft = () => opened([heading('One'), heading('Two', { spaceAfter: 9 }), paragraph('text')])
  const thesis = () =>
    opened([heading('One', { pageBreakBefore: true }), heading('Two'), paragraph('text')], {
      pageBreakBefore: true,
    })
  // Both editors have everything selected, so the paste replaces the whole content of the target
  // and the result holds just the carried lines. Missing attributes are read as null, to be
  // compared alike.
  const carried = (from: Editor, into: Editor) => {
    const data = new DataTransfer()
    const event = (type: string) => new ClipboardEvent(type, { clipboardData: data, cancelable: true })
    from.view.dom.dispatchEvent(event('copy'))
    into.view.dom.dispatchEvent(event('paste'))
    return jsonOf(into).content.map(({ attrs }) => [
      attrs?.pageBreakBefore ?? null,
      attrs?.spaceAfter ?? null,
    ])
  }
  const plain = [null, null]
  // The break comes from the target's own style, so both headings get it, while the spacing of 9
  // was set on the heading itself and goes with it.
  expect(carried(draft(), thesis())).toEqual([[true, null], [true, 9], plain])
  // A break that the source's style accounts for stays behind, as the target's headings don't have
  // it.
  expect(carried(thesis(), draft())).toEqual([plain, plain, plain])
  // With equal styles on both sides nothing is adapted: the second heading had no break of its own
  // in the source and gets none.
  expect(carried(thesis(), thesis())).toEqual([[true, null], plain, plain])
})

test.each([
  ['a cell to a line', 'one', 'outside', ['outonside', 'e', 'two', 'three']],
  ['a cell to another', 'one', 'two', ['outside', 'e', 'twono', 'three']],
  ['a cell to a box', 'one', 'three', ['outside', 'e', 'two', 'thronee']],
  ['a box to a line', 'three', 'outside', ['outthside', 'one', 'two', 'ree']],
  ['a box to a cell', 'three', 'two', ['outside', 'one', 'twtho', 'ree']],
])('letters cut from %s are put between those that stand there', (_name, from, to, lines) => {
  const cell = (text: string) => ({ type: 'tableCell', content: [paragraph(text)] })
  const editor = openEditor([
    paragraph('outside'),
    { type: 'table', content: [{ type: 'tableRow', content: ['one', 'two'].map(cell) }] },
    { type: 'textBox', content: [paragraph('three')] },
  ])
  const start = placeOf(editor, from)
  const pasteAt = cut(editor, start, start + 2)
  // The target is looked up after the cut. Three letters in would be the end of "two", so that
  // word is entered after two, which gives "tw", the cut letters and "o".
  pasteAt(placeOf(editor, to) + (to === 'two' ? 2 : 3))
  const found: string[] = []
  // The void keeps the callback from returning false for the table and the box, which would stop
  // the walk from reaching the lines inside them.
  editor.state.doc.descendants(node => void (node.isTextblock && found.push(node.textContent)))
  expect(found.filter(Boolean)).toEqual(lines)
})
