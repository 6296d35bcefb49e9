// The small dialogs of the Table Layout tab.

import { dialogResult } from '../../../../../common/bothChanges'
import { tr } from '../../../i18n'
import type { DialogField } from '../../../ui'
import { IS_GONE, untouched, YES_NO } from '../../../ui'
import type { EditorContext } from '../../actions'
import { askAbout } from '../../actions/askAbout'
import type { Side } from '../../paragraph'
import {
  canSort,
  canUnmerge,
  columnNames,
  currentSizes,
  type HeightRule,
  type Horizontal,
  hasPlaceForFormula,
  setCellPadding,
  setColumnWidth,
  setRowHeight,
  setTableAlign,
  setTableSide,
  sortTable,
  splitCellsInto,
  tableAttrs,
  tableFormula,
  tableSide,
  tableToText,
  unmergeCell,
} from '../../table'
import { asOneStep } from '../../undo/steps'
import { cm, toPx } from '../formatting/lengths'

/**
 * Dialog fields hold text, so the number goes in as a string and the answer comes back as one;
 * callers turn it back with `Number`.
 */
const number = (name: string, label: string, value: number): DialogField => ({
  name,
  label,
  type: 'number',
  value: String(value),
})

type Options = NonNullable<DialogField['options']>

/** The first option is chosen at first. */
const choice = (name: string, label: string, options: Options): DialogField => ({
  name,
  label,
  options,
  value: options[0].value,
})

/** For the table around the selection. Null also when others have deleted it meanwhile. */
async function askOfTable(
  context: EditorContext,
  title: string,
  fields: readonly DialogField[],
  submit?: string,
) {
  // Read before the dialog opens, while the selection is still the one the user asked about.
  const { $from } = context.editor.state.selection
  // Goes from the deepest level up to 1, so in a table within a table the inner one is found. From
  // depth 4 it tries 4, 3, 2, 1. Level 0, the document itself, is not tried, so a found depth is
  // never 0 and can be tested as true or false below.
  const depth = Array.from({ length: $from.depth }, (_, i) => $from.depth - i).find(
    level => $from.node(level).type.name === 'table',
  )
  const ask = () => context.actions.dialogs.form(title, fields, submit)
  // `before(depth)` is the position just in front of the table. askAbout wraps the reply, so it is
  // unwrapped here, and a missing result becomes null just like a cancelled dialog. Callers need
  // only one test.
  return depth ? ((await askAbout(context, $from.before(depth), ask))?.answer ?? null) : ask()
}

const MOST_PARTS = 20

/**
 * A cell that is already merged is taken apart at once, without a question; only other cells lead
 * to the dialog.
 */
export async function askSplitCells(context: EditorContext): Promise<void> {
  const { editor } = context
  if (canUnmerge(editor.state)) {
    unmergeCell(editor)
    return
  }
  const fields = [number('cols', 'عدد الأعمدة', 2), number('rows', 'عدد الصفوف', 1)]
  const answer = await askOfTable(context, 'تقسيم الخلايا', fields)
  // Brings any text to a whole number from 1 to MOST_PARTS: '2.7' gives 2, '50' gives 20, '-3'
  // gives 1, and empty or unreadable text gives 1.
  const parts = (text: string) => Math.min(MOST_PARTS, Math.max(1, Math.trunc(Number(text)) || 1))
  if (answer) splitCellsInto(editor, parts(answer.cols), parts(answer.rows))
}

/**
 * The empty value stands for a table without an alignment of its own; askProperties turns it into
 * null.
 */
const TABLE_ALIGNS = [
  { value: '', label: 'الافتراضية' },
  { value: 'right', label: 'يمين' },
  { value: 'center', label: 'توسيط' },
  { value: 'left', label: 'يسار' },
]
const TABLE_SIDES = [
  { value: 'rtl', label: 'من اليمين لليسار' },
  { value: 'ltr', label: 'من اليسار لليمين' },
]
const HEIGHT_RULES = [
  { value: 'atLeast', label: 'على الأقل' },
  { value: 'exact', label: 'بالضبط' },
]

export async function askProperties(context: EditorContext): Promise<void> {
  const { editor } = context
  const sizes = currentSizes(editor)
  // Kept as shown, in centimetres, to be compared with the answer. Comparing pixels instead could
  // take a field nobody touched for a change, because of the conversion.
  const [shownHeight, shownWidth] = [cm(sizes.height), cm(sizes.width)]
  const side = tableSide(editor)
  const align = tableAttrs(editor).tableAlign ?? ''
  const answer = await askOfTable(context, 'خصائص الجدول', [
    { ...choice('align', 'محاذاة الجدول', TABLE_ALIGNS), value: align },
    { ...choice('side', 'اتجاه الجدول', TABLE_SIDES), value: side },
    number('height', 'ارتفاع الصف (سم، 0 = تلقائي)', shownHeight),
    choice('rule', 'الارتفاع', HEIGHT_RULES),
    number('width', 'عرض العمود (سم)', shownWidth),
  ])
  if (!answer) return
  const [height, width] = [Number(answer.height), Number(answer.width)]
  // Up to four commands are run together so that one undo takes back the whole dialog. Each runs
  // only for a value that differs from what was shown. An emptied height reads as 0 and becomes
  // null, the automatic height; an emptied width also reads as 0 but is skipped.
  asOneStep(editor, () => {
    if (answer.align !== align) setTableAlign(editor, (answer.align as Horizontal) || null)
    if (answer.side !== side) setTableSide(editor, answer.side as Side)
    const rule = answer.rule as HeightRule
    if (height !== shownHeight) setRowHeight(editor, Math.round(toPx(height)) || null, rule)
    if (width > 0 && width !== shownWidth) setColumnWidth(editor, toPx(width))
  })
}

/**
 * In pixels, used for a table that stores no padding of its own.
 */
const STANDARD_MARGINS = { t: 3, b: 3, l: 7, r: 7 }

export async function askCellMargins(context: EditorContext): Promise<void> {
  const { editor } = context
  // A function because it is needed twice: for the dialog, and again after the answer, when the
  // table may hold other margins.
  const fieldsNow = () => {
    const { t, b, l, r } = { ...STANDARD_MARGINS, ...tableAttrs(editor).cellPad }
    return [
      number('t', 'أعلى (سم)', cm(t)),
      number('b', 'أسفل (سم)', cm(b)),
      number('l', 'يسار (سم)', cm(l)),
      number('r', 'يمين (سم)', cm(r)),
    ]
  }
  const fields = fieldsNow()
  const typed = await askOfTable(context, 'هوامش الخلية', fields)
  if (!typed) return
  // Compares three sets: the values at opening, those typed, and those in the table now. The last
  // must be read after the wait, or a change made by others in the meantime would go unseen.
  const answer = dialogResult(untouched(fields), typed, untouched(fieldsNow()))
  // Gives whole pixels, never below zero; empty or unreadable text counts as 0.
  const side = (name: string) => Math.max(0, Math.round(toPx(Number(answer[name]) || 0)))
  setCellPadding(editor, { t: side('t'), b: side('b'), l: side('l'), r: side('r') })
}

const ORDERS = [
  { value: 'asc', label: 'تصاعدي' },
  { value: 'desc', label: 'تنازلي' },
]

export async function askSort(context: EditorContext, order = 'asc'): Promise<void> {
  const { editor, actions } = context
  if (!canSort(editor)) {
    await actions.dialogs.info('فرز', 'في الجدول خلايا تمتد على عدة صفوف. قسّمها أولًا، ثم افرز.')
    return
  }
  const names = columnNames(editor)
  // The value is the column's number counted from 0, but a column without a title is shown counted
  // from 1: column 0 becomes 'العمود 1'.
  const columns = names.map(({ col, label }) => ({
    value: String(col),
    label: label || `${tr('العمود')} ${col + 1}`,
    own: true,
  }))
  const fields = [
    choice('c1', 'فرز حسب', columns),
    { ...choice('o1', 'الترتيب', ORDERS), value: order },
    choice('c2', 'ثم حسب', [{ value: '', label: '—' }, ...columns]),
    choice('o2', 'الترتيب', ORDERS),
    choice('header', 'الصف الأول عناوين', YES_NO),
  ]
  const answer = await askOfTable(context, 'فرز', fields, 'فرز')
  if (!answer) return
  // Read again after the wait, to be set against `names` from before the dialog.
  const now = columnNames(editor)
  /** Where others have put in columns or deleted some, it is known by its title. */
  const standing = (typed: string) => {
    const title = names.find(({ col }) => String(col) === typed)?.label
    if (now.length === names.length || !title) return Number(typed)
    // If 'Age' was column 1 and someone has put a column in front, the typed '1' leads to 'Age'
    // and then to column 2. A title that is no longer there gives undefined.
    return now.find(({ label }) => label === title)?.col
  }
  // Drops the second key when it was left at '—'. Column 0 stays, because the string '0' counts as
  // true.
  const keys = [1, 2]
    .filter(n => answer[`c${n}`])
    .map(n => ({ col: standing(answer[`c${n}`]), desc: answer[`o${n}`] === 'desc' }))
  const known = keys.flatMap(({ col, desc }) => (col === undefined ? [] : [{ col, desc }]))
  // One lost column stops the whole sort; sorting by the remaining key would give an order the
  // user did not ask for.
  if (known.length < keys.length) actions.toast(IS_GONE)
  else sortTable(editor, known, answer.header === 'yes')
}

const SEPARATORS = [
  { value: '\t', label: 'علامات الجدولة' },
  { value: ',', label: 'فواصل', en: 'Commas' },
  { value: '،', label: 'فواصل عربية' },
  { value: ' - ', label: 'شرطات' },
]

/**
 * The separator is used exactly as listed, including the spaces around the dash.
 */
export async function askToText(context: EditorContext): Promise<void> {
  const answer = await askOfTable(context, 'تحويل إلى نص', [choice('sep', 'فصل النص بـ', SEPARATORS)])
  if (answer) tableToText(context.editor, answer.sep)
}

const NUMBER_FORMATS = [
  { value: '', label: 'عام' },
  ...['0', '0.00', '#,##0', '#,##0.00'].map(value => ({ value, label: value, own: true })),
]

export async function askFormula(context: EditorContext): Promise<void> {
  const { editor, actions } = context
  const { dialogs } = actions
  if (!hasPlaceForFormula(editor)) {
    await dialogs.info('صيغة', 'ضع المؤشر في الخلية التي تريد النتيجة فيها، ثم اختر الصيغة.')
    return
  }
  const answer = await askOfTable(context, 'صيغة', [
    { name: 'f', label: 'الصيغة', value: '=SUM(ABOVE)' },
    choice('fmt', 'تنسيق الأرقام', NUMBER_FORMATS),
  ])
  // The formula is put in by this very test. A cancelled dialog ends before it, and a null answer
  // leads on to the list of formulas that can be used.
  if (!answer || tableFormula(editor, answer.f, answer.fmt) !== null) return
  await dialogs.info(
    'صيغة',
    'الصيغ المتاحة: =SUM(ABOVE) وAVERAGE وCOUNT وMAX وMIN وPRODUCT، مع ABOVE أو BELOW أو LEFT أو RIGHT.',
  )
}
