// Label sheets: a table without lines whose cells are the labels, centred on the paper.
import { english } from '../../../i18n'
import type { DocLayout } from '../../pageLayout/model/settings'
import type { DocumentJson, NodeJson } from '../../schema/json'
import type { FieldMatch, RecipientRecord } from './addressBlock'
import { BARE_PAGE, linesOf, PX_PER_MM, paragraphOf, recordLines, type Stationery } from './stationery'

export const PAGE_MM = { A4: { w: 210, h: 297 }, Letter: { w: 215.9, h: 279.4 } }

export interface LabelPreset {
  label: string
  page: keyof typeof PAGE_MM
  columns: number
  rows: number
  /** From the start of one label to the start of the next. */
  widthMm: number
  heightMm: number
}

/** Counted from 0. */
export interface LabelPlace {
  row: number
  column: number
}

const preset = (
  label: string,
  page: LabelPreset['page'],
  ...[columns, rows, widthMm, heightMm]: number[]
): LabelPreset => ({ label, page, columns, rows, widthMm, heightMm })

export const LABEL_PRESETS: readonly LabelPreset[] = [
  preset('A4: ملصقان في الصف، 5 صفوف (99 × 56 مم)', 'A4', 2, 5, 99, 56),
  preset('A4: ملصقان في الصف، 7 صفوف (99 × 40 مم)', 'A4', 2, 7, 99, 40),
  preset('A4: 3 ملصقات في الصف، 7 صفوف (70 × 40 مم)', 'A4', 3, 7, 70, 40),
  preset('Avery L7160: 3 × 7 (63.5 × 38.1 مم)', 'A4', 3, 7, 66, 38.1),
  preset('Avery L7161: 3 × 6 (63.5 × 46.6 مم)', 'A4', 3, 6, 66, 46.6),
  preset('Avery L7159: 3 × 8 (63.5 × 33.9 مم)', 'A4', 3, 8, 66, 33.9),
  preset('Avery L7163: 2 × 7 (99.1 × 38.1 مم)', 'A4', 2, 7, 101.6, 38.1),
  preset('Avery L7162: 2 × 8 (99.1 × 33.9 مم)', 'A4', 2, 8, 101.6, 33.9),
  preset('Avery L7165: 2 × 4 (99.1 × 67.7 مم)', 'A4', 2, 4, 101.6, 67.7),
  preset('Avery L7166: 2 × 3 (99.1 × 93.1 مم)', 'A4', 2, 3, 101.6, 93.1),
  preset('Avery L7651: 5 × 13 (38.1 × 21.2 مم)', 'A4', 5, 13, 40.6, 21.2),
  preset('Avery 5160: Letter، 3 × 10 (66.7 × 25.4 مم)', 'Letter', 3, 10, 69.9, 25.4),
  preset('Avery 5163: Letter، 2 × 5 (101.6 × 50.8 مم)', 'Letter', 2, 5, 104.8, 50.8),
]

/** From the top margin to a sheet's first row, in px. `table/table.css` draws it. */
const SHEET_LEAD = 14
const FREE_HEIGHT = 10 // mm
const ROUNDING = 1e-6

const NEXT_RECORD: NodeJson = { type: 'mergeRule', attrs: { kind: 'next' } }

export function fitsSheet({ page, columns, rows, widthMm, heightMm }: LabelPreset): boolean {
  const { w, h } = PAGE_MM[page]
  return columns * widthMm <= w + ROUNDING && rows * heightMm <= h - FREE_HEIGHT + ROUNDING
}

export function labelLayout({ page, columns, rows, widthMm, heightMm }: LabelPreset): Partial<DocLayout> {
  const { w, h } = PAGE_MM[page]
  const above = Math.max(0, Math.floor(((h - rows * heightMm) * PX_PER_MM) / 2 - SHEET_LEAD))
  const beside = Math.max(0, Math.round(((w - columns * widthMm) * PX_PER_MM) / 2))
  const margins = { marginTop: above, marginBottom: above, marginLeft: beside, marginRight: beside }
  return { ...BARE_PAGE, size: page, orientation: 'portrait', ...margins }
}

/** Other programs begin a table at the margin: their files get a sheet's lead as part of that margin. */
export function withSheetLead(doc: DocumentJson, layout: DocLayout): DocLayout {
  if (!doc.content[0]?.attrs?.labelSheet) return layout
  const marginBottom = Math.max(0, layout.marginBottom - SHEET_LEAD)
  return { ...layout, marginTop: layout.marginTop + SHEET_LEAD, marginBottom }
}

/** `linesAt` is asked for each label by its number, row after row. */
function labelSheet(
  { columns, rows, heightMm }: LabelPreset,
  linesAt: (label: number) => NodeJson[],
): NodeJson {
  const cellHeight = Math.floor(heightMm * PX_PER_MM + ROUNDING)
  const cell = (label: number): NodeJson => ({
    type: 'tableCell',
    attrs: { borderless: true, cellHeight, heightRule: 'exact' },
    content: [paragraphOf(linesAt(label), { spaceAfter: 0 })],
  })
  return {
    type: 'table',
    // Otherwise the first name on each sheet would decide on which side it begins.
    attrs: { labelSheet: true, dir: english ? 'ltr' : 'rtl' },
    content: Array.from({ length: rows }, (_, row) => ({
      type: 'tableRow',
      content: Array.from({ length: columns }, (_, column) => cell(row * columns + column)),
    })),
  }
}

const onPaper = (preset: LabelPreset, content: NodeJson[]): Stationery => ({
  content: { type: 'doc', content },
  layout: labelLayout(preset),
})

export function labelsDocument(
  records: readonly RecipientRecord[],
  columns: readonly string[],
  preset: LabelPreset,
  match?: FieldMatch,
): Stationery {
  const addresses = recordLines(records, columns, match)
  const sheets: NodeJson[] = []
  for (let start = 0; start < addresses.length; start += preset.columns * preset.rows)
    sheets.push(labelSheet(preset, label => addresses[start + label] ?? []))
  return onPaper(preset, sheets)
}

/** One address on every label, or on a single one of a sheet that is partly used. */
export function sameLabels(address: string, preset: LabelPreset, single: LabelPlace | null): Stationery {
  const isFilled = (label: number) => !single || label === single.row * preset.columns + single.column
  return onPaper(preset, [labelSheet(preset, label => (isFilled(label) ? linesOf(address) : []))])
}

export const labelTemplate = (preset: LabelPreset): Stationery =>
  onPaper(preset, [labelSheet(preset, label => (label ? [NEXT_RECORD] : [])), { type: 'paragraph' }])

function behindNextRecord([first, ...rest]: NodeJson[]): NodeJson[] {
  if (first.type === 'paragraph' || first.type === 'heading')
    return [{ ...first, content: [NEXT_RECORD, ...(first.content ?? [])] }, ...rest]
  const holdsBlocks = first.content && first.type !== 'codeBlock'
  if (holdsBlocks) return [{ ...first, content: behindNextRecord(first.content!) }, ...rest]
  return [paragraphOf([NEXT_RECORD], { spaceAfter: 0 }), first, ...rest]
}

/** The sheet with its first label copied into all others; null when that one is empty. */
export function updatedLabels(table: NodeJson): NodeJson | null {
  const blocks = table.content?.[0]?.content?.[0]?.content
  if (!blocks?.some(block => block.content?.length)) return null
  const content = behindNextRecord(blocks)
  const rows = table.content!.map((row, down) => ({
    ...row,
    content: row.content?.map((cell, across) => (down || across ? { ...cell, content } : cell)),
  }))
  return { ...table, content: rows }
}
