// Floating objects in the real program: under the pointer, in the pane, and on their way into a cell.

import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { BookSheetData, SheetObject } from '../../src/renderer/src/sheet/model/records'
import { type Program, startProgram } from '../program'
import { ask, drag, notice, openBook, poll, ready } from './workbooks'

/**
 * Each test opens a workbook of its own in this one window, so none depends on the objects that
 * another has left.
 */
let program: Program
let page: Page

beforeAll(async () => {
  program = await startProgram({ args: ['--app=sheet'] })
  page = await program.window('sheet')
  await page.getByText('مصنف فارغ').click()
  await ready(page, 'مصنف')
})
afterAll(() => program?.stop())

/**
 * The same bytes serve twice: in the address of each picture below, and as the answer of the small
 * web server in the last test.
 */
const PNG = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='
/**
 * The size is the one at a zoom of 1, and the row and column of the anchor count from zero:
 * `picture(6, 3)` begins in D7.
 */
const picture = (r: number, c: number): SheetObject => ({
  kind: 'picture',
  src: `data:image/png;base64,${PNG}`,
  anchor: { r, c, dx: 4, dy: 4 },
  w: 120,
  h: 60,
})

const open = (title: string, sheet: BookSheetData) =>
  openBook(program, page, title, { sheets: [{ name: 'ورقة', ...sheet }] })
const frames = () => page.locator('.sheet-object')
const boxOf = async (index: number) => (await frames().nth(index).boundingBox())!
const objects = (): Promise<SheetObject[]> => ask(page, 'objectsFull')
/**
 * A precision of -0.4 allows a difference of about 1.26 pixels (half of 10 to the power 0.4),
 * enough for the rounding of positions at different zooms.
 */
const nearBox = (box: Record<string, number>) =>
  Object.fromEntries(Object.entries(box).map(([side, at]) => [side, expect.closeTo(at, -0.4)]))

test.each([
  [false, 2],
  [true, 0.5],
])('a picture follows the pointer beside frozen panes (right to left %s, zoom %s)', async (rtl, zoom) => {
  await open(`frozen ${rtl}`, { rtl, freezeRows: 1, freezeCols: 1, objects: { a: picture(6, 3) } })
  await ask(page, 'cmd', 'setZoom', zoom)
  // The zoom takes effect after the command. Waiting for the new width, 240 or 60 pixels, keeps
  // the positions below from being measured too early.
  await poll(async () => (await boxOf(0)).width).toBe(120 * zoom)
  const { y } = await boxOf(0)
  // A real wheel goes by the last painted frame too, which may still show the grid under the pointer.
  await frames().dispatchEvent('wheel', { deltaY: 20, bubbles: true })
  await poll(async () => (await boxOf(0)).y).toBe(y - 20)

  const first = await boxOf(0)
  // The drag begins well inside the frame, so it moves the picture and does not resize it. At zoom
  // 0.5 the picture is only 30 pixels high, which limits how far in that can be.
  await drag(page, [first.x + 15, first.y + 15], [first.x + 55, first.y + 35])
  const moved = { ...first, x: first.x + 40, y: first.y + 20 }
  await poll(() => boxOf(0)).toEqual(nearBox(moved))
  // This is the lower left corner, one pixel outside the frame. The pointer goes 40 pixels to the
  // left and not down at all, yet the height has to grow by 20, because the picture keeps its
  // ratio of 120 to 60.
  const corner = [moved.x - 1, moved.y + moved.height + 1] as const
  await drag(page, [...corner], [corner[0] - 40, corner[1]])
  await poll(() => boxOf(0)).toEqual(
    nearBox({ ...moved, x: first.x, width: first.width + 40, height: first.height + 20 }),
  )
  // Sizes are stored without the zoom: 40 pixels on screen add 20 at zoom 2 (140) and 80 at zoom
  // 0.5 (200).
  expect((await objects())[0].w).toBe(120 + 40 / zoom)

  // One undo takes back the resizing alone; the move before it stays.
  await page.keyboard.press('Control+Z')
  await poll(() => boxOf(0)).toEqual(nearBox(moved))
})

test('several objects move together, are named and hidden in the pane, and go with Delete', async () => {
  await open('several', { objects: { a: picture(1, 1), b: picture(6, 1) } })
  await frames().nth(0).click()
  await frames()
    .nth(1)
    .click({ modifiers: ['Control'] })
  const { x, y } = await boxOf(0)
  // Only the first frame is dragged, but both are selected. 44 pixels are two rows, so the anchors
  // go from rows 1 and 6 to 3 and 8.
  await drag(page, [x + 20, y + 20], [x + 20, y + 64])
  await poll(async () => (await objects()).map(({ anchor }) => anchor.r)).toEqual([3, 8])

  await page.getByRole('tab', { name: 'تخطيط الصفحة' }).click()
  await page.getByRole('button', { name: 'جزء التحديد' }).click()
  // The spaces around the name have to be gone in what is stored.
  await page.getByLabel('اسم الكائن').first().fill(' شعار ')
  await page.keyboard.press('Enter')
  await page
    .getByRole('button', { name: /^إخفاء: / })
    .last()
    .click()
  // The pane lists the objects in the reverse of their stored order: its first field names the
  // second object, and its last button hides the first.
  await poll(objects).toMatchObject([{ hidden: true }, { name: 'شعار' }])
  await poll(() => frames().count()).toBe(1)
  await page.getByRole('button', { name: 'إظهار الكل' }).click()
  // Both objects are still selected after being hidden and shown again, so one key removes them
  // both.
  await page.keyboard.press('Delete')
  await poll(objects).toEqual([])
})

test('a click takes one of several selected objects alone', async () => {
  await open('alone', { objects: { a: picture(1, 1), b: picture(6, 1) } })
  await frames().nth(0).click()
  await frames()
    .nth(1)
    .click({ modifiers: ['Control'] })
  // A plain click on an object that is already part of a selection has to narrow the selection to
  // it. Otherwise Delete would take the second picture too, the one in row 6.
  await frames().nth(0).click()
  await page.keyboard.press('Delete')
  await poll(objects).toMatchObject([{ anchor: { r: 6 } }])
})

test('a selected chart is copied, cut and duplicated itself, and letters do not reach the cell behind it', async () => {
  const chart = { type: 'column', title: 'أقلام', range: 'A1:B2' }
  const cells = { '0,0': { v: 'x' }, '0,1': { v: 3 }, '1,0': { v: 'y' }, '1,1': { v: 5 } }
  const object = { kind: 'chart', chart, anchor: { r: 4, c: 3, dx: 0, dy: 0 }, w: 300, h: 200 } as const
  await openBook(program, page, 'copied', {
    sheets: [{ name: 'ورقة', cells, objects: { a: object } }, { name: 'أخرى' }],
  })
  await frames().click()
  await page.keyboard.press('Control+C')
  await page.keyboard.press('Control+V')
  await poll(async () => (await objects()).length).toBe(2)
  await page.keyboard.press('Control+D')
  await poll(async () => (await objects()).length).toBe(3)
  // The letter comes while a chart is selected. If it reached the grid, it would replace the "x"
  // in A1, which is checked after the cut.
  await page.keyboard.type('z')
  await page.keyboard.press('Control+X')
  await poll(async () => (await objects()).length).toBe(2)
  expect(await ask(page, 'shown', 'A1')).toBe('x')

  await page.getByRole('tab', { name: 'أخرى' }).click()
  // The other sheet has no objects, so a count of zero shows that the switch is done before
  // anything is pasted.
  await poll(async () => (await objects()).length).toBe(0)
  await page.keyboard.press('Control+V')
  // The range was written without a sheet. Pasted elsewhere it has to name the sheet it came from,
  // or the chart would draw the empty cells of its new one.
  await poll(async () => (await objects())[0]?.chart?.range).toBe("'ورقة'!A1:B2")
})

test('a drawing goes into its cell in one step and out again; a locked cell leaves it where it is', async () => {
  await open('cells', { cells: { '0,0': { v: 1 } } })
  await ask(page, 'ins', 'shape', 'heart')
  await ask(page, 'ins', 'pictureIntoCell')
  expect([await objects(), await ask(page, 'hasPic', 'A1')]).toEqual([[], true])
  await ask(page, 'ins', 'pictureOverCells')
  expect(await objects()).toMatchObject([{ kind: 'picture', anchor: { dx: 2 } }])
  // Two undos match the two conversions. That the original drawing and the 1 in A1 are back shows
  // that removing the object and filling the cell are a single step.
  await ask(page, 'cmd', 'undo')
  await ask(page, 'cmd', 'undo')
  expect([await objects(), await ask(page, 'cellAt', 'A1')]).toMatchObject([[{ kind: 'drawing' }], { v: 1 }])

  // The protection allows changes to objects but not to locked cells. Moving the picture into the
  // cell needs both, so it has to be refused and the picture must stay.
  await open('locked', { protect: { hash: '', salt: '', allow: ['objects'] }, objects: { a: picture(1, 1) } })
  await frames().click()
  await ask(page, 'ins', 'pictureIntoCell')
  expect(await notice(page)).toContain('ورقة محمية')
  expect(await objects()).toHaveLength(1)
})

test('a picture comes from an address, and one that fails is told of', async () => {
  // The failing answer carries the same picture and content type as the good one, so that only the
  // status 404 can tell them apart.
  const server = createServer(({ url }, response) =>
    response
      .writeHead(url === '/a.png' ? 200 : 404, { 'content-type': 'image/png' })
      .end(Buffer.from(PNG, 'base64')),
  )
  // Port 0 lets the system choose a free one, so the number is known only once the server listens;
  // the address is therefore put together at each call below.
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  const fetchPicture = async (name: string) => {
    await ask(page, 'ins', 'pictureWeb', false)
    await page
      .getByLabel('رابط الصورة')
      .fill(`http://127.0.0.1:${(server.address() as AddressInfo).port}/${name}`)
    await page.keyboard.press('Enter')
  }
  // The server is closed also when a check fails, since an open one could keep the test process
  // from ending.
  try {
    await open('web', {})
    await fetchPicture('none.png')
    await page.getByText('تعذّر جلب الصورة').waitFor()
    await notice(page)
    await fetchPicture('a.png')
    await poll(objects).toMatchObject([{ kind: 'picture' }])
  } finally {
    server.close()
  }
})
