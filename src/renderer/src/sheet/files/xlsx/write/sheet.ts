// A worksheet's part, with its elements in the order that the format fixes.

import { RELATIONSHIP_TYPES } from '../../../../office'
import { ARGB } from '../../../conditional/fileRules'
import { cellCount, cellName, overlaps } from '../../../model/address'
import { fileLinkParts, isCellLink, PLACE_LINK } from '../../../model/checks'
import { dataRows } from '../../../model/lists/tables'
import { DEFAULT_COL_WIDTH, DEFAULT_ROW_HEIGHT } from '../../../model/records'
import { LOSSES } from '../../losses'
import { tag, tagIfAny } from '../../markup'
import type { CellRows, SheetSnapshot } from '../../snapshot'
import { percentOf } from '../../zoom'
import { ptToPx } from '../sheet'
import { columnsXml, pxToPt, pxToWidth, rowsXml } from './cells'
import { areaName, type BookContext, partType, type SheetPart, SPREADSHEET } from './context'
import { addBackground, addDrawing } from './drawing'
import { filterXml } from './filter'
import { addNotes } from './notes'
import { fitOf, pageXml } from './page'
import { editRangesXml, sheetProtectionXml } from './protection'
import { newerRulesXml, rulesXml } from './rules'
import { type FileTable, tableXml } from './tables'
import { validationsXml } from './validations'

export interface PlannedSheet {
  sheet: SheetSnapshot
  /** In the file. */
  name: string
  cells: CellRows
  tables: FileTable[]
}

/** The sheet's filter, unless it lies on a table: that has it in its own part. */
export function ownFilter({ sheet: { filter }, tables }: PlannedSheet) {
  return filter && !tables.some(({ def }) => overlaps(def.range, filter.range)) ? filter : undefined
}

/** The elements that need no other parts, by what they are about. */
export function plainElements(planned: PlannedSheet, isActive: boolean, context: BookContext) {
  const { sheet, cells } = planned
  const filter = ownFilter(planned)
  const merges = sheet.merges.map(range => tag('mergeCell', { ref: areaName(range) }))
  return {
    properties: propertiesXml(sheet),
    view: viewXml(sheet, isActive),
    protection: sheetProtectionXml(sheet),
    editRanges: editRangesXml(sheet.editRanges ?? []),
    filter: filter ? filterXml(filter, filter.range, cells, context.styles) : '',
    merges: tagIfAny('mergeCells', {}, merges.join('')),
    validations: validationsXml(sheet.validations ?? [], context),
    page: pageXml(sheet.page, context.paper),
  }
}

export function addSheet(
  planned: PlannedSheet,
  part: SheetPart,
  isActive: boolean,
  context: BookContext,
): void {
  const { sheet, cells, tables } = planned
  const plain = plainElements(planned, isActive, context)
  spreadBorders(sheet, cells)
  const notes = addNotes(sheet, cells, part, context)
  const used = {
    top: 0,
    left: 0,
    bottom: Math.max(0, cells.rows.length - 1),
    right: Math.max(0, cells.width - 1),
  }
  const elements = [
    plain.properties,
    tag('dimension', { ref: areaName(used) }),
    plain.view,
    tag('sheetFormatPr', {
      defaultColWidth: pxToWidth(sheet.colW ?? DEFAULT_COL_WIDTH),
      defaultRowHeight: pxToPt(sheet.rowH ?? DEFAULT_ROW_HEIGHT),
      customHeight: sheet.rowH !== EXCEL_ROW,
      outlineLevelRow: mostLevels(sheet.rows),
      outlineLevelCol: mostLevels(sheet.cols),
    }),
    columnsXml(sheet, context),
    rowsXml(sheet, cells, tables, context),
    plain.protection,
    plain.editRanges,
    plain.filter,
    plain.merges,
    rulesXml(sheet.cond ?? [], context),
    plain.validations,
    addLinks(cells, part, context),
    plain.page,
    addDrawing(sheet, part, context),
    notes,
    addBackground(sheet, part, context),
    addTables(planned, part, context),
    newerRulesXml(sheet.cond ?? []),
  ]
  const xml = tag('worksheet', { xmlns: SPREADSHEET, 'xmlns:r': RELATIONSHIP_TYPES }, elements.join(''))
  context.writer.addXml(part.name, xml, partType('worksheet'))
}

/** A row of the usual letters, which other programs make as high as it needs. */
const EXCEL_ROW = ptToPx(15)

const mostLevels = (lines: Readonly<Record<string, { lvl?: number }>>) =>
  Object.values(lines).reduce((most, { lvl = 0 }) => Math.max(most, lvl), 0) || undefined

function propertiesXml({ color, page, filtered, codeName }: SheetSnapshot): string {
  const tab = tagIfAny('tabColor', { rgb: color && ARGB(color) })
  const fit = tagIfAny('pageSetUpPr', { fitToPage: !!fitOf(page) })
  return tagIfAny('sheetPr', { codeName, filterMode: filtered.length > 0 }, tab + fit)
}

function viewXml(sheet: SheetSnapshot, isActive: boolean): string {
  const { freezeRows = 0, freezeCols = 0, rtl, gridlines, headings } = sheet
  const percent = percentOf(sheet)
  const pane = tag('pane', {
    xSplit: freezeCols || undefined,
    ySplit: freezeRows || undefined,
    topLeftCell: cellName(freezeRows, freezeCols),
    activePane: `${freezeRows ? 'bottom' : 'top'}${freezeCols ? 'Right' : 'Left'}`,
    state: 'frozen',
  })
  const view = {
    showGridLines: gridlines === false && 0,
    showRowColHeaders: headings === false && 0,
    rightToLeft: rtl,
    tabSelected: isActive,
    ...(percent !== 100 && { zoomScale: percent, zoomScaleNormal: percent }),
    workbookViewId: 0,
  }
  return tag('sheetViews', {}, tag('sheetView', view, freezeRows || freezeCols ? pane : ''))
}

const MOST_BORDERED = 20_000 // cells of one merged area

/** A merged area has the borders of its first cell; in a file each stands on the cells along its edge. */
export function spreadBorders({ merges }: SheetSnapshot, cells: CellRows): void {
  for (const range of merges) {
    const s = cells.rows[range.top]?.[range.left]?.s
    if (!s || !(s.bt || s.bb || s.bl || s.br) || cellCount(range) > MOST_BORDERED) continue
    cells.each(range, cell => {
      cell.s = s
    })
  }
}

function addLinks(cells: CellRows, part: SheetPart, { writer }: BookContext): string {
  let links = ''
  cells.rows.forEach((row, r) => {
    row.forEach(({ link, value, f }, c) => {
      if (!link || (value === null && !f) || !isCellLink(link)) return
      const ref = cellName(r, c)
      const [target, place] = fileLinkParts(link)
      links += PLACE_LINK.test(link)
        ? tag('hyperlink', { ref, location: link.slice(1) })
        : tag('hyperlink', {
            ref,
            'r:id': writer.relate(part.name, 'hyperlink', target, { external: true }),
            location: place || undefined,
          })
    })
  })
  return tagIfAny('hyperlinks', {}, links)
}

function addTables(planned: PlannedSheet, part: SheetPart, context: BookContext): string {
  const { writer, styles, lost } = context
  const { sheet, cells, tables } = planned
  const { filter } = sheet
  const owner = tables.find(
    ({ def }) => def.header && def.range.top === filter?.range.top && def.range.left === filter.range.left,
  )
  if (filter && !owner && !ownFilter(planned)) lost.add(LOSSES.filters)
  const parts = tables.map(table => {
    const name = `tables/table${table.id}.xml`
    const range = { ...table.def.range, bottom: dataRows(table.def).bottom }
    const criteria = filter && table === owner ? filterXml(filter, range, cells, styles) : ''
    writer.addXml(`xl/${name}`, tableXml(table, cells, criteria, context), partType('table'))
    return tag('tablePart', { 'r:id': writer.relate(part.name, 'table', `../${name}`) })
  })
  return parts.length ? tag('tableParts', { count: parts.length }, parts.join('')) : ''
}
