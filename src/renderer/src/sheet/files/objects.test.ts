// Charts and pictures in XLSX files, written and read again; and objects from outside, cleaned.

import { describe, expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import { CHART_KINDS, OTHERWISE, PALETTES } from '../../drawing/charts'
import { type FileSeries, openArchive, readRelationships, writeArchive } from '../../office'
import { LYING_PHOTO } from '../../office/testing'
import { Calc } from '../calc'
import { key } from '../model/address'
import { loadBookData } from '../model/bookData'
import { shiftCells } from '../model/positions'
import type { BookProps, BookSheetData, ChartDef, SheetObject } from '../model/records'
import { Workbook } from '../model/workbook'
import { savedAfter } from '../testing/savedFiles'
import { drawPictures, readXlsx, snapshotOf, writeXlsx } from '.'
import { cleanBook } from './cleanBook'
import { chartPlace } from './xlsx/chartRange'
import { chartWarning, WARNINGS } from './xlsx/warnings'

/**
 * Most cases build a one-sheet workbook around the same small table, write it to bytes and compare
 * what the reader makes of them. `saved` does the writing, `written` keeps its bytes, `read` opens
 * them, and `back` chains the two for the objects alone. Where a case needs a file that the writer
 * would not produce, `edited` rewrites parts of a written one as text, so such cases depend on the
 * exact XML that the writer puts out. The tables for chartPlace and cleanBook call these directly,
 * without a file.
 */
const PNG =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg=='
/**
 * Rows and columns count from 0, so this is cell C9, entered by 5 px across and 7 px down. Cases
 * that change the width of column 2 count on this place.
 */
const BOX = { anchor: { r: 8, c: 2, dx: 5, dy: 7 }, w: 300, h: 200 }
const PICTURE: SheetObject = { kind: 'picture', src: PNG, ...BOX }

/**
 * Later cases rest on two odd values: B3 holds a text among numbers, which leaves a gap in its
 * series, and C4 is below zero.
 */
const SALES = [
  ['الشهر', 'أقلام', 'R&D'],
  ['يناير', 3, 4],
  ['فبراير', 'لا شيء', 6],
  ['مارس', 0.1, -2],
]
const cells = Object.fromEntries(SALES.flatMap((row, r) => row.map((v, c) => [key(r, c), { v }])))

const chart = (def: Partial<ChartDef> = {}): SheetObject => ({
  kind: 'chart',
  chart: { type: 'column', range: 'A1:C4', title: '', ...def },
  ...BOX,
})

async function saved(objects: SheetObject[], more: BookSheetData = {}, props?: BookProps) {
  const book = new Workbook(new Y.Doc())
  // Spreading the list makes an object with the keys 0, 1 and so on, as a sheet holds its objects
  // by key. `more` is spread last, so a case can replace the name or the cells as well as add
  // fields.
  const sheet = { name: 'Sales', cells, objects: { ...(objects as object) }, ...more }
  loadBookData(book, { sheets: [sheet], props }, 'seed')
  const calc = new Calc(book)
  const snapshot = snapshotOf(book, calc)
  expect(await drawPictures(snapshot.sheets[0], book, book.sheets()[0], calc)).toBe(true)
  // The copy through JSON leaves the writer nothing but plain data: a field that is undefined, for
  // example, is gone by then.
  return writeXlsx(JSON.parse(JSON.stringify(snapshot)))
}

const written = async (...args: Parameters<typeof saved>): Promise<Uint8Array> => (await saved(...args)).bytes

async function read(bytes: Uint8Array) {
  const { book, warnings, unseen = [], damaged = [] } = await readXlsx(bytes)
  // The objects are sorted by `z`, so a case can compare them by position. Warnings, unseen and
  // damaged parts go into one list; an empty one means that the reader had nothing at all to
  // report.
  return {
    objects: Object.values(book.sheets[0].objects ?? {}).sort((a, b) => a.z! - b.z!),
    warnings: [...warnings, ...unseen, ...damaged],
  }
}

const back = async (...args: Parameters<typeof written>) => (await read(await written(...args))).objects

type Edit = (xml: string) => string | null

/** The file with parts rewritten; null takes one out. */
function edited(bytes: Uint8Array, edits: Record<string, Edit>): Uint8Array {
  const archive = openArchive(bytes)
  // Only names that the archive already has are looked up, so an edit can change a part or take it
  // out but not add one. Parts without an edit are copied as bytes, which keeps pictures intact.
  return writeArchive(
    archive.names.flatMap(name => {
      const content = edits[name] ? edits[name](archive.text(name)!) : archive.bytes(name)!
      return content === null ? [] : [{ name, content }]
    }),
  )
}

const CHART = 'xl/charts/chart1.xml'
const DRAWING = 'xl/drawings/drawing1.xml'

describe('a chart', () => {
  // The cases come from the table of kinds itself, so a kind that gets `isWritten` joins them
  // without a change here.
  test.each(CHART_KINDS.flatMap(({ id, file }) => (file?.isWritten ? [id] : [])))(
    'of kind %s comes back with its range and titles',
    async type => {
      // A round chart shows one series and has no axes, so it gets two columns and no axis titles.
      // Its `labels` stay out as well, because a pie has its percentages unless it says otherwise.
      const isRound = type === 'pie' || type === 'doughnut'
      const def = {
        type,
        range: isRound ? "'Sales'!A1:B4" : "'Sales'!A1:C4",
        title: 'مبيعات <2026>',
        legend: 'top' as const,
        ...(!isRound && { labels: true }),
        ...(!isRound && { xTitle: 'س', yTitle: 'ص' }),
      }
      // The reader adds these parts, though the chart was written without them. Headings and
      // labels share the corner A1. The `z` of 1 in the comparison is the reader's too, as the
      // chart had none.
      const parts = { headings: "'Sales'!A1:C1", labels: "'Sales'!A1:A4", leftOut: '' }
      if (isRound) parts.headings = "'Sales'!A1:B1"
      expect(await back([chart(def)])).toEqual([{ kind: 'chart', chart: { ...def, parts }, ...BOX, z: 1 }])
    },
  )

  // Only the fields in the last column are compared. In the last case the colon and the slash each
  // become a space in the file, which with the space already there makes two after O'Brien, and
  // the apostrophe is doubled because the reference puts the name in quotes.
  test.each<[string, Partial<ChartDef>, BookSheetData, Partial<ChartDef>]>([
    ['rows as series', { byRow: true }, {}, { byRow: true, range: "'Sales'!A1:C4" }],
    ['no titles and no categories', { range: 'C2:C4' }, {}, { range: "'Sales'!C2:C4" }],
    ['one point', { range: 'A1:C2' }, {}, { range: "'Sales'!A1:C2" }],
    [
      'a series whose column is hidden',
      { visibleOnly: true },
      { cols: { 2: { hidden: true } } },
      { range: "'Sales'!A1:C4" },
    ],
    [
      'its cells where all of them are hidden',
      { visibleOnly: true },
      { rows: { 1: { hidden: true }, 2: { hidden: true }, 3: { hidden: true } } },
      { range: "'Sales'!A1:C4" },
    ],
    [
      'a sheet that the file names otherwise',
      {},
      { name: "O'Brien: 1/2" },
      { range: "'O''Brien  1 2'!A1:C4" },
    ],
  ])('keeps %s', async (_name, def, sheet, wanted) => {
    expect((await back([chart(def)], sheet))[0].chart).toMatchObject(wanted)
  })

  test.each(CHART_KINDS.flatMap(({ id, file }) => (file?.isWritten ? [id] : [])))(
    'of kind %s keeps its palette',
    async type => {
      const names = Object.keys(PALETTES)
      // One chart for each palette goes into a single file. The names must come back in the same
      // order, so a palette that slipped to a neighbouring chart would show.
      const { objects, warnings } = await read(await written(names.map(palette => chart({ type, palette }))))
      expect([objects.map(({ chart }) => chart!.palette), warnings]).toEqual([names, []])
    },
  )

  test.each(['column', 'pie'])('of kind %s keeps colours that no palette has', async type => {
    const colors = ['', '#ff0000']
    expect((await back([chart({ type, colors })]))[0].chart).toMatchObject({ colors: ['', '#ff0000'] })
  })

  test("whose series name the theme's accents by value has lost nothing", async () => {
    const file = await written([chart({ palette: 'green' })])
    // The edit puts two accents of the theme, as plain hex values, where the colours of the green
    // palette stood. The reader has to take that for the default look: no palette, and no warning
    // about colours it could not keep.
    const { objects, warnings } = await read(
      edited(file, { [CHART]: xml => xml.replaceAll('107C41', '4472C4').replaceAll('33A165', 'ED7D31') }),
    )
    expect([objects[0].chart!.palette, warnings]).toEqual([undefined, []])
  })

  // The colours of a theme are either a name or six accents in one text, and both forms have to
  // come back as they were given.
  test.each(['violet', '#4f81bd #c0504d #9bbb59 #8064a2 #4bacc6 #f79646'])(
    'without a palette keeps the colours of the theme %s',
    async colors => {
      const theme = { colors, fonts: 'default', effect: 'none' }
      const { book } = await readXlsx(await written([chart()], {}, { theme }))
      expect(book.props?.theme).toEqual(theme)
    },
  )

  test('keeps the percentages of a pie, or that it has none', async () => {
    // Percentages are the default of a pie, so the first one comes back without the field, and
    // only their absence is kept as false.
    const pies = await back([chart({ type: 'pie' }), chart({ type: 'pie', labels: false })])
    expect(pies.map(pie => pie.chart!.labels)).toEqual([undefined, false])
  })

  test.each([false, true])(
    'as a pie takes the amounts after a second line of names (by row: %s)',
    async byRow => {
      const list = [
        ['Name', 'City', 'Amount'],
        ['Ali', 'Aden', 3],
        ['Huda', 'Sanaa', 5],
      ]
      // Swapping the arguments of `key` turns the list on its side: the amounts lie in C2:C3, or
      // by row in B3:C3.
      const cells = Object.fromEntries(
        list.flatMap((row, r) => row.map((v, c) => [byRow ? key(c, r) : key(r, c), { v }])),
      )
      const def = { type: 'pie', range: "'Sales'!A1:C3", ...(byRow && { byRow }) }
      const file = await written([chart(def)], { cells })
      const values = openArchive(file)
        .text(CHART)!
        .match(/<c:val>.*?!(.*?)</)![1]
      expect(values).toBe(byRow ? '$B$3:$C$3' : '$C$2:$C$3')
      // The file refers to the names and the amounts but not to the cities between them, so the
      // range comes back as two areas that leave the middle line out.
      const range = byRow ? "'Sales'!A1:C1,'Sales'!A3:C3" : "'Sales'!A1:A3,'Sales'!C1:C3"
      expect((await read(file)).objects[0].chart).toMatchObject({ ...def, range })
    },
  )

  test('keeps its bounds, trend line and missing gridlines', async () => {
    const looks = { axisMin: -5, axisMax: 9, trendline: 'movavg', gridlines: false } as const
    for (const type of ['column', 'bar', 'scatter'])
      expect((await back([chart({ type, ...looks })]))[0].chart).toMatchObject(looks)
  })

  test.each(['stderr', 'percent', 'stdev'] as const)(
    'keeps its error bars of the kind %s',
    async errorBars => {
      for (const type of ['column', 'line', 'combo', 'scatter'])
        expect((await back([chart({ type, errorBars })]))[0].chart).toMatchObject({ type, errorBars })
    },
  )

  test('as a pie whose parts bear their names has these in its legend', async () => {
    const file = await written([chart({ type: 'pie', legend: 'none' })])
    // The edit turns on the names at the slices, while the file still has no legend. The reader
    // then gives the chart a legend at the bottom, so the names are not lost.
    const named = edited(file, { [CHART]: xml => xml.replace('showCatName val="0"', 'showCatName val="1"') })
    const legends = await Promise.all(
      [file, named].map(async each => (await read(each)).objects[0].chart!.legend),
    )
    expect(legends).toEqual(['none', 'bottom'])
  })

  test('takes its columns first, wherever the file has them', async () => {
    const file = await written([chart({ type: 'combo', range: 'A1:C4' })])
    const turned = edited(file, {
      [CHART]: xml => xml.replace(/(<c:barChart>.*<\/c:barChart>)(<c:lineChart>.*<\/c:lineChart>)/s, '$2$1'),
    })
    // Makes sure that the swap took place. If the pattern found nothing, both reads would be of
    // the same file and the next comparison would prove nothing.
    expect(turned).not.toEqual(file)
    expect((await read(turned)).objects[0].chart).toEqual((await read(file)).objects[0].chart)
  })

  test('has a line through its points where its file has one', async () => {
    const charts = [chart({ type: 'scatter', isJoined: true }), chart({ type: 'scatter' })]
    const { objects } = await read(await written(charts))
    expect(objects.map(object => object.chart!.isJoined)).toEqual([true, undefined])
  })

  test('has a trend line through those series alone that have one in its file', async () => {
    // `fitted` lists series by position from 0, so the first chart has its trend line through the
    // second series only. Where all series have one, the field comes back undefined and not as a
    // full list.
    const charts = [chart({ trendline: 'linear', fitted: [1] }), chart({ trendline: 'linear' })]
    const file = await written(charts)
    expect((await read(file)).objects.map(object => object.chart!.fitted)).toEqual([[1], undefined])
  })

  test('has smoothed lines where its file has them, in which way ever it says that', async () => {
    const file = await written([chart({ type: 'line', smooth: true }), chart({ type: 'line' })])
    const smooth = async (edits: Record<string, Edit>) =>
      (await read(edited(file, edits))).objects.map(object => object.chart!.smooth)
    expect(await smooth({})).toEqual([true, undefined])
    // Only the first chart's part loses its smooth elements; the second keeps its own and so stays
    // undefined throughout. For a part that says nothing, the AppVersion of the program decides:
    // with 16.0300 the line counts as smoothed, with 12.0000 as straight.
    const silent = { [CHART]: (xml: string) => xml.replace(/<c:smooth[^>]*>/g, '') }
    const madeIn = (version: string) => ({
      'docProps/app.xml': () => `<Properties><AppVersion>${version}</AppVersion></Properties>`,
    })
    expect(await smooth({ ...silent, ...madeIn('16.0300') })).toEqual([true, undefined])
    expect(await smooth({ ...silent, ...madeIn('12.0000') })).toEqual([undefined, undefined])
  })

  test('marks the values of a line that stand alone between gaps', async () => {
    const file = await written([chart({ type: 'line' })])
    // Column B holds 3, a text and 0.1. The gap at index 1 leaves the points 0 and 2 without a
    // neighbour to draw a line to, so they would be invisible without a marker. Column C has no
    // gap and adds no match.
    const marked = openArchive(file)
      .text(CHART)!
      .matchAll(/<c:dPt><c:idx val="(\d)"\/><c:marker>/g)
    expect([...marked].map(([, index]) => index)).toEqual(['0', '2'])
    expect((await read(file)).objects[0].chart).toMatchObject({ type: 'line' })
  })

  test('says that others draw a part below zero as a slice', async () => {
    const lost = async (range: string) => (await saved([chart({ type: 'pie', range })])).lost
    expect(await lost('A1:B4')).toEqual([])
    // Column C has -2 in it, while A1:B4 has nothing below zero. The stacked100 chart below covers
    // both columns and meets the same -2; the area chart reports the gap that the text in B3
    // leaves.
    expect(await lost('C1:C4')).toEqual([OTHERWISE.shares])
    expect((await saved([chart({ type: 'stacked100' })])).lost).toEqual([OTHERWISE.shares])
    expect((await saved([chart({ type: 'area' })])).lost).toEqual([OTHERWISE.gaps])
  })

  test('names a series whole where its group is written above another one', async () => {
    const rows = [
      [undefined, 2025, undefined],
      ['Plant', 'H1', 'H2'],
      ['Hamm', 1, 2],
      ['Soest', 3, 4],
      ['Unna', 5, 6],
    ]
    const table = rows.flatMap((row, r) => row.map((v, c) => [key(r, c), { v }] as const))
    const parts = { headings: 'A1:C2', labels: 'A1:A5', leftOut: '' }
    const file = await written([chart({ range: 'A1:C5', parts })], { cells: Object.fromEntries(table) })
    // The 2025 stands in B1 alone but counts for H2 as well. The cells C1:C2 would give no more
    // than H2, so the second name is written out as text and comes back as the text of its series.
    // The first series needs no such text.
    expect(openArchive(file).text(CHART)).toContain('<c:tx><c:v>2025 H2</c:v></c:tx>')
    const again = (await read(file)).objects[0].chart
    expect(again?.series?.map(({ text }) => text)).toEqual([undefined, '2025 H2'])
  })

  test('says that others draw a text between numbers as 0, where that is seen', async () => {
    const column = ['Heat', 5, 'n.d.', 7]
    const cells = Object.fromEntries(column.map((v, r) => [key(r, 0), { v }]))
    const lost = async (type: string) => (await saved([chart({ type, range: 'A1:A4' })], { cells })).lost
    // A line would visibly drop to 0 at the text. A column of the value 0 has no height and looks
    // just like a gap, so there is nothing to report for it.
    expect([await lost('line'), await lost('column')]).toEqual([[OTHERWISE.texts], []])
  })

  test('says that others draw standard deviations elsewhere, where there are any', async () => {
    const lost = async (type: string, errorBars: ChartDef['errorBars']) =>
      (await saved([chart({ type, range: 'A1:B4', errorBars })])).lost
    // The bar chart is given the same setting as the first but reports nothing, and standard
    // errors are no loss either: the list names standard deviations on columns alone.
    expect([
      await lost('column', 'stdev'),
      await lost('column', 'stderr'),
      await lost('bar', 'stdev'),
    ]).toEqual([[OTHERWISE.deviations], [], []])
  })

  test('begins a plan on its days, and comes back without a fixed beginning', async () => {
    const day = (v: number) => ({ v, s: { fmt: 'd/m/yyyy' } })
    const rows = [
      [{ v: 'Task' }, { v: 'Start' }, { v: 'Days' }],
      [{ v: 'Dig' }, day(46000), { v: 5 }],
      [{ v: 'Build' }, day(46004), { v: 9 }],
    ]
    const plan = Object.fromEntries(rows.flatMap((row, r) => row.map((cell, c) => [key(r, c), cell])))
    // Each bar starts at its day in column B and is as long as its days in column C. The file has
    // this as a stack whose first series is not filled, on an axis that begins at the earliest
    // day, 46000.
    const parts = { headings: 'A1:C1', labels: 'A1:A3', leftOut: 'B1:B3', starts: 'B1:B3' }
    const file = await written([chart({ type: 'stackedBar', range: 'A1:C3', parts })], { cells: plan })
    expect(openArchive(file).text(CHART)).toMatch(/<c:spPr><a:noFill\/>.*<c:min val="46000"\/>/)
    const other = edited(file, {
      [CHART]: xml =>
        xml
          .replace(/<c:formatCode>[^<]*/g, '<c:formatCode>General')
          .replace(/(formatCode="d\/m\/yyyy" sourceLinked=)"1"/, '$1"0"'),
    })
    // Some programs say the format of the cells at the axis alone.
    for (const bytes of [file, other]) {
      const { objects, warnings } = await read(bytes)
      const again = objects[0].chart
      // The lower bound in the file follows from the start days, so it must not come back as
      // `axisMin`. As a fixed bound it would stay where it is when the days change.
      expect([again?.type, again?.range, again?.axisMin]).toEqual(['stackedBar', "'Sales'!A1:C3", undefined])
      expect(warnings).toEqual([])
      // The file's axis has its first day, and goes along when that changes.
      const begins = async (v: number) => {
        // Cell 1, 1 is B2, the start of the first task, and each call sets out from the same
        // bytes. 45900 becomes the earliest day and moves the bound; 46000 is the value already
        // there and leaves it.
        const { after, isOriginal } = await savedAfter(bytes, (book, sheet) =>
          book.setCell(sheet, 1, 1, day(v)),
        )
        return [isOriginal, /<c:min val="(\d+)"/.exec(after.text(CHART)!)?.[1]]
      }
      expect([await begins(45900), await begins(46000)]).toEqual([
        [true, '45900'],
        [true, '46000'],
      ])
    }
  })

  // A bound at zero is written where columns or areas have values of one sign that lie close
  // together: 66.4, 64.3 and 66.1 span only 2.1, so an automatic axis could begin just below them.
  // With 6.4 among them the span is 60, with -64.3 they lie on both sides of zero, and a line need
  // not stand on zero, so these get no bound.
  test.each([
    ['column', [66.4, 64.3, 66.1], '<c:min val="0"/>'],
    ['area', [-66.4, -64.3, -66.1], '<c:max val="0"/>'],
    ['stacked', [66.4, 64.3, 66.1], '<c:min val="0"/>'],
    ['column', [66.4, 6.4, 66.1], ''],
    ['column', [66.4, -64.3, 66.1], ''],
    ['line', [66.4, 64.3, 66.1], ''],
  ])(
    'of kind %s over %j stands on zero elsewhere too, and comes back with an axis of its own',
    async (type, values, bound) => {
      // Column A gets the names n0 to n3, and column B the heading Average above the three values,
      // which together fill A1:B4.
      const cells = Object.fromEntries(
        [['Average', ...values]].flat().flatMap((v, r) => [
          [key(r, 0), { v: `n${r}` }],
          [key(r, 1), { v }],
        ]),
      )
      const file = await written([chart({ type, range: 'A1:B4' })], { cells })
      // Takes everything between the orientation and the end of the scaling, where the bounds have
      // their place, so an empty match proves that the value axis has neither a min nor a max.
      const [, found] = /<c:valAx>.*?<c:orientation val="minMax"\/>(.*?)<\/c:scaling>/.exec(
        openArchive(file).text(CHART)!,
      )!
      const [{ chart: again }] = (await read(file)).objects
      expect([found, again?.type, again?.axisMin, again?.axisMax]).toEqual([
        bound,
        type,
        undefined,
        undefined,
      ])
    },
  )

  // The first list is what the file is written with, and the later ones are set in turn. A bound
  // of 0 may stay when the values no longer call for it, as with 66.4, 20 and 66.1, but it must go
  // once a value lies beyond it: a min of 0 would cut off a column of -5.
  const CLOSE = [66.4, 64.3, 66.1]
  // biome-ignore format: a case on a line
  test.each([
    ['closer', [CLOSE, [66.4, 60, 66.1]], '<c:min val="0"/>'],
    ['further apart', [CLOSE, [66.4, 20, 66.1]], '<c:min val="0"/>'],
    ['below it', [CLOSE, [66.4, -5, 66.1]], ''],
    ['further apart and then below it', [CLOSE, [66.4, 20], [66.4, -5]], ''],
    ['above it', [CLOSE.map(v => -v), [5, 8, 1]], ''],
  ])('that stands on zero has no fixed bound there, also once its values are %s', async (_name, [first, ...steps], bound) => {
    const cells = Object.fromEntries(first.map((v, r) => [key(r, 0), { v }]))
    let file = await written([chart({ type: 'column', range: 'A1:A3' })], { cells })
    for (const values of steps) {
      const saved = await savedAfter(file, (book, sheet) => {
        // A list of two values leaves the third cell at 66.1.
        for (const [r, v] of values.entries()) book.setCell(sheet, r, 0, { v })
      })
      expect(saved.isOriginal).toBe(true)
      // The next step opens the file just saved, so a bound that one save leaves behind has to be
      // dealt with by the next.
      file = saved.bytes
    }
    const [{ chart: again }] = (await read(file)).objects
    // Collects the bounds of all axes of the chart, so one that was left on another axis or
    // written twice would also make the joined text differ.
    const found = openArchive(file).text(CHART)!.match(/<c:m(?:in|ax) [^>]*>/g) ?? []
    expect([found.join(''), again?.axisMin, again?.axisMax]).toEqual([bound, undefined, undefined])
  })

  test('is written with gaps, bounds, a trend line and the theme that colours it', async () => {
    const def = { type: 'bar', axisMin: -5, axisMax: 9, trendline: 'poly2', xTitle: 'ريال' } as const
    const archive = openArchive(await written([chart(def)]))
    const xml = archive.text(CHART)
    // The text in B3 keeps its place in the series: the count stays 3 and only index 1 is left
    // out. Without that, 0.1 would move up to the second category.
    expect(xml).toContain('<c:ptCount val="3"/><c:pt idx="0"><c:v>3</c:v></c:pt><c:pt idx="2"><c:v>0.1</c:v>')
    expect(xml).toContain('<c:trendlineType val="poly"/><c:order val="2"/>')
    // The format wants max before min. The bars lie on their side, so the axis with these bounds
    // is at the bottom, and `xTitle` belongs to it.
    expect(xml).toMatch(/<c:max val="9"\/><c:min val="-5"\/>.*<c:axPos val="b"\/>.*ريال/)
    expect(archive.text('xl/theme/theme1.xml')).toContain('accent1')
  })
})

/**
 * A name that begins with a double quote is typed text, so "Plan with its opening quote gives the
 * point Plan. Other texts are references to cells, and an empty one leaves that part of the series
 * out.
 */
const series = (name: string, categories: string, values: string, sizes = ''): FileSeries => {
  const source = (cells: string) => (cells ? { cells, points: [] } : undefined)
  return {
    name: name.startsWith('"') ? { points: [name.slice(1)] } : source(name),
    categories: source(categories),
    values: source(values)!,
    sizes: source(sizes),
    isJoined: true,
    points: [],
  }
}

/**
 * Only lower-case names are known here, while the cases write S! and T!. The lookup therefore has
 * to ignore case, and the range still shows the sheet as the reference spells it.
 */
const KNOWN = {
  hasSheet: (name: string) => name === 's' || name === 't',
  hasName: (name: string) => name === 'sales',
}

// biome-ignore format: a case on a line
test.each<[string, FileSeries[], string, string | null]>([
  ['a block', [series('B1', 'A2:A5', 'B2:B5'), series('C1', 'A2:A5', 'C2:C5')], 'column', 'A1:C5 headings A1:C1 labels A1:A5'],
  ['a block by rows', [series('A2', 'B1:D1', 'B2:D2'), series('A3', 'B1:D1', 'B3:D3')], 'column', 'A1:D3 by row headings A1:D1 labels A1:A3'],
  ['a row without names', [series('', '', 'S!$B$2:$E$2')], 'line', "'S'!B2:E2 by row"],
  ['single cells under each other', [series('A2', 'B1', 'B2'), series('A3', 'B1', 'B3')], 'column', 'A1:B3 by row headings A1:B1 labels A1:A3'],
  ['columns apart', [series('D1', 'A2:A5', 'D2:D5')], 'column', 'A1:A5,D1:D5 headings A1:D1 labels A1:A5'],
  ['categories in two levels', [series('C1', 'A2:B5', 'C2:C5')], 'column', 'A1:C5 headings A1:C1 labels A1:B5'],
  ['x after y as cells of their own', [series('', 'B2:B5', 'A2:A5')], 'scatter', 'A2:A5 1 series'],
  ['series in another order', [series('', '', 'C2:C5'), series('', '', 'B2:B5')], 'column', 'C2:C5,B2:B5 2 series'],
  ['series of several lengths', [series('', '', 'B2:B5'), series('', '', 'C2:C9')], 'column', 'B2:B5,C2:C9 2 series'],
  ['a typed name', [series('"Plan', '', 'B2:B5')], 'column', 'B2:B5 1 series'],
  ['bubbles with their sizes', [series('', 'A2:A5', 'B2:B5', 'C2:C5')], 'bubble', 'B2:B5 1 series'],
  ['two sheets', [series('', 'T!A2:A5', 'S!B2:B5')], 'column', "'S'!B2:B5 1 series"],
  ['a defined name', [series('', '', '[0]!sales')], 'column', 'sales 1 series'],
  ['several areas', [series('', '', '(S!$B$2,S!$B$5)')], 'column', "'S'!B2,'S'!B5 1 series"],
  ['nothing of another workbook', [series('', '', '[1]S!B2:B5')], 'column', null],
  ['no chart without series', [], 'column', null],
])('a file chart takes %s', (_name, found, type, wanted) => {
  // In the first case the names in B1 and C1, the categories in A2:A5 and the values in B2:C5 make
  // the block A1:C5. The corner A1 is in none of the references, but it completes the block and
  // belongs to both the headings and the labels.
  const place = chartPlace(found, type, KNOWN)
  const { range, byRow, parts, series: own } = place ?? {}
  // Where range, headings and labels cannot say everything, as with a typed name or the sizes of
  // bubbles, the place carries its own series; only their number is compared.
  const words = [
    range,
    byRow && 'by row',
    parts?.headings && `headings ${parts.headings}`,
    parts?.labels && `labels ${parts.labels}`,
    own && `${own.length} series`,
  ]
  // A place of null stays null. Its words alone would join to an empty text, which could not be
  // told from a place without any details.
  expect(place && words.filter(Boolean).join(' ')).toBe(wanted)
})

describe('objects', () => {
  test('come back in their stacking order, with what was hidden, turned and flipped', async () => {
    const top: SheetObject = { ...PICTURE, rot: 270, flipH: true, name: 'شعار', alt: 'دائرة' }
    // The list is deliberately not in stacking order. What comes back is numbered anew from 1, so
    // `z` 2, 4 and 9 become 1, 2 and 3, and the slicer is not among the objects.
    const objects = await back([
      { ...top, z: 9 },
      { ...chart(), z: 4, hidden: true },
      { ...PICTURE, z: 2, rot: 180, flipV: true, hidden: true },
      { kind: 'slicer', filter: { table: 'T', col: 0 }, ...BOX },
    ])
    expect(objects).toEqual([
      { ...PICTURE, z: 1, rot: 180, flipV: true, hidden: true },
      { ...chart(), chart: expect.anything(), z: 2, hidden: true },
      { ...top, z: 3 },
    ])
  })

  test('keep their place when their column has become narrower than their offset', async () => {
    // Column C is now 4 px wide but the offset is 5, so the anchor moves on to column D with the
    // remaining 1 px. The object stays at the same point of the sheet.
    const [{ anchor }] = await back([PICTURE], { cols: { 2: { w: 4 } } })
    expect(anchor).toEqual({ r: 8, c: 3, dx: 1, dy: 7 })
  })

  test('show only what a crop keeps', async () => {
    // The crop takes a quarter off the left and right and half off the top. What is left fills 300
    // by 200 px, so the whole picture measures 300 / 0.5 = 600 by 200 / 0.5 = 400, and the view
    // begins at 0.25 × 600 = 150 and 0.5 × 400 = 200.
    const crop: Edit = xml => xml.replace('<a:stretch', '<a:srcRect l="25000" r="25000" t="50000"/>$&')
    const [{ src }] = (await read(edited(await written([PICTURE]), { [DRAWING]: crop }))).objects
    expect(decodeURIComponent(src!)).toMatch(/viewBox="150 200 300 200".*<image width="600" height="400"/)
    expect(decodeURIComponent(src!)).toContain(PNG)
  })

  test('stand as the file turns them, also photographs whose px lie on their side', async () => {
    const turns: Partial<SheetObject>[] = [{ rot: 90 }, { rot: 180 }, { rot: 90, flipH: true }]
    const { names, bytes } = openArchive(await written(turns.map(turn => ({ ...PICTURE, ...turn }))))
    const contentOf = (name: string) => (name.includes('/media/') ? LYING_PHOTO : bytes(name)!)
    const { objects } = await read(writeArchive(names.map(name => ({ name, content: contentOf(name) }))))
    const found = objects.map(({ rot = 0, w, h }) => [rot, w, h])
    // The photograph brings a quarter turn of its own, which comes off the turn in the file: 90
    // gives 0 and 180 gives 90. A flip mirrors the direction, so there the quarter is added and 90
    // gives 180. Width and height change places in all three.
    expect(found).toEqual([0, 90, 180].map(rot => [rot, PICTURE.h, PICTURE.w]))
  })

  const placedBy =
    (place: string): Edit =>
    xml =>
      xml.replace(/<xdr:from>.*?<xdr:ext [^>]*>/, place)
  // An offset of 9525 EMU is 1 px, and the row has no offset at all. The elements are written
  // without the xdr prefix, so the reader has to find them by their local names.
  const corner = (name: string, c: number, r: number) =>
    `<${name}><col>${c}</col><colOff>9525</colOff><row>${r}</row></${name}>`

  // The wanted numbers are row, column, `dx`, width and height. Corners far outside are held to
  // the first cell and to 100,000 px, and a height of 1 px is raised to 16.
  test.each([
    ['two corners', corner('from', 1, 1) + corner('to', 4, 3), [1, 1, 1, 172, 44]],
    ['no size', corner('from', 1, 1), [1, 1, 1, 200, 150]],
    ['corners far outside', corner('from', -4, -4) + corner('to', 9e15, 9e15), [0, 0, 1, 100_000, 100_000]],
    ['a position', '<pos x="762000" y="209550"/><ext cx="952500" cy="9525"/>', [1, 1, 8, 100, 16]],
  ])('are placed by %s', async (_name, place, wanted) => {
    // Other columns are 72 px wide and rows 22 px high. From column 1 to column 4 that makes 72 +
    // 100 + 0 = 172, as the hidden column takes no room, and two rows make 44. The position x is
    // 762000 / 9525 = 80 px, which is 8 px into column 1.
    const file = await written([PICTURE], { cols: { 2: { w: 100 }, 3: { w: 40, hidden: true } } })
    const [{ anchor, w, h }] = (await read(edited(file, { [DRAWING]: placedBy(place) }))).objects
    expect([anchor.r, anchor.c, anchor.dx, w, h]).toEqual(wanted)
  })

  const { someCharts, somePictures, missingParts } = WARNINGS
  const grouped: Edit = xml => xml.replace(/<xdr:pic>.*<\/xdr:pic>/, '<xdr:grpSp>$&</xdr:grpSp>')

  // The chart is the second object of the drawing, after the picture, and the warnings call it
  // Chart 2. Cutting a part off after 400 characters leaves XML that does not parse.
  test.each<[string, Record<string, Edit>, string[], string[]]>([
    ['a broken chart part', { [CHART]: xml => xml.slice(0, 400) }, ['picture'], [someCharts]],
    ['a missing one', { [CHART]: () => null }, ['picture'], [someCharts, missingParts]],
    [
      'a surface',
      { [CHART]: xml => xml.replaceAll('barChart', 'surfaceChart') },
      ['picture'],
      [chartWarning('kind', 'Chart 2')],
    ],
    [
      'cells of another workbook',
      { [CHART]: xml => xml.replaceAll("'Sales'!", '[1]Sales!') },
      ['picture'],
      [chartWarning('otherBook', 'Chart 2')],
    ],
    [
      'looks of a chart',
      {
        // The value axis is doubled only after it has been reversed and made logarithmic, so the
        // copy has both faults and is itself the second axis. The wanted warnings are compared in
        // order, and each is expected once although two axes have the fault.
        [CHART]: xml =>
          xml
            .replace(/(<c:valAx>.*<c:orientation val=")minMax/s, '$1maxMin')
            .replace(/(<c:valAx>.*<c:scaling>)/s, '$1<c:logBase val="10"/>')
            .replace(/<c:valAx>.*<\/c:valAx>/s, '$&$&')
            .replace(
              '<c:cat>',
              '<c:trendline><c:trendlineType val="poly"/><c:order val="3"/><c:dispEq val="1"/></c:trendline><c:errBars><c:errValType val="cust"/></c:errBars>$&',
            )
            .replace(/formatCode="General" sourceLinked="1"/, 'formatCode="0 €" sourceLinked="0"')
            .replace('<c:invertIfNegative', '<c:spPr><a:ln><a:prstDash val="dash"/></a:ln></c:spPr>$&'),
      },
      ['picture', 'chart'],
      (
        [
          'secondAxis',
          'dashes',
          'axisFormat',
          'logAxis',
          'reversedAxis',
          'trendline',
          'equation',
          'errorBars',
        ] as const
      ).map(fault => chartWarning(fault, 'Chart 2')),
    ],
    ['a picture that no page shows', { 'xl/media/image1.png': () => '\x01 EMF' }, ['chart'], [somePictures]],
    ['a picture in a group', { [DRAWING]: grouped }, ['chart'], [somePictures]],
    ['a broken drawing', { [DRAWING]: xml => xml.slice(0, 400) }, [], [missingParts]],
  ])('are named when they are left out: %s', async (_name, edits, kinds, wanted) => {
    const warn = vi.spyOn(console, 'warn').mockReturnValue()
    const { objects, warnings } = await read(edited(await written([PICTURE, chart()]), edits))
    // Restored before the checks, so a check that fails does not leave console.warn silenced for
    // later tests.
    warn.mockRestore()
    expect(objects.map(({ kind }) => kind)).toEqual(kinds)
    expect(warnings).toEqual(wanted)
  })
})

// The kind "constructor" is a name that plain objects inherit, so looking it up in a table of
// kinds could seem to succeed. In the mended picture, a number out of range moves to the nearest
// limit, with 16,383 as the last column, a value of the wrong type gives way to a default or is
// dropped, and -90 degrees become 270.
test.each<[string, unknown, SheetObject | undefined]>([
  ['drops a picture from the network', { ...PICTURE, src: 'https://example.com/a.png' }, undefined],
  ['drops an unknown kind', { ...PICTURE, kind: 'constructor' }, undefined],
  ['drops ink that is markup', { ...BOX, kind: 'ink', spec: { points: ['"/>'] } }, undefined],
  [
    'mends place, size and turn',
    { ...PICTURE, anchor: { r: -3, c: 1e9, dx: '4' }, w: null, h: -1, z: 'top', rot: -90 },
    { ...PICTURE, anchor: { r: 0, c: 16_383, dx: 0, dy: 0 }, w: 200, h: 1, rot: 270 },
  ],
  ["mends a chart's fields", chart({ title: 7, axisMax: '9', legend: 'left' } as never), chart()],
])('cleanBook %s', (_name, object, wanted) => {
  expect(cleanBook({ sheets: [{ objects: { a: object } }] })!.sheets[0].objects?.a).toEqual(wanted)
})

// The first case has no size of its own, so the corners must yield it: ten rows of 20 px are 200,
// and 5 px in C to 35 px in F are 300. In the second the last column is one less, which would be
// 90 px too narrow, so the stated size has to win.
test.each([
  ['', 5, '<a:ext cx="0" cy="0"/>'],
  // Its columns are wider there.
  [', and its size, which it says itself', 4, `<a:ext cx="${300 * 9525}" cy="${200 * 9525}"/>`],
])(
  'an object of a right-to-left sheet keeps its place when LibreOffice has saved the file%s',
  async (_what, last, size) => {
    // The offsets come negated and at the opposite corner: the start carries the 35 px of the end,
    // and the end the 5 px of the start. The reader has to swap them back to find the place.
    const corner = (name: string, c: number, px: number, r: number) =>
      `<xdr:${name}><xdr:col>${c}</xdr:col><xdr:colOff>${px * 9525}</xdr:colOff><xdr:row>${r}</xdr:row><xdr:rowOff>${7 * 9525}</xdr:rowOff></xdr:${name}>`
    // From 5 px in column C to 35 px in column F.
    const anchor = `<xdr:twoCellAnchor editAs="oneCell">${corner('from', 2, -35, 8)}${corner('to', last, -5, 18)}`
    const file = edited(await written([chart()], { rtl: true, colW: 90, rowH: 20 }), {
      [DRAWING]: xml =>
        xml
          .replace(/<xdr:oneCellAnchor>.*?<xdr:ext [^>]*>/, anchor)
          .replace('<a:ext cx="0" cy="0"/>', size)
          .replace('</xdr:oneCellAnchor>', '</xdr:twoCellAnchor>'),
    })
    expect((await read(file)).objects).toMatchObject([BOX])
  },
)

test('a shape that is not drawn here goes back to its cells, with what it leads to, and stays so', async () => {
  const corner = (name: string, r: number, c: number) =>
    `<xdr:${name}><xdr:col>${c}</xdr:col><xdr:colOff>9</xdr:colOff><xdr:row>${r}</xdr:row><xdr:rowOff>9</xdr:rowOff></xdr:${name}>`
  // The shape leads to other things in four ways: a macro, a linked cell, a hyperlink through the
  // relationship "home", and a fill that shares rId1 with the picture.
  const shape =
    `<xdr:twoCellAnchor>${corner('from', 2, 1)}${corner('to', 4, 3)}<xdr:sp macro="Go" textlink="$A$1">` +
    '<xdr:nvSpPr><xdr:cNvPr id="2" name="Note"><a:hlinkClick r:id="home"/></xdr:cNvPr><xdr:cNvSpPr/></xdr:nvSpPr>' +
    '<xdr:spPr><a:blipFill><a:blip r:embed="rId1"/></a:blipFill></xdr:spPr>' +
    '<xdr:txBody><a:bodyPr/><a:p><a:r><a:t>ملاحظة</a:t></a:r></a:p></xdr:txBody></xdr:sp><xdr:clientData/></xdr:twoCellAnchor>'
  const first = edited(await written([PICTURE, chart()]), {
    // The shape goes in after the first anchor, so it lies above the picture and below the chart.
    // A function as replacement inserts the text literally, whatever a $ in it might mean to
    // `replace`.
    [DRAWING]: xml => xml.replace('</xdr:oneCellAnchor>', end => end + shape),
    'xl/drawings/_rels/drawing1.xml.rels': xml =>
      xml.replace('</Relationships>', '<Relationship Id="home" Type="x/hyperlink" Target="#Sales!A1"/>$&'),
  })
  let bytes = first
  // Each round opens the file of the one before and inserts a row above, so the range moves down
  // by one every time: the top is 2, then 3, then 4. Repeating it shows that nothing wears away or
  // doubles over several saves.
  for (let round = 1; round <= 3; round++) {
    const opened = await readXlsx(bytes)
    expect([opened.warnings, opened.unseen, opened.book.sheets[0].fileShapes]).toEqual([
      [],
      [WARNINGS.shapes],
      [
        {
          range: { top: 1 + round, left: 1, bottom: 3 + round, right: 3 },
          part: DRAWING,
          index: 0,
          above: 1,
        },
      ],
    ])
    const book = new Workbook(new Y.Doc())
    // The record of the shape has to get through cleanBook and into a new document, because the
    // writer finds its place from there.
    loadBookData(book, cleanBook(opened.book)!, 'seed')
    const sheet = book.sheets()[0]
    shiftCells(book, sheet, 'rows', 0, 1)
    const calc = new Calc(book)
    const snapshot = snapshotOf(book, calc)
    await drawPictures(snapshot.sheets[0], book, sheet, calc)
    const file = writeXlsx(JSON.parse(JSON.stringify(snapshot)), 'xlsx', opened.carried)
    expect(file.lost).toEqual([])
    // The book knows only where the shape lies, while its content is in `carried`. Written without
    // that, the same snapshot has to report the shape as lost.
    expect(writeXlsx(JSON.parse(JSON.stringify(snapshot))).lost).toEqual([WARNINGS.shapes])
    bytes = file.bytes
    const archive = openArchive(bytes)
    const drawing = archive.text(DRAWING)!
    expect(drawing.match(/<xdr:(?:pic|sp|graphicFrame)\b/g)).toEqual([
      '<xdr:pic',
      '<xdr:sp',
      '<xdr:graphicFrame',
    ])
    expect(drawing).toContain('<xdr:sp macro="" textlink="">')
    // The relationships may be numbered anew on writing, so the ids are taken from the new drawing
    // and followed to their targets instead of being compared with "home" and rId1.
    const targets = readRelationships(archive, DRAWING)
    const [, link] = /hlinkClick r:id="(\w+)"/.exec(drawing)!
    const [, fill] = /<a:blipFill><a:blip r:embed="(\w+)"/.exec(drawing)!
    expect(targets.get(link)?.target).toContain('#Sales!A1')
    expect(archive.bytes(targets.get(fill)!.target)).toEqual(openArchive(first).bytes('xl/media/image1.png'))
  }
})
