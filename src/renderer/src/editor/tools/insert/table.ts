// New tables.

import { type Editor, findParentNode } from '@tiptap/core'
import type { Transaction } from '@tiptap/pm/state'
import type { Dialogs, MenuRow } from '../../../ui'
import type { EditorContext } from '../../actions'
import { goBesideSelected, leaveBookmarks } from '../../input'
import { sideOfTextAt } from '../../paragraph'
import { textToTable } from '../../table'
import { edit, insertObject, leaveWord } from './insertion'
import { QUICK_TABLES } from './quickTables'
import { tableFromWorkbook } from './workbook'

interface TableSize {
  rows: number
  columns: number
  header: boolean
}

const MOST_ROWS = 200
const MOST_COLUMNS = 40

/** A new table keeps the side of its text: turned by its first letters, it would take them from the cell that was clicked. */
function runLikeText(tr: Transaction): true {
  const table = findParentNode(({ type }) => type.name === 'table')(tr.selection)
  if (table) tr.setNodeAttribute(table.pos, 'dir', sideOfTextAt(tr.doc, table.pos))
  return true
}

export const insertTable = (editor: Editor, { rows, columns, header }: TableSize): boolean =>
  edit(editor, () => {
    leaveWord(editor, true)
    editor
      .chain()
      .focus()
      .command(({ tr }) => {
        goBesideSelected(tr)
        leaveBookmarks(tr)
        return true
      })
      .insertTable({ rows, cols: columns, withHeaderRow: header })
      .command(({ tr }) => runLikeText(tr))
      .run()
  })

async function askTable(editor: Editor, dialogs: Dialogs): Promise<void> {
  const answer = await dialogs.form(
    'إدراج جدول',
    [
      { name: 'columns', label: 'عدد الأعمدة', type: 'number', value: '3' },
      { name: 'rows', label: 'عدد الصفوف', type: 'number', value: '3' },
      {
        name: 'first',
        label: 'الصف الأول',
        en: 'First row',
        value: 'plain',
        options: [
          { value: 'plain', label: 'صف عادي' },
          { value: 'header', label: 'صف عناوين' },
        ],
      },
    ],
    'إدراج',
  )
  if (!answer || editor.isDestroyed) return
  const [rows, columns] = [answer.rows, answer.columns].map(text => Math.round(Number(text)))
  if (!(rows >= 1 && rows <= MOST_ROWS && columns >= 1 && columns <= MOST_COLUMNS)) {
    await dialogs.info('حجم غير صالح', 'اختر من 1 إلى 200 صف، ومن 1 إلى 40 عمودًا.')
    return
  }
  insertTable(editor, { rows, columns, header: answer.first === 'header' })
}

async function convertText({ editor, actions }: EditorContext): Promise<void> {
  if (textToTable(editor)) return
  await actions.dialogs.info(
    'حدّد نصًا أولًا',
    'حدّد عدة أسطر، أعمدتها مفصولة بفاصلة أو بمفتاح Tab، ثم اختر هذا الأمر.',
  )
}

export const tableMenu = (context: EditorContext): MenuRow[] => [
  { label: 'إدراج جدول…', run: () => askTable(context.editor, context.actions.dialogs) },
  { label: 'تحويل النص إلى جدول', run: () => convertText(context) },
  { label: 'من ملف Excel…', run: () => tableFromWorkbook(context) },
  'line',
  ...QUICK_TABLES.map(({ label, make }) => ({ label, run: () => insertObject(context.editor, make()) })),
]
