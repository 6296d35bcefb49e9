// Text input: what people type gives the same document through the browser's EditContext and through native editing.
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openSourcePage, type SourcePage } from '../drawing/page'

const MODULE = 'tests/editor/inputPage.ts'

let source: SourcePage
beforeAll(async () => {
  source = await openSourcePage(MODULE)
})
afterAll(() => source?.close())

/**
 * A bare string is a key or chord to press, an object is text to type; so 'End' moves the caret
 * while type('End') would write three letters.
 */
type Action = string | { type: string }
const type = (text: string): Action => ({ type: text })

/**
 * Opens the document anew, so cases don't depend on each other, plays the actions in order and
 * gives back the html, the shown text and the selection.
 */
async function after(html: string, actions: Action[], viaContext: boolean) {
  await source.call(MODULE, 'open', html, viaContext)
  for (const action of actions) {
    if (typeof action === 'string') await source.page.keyboard.press(action)
    else await source.page.keyboard.type(action.type)
  }
  // The mode is taken out because it is the one thing that must differ between the two runs.
  // Checking it here makes sure that the editor really took input the wanted way; otherwise the
  // comparison below could hold one mode against itself.
  const { viaContext: used, ...result } = await source.call<Record<string, unknown>>(MODULE, 'result')
  expect(used).toBe(viaContext)
  return result
}

/**
 * The second Tab of the case that uses this starts from the last cell, and '>3<' asks that the 3
 * stands alone in its element, not beside what the first two cells hold.
 */
const TABLE = '<table><tr><td><p>one|</p></td><td><p>two</p></td></tr></table>'

// One bar is a caret, two are a selection. In 'a|bc|d' the bars are at positions 2 and 5; once
// both are gone the selection runs from 2 to 4, which is "bc". The last column is a piece of the
// resulting html, and the angle brackets in some of them pin down the whole text of an element:
// '>a<' does not match while "ab" is left.
test.each<[string, string, Action[], string]>([
  ['typing', '<p>ab|cd</p>', [type('hello there')], 'abhello therecd'],
  ['typing Arabic', '<p>|</p>', [type('السلام عليكم، كَتَبَ')], 'السلام عليكم، كَتَبَ'],
  ['typing over a selection', '<p>a|bc|d</p>', [type('x')], 'axd'],
  ['typing over paragraphs', '<p>a|b</p><p>c|d</p>', [type('xy')], 'axyd'],
  ['Backspace', '<p>abc|</p>', ['Backspace', 'Backspace'], '>a<'],
  ['Backspace on a vowel sign', '<p>كتبَ|</p>', ['Backspace'], '>كتب<'],
  ['Backspace on an emoji', '<p>a👩‍👩‍👧|</p>', ['Backspace'], '>a<'],
  ['Backspace on a line break', '<p>a<br>|b</p>', ['Backspace'], '>ab<'],
  ['Delete', '<p>|abc</p>', ['Delete'], '>bc<'],
  ['Delete on a letter with its sign', '<p>|كَتب</p>', ['Delete'], '>تب<'],
  ['Ctrl+Backspace', '<p>one two three|</p>', ['Control+Backspace'], 'one two'],
  ['Ctrl+Delete', '<p>one| two three</p>', ['Control+Delete'], 'one three'],
  ['Ctrl+Backspace in Arabic', '<p>كتب الولد الدرس|</p>', ['Control+Backspace'], 'كتب الولد'],
  ['Enter', '<p>ab|cd</p>', ['Enter', type('x')], 'xcd'],
  ['Shift+Enter', '<p>ab|cd</p>', ['Shift+Enter', type('x')], '<br>xcd'],
  ['joining paragraphs', '<p>ab</p><p>|cd</p>', ['Backspace', type('x')], 'abxcd'],
  [
    'a list from its sign',
    '<p>|</p>',
    [type('- one'), 'Enter', type('two'), 'Enter', 'Enter', type('x')],
    '<li',
  ],
  ['nesting an item', '<ul><li><p>a</p></li><li><p>|b</p></li></ul>', ['Tab', type('x')], 'xb'],
  ['Tab and typing in a table', TABLE, [type('1'), 'Tab', type('2'), 'Tab', type('3')], '>3<'],
  ['an automatic link', '<p>|</p>', [type('see www.example.org now')], 'href='],
  [
    'bold for what comes',
    '<p>a|</p>',
    ['Control+b', type('xy'), 'Control+b', type('z')],
    '<strong>xy</strong>z',
  ],
  ['select all and type', '<p>a|</p><p>b</p>', ['Control+a', type('new')], '>new<'],
  ['walking and typing', '<p>abc|</p>', ['ArrowLeft', 'ArrowLeft', type('x'), 'End', type('y')], 'axbcy'],
  ['cutting and pasting', '<p>a|bc|d</p>', ['Control+x', 'End', 'Control+v'], 'adbc'],
])('%s', async (_name, html, actions, wanted) => {
  // The wanted piece is looked for in the native result only. The run through EditContext must
  // then equal that result in full, selection included, so a caret left in the wrong place fails
  // even where the text is right.
  const native = await after(html, actions, false)
  expect(native.html).toContain(wanted)
  expect(await after(html, actions, true)).toEqual(native)
})

test('what is typed at the end of a line that goes on below stands there, and not at the next word', async () => {
  // Ninety words wrap, so End stops at the end of the first visible line, before the space that
  // follows its last word. A caret taken for the start of the next word would give "word  xword"
  // instead.
  const { html } = await after(`<p>|${'word '.repeat(90)}</p>`, ['End', type(' x')], true)
  expect(html).toContain('word x word')
})

test('composed letters go where the caret is, also while others write in the same paragraph', async () => {
  await source.call(MODULE, 'open', '<p>a|b</p>', true)
  // Playwright's keyboard has no call for a composition in progress, so the steps go through
  // Chromium's own protocol.
  const session = await source.page.context().newCDPSession(source.page)
  const compose = (text: string) =>
    session.send('Input.imeSetComposition', {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    })
  await compose('n')
  await compose('に')
  // This writes in the middle of the composition: an empty paragraph above and "xy" before the "a"
  // push the composed letter four positions on. The next step must still replace に at its new
  // place, and the final text must replace にほ, which gives xya日本b before the "c" is typed.
  await source.call(MODULE, 'writeAbove', 'xy')
  await compose('にほ')
  await session.send('Input.insertText', { text: '日本' })
  await source.page.keyboard.type('c')
  expect(await source.call(MODULE, 'result')).toMatchObject({
    html: '<p dir="auto"></p><p dir="auto">xya日本cb</p>',
  })
})

test.each([false, true])(
  'letters that come together leave the caret behind them (context: %s)',
  async viaContext => {
    await source.call(MODULE, 'open', '<p>|</p>', viaContext)
    // insertText delivers the whole string in one input event without key events. Enter then shows
    // where the caret is: had it stayed before or inside the new letters, the paragraph would
    // split there.
    await source.page.keyboard.insertText('hello world')
    await source.page.keyboard.press('Enter')
    await source.page.keyboard.insertText('x')
    expect(await source.call(MODULE, 'result')).toMatchObject({
      html: '<p dir="auto">hello world</p><p dir="auto">x</p>',
    })
  },
)

test.each([false, true])('a field inside the text takes its own keys (context: %s)', async viaContext => {
  const field = '<span data-control="true" data-kind="text" data-value="v"></span>'
  await source.call(MODULE, 'open', `<p>a| ${field}</p>`, viaContext)
  const { page } = source
  // The click puts the focus into the field's own input. "v" becomes "vxyz" and Backspace makes it
  // "vxy", while the pattern's "a " at the start shows that the paragraph around it lost and
  // gained nothing.
  await page.locator('.ProseMirror input').click()
  await page.keyboard.press('End')
  await page.keyboard.type('xyz')
  await page.keyboard.press('Backspace')
  expect(await source.call(MODULE, 'result')).toMatchObject({
    html: expect.stringMatching(/^<p dir="auto">a <span [^>]*data-value="vxy"/),
  })
})
