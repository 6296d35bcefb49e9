// How a sheet prints: the elements of its part, and the names that hold its print area and titles.

import { cellRef, colName, quoted } from '../../../model/address'
import { hasHF, hfOf, toExcelHF } from '../../../model/headerFooter'
import { marginsOf } from '../../../model/paper'
import { MAX_COLS, MAX_ROWS, type SheetPageSetup } from '../../../model/records'
import { tag, tagIfAny, textTag } from '../../markup'
import { ERRORS, PAPERS, TEXTS } from '../page'

const CM = 2.54 // in an inch
const HEADER_MARGIN = 0.76 // cm

const keyOf = (table: object, value: unknown) => Object.entries(table).find(([, each]) => each === value)?.[0]

/** 0 leaves that direction free. Null when the sheet prints at a scale. */
export function fitOf({ fitW, fitH = 0, fitWidth }: SheetPageSetup = {}) {
  const fitToWidth = fitW ?? (fitWidth ? 1 : 0)
  return fitToWidth || fitH ? { fitToWidth, fitToHeight: fitH } : null
}

export const USUAL_PAPER = keyOf(PAPERS, 'A4')

/**
 * Also of a sheet without settings: other programs have other margins of their own. `paper` is the number of that of a
 * sheet that names none; the empty text leaves it to whoever prints.
 */
export function pageXml(page: SheetPageSetup = {}, paper = USUAL_PAPER): string {
  const [top, bottom, left, right] = marginsOf(page)
  const { header = HEADER_MARGIN, footer = HEADER_MARGIN } = page.hfMargin ?? {}
  const isRenumbered = page.firstPage !== undefined && page.firstPage !== 1
  return [
    tagIfAny('printOptions', {
      horizontalCentered: page.centerH,
      verticalCentered: page.centerV,
      headings: page.headings,
      gridLines: page.gridlines,
    }),
    tag('pageMargins', { left, right, top, bottom, header: header / CM, footer: footer / CM }),
    tag('pageSetup', {
      paperSize: (keyOf(PAPERS, page.size) ?? paper) || undefined,
      ...(fitOf(page) ?? { scale: Math.round(page.scale ?? 100) }),
      firstPageNumber: isRenumbered && page.firstPage,
      orientation: page.orientation ?? 'portrait',
      blackAndWhite: page.blackWhite,
      draft: page.draft,
      useFirstPageNumber: isRenumbered,
      errors: keyOf(ERRORS, page.errors),
    }),
    headersXml(page),
    breaksXml('rowBreaks', page.rowBreaks, MAX_COLS - 1),
    breaksXml('colBreaks', page.colBreaks, MAX_ROWS - 1),
  ].join('')
}

function headersXml(page: SheetPageSetup): string {
  const set = hfOf(page)
  if (!hasHF(set)) return ''
  const locals: (keyof typeof TEXTS)[] = ['oddHeader', 'oddFooter']
  if (set.diffOddEven) locals.push('evenHeader', 'evenFooter')
  if (set.diffFirst) locals.push('firstHeader', 'firstFooter')
  const attributes = {
    differentOddEven: set.diffOddEven,
    differentFirst: set.diffFirst,
    scaleWithDoc: set.scaleWithDoc === false && 0,
    alignWithMargins: set.alignMargins === false && 0,
  }
  return tag(
    'headerFooter',
    attributes,
    locals.map(local => textTag(local, toExcelHF(set[TEXTS[local]]))).join(''),
  )
}

function breaksXml(name: string, places: readonly number[] | undefined, max: number): string {
  const breaks = (places ?? []).filter(id => id > 0).map(id => tag('brk', { id, max, man: true }))
  return breaks.length
    ? tag(name, { count: breaks.length, manualBreakCount: breaks.length }, breaks.join(''))
    : ''
}

/** By their names, the references that the sheet has. */
export function printNames(
  { area, titleRows, titleCols }: SheetPageSetup,
  sheet: string,
): [string, string][] {
  const prefix = quoted(sheet)
  const titles = [
    titleCols && `${prefix}$${colName(titleCols[0])}:$${colName(titleCols[1])}`,
    titleRows && `${prefix}$${titleRows[0] + 1}:$${titleRows[1] + 1}`,
  ]
  const names: [string, string][] = [
    [
      '_xlnm.Print_Area',
      area ? `${prefix}${cellRef(area.top, area.left)}:${cellRef(area.bottom, area.right)}` : '',
    ],
    ['_xlnm.Print_Titles', titles.filter(Boolean).join(',')],
  ]
  return names.filter(([, ref]) => ref)
}
