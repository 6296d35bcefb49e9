// New tables.

import { type Editor, findParentNode } from '@tiptap/core'
import type { Transaction } from '@tiptap/pm/state'
import type { Dialogs, MenuRow } from '../../../ui'
import type { EditorContext } from '../../actions'
import { goBesideSelected, leaveBookmarks } from '../../input'
import { sideOfTextAt } from '../../paragraph'
import { emptyLookText } from '../../schema/emptyLook'
import { textToTable } from '../../table'
import { edit, insertObject, leaveWord } from './insertion'
import { QUICK_TABLES } from './quickTables'
import { tableFromWorkbook } from './workbook'

/**
 * Inserts new tables: of a size asked for in a dialog, from selected text, from a workbook or from
 * the ready ones. A table of a given size is made by one chain of commands on one transaction. The
 * caret's look is noted before the stored marks are cleared, then the table goes in, and then its
 * cells are given that look. Typed sizes are checked before the chain begins.
 */
interface TableSize {
  rows: number
  columns: number
  header: boolean
}

/**
 * The message in `askTable` repeats both limits as written text, so they must change together.
 */
const MOST_ROWS = 200
const MOST_COLUMNS = 40

/** The size and font of what would be typed at the caret. */
function typedLook({ storedMarks, selection }: Transaction): string | null {
  // Stored marks go first, since they are what the next typed letter would get. An empty list of
  // them counts too, and means no marks; only null falls back to the marks at the caret.
  const marks = storedMarks ?? selection.$from.marks()
  const { fontSize, fontFamily } = marks.find(({ type }) => type.name === 'textStyle')?.attrs ?? {}
  return emptyLookText([{ type: 'textStyle', attrs: { fontSize, fontFamily } }])
}

/**
 * A new table has the letters of its text, as has the line that it needs below it at the end of a document. It keeps its
 * side: turned by its first letters, it would take them from the cell that was clicked.
 */
function lookLikeText(tr: Transaction, emptyLook: string | null): true {
  const table = findParentNode(({ type }) => type.name === 'table')(tr.selection)
  // True even without a table, because a command that returns false would make the whole chain
  // report failure.
  if (!table) return true
  tr.setNodeAttribute(table.pos, 'dir', sideOfTextAt(tr.doc, table.pos))
  if (!emptyLook) return true
  table.node.descendants((node, pos) => {
    // `descendants` counts from the start of the table's content, so `table.start` is added.
    // Setting attributes changes no sizes, so the positions stay right through the loop.
    if (node.isTextblock) tr.setNodeAttribute(table.start + pos, 'emptyLook', emptyLook)
  })
  const end = table.pos + table.node.nodeSize
  // True only for a table that ends the document: one at 10 with a size of 30 ends at 40, and so
  // does the document's content.
  if (end === tr.doc.content.size) tr.insert(end, tr.doc.type.schema.nodes.paragraph.create({ emptyLook }))
  return true
}

export const insertTable = (editor: Editor, { rows, columns, header }: TableSize): boolean =>
  edit(editor, () => {
    leaveWord(editor, true)
    let look: string | null = null
    editor
      .chain()
      .focus()
      .command(({ tr }) => {
        goBesideSelected(tr, true)
        leaveBookmarks(tr)
        look = typedLook(tr)
        tr.setStoredMarks([]) // the framework would give them to the table, which then leaves an empty line above it
        return true
      })
      .insertTable({ rows, cols: columns, withHeaderRow: header })
      .command(({ tr }) => lookLikeText(tr, look))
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
  // The editor may have gone while the dialog was open.
  if (!answer || editor.isDestroyed) return
  // "2.6" becomes 3, an empty text 0, and letters become NaN.
  const [rows, columns] = [answer.rows, answer.columns].map(text => Math.round(Number(text)))
  // Negated as a whole on purpose: each comparison with NaN is false, so letters are refused here,
  // while a test such as `rows < 1` would let them through.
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
