// Tables that run from right to left, handled with the pointer and with keys.
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openSourcePage, type SourcePage } from '../drawing/page'

const MODULE = 'tests/editor/inputPage.ts'
const CELL = '<td colwidth="120">'
/**
 * The first cell stands rightmost, so the line towards its neighbour is at its left edge. The
 * caret starts in this cell, and sizeColumns works on the column of the caret.
 */
const TABLE = `<table><tr>${CELL}<p>واحد|</p></td>${CELL}<p>اثنان</p></td>${CELL}<p>ثلاثة</p></td></tr></table>`

let source: SourcePage
beforeAll(async () => {
  source = await openSourcePage(MODULE)
})
afterAll(() => source?.close())

test('a column grows to the left, where its line is, and its neighbour makes room', async () => {
  await source.call(MODULE, 'open', TABLE, true)
  const { page } = source
  const cell = page.locator('td').first()
  const widths = () => page.locator('td').evaluateAll(cells => cells.map(cell => cell.clientWidth))
  const [, second, last] = await widths()
  const before = (await cell.boundingBox())!
  // One pixel inside the left edge is where the column line is taken hold of; from there the
  // pointer goes 50 px to the left.
  await page.mouse.move(before.x + 1, before.y + 5)
  await page.mouse.down()
  await page.mouse.move(before.x - 49, before.y + 5, { steps: 4 })
  await page.mouse.up()
  const after = (await cell.boundingBox())!
  // A precision of -1 allows a difference of less than 5 px, and 0 on the next line less than half
  // a pixel: the right edge must stand still while the left one moves.
  expect(after.width - before.width).toBeCloseTo(50, -1)
  expect(after.x + after.width).toBeCloseTo(before.x + before.width, 0)
  const [, shrunk, third] = await widths()
  // The second column has to give up more than 40 of the 50 px, and the third keeps its width, so
  // the table as a whole doesn't grow.
  expect(shrunk).toBeLessThan(second - 40)
  expect(third).toBeCloseTo(last, -1)
})

test('a table that ends with its line goes on to do so when its columns change, until it is longer or shorter', async () => {
  const { page } = source
  // Gives the data-fit word, or undefined where the table has none, followed by the column widths
  // as the saved html has them, not as the screen shows them.
  const columns = async () => {
    const { html } = (await source.call(MODULE, 'result')) as { html: string }
    const widths = [...html.matchAll(/colwidth="(\d+)"/g)].map(([, width]) => Number(width))
    return [/data-fit="(\w+)"/.exec(html)?.[1], ...widths]
  }
  // Drags the left edge of a cell. A negative distance goes left and widens the column; at the
  // last cell that edge is the outer edge of the table.
  const draw = async (cell: number, by: number) => {
    const { x, y } = (await page.locator('td').nth(cell).boundingBox())!
    await page.mouse.move(x + 1, y + 5)
    await page.mouse.down()
    await page.mouse.move(x + 1 + by, y + 5, { steps: 4 })
    await page.mouse.up()
    return columns()
  }
  const size = async (width?: number) => {
    await source.call(MODULE, 'sizeColumns', width)
    return columns()
  }
  // The second round leaves out the widths. The fixed layout at 360 px then shows three columns of
  // 120, so both rounds must give the same numbers.
  for (const table of [TABLE, TABLE.replaceAll(CELL, '<td>')]) {
    await source.call(MODULE, 'open', table, true)
    // The style goes into the head, and open clears only the body, so it also holds for the tests
    // after this one.
    await page.addStyleTag({
      content: 'body { width: 360px } table { border-collapse: collapse; width: 100%; table-layout: fixed }',
    })
    // The fit lasts as long as the columns add up to the body's 360 px. 150 + 90 + 120 keeps it,
    // 154 in the first column makes 364 and loses it, and 150 brings it back; 130 in the last
    // column makes 370, and 10 px back restores 360.
    expect(await draw(0, -30)).toEqual(['window', 150, 90, 120])
    expect(await size(154)).toEqual([undefined, 154, 90, 120])
    expect(await size(150)).toEqual(['window', 150, 90, 120])
    expect(await draw(2, -10)).toEqual([undefined, 150, 90, 130])
    expect(await draw(2, 10)).toEqual(['window', 150, 90, 120])
    expect(await size()).toEqual(['window', 120, 120, 120])
  }
})

test('Shift with the left arrow selects on to the next cell, with the right arrow back', async () => {
  await source.call(MODULE, 'open', TABLE, true)
  const selected = async () => page.locator('.selectedCell').allTextContents()
  const { page } = source
  // The first press already takes in two cells, the caret's own and the next, so two presses reach
  // all three. The right arrow then lets go of the last one.
  await page.keyboard.press('Shift+ArrowLeft')
  await page.keyboard.press('Shift+ArrowLeft')
  expect(await selected()).toEqual(['واحد', 'اثنان', 'ثلاثة'])
  await page.keyboard.press('Shift+ArrowRight')
  expect(await selected()).toEqual(['واحد', 'اثنان'])
})

test.each([
  ['right to left', TABLE, 'left'],
  ['left to right', TABLE.replace('واحد', 'one').replace('اثنان', 'two'), 'right'],
] as const)(
  'a click beside a column line drags nothing, and writes where it was made: %s',
  async (_, table, edge) => {
    await source.call(MODULE, 'open', table, true)
    const { page } = source
    // Selects the first two cells beforehand. The click must end that selection, or the 7 would
    // not simply be added to the second cell.
    await page.keyboard.press(edge === 'left' ? 'Shift+ArrowLeft' : 'Shift+ArrowRight')
    const cell = (await page.locator('td').nth(1).boundingBox())!
    // One pixel inside the edge that faces away from the first cell, which is where the second
    // cell's text runs towards its end; so the 7 belongs after the last letter.
    const beside = edge === 'left' ? cell.x + 1 : cell.x + cell.width - 1
    const middle = cell.y + cell.height / 2
    await page.mouse.move(beside, middle)
    await page.mouse.down()
    // A move of a single pixel between press and release must still count as a click.
    await page.mouse.move(beside + 1, middle)
    await page.mouse.up()
    await page.keyboard.type('7')
    const [first, second] = await page.locator('td').allTextContents()
    expect([first, second]).toEqual(edge === 'left' ? ['واحد', 'اثنان7'] : ['one', 'two7'])
  },
)

test('a drag from behind the last letter of a narrow cell selects its word, and moves no line', async () => {
  await source.call(MODULE, 'open', TABLE.replace('اثنان', '41.73'), true)
  const { page } = source
  const cell = page.locator('td').nth(1)
  const { x, y, width, height } = (await cell.boundingBox())!
  // The digits run from left to right, so the space behind the last one is at the right, 3 px from
  // the line shared with the first cell. Taken as a drag of that line, the press would change the
  // width and leave the number unselected.
  await page.mouse.move(x + width - 3, y + height / 2)
  await page.mouse.down()
  await page.mouse.move(x + 3, y + height / 2, { steps: 4 })
  await page.mouse.up()
  await page.keyboard.type('7')
  // Typing replaces what is selected, so a lone 7 proves that the drag covered the whole number.
  expect(await cell.textContent()).toBe('7')
  expect((await cell.boundingBox())!.width).toBeCloseTo(width, -1)
})
