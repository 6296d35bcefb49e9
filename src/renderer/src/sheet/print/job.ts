// A print job: all that the pages of one sheet share, read once for one state of the workbook.

import { cleanSensitivity, markingText } from '../../lib/sensitivity'
import type { Calc } from '../calc'
import { fontOf, type ShownCell, sheetLooks } from '../cellLook'
import { CondView } from '../conditional'
import type { HeaderFooterContext } from '../model/headerFooter'
import { type PageSplit, pageCount, printedObjects } from '../model/pages'
import type { SheetObject, SheetPageSetup } from '../model/records'
import type { Sheet } from '../model/workbook'
import { objectPicture } from '../objects'

export interface PrintJob {
  sheet: Sheet
  calc: Calc
  pages: PageSplit
  /** How many of them there are. */
  count: number
  setup: SheetPageSetup
  rtl: boolean
  gridlines: boolean
  /** The workbook's title. */
  file: string
  /** Words for every footer, or none. */
  marking: string
  cond: CondView
  lookAt: ReturnType<typeof sheetLooks>
  objects: readonly SheetObject[]
  pictureOf: (object: SheetObject) => string | null
  /** The CSS font of cells that name none. */
  font: string
  /** The CSS fonts of the texts drawn so far. */
  fonts: Set<string>
  /** Numbers that had no room. */
  cut: ShownCell[]
}

export function printJob(sheet: Sheet, calc: Calc, pages: PageSplit, file: string): PrintJob {
  const setup = sheet.field('page') ?? {}
  const cond = new CondView(sheet, calc)
  const label = cleanSensitivity(calc.book.prop('sensitivity'))
  const pictures = new Map<SheetObject, string | null>()
  return {
    sheet,
    calc,
    pages,
    count: pageCount(pages),
    setup,
    file,
    cond,
    rtl: !!sheet.field('rtl'),
    gridlines: !!setup.gridlines && !setup.draft,
    marking: label?.mark ? markingText(label) : '',
    lookAt: sheetLooks(sheet, cond),
    objects: setup.draft ? [] : printedObjects(sheet),
    pictureOf(object) {
      if (!pictures.has(object)) pictures.set(object, objectPicture(object, sheet, calc))
      return pictures.get(object) ?? null
    },
    font: fontOf(undefined, 1),
    fonts: new Set(),
    cut: [],
  }
}

/** What the codes stand for on a page, counted from 0. */
export const contextOf = ({ count, setup, file, sheet }: PrintJob, index: number): HeaderFooterContext => ({
  page: index + (setup.firstPage ?? 1),
  pages: count,
  file,
  tab: sheet.name,
})
