// Typing letter by letter: the text stands as if the browser had laid out all of it at each key.
import type { Editor } from '@tiptap/core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { NodeJson } from '../../src/renderer/src/editor/schema'
import { DOT, paragraph, table } from '../../src/renderer/src/editor/testing/pages/samples'
import { type Book, openBook } from '../pages/book'

/**
 * One book serves all the tests here. Each test opens its own document in it, so no test may count
 * on the text or the caret that the one before left.
 */
let book: Book
beforeAll(async () => {
  book = await openBook()
})
// Where openBook fails there is no book to close; the question mark keeps a second error from
// being added to the first.
afterAll(() => book?.close())

/**
 * The number makes each word unlike the others: words(3, 'سطر') gives "سطر0 سطر1 سطر2". So 'سطر0'
 * finds the start of a paragraph and never matches "سطر10".
 */
const words = (count: number, word: string) =>
  Array.from({ length: count }, (_, i) => `${word}${i}`).join(' ')

const list = (...items: string[]): NodeJson => ({
  type: 'bulletList',
  content: items.map(item => ({ type: 'listItem', content: [paragraph(item)] })),
})

/**
 * The picture is 160 px high and its paragraph holds one short word, so a wrapped picture reaches
 * down beside the paragraph that follows.
 */
const beside = (attrs: object): NodeJson => ({
  ...paragraph(words(9, 'قبل')),
  content: [
    { type: 'image', attrs: { src: DOT, width: 200, height: 160, ...attrs } },
    ...paragraph('صورة').content!,
  ],
})

/** Whether a paragraph is laid out by itself, and how far the text stands from where it would without. */
const standing = () =>
  book.source.page.evaluate(() => {
    // Gives three numbers for each block: the bottom of its box, then the top and bottom of what
    // is in it. The box alone would not do, since text can move inside a box whose height is held.
    const tops = () =>
      [...document.querySelectorAll('.doc-content > *')].flatMap(block => {
        const range = document.createRange()
        range.selectNodeContents(block)
        const { top, bottom } = range.getBoundingClientRect()
        return [block.getBoundingClientRect().bottom, top, bottom]
      })
    // The order matters: first the places as they stand, then the style, then the places again.
    // Reading a rectangle makes the browser lay out at once, and all of it runs in one call, so no
    // key can come between the two readings.
    const now = tops()
    const whole = document.createElement('style')
    whole.textContent =
      '.doc-content > [data-own-layout] { contain: none !important; height: auto !important }'
    document.head.append(whole)
    // Both lists have the same blocks in the same order, as only a style was added. A block that
    // ends at 120 now and at 138 when laid out with the rest gives 18; the largest such distance
    // counts.
    const off = Math.max(...tops().map((top, i) => Math.abs(top - now[i])))
    // The style goes before the next key, or the typing that follows would no longer be tested
    // with paragraphs laid out by themselves.
    whole.remove()
    return { isOwn: !!document.querySelector('[data-own-layout]'), off }
  })

// The last value says whether the typed paragraph is expected to get a layout of its own. With
// false nothing is asked about that; the text must stand right in either case.
test.each<[string, NodeJson[], boolean]>([
  [
    'in the middle of a text',
    [paragraph(words(40, 'قبل')), paragraph(words(30, 'سطر')), paragraph(words(40, 'بعد'))],
    true,
  ],
  [
    'in a list',
    [paragraph(words(40, 'قبل')), list(words(5, 'بند'), words(30, 'سطر'), words(9, 'بند')), paragraph('بعد')],
    true,
  ],
  [
    'in a table',
    [paragraph('قبل'), table(3, 2, (r, c) => words(9, r + c === 2 ? 'سطر' : 'خلية')), paragraph('بعد')],
    false,
  ],
  [
    'beside a picture of the paragraph above',
    [beside({ wrap: 'left' }), paragraph(words(30, 'سطر')), paragraph(words(40, 'بعد'))],
    false,
  ],
  [
    'where a page ends',
    [...Array.from({ length: 13 }, () => paragraph(words(38, 'قبل'))), paragraph(words(90, 'سطر'))],
    true,
  ],
])('%s', async (_where, content, mayBeOwn) => {
  await book.open({ content: { type: 'doc', content } })
  const { page } = book.source
  const line = page.locator('.doc-content p', { hasText: 'سطر0' }).last()
  // A point 8 px below the top of the paragraph is in its first line, so the typing goes into the
  // middle of text and pushes the words behind it onward.
  await line.click({ position: { x: 200, y: 8 } })
  // Spread strings become single letters, while names such as 'Shift+Enter' stay whole. The twelve
  // Backspaces take the four letters of "bold" and eight more of the text before it, so the
  // deleting crosses the border of the bold text.
  const keys = [
    ...'a letter after the other',
    'Shift+Enter',
    ...'in a line of its own, and on to the next one as far as it goes, and then some',
    'Control+b',
    ...'bold',
    ...Array.from({ length: 12 }, () => 'Backspace'),
    'Enter',
    ...'more',
    'Control+z',
  ]
  let own = 0
  for (const [i, key] of keys.entries()) {
    await page.keyboard.press(key === ' ' ? 'Space' : key)
    // Every third key is followed by a pause in which delayed work can finish; the others are
    // measured at once. So the text has to stand right both before and after such work.
    if (i % 3 === 0) await page.waitForTimeout(60)
    const { isOwn, off } = await standing()
    expect(off, `after ${keys.slice(0, i + 1).join('')}`).toBeLessThan(0.1)
    own += Number(isOwn)
  }
  // Without this count the test would also pass if no paragraph were ever laid out by itself, for
  // then both measurements are the same and the distance is 0.
  if (mayBeOwn) expect(own).toBeGreaterThan(20)
})

/**
 * Each object has one sign and takes one position in the document, as a letter does, so places in
 * a line and in its paragraph agree. A new sign must also go into the pattern in openLine, and no
 * type may occur twice, because readLine looks the signs up by type.
 */
const OBJECTS: Record<string, NodeJson> = {
  '#': { type: 'noteRef', attrs: { id: 'note', kind: 'footnote', content: 'text' } },
  '@': { type: 'image', attrs: { src: DOT, width: 20, height: 20 } },
  '^': { type: 'bookmark', attrs: { name: 'place' } },
  '%': { type: 'crossRef', attrs: { target: 'place', show: 'text' } },
  '~': { type: 'indexEntry', attrs: { main: 'word' } },
  $: { type: 'docField', attrs: { format: 'yyyy-mm-dd' } },
}

/** A line with its objects as signs, and the caret or both ends of the selection as "|". */
async function openLine(line: string): Promise<void> {
  // The group in the pattern keeps the signs among the parts: 'in |1890# and' gives "in 1890", "#"
  // and " and". Empty parts, as before a sign at the start of a line, are dropped, since
  // ProseMirror allows no empty text node.
  const parts = line.replace('|', '').split(/([#@^%~$])/)
  const content = parts.filter(Boolean).map(part => OBJECTS[part] ?? { type: 'text', text: part })
  const dir = /^[a-z]/.test(line) ? 'ltr' : 'rtl'
  await book.open({
    content: { type: 'doc', content: [{ type: 'paragraph', attrs: { dir }, content }] },
  })
  const { page } = book.source
  // The text of the first paragraph begins at position 1, hence the added 1: in 'in |1890# and'
  // the bar has index 3 and the caret goes to 4.
  await page.evaluate(at => {
    const { editor } = document.querySelector<HTMLElement & { editor: Editor }>('.ProseMirror')!
    editor.chain().setTextSelection(at).focus().run()
  }, line.indexOf('|') + 1)
  // Tiptap gives the focus in a later animation frame; a key pressed at once could come before the
  // editor has it.
  await page.waitForTimeout(100)
}

/**
 * Writes the selection in the form of the expected lines: 'في |عشر|# ثم' when "عشر" is selected, a
 * single bar for a caret. Both ends must be in one paragraph, as the end is counted in the parent
 * of the start. The signs are handed over because the function runs in the page and cannot see
 * OBJECTS.
 */
const readLine = () =>
  book.source.page.evaluate(
    signs => {
      const { state } = document.querySelector<HTMLElement & { editor: Editor }>('.ProseMirror')!.editor
      const { $from, $to, empty } = state.selection
      const text = (from: number, to: number) =>
        $from.parent.textBetween(from, to, '', ({ type }) => signs[type.name])
      const selected = empty ? '' : `${text($from.parentOffset, $to.parentOffset)}|`
      return `${text(0, $from.parentOffset)}|${selected}${text($to.parentOffset, $from.parent.content.size)}`
    },
    Object.fromEntries(Object.entries(OBJECTS).map(([sign, { type }]) => [type, sign])),
  )

test.each([
  ['in |1890# and', 'Control+Delete', 'in |# and'],
  ['in 1890|# and', 'Control+Delete', 'in 1890| and'],
  ['in 1890# |and', 'Control+Backspace', 'in #|and'],
  ['في |عشر# ثم', 'Control+Delete', 'في |# ثم'],
  ['في |عشر# ثم', 'Control+Shift+ArrowLeft', 'في |عشر|# ثم'],
  ['in |1890# and', 'Control+Shift+ArrowRight', 'in |1890|# and'],
  ['in |1890# and', 'Control+ArrowRight', 'in 1890|# and'],
  ['in |word@ and', 'Control+Delete', 'in |@ and'],
  ['in |wo^rd and', 'Control+Delete', 'in |^ and'],
])('a word ends at what stands beside it: %s, %s', async (line, key, result) => {
  await openLine(line)
  await book.source.page.keyboard.press(key)
  await expect.poll(readLine).toBe(result)
})

// One press has to pass the object and nothing more. Were the object left selected instead, the
// typed letter would replace it.
test.each([
  ['a word|^s end', 'a word^x|s end'],
  ['in |~word and', 'in ~x|word and'],
  ['see |% below', 'see %x| below'],
  ['a note|# here', 'a note#x| here'],
])('what is typed behind an arrow key takes no place of what it passed: %s', async (line, result) => {
  await openLine(line)
  await book.source.page.keyboard.press('ArrowRight')
  await book.source.page.keyboard.type('x')
  await expect.poll(readLine).toBe(result)
})

// In ProseMirror a click with Ctrl can select the whole node under the pointer, and the next
// letter would then replace it. The texts used have no "x", so taking out each "x" must give back
// the text from before.
test('a click with Ctrl held sets the caret, and what is typed then replaces nothing', async () => {
  const item = { type: 'listItem', content: [paragraph('three')] }
  const field = { type: 'paragraph', content: [OBJECTS.$] }
  const content = [
    paragraph('one two'),
    { type: 'bulletList', content: [item] },
    field,
    table(2, 2, (_r, c) => (c ? 'four' : words(99, 'high'))),
    paragraph('end'),
  ]
  await book.open({ content: { type: 'doc', content } })
  const { page } = book.source
  const letters = () => page.locator('.doc-content').textContent()
  const before = await letters()
  for (const place of ['p:text("one two")', 'p:text("three")', '.doc-field', 'td:has-text("four")']) {
    const target = page.locator(`.doc-content ${place}`)
    const { height } = (await target.boundingBox())!
    // The point is near the bottom of the target. The long text in the first column makes the row
    // high, so in the cell with "four" the click lands well below its only line.
    await target.click({ position: { x: 12, y: height - 8 }, modifiers: ['Control'] })
    await page.keyboard.type('x')
  }
  await expect.poll(async () => (await letters())?.replaceAll('x', '')).toBe(before)
  expect((await letters())?.match(/x/g)).toHaveLength(4)
})

test.each([
  ['see |$ below', '.doc-field', 'see |$| below'],
  ['see |% below', '.cross-ref', 'see |%| below'],
])('a double click takes a field as it does a word: %s', async (line, field, result) => {
  await openLine(line)
  await book.source.page.locator(`.doc-content ${field}`).dblclick()
  await expect.poll(readLine).toBe(result)
})

test('Up and Down lead from the lines beside a table to the column that stands there, also where cells are merged', async () => {
  const cell = (lines: string[], rowspan = 1) => ({
    type: 'tableCell',
    attrs: { rowspan },
    content: lines.map(line => paragraph(line)),
  })
  // The first cell spans both rows, so the second row has one cell only, and that one stands in
  // the second column.
  const rows = [[cell(['merged', 'end'], 2), cell(['high'])], [cell(['two', 'lines'])]]
  const line = paragraph(words(9, 'word'))
  const content = [
    line,
    { type: 'table', content: rows.map(row => ({ type: 'tableRow', content: row })) },
    line,
  ]
  await book.open({ content: { type: 'doc', content } })
  const { page } = book.source
  const lines = page.locator('.doc-content > p')
  const reached = async (from: typeof lines, x: number, key: string) => {
    await from.click({ position: { x, y: 8 } })
    await page.keyboard.press(key)
    return page.evaluate(() => getSelection()!.focusNode!.textContent)
  }
  const [left, right] = [20, 350]
  // Down enters a cell at its first line and Up at its last. From below on the left that is "end",
  // though the merged cell belongs to the first row.
  expect([
    await reached(lines.first(), left, 'ArrowDown'),
    await reached(lines.first(), right, 'ArrowDown'),
    await reached(lines.last(), left, 'ArrowUp'),
    await reached(lines.last(), right, 'ArrowUp'),
  ]).toEqual(['merged', 'high', 'end', 'lines'])
})
