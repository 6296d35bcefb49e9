// @vitest-environment happy-dom
// The controller with the listed commands, over a real deck.

import { Editor } from '@tiptap/core'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import * as clipboard from '../../lib/clipboard'
import { Controller, type Host, runKeys } from '../commands'
import {
  accentsOf,
  cleanText,
  colorsOf,
  Deck,
  type NewElement,
  plainText,
  plantDeck,
  type RichText,
  type TextMark,
  TYPING,
  textOf,
  themeOf,
} from '../model'
import { addLayoutSlide } from '../structure'
import { textExtensions } from '../text'
import { insertSlides } from '../tools/insert'
import { showSlice } from '../tools/show'
import { followingLayout } from '../tools/slides'
import { LISTS } from './lists'

// With spy, the module keeps its real functions but wraps them. Tests that need a clipboard put
// their own readClip or writeClip in place and restore them when they end.
vi.mock(import('../../lib/clipboard'), { spy: true })

/**
 * Compared by identity: the host gets this very object, and elsewhere passes it as the origin of
 * its updates, which is how the controller can tell them from its own changes.
 */
const REMOTE = {}
/**
 * The text of a box is its own id, so a test can name a box by its words. What is in more comes
 * last and wins over the defaults, as the kind 'text' does for box d.
 */
const box = (id: string, x: number, more?: Partial<NewElement>) =>
  ({ id, kind: 'shape', shape: 'rect', x, y: 0, w: 100, h: 50, text: textOf([id]), ...more }) as NewElement

let ydoc: Y.Doc
let editor: Controller
const toast = vi.fn()

/**
 * Reads the current ydoc, so a test may close the editor and call this again to see what a second
 * controller finds in the same deck. The host holds only what these tests touch, hence the cast.
 */
function open(): Controller {
  const host = { session: { user: { id: 'me' } }, docId: 'talk', remote: REMOTE, toast }
  return new Controller(ydoc, host as unknown as Host, LISTS)
}

/** Another device changes its copy of the deck, and the change arrives. */
function elsewhere(change: (deck: Deck) => void): void {
  const other = new Y.Doc()
  Y.applyUpdate(other, Y.encodeStateAsUpdate(ydoc))
  change(new Deck(other))
  // The state vector of ydoc limits the update to what it lacks. Since the copy began with the
  // same history, the change merges with the deck instead of standing beside it as a second one.
  Y.applyUpdate(ydoc, Y.encodeStateAsUpdate(other, Y.encodeStateVector(ydoc)), REMOTE)
}

const el = (id: string) => editor.slide?.els.find(el => el.id === id)
/**
 * The ids of the current slide from the bottom up, so 'abcd' has d on top. It reads clearly only
 * while ids are single letters; generated ids show up as longer runs.
 */
const stack = () => editor.slide?.els.map(({ id }) => id).join('')

// localStorage outlives a controller, so it is emptied before the new one opens. Boxes a, b, c and
// d begin at x 0, 150, 800 and 300, each 100 by 50 at the top of slide 'one'; slides 'two' and
// 'three' are empty. The expected numbers below rest on these places.
beforeEach(() => {
  localStorage.clear()
  ydoc = new Y.Doc()
  const els = [box('a', 0), box('b', 150), box('c', 800), box('d', 300, { kind: 'text', fill: '#ff0000' })]
  const others = ['two', 'three'].map(id => ({ id, layout: 'blank', els: [] }))
  plantDeck(ydoc, { theme: 'plain', slides: [{ id: 'one', layout: 'blank', els }, ...others] } as never)
  editor = open()
})
afterEach(() => editor.close())

test('the arrow keys make objects larger or smaller around their middle, a picture in proportion', () => {
  editor.deck.updateEl('one', 'b', { kind: 'image' })
  const press = (key: string) =>
    runKeys(
      editor.lists.canvasKeys,
      editor,
      new KeyboardEvent('keydown', { key, ctrlKey: true, shiftKey: true }),
    )
  const sizes = () => ['a', 'b'].map(id => [el(id)!.x, el(id)!.y, el(id)!.w, el(id)!.h])
  editor.select(['a', 'b'])
  // Box a grows from 100 to 110 wide, so its x goes from 0 to -5 and its middle stays at 50. The
  // picture b also grows from 50 to 55 high; its y would be -2.5 and is rounded to -2.
  press('ArrowRight')
  expect(sizes()).toEqual([
    [-5, 0, 110, 50],
    [145, -2, 110, 55],
  ])
  editor.cmd.undo()
  // Nine presses run into the least height, 10. Box a keeps its width and its middle at 25, hence
  // y 20. The picture shrinks to 20 by 10 in proportion, and its x becomes 190 because its middle
  // stays at 200.
  for (let i = 0; i < 9; i++) press('ArrowDown')
  expect(sizes()).toEqual([
    [0, 20, 100, 10],
    [190, 20, 20, 10],
  ])
})

test('after Escape, Tab begins with the first object; after another it leaves the slide', () => {
  const press = (...keys: string[]) => {
    for (const key of keys) {
      const event = new KeyboardEvent('keydown', { key })
      // The global dispatchEvent reaches the listeners of the window, and the canvas keys then get
      // the same event. Both are needed, because what Tab does here depends on the key pressed
      // before it.
      dispatchEvent(event)
      runKeys(editor.lists.canvasKeys, editor, event)
    }
    return editor.state.selected
  }
  editor.select(['c'])
  expect(press('Escape', 'Tab')).toEqual(['a'])
  // This run starts with a still selected by the run above. The second Escape comes between the
  // first one and Tab, and Tab then selects nothing.
  expect(press('Escape', 'Escape', 'Tab')).toEqual([])
})

test('the first letter goes into the selected text, and with nothing selected into the first empty placeholder', () => {
  const write = (...ids: string[]) => {
    // Ends the editing of the previous call; otherwise its editingId would still be there and pass
    // for the result of this one.
    editor.edit(null)
    editor.select(ids)
    runKeys(editor.lists.canvasKeys, editor, new KeyboardEvent('keydown', { key: 'س' }))
    return editor.state.editingId
  }
  expect([write(), write('b'), write('b', 'c')]).toEqual([null, 'b', null])
  // Box c becomes a placeholder too but keeps its words, so it is passed over. Box d loses its
  // text and is the first empty one, although it stands after c.
  editor.deck.updateEl('one', 'c', { ph: 'title' })
  editor.deck.updateEl('one', 'd', { ph: 'body', text: undefined })
  expect(write()).toBe('d')
  const opened = [' ', 'س'].map(key => {
    editor.edit(null)
    editor.select([])
    runKeys(editor.lists.slideListKeys, editor, new KeyboardEvent('keydown', { key }))
    return editor.state.editingId
  })
  expect(opened).toEqual([null, 'd'])
})

test('with Ctrl, the arrow keys of the slide list move the slide, no further than its ends', () => {
  const press = (key: string) => {
    runKeys(editor.lists.slideListKeys, editor, new KeyboardEvent('keydown', { key, ctrlKey: true }))
    return editor.deck.ids()
  }
  expect(press('ArrowDown')).toEqual(['two', 'one', 'three'])
  // This press already brings the slide to the end: two, three, one. The next one changes nothing,
  // and a single ArrowUp then takes it back to the middle, so no surplus step was stored.
  press('ArrowDown')
  expect(press('ArrowDown')).toEqual(['two', 'three', 'one'])
  expect(press('ArrowUp')).toEqual(['two', 'one', 'three'])
})

test('bold finds no letters in empty boxes, and leaves nothing there', () => {
  editor.deck.updateEl('one', 'd', { text: undefined })
  editor.deck.updateEl('one', 'c', { text: undefined })
  const before = editor.deck.toData()
  editor.select(['c', 'd'])
  editor.cmd.bold()
  expect(editor.deck.toData()).toEqual(before)
  // Unlike bold, a list belongs to the paragraph, so an empty box gets one. A single undo must
  // then lead back to the data from before bold, for both boxes.
  editor.cmd.bullets()
  expect(el('d')?.text?.content?.[0].type).toBe('bulletList')
  editor.cmd.undo()
  expect(editor.deck.toData()).toEqual(before)
})

// Sent forward, the chosen boxes pass the next one that is not chosen: 'ab' passes c and gives
// 'cabd'. A box already on top has nothing to pass, so with 'ad' only a moves, and 'cd' stays as
// it is.
test.each([
  ['ab', 'forward', 'cabd'],
  ['cd', 'forward', 'abcd'],
  ['ad', 'forward', 'bacd'],
  ['cd', 'backward', 'acdb'],
  ['ab', 'front', 'cdab'],
  ['bc', 'back', 'cbad'],
] as const)('%s sent %s', (ids, how, expected) => {
  // Spreading the string splits it into letters, and each letter is the id of a box.
  editor.select([...ids])
  editor.cmd.arrange(how)
  expect(stack()).toBe(expected)
})

test('one element is aligned to the slide, several to each other', () => {
  editor.select(['a', 'b', 'c'])
  // Boxes a and c are the outer ones, at 0 to 100 and 800 to 900, and stay. Box b goes to 400,
  // which leaves gaps of 300 on both sides. To the right, a then meets the edge of c at 900, so
  // its x is 800; alone it meets the edge of the slide, 1280 - 100 = 1180.
  editor.cmd.alignEls('spreadH')
  expect(el('b')?.x).toBe(400)
  editor.cmd.alignEls('right')
  expect(el('a')?.x).toBe(800)
  editor.select(['a'])
  editor.cmd.alignEls('right')
  expect(el('a')?.x).toBe(1180)
})

test('what is turned is mirrored as it is seen, a slanted line too', () => {
  editor.deck.updateEl('one', 'a', { shape: 'line', rot: 30 })
  editor.select(['a'])
  // Mirroring turns the angle round as well: 360 - 30 = 330. The second flip takes the flag away
  // instead of storing false, so the element is as it was before.
  editor.cmd.flip('h')
  expect(el('a')).toMatchObject({ flipH: true, rot: 330 })
  editor.cmd.flip('h')
  expect([el('a')?.flipH, el('a')?.rot]).toEqual([undefined, 30])
})

test('every command on several elements is one step of undo', () => {
  const { cmd, deck } = editor
  // Some commands are taken off cmd and called bare, so they must work without it as their
  // receiver. The order matters: each one works on the selection and the slide that the one before
  // it left.
  const commands = [
    () => cmd.setColor('#ff0000'),
    cmd.bullets,
    () => cmd.growFont(1),
    () => cmd.rotate(-90),
    () => cmd.quickStyle(3),
    () => cmd.arrange('front'),
    cmd.duplicate,
    cmd.remove,
    cmd.duplicateSlide,
    cmd.deleteSlide,
  ]
  editor.select(['a', 'b'])
  const before = commands.map(command => {
    const data = deck.toData()
    command()
    // A command that changed nothing would leave no step, and from there on each undo would be
    // compared with the wrong data. This stops the test at the command at fault.
    expect(deck.toData()).not.toEqual(data)
    return data
  })
  for (const data of before.reverse()) {
    cmd.undo()
    expect(deck.toData()).toEqual(data)
  }
  expect(cmd.canUndo).toBe(false)
})

test('several boxes all get a look that only some of them have, and lose it together', () => {
  const { cmd } = editor
  // Looks for the quoted name anywhere in the element, so it finds a mark or list in the text as
  // well as a field of the box. The answer for a and b is one string, such as 'true,false'.
  const marked = (type: string) => ['a', 'b'].map(id => JSON.stringify(el(id)).includes(`"${type}"`)).join()
  const commands = { bold: cmd.bold, italic: cmd.italic, bulletList: cmd.bullets, orderedList: cmd.numbering }
  for (const [type, command] of Object.entries(commands)) {
    editor.select(['a'])
    command()
    expect(marked(type)).toBe('true,false')
    // The selection is mixed now: a has the look and b does not. The first call gives it to both,
    // and only the next one, when both have it, takes it from both.
    editor.select(['a', 'b'])
    command()
    expect(marked(type)).toBe('true,true')
    command()
    expect(marked(type)).toBe('false,false')
  }
  const switches = {
    shadow: () => cmd.effect('shadow'),
    textShadow: cmd.textShadow,
    dir: () => cmd.setDir('rtl'),
  }
  for (const [field, command] of Object.entries(switches)) {
    editor.select(['a'])
    command()
    editor.select(['a', 'b'])
    command()
    // The values of a and b must agree, but they would also agree if both had lost the field. The
    // next expectation rules that out by asking for the field on b.
    expect(el('a')).toMatchObject({ [field]: el('b')![field as 'dir'] })
    expect(el('b')).toHaveProperty(field)
  }
})

test('letters grow from their own sizes, and have the colours of a style that is chosen for their box', () => {
  const { cmd } = editor
  const words = textOf([{ text: 'large', size: 40, color: '#ffffff' }, 'as the box'])
  editor.deck.updateEl('one', 'a', { text: words, size: 20 })
  editor.deck.updateEl('one', 'b', { size: 12 })
  editor.select(['a', 'b'])
  expect(cmd.fontSize).toBe(40)
  // Each size takes its own next step: box a goes from 20 to 24, box b from 12 to 14, and the
  // large letters from 40 to 44. The words without a size of their own get none and follow the
  // box.
  cmd.growFont(1)
  expect([el('a')?.size, el('b')?.size]).toEqual([24, 14])
  expect(el('a')?.text).toEqual(textOf([{ text: 'large', size: 44, color: '#ffffff' }, 'as the box']))
  // The white of the large letters is a colour of their own and would hide the one of the style,
  // so choosing a style has to remove it from the text.
  cmd.quickStyle(3)
  expect(JSON.stringify(el('a')?.text)).not.toContain('#ffffff')
})

test('what is chosen on the Slide Master for its slides is on all of them', () => {
  const { cmd, deck } = editor
  cmd.setView('master')
  cmd.setBackground('#123456')
  cmd.setTransition('push')
  // Called for its side effect: a comment cannot be made on the Slide Master, so this leads back
  // to the normal view, and the looks are then read from the slides themselves.
  cmd.newComment()
  expect(editor.state.view).toBe('normal')
  expect(deck.all().map(({ bg, transition }) => [bg, transition?.kind])).toEqual(
    deck.ids().map(() => ['#123456', 'push']),
  )
})

test('a background picture goes to all slides with its slide', () => {
  const { cmd, deck } = editor
  deck.setSlide('one', { backdrop: 'data:image/png;base64,AAAA' })
  // The picture lies on slide 'one' only. No colour is given here, and true asks for all slides,
  // so the picture of the current slide is what spreads to the others.
  cmd.setBackground(null, true)
  expect(deck.all().every(({ backdrop }) => backdrop)).toBe(true)
  cmd.resetBackgrounds()
  expect(deck.all().some(({ backdrop }) => backdrop)).toBe(false)
})

test('nothing new lies exactly on what is there', () => {
  const { cmd } = editor
  for (let n = 0; n < 3; n++) cmd.insertShape('star')
  editor.select(['a', 'b'])
  cmd.duplicate()
  // The originals are selected again, so the second duplicate starts from the same places as the
  // first. A fixed distance would put its copies exactly on the earlier ones. In the end 4 boxes,
  // 3 stars and 4 copies need 11 different places.
  editor.select(['a', 'b'])
  cmd.duplicate()
  const places = editor.slide!.els.map(({ x, y }) => `${x} ${y}`)
  expect(new Set(places).size).toBe(places.length)
})

test('copies have the effects of what they were made of, also on another slide', async () => {
  let clip: Parameters<typeof clipboard.writeClip>[0]
  // A variable stands in for the system clipboard: what copy or cut writes is what the next paste
  // reads.
  vi.spyOn(clipboard, 'writeClip').mockImplementation(async written => {
    clip = written
  })
  vi.spyOn(clipboard, 'readClip').mockImplementation(async () => (await clip)!)
  const { cmd, deck } = editor
  // Describes each effect by words instead of ids, since copies get new ids. Points count lines
  // from 1, so [2, 2] on the lines 'a' and 'answer' gives 'answer', and a trigger found on the
  // same slide adds 'by' and its text.
  const shown = (slide: string) => {
    const { els, anims = [] } = deck.slide(slide)!
    return anims.map(({ el, trigger, points = [] }) => {
      const [moved, by] = [el, trigger].map(id => els.find(each => each.id === id))
      const line = plainText(moved?.text).split('\n')[points[0] - 1]
      return by ? `${line} by ${plainText(by.text)}` : line
    })
  }
  const fade = { type: 'entr', effect: 'fade', start: 'click', dur: 1, delay: 0 } as const
  deck.updateEl('one', 'a', { text: textOf(['a', 'answer']) })
  deck.setSlide('one', { anims: [{ ...fade, id: '1', el: 'a', trigger: 'b', points: [2, 2] }] })
  editor.select(['a'])
  cmd.duplicate()
  // Box a was duplicated without b, so the effect of the copy has no trigger. When both are copied
  // to slide 'two' below, the effect there is triggered by the new b.
  expect(shown('one')).toEqual(['answer by b', 'answer'])
  editor.select(['a', 'b'])
  cmd.copy()
  editor.goTo('two')
  await cmd.paste()
  expect(shown('two')).toEqual(['answer by b'])
  editor.goTo('one', ['a'])
  cmd.cut()
  editor.goTo('three')
  await cmd.paste()
  expect([shown('one'), shown('three')]).toEqual([['answer'], ['answer']])
  // The first undo takes back the paste on slide 'three', the second the cut on slide 'one'. The
  // effect returns with its trigger and in its old place before that of the copy.
  cmd.undo()
  cmd.undo()
  expect(shown('one')).toEqual(['answer by b', 'answer'])
  vi.restoreAllMocks()
})

test('raised letters of a web page come with the words, but not its colours and sizes', async () => {
  // The plain text reads 'about 106' and has lost the exponent; only the HTML tells that the 6 is
  // raised.
  const html = '<span style="color: #202122; font-size: 16px">about 10</span><sup>6</sup>'
  vi.spyOn(clipboard, 'readClip').mockResolvedValue({ text: 'about 106', html })
  editor.goTo('two')
  await editor.cmd.paste()
  const [line] = editor.slide!.els.at(-1)!.text!.content!
  expect(line.content!.map(({ text, marks = [] }) => [text, marks.map(({ type }) => type)])).toEqual([
    ['about 10', []],
    ['6', ['raised']],
  ])
  vi.restoreAllMocks()
})

test('what is inserted without a place stands in the middle of the slide, whatever its width', () => {
  for (const size of ['16:9', '4:3'] as const) {
    // The wide size is stored as no size at all, so undefined stands for 16:9 here.
    editor.deck.setLook({ size: size === '4:3' ? size : undefined })
    editor.cmd.insertText()
    const { x, w } = editor.slide!.els.at(-1)!
    expect(x + w / 2).toBe(editor.deck.stageW / 2)
  }
})

test('what is cleared leads back to the plain look', () => {
  const { cmd } = editor
  editor.select(['a', 'd'])
  cmd.fill(null)
  // A shape without a fill would get one from its style, so clearing has to write 'none'. A text
  // box has none to begin with, and there the field simply goes.
  expect([el('a')?.fill, el('d')?.fill]).toEqual(['none', undefined])
  const link = { type: 'link', attrs: { href: 'https://example.com' } }
  const text = {
    type: 'doc',
    content: [{ type: 'paragraph', content: [{ type: 'text', text: 'a', marks: [link] }] }],
  }
  editor.deck.updateEl('one', 'a', { text })
  cmd.setColor('#00ff00')
  cmd.setFont('Georgia')
  cmd.setFontSize(44)
  cmd.bold()
  const look = () => [el('a')?.color, el('a')?.font, el('a')?.size, cmd.isActive('bold')]
  expect(look()).toEqual(['#00ff00', 'Georgia', 44, true])
  cmd.automaticColor()
  expect(look()).toEqual([undefined, 'Georgia', 44, true])
  // One pattern checks four things in the text: the green is gone, while the font, the size and
  // the link are still there.
  expect(JSON.stringify(el('a')?.text)).toMatch(/^(?!.*00ff00)(?=.*Georgia)(?=.*44pt)(?=.*example)/)
  cmd.clearFormat()
  expect(look()).toEqual([undefined, undefined, 20, false])
  expect(cleanText(el('a')?.text)).toEqual(text)
  // On a dark background the automatic colour of a text box cannot stay unset: white is written to
  // the box so that its words can be read.
  editor.deck.updateEl('one', 'a', { kind: 'text', fill: undefined, color: '#00ff00' })
  cmd.setBackground('#102040')
  cmd.automaticColor()
  expect(el('a')?.color).toBe('#ffffff')
})

test('words in an open box lose a look that the whole box gives, and the others keep it', () => {
  const { cmd, deck } = editor
  deck.updateEl('one', 'a', { text: textOf(['one two']), color: '#00ff00', size: 44 })
  editor.edit('a')
  const box = new Editor({
    extensions: textExtensions(),
    content: el('a')!.text,
    // Plays the part of an open text box: each change in the editor is written to the deck under
    // the TYPING origin. setTyping then hands the editor to the controller, so commands work on
    // its selection.
    onUpdate: ({ editor: { state } }) => deck.updateEl('one', 'a', { text: state.doc.toJSON() }, TYPING),
  })
  editor.setTyping(box)
  // Position 0 lies before the paragraph, so 1 to 4 covers 'one'. The green belongs to the whole
  // box; to free these letters it leaves the box and becomes a mark on ' two'. The size is not
  // touched and stays on the box.
  box.commands.setTextSelection({ from: 1, to: 4 })
  cmd.automaticColor()
  expect([el('a')?.color, el('a')?.size]).toEqual([undefined, 44])
  expect(el('a')!.text!.content![0].content).toMatchObject([
    { text: 'one' },
    { text: ' two', marks: [{ attrs: { color: '#00ff00' } }] },
  ])
  cmd.undo()
  expect(el('a')).toMatchObject({ color: '#00ff00', text: textOf(['one two']) })
  // The controller lets go of the editor before it is destroyed, so that no later command reaches
  // a dead one.
  editor.setTyping(null)
  box.destroy()
})

test('lines without words go along when all letters of an open box get another size', () => {
  const { cmd, deck } = editor
  deck.updateEl('one', 'a', { text: textOf(['one two', 'three']), size: 24 })
  editor.edit('a')
  const box = new Editor({
    extensions: textExtensions(),
    content: el('a')!.text,
    onUpdate: ({ editor: { state } }) => deck.updateEl('one', 'a', { text: state.doc.toJSON() }, TYPING),
  })
  editor.setTyping(box)
  const [before, select] = [el('a'), box.commands.setTextSelection]
  select({ from: 1, to: 4 })
  cmd.growFont(-1)
  // Only some of the letters were made smaller, so the box keeps 24. Once all of them are
  // selected, the box changes too, from 24 to 28, and empty lines take their size from it.
  expect(el('a')?.size).toBe(24)
  box.commands.selectAll()
  cmd.growFont(1) // the first word from 20 points, the others from 24
  expect(el('a')?.size).toBe(28)
  cmd.setFontSize(16)
  expect([el('a')?.size, cmd.fontSize]).toEqual([16, 16])
  // One undo for each of the three size changes; selecting text is not a step.
  for (let i = 0; i < 3; i++) cmd.undo()
  expect(el('a')).toEqual(before)
  editor.setTyping(null)
  box.destroy()
})

test('Format Painter carries looks, and leaves every link where it is', () => {
  const linked = (href: string, ...more: TextMark[]): RichText => ({
    type: 'doc',
    content: [
      {
        type: 'paragraph',
        content: [{ type: 'text', text: 'site', marks: [{ type: 'link', attrs: { href } }, ...more] }],
      },
    ],
  })
  const { cmd, deck } = editor
  deck.updateEl('one', 'a', { text: linked('https://a.example', { type: 'italic' }) })
  deck.updateEl('one', 'b', { text: linked('https://b.example') })
  // The painter takes its looks from the selected box and arms a tool; pressing that tool on
  // another box applies them.
  const paint = (from: string, to: string) => {
    editor.select([from])
    cmd.painter()
    editor.armedTool!.press!(editor, el(to)!)
  }
  paint('a', 'b')
  // Box b must have gained the italics and kept its own address, with no trace of the one of a.
  // Box c had no link, and below it must not get one.
  expect(JSON.stringify(el('b')!.text)).toMatch(/^(?!.*a\.example)(?=.*italic)(?=.*b\.example)/)
  paint('a', 'c')
  expect(JSON.stringify(el('c')!.text)).toMatch(/^(?!.*link)(?=.*italic)/)
})

test('what is inserted where the slide cannot be edited leads to it; the ribbon turns back from a tab that has gone', () => {
  const { cmd } = editor
  cmd.setView('sorter')
  cmd.setTab('إدراج')
  // The sorter has no slide to edit, so the command changes to the normal view first. The new
  // table is selected, which brings up its own tab; once nothing is selected, the tab chosen
  // before returns.
  cmd.insertTable(2, 2)
  expect([cmd.view, cmd.tab, cmd.selectedEl?.kind]).toEqual(['normal', 'جدول', 'table'])
  editor.select([])
  expect(cmd.tab).toBe('إدراج')
})

test('a picture that comes after a deleted one stands below the title, as that one did', () => {
  const { deck } = editor
  const id = addLayoutSlide(deck, 'titleContent')
  editor.goTo(id)
  const places = [1, 2].map(() => {
    const picture = editor.insert({ kind: 'image', src: 'x', x: 320, y: 120, w: 640, h: 480 } as NewElement)!
    const { x, y, w, h } = el(picture)!
    // Taken away inside the loop, so the second picture meets the slide without the first. Both
    // ask for y 120, yet must end below the title and at the same place.
    deck.removeEls(id, [picture])
    return { x, y, w, h }
  })
  expect(places[0].y).toBeGreaterThan(150)
  expect(places[1]).toEqual(places[0])
})

test('a title, bold as a whole box, can lose it and get it back', () => {
  const { cmd, deck } = editor
  deck.updateEl('one', 'a', { bold: true })
  editor.select(['a'])
  // Three answers: what the button shows, the field of the box, and a mark in the text. Bold
  // begins in the field alone; after being switched off and on again it lives in the marks alone.
  const isBold = () => [cmd.isActive('bold'), el('a')?.bold, JSON.stringify(el('a')?.text).includes('bold')]
  expect(isBold()).toEqual([true, true, false])
  cmd.bold()
  expect(isBold()).toEqual([false, undefined, false])
  cmd.bold()
  expect(isBold()).toEqual([true, undefined, true])
})

test('words on the shapes of another deck can be read in the colours of this one', () => {
  const answer = box('answer', 0, { text: textOf([{ text: 'Yes', color: '#2b2f36' }]) })
  const colors = ['ocean', 'plain'].map(theme => {
    // The colours of the theme that the slide comes from. This deck is 'plain': a slide from
    // 'ocean' drops the dark colour of its words and follows the new surroundings, while one from
    // 'plain' keeps it.
    const origin = { stageW: 1280, colors: colorsOf(themeOf(theme)) }
    insertSlides(editor, [{ layout: 'blank', els: [answer] }], [origin])
    return editor.slide!.els[0].text!.content![0].content![0].marks?.[0]?.attrs?.color
  })
  expect(colors).toEqual([undefined, '#2b2f36'])
})

test('undoing a new slide leads back to where it was made', () => {
  editor.goTo('two')
  editor.cmd.newSlide('blank')
  editor.cmd.undo()
  expect(editor.slide?.id).toBe('two')
})

// The boxes count, not just the name of the layout: the second and third rows are called 'blank'
// but have a title and one or two bodies, and lead to one or two contents. Without boxes, 'blank'
// follows 'blank'.
test.each([
  ['title', ['title', 'subtitle'], 'titleContent'],
  ['blank', ['title', 'body'], 'titleContent'],
  ['blank', ['body', 'title', 'body'], 'twoContent'],
  ['blank', [], 'blank'],
] as const)(
  'after a slide with the layout "%s" and the boxes %j comes one with "%s"',
  (layout, roles, next) => {
    const els = roles.map((ph, i) => box(`${i}`, 0, { kind: 'text', ph }))
    const id = editor.deck.addSlide({ layout, fileLayout: 'l', els })
    expect(followingLayout(editor.deck.slide(id)!)).toBe(next)
  },
)

test('undo and redo lead to the slide that they change', () => {
  const { cmd, deck } = editor
  deck.updateEl('one', 'a', { x: 5 })
  cmd.setTheme('dark')
  editor.goTo('two')
  // The theme belongs to no single slide, so undoing it stays on 'two'. The next undo moves box a
  // back and therefore leads to 'one', as redo does from 'three'.
  cmd.undo()
  expect(editor.slide?.id).toBe('two')
  cmd.undo()
  expect(editor.slide?.id).toBe('one')
  editor.goTo('three')
  cmd.redo()
  expect(editor.slide?.id).toBe('one')
})

test('a show browsed in a window plays the slides that were chosen', async () => {
  const { cmd, deck } = editor
  const played = async (start: () => Promise<void>) => {
    await start()
    const { running } = editor.slice(showSlice)
    // The order can hold slides that this show does not play, so it is filtered by plays. The
    // range counts from 1, hence 2 to 3 gives 'two' and 'three'; a custom show keeps its own
    // order.
    const { order, plays } = running!.plan
    const ids = order.filter(slide => plays.has(slide)).map(({ id }) => id)
    running!.end()
    return ids
  }
  deck.setShow({ type: 'window', range: { from: 2, to: 3 } })
  deck.setCustomShows([{ id: 'short', name: 'Short', slides: ['three', 'one'] }])
  expect(await played(cmd.showFromStart)).toEqual(['two', 'three'])
  expect(await played(() => cmd.playCustom('short'))).toEqual(['three', 'one'])
})

test('a show that ends on a slide deleted meanwhile leads back to its neighbour', async () => {
  editor.goTo('two')
  await editor.cmd.showFromCurrent()
  elsewhere(deck => deck.remove(['two']))
  editor.slice(showSlice).running!.end()
  // Ending takes a moment, so the test waits until the show is gone. Slide 'three' has then moved
  // up to the place of the deleted 'two'.
  await vi.waitFor(() => expect(editor.slice(showSlice).running).toBeNull())
  expect(editor.slide?.id).toBe('three')
})

test('a box of a file that is turned round goes to its other side', () => {
  editor.deck.updateEl(editor.slide!.id, 'a', { dir: 'rtl', align: 'right', text: textOf(['Tea']) })
  editor.select(['a'])
  editor.cmd.setDir('ltr')
  expect(el('a')).toMatchObject({ dir: 'ltr', align: 'left' })
})

test('Arabic at the left of a Latin box goes to the right and back', () => {
  editor.deck.props.set('dir', 'ltr')
  editor.deck.updateEl(editor.slide!.id, 'a', { align: 'left', text: textOf(['شاي']) })
  editor.select(['a'])
  editor.cmd.setDir('rtl')
  expect(el('a')).toMatchObject({ dir: 'rtl', align: 'right' })
  // The direction is the same as before, so the second call puts the words back at the left
  // instead of changing nothing.
  editor.cmd.setDir('rtl')
  expect(el('a')).toMatchObject({ align: 'left' })
})

test('a table of a file that is turned round has its words at the other side, and figures where they were', () => {
  const rows = [
    ['Oven', 'Price', 'Sum'],
    ['NK-20', '64,500', '129,000'],
    ['Fridge', '9,750', '-39,000'],
  ]
  // The first column holds words at the left, the second figures at the right, and the third says
  // nothing. Turned round, the words go to the right and the rest stays. Both columns then read
  // 'right', so turning back has to tell words from figures by what the cells hold.
  const looks = rows.map(() => [{ align: 'left' as const }, { align: 'right' as const }, {}])
  const id = editor.deck.addEl(editor.slide!.id, {
    ...{ kind: 'table', x: 0, y: 0, w: 300, h: 90 },
    ...{ dir: 'ltr', table: { rows, looks } },
  })
  editor.select([id])
  editor.cmd.setDir('rtl')
  expect(el(id)).toMatchObject({ dir: 'rtl', table: { rows } })
  expect(el(id)!.table!.looks!.map(row => row.map(({ align }) => align))).toEqual(
    rows.map(() => ['right', 'right', undefined]),
  )
  editor.cmd.setDir('ltr')
  expect(el(id)!.table!.looks).toEqual(looks)
})

test('Format Painter takes away what its source lacks', () => {
  editor.select(['a'])
  editor.cmd.italic()
  editor.cmd.painter()
  // A press paints once and puts the painter away. Box a has no fill, so the red one of d goes,
  // while the italics arrive.
  editor.armedTool?.press?.(editor, el('d')!)
  editor.select(['d'])
  expect([el('d')?.fill, editor.cmd.isActive('italic'), editor.cmd.painterOn]).toEqual([
    undefined,
    true,
    false,
  ])
})

test("another device's changes are marked until they are read, and never undone here", () => {
  elsewhere(deck => {
    deck.setTheme('night')
    deck.move('two', 0)
  })
  // A new theme and a new order mark nothing; the changes below to a box and to notes do. The
  // removed slide 'three' leaves no mark either.
  expect(editor.cmd.unread).toBe(0)
  elsewhere(deck => {
    deck.updateEl('one', 'a', { x: 5 })
    deck.setSlide('two', { notes: 'ملاحظة' })
    deck.remove(['three'])
  })
  expect(editor.cmd.canUndo).toBe(false)
  // The marks must outlive the controller: a second one over the same deck finds them again.
  // Reading them all leaves nothing behind in localStorage.
  editor.close()
  editor = open()
  expect(Object.keys(editor.state.changed).sort()).toEqual(['one', 'two'])
  editor.cmd.markAllRead()
  expect(localStorage.length).toBe(0)
})

test('a slide that is taken away gives way to the one beside it, and an empty deck takes a new one', () => {
  editor.goTo('three')
  editor.cmd.setView('master')
  editor.cmd.deleteSlide()
  elsewhere(deck => deck.remove(['three']))
  editor.cmd.setView('normal')
  expect([editor.slide?.id, editor.cmd.tab, !!editor.deck.master()]).toEqual(['two', 'عرض', true])
  editor.goTo('one')
  editor.edit('a')
  editor.cmd.deleteSlide()
  // The first call took slide 'one' and ended the editing of its box. This one is refused with a
  // toast, because a single slide is left. Another device can still remove that one, and then
  // there is no current slide until a new one is made.
  editor.cmd.deleteSlide()
  expect([editor.deck.ids(), editor.state.editingId]).toEqual([['two'], null])
  expect(toast).toHaveBeenLastCalledWith('يجب أن يبقى في العرض شريحة واحدة على الأقل')
  elsewhere(deck => deck.remove(['two']))
  expect(editor.slide).toBeNull()
  editor.cmd.newSlide('title')
  expect(editor.slide?.layout).toBe('title')
})

test('a slide of another deck has the accents of this one in place of its own', () => {
  const accents = [1, 2, 3, 4, 5, 6].map(n => `#aa000${n}`)
  const band = {
    kind: 'shape',
    shape: 'rect',
    x: 0,
    y: 0,
    w: 1280,
    h: 90,
    fill: accents[0],
    line: accents[2],
  } as const
  const colors = { title: '#000000', text: '#000000', accents }
  insertSlides(editor, [{ layout: 'blank', els: [band] }], [{ stageW: 1280, colors }])
  // Accents are matched by their position: the first of the foreign deck becomes the first here,
  // and the third becomes the third.
  const here = accentsOf(editor.deck.drawnTheme)
  expect(editor.slide?.els).toMatchObject([{ fill: here[0], line: here[2] }])
})

test('undoing the making of the Slide Master leaves its view', () => {
  // Opening this view for the first time makes the master, and that is a step of undo. Once it is
  // undone there is nothing left to show, so the view has to change as well.
  editor.cmd.setView('master')
  editor.cmd.undo()
  expect([editor.cmd.view, editor.slide?.id]).toEqual(['normal', 'one'])
})

test('what stands behind the slides of an opened file is changed in the Slide Master, in its own layer', () => {
  const accents = Array(6).fill('#112233')
  const own = { bg: '#ffffff', title: '#000000', text: '#000000', accents, font: 'Arial', titleFont: 'Arial' }
  const layout = (id: string, els: NewElement[]) => ({ id, master: 'm', els, boxes: [] })
  // The deck from beforeEach does not fit here, so its controller is closed before ydoc is
  // replaced; afterEach closes the new one.
  editor.close()
  ydoc = new Y.Doc()
  plantDeck(ydoc, {
    theme: 'plain',
    look: { own },
    slides: ['first', 'second', 'third'].map((fileLayout, i) => ({
      id: `s${i}`,
      layout: 'blank',
      els: [],
      fileLayout: i ? 'l' : fileLayout,
    })),
    design: {
      masters: [{ id: 'm', els: [box('a', 0), box('b', 0)] }],
      layouts: [layout('first', [box('f', 0)]), layout('l', [box('x', 0)])],
    },
    master: [box('o', 0)],
  } as never)
  editor = open()
  editor.cmd.setView('master')
  // Three layers, from the bottom up: a and b of the file's master, f of the layout that the
  // current slide uses, and o of the deck's own master. Slide 's1' uses layout 'l' and shows x in
  // place of f.
  expect(stack()).toBe('abfo')
  editor.cmd.setView('normal')
  editor.goTo('s1')
  editor.cmd.setView('master')
  editor.select(['a'])
  editor.cmd.arrange('front')
  // To the front means the front of its own layer: a passes b but stays under x.
  expect(stack()).toBe('baxo')
  editor.cmd.remove()
  editor.select(['x', 'o'])
  editor.cmd.duplicate()
  // The 16 further letters are the ids of the two copies. Both went into the deck's own master,
  // even the one of x, which is why that has 3 elements below and layout 'l' still has one x. Box
  // a is gone from both layouts, since they share a master.
  expect(stack()).toMatch(/^bxo.{16}$/)
  const { deck, cmd } = editor
  expect(
    ['first', 'l'].map(id =>
      deck.backings
        .get(id)!
        .els.map(each => each.id)
        .join(''),
    ),
  ).toEqual(['bf', 'bx'])
  expect(deck.master()!.els).toHaveLength(3)
  // Takes back the duplicate, the removal and the arranging, one step each, though they changed
  // different layers.
  cmd.undo()
  cmd.undo()
  cmd.undo()
  expect(stack()).toBe('abxo')
})
