// @vitest-environment happy-dom
import { Editor } from '@tiptap/core'
import { AllSelection } from '@tiptap/pm/state'
import { expect, test } from 'vitest'
import { cleanText, emptyText, plainText, type RichText, sameText, textOf } from '../model'
import {
  type CaseMode,
  changeAll,
  changeCase,
  isTurned,
  lineDirection,
  recase,
  setLevels,
  takeOver,
  textExtensions,
  withDirection,
} from '.'
import { paragraphStyle } from './lineSize'

const paragraph = (...content: RichText[]): RichText => ({
  type: 'doc',
  content: [{ type: 'paragraph', content }],
})

// A full stop, a question mark and the Arabic "؟" each ask for a capital. A digit does not use it
// up: behind "؟" the 3 passes it on, so "no" becomes "No". In titles a hyphen, a bracket and both
// kinds of quotes begin a word. Arabic letters have no case, so toggling leaves them alone.
test.each<[CaseMode, string, string]>([
  ['sentence', 'hello. WORLD? yes؟ 3 no', 'Hello. World? Yes؟ 3 No'],
  ['title', "al-amin (the «best» 'one')", "Al-Amin (The «Best» 'One')"],
  ['toggle', 'Hello عالم 123', 'hELLO عالم 123'],
])('%s case', (mode, text, expected) => {
  expect(recase(text, mode, true)).toBe(expected)
})

// The capital form of "ß" is "SS", two letters for one, so that run stays while "he" beside it
// becomes "HE". The bold mark has to be on the changed run still.
test('Change Case keeps the formats of runs, and leaves a run whose length would change', () => {
  const runs = (first: string) =>
    paragraph({ type: 'text', text: first, marks: [{ type: 'bold' }] }, { type: 'text', text: 'ß' })
  expect(changeAll(runs('he'), editor => changeCase(editor, 'upper'))).toMatchObject(runs('HE'))
})

// The item "c" is moved below "a". Where "b" is already on that level, it takes the bullet and the
// room of "b". Where nobody is there, only the colour of its old bullet is left, and the third
// number of its room grows from 150 to 270 while the height of 80 stays.
test.each([
  ['–#b9975b', '–#b9975b', '0 0 300 100'],
  [undefined, '#b9975b', '0 0 270 80'],
])('an item moved in has the bullet and the place of its new level: %s', (there, expected, place) => {
  const item = (text: string, bullet: string | undefined, ...content: RichText[]): RichText => ({
    type: 'listItem',
    content: [
      {
        type: 'paragraph',
        attrs: { bullet, room: text === 'b' ? '0 0 300 100' : '0 0 150 80' },
        content: [{ type: 'text', text }],
      },
      ...content,
    ],
  })
  const list = (...content: RichText[]): RichText => ({ type: 'bulletList', content })
  const inner = there ? [list(item('b', there))] : []
  const content = { type: 'doc', content: [list(item('a', '■#b9975b', ...inner), item('c', '■#b9975b'))] }
  const editor = new Editor({ extensions: textExtensions(), content })
  // Three closing tokens stand behind the last letter, those of the paragraph, the item and the
  // list, so this puts the caret right behind "c".
  editor.commands.setTextSelection(editor.state.doc.content.size - 3)
  editor.commands.sinkListItem('listItem')
  const [first] = editor.getJSON().content as RichText[]
  // Down from the list to its first item "a", then to the list below the words of "a", whose last
  // item is the one moved in, and to the line of that item.
  const moved = first.content![0].content![1].content!.at(-1)!.content![0]
  expect(moved).toMatchObject({ attrs: { bullet: expected, room: place }, content: [{ text: 'c' }] })
  editor.destroy()
})

test('lines of a file that are moved in look as their layout says, also one that is still empty', () => {
  const line = (text: string) => ({
    type: 'paragraph',
    content: [{ type: 'text', text, marks: [{ type: 'textStyle', attrs: { fontSize: '24pt' } }] }],
  })
  const items = ['a', 'b'].map(text => ({ type: 'listItem', content: [line(text)] }))
  const content = { type: 'doc', content: [{ type: 'bulletList', content: items }] }
  const editor = new Editor({ extensions: textExtensions(), content })
  // The second level has three quarters of the layout's 24, which is 18pt for "b". Its room comes
  // out one and a half times as large, 200 by 100 as 300 by 150, just as 18 stands to the 12 of
  // the box.
  const levels = [{}, { scale: 0.75, bullet: '–', room: '0 0 200 100' }]
  setLevels(editor, { size: 12 }, { size: 24, levels })
  editor.commands.setTextSelection(editor.state.doc.content.size - 3)
  editor.commands.sinkListItem('listItem')
  editor.commands.splitListItem('listItem')
  editor.commands.liftListItem('listItem')
  // The item split off from "b" was still empty when it was lifted, so there were no letters to
  // give another size. What is typed only now must have the 24pt of the outer level all the same,
  // not the 18pt it was split from.
  editor.view.dispatch(editor.state.tr.insertText('c'))
  const found: unknown[] = []
  editor.state.doc.descendants(({ isText, text, marks }, _at, parent) => {
    if (isText) found.push([text, marks[0]?.attrs.fontSize, parent?.attrs.bullet, parent?.attrs.room])
  })
  expect(found).toEqual([
    ['a', '24pt', null, null],
    ['b', '18pt', '–', '0 0 300 150'],
    ['c', '24pt', null, null],
  ])
  editor.destroy()
})

test('a caret that goes to another level leaves the bullets there', () => {
  const attrs = { bullet: '■#b9975b', room: '42 0 127 127' }
  const line = (text: string) => ({ type: 'paragraph', attrs, content: [{ type: 'text', text }] })
  const list = (...content: RichText[]) => ({ type: 'bulletList', content: [{ type: 'listItem', content }] })
  const content = { type: 'doc', content: [list(line('a'), list(line('b')))] }
  const editor = new Editor({ extensions: textExtensions(), content })
  const before = editor.getJSON()
  for (const text of ['a', 'b']) {
    let place = 0
    // The void matters: a callback that answers false keeps the walk out of the node's children,
    // and the comparison is false for each list, item and paragraph on the way. With undefined the
    // walk goes on down to the letters.
    editor.state.doc.descendants((node, at) => void (node.text === text && (place = at)))
    editor.commands.setTextSelection(place)
  }
  expect(editor.getJSON()).toEqual(before)
  editor.destroy()
})

// Switching on and off must be exact opposites: after the second toggle no trace of the list may
// be left in the cleaned text.
test('bullets go on and off again over a whole box', () => {
  const toggle = (text: RichText) => changeAll(text, editor => editor.commands.toggleBulletList())
  const bullets = toggle(textOf(['أ', 'ب']))
  expect(cleanText(bullets)).toEqual(textOf(['أ', 'ب'], true))
  expect(cleanText(toggle(bullets))).toEqual(textOf(['أ', 'ب']))
})

test('a number in the place of a small bullet has room before the words', () => {
  const attrs = { bullet: '● 45%', room: '0 0 87 87' }
  const line = { type: 'paragraph', attrs, content: [{ type: 'text', text: 'a' }] }
  const list = { type: 'bulletList', content: [{ type: 'listItem', content: [line] }] }
  // Only the kind of list and the room change. The bullet stays in the attributes below a number
  // too, while the room grows from 87 to 120.
  const text = changeAll({ type: 'doc', content: [list] }, editor => editor.commands.toggleOrderedList())
  const [{ type, content }] = text.content!
  expect([type, content![0].content![0].attrs]).toMatchObject([
    'orderedList',
    { ...attrs, room: '0 0 120 120' },
  ])
})

/** Lines as a file has them: with a bullet or without one, each beginning where its level does. */
const levels = (sketch: string): RichText => {
  // Each word of the sketch is taken apart letter by letter, so sign, level and text have one
  // letter each: "*2b" is a bulleted line of the second level with the text "b". A bulleted line
  // gets a list of its own, always one item deep; its level is told by the room alone, 250 for the
  // second and 100 for others.
  const content = sketch.split(' ').map(([sign, level, text]): RichText => {
    const attrs = { room: level === '2' ? '0 0 250 100' : '0 0 100 100' }
    const line = { type: 'paragraph', attrs, content: [{ type: 'text', text }] }
    return sign === '*' ? { type: 'bulletList', content: [{ type: 'listItem', content: [line] }] } : line
  })
  return cleanText({ type: 'doc', content })!
}
/**
 * Each line as its depth and its words. Items are counted, not lists, so "0a" stands in no list
 * and "2c" in an item within an item.
 */
const outlineOf = (node: RichText, depth = 0): string[] =>
  node.type === 'paragraph'
    ? [`${depth}${plainText(node)}`]
    : node.content!.flatMap(child => outlineOf(child, depth + Number(node.type === 'listItem')))

// In a box where only some lines have bullets, the first toggle gives them to the rest instead of
// taking them away. The second and third lines of the sketches show it: "*1a *1b -2c -2d" becomes
// four points on two levels.
test.each([
  ['-1a -1b -2c -1d', '1a 1b 2c 1d', '0a 0b 0c 0d'],
  ['*1a *1b -2c -2d', '1a 1b 2c 2d', '0a 0b 0c 0d'],
  ['-1a *2b *2c -1d', '1a 2b 2c 1d', '0a 0b 0c 0d'],
])('bullets come to every level of %s, and go from each', (sketch, on, off) => {
  const toggle = (text: RichText) => changeAll(text, editor => editor.commands.toggleBulletList())
  const bullets = toggle(levels(sketch))
  expect(outlineOf(bullets).join(' ')).toBe(on)
  expect(outlineOf(toggle(bullets)).join(' ')).toBe(off)
  // Without bullets each line has depth 0, yet the third toggle must bring the second level back,
  // so the level has to outlast the time without a list.
  expect(outlineOf(toggle(toggle(bullets))).join(' ')).toBe(on)
})

// The middle line is taken out of the lists and put back, while "a" and "c" keep depth 1
// throughout. Numbers instead of bullets bring it back to the second level as well. The text
// around the caret is compared each time, as a rebuilt list could leave the caret in a neighbour.
test('a line among others loses its bullet alone, and the caret stays in it', () => {
  const editor = new Editor({
    extensions: textExtensions(),
    content: changeAll(levels('-1a -2b -1c'), ({ commands }) => commands.toggleBulletList()),
  })
  const outline = () => outlineOf(editor.getJSON() as RichText).join(' ')
  let place = 0
  editor.state.doc.descendants((node, at) => void (node.text === 'b' && (place = at)))
  editor.commands.setTextSelection(place + 1)
  editor.commands.toggleBulletList()
  expect([outline(), editor.state.selection.$head.parent.textContent]).toEqual(['1a 0b 1c', 'b'])
  editor.commands.toggleOrderedList()
  expect([outline(), editor.state.selection.$head.parent.textContent]).toEqual(['1a 2b 1c', 'b'])
  editor.destroy()
})

test('of an open box, the lines that are highlighted get a look, and of a whole box also an empty last one', () => {
  const editor = new Editor({ extensions: textExtensions(), content: textOf(['One', 'Two', '']) })
  // The alignment of each outer block, or its type where it has none.
  const looks = (text: RichText) => text.content!.map(({ type, attrs }) => attrs?.textAlign ?? type)
  // "One" fills the places 1 to 4 and the second paragraph begins its letters at 6. The selection
  // thus touches the second line but highlights none of its letters, and that line must stay as it
  // is.
  editor.commands.setTextSelection({ from: 1, to: 6 })
  editor.commands.toggleBulletList()
  expect(looks(editor.getJSON() as RichText)).toEqual(['bulletList', 'paragraph', 'paragraph'])
  editor.destroy()
  // Here the whole box is changed, so the empty last line is centred too, though it has no letters
  // to highlight.
  const centred = changeAll(textOf(['One', 'Two', '']), ({ commands }) => commands.setTextAlign('center'))
  expect(looks(centred)).toEqual(['center', 'center', 'center'])
})

test('pasted letters stay raised or lowered, and the numbers of notes stay behind', () => {
  // The raised 3 refers to a note and goes with its text, so "1949" and ", 10" become one run. The
  // other tags say no amount; a raised letter then gets 30 and a lowered one -25.
  const html = '<p>1949<sup data-note-ref="n">3</sup>, 10<sup>6</sup> H<sub>2</sub>O</p>'
  const [line] = changeAll(undefined, ({ view }) => view.pasteHTML(html)).content!
  expect(line.content!.map(({ text, marks }) => [text, marks?.[0].attrs?.by])).toEqual([
    ['1949, 10', undefined],
    ['6', 30],
    [' H', undefined],
    ['2', -25],
    ['O', undefined],
  ])
})

test('the cleaner keeps all that the editor can write', () => {
  const written = changeAll(textOf(['one', 'two']), editor =>
    editor
      .chain()
      .setBold()
      .setItalic()
      .setUnderline()
      .setStrike()
      .setColor('#c43e1c')
      .setFontFamily('Sakkal Majalla')
      .setFontSize('10.5pt')
      .setHighlight({ color: '#ffff00' })
      .setMark('raised', { by: -25 })
      .setLink({ href: '#slide-a1' })
      .setTextAlign('justify')
      .toggleOrderedList()
      .run(),
  )
  // The cleaned text goes once more through an editor that changes nothing, so both sides of the
  // comparison are in the form that the editor writes.
  expect(changeAll(cleanText(written), () => undefined)).toEqual(written)
  // Had the editor refused the link to a slide, it would be missing on both sides and the
  // comparison above would still hold. This makes sure that it was there at all.
  expect(JSON.stringify(written)).toContain('#slide-a1')
  expect(sameText(written, cleanText(written))).toBe(true)
})

/**
 * Without a number of points the run has no marks, which means the size of its box.
 */
const sized = (text: string, points?: number): RichText => ({
  type: 'text',
  text,
  ...(points && { marks: [{ type: 'textStyle', attrs: { fontSize: `${points}pt` } }] }),
})

// Each size counts once, in the order of its first run: 16, 12 and 16 again give "16pt, 12pt", and
// the line break adds none. One run without a size is enough for no style at all, as the box
// already gives the line its height.
test.each<[string, RichText[], string | undefined]>([
  ['its own letters', [sized('a', 16), { type: 'hardBreak' }, sized('b', 12), sized('c', 16)], '16pt, 12pt'],
  ['its box, where one has that size', [sized('a', 16), sized('b')], undefined],
  ['its box, where it has no letters', [], undefined],
])('a line is as high as %s', (_name, content, sizes) => {
  const style = paragraphStyle({ type: 'paragraph', content })
  expect(style).toBe(sizes && `--letters: max(${sizes})`)
})

test('a line break parts the words', () => {
  expect(
    plainText(paragraph({ type: 'text', text: 'a' }, { type: 'hardBreak' }, { type: 'text', text: 'b' })),
  ).toBe('a\nb')
})

test('a box turns every line its way, and gives each its own direction back', () => {
  // A line of both scripts, one in Arabic, one of digits and an empty one: the last two have no
  // letters to tell a direction by, and must turn with the box too.
  const own = textOf(['Python هي اللغة', 'عربي', '12%', ''], true)
  const linesOf = ({ content }: RichText) => content![0].content!.map(lineDirection)
  expect(linesOf(withDirection(own, 'rtl'))).toEqual(['rtl', 'rtl', 'rtl', 'rtl'])
  expect(linesOf(withDirection(own, 'ltr'))).toEqual(['ltr', 'ltr', 'ltr', 'ltr'])
  // Turned to one side, then to the other, then asked for no side at all: what comes back must
  // equal the start, so turning may lose nothing of a line's own direction.
  expect(withDirection(withDirection(withDirection(own, 'rtl'), 'ltr'))).toEqual(own)

  const git = (attrs: object) => ({ type: 'paragraph', attrs, content: [{ type: 'text', text: 'Git' }] })
  const turned = git({ textAlign: 'right', dir: 'rtl' })
  // A line aligned to the left goes to the right together with its direction. The year below,
  // digits alone, keeps its left side.
  expect(withDirection(git({ textAlign: 'left' }), 'rtl')).toEqual(turned)
  const year = { type: 'paragraph', attrs: { textAlign: 'left' }, content: [{ type: 'text', text: '2026' }] }
  expect(withDirection(year, 'rtl').attrs?.textAlign).toBe('left')
  // The direction has to pass through an editor as well, or a turned line would lose it as soon as
  // its box was opened.
  expect(
    sameText(
      turned,
      changeAll(turned, () => undefined),
    ),
  ).toBe(true)
})

test('a line that an earlier version turned by a mark counts as turned, and loses the mark', () => {
  // The code before "Git" is the right-to-left mark, which has no width on the screen. The two
  // other lines have none, and the box still counts as turned.
  const old = textOf(['\u200fGit', 'عربي', '12'], true)
  expect([isTurned(old, 'rtl'), isTurned(old, 'ltr')]).toEqual([true, false])
  expect(withDirection(old)).toEqual(textOf(['Git', 'عربي', '12'], true))
})

// For the line that comes before, the texts first differ at 1, and from the end only where the old
// one is used up, at 0 and 5. The overlap of 1 makes takeOver put the five tokens from 1 to 6 in
// at 1, so a caret at 3 goes to 8. For lines behind, they go in at 5 and the caret stays. A turned
// line changes its attributes only, which moves nothing.
test.each<[string, RichText, number]>([
  ['lines come back after it', textOf(['One', 'Two', 'Three', 'Four', 'Five']), 3],
  ['a line comes before it', textOf(['New', 'One']), 8],
  ['all turn round', withDirection(textOf(['One']), 'rtl'), 3],
])('the caret in an open box keeps its letter when %s', (_name, text, caret) => {
  const editor = new Editor({ extensions: textExtensions(), content: textOf(['One']) })
  // Between "n" and "e": the first letter begins at 1.
  editor.commands.setTextSelection(3)
  takeOver(editor, text)
  expect(sameText(editor.getJSON() as RichText, text)).toBe(true)
  expect(editor.state.selection.head).toBe(caret)
  editor.destroy()
})

/**
 * Hands the key straight to the handlers of the editor until one of them takes it. Nothing is
 * typed by it, so letters have to be put in by a command or a transaction.
 */
function pressKey(editor: Editor, key: string, options: KeyboardEventInit = {}): void {
  const event = new KeyboardEvent('keydown', { key, ...options })
  editor.view.someProp('handleKeyDown', handle => handle(editor.view, event))
}

// Emptying the list by either key, typing over all of it and deleting a selection of the whole
// document each leave a list with one item. Only Backspace in that empty item ends it.
test('a list stays a list when it is emptied, and goes when its last empty item is left', () => {
  const editor = new Editor({ extensions: textExtensions(), content: textOf(['One', 'Two'], true) })
  const press = (key: string, ctrlKey = false) => pressKey(editor, key, { ctrlKey })
  const text = () => cleanText(editor.getJSON())
  press('a', true)
  press('Backspace')
  expect(text()).toEqual(textOf([''], true))
  editor.commands.insertContent('New')
  press('a', true)
  editor.view.dispatch(editor.state.tr.insertText('Over'))
  expect(text()).toEqual(textOf(['Over'], true))
  press('a', true)
  press('Delete')
  expect(text()).toEqual(textOf([''], true))
  editor.commands.insertContent('Again')
  // Neither a key nor a command of the editor is used here, so the list must also outlast a
  // deletion that comes as a bare transaction.
  editor.view.dispatch(editor.state.tr.setSelection(new AllSelection(editor.state.doc)).deleteSelection())
  expect(text()).toEqual(textOf([''], true))
  press('Backspace')
  expect(text()).toEqual(emptyText())
  takeOver(editor, textOf(['Three'], true))
  // An empty text from elsewhere is taken as it is. If the list stayed here too, the open box
  // would show something else than the text it was given.
  takeOver(editor, emptyText())
  expect(text()).toEqual(emptyText())
  editor.destroy()
})

/** A list with a hyphen for each level under the first. */
function points(sketch: string): RichText {
  // Points with a hyphen go into the list of the last point without one, which is made for the
  // first of them and has its place behind the words. The sketch must therefore begin with a point
  // of the first level, and knows no third one.
  const content: RichText[] = []
  for (const text of sketch.split(' ')) {
    const item = {
      type: 'listItem',
      content: [{ type: 'paragraph', content: [{ type: 'text', text: text.replace('-', '') }] }],
    }
    const above = content.at(-1)?.content as RichText[] | undefined
    if (!text.startsWith('-')) content.push(item)
    else if (above!.length > 1) above![1].content!.push(item)
    else above!.push({ type: 'bulletList', content: [item] })
  }
  return { type: 'doc', content: [{ type: 'bulletList', content }] }
}

/**
 * Depth 1 has no hyphen and each further one adds one. A line outside the lists, depth 0, looks
 * like a point of the first level here. An empty sub-point is a hyphen alone.
 */
const pointsOf = (editor: Editor): string =>
  outlineOf(editor.getJSON() as RichText)
    .map(line => '-'.repeat(Math.max(0, Number(line[0]) - 1)) + line.slice(1))
    .join(' ')

/** Points with the caret behind "|", keys in turn, and what is then there. */
test.each<[string, string[], string]>([
  ['a -b| -c d', ['Enter', 'Backspace', 'Backspace'], 'a -b -c d'],
  ['a b| -c -d e', ['Enter', 'Tab'], 'a b - -c -d e'],
  ['a b| -c -d e', ['Delete'], 'a bc -d e'],
  ['a b -c -d| e', ['Delete'], 'a b -c -de'],
  ['a b -x| -c -d e', ['Enter', 'Shift-Tab', 'Tab'], 'a b -x - -c -d e'],
  ['a -b| -c -d e', ['Shift-Tab', 'Tab'], 'a -b -c -d e'],
  ['a -b -c| -d e', ['Shift-Tab', 'Tab', 'Shift-Tab'], 'a -b c -d e'],
  ['a b| -c -d e', ['Tab', 'Shift-Tab'], 'a b -c -d e'],
  ['a b| -c -d e', ['Shift-Tab'], 'a b -c -d e'],
  ['a b| -c -d e', ['Enter', 'x', 'Tab'], 'a b -x -c -d e'],
  ['a -b| -c -d e', ['Shift-Tab', 'undo', 'redo', 'Tab'], 'a -b -c -d e'],
])('a point comes, goes and changes its level alone: %s %j', (sketch, keys, after) => {
  const editor = new Editor({ extensions: textExtensions(), content: points(sketch.replace('|', '')) })
  // The letter before the stroke is searched for as a whole run, so the words of a sketch have one
  // letter each and none comes twice.
  const word = sketch[sketch.indexOf('|') - 1]
  const stand = () =>
    editor.state.doc.descendants(
      (node, at) => void (node.text === word && editor.commands.setTextSelection(at + 1)),
    )
  stand()
  const texts = [editor.getJSON() as RichText]
  for (const key of keys) {
    if (key === 'undo' || key === 'redo') {
      // Undo shows the text from the start and redo the one after the first key, so exactly one
      // key may come before them. Both come as changes from elsewhere, and the Tab that follows
      // must still move "b" alone, without "-c" and "-d".
      takeOver(editor, texts[Number(key === 'redo')])
      stand()
    } else if (key === 'x') editor.commands.insertContent(key)
    else pressKey(editor, key.replace('Shift-', ''), { shiftKey: key.startsWith('Shift-') })
    texts.push(editor.getJSON() as RichText)
  }
  expect(pointsOf(editor)).toBe(after)
  editor.destroy()
})

test('sub-points keep their place below a line that loses its bullet, until they are moved themselves', () => {
  const item = (text: string, ...under: RichText[]): RichText => ({
    type: 'listItem',
    content: [{ type: 'paragraph', content: [{ type: 'text', text }] }, ...under],
  })
  const list = (...content: RichText[]): RichText => ({ type: 'bulletList', content })
  const content = {
    type: 'doc',
    content: [list(item('a'), item('b', list(item('c'), item('d'))), item('e'))],
  }
  const editor = new Editor({ extensions: textExtensions(), content })
  const caretAt = (word: string) =>
    editor.state.doc.descendants((node, pos) => {
      if (node.text === word) editor.commands.setTextSelection(pos)
    })
  // One entry for each outer block, with the room of each of its items, or a hyphen where there is
  // none. A line outside the lists is a hyphen too, since what it holds are letters, which have no
  // content.
  const shown = () =>
    (editor.getJSON().content as RichText[]).map(({ content: [first, ...others] = [] }) =>
      [first, ...others].map(({ content: [line] = [] }) => line?.attrs?.room ?? '-').join(),
    )
  caretAt('b')
  pressKey(editor, 'Backspace')
  // The list is parted around "b". "c" and "d" now share a list with "e", one level higher than
  // before, and only the room they were given keeps them where they stood.
  expect(shown()).toEqual(['-', '-', '0 35 240 75,0 35 240 75,-'])
  caretAt('d')
  pressKey(editor, 'Tab', { shiftKey: true })
  expect(shown()).toEqual(['-', '-', '0 35 240 75,-,-'])
  caretAt('b')
  editor.commands.toggleBulletList()
  // With its bullet back, "b" has "c" below it again. "d" was moved up by hand in the meantime, so
  // it stays on the first level.
  expect(pointsOf(editor)).toBe('a b -c d e')

  // As the box of an opened file has its levels, the outermost one away from the edge.
  const levels = [{ room: '0 0 150 60' }, { scale: 0.75, room: '0 0 300 60', bullet: '–' }]
  setLevels(editor, { size: 32, levels })
  editor.commands.setContent(content)
  caretAt('e')
  editor.commands.updateAttributes('paragraph', { room: '0 0 150 60', bullet: '♦' })
  const before = editor.getJSON()
  // "e" is on the outermost level already, so there is nothing to leave. Its own bullet and room
  // must not be taken for those of a deeper level and cleared.
  pressKey(editor, 'Tab', { shiftKey: true })
  expect(editor.getJSON()).toEqual(before)
  caretAt('b')
  pressKey(editor, 'Backspace')
  const lookOfC = () => {
    const { attrs, content: words } = (editor.getJSON().content as RichText[])[2].content![0].content![0]
    return [attrs?.room, attrs?.bullet, words![0].marks![0].attrs!.fontSize]
  }
  // Three quarters of everything: 32 gives 24pt, and a room of 300 by 60 gives 225 by 45. "c"
  // keeps these looks of the second level although its list is now an outer one.
  expect(lookOfC()).toEqual(['0 0 225 45', '–', '24pt'])
  caretAt('c')
  pressKey(editor, 'Tab', { shiftKey: true })
  // Moved up by hand, it drops the bullet and the room and gets the full 32pt.
  expect(lookOfC()).toEqual([null, null, '32pt'])
  editor.destroy()
})

test('what is left of a point goes up and down as any other, whichever lists have met around it', () => {
  const editor = new Editor({ extensions: textExtensions(), content: points('Alpha -one -two Beta -three') })
  const placeOf = (word: string): number => {
    let place = 0
    editor.state.doc.descendants((node, at) => void (node.text === word && (place = at)))
    return place
  }
  const before = editor.getJSON() as RichText
  // From before "two" to behind "Be". The ends are not both at the start of a line, so deleteLines
  // gives the first line what is left of the last: "ta" stands where "two" was, on the second
  // level.
  editor.commands.setTextSelection({ from: placeOf('two'), to: placeOf('Beta') + 2 })
  editor.commands.deleteSelection()
  const cut = editor.getJSON() as RichText
  expect(pointsOf(editor)).toBe('Alpha -one -ta -three')
  // Back to the text before the deletion and forward again: both must arrive exactly, with the
  // lists that met around "ta" neither joined nor parted otherwise.
  for (const text of [before, cut]) {
    takeOver(editor, text)
    expect(editor.getJSON()).toEqual(text)
  }
  editor.commands.setTextSelection(placeOf('ta'))
  pressKey(editor, 'Tab', { shiftKey: true })
  expect(pointsOf(editor)).toBe('Alpha -one ta -three')
  pressKey(editor, 'Tab')
  // Up and down again is compared with the whole text, not its outline, so attributes left over
  // from the way would be noticed too. "three" has not moved with it.
  expect(editor.getJSON()).toEqual(cut)

  // Numbers below bullets.
  editor.commands.setTextSelection(placeOf('three'))
  editor.commands.toggleOrderedList()
  editor.commands.setTextSelection(placeOf('one'))
  pressKey(editor, 'Tab', { shiftKey: true })
  // "one" goes up alone. "ta" and "three" are below it now, though one is in a list of bullets and
  // the other in one of numbers.
  expect(pointsOf(editor)).toBe('Alpha one -ta -three')

  takeOver(editor, before)
  editor.commands.setTextSelection(placeOf('Beta'))
  for (const key of ['Backspace', 'Backspace', 'Enter']) pressKey(editor, key)
  pressKey(editor, 'Tab', { shiftKey: true })
  const { parent } = editor.state.selection.$head
  // "Beta" is whole and the caret still in it. Without a room of its own it stands where its level
  // does, not where the lost bullet left it.
  expect([parent.textContent, parent.attrs.room]).toEqual(['Beta', null])
  editor.destroy()
})

test('pasted lines are points among points, and look like the one with the caret', () => {
  const marks = [{ type: 'textStyle', attrs: { fontSize: '24pt' } }]
  const line = { type: 'paragraph', attrs: { bullet: '–' }, content: [{ type: 'text', text: 'a', marks }] }
  const content = {
    type: 'doc',
    content: [{ type: 'bulletList', content: [{ type: 'listItem', content: [line] }] }],
  }
  const editor = new Editor({ extensions: textExtensions(), content })
  editor.commands.setTextSelection(editor.state.doc.content.size - 3)
  pressKey(editor, 'Enter')
  // Plain text has no points, so its lines become such as the line with the caret. That one is
  // empty and says nothing of its size; the nearest line with words on its level, "a", gives the
  // bullet and the 24pt.
  editor.view.pasteText('b\nc')
  const { content: items } = (editor.getJSON().content as RichText[])[0]
  const looks = items!.map(({ content: [item] = [] }) => [item.attrs?.bullet, item.content?.[0]])
  expect(looks).toMatchObject(['a', 'b', 'c'].map(text => ['–', { text, marks }]))
  editor.commands.enter()
  // A list from elsewhere names no bullet for its lines, so it is not taken for one of a slide and
  // gets the looks of its neighbours as well.
  editor.view.pasteHTML('<ul><li>d</li><li>e</li></ul>')
  const [{ content: all }] = editor.getJSON().content as RichText[]
  const ends = all!.slice(3).map(({ content: [item] = [] }) => [item.attrs?.bullet, item.content?.[0]])
  expect(ends).toMatchObject(['d', 'e'].map(text => ['–', { text, marks }]))
  editor.destroy()
})

/** From the start of the first word to the start of the second, or to its end where a dot stands behind it; then the caret goes before a word, or behind one with a dot. */
test.each([
  ['a b -c -d e', 'b c', 'e', 'a -c -d b |e'],
  ['a b -c -d e', 'b e', 'a', 'b -c -d |a e'],
  ['a b -c -d e', 'd e', 'c', 'a b -d -|c e'],
  ['a b -c -d e', 'c d.', 'a', 'c d |a b - e'], // by their own place: none stands above them
  ['a b -c -d e', 'c e', 'e.', 'a b ec -d|'],
  ['a b -c -d e', 'a. c', 'e.', 'ac -d e b|'],
])(
  'lines of %s that are moved keep their level, and all others too: %s before %s',
  (sketch, moved, to, after) => {
    const editor = new Editor({ extensions: textExtensions(), content: points(sketch) })
    const placeOf = (word: string): number => {
      let place = 0
      editor.state.doc.descendants((node, at) => void (node.text === word[0] && (place = at)))
      // A dot stands for the place behind the letter, one further on.
      return place + Number(word.endsWith('.'))
    }
    const [from, end] = moved.split(' ').map(placeOf)
    editor.commands.setTextSelection({ from, to: end })
    const { dom } = editor.view.serializeForClipboard(editor.state.selection.content())
    editor.commands.deleteSelection()
    editor.commands.setTextSelection(placeOf(to))
    editor.view.pasteHTML(dom.innerHTML)
    // The stroke shows where the caret is after pasting. For "c e" behind "e", the copy is "c",
    // "d" and an empty rest. The caret has "e" before it, so "c" joins that line and takes its
    // level, "d" keeps the second one, and the empty rest is dropped: "ec -d|".
    editor.view.dispatch(editor.state.tr.insertText('|'))
    expect(pointsOf(editor)).toBe(after)
    editor.destroy()
  },
)

test.each([
  ['b d', '|a', 'b c a40pt d'],
  ['c d', 'd|', 'a40pt b d c'],
])('points that are moved within their list keep their size: %s to %s', (moved, to, after) => {
  const text = points('a b c d')
  text.content![0].content![0].content![0].content![0].marks = [
    { type: 'textStyle', attrs: { fontSize: '40pt' } },
  ]
  const editor = new Editor({ extensions: textExtensions(), content: text })
  const placeOf = (word: string) => {
    let place = 0
    editor.state.doc.descendants((node, at) => void (node.text === word && (place = at)))
    return place
  }
  const [from, end] = moved.split(' ').map(placeOf)
  editor.commands.setTextSelection({ from, to: end })
  // The paste handler looks for the bullets of a slide in the data of the event, not in the text
  // given to pasteHTML. Without this event the points would count as foreign, and "b" and "c", put
  // before "a", would take over its 40pt.
  const clipboardData = new DataTransfer()
  const { dom } = editor.view.serializeForClipboard(editor.state.selection.content())
  clipboardData.setData('text/html', dom.innerHTML)
  editor.commands.deleteSelection()
  // The stroke before the letter adds 0, the one behind it adds 1.
  editor.commands.setTextSelection(placeOf(to.replace('|', '')) + to.indexOf('|'))
  // Behind a letter the lines need a new empty point to go into, or the first of them would join
  // the words of "d".
  if (to.endsWith('|')) pressKey(editor, 'Enter')
  editor.view.pasteHTML(dom.innerHTML, new ClipboardEvent('paste', { clipboardData }))
  const found: string[] = []
  editor.state.doc.descendants(
    ({ text, marks }) => void (text && found.push(text + (marks[0]?.attrs.fontSize ?? ''))),
  )
  expect(found.join(' ')).toBe(after)
  editor.destroy()
})

test('a point that comes up into the line above has letters of its size', () => {
  const text = points('a -b -c d')
  const [{ content: [, { content: [sub] = [] }] = [] }] = text.content![0].content!
  sub.content![0].content![0].marks = [{ type: 'textStyle', attrs: { fontSize: '20pt' } }]
  const editor = new Editor({ extensions: textExtensions(), content: text })
  const sizes = () => {
    const found: string[] = []
    editor.state.doc.descendants(
      ({ text, marks }) => void (text && found.push(text + (marks[0]?.attrs.fontSize ?? ''))),
    )
    return found.join(' ')
  }
  expect(sizes()).toBe('a b20pt c d')
  // Behind "a": a list, an item and a paragraph open before its first letter, which is at 3.
  editor.commands.setTextSelection(4)
  pressKey(editor, 'Delete')
  // "b" comes from the second level, so its 20pt is exchanged for the size of "a", which is that
  // of the box. Its mark then says nothing more and goes, and both letters become one run. "c"
  // keeps its level.
  expect([sizes(), pointsOf(editor)]).toEqual(['ab c d', 'ab -c d'])
  editor.destroy()
})

test('the line after an address that Enter makes a link looks as the address did', () => {
  const marks = [{ type: 'bold' }]
  const content = paragraph({ type: 'text', text: 'omar@example.org', marks })
  const editor = new Editor({ extensions: textExtensions(), content })
  // Behind the last of the 16 letters of the address.
  editor.commands.setTextSelection(17)
  const enter = new KeyboardEvent('keydown', { key: 'Enter', keyCode: 13 })
  editor.view.someProp('handleKeyDown', handle => handle(editor.view, enter))
  editor.view.dispatch(editor.state.tr.insertText('Next'))
  const [address, next] = (editor.getJSON().content as RichText[]).map(line => line.content![0])
  expect(address.marks?.map(({ type }) => type)).toEqual(['link', 'bold'])
  // The list of marks has to match in length too, so bold alone is allowed here: the link must not
  // run on into the new line.
  expect(next).toMatchObject({ text: 'Next', marks })
  editor.destroy()
})

test('what is typed behind a coloured and underlined link, or below it, looks as the words around', () => {
  const blue = [
    { type: 'link', attrs: { href: 'https://example.org' } },
    { type: 'underline' },
    { type: 'textStyle', attrs: { color: '#0563c1', fontSize: '20pt' } },
  ]
  const red = { type: 'textStyle', attrs: { color: '#c00000' } }
  // The blank looks like the word after it, so both are one run.
  const typed = (content: RichText[], by: ' ' | 'Enter') => {
    // Both ways of going on are tried: a blank in the same line, and Enter for a line below. The
    // last run of the last line is what was typed.
    const editor = new Editor({ extensions: textExtensions(), content: paragraph(...content) })
    editor.commands.setTextSelection(editor.state.doc.content.size - 1)
    const type = (text: string) => editor.view.dispatch(editor.state.tr.insertText(text))
    if (by === 'Enter') pressKey(editor, by)
    else type(by)
    type('new')
    const { text, marks = [] } = (editor.getJSON().content as RichText[]).at(-1)!.content!.at(-1)!
    editor.destroy()
    // Each mark by its colour, or by its name where it has none. A "textStyle" in the results thus
    // means that the style is still there but the link's blue is not.
    return [text, ...marks.map(({ type, attrs }) => attrs?.color ?? type)]
  }
  const link = { type: 'text', text: 'page', marks: blue }
  for (const [key, words] of [
    [' ', ' new'],
    ['Enter', 'new'],
  ] as const) {
    expect(typed([link], key)).toEqual([words, 'textStyle'])
    expect(typed([{ type: 'text', text: 'See ' }, link], key)).toEqual([words, 'textStyle'])
    // The colour comes from the words before the link, not from the link itself. In the same way
    // the underline below stays only because those words are underlined too.
    expect(typed([{ type: 'text', text: 'See ', marks: [red] }, link], key)).toEqual([words, '#c00000'])
    const lined = { type: 'text', text: 'See ', marks: [{ type: 'underline' }] }
    expect(typed([lined, link], key)).toEqual([words, 'textStyle', 'underline'])
  }
})

test('what is pasted behind a link keeps its own looks', () => {
  const link = [{ type: 'link', attrs: { href: 'https://example.org' } }, { type: 'underline' }]
  const content = paragraph({ type: 'text', text: 'page', marks: link })
  const editor = new Editor({ extensions: textExtensions(), content })
  editor.commands.setTextSelection(5)
  // One line is too few for pasteLines, so this goes the usual way of the editor. The first words
  // must get neither the link nor its underline, while "two" keeps the underline it brought along.
  editor.view.pasteHTML('<p>: one <b><u>two</u></b></p>')
  const pasted = (editor.getJSON().content as RichText[])[0].content!.slice(1)
  editor.destroy()
  expect(pasted.map(({ text, marks = [] }) => [text, ...marks.map(({ type }) => type)])).toEqual([
    [': one '],
    ['two', 'bold', 'underline'],
  ])
})
