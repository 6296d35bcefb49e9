// What is being typed into a cell is no part of the workbook yet. It is kept beside it, and a crash leaves it open again.

import { recordOf } from '../../../../common/cleaning'
import { accountDb, entryKey } from '../../lib/accountDb'
import { freeRow, type SheetController } from '../../sheet/commands'
import { key } from '../../sheet/model/address'
import type { CellPosition, CellRecord } from '../../sheet/model/records'
import { findRecord, type MarkedCell, markRecord } from '../../sheet/model/together/recordMark'
import { DeletedLine, gone } from '../../sheet/model/undo/deletedLine'
import type { Sheet } from '../../sheet/model/workbook'
import { offerLine } from '../../sheet/tools/entry'
import type { OpenedDocument } from '../document'

interface KeptEntry {
  /** The name of a lock that the screen holds while it lives. */
  owner: string
  sheetId: string
  r: number
  c: number
  text: string
  /** What the record held: others may have moved or deleted it by then. */
  record?: MarkedCell[]
  /** What its user had seen in the cell itself: others may have written there by then. */
  seen?: CellRecord | null
}

const KEEP_EVERY_MS = 300

const warn = (error: unknown) => console.warn('[cell entry]', error)

function entryOf(saved: unknown): KeptEntry | undefined {
  const { owner, sheetId, r, c, text } = recordOf(saved) ?? {}
  const isWhole =
    [owner, sheetId, text].every(value => typeof value === 'string') && [r, c].every(Number.isInteger)
  return isWhole ? (saved as KeptEntry) : undefined
}

/** Where the entry goes on; null when others have deleted its record, which is then offered to the user with it. */
function placeOf(ctl: SheetController, sheet: Sheet, lost: KeptEntry): CellPosition | null {
  const { book } = ctl
  const { r, c, text, record = [] } = lost
  if (!record.length) return { r: lost.record ? freeRow(book, sheet, { r, c }) : r, c }
  const found = findRecord(book, sheet, record, c)
  if (found) return found
  const writes = record.map(cell => gone(key(r, cell.c), cell.record))
  const move = { kind: 'shift', axis: 'rows', at: r, count: -1 } as const
  const line = new DeletedLine(book, sheet.id, move, { r, c }, [{ path: [sheet.id, 'cells'], writes }])
  offerLine(ctl, sheet.id, line, { text, caret: text.length })
  return null
}

/** Gives the function that ends the keeping. */
export function keepEntry(ctl: SheetController, document: OpenedDocument): () => void {
  const { session } = ctl.screen
  const owner = `entry:${crypto.randomUUID()}`
  const change = (how: (kept?: KeptEntry) => KeptEntry | undefined) =>
    accountDb(session.user.id).change(entryKey(document.heir), saved => how(entryOf(saved)))
  let release: () => void
  const life = new Promise<void>(resolve => {
    release = resolve
  })
  let isOver = false
  let isKept = false
  let timer: ReturnType<typeof setTimeout> | undefined

  function keep(): void {
    timer = undefined
    const { edit } = ctl.editing
    if (!edit) return
    isKept = true
    const { sheetId, text, sel } = edit
    const sheet = ctl.book.sheet(sheetId)
    const record = sheet && !edit.ownRow ? markRecord(ctl.book, sheet, sel.active.r) : []
    const { r, c } = sel.active
    const seen = edit.seen ? edit.seen.cell : (sheet?.cell(r, c) ?? null)
    change(() => ({ owner, sheetId, r, c, text, record, seen })).catch(warn)
  }

  function forget(): void {
    if (!isKept) return
    isKept = false
    document
      .stored()
      .then(() => change(kept => (kept?.owner === owner && !isKept ? undefined : kept)))
      .catch(warn)
  }

  async function resume(): Promise<void> {
    const lost = await change(kept => kept)
    if (!lost) return
    const { held = [] } = await navigator.locks.query()
    if (isOver || ctl.editing.edit || held.some(({ name }) => name === lost.owner)) return
    const sheet = ctl.book.sheet(lost.sheetId)
    const at = sheet && placeOf(ctl, sheet, lost)
    if (at) ctl.goTo(lost.sheetId, at.r, at.c)
    if (at && ctl.sheet === sheet && ctl.editing.start(lost.text, 'edit')) {
      // A formula may have followed cells that others have moved.
      if (lost.seen !== undefined && !lost.seen?.f)
        ctl.editing.change({ seen: { cell: lost.seen, around: new Map(), record: lost.record ?? [] } })
      keep()
    } else await change(kept => (kept?.owner === lost.owner ? undefined : kept))
  }

  void navigator.locks.request(owner, () => life)
  resume().catch(warn)
  const stopListening = ctl.subscribe(() => {
    if (ctl.editing.edit) timer ??= setTimeout(keep, KEEP_EVERY_MS)
    else forget()
  })
  return () => {
    isOver = true
    stopListening()
    clearTimeout(timer)
    // A file from the command line takes the screen without asking: the entry waits for the next opening.
    if (ctl.editing.edit) keep()
    else forget()
    release()
  }
}
