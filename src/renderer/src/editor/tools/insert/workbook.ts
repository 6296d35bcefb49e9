// A table from a sheet of a workbook file.

import { isolate, trWith } from '../../../i18n'
import { WORKBOOK_FILES } from '../../../insertDialogs'
import { readXlsxTables } from '../../../office/workbookReading'
import type { SheetTable } from '../../../office/workbookRows'
import type { EditorContext } from '../../actions'
import { openData } from '../../actions/dataFiles'
import { insertObject } from './insertion'
import { makeTable } from './quickTables'

/**
 * Turns one sheet of a workbook file into a table whose first row is the header. The user is asked
 * for a sheet only when there are several. A file that cannot be read counts as one without
 * sheets, so it ends in the same message as an empty sheet. Rows past the limit are left out.
 */
const MOST_ROWS = 300

export async function tableFromWorkbook({ editor, actions }: EditorContext): Promise<void> {
  const { dialogs } = actions
  const file = await openData(actions, WORKBOOK_FILES)
  if (!file) return
  const sheets = await readXlsxTables(file.data).catch((error): SheetTable[] => {
    console.warn('[insert]', error)
    return []
  })
  let [sheet] = sheets
  if (sheets.length > 1) {
    const options = sheets.map(({ name }, i) => ({ value: String(i), label: name, own: true }))
    const answer = await dialogs.form(
      'اختر الورقة',
      [{ name: 'sheet', label: 'الورقة', options, value: '0' }],
      'إدراج',
    )
    if (!answer) return
    // The options carry the sheet's index as text, so "1" picks the second sheet.
    sheet = sheets[Number(answer.sheet)]
  }
  // Covers a file without sheets, a sheet without rows and a first row without cells.
  if (sheet?.rows[0]?.length) {
    // Columns of one width would break the dates and words of a wide sheet.
    const table = makeTable(sheet.rows.slice(0, MOST_ROWS), true)
    insertObject(editor, { ...table, attrs: { fit: 'contents' } })
  } else await dialogs.info('تعذّرت قراءة الملف', trWith('لم نجد جدولًا في "{0}".', isolate(file.name)))
}
