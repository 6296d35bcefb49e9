// Cells become linked records, and are fetched again. Each is written when its answer comes.

import { bridge } from '../../../../../bridge'
import { COMMA, isolate, tr } from '../../../i18n'
import { toText } from '../../calc'
import { clippedRange, followCell, type SheetController } from '../../commands'
import { LinkedServices } from '../../linkedData'
import { unkey } from '../../model/address'
import { sameValue } from '../../model/plain'
import type { CellPosition, CellRecord, LinkedRecord } from '../../model/records'
import { storedIn } from '../../model/regions'
import { onMove } from '../../model/together/moves'
import type { Sheet } from '../../model/workbook'

/** How far past the selection's first cell a conversion reaches. */
const MOST_ROWS = 200
/**
 * Both limits are added to the first cell's position, so a selection that starts at index 0
 * reaches row index 200 and column index 20 at most.
 */
const MOST_COLS = 20

const WORDS = {
  stock: {
    title: 'الأسهم',
    none: 'اكتب رموز الأسهم في الخلايا (مثل AAPL أو MSFT أو 2222.SR)، حددها ثم اختر «الأسهم».',
    advice: 'تأكد من رمز السهم (مثل AAPL) ومن الاتصال بالإنترنت.',
    done: 'تم تحويل الخلايا إلى أسهم',
  },
  currency: {
    title: 'العملات',
    none: 'اكتب أزواج العملات في الخلايا (مثل USD/JOD أو EUR/USD)، حددها ثم اختر «العملات».',
    advice: 'اكتب الزوج بالشكل USD/JOD وتأكد من الاتصال بالإنترنت.',
    done: 'تم تحويل الخلايا إلى عملات',
  },
}

/**
 * The bridge is looked up inside the functions, at the time of a request, so loading this module
 * does not need it.
 */
const services = new LinkedServices({
  dataServices: () => bridge!.dataServices(),
  fetchText: address => bridge!.fetchText(address),
})

/**
 * One cell to be fetched: where it was when it was asked for, what to look up, and how to merge
 * the answer into it.
 */
interface Wanted {
  sheet: Sheet
  r: number
  c: number
  type: LinkedRecord['type']
  text: string
  /** The cell with its record; null where it is no longer the one that was asked for. */
  linked: (cell: CellRecord, record: LinkedRecord) => CellRecord | null
}

/** Gives the texts that failed. Answers that come close together join one undo step. */
async function fetchAll(ctl: SheetController, cells: readonly Wanted[]): Promise<string[]> {
  const { book } = ctl
  // One request for each type and text, so two cells that both ask for the stock AAPL share a
  // single answer.
  const requests = new Map<string, Promise<LinkedRecord | null>>()
  // Others may move them before the answers are there.
  const places: (CellPosition | null)[] = [...cells]
  const stop = onMove(book.ydoc, (sheetId, move) =>
    cells.forEach(({ sheet }, i) => {
      // Each place follows the moves on its own sheet. Once it has become null it stays null, and
      // the answer for it is dropped.
      const at = places[i]
      if (at && sheet.id === sheetId) places[i] = followCell(move, at)
    }),
  )
  const fetchOne = async ({ sheet, type, text, linked }: Wanted, i: number) => {
    const asked = `${type} ${text}`
    // The promise is stored before it is awaited, so that cells started right after this one find
    // it.
    if (!requests.has(asked))
      requests.set(
        asked,
        services.fetchLinked(type, text).catch(() => null),
      )
    const record = await requests.get(asked)
    if (!record) return [text]
    const at = places[i]
    // The answer is dropped if the cell is gone, the controller has closed, or the book no longer
    // has this very sheet. That does not count as a failed text.
    const cell = at && !ctl.closed && book.sheet(sheet.id) === sheet && sheet.cell(at.r, at.c)
    const next = cell && linked(cell, record)
    if (next) book.setCell(sheet, at.r, at.c, next)
    return []
  }
  // A text that failed in three cells is named once. The listener for moves is removed even if a
  // write throws.
  return [...new Set((await Promise.all(cells.map(fetchOne)).finally(stop)).flat())]
}

export const listed = (texts: readonly string[]): string => texts.map(isolate).join(COMMA)

/**
 * What has to be unchanged for an answer to be accepted. Style is left out, so formatting a cell
 * during the fetch does not cancel its conversion.
 */
const contentsOf = ({ v, f, dt }: CellRecord) => [v, f, dt?.key]

export async function linkType(ctl: SheetController, type: LinkedRecord['type']): Promise<void> {
  const { sheet, dialogs, protection } = ctl
  const words = WORDS[type]
  const { top, left, bottom, right } = clippedRange(ctl)
  const range = {
    top,
    left,
    bottom: Math.min(bottom, top + MOST_ROWS),
    right: Math.min(right, left + MOST_COLS),
  }
  const hidden = ctl.filteredOf()
  const cells = storedIn(sheet, range).flatMap(([r, c, before]): Wanted[] => {
    // A cell that is already linked is looked up by its key, not by the name that it shows.
    const text = String(before.dt?.key ?? toText(before.v ?? null)).trim()
    // Compares the cell as it is when the answer comes with the one read at the start; if someone
    // has typed over it, their entry wins.
    const linked: Wanted['linked'] = (cell, dt) =>
      sameValue(contentsOf(cell), contentsOf(before)) ? { ...cell, v: dt.name, dt } : null
    // Blank cells, formulas and rows hidden by a filter are passed over.
    return text && !before.f && !hidden.has(r) ? [{ sheet, r, c, type, text, linked }] : []
  })
  if (!cells.length) return void dialogs.info(words.title, words.none)
  ctl.toast('جارٍ جلب البيانات…')
  // Taken before the writes, so that the count afterwards shows whether protection refused one of
  // them.
  const { refusals } = protection
  const failed = await fetchAll(ctl, cells)
  if (ctl.closed) return
  if (failed.length) {
    // Unknown texts are reported first. The message of success appears only when nothing failed
    // and no write was refused.
    void dialogs.info('لم نجد بعض القيم', `${tr('تعذّر التعرف على')}: ${listed(failed)}. ${tr(words.advice)}`)
  } else if (protection.refusals === refusals) ctl.toast(words.done)
}

/** Gives the keys that failed. The name that a cell shows stays. */
export function refreshLinked(ctl: SheetController): Promise<string[]> {
  const cells: Wanted[] = []
  // Goes through every sheet of the book, not just the one on screen.
  for (const sheet of ctl.book.sheets()) {
    sheet.cells.forEach(({ dt: old }, k) => {
      if (!old) return
      const [r, c] = unkey(k)
      // A cell that was cleared or linked to another key during the fetch is left alone. Only the
      // record is replaced, not the value.
      const linked: Wanted['linked'] = (cell, dt) =>
        cell.dt && cell.dt.key === old.key ? { ...cell, dt } : null
      cells.push({ sheet, r, c, type: old.type, text: String(old.key ?? old.name), linked })
    })
  }
  return fetchAll(ctl, cells)
}
