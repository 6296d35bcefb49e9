// The commands that make and change tables, and their key.

import { YES_NO } from '../../../ui'
import {
  commandGroup,
  type KeyBinding,
  listSelected,
  type SheetController,
  takeFormats,
} from '../../commands'
import { overlaps, parseRange, rangeName } from '../../model/address'
import { wholeList } from '../../model/lists/lists'
import { createTable, setTotals } from '../../model/lists/tableEdits'
import { removeTable } from '../../model/lists/tableRemoval'
import { findTable, TABLE_STYLES, validTableName } from '../../model/lists/tables'
import { namesOf, validName } from '../../model/names'
import { renameTable } from '../../model/positions'
import type { TableDef } from '../../model/records'
import type { Workbook } from '../../model/workbook'
import { cellPick } from '../picking'
import { insertSlicer } from './insertSlicer'

/**
 * Supplies the commands that create, restyle, rename, total and remove tables, and the key for
 * creating one. Apart from creation, they go through onTable, which finds the table under the
 * active cell and passes its id and definition on, or tells the user that there is none. Commands
 * that ask something are async and run through asking, so that focus returns afterwards. Changes
 * are written within a transaction or through the controller's apply, or left to the model's own
 * functions.
 */
interface TableCommands {
  table(): void
  tableTotals(): void
  tableBanded(): void
  tableStyle(style: string): void
  tableRemove(): void
  tableRename(): void
  slicer(timeline: boolean): void
}

declare module '../../commands/contract' {
  interface InsertCommands extends TableCommands {}
}

const tableHere = ({ sheet, sel }: SheetController) => sheet.tableAt(sel.active.r, sel.active.c)

/**
 * Refuses when the active cell is already in a table, then proposes the list around the selection
 * and lets the user correct it. Nothing is written before the last step.
 */
async function askTable(ctl: SheetController): Promise<void> {
  const { book, sheet, dialogs } = ctl
  if (tableHere(ctl)) return dialogs.info('جدول موجود', 'الخلية النشطة داخل جدول بالفعل.')
  const list = listSelected(ctl)
  const region = wholeList(list)
  // Only a default for the header question: detected headings or a text in the top left cell
  // suggest yes.
  const isTitled = list.headings > 0 || typeof sheet.cell(region.top, region.left)?.v === 'string'
  const answer = await dialogs.form('إنشاء جدول', [
    { name: 'range', label: 'أين بيانات الجدول؟', value: rangeName(region), pick: cellPick(ctl) },
    { name: 'header', label: 'لجدولي عناوين', value: isTitled ? 'yes' : 'no', options: YES_NO },
    {
      name: 'style',
      label: 'النمط',
      value: 'green',
      options: TABLE_STYLES.map(({ id, label }) => ({ value: id, label })),
    },
  ])
  // A cancelled dialog and a range that can't be parsed both end here, without a message.
  const typed = answer && parseRange(answer.range)
  if (!typed) return
  // Clipped before the overlap test, so that the test and the new table use the same range.
  const range = book.clip(sheet, typed)
  if ([...(sheet.peek('tables')?.values() ?? [])].some(other => overlaps(other.range, range))) {
    return dialogs.info('جدول موجود', 'يتداخل هذا النطاق مع جدول آخر. اختر نطاقًا خارج الجداول.')
  }
  const create = () => createTable(book, sheet, range, answer.header === 'yes', answer.style)
  // The protection message appears only if apply reports no success and the sheet is protected.
  if (!ctl.apply('objects', create, sheet) && sheet.field('protect')) ctl.protection.tellProtected()
}

/**
 * Adds the totals row if the table has none, and takes it away otherwise. The definition passed in
 * is the state before the change, so the new one is fetched again inside the transaction.
 */
function toggleTotals(ctl: SheetController, id: string, { totals }: TableDef): void {
  const { book, sheet, calc, protection } = ctl
  const table = book.transact(() => {
    setTotals(book, sheet, calc, id, !totals)
    const def = sheet.tables.get(id)
    // Setting top to bottom narrows the range to its last row, so only the totals row takes
    // formats.
    if (def?.totals) takeFormats(ctl, sheet, { ...def.range, top: def.range.bottom })
    return def
  })
  // On a protected sheet, a flag that is the same as before means that the toggle had no effect,
  // and the user is told why.
  if (sheet.field('protect') && table?.totals === totals) protection.tellProtected()
}

/** Why the table may not take a name that is well formed. */
function nameRefusal(book: Workbook, id: string, name: string): string | null {
  // Finding the table itself is no clash, so it is told apart by id.
  const other = findTable(book, name)
  if (other && other.id !== id) return 'يوجد جدول آخر بهذا الاسم. اختر اسمًا آخر.'
  // Only the part of a key before the @ counts, in lower case: Total@x is compared as total, so a
  // name differing only in case is refused too.
  const defined = Object.keys(namesOf(book)).map(key => key.split('@', 1)[0].toLowerCase())
  if (defined.includes(name.toLowerCase())) return 'يوجد اسم معرَّف بهذا الاسم. اختر اسمًا آخر.'
  return validName(name) ? null : 'تقرأ الصيغ هذا الاسم عنوانَ خلية أو قيمة. اختر اسمًا آخر.'
}

/**
 * A blank, unchanged or malformed name ends silently; a well-formed name that is refused gets a
 * message with the reason.
 */
async function askName(ctl: SheetController, id: string, table: TableDef): Promise<void> {
  const { book, sheet, dialogs } = ctl
  const answer = await dialogs.form(
    'اسم الجدول',
    [{ name: 'name', label: 'الاسم', value: table.name }],
    'حفظ',
  )
  const name = answer?.name.trim()
  if (!name || name === table.name || !validTableName(name)) return
  const refusal = nameRefusal(book, id, name)
  if (refusal) return dialogs.info('اسم الجدول', refusal)
  ctl.apply('objects', () => renameTable(book, sheet, id, name), sheet)
}

/**
 * Replaces the whole definition, so callers spread the old one into a new object and keep its
 * other fields.
 */
function change({ book, sheet }: SheetController, id: string, table: TableDef): void {
  book.transact(() => sheet.tables.set(id, table))
}

/** Whatever waits for an answer gives the keyboard back itself. */
const asking = (ctl: SheetController, question: Promise<void>) => void ctl.returnFocusAfter(question)

/** A command for the table under the active cell. */
function onTable<Args extends unknown[]>(
  act: (ctl: SheetController, id: string, table: TableDef, ...args: Args) => void,
) {
  const run = (ctl: SheetController, ...args: Args) => {
    // Looked up on each run, so the command acts on the table that is there now.
    const found = tableHere(ctl)
    if (found) act(ctl, found[0], found[1], ...args)
    else
      asking(
        ctl,
        ctl.dialogs.info('لا يوجد جدول', 'ضع المؤشر داخل جدول أولًا. لعمل جدول: إدراج ← جدول (Ctrl+T).'),
      )
  }
  // The const assertion keeps 'objects' a literal type instead of widening it to string.
  return { needs: 'objects', commits: true, run } as const
}

export const TABLES = commandGroup<TableCommands>(
  {
    table: { needs: 'objects', commits: true, onOneArea: true, run: ctl => asking(ctl, askTable(ctl)) },
    tableTotals: onTable(toggleTotals),
    tableBanded: onTable((ctl, id, table) => change(ctl, id, { ...table, banded: !table.banded })),
    tableStyle: onTable((ctl, id, { fileStyle, ...table }, style: string) =>
      change(ctl, id, { ...table, style, ...(fileStyle && { fileStyle }) }),
    ),
    tableRemove: onTable(({ book, sheet }, id) => removeTable(book, sheet, id)),
    tableRename: onTable((ctl, id, table) => asking(ctl, askName(ctl, id, table))),
    slicer: onTable((ctl, id, table, timeline: boolean) =>
      asking(ctl, insertSlicer(ctl, id, table, timeline ? 'timeline' : 'slicer')),
    ),
  },
  'ins',
)

export const TABLE_KEY: KeyBinding = {
  keys: ['Ctrl+T'],
  ignores: ['Shift', 'Alt'],
  // Goes through the command, not straight to askTable, so that the key follows the command's
  // declared conditions.
  run: ctl => ctl.cmd.ins.table(),
}
