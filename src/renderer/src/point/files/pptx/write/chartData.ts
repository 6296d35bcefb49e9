// The values of a chart, and the small workbook in which other programs edit them.

import { heldBounds, isRound, pageKind, readChartLook } from '../../../../drawing/charts'
import { type ChartSpec, drawingOf, listOf, numberOf, textOf } from '../../../../drawing/spec'
import { escapeXml, PACKAGE_ROOT, PackageWriter, RELATIONSHIP_TYPES, tag } from '../../../../office'
import type { SlideElement } from '../../../model'
import { OFFICE_TYPE } from './namespaces'

export const SHEET = 'Sheet1'
export const WORKBOOK_TYPE = `${OFFICE_TYPE}.spreadsheetml.sheet`

const MAIN = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main'
const MOST_SERIES = 25 // their columns have one letter; far more than are drawn

/** Column A holds the categories. */
export const columnLetter = (index: number): string => String.fromCharCode(65 + index)

const numberIn = (value: unknown): number | null => {
  const number = numberOf(value, Number.NaN)
  return Number.isNaN(number) ? null : number
}

/** With one value for each category. Nothing for a picture that is no chart, or one without series. */
export function chartOf(el: SlideElement): ChartSpec | undefined {
  const spec = drawingOf(el)
  if (spec?.kind !== 'chart') return undefined
  const listed = listOf(spec.series).slice(0, MOST_SERIES) as ChartSpec['series']
  if (!listed.length) return undefined
  const named = listOf(spec.categories).map(textOf)
  const categories = named.length ? named : listOf(listed[0]?.values).map(() => '')
  const series = listed.map(one => {
    const values = listOf(one?.values)
    return { name: textOf(one?.name), values: categories.map((_name, i) => numberIn(values[i])) }
  })
  const { id, needs } = pageKind(textOf(spec.type))
  // Points are written as lines over their names.
  const type = needs.leading === 'x' ? 'line' : id
  const chart = { kind: 'chart', type, title: textOf(spec.title) } as const
  const look = readChartLook(spec.look)
  if (look) return { ...chart, categories, series, look: { ...look, ...heldBounds(type, series, look) } }
  if (!isRound(chart.type)) return { ...chart, categories, series }
  // As it is drawn: the largest sector first.
  const order = categories
    .map((_name, i) => i)
    .sort((a, b) => (series[0].values[b] ?? 0) - (series[0].values[a] ?? 0))
  return {
    ...chart,
    categories: order.map(i => categories[i]),
    series: series.map(({ name, values }) => ({ name, values: order.map(i => values[i]) })),
  }
}

function rowXml(cells: (string | number | null)[], index: number): string {
  const cellXml = (value: string | number | null, column: number) => {
    if (value === null) return ''
    const r = `${columnLetter(column)}${index + 1}`
    return typeof value === 'number'
      ? tag('c', { r }, `<v>${value}</v>`)
      : tag('c', { r, t: 'inlineStr' }, `<is><t xml:space="preserve">${escapeXml(value)}</t></is>`)
  }
  return tag('row', { r: index + 1 }, cells.map(cellXml).join(''))
}

export function workbookOf({ categories, series }: ChartSpec): Uint8Array {
  const rows = [
    ['', ...series.map(({ name }) => name)],
    ...categories.map((name, i) => [name, ...series.map(({ values }) => values[i])]),
  ]
  const writer = new PackageWriter()
  const id = writer.relate('xl/workbook.xml', 'worksheet', 'worksheets/sheet1.xml')
  const sheets = tag('sheets', {}, tag('sheet', { name: SHEET, sheetId: 1, 'r:id': id }))
  writer.addXml(
    'xl/workbook.xml',
    tag('workbook', { xmlns: MAIN, 'xmlns:r': RELATIONSHIP_TYPES }, sheets),
    `${WORKBOOK_TYPE}.main+xml`,
  )
  writer.addXml(
    'xl/worksheets/sheet1.xml',
    tag('worksheet', { xmlns: MAIN }, tag('sheetData', {}, rows.map(rowXml).join(''))),
    `${OFFICE_TYPE}.spreadsheetml.worksheet+xml`,
  )
  writer.relate(PACKAGE_ROOT, 'officeDocument', 'xl/workbook.xml')
  return writer.finish()
}
