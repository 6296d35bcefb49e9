// @vitest-environment happy-dom
import { type Editor, generateJSON } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { expect, test } from 'vitest'
import { schemaExtensions } from '../schema'
import type { DocumentJson, NodeJson } from '../schema/json'
import { openEditor } from '../testing/clients'
import { placeOf } from '../testing/plainEditor'

/** Points in brackets, with the first number of each list. */
const shape = (node: PmNode): string => {
  if (node.isTextblock) return node.textContent
  const inner = node.children.map(shape).join(' ')
  // Bullet lists have no `start`, so they show the dot. Items add nothing of their own: two items
  // and one item with two paragraphs both read `1(a b)`, and tests that care about this look at
  // the items as well.
  return node.type.name.endsWith('List') ? `${node.attrs.start ?? '•'}(${inner})` : inner
}

const list = (tag: string, ...items: string[]) =>
  `<${tag}>${items.map(item => `<li>${item}</li>`).join('')}</${tag}>`
/**
 * Three levels, read from top to bottom as a b c d E e f g i h: a, d and i are outermost, E and g
 * stand under d, and e and f under E. Each letter occurs once, so that a line can be found by its
 * text.
 */
const lines = (tag: string) => {
  const [deep, end] = [list(tag, '<p>e</p>', '<p>f</p>'), list(tag, '<p>h</p>')]
  return list(
    tag,
    `<p>a</p>${list(tag, '<p>b</p>', '<p>c</p>')}`,
    `<p>d</p>${list(tag, `<p>E</p>${deep}`, '<p>g</p>')}`,
    `<p>i</p>${end}`,
  )
}
const CELL = (inner: string) => `<table><tr><td>${inner}</td><td><p>x</p></td></tr></table>`

const toggle = ({ commands }: Editor, tag: string) =>
  tag === 'ol' ? commands.toggleOrderedList() : commands.toggleBulletList()

// The name does more than label a case: the word "tracked" in it turns on the tracking of changes.
// The dash in the third case keeps the list of y and z apart from the one above.
test.each([
  ['numbers', 'ol', lines('ol')],
  ['numbers, with changes tracked,', 'ol', lines('ol')],
  ['numbers above another list', 'ol', `${lines('ol')}<p>–</p>${list('ol', '<p>y</p>', '<p>z</p>')}`],
  ['bullets in a cell', 'ul', CELL(lines('ul'))],
])(
  '%s taken off any lines leave all others on their level, and come back as they were',
  (name, tag, html) => {
    const content = generateJSON(`${html}<p>end</p>`, schemaExtensions()) as DocumentJson
    // The lines in the order of the document, so that a slice of this string is what a selection
    // covers.
    const all = 'abcdEefgih'
    // Ranges of one, three and six lines from every start, as far as they fit: 10 + 8 + 5 = 23 for
    // each case, and a new editor for each, so that no range meets what another has left.
    for (let from = 0; from < all.length; from++)
      for (const to of [from, from + 2, from + 5].filter(at => at < all.length)) {
        const editor = openEditor(content)
        editor.storage.trackChanges.enabled = name.includes('tracked')
        const before = editor.getJSON()
        const levels = () => {
          const found = new Map<string, number>()
          editor.state.doc.descendants(({ type, firstChild }, pos) => {
            if (type.name !== 'listItem') return
            const $item = editor.state.doc.resolve(pos)
            const lists = Array.from({ length: $item.depth }, (_, i) => $item.node(i + 1)).filter(
              ({ type }) => /List$/.test(type.name),
            )
            // The level is the number of lists around an item, plus one for each 32 of indent on
            // the outermost. When a is taken off, b and c may stand in one list at the top: with
            // an indent of 32 they still count as 1 + 1 = 2.
            found.set(firstChild!.textContent, lists.length + (Number(lists[0].attrs.indent) || 0) / 32)
          })
          return found
        }
        const was = levels()
        // The end is one further than the place of the last letter, so that this letter is
        // selected too.
        editor.commands.setTextSelection({
          from: placeOf(editor, all[from]),
          to: placeOf(editor, all[to]) + 1,
        })
        toggle(editor, tag)
        // Lines taken off are no items any more and must be missing from the map. For a to c, all
        // from d on must remain, with the same levels and in the same order.
        const others = [...was].filter(([line]) => !all.slice(from, to + 1).includes(line))
        expect([...levels()]).toEqual(others)
        toggle(editor, tag)
        // The whole document is compared, attributes and marks included, so the way there and back
        // may leave no trace.
        expect(editor.getJSON()).toEqual(before)
        const { selection, doc } = editor.state
        // The selection must have survived both changes as well, since a second press of the
        // button depends on it.
        expect(doc.textBetween(selection.from, selection.to)).toBe(all.slice(from, to + 1))
        editor.destroy()
      }
  },
)

test.each([
  ['an empty line in a point', '<p>a</p><p></p>', ''],
  ['an empty line above points under it', `<p>a</p><p></p>${list('ol', '<p>x</p>')}`, ''],
  ['a second line', '<p>a</p><p>more</p>', ''],
  ['an empty line between two lists', '<p>a</p>', '<p></p>'],
])('numbers taken off a whole text come back without one on %s', (_name, first, between) => {
  // `replace` with a string changes the first match alone, which is the end of the `ol` tag. The
  // second list starts with 3 because a and b above it are 1 and 2.
  const lists = [list('ol', first, '<p>b</p>'), list('ol', '<p>c</p>').replace('>', ' start="3">')]
  // The second list takes part only where something stands between the two.
  const html = between ? lists.join(between) : lists[0]
  const editor = openEditor(generateJSON(`${html}<p></p>`, schemaExtensions()) as DocumentJson)
  const before = editor.getJSON()
  editor.commands.selectAll()
  editor.commands.toggleOrderedList()
  // No list may be left at the top, or the second call would not start from plain lines.
  expect(editor.state.doc.children.every(({ isTextblock }) => isTextblock)).toBe(true)
  editor.commands.toggleOrderedList()
  expect(editor.getJSON()).toEqual(before)
  editor.destroy()
})

// Places count in the document without lists: the paragraph of a takes 0 to 3, so 3 lies between
// it and the next line, and 4 is inside the empty one.
test.each([
  ['a new line', '<p>a</p><p>more</p>', 3, '<p>new</p>', '1(a new more b)'],
  ['words on an empty one', '<p>a</p><p></p>', 4, 'new', '1(a new b)'],
])('after %s, all lines have numbers that get them again', (_name, first, place, written, shown) => {
  const content = generateJSON(list('ol', first, '<p>b</p>'), schemaExtensions()) as DocumentJson
  const editor = openEditor(content)
  editor.commands.selectAll()
  editor.commands.toggleOrderedList()
  editor.commands.insertContentAt(place, written)
  editor.commands.selectAll()
  editor.commands.toggleOrderedList()
  const { firstChild: all } = editor.state.doc
  expect(shape(all!)).toBe(shown)
  // The text alone can't tell items from further lines in one item, so each item must hold a
  // single paragraph.
  expect(all!.children.every(item => item.childCount === 1)).toBe(true)
  editor.destroy()
})

test('a clause that is written among others without numbers leaves explanations theirs: none', () => {
  const clauses = ['<p>a</p><p>why</p>', '<p>b</p>', '<p>c</p><p>who</p><p>when</p>']
  const editor = openEditor(generateJSON(list('ol', ...clauses), schemaExtensions()) as DocumentJson)
  editor.commands.selectAll()
  editor.commands.toggleOrderedList()
  // One before the text of c is the place in front of its paragraph, so the new line comes between
  // b and c.
  editor.commands.insertContentAt(placeOf(editor, 'c') - 1, '<p>new</p>')
  editor.commands.selectAll()
  editor.commands.toggleOrderedList()
  // One string for each item, which shows that "why", "who" and "when" are still under their
  // clauses while the new line has an item of its own.
  const items = editor.state.doc.firstChild!.children.map(item => item.children.map(shape).join(' '))
  expect(items).toEqual(['a why', 'b', 'new', 'c who when'])
  editor.destroy()
})

test('numbered lines with text between them count on without one, and with it again', () => {
  const part = (text: string, start: number): NodeJson => ({
    type: 'orderedList',
    attrs: { start },
    content: [{ type: 'listItem', content: [{ type: 'paragraph', content: [{ type: 'text', text }] }] }],
  })
  const text = { type: 'paragraph', content: [{ type: 'text', text: '–' }] }
  // Four lists of one item each, starting with 1 to 4, and a dash after every one.
  const content = ['a', 'b', 'c', 'd'].flatMap((line, i) => [part(line, i + 1), text])
  const editor = openEditor({ type: 'doc', content })
  const shown = () => editor.state.doc.children.map(shape).join(' ')
  const whole = '1(a) – 2(b) – 3(c) – 4(d) –'
  // With b taken off, a keeps 1 while c and d go down to 2 and 3. The lists below have to change
  // though the selection does not touch them.
  const without = {
    a: 'a – 1(b) – 2(c) – 3(d) –',
    b: '1(a) – b – 2(c) – 3(d) –',
    d: '1(a) – 2(b) – 3(c) – d –',
  }
  for (const [line, left] of Object.entries(without)) {
    editor.commands.setTextSelection(placeOf(editor, line))
    editor.commands.toggleOrderedList()
    expect(shown()).toBe(left)
    editor.commands.toggleOrderedList()
    // This also brings the document back to where the next round begins.
    expect(shown()).toBe(whole)
  }
  editor.destroy()
})

test('bullets get no looks of the numbers that were there before, nor numbers those of the bullets', () => {
  for (const [before, style, after] of [
    ['ul', 'check', 'ol'],
    ['ol', 'alpha', 'ul'],
  ]) {
    // Only the inner list gets a style, in its opening tag, as the first match is the one
    // replaced.
    const below = list(before, '<p>b</p>').replace('>', ` data-list-style="${style}">`)
    const editor = openEditor(
      generateJSON(list(before, `<p>a</p>${below}`), schemaExtensions()) as DocumentJson,
    )
    editor.commands.setTextSelection({ from: placeOf(editor, 'a'), to: placeOf(editor, 'b') + 1 })
    toggle(editor, before)
    toggle(editor, after)
    expect(shape(editor.state.doc.firstChild!)).toBe(after === 'ol' ? '1(a 1(b))' : '•(a •(b))')
    editor.state.doc.descendants(({ attrs }) => {
      // Nodes without this attribute give undefined, which becomes null here, so one check does
      // for paragraphs, items and lists.
      expect(attrs.listStyle ?? null).toBeNull()
    })
    editor.destroy()
  }
})

test('numbers that counted on begin with 1 once nothing is above them, and empty lines beside a list get none', () => {
  const html = `${list('ol', '<p>a</p>', '<p>b</p>')}<p>–</p><ol start="3"><li><p>c</p></li></ol><p></p><p>d</p>`
  const editor = openEditor(generateJSON(html, schemaExtensions()) as DocumentJson)
  // Toggles the lines from one letter to another and returns the top level as text. An empty line
  // adds a second space, as before d in the results below.
  const number = (from: string, to = from) => {
    editor.commands.setTextSelection({ from: placeOf(editor, from), to: placeOf(editor, to) + 1 })
    editor.commands.toggleOrderedList()
    return editor.state.doc.children.map(shape).join(' ').trim()
  }
  number('c')
  // Now nothing numbered is above c, so it must start with 1 and not with its former 3.
  number('a', 'b')
  expect(number('c')).toBe('a b – 1(c)  d')
  expect(number('c', 'd')).toBe('a b – 1(c)  2(d)')
  expect(number('c', 'd')).toBe('a b – c  d')
  number('a', 'b')
  // The list of a and b is back above, and c still starts with 1.
  expect(number('c')).toBe('1(a b) – 1(c)  d')
  editor.destroy()
})

test('one of several bullets that were clauses gets a number in its list, and none beside its bullet', () => {
  const clause = (text: string) => ({
    type: 'paragraph',
    attrs: { numbered: '0|decimal|%1.' },
    content: [{ type: 'text', text }],
  })
  const editor = openEditor({ type: 'doc', content: ['a', 'b', 'c'].map(clause) })
  // Both letters are included, so b to c selects two clauses and leaves a as it is.
  const select = (from: string, to: string) =>
    editor.commands.setTextSelection({ from: placeOf(editor, from), to: placeOf(editor, to) + 1 })
  select('b', 'c')
  editor.commands.toggleBulletList()
  select('c', 'c')
  editor.commands.toggleOrderedList()
  const items: unknown[] = []
  editor.state.doc.descendants(({ type, firstChild }) => {
    if (type.name === 'listItem') items.push(firstChild!.attrs.numbered)
  })
  // The length counts as well: b and c are the only two items, one with a bullet and one with a
  // number, and neither line keeps its `numbered` attribute.
  expect(items).toEqual([null, null])
  editor.destroy()
})

test('numbers and bullets go past empty lines, and count on below them', () => {
  const editor = openEditor(
    generateJSON('<p></p><p>a</p><p></p><p>b</p><p>c</p><p></p>', schemaExtensions()) as DocumentJson,
  )
  const shown = () => editor.state.doc.children.map(shape).join(' ').trim()
  editor.commands.selectAll()
  // Each step goes on from the result of the one before: numbers turn into bullets, the same
  // button again takes them off, and numbers can then return. The second list starts with 2, as
  // the first holds one item.
  for (const [tag, expected] of [
    ['ol', '1(a)  2(b c)'],
    ['ul', '•(a)  •(b c)'],
    ['ul', 'a  b c'],
    ['ol', '1(a)  2(b c)'],
  ]) {
    toggle(editor, tag)
    expect(shown()).toBe(expected)
  }
  editor.destroy()
})

test('lists with text between them are one when all is numbered, also where a line had a number before', () => {
  const [above, below] = [list('ol', '<p>a</p>'), list('ol', '<p>d</p>')]
  const editor = openEditor(
    generateJSON(`${above}<p>b</p><p>c</p>${below}`, schemaExtensions()) as DocumentJson,
  )
  editor.commands.setTextSelection(placeOf(editor, 'b'))
  toggle(editor, 'ol')
  // The second call takes the number off again, so b is a line that had one before, while c never
  // had.
  toggle(editor, 'ol')
  editor.commands.setTextSelection({ from: placeOf(editor, 'a'), to: placeOf(editor, 'd') + 1 })
  toggle(editor, 'ol')
  expect(shape(editor.state.doc.firstChild!)).toBe('1(a b c d)')
  editor.commands.setContent(`${above}<p></p>${below}<p>e</p>`)
  editor.commands.selectAll()
  toggle(editor, 'ol')
  // Children 0 and 1 are the first list and the empty line. The list below was written without a
  // start and now has 2, after the one item above, and e has joined it.
  expect(shape(editor.state.doc.child(2))).toBe('2(d e)')
  editor.destroy()
})
