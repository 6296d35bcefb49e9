// Where a document gets its recipients from: a table, a file of contacts, or the keyboard.

import { bridge } from '../../../../../bridge'
import { isolate, trWith } from '../../../i18n'
import { fileSign } from '../../../lib/fileSign'
import { decodeText } from '../../../office'
import { readXlsxTables } from '../../../office/workbookReading'
import type { EditorActions } from '../../actions'
import { openData } from '../../actions/dataFiles'
import { leftOutAgain } from '../../mailings/model/listEdits'
import {
  type ListFile,
  MAX_RECIPIENTS,
  newRow,
  type RecipientList,
  readList,
  readMatch,
  writeList,
} from '../../mailings/model/recipients'
import { hasText, listFromTable, readDelimited } from '../../mailings/model/tableLists'
import { cardsIn, listFromVCards } from '../../mailings/model/vCards'
import { readLayout } from '../../pageLayout'

const LIST_FILES = [{ name: 'قائمة مستلمين', extensions: ['xlsx', 'csv', 'tsv', 'txt'] }]
const CONTACT_FILES = [{ name: 'جهات اتصال', extensions: ['vcf', 'vcard'] }]
const NEW_LIST_COLUMNS = ['الاسم', 'الشركة', 'العنوان', 'المدينة']

interface Table {
  name?: string // of its sheet
  rows: string[][]
  above?: number // rows above the names of the columns
  totals?: number[] // rows that are nobody's
  truncated?: boolean
}

/** From the names of its columns on. */
const listRows = ({ rows, above = 0, totals = [] }: Table) =>
  rows.filter((row, at) => at >= above && !totals.includes(at) && hasText(row))

export const newList = (): RecipientList => ({
  source: '',
  columns: [...NEW_LIST_COLUMNS],
  rows: [newRow(NEW_LIST_COLUMNS.map(() => ''))],
  skip: null,
})

export function takeList({ ydoc, setLayout }: EditorActions, list: RecipientList): void {
  writeList(ydoc, list)
  if (!readLayout(ydoc).mergeType) setLayout({ mergeType: 'letters' })
}

const LOADED = 'تم تحميل {0} مستلم'
const LOADED_IN_PART = 'تم تحميل {0} مستلم. القائمة أكبر من الحد المسموح، فلم يُحمَّل باقيها.'
const LOADED_WITH_ALL = 'تم تحميل {0} مستلم، وكلهم محددون، ومنهم من استبعدتهم من قبل.'

function takeLoaded(actions: EditorActions, list: RecipientList, news: string): void {
  takeList(actions, list)
  actions.toast(trWith(news, list.rows.length))
}

async function pickFile(actions: EditorActions, filters: typeof LIST_FILES) {
  try {
    return await openData(actions, filters)
  } catch (error) {
    console.error('[merge]', error)
    await actions.dialogs.info('تعذّرت قراءة القائمة', 'تعذّر فتح الملف.')
    return null
  }
}

async function readTables(name: string, data: Uint8Array): Promise<Table[]> {
  if (/\.xlsx$/i.test(name)) return readXlsxTables(data)
  const text = decodeText(data)
  return [{ rows: text.includes('\0') ? [] : readDelimited(text) }] // no text file holds a null
}

/** Null when the user picks no sheet. */
async function readTable({ dialogs }: EditorActions, name: string, data: Uint8Array): Promise<Table | null> {
  const sheets = await readTables(name, data)
  if (sheets.length < 2) return sheets[0] ?? { rows: [] }
  const options = sheets.map((sheet, at) => ({ value: String(at), label: sheet.name ?? '', own: true }))
  const field = { name: 'sheet', label: 'الورقة التي فيها القائمة', value: '0', options }
  const values = await dialogs.form('اختر الورقة', [field], 'متابعة')
  return values && sheets[Number(values.sheet)]
}

async function listIn(path: string, source: string, table: Table): Promise<RecipientList | null> {
  const list = listFromTable(source, listRows(table))
  if (!list?.rows.length) return null
  const words = JSON.stringify([list.columns, ...list.rows.map(row => row.values)])
  return {
    ...list,
    file: { path, sheet: table.name ?? '', sign: await fileSign(new TextEncoder().encode(words)) },
  }
}

/**
 * What the list's file on this computer holds now, under the headings by which it was read: fields name them. Null where there
 * is no such list, as in a file that was moved.
 */
export async function listNow(
  { source, columns }: RecipientList,
  file: ListFile,
): Promise<RecipientList | null> {
  const data = await bridge?.readDataFile(file.path).catch(() => null)
  const tables = data ? await readTables(file.path, data).catch((): Table[] => []) : []
  const table = tables.find(({ name = '' }) => name === file.sheet)
  if (!table) return null
  const now = await listIn(file.path, source, table)
  if (!table.above || now?.file?.sign === file.sign) return now
  const fromTop = await listIn(file.path, source, { ...table, above: 0 })
  const isOwn = fromTop?.file?.sign === file.sign || fromTop?.columns.join() === columns.join()
  return isOwn ? fromTop : now
}

/** Whether the second list is what the file of the first one holds by now. */
const isReloaded = ({ file }: RecipientList, next: RecipientList): boolean =>
  !!file?.path && file.path === next.file?.path && file.sheet === next.file.sheet

/** A list that is loaded again keeps its rule and whom it left out. `moved` is one whose file was not found where it was. */
export async function fromFile(actions: EditorActions, moved: RecipientList | null = null): Promise<void> {
  const file = await pickFile(actions, LIST_FILES)
  if (!file?.data) return
  const table = await readTable(actions, file.name, file.data).catch((error): Table => {
    console.error('[merge]', error)
    return { rows: [] }
  })
  if (!table) return
  const list = await listIn(file.path, file.name, table)
  const isCut = !!table.truncated || listRows(table).length - 1 > MAX_RECIPIENTS
  if (list) {
    const stored = readList(actions.ydoc)
    const before = moved ?? (stored && isReloaded(stored, list) ? stored : null)
    const again = before && leftOutAgain(before, list, readMatch(actions.ydoc))
    const news = before && !again ? LOADED_WITH_ALL : LOADED
    return takeLoaded(
      actions,
      { ...(again ?? list), skip: before?.skip ?? null },
      isCut ? LOADED_IN_PART : news,
    )
  }
  const message = 'لم نجد مستلمين في "{0}". يجب أن يكون الصف الأول أسماء الأعمدة، وتحته صف لكل مستلم.'
  await actions.dialogs.info('تعذّرت قراءة القائمة', trWith(message, isolate(file.name)))
}

export async function fromContacts(actions: EditorActions): Promise<void> {
  const file = await pickFile(actions, CONTACT_FILES)
  if (!file?.data) return
  const text = decodeText(file.data)
  const list = listFromVCards(file.name, text)
  const isCut = cardsIn(text).length > MAX_RECIPIENTS
  if (list) return takeLoaded(actions, list, isCut ? LOADED_IN_PART : LOADED)
  await actions.dialogs.info(
    'تعذّرت قراءة جهات الاتصال',
    trWith('لم نجد جهات اتصال في "{0}".', isolate(file.name)),
  )
}
