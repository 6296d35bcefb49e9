// Renamed sheets: formulas name a sheet by its name. What one person writes while another gives the sheet a new one still has the
// old name, and so would name nothing. It takes the new one, on whichever device has both first.

import * as Y from 'yjs'
import { isRecord } from '../../../../../common/cleaning'
import { unconfirmedOf } from '../../../lib/unconfirmed'
import { rewriteFormulas } from '../positions'
import type { CellRecord } from '../records'
import { renameSheetIn } from '../references'
import { changedIn } from '../undo/edits'
import type { Workbook } from '../workbook'
import { renamed } from './carried'
import { MERGE } from './moves'

/** What this device has renamed, until the others know it. */
interface Note {
  sheetId: string
  formerName: string
}

const isNote = (note: unknown): note is Note => isRecord(note) && 'formerName' in note

export function watchRenamed(book: Workbook): void {
  book.undo.onEdit(({ maps }) => {
    for (const { path, writes } of maps)
      for (const { to, before } of writes)
        if (path.length === 1 && to === 'name' && typeof before === 'string')
          unconfirmedOf(book.ydoc).add([{ sheetId: path[0], formerName: before } satisfies Note])
  })
}

/** The names that sheets have had lately, or have now on one of the devices, each with the one that stands. */
export class FormerNames {
  private readonly names = new Map<string, string>()
  private readonly hasArrived: boolean = false
  /** Those in place of which others have just given new ones. */
  readonly arrived: [former: string, now: string][] = []

  constructor(
    private readonly book: Workbook,
    private readonly change: Y.Transaction,
  ) {
    const add = (former: unknown, now: string | undefined) => {
      if (typeof former !== 'string' || !now || former.toLowerCase() === now.toLowerCase()) return false
      if (book.sheetByName(former)) return false
      this.names.set(former, now)
      return true
    }
    const isNew = ({ id }: Y.Item) => id.clock >= (change.beforeState.get(id.client) ?? 0)
    for (const note of unconfirmedOf(book.ydoc).notes)
      if (isNote(note)) add(note.formerName, book.sheet(note.sheetId)?.name)
    for (const { map, name } of book.sheets()) {
      if (!change.changed.get(map as Y.AbstractType<any>)?.has('name')) continue
      for (let item = map._map.get('name') ?? null; item; item = item.left) {
        const former = item.content instanceof Y.ContentAny ? item.content.arr.at(-1) : undefined
        if (!add(former, name)) continue
        this.hasArrived = true
        if (isNew(map._map.get('name')!)) this.arrived.push([former, name])
      }
    }
  }

  formula = (formula: string): string => {
    let now = formula
    for (const [former, name] of this.names)
      if (now.toLowerCase().includes(former.toLowerCase())) now = renameSheetIn(now, former, name)
    return now
  }

  record<R extends CellRecord | null>(record: R): R {
    return record && this.names.size ? (renamed(record, this.formula) as R) : record
  }

  /** Once all else of the change has been put right. */
  replace(): void {
    const { book, change, names } = this
    if (!names.size) return
    const isMeant = (record: CellRecord | undefined) => !!record?.f && this.record(record) !== record
    const hasCome = () =>
      change.changed.has(book.props as Y.AbstractType<any>) ||
      book.sheets().some(({ cells }) => changedIn(change, cells).some(k => isMeant(cells.get(k))))
    if (this.hasArrived || hasCome()) book.ydoc.transact(() => rewriteFormulas(book, this.formula), MERGE)
  }
}
