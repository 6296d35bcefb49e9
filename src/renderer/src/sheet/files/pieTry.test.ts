// Charts and pictures in XLSX files, written and read again; and objects from outside, cleaned.

import { describe, expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import { openArchive, writeArchive } from '../../office'
import { Calc } from '../calc'
import { key } from '../model/address'
import { loadBookData } from '../model/bookData'
import type { BookSheetData, ChartDef, SheetObject } from '../model/records'
import { Workbook } from '../model/workbook'
import { cleanBook, drawPictures, readXlsx, snapshotOf, writeXlsx } from '.'
import { KINDS } from './xlsx/chartKinds'
import { chartRange, type SeriesReferences } from './xlsx/chartRange'
import { WARNINGS } from './xlsx/warnings'

const PNG =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg=='
/**
 * The anchor counts rows from zero, as the cells do, so the box starts below the four rows of
 * SALES.
 */
const BOX = { anchor: { r: 8, c: 2, dx: 5, dy: 7 }, w: 300, h: 200 }
const PICTURE: SheetObject = { kind: 'picture', src: PNG, ...BOX }

const SALES = [
  ['الشهر', 'أقلام', 'R&D'],
  ['يناير', 3, 4],
  ['فبراير', 'لا شيء', 6],
  ['مارس', 0.1, -2],
]
/**
 * Rows and columns count from zero here, so SALES fills A1:C4, which is the range that `chart`
 * takes by default. Among its values are an ampersand, a text between numbers, a fraction and a
 * negative number.
 */
const cells = Object.fromEntries(SALES.flatMap((row, r) => row.map((v, c) => [key(r, c), { v }])))

const chart = (def: Partial<ChartDef> = {}): SheetObject => ({
  kind: 'chart',
  chart: { type: 'column', range: 'A1:C4', title: '', ...def },
  ...BOX,
})

/**
 * The array is spread into a record, so each object gets its index as its id. `more` comes last:
 * `cells` in it replace the sales cells as a whole.
 */
async function written(objects: SheetObject[], more: BookSheetData = {}): Promise<Uint8Array> {
  const book = new Workbook(new Y.Doc())
  const sheet = { name: 'Sales', cells, objects: { ...(objects as object) }, ...more }
  loadBookData(book, { sheets: [sheet] }, 'seed')
  const calc = new Calc(book)
  const snapshot = snapshotOf(book, calc)
  // A snapshot starts with no objects. They are added here, so this has to come before the
  // writing.
  expect(await drawPictures(snapshot.sheets[0], book, book.sheets()[0], calc)).toBe(true)
  // The way through JSON leaves only plain values, so the writer cannot lean on anything shared
  // with the workbook.
  return writeXlsx(JSON.parse(JSON.stringify(snapshot))).bytes
}

async function read(bytes: Uint8Array) {
  const { book, warnings } = await readXlsx(bytes)
  // Sorted from the lowest to the highest, so that results can be compared by index whatever the
  // ids are.
  return { objects: Object.values(book.sheets[0].objects ?? {}).sort((a, b) => a.z! - b.z!), warnings }
}

const back = async (...args: Parameters<typeof written>) => (await read(await written(...args))).objects

type Edit = (xml: string) => string | null
import { writeFileSync } from 'node:fs'
test('x', async () => {
 const list=[['Name','City','Amount'],['Ali','Aden',3],['Huda','Sanaa',5],['Omar','Taiz',8]]
 const cells:any=Object.fromEntries(list.flatMap((row,r)=>row.map((v,c)=>[key(r,c),{v}])))
 // Takes the place of Aden, so that one cell within the charts' range has a formula and a
 // worked-out result.
 cells[key(1,1)]={f:'=UPPER("aden")'}
 const f=await written([{...chart({type:'pie'}),anchor:{r:5,c:0,dx:0,dy:0}},{...chart({type:'doughnut'}),anchor:{r:17,c:0,dx:0,dy:0}}],{cells})
 writeFileSync('/tmp/sheet-rest/pie.xlsx',f)
 console.log(JSON.stringify(await read(f)), JSON.stringify((await readXlsx(f)).book.sheets[0].cells![key(1,1)]))
})
