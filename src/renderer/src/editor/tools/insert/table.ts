// New tables.

import type { Editor } from '@tiptap/core'
import type { Dialogs } from '../../../ui'

interface TableSize {
  rows: number
  columns: number
  header: boolean
}

const MOST_ROWS = 200
const MOST_COLUMNS = 40

export const insertTable = (editor: Editor, { rows, columns, header }: TableSize): boolean =>
  editor.chain().focus().insertTable({ rows, cols: columns, withHeaderRow: header }).run()

export async function askTable(editor: Editor, dialogs: Dialogs): Promise<void> {
  const answer = await dialogs.form(
    'إدراج جدول',
    [
      { name: 'columns', label: 'عدد الأعمدة', type: 'number', value: '3' },
      { name: 'rows', label: 'عدد الصفوف', type: 'number', value: '3' },
      {
        name: 'first',
        label: 'الصف الأول',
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
