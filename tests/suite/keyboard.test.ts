// The window without a pointer: its regions, the ribbon, menus, objects on a slide, and fields under an Arabic keyboard.

import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Program, startProgram, until } from '../program'
import { poll } from '../sheet/workbooks'

/**
 * All tests share these three windows and run in order, and each takes up the text, caret and open
 * tab that the last one left: 'alpha' typed in one test is looked for as 'alpha betaXyz' in the
 * next.
 */
let program: Program
const pages = {} as Record<'word' | 'sheet' | 'point', Page>

beforeAll(async () => {
  program = await startProgram({ args: ['--app=word'] })
  const word = await program.window('word')
  await word.evaluate(() => localStorage.setItem('quorvel.lang', 'en'))
  await program.reload(word)
  // The sheet and point windows open after the language has been stored, so only the first window
  // needs a reload to show the English names that the tests look for.
  for (const kind of ['sheet', 'point'] as const) await program.startAgain([`--app=${kind}`])
  for (const kind of ['word', 'sheet', 'point'] as const) {
    pages[kind] = await program.window(kind)
    await pages[kind].locator('.tile').first().click()
    await pages[kind].locator('.rb-panel').waitFor()
    // Keys pressed before the focus has reached the document would go elsewhere, so no test may
    // begin earlier.
    await until(async () => (await region(pages[kind])) === 'document', 'the focus in the document')
  }
})
afterAll(() => program?.stop())

/**
 * Climbs from the focused element to the nearest region. Its `data-region` comes first, else its
 * first class, such as 'status-bar'; with the focus in none of them the result is undefined.
 */
const region = (page: Page) =>
  page.evaluate(() => {
    const part = document.activeElement?.closest<HTMLElement>(
      '[data-region], .ribbon, .side-pane, .status-bar, .title-bar',
    )
    return part?.dataset.region ?? part?.className.split(' ')[0]
  })
/**
 * An element without a label is told by its text. An empty label counts as a label, since `??`
 * passes over null and undefined only.
 */
const focused = (page: Page) =>
  page.evaluate(
    () => document.activeElement?.getAttribute('aria-label') ?? document.activeElement?.textContent,
  )

/** The regions that the keys lead to, one after another. */
async function ways(page: Page, ...keys: string[]) {
  const found: (string | undefined)[] = []
  // The region is read straight after each press, without polling, so the focus has to have moved
  // by then.
  for (const key of keys) {
    await page.keyboard.press(key)
    found.push(await region(page))
  }
  return found
}

test.each(['word', 'sheet', 'point'] as const)(
  'every region of %s is reached and left by keys',
  async kind => {
    const page = pages[kind]
    // Only the presentation window has panes on the way, two of them, between the ribbon and the
    // status bar.
    const panes = kind === 'point' ? ['pane', 'pane'] : []
    // The inner list only sets the number of presses, as each entry is mapped to 'F6': three for
    // word and sheet, five for point. The last one must come round to the document.
    expect(await ways(page, ...['F6', ...panes, 'F6', 'F6'].map(() => 'F6'))).toEqual([
      'ribbon',
      ...panes,
      'status-bar',
      'document',
    ])
    // F10 goes to the ribbon and back again, while Escape leads to the document from the ribbon
    // and from the title bar alike.
    expect(await ways(page, 'Alt', 'Escape', 'F10', 'F10', 'Alt', 'Shift+Tab', 'Escape')).toEqual([
      'ribbon',
      'document',
      'ribbon',
      'document',
      'ribbon',
      'title-bar',
      'document',
    ])
    expect(await ways(page, 'Alt+Shift')).toEqual(['document']) // changes the keyboard's layout
  },
)

test('a space after a touch of Alt goes into the text', async () => {
  // Backspace takes out the space again, for a later test expects the first paragraph to read
  // exactly 'alpha beta'.
  expect(await ways(pages.word, 'Alt', 'Space', 'Backspace')).toEqual(['ribbon', 'document', 'document'])
})

test('a letter after Alt writes over no cell', async () => {
  // Had the letter begun an entry in the cell, the second region would be 'document'.
  expect(await ways(pages.sheet, 'Alt', 'h', 'Escape')).toEqual(['ribbon', 'ribbon', 'document'])
})

test('a group of the ribbon is one stop, with the arrow keys inside', async () => {
  const page = pages.sheet
  await ways(page, 'Alt', 'ArrowDown')
  const stops = [await focused(page)]
  // Two Tabs lead from Paste past Font to Align Top, and two arrows go on within that group to
  // Align Center. One Shift+Tab from there lands on Font, not on Align Middle, which shows that
  // the group is a single stop. ArrowUp leaves the panel for its tab.
  for (const key of ['Tab', 'Tab', 'ArrowRight', 'ArrowDown', 'Shift+Tab', 'Shift+Tab', 'ArrowUp']) {
    await page.keyboard.press(key)
    stops.push(await focused(page))
  }
  expect(stops).toEqual([
    'Paste',
    'Font',
    'Align Top',
    'Align Middle',
    'Align Center',
    'Font',
    'Paste',
    'Home',
  ])
  await page.keyboard.press('Control+b') // the sheet's, from the ribbon too
  await poll(() => page.getByRole('button', { name: 'Bold' }).getAttribute('aria-pressed')).toBe('true')
})

test('keys belong to a menu that the pointer opened, and then to the text again', async () => {
  const page = pages.word
  await page.keyboard.type('alpha')
  await page.getByRole('tab', { name: 'Layout' }).click()
  await page.getByRole('button', { name: 'Columns', exact: true }).click()
  // A menu opened by the pointer leaves the focus in the text, and still the next letters have to
  // go to the menu.
  expect(await region(page)).toBe('document')
  // Two letters are needed to tell the entry: 'th' finds Three, where 't' alone would fit Two as
  // well.
  await page.keyboard.type('th')
  expect(await focused(page)).toBe('Columns: Three')
  await page.keyboard.press('Enter')
  await page.keyboard.type(' beta')
  // The exact text proves that neither 'th' nor Enter reached the document, and that ' beta'
  // followed at the old caret.
  await poll(() => page.locator('.doc-content p').first().textContent()).toBe('alpha beta')
})

test('letters go into the text after a press on a disabled button, and an empty line has its menu', async () => {
  const page = pages.word
  await page.getByRole('tab', { name: 'References' }).click()
  // Playwright would wait for a disabled button to become enabled; `force` presses it all the
  // same.
  await page.getByRole('button', { name: 'Update Table', exact: true }).click({ force: true })
  await page.keyboard.type('Xyz')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Shift+F10')
  await page.getByRole('menu').waitFor()
  await page.keyboard.press('Escape')
  await page.keyboard.type('end')
  // 'Xyz' joins the old caret's word and 'end' stands in the new line, so neither the dead press
  // nor the closed menu kept the focus.
  await poll(() => page.locator('.doc-content p').allTextContents()).toEqual(['alpha betaXyz', 'end'])
  // Up and End put the caret behind 'betaXyz', a word for the spelling check to mark, so that the
  // same key now opens the menu of a misspelt word.
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('End')
  await page.locator('.spell-error').waitFor()
  await page.keyboard.press('Shift+F10')
  await page.getByRole('menuitem', { name: 'Add to Dictionary' }).waitFor()
  await page.keyboard.press('Escape')
  // The last test centres the paragraph that holds the caret and then looks at the first one.
  await page.keyboard.press('Control+Home')
})

test('a slide is written without a pointer', async () => {
  const page = pages.point
  await page.keyboard.press('Control+m')
  await page.keyboard.press('Tab')
  await poll(() => focused(page)).toBe('Title 1') // what a screen reader says
  await page.keyboard.type('Title')
  // Escape ends the writing but keeps the object chosen, Tab goes to the next one, and Enter
  // begins to write in it.
  for (const key of ['Escape', 'Tab', 'Enter']) await page.keyboard.press(key)
  await page.keyboard.type('Body')
  await page.keyboard.press('Escape')
  const texts = () => page.locator('.slide-item.current').innerText()
  await poll(texts).toMatch(/Title\s+Body/)
  await page.keyboard.press('Escape') // selects nothing
  // With nothing chosen, Escape stays in the document and Tab goes on to the pane, instead of
  // starting over with this slide's title.
  expect(await ways(page, 'Escape', 'Tab')).toEqual(['document', 'pane'])
  await ways(page, 'Escape', 'Escape', 'Control+m', 'Tab') // on another slide, Tab begins anew
  await poll(() => focused(page)).toBe('Title 1')
})

test('the arrows move among the pictures of a gallery', async () => {
  const page = pages.point
  await page.getByRole('tab', { name: 'Insert' }).click()
  await page.getByRole('button', { name: 'Shapes', exact: true }).focus()
  const stops: (string | null | undefined)[] = []
  // The gallery is a grid to the arrows: down from Rounded Rectangle is Hexagon, and left of that
  // is Diamond. Escape gives the focus back to the button that opened it.
  for (const key of ['Enter', 'ArrowRight', 'ArrowDown', 'ArrowLeft', 'Escape']) {
    await page.keyboard.press(key)
    stops.push(await focused(page))
  }
  expect(stops).toEqual(['Rectangle', 'Rounded Rectangle', 'Hexagon', 'Diamond', 'Shapes'])
})

test('a list whose entries come after it has opened is entered by keys too', async () => {
  const page = pages.word
  await page.getByRole('tab', { name: 'View', exact: true }).click()
  await page.getByRole('button', { name: 'Switch Windows' }).focus()
  await page.keyboard.press('Enter')
  // The arrow may be pressed only once an entry is there, as the list opens before it is filled.
  await page.locator('.popover .menu-item').first().waitFor()
  await page.keyboard.press('ArrowDown')
  expect(await focused(page)).toMatch(/^1 /)
  await page.keyboard.press('ArrowUp') // round
  expect(await focused(page)).toMatch(/^3 /)
  await page.keyboard.press('Escape')
  expect(await focused(page)).toBe('Switch Windows')
  await page.keyboard.press('Escape')
})

test('a menu that keys have opened is entered from either end', async () => {
  const page = pages.sheet
  // Opens the menu afresh for each key. The name is read before Escape, which closes the menu and
  // moves the focus.
  const first = async (key: string) => {
    await page.locator('.sheet-tab').first().focus()
    await page.keyboard.press('Shift+F10')
    await page.getByRole('menu').waitFor()
    await page.keyboard.press(key)
    const name = await focused(page)
    await page.keyboard.press('Escape')
    return name
  }
  // The awaits in the array run one after another, as they must with one keyboard and one focus.
  expect([await first('ArrowDown'), await first('ArrowUp'), await first('End')]).toEqual([
    'Insert Sheet',
    'Sheet Right-to-Left',
    'Sheet Right-to-Left',
  ])
  await page.keyboard.press('Escape')
})

test('each move on a sheet tells what the cell shows', async () => {
  const page = pages.sheet
  await page.keyboard.press('Escape')
  await page.keyboard.type('=6*7')
  // While a cell is being written, and when it is empty, only its address is told; the value 42
  // follows once the pointer-free move comes back to it. A range is told first, then its active
  // cell and value.
  expect(await focused(page)).toBe('Cell A1')
  await page.keyboard.press('Enter')
  await poll(() => focused(page)).toBe('Cell A2')
  await page.keyboard.press('ArrowUp')
  await poll(() => focused(page)).toBe('A1, 42')
  await page.keyboard.press('Shift+ArrowDown')
  await poll(() => focused(page)).toBe('A1:A2, A1, 42')
  await page.keyboard.press('ArrowUp')
})

test('number fields take Arabic digits and decimal commas', async () => {
  const page = pages.sheet
  await page.getByRole('button', { name: 'Format', exact: true }).click()
  await page.getByText('Row Height…').click()
  await page.keyboard.press('Control+a')
  // `insertText` enters the characters without key presses. The second piece joins the first, so
  // 30 and a decimal sign with 5 make 30.5.
  await page.keyboard.insertText('٣٠')
  await page.keyboard.insertText('٫٥')
  expect(await page.locator('.modal input').inputValue()).toBe('30.5')
  // A lone comma before three digits parts thousands, unless a zero leads: '1,500' is 1500 but
  // '0,125' is 0.125. A sign that comes twice parts thousands, and of two different signs the last
  // is the decimal one. A lone dot stays decimal, as in '1.125'.
  for (const [typed, value] of [
    ['18,25', '18.25'],
    ['0,125', '0.125'],
    ['1,500', '1500'],
    ['1,234,567', '1234567'],
    ['1.234.567', '1234567'],
    ['1.234,5', '1234.5'],
    ['2,5 inches', '2.5'],
    ['٢،٥', '2.5'],
    ['1,5', '1.5'],
    ['1.125', '1.125'],
    ['١٬٥٠٠', '1500'],
    ['١,٥٠٠', '1500'],
    ['١٫٥', '1.5'],
  ]) {
    await page.keyboard.press('Control+a')
    // Characters arrive one by one, so '1,500' is '1,5' on its way, which alone means 1.5. The
    // value has to follow from the whole text each time.
    await page.keyboard.type(typed)
    expect(await page.locator('.modal input').inputValue()).toBe(value)
  }
  // The last entry was 1.5, and a step of one keeps its fraction.
  await page.keyboard.press('ArrowUp')
  expect(await page.locator('.modal input').inputValue()).toBe('2.5')
  // Pasted text arrives whole, with currency, units, spaces or a second cell after a tab; only the
  // first number counts.
  for (const pasted of [
    '1,500',
    ' 1,500 EUR',
    '$1,500\n',
    '١٬٥٠٠ ',
    '1.500,0',
    '1\u202f500 km',
    '1 500\t20',
  ]) {
    await page.keyboard.press('Control+a')
    await page.keyboard.insertText(pasted)
    // Compared as numbers, so that a trailing '.0' makes no difference.
    expect(Number(await page.locator('.modal input').inputValue())).toBe(1500)
  }
  await page.keyboard.press('Escape')
})

test('a group without room is one named button that opens it', async () => {
  const page = pages.word
  await page.setViewportSize({ width: 700, height: 600 })
  await page.getByRole('tab', { name: 'Home' }).click()
  await page.locator('.rb-fold:visible', { hasText: 'Paragraph' }).click()
  await page.getByRole('button', { name: 'Align Center' }).click()
  await poll(() => page.locator('.doc-content p').first().getAttribute('style')).toContain('center')
  // The group folds up again after a choice, which hides the button just pressed.
  await poll(() => page.getByRole('button', { name: 'Align Center' }).isVisible()).toBe(false)
  const overflow = () => page.locator('.rb-panel').evaluate(panel => panel.scrollWidth - panel.clientWidth)
  expect(await overflow()).toBe(0)
})
