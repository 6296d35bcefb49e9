// Data from the web, from files and from a picture, and linked stocks and currencies, in the real window.

import { writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { writeArchive } from '../../src/renderer/src/office'
import type { QueryDef } from '../../src/renderer/src/sheet/model/records'
import { type Program, startProgram } from '../program'
import { ask, notice, openBook, poll, ready, shown } from './workbooks'

/**
 * The page, the local server's address and the two values below are shared by the tests, which run
 * in order. The server reads price and writes requests, so a test can change what the program
 * receives and see what it asked for.
 */
let program: Program
let page: Page
let site: string
/**
 * Read when a quote is requested, so a new value shows up at the next refresh.
 */
let price = 200
const requests: string[] = []

/** "جدة" in ISO 8859-6, which no guess would find. */
const JEDDAH = Buffer.from([0xcc, 0xcf, 0xc9])

/**
 * Bodies are built per request, which lets them follow price and requests. The cities page joins
 * buffers because the city's bytes are not UTF-8, while its markup is ASCII and reads the same in
 * both encodings. Its charset is told in the header alone.
 */
const ANSWERS: Record<string, () => [type: string, body: string | Buffer]> = {
  '/cities': () => [
    'text/html; charset=iso-8859-6',
    Buffer.concat([
      Buffer.from('<table><tr><th>x<th>y<tr><td>1<td>2</table><table><tr><th>city<th>sum<tr><td rowspan=2>'),
      JEDDAH,
      Buffer.from('<td>5<tr><td>7</table>'),
    ]),
  ],
  '/list.csv': () => ['text/csv', `a,b\n1,${requests.length}`],
  '/broken': () => ['application/json', '{"a":'],
  '/v6/latest/USD': () => ['application/json', '{"result":"success","rates":{"SAR":3.75}}'],
  '/v8/finance/chart/ACME': () => {
    const meta = { regularMarketPrice: price, longName: 'Acme Inc.' }
    return ['application/json', JSON.stringify({ chart: { result: [{ meta }] } })]
  },
}

/**
 * The query string is cut off so that paths match the keys of ANSWERS. A path is logged before its
 * body is made, so the first request for the list after a reset already counts itself as 1.
 * Unknown paths, such as the quote for NONE, get a 404.
 */
const server = createServer((request, response) => {
  const path = request.url!.split('?')[0]
  requests.push(path)
  const [type, body] = ANSWERS[path]?.() ?? []
  response.writeHead(type ? 200 : 404, { 'content-type': type ?? '' }).end(body)
})

const control = (label: string) => page.locator(`button[data-ar="${label}"]:not([role="tab"])`).first()
const dialog = () => page.getByRole('dialog')
const toast = (words: string) => page.locator('.toast', { hasText: words }).waitFor()

/**
 * The book's type is taken from openBook's fourth parameter, so the two cannot drift apart.
 */
async function openOnDataTab(
  title: string,
  book: Parameters<typeof openBook>[3] = { sheets: [{ name: 'S' }] },
) {
  await openBook(program, page, title, book)
  await page.locator('[role="tab"][data-ar="بيانات"]').click()
}

/**
 * Must run before the command that asks for a file, since the answer has to be waiting by then.
 */
function chooseNext(name: string, content: Uint8Array | string): void {
  const path = join(program.folder, name)
  writeFileSync(path, content)
  program.answer({ kind: 'open', answer: path })
}

async function closeAndLoad(): Promise<void> {
  await dialog().getByText('إغلاق وتحميل').click()
  await dialog().waitFor({ state: 'detached' })
}

beforeAll(async () => {
  // Port 0 lets the system pick a free one. It is known only after listening starts, and the
  // program needs it in its environment, so the server comes first.
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  site = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  program = await startProgram({
    args: ['--app=sheet'],
    env: { QUORVEL_RATES_URL: site, QUORVEL_QUOTES_URL: site },
  })
  page = await program.window('sheet')
  await page.getByText('مصنف فارغ').click()
  await ready(page, 'مصنف')
})
afterAll(async () => {
  // The program stops before the server, so its late requests do not meet a closed port.
  await program?.stop()
  server.close()
})

test("a page's second table and a workbook's array formula are loaded to new sheets", async () => {
  await openOnDataTab('sources')
  await ask(page, 'data', 'getData', 'web')
  await dialog().getByRole('textbox').fill(`${site}/cities`)
  await page.keyboard.press('Enter')
  // Options count from 0, so 1 is the second table.
  await dialog().locator('select[data-ar="الجدول"]').selectOption('1')
  // A slash is not allowed in a sheet name, so a/b becomes the sheet "a b".
  await dialog().getByRole('textbox').first().fill('a/b')
  await closeAndLoad()
  expect(await ask(page, 'sheetName')).toBe('a b')
  // The city spans two rows, and its value stays in the upper one: A3 is blank beside the 7.
  expect(await shown(page, 'A2', 'B2', 'A3', 'B3')).toEqual(['جدة', '5', '', '7'])

  // The array formula fills A1:A2 with 1*4 and 2*4. The archive below has just the parts that lead
  // to it: the workbook names sheet One, and relation a points to its XML.
  const rows = ['<c r="A1"><f t="array" ref="A1:A2">ROW(1:2)*4</f><v>4</v></c>', '<c r="A2"><v>8</v></c>']
  const sheetData = rows.map((cells, i) => `<row r="${i + 1}">${cells}</row>`).join('')
  const relation =
    '<Relationship Id="a" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/worksheet" Target="s.xml"/>'
  chooseNext(
    'book.xlsx',
    writeArchive([
      {
        name: 'xl/workbook.xml',
        content: '<workbook xmlns:r="r"><sheets><sheet name="One" r:id="a"/></sheets></workbook>',
      },
      { name: 'xl/_rels/workbook.xml.rels', content: `<Relationships>${relation}</Relationships>` },
      { name: 'xl/s.xml', content: `<worksheet><sheetData>${sheetData}</sheetData></worksheet>` },
    ]),
  )
  await ask(page, 'data', 'getData', 'xlsx')
  await closeAndLoad()
  expect(await ask(page, 'sheetNames')).toEqual(['S', 'a b', 'book - One'])
  expect(await shown(page, 'A1', 'A2')).toEqual(['4', '8'])
})

test("a stranger's queries fetch nothing and read no file until the user refreshes", async () => {
  const secret = join(program.folder, 'secret.csv')
  writeFileSync(secret, 'secret\n1')
  const query = (name: string, kind: QueryDef['kind'], source: QueryDef['source'], c: number): QueryDef => {
    return {
      name,
      kind,
      source,
      header: true,
      steps: {},
      target: { sheetId: '#0', r: 0, c },
      refreshOnOpen: true,
    }
  }
  // The queries fill separate columns: C, F, H, J and L. The last reads a range of the book
  // itself, so it may run on opening, and its result in L1 shows that the opening refresh got that
  // far.
  const queries = {
    web: query('web', 'web', { url: `${site}/list.csv` }, 2),
    file: query('file', 'csv', { path: secret }, 5),
    broken: query('broken', 'web', { url: `${site}/broken` }, 7),
    dead: query('dead', 'web', { url: 'http://127.0.0.1:1/' }, 9),
    last: query('last', 'range', { range: 'A1:A2' }, 11),
  }
  const book = { sheets: [{ name: 'S', cells: { '0,0': { v: 'own' } } }], props: { queries } }
  // Emptied in place, because the server keeps writing to this same array.
  requests.length = 0
  await openOnDataTab('stranger', book)
  await poll(() => shown(page, 'L1')).toEqual(['own'])
  await control('تحديث الكل').click()
  // The file exists, yet a path that came with the workbook is refused even at Refresh All. One
  // failure must not stop the queries after it, so the notice lists three, in their order.
  expect(await notice(page)).toMatch(/file.*تعذّر قراءة الملف.*broken.*JSON.*dead.*تعذّر جلب الصفحة/s)
  // The log covers the opening too, so a fetch before the click would show as an extra entry.
  expect(requests).toEqual(['/list.csv', '/broken'])
  expect(await shown(page, 'C1', 'F1')).toEqual(['a', ''])

  await openOnDataTab('again', book)
  await poll(() => shown(page, 'C1')).toEqual(['a'])
  // After the user's refresh, the same book loads its list on opening, without a click. The two
  // earlier requests are skipped.
  expect(requests.slice(2)).toEqual(['/list.csv'])
})

test('stocks and currencies fill, give their fields, and refresh', async () => {
  // The server knows ACME in capitals only, so the typed acme must be converted before it is asked
  // for.
  const cells = { '0,0': { v: 'Stock' }, '1,0': { v: 'acme' }, '2,0': { v: 'NONE' }, '4,0': { v: 'usd sar' } }
  await openOnDataTab('linked', { sheets: [{ name: 'S', cells }] })
  await ask(page, 'select', 'A2:A3')
  await ask(page, 'data', 'linkType', 'stock')
  expect(await notice(page)).toContain('NONE')
  await ask(page, 'data', 'insertField', 'price')
  await ask(page, 'select', 'A5')
  await ask(page, 'data', 'linkType', 'currency')
  await ask(page, 'data', 'insertField', 'price')
  expect(await shown(page, 'A2', 'B1', 'B2', 'A5', 'B5')).toEqual([
    'Acme Inc.',
    'السعر',
    '200.00',
    'USD/SAR',
    '3.75',
  ])
  price = 1250
  await page.keyboard.press('Control+Alt+F5')
  // The refresh runs on after the key press, so B2 is read only once it reports its end.
  await toast('تم تحديث كل البيانات')
  expect(await shown(page, 'B2')).toEqual(['1,250.00'])
})

const PRICES = [
  ['الصنف', 'المدينة', 'السعر'],
  ['قهوة عربية', 'الرياض', '45'],
  ['تمر', 'القصيم', '2.25'],
  ['زيت زيتون', 'عمان', '130'],
]

test('a picture of a ruled Arabic price list becomes cells, rightmost column first', async () => {
  await openOnDataTab('picture')
  // This function runs inside the page and cannot see the test's variables, so PRICES is passed
  // in. The font is loaded first, because a canvas draws with a fallback when its font is not
  // ready.
  const picture = await page.evaluate(async rows => {
    const font = '20px "IBM Plex Sans Arabic"'
    await document.fonts.load(font, 'س1')
    const canvas = Object.assign(document.createElement('canvas'), { width: 500, height: 180 })
    const surface = Object.assign(canvas.getContext('2d')!, { font, textAlign: 'center' })
    for (const [r, row] of rows.entries()) {
      for (const [c, text] of row.entries()) {
        // Column 0 starts at x 330.5, column 1 at 170.5 and column 2 at 10.5, so the first field
        // is drawn rightmost. The half pixels keep the one-pixel rules sharp.
        surface.strokeRect(330.5 - c * 160, 10.5 + r * 40, 160, 40)
        surface.fillText(text, 410 - c * 160, 37 + r * 40)
      }
    }
    return canvas.toDataURL().split(',')[1]
  }, PRICES)
  chooseNext('prices.png', Buffer.from(picture, 'base64'))
  await ask(page, 'select', 'B2')
  await ask(page, 'data', 'getData', 'picture')
  const boxes = dialog().getByRole('textbox')
  await poll(() => boxes.evaluateAll(all => all.map(box => (box as HTMLInputElement).value))).toEqual(
    PRICES.flat(),
  )
  // The last box is the bottom row's price, so 130 becomes 135 in D5.
  await boxes.last().fill('135')
  await dialog().getByText('إدراج البيانات').click()
  expect(await shown(page, 'B2', 'B3', 'D4', 'D5')).toEqual(['الصنف', 'قهوة عربية', '2.25', '135'])
  // Four rows of three fields from B2 end at D5.
  expect(await ask(page, 'selection')).toEqual(['B2:D5'])
})
