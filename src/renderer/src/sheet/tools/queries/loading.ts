// Close & Load: the editor's query is given its place and loaded there.

import { tr, trWith } from '../../../i18n'
import { fitTable, type SheetController, tellingLosses } from '../../commands'
import { parseRange } from '../../model/address'
import type { QueryDef } from '../../model/records'
import { addResultSheet, sheetNameOf } from '../../model/resultSheets'
import { blockOf, loadQuery, type QueryDraft, queryOf } from '../../queries'
import { contextOf } from './context'
import { keptQueries } from './replacing'

type Target = QueryDef['target']

function sheetName({ name }: QueryDraft, n: number): string {
  const cut = name.replace(/[\\/?*[\]:]/g, ' ').slice(0, 28)
  const title = cut.replace(/^[\s']+|[\s']+$/g, '') || tr('استعلام')
  return n === 1 ? title : sheetNameOf(title.replace(/ \(\d+\)$/, ''), ` (${n})`)
}

/** `cell` is the typed address, or null for a new sheet. Fails before anything is read or written. */
function placerOf(ctl: SheetController, id: string, query: QueryDraft, cell: string | null): () => Target {
  const { book, sheet } = ctl
  if (cell === null) {
    if (book.prop('protectBook')) {
      throw new Error(tr('بنية المصنف محمية: لا يمكن إضافة ورقة. اختر «الورقة الحالية» أو ألغِ حماية المصنف.'))
    }
    return () => ({ sheetId: addResultSheet(book, 'after', sheet, n => sheetName(query, n)).id, r: 0, c: 0 })
  }
  const range = parseRange(cell.trim())
  if (!range) throw new Error(tr('اكتب عنوان خلية مثل A1.'))
  return () => {
    const own = queryOf(book, id)?.target
    if (!own || !book.sheet(own.sheetId)) return { sheetId: sheet.id, r: range.top, c: range.left }
    return own.r === range.top && own.c === range.left
      ? own
      : { sheetId: own.sheetId, r: range.top, c: range.left }
  }
}

/** The id of the rows' sheet; null when `isWanted` says no once the source is read. Fails with a message. */
export async function closeAndLoad(
  ctl: SheetController,
  id: string,
  query: QueryDraft,
  cell: string | null,
  isWanted: () => boolean,
): Promise<string | null> {
  const place = placerOf(ctl, id, query, cell)
  const own = queryOf(ctl.book, id)?.target
  const chosen = cell && parseRange(cell.trim())
  const isSamePlace = chosen && own?.r === chosen.top && own.c === chosen.left
  if (isSamePlace && (await keptQueries(ctl, [id])).length) return null
  const context = contextOf(ctl)
  const writeOver = (own && ctl.book.sheet(own.sheetId)) ?? ctl.sheet
  const step: typeof context.step = (size, change) =>
    context.step(size, () => {
      const load = () => {
        const loaded = change()
        if (!loaded) return loaded
        const { target } = queryOf(ctl.book, id)!
        fitTable(ctl, ctl.book.sheet(target.sheetId)!, blockOf(target)!)
        ctl.toast(trWith('تم تحميل {0} صفًا', target.rows! - 1))
        return loaded
      }
      // At its own place a query puts new rows over its former ones.
      return chosen && !isSamePlace ? tellingLosses(ctl, writeOver, null, load) : load()
    })
  const loaded = await loadQuery({ ...context, step }, id, query, () => (isWanted() ? place() : null))
  return loaded && queryOf(ctl.book, id)!.target.sheetId
}
