// Charts, pictures, shapes and ink saved by the real program, as other programs find them and as they come back.

import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { defaultShape } from '../../src/renderer/src/drawing'
import { CHART_KINDS } from '../../src/renderer/src/drawing/charts'
import { readXlsx } from '../../src/renderer/src/sheet/files'
import { key } from '../../src/renderer/src/sheet/model/address'
import type { BookSheetData, SheetObject } from '../../src/renderer/src/sheet/model/records'
import { run } from '../outside'
import { type Program, startProgram } from '../program'
import { chooseFile, notice, openBook, poll, ready } from './workbooks'

let program: Program

beforeAll(async () => {
  program = await startProgram({ args: ['--app=sheet'] })
})
afterAll(() => program?.stop())

const SALES = [
  ['البلد', 'أقلام', 'دفاتر', 'حقائب'],
  ['مصر', 12, 7, 9],
  ['المغرب', 8, 11, 4],
  ['العراق', 15, 6, 10],
  ['السودان', 5, 9, 7],
]
/**
 * The kinds that the saved file is expected to hold as real charts. The others should come back as
 * pictures.
 */
const NATIVE = CHART_KINDS.flatMap(({ id, file }) => (file?.isWritten ? [id] : []))
/**
 * The SVG is percent-encoded because a bare # would start the URL's fragment and cut the picture
 * off at its fill colour.
 */
const ARROW = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 20 10"><path d="M0 0h20v10H0z" fill="#fd0"/><path d="M0 0l20 5H0z"/></svg>')}`

/**
 * Lays the boxes out four to a row. Index 25 gives row 6 + 10 × 6 = 66, column 5 and z 26. Since z
 * rises with the index, it can restore the order after reading.
 */
const boxOf = (i: number, w = 340, h = 200) => ({
  anchor: { r: 6 + 10 * Math.floor(i / 4), c: 5 * (i % 4), dx: 4, dy: 4 },
  w,
  h,
  z: i + 1,
})

/**
 * Charts take indexes from 0 and the last three objects take 25 to 27. With more than 25 chart
 * kinds, two objects would share a place and a z.
 */
const OBJECTS: SheetObject[] = [
  ...CHART_KINDS.map(({ id, label }, i): SheetObject => {
    // These two kinds leave out column A, which holds country names, so that their range starts
    // with a numeric column.
    const range = id === 'scatter' || id === 'bubble' ? 'B1:D5' : 'A1:D5'
    const chart = { type: id, range, title: label, xTitle: 'س', yTitle: 'ص' }
    return { kind: id === 'map' ? 'map' : 'chart', chart, ...boxOf(i) }
  }),
  { kind: 'picture', src: ARROW, rot: 90, ...boxOf(25, 160, 80) },
  { kind: 'drawing', spec: { ...defaultShape('ellipse'), text: 'شكل' }, ...boxOf(26, 160, 110) },
  {
    kind: 'ink',
    spec: {
      pen: { kind: 'pen', color: '#d13438', width: 3 },
      points: [4, 4, 50, 90, 96, 4],
      w0: 100,
      h0: 100,
    },
    ...boxOf(27, 100, 100),
  },
]

const SHEET: BookSheetData = {
  name: 'المبيعات',
  rtl: true,
  cells: Object.fromEntries(SALES.flatMap((row, r) => row.map((v, c) => [key(r, c), { v }]))),
  objects: Object.fromEntries(OBJECTS.map((object, i) => [`o${i}`, object])),
  page: { fitW: 1, fitH: 1 },
}

/**
 * Sorting by z puts the objects back in the order of OBJECTS, whatever order the file gives them.
 * The comparisons below go by position and depend on this.
 */
async function objectsIn(path: string): Promise<SheetObject[]> {
  const { book } = await readXlsx(readFileSync(path))
  return Object.values(book.sheets[0].objects ?? {}).sort((a, b) => a.z! - b.z!)
}

test('every kind of object is saved in its place, the native charts as charts', async () => {
  const page = await program.window('sheet')
  await page.getByText('مصنف فارغ').click()
  await ready(page, 'مصنف')
  await openBook(program, page, 'objects', { sheets: [SHEET] })
  const path = join(program.folder, 'saved.xlsx')
  // The answer for the save dialog must be ready before the key opens it.
  program.answer({ kind: 'save', answer: path })
  await page.keyboard.press('F12')
  await page.getByText(/تم حفظ.*saved/).waitFor()
  expect(await notice(page)).toContain('بعض المخططات (حُفظت صورها)')

  // What should come back from the file: native charts keep type and title, while other charts,
  // the shape and the ink become pictures. A rotation is listed only where one was set, as for the
  // arrow's 90 degrees.
  const wanted = OBJECTS.map(({ chart, anchor, w, h, rot }) => ({
    anchor,
    w,
    h,
    ...(rot && { rot }),
    ...(chart && NATIVE.includes(chart.type)
      ? { kind: 'chart', chart: { type: chart.type, title: chart.title } }
      : { kind: 'picture' }),
  }))
  const ours = await objectsIn(path)
  // Extra properties on the objects read back are allowed, but the number of objects must agree.
  expect(ours).toMatchObject(wanted)

  // openpyxl is a second reader: it must find as many charts as there are native kinds, which
  // means none of the replacement pictures counts as one.
  const counts = 's = openpyxl.load_workbook(sys.argv[1]).active; print(len(s._charts))'
  const { stdout } = await run('systemPython', ['-c', `import openpyxl, sys; ${counts}`, path])
  expect(Number(stdout)).toBe(NATIVE.length)

  // What LibreOffice saves again tells where it put each object, and which cells it took for each chart.
  const profile = `-env:UserInstallation=file://${program.folder}/profile`
  // LibreOffice gets a profile inside the program's folder, so the conversion does not touch a
  // user's profile or one that is in use.
  await run('soffice', [profile, '--headless', '--convert-to', 'xlsx', '--outdir', `${path}.out`, path])
  // The facts that must survive the second save. For a range 'S!A1:D5' the last one is 'A1:D5',
  // without the sheet; for a picture the last two are undefined.
  const facts = ({ kind, chart, rot, anchor: { r, c } }: SheetObject) => [
    kind,
    r,
    rot ?? c, // on a right-to-left sheet it shows a turned picture in its place, but saves it beside that
    chart?.title,
    chart?.range.split('!')[1],
  ]
  // The comparison is with what was read from our own file, not with OBJECTS, so both sides have
  // passed through the same reader.
  expect((await objectsIn(`${path}.out/saved.xlsx`)).map(facts)).toEqual(ours.map(facts))

  // The saved file is also opened in the program itself, where at least one chart must be drawn.
  await chooseFile(program, page, 'back.xlsx', readFileSync(path))
  await ready(page, 'back')
  await poll(() => page.locator('.sheet-object[data-kind="chart"]').count()).toBeGreaterThan(0)
})
