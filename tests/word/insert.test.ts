// Making a document from the Insert and Format tabs: a report from the gallery, pictures, models, a video, an attachment.
import { randomBytes } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import type * as Y from 'yjs'
import type { NodeJson } from '../../src/renderer/src/editor/schema'
import { openArchive, writeArchive } from '../../src/renderer/src/office'
import { run } from '../outside'
import { type Program, startProgram, until } from '../program'
import { addDocument, device, sessionOf } from '../wordDocuments'

/**
 * Unlike a shared window, every test here gets a program of its own, so pictures can be counted
 * from zero.
 */
let program: Program
let page: Page
let photo: string // a data address: a red box on white
let standIn: string

/** Stands in for the video service, and hears whatever a model file makes the page ask for. */
const asked: string[] = []
/**
 * Any path is answered with the photo, and any origin may read it. A request by the page would
 * thus succeed and be recorded.
 */
const server = createServer((request, response) => {
  asked.push(request.url!)
  response.writeHead(200, { 'content-type': 'image/png', 'access-control-allow-origin': '*' })
  response.end(Buffer.from(photo.split(',')[1]!, 'base64'))
})

beforeAll(async () => {
  // Port 0 lets the system choose a free one, which address() can tell only when the server is
  // listening.
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  standIn = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
beforeEach(async () => {
  asked.length = 0
  // The thumbnails are looked for at the local server, so a video can be inserted without the real
  // service.
  program = await startProgram({
    env: { QUORVEL_VIDEO_HOST: 'videos.test', QUORVEL_VIDEO_THUMBNAILS_URL: standIn },
  })
  page = await program.window()
  // The photo is drawn in the page, which therefore has to be open. The red square takes up 400 to
  // 800 across and 200 to 600 down, so all the edges are white.
  photo = await page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 1200, height: 800 })
    const pen = canvas.getContext('2d')!
    pen.fillStyle = '#ffffff'
    pen.fillRect(0, 0, 1200, 800)
    pen.fillStyle = '#c00000'
    pen.fillRect(400, 200, 400, 400)
    return canvas.toDataURL()
  })
})
afterEach(() => program?.stop())
afterAll(() => void server.close())

const button = (name: string) => page.getByRole('button', { name, exact: true })
/**
 * The last dialog is the one on top. answer() looks only inside it, which keeps a button there
 * apart from one of the same name in the ribbon.
 */
const dialog = () => page.getByRole('dialog').last()
const answer = (name: string) => dialog().getByRole('button', { name, exact: true }).click()
const tab = (name: string) => page.getByRole('tab', { name, exact: true }).click()
const pictures = () => page.locator('.ProseMirror [data-node="image"] img')
const waiting = { timeout: 60_000 }

/**
 * The entry may be only a part of the button's name, and the first match is taken.
 */
async function choose(menu: string, entry: string) {
  await button(menu).click()
  await page.locator('.popover').getByRole('button', { name: entry }).first().click()
}

/** The next open dialog gives a file with this content. */
function offer(name: string, content: string | Uint8Array) {
  const path = join(program.folder, name)
  writeFileSync(path, content)
  program.answer({ kind: 'open', answer: path })
}

async function saveAs(name: string): Promise<string> {
  const path = join(program.folder, name)
  program.answer({ kind: 'save', answer: path })
  await page.keyboard.press('F12')
  await until(() => existsSync(path), name)
  return path
}

/**
 * Starts at the middle of the element. The way is made in three steps, so the page hears moves
 * between pressing and releasing.
 */
async function drag(selector: string, dx: number, dy: number) {
  const { x, y, width, height } = (await dialog().locator(selector).boundingBox())!
  await page.mouse.move(x + width / 2, y + height / 2)
  await page.mouse.down()
  await page.mouse.move(x + width / 2 + dx, y + height / 2 + dy, { steps: 3 })
  await page.mouse.up()
}

/**
 * The smallest workbook with one sheet. Row and column become a reference, so the first text of
 * the second row is in A2. There are letters for three columns only, and texts go in unescaped, so
 * they must not contain < or &.
 */
function workbook(rows: string[][]): Uint8Array {
  const cell = (text: string, column: number, row: number) =>
    `<c r="${'ABC'[column]}${row + 1}" t="str"><v>${text}</v></c>`
  const data = rows.map((texts, row) => `<row>${texts.map((text, i) => cell(text, i, row)).join('')}</row>`)
  const parts = {
    'xl/workbook.xml': '<workbook xmlns:r="r"><sheets><sheet name="a" r:id="1"/></sheets></workbook>',
    'xl/_rels/workbook.xml.rels':
      '<Relationships><Relationship Id="1" Type="/worksheet" Target="a.xml"/></Relationships>',
    'xl/a.xml': `<worksheet><sheetData>${data.join('')}</sheetData></worksheet>`,
  }
  return writeArchive(Object.entries(parts).map(([name, content]) => ({ name, content })))
}

test('a report from the gallery gets a cover, page numbers and drawings, and keeps them in its files', async () => {
  await button('المزيد من القوالب').click()
  await button('تعليم').click()
  // Two words with a double blank between them still have to find the report; the blank document
  // is listed beside it.
  await page.getByLabel('البحث في القوالب').fill('وأقسام  محتويات')
  expect(await page.locator('.gallery-card > :last-child').allTextContents()).toEqual(['مستند فارغ', 'تقرير'])
  await button('تقرير').click()
  await tab('إدراج')
  await choose('صفحة غلاف', 'رسمية')
  await choose('رقم الصفحة', 'أسفل الصفحة: وسط')

  await button('مخطط').click()
  offer('damaged.xlsx', 'no workbook')
  await answer('من ملف Excel')
  // The refusal leaves the chart dialog open, so the next file is offered to the same button.
  await button('حسنًا').click()
  offer(
    'sales.xlsx',
    workbook([
      ['', 'مبيعات'],
      ['يناير', '١٢٠'],
    ]),
  )
  await answer('من ملف Excel')
  // Cells are named by row and column from 1, so 2-1 is the first one under the headings.
  await expect.poll(() => page.getByLabel('خلية 2-1').inputValue(), waiting).toBe('يناير')
  await answer('إدراج')

  await button('معادلة').click()
  // An unfinished formula must be reported and must not be insertable.
  await dialog().getByRole('textbox').fill('\\frac{a')
  await dialog().getByRole('alert').waitFor()
  expect(await button('إدراج').isDisabled()).toBe(true)
  await dialog().getByRole('textbox').fill('\\text{السرعة} = ')
  await answer('كسر')
  await answer('إدراج')
  await button('أيقونات').click()
  await answer('House')
  await button('سطر توقيع').click()
  await answer('إدراج')
  // The chart, the equation, the icon and the signature line are pictures 0 to 3 in the order of
  // their insertion.
  await pictures().nth(3).click()
  await tab('تنسيق')
  await button('توقيع').click()
  await drag('canvas', 80, 20)
  await answer('توقيع')
  // The drawing is kept as an encoded address; a PNG named inside it is the stroke made on the
  // canvas.
  await expect.poll(() => pictures().nth(3).getAttribute('src'), waiting).toContain('image%2Fpng')
  expect(await pictures().count()).toBe(4)

  // pdftotext ends each page with a form feed, so the first two pieces are the cover and the page
  // after it. The cover's words may be on the first only.
  const { stdout } = await run('pdftotext', [await saveAs('report.pdf'), '-'])
  expect(
    stdout
      .split('\f')
      .slice(0, 2)
      .map(text => text.includes('الجهة')),
  ).toEqual([true, false])
  const docx = readFileSync(await saveAs('report.docx'))
  await answer('حسنًا') // the drawings are saved as pictures
  // Three drawings and one real equation: the equation has to stay a formula and not become a
  // picture.
  expect(
    openArchive(docx)
      .text('word/document.xml')!
      .match(/<w:drawing>|<m:oMath /g),
  ).toHaveLength(4)

  offer('again.docx', docx)
  await tab('ملف')
  await button('فتح ملف').click()
  await until(async () => (await page.title()).includes('again'), 'the opened file')
  await tab('إدراج')
  // Works only if the cover is still known as one after the way through the Word file. With it
  // gone, the title of the report comes first.
  await choose('صفحة غلاف', 'إزالة صفحة الغلاف')
  expect(await page.locator('.ProseMirror > :not(.page-widget)').first().innerText()).toBe('عنوان التقرير')
})

test('a photograph is cropped, cleared, framed, compressed and grouped while another device types above it', async () => {
  const session = await sessionOf(page)
  const line = (node: NodeJson): NodeJson => ({ type: 'paragraph', content: [node] })
  // The same picture is used twice, so a change that hits the wrong one shows up in the other.
  const picture = line({ type: 'image', attrs: { src: photo, width: 240, height: 160 } })
  const content = [line({ type: 'text', text: 'فوق' }), picture, picture]
  const other = device(session, await addDocument(session, 'صورتان', { content: { type: 'doc', content } }))
  await other.synced
  // Reads the first child of a line from the other device's copy, so what is checked has travelled
  // and is not just on the screen.
  const inLine = <T>(line: number) =>
    (other.ydoc.getXmlFragment('default').get(line) as Y.XmlElement).get(0) as T
  const stored = (line: number) => inLine<Y.XmlElement>(line).getAttributes()
  const untouched = stored(1)

  await page.getByText('صورتان').click()
  await pictures().nth(1).click()
  await tab('تنسيق')
  // Every 150 ms a letter is put in above the pictures and moves all positions behind it. A
  // command that waits and then uses an old position would miss its picture.
  const typing = setInterval(() => inLine<Y.XmlText>(0).insert(0, 'ا'), 150)
  try {
    await choose('قص', 'قص…')
    await dialog().getByLabel('يسار %').fill('25')
    await answer('قص')
    await button('إزالة الخلفية').click()
    await answer('إزالة')
    // The attribute appears when the background has been removed; the following steps need that
    // result.
    await until(() => stored(2).original, 'the new pixels')
    await choose('أنماط سريعة', 'إطار ذهبي')
    await button('ضغط الصور').click()
    await answer('ضغط')
    // Compressing cuts the hidden part away for good, so the crop itself disappears.
    await until(() => !stored(2).crop, 'the cut picture')
    // A quarter was cut from the left: 240 x 0.75 = 180, with the height unchanged.
    expect(stored(2)).toMatchObject({ width: 180, height: 160, fx: expect.stringContaining('#c9a227') })
    await page.keyboard.press('Control+z')
    // Undo takes back the compression alone: the crop returns and the frame, an earlier step,
    // stays.
    await until(() => stored(2).crop && stored(2).fx, 'one step back')

    await tab('إدراج')
    await choose('أشكال', 'مستطيل')
    await pictures().nth(1).click()
    await tab('تنسيق')
    await choose('التفاف النص', 'مربع')
    await pictures().nth(2).click()
    await choose('التفاف النص', 'أمام النص')
    // Control adds this picture to the selected shape. The place is half of its 180 across and 10
    // above its lower edge.
    await pictures()
      .nth(1)
      .click({ modifiers: ['Control'], position: { x: 90, y: 150 } })
    await choose('تجميع', 'تجميع')
    await until(() => String(stored(2).drawing).includes('"group"'), 'the group')
    expect(stored(1)).toEqual(untouched)
  } finally {
    // Stopped before the device is closed, and also after a failure; otherwise the timer would go
    // on writing into the document during later tests.
    clearInterval(typing)
    other.close()
  }
})

/**
 * Three points with three coordinates each make one triangle. Nine numbers of four bytes are the
 * 36 bytes that the model declares for its buffer.
 */
const CORNERS = [0, 0, 0, 1, 0, 0, 0, 1, 0]
const corners = `data:application/octet-stream;base64,${Buffer.from(new Float32Array(CORNERS).buffer).toString('base64')}`
/**
 * Both addresses are open, so a model can carry its data within itself or point to the server for
 * its points or its picture.
 */
const gltf = (buffer: string, picture: string) =>
  JSON.stringify({
    asset: { version: '2.0' },
    scenes: [{ nodes: [0] }],
    nodes: [{ mesh: 0 }],
    meshes: [{ primitives: [{ attributes: { POSITION: 0 }, material: 0 }] }],
    materials: [{ doubleSided: true, pbrMetallicRoughness: { baseColorTexture: { index: 0 } } }],
    textures: [{ source: 0 }],
    images: [{ uri: picture }],
    accessors: [
      { bufferView: 0, componentType: 5126, count: 3, type: 'VEC3', min: [0, 0, 0], max: [1, 1, 0] },
    ],
    bufferViews: [{ buffer: 0, byteLength: 36 }],
    buffers: [{ uri: buffer, byteLength: 36 }],
  })

/** The colour at a place of an inserted picture, given in shares of its sides. */
const colorAt = (index: number, x: number, y: number) =>
  pictures()
    .nth(index)
    .evaluate(
      async (picture: HTMLImageElement, [x, y]) => {
        // An image that is not decoded yet could be drawn as nothing.
        await picture.decode()
        // Everything is scaled to 100 by 100, so a share of 0.45 is pixel 45. Shares have to stay
        // below 1.
        const pen = new OffscreenCanvas(100, 100).getContext('2d')!
        pen.drawImage(picture, 0, 0, 100, 100)
        return [...pen.getImageData(100 * x!, 100 * y!, 1, 1).data]
      },
      [x, y],
    )

test('what is typed on a selected shape is written in it', async () => {
  await button('مستند فارغ').click()
  await tab('إدراج')
  await choose('أشكال', 'مستطيل')
  await pictures().click()
  await tab('تنسيق')
  await choose('التفاف النص', 'أمام النص')
  await pictures().click()
  // Typing with the shape selected opens a dialog, and Enter accepts the words there.
  await page.keyboard.type('Nabil')
  await page.keyboard.press('Enter')
  await dialog().waitFor({ state: 'detached' })
  const shown = await pictures().getAttribute('src')
  // The picture's address is percent-encoded, so it is decoded before the search.
  expect(decodeURIComponent(shown!)).toContain('Nabil')
})

test('models are turned and inserted, and none makes the page ask a server', async () => {
  await button('مستند فارغ').click()
  await tab('إدراج')
  // The same triangle in three formats, one of them with its ending in capitals. The first names a
  // picture on the server, which must be left unasked while the model is still inserted.
  const models = {
    'a.gltf': gltf(corners, `${standIn}/picture.png`),
    'a.STL':
      'solid a\nfacet normal 0 0 0\nouter loop\nvertex 0 0 0\nvertex 1 0 0\nvertex 0 1 0\nendloop\nendfacet\nendsolid a\n',
    'a.obj': 'v 0 0 0\nv 1 0 0\nv 0 1 0\nf 1 2 3\n',
  }
  for (const [i, [name, content]] of Object.entries(models).entries()) {
    offer(name, content)
    await button('نماذج ثلاثية الأبعاد').click()
    // The button is enabled only when the model can be inserted, so nothing is turned too early.
    await dialog().locator('.primary:enabled').waitFor()
    await drag('canvas', 10, 0)
    await answer('إدراج')
    // The fourth value is the opacity: 255 near the middle, where the triangle is, and 0 in the
    // corner, which has to stay transparent.
    expect([(await colorAt(i, 0.45, 0.55))[3], (await colorAt(i, 0, 0))[3]], name).toEqual([255, 0])
  }
  // A model whose points lie on the server and one without any content both end in a message, not
  // in a picture.
  for (const [name, content] of [
    ['b.gltf', gltf(`${standIn}/buffer.bin`, corners)],
    ['b.obj', 'no model'],
  ]) {
    offer(name!, content!)
    await button('نماذج ثلاثية الأبعاد').click()
    await button('حسنًا').click()
  }
  expect([await pictures().count(), asked]).toEqual([3, []])
})

test('a video shows its thumbnail and opens outside; an attached file is saved back byte for byte', async () => {
  await button('مستند فارغ').click()
  await tab('إدراج')
  const address = 'https://videos.test/watch?v=abcdefXYZ_-'
  await button('فيديو عبر الإنترنت').click()
  await dialog().getByRole('textbox').fill(address)
  await answer('إدراج')
  // Near the corner the photo is white, with a red value of 255; its red square has only 192. More
  // than 240 means that the thumbnail's edge is what is shown there.
  expect((await colorAt(0, 0.05, 0.05))[0]).toBeGreaterThan(240)
  // One request and no other, with the identifier taken from the address, including its underscore
  // and hyphen.
  expect(asked).toEqual(['/vi/abcdefXYZ_-/hqdefault.jpg'])

  // Random bytes, so any treatment of the file as text on its way would show in the comparison.
  const bytes = randomBytes(200_001)
  offer('report.final.pdf', bytes)
  await choose('كائن', 'إرفاق ملف…')
  await page.locator('.attachment-chip').click()
  await tab('تنسيق')
  const back = join(program.folder, 'back.pdf')
  program.answer({ kind: 'save', answer: back })
  await button('حفظ المرفق').click()
  await page.getByText('تم حفظ المرفق').waitFor()
  expect(readFileSync(back).equals(bytes)).toBe(true)

  // A plain click selects, while Control opens the address. It is looked for in the program's log
  // and has to be the one that was typed.
  await pictures().click({ modifiers: ['Control'] })
  await until(() => program.log().some(entry => entry.address === address), 'the video')
})
