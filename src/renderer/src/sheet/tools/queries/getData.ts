// Get Data: a source is chosen, and the editor opens on a new query of it.

import { bridge, type FileFilter } from '../../../../../bridge'
import { TOO_LARGE } from '../../../lib/fileWords'
import { tellDamage } from '../../../lib/openedFile'
import { listHere, type SheetController } from '../../commands'
import { quoted, rangeName } from '../../model/address'
import { wholeList } from '../../model/lists/lists'
import {
  type QueryDraft,
  type RecentSource,
  rememberSource,
  type SourceKind,
  UNREADABLE_BOOK,
} from '../../queries'
import { openPictureBytes, openPictureOnClipboard } from '../recognition'
import { SOURCE_HOST } from './context'
import { QUERY_EDITOR } from './QueryEditor'

/**
 * Turns a chosen source into an unsaved query draft and opens the editor on it. `getData` branches
 * on the kind: web addresses and ranges have their own paths, pictures go to recognition, and the
 * remaining kinds begin with a file dialog. Files and web addresses meet in `openSource`, which
 * also serves recent sources. A cancelled question ends the path quietly, and a failed read is
 * told to the user before it ends.
 */
export type DataKind = SourceKind | 'range' | 'picture' | 'pictureClipboard'

/**
 * Keyed by the kinds that are left once `getData` has dealt with the others, so `FILTERS[kind]`
 * always finds an entry.
 */
const FILTERS = {
  csv: { name: 'ملفات نصية', extensions: ['csv', 'txt', 'tsv', 'prn'] },
  json: { name: 'JSON', extensions: ['json'] },
  xlsx: { name: 'مصنفات Excel', extensions: ['xlsx', 'xlsm'] },
  picture: { name: 'صور', extensions: ['png', 'jpg', 'jpeg', 'bmp', 'webp', 'gif'] },
} satisfies Record<string, FileFilter>

const UNREADABLE = 'تعذّر قراءة الملف'
const MOVED = 'ربما نُقل الملف أو حُذف.'

/**
 * Gives nothing on a cancel and null after a reported failure; the caller treats both as the end.
 */
async function chooseFile({ dialogs }: SheetController, filter: FileFilter) {
  try {
    const file = await bridge?.openDataFile([filter])
    // Awaited, so the user is told of any damage before the next dialog opens.
    if (file) await tellDamage(dialogs.info, file)
    return file
  } catch (error) {
    // The cause is recognised by the error's text; a failure without that marker is explained as a
    // moved or deleted file.
    await dialogs.info(UNREADABLE, String(error).includes('too_large') ? TOO_LARGE : MOVED)
    return null
  }
}

/** Null when the user cancels, or has been told why there is none. */
async function chooseSheet(ctl: SheetController, path: string, read?: Uint8Array): Promise<string | null> {
  const { dialogs } = ctl
  // Bytes from the file dialog are used again; a source opened by path alone is read here.
  const bytes = read ?? (await SOURCE_HOST.readDataFile(path))
  // A failed parse becomes null, while `bytes` still tells it apart from a file that couldn't be
  // read. The message below depends on that difference.
  const book = bytes && (await ctl.whileBusy(SOURCE_HOST.readWorkbook(bytes)).catch(() => null))
  if (!book) {
    await dialogs.info(UNREADABLE, bytes ? UNREADABLE_BOOK : MOVED)
    return null
  }
  const options = book.sheets.map(({ name = '' }) => ({ value: name, label: name, own: true }))
  // With one sheet there is nothing to choose, so no dialog is shown.
  if (options.length === 1) return options[0].value
  const field = { name: 'sheet', label: 'اختر الورقة', value: options[0].value, options }
  return (await dialogs.form('المتصفح', [field], 'تحويل البيانات'))?.sheet ?? null
}

/** `bytes` are those of a file that was just read. */
export async function openSource(
  ctl: SheetController,
  source: RecentSource,
  bytes?: Uint8Array,
): Promise<void> {
  const { kind, path, url } = source
  // Cuts from the last dot on: sales.v2.csv becomes sales.v2.
  const name = source.name.replace(/\.[^.]*$/, '')
  // The draft has no target, so the editor offers a new sheet for it.
  const draft: QueryDraft = {
    name,
    kind,
    source: kind === 'web' ? { url } : { path },
    header: true,
    skipsTitles: true,
    steps: {},
  }
  if (kind === 'xlsx') {
    const sheet = await chooseSheet(ctl, path ?? '', bytes)
    // Compared with null, because a sheet without a name gives an empty string, which is a valid
    // answer.
    if (sheet === null) return
    draft.name = `${name} - ${sheet}`
    draft.source.sheet = sheet
  }
  // Comes after the sheet is chosen, so a cancelled or unreadable workbook doesn't enter the
  // recent sources.
  rememberSource(source)
  ctl.show(QUERY_EDITOR, { draft })
}

async function fromWeb(ctl: SheetController): Promise<void> {
  const field = {
    name: 'url',
    label: 'عنوان URL',
    dir: 'ltr',
    placeholder: 'https://example.com/data.csv',
  } as const
  const url = (await ctl.dialogs.form('من ويب', [field]))?.url.trim()
  if (!url) return
  // The pattern admits only the two web schemes, and `canParse` ensures that `new URL` below can't
  // throw.
  if (!/^https?:\/\//i.test(url) || !URL.canParse(url)) {
    return ctl.dialogs.info('عنوان غير صالح', 'اكتب عنوانًا يبدأ بـ https:// أو http://')
  }
  const { host, pathname } = new URL(url)
  // A trailing slash is dropped, so an address with no path is named by its host alone.
  return openSource(ctl, { kind: 'web', url, name: host + readablePath(pathname).replace(/\/$/, '') })
}

/**
 * Shows escaped letters as themselves in the query's name. `decodeURI` throws on malformed
 * escapes, and the path is then kept as written.
 */
function readablePath(path: string): string {
  try {
    return decodeURI(path)
  } catch {
    return path // escapes that are no UTF-8
  }
}

/**
 * Takes the active table if there is one, otherwise the list around the active cell. The sheet's
 * name is part of the stored range, so the range doesn't depend on which sheet is active later.
 */
function fromRange(ctl: SheetController): void {
  const { sheet, cmd } = ctl
  const table = cmd.activeTable
  const list = listHere(ctl)
  const range = table?.range ?? wholeList(list)
  const draft: QueryDraft = {
    name: table?.name ?? `${sheet.name} ${rangeName(range)}`,
    kind: 'range',
    source: { range: quoted(sheet.name) + rangeName(range) },
    header: list.headings > 0,
    steps: {},
  }
  ctl.show(QUERY_EDITOR, { draft })
}

export async function getData(ctl: SheetController, kind: DataKind): Promise<void> {
  if (kind === 'web') return fromWeb(ctl)
  if (kind === 'range') return fromRange(ctl)
  if (kind === 'pictureClipboard') return openPictureOnClipboard(ctl)
  const file = await chooseFile(ctl, FILTERS[kind])
  if (!file) return
  const { name, path, data } = file
  // The bytes save `openSource` a second read of a workbook; for csv and json it passes on the
  // path alone.
  return kind === 'picture' ? openPictureBytes(ctl, name, data) : openSource(ctl, { kind, name, path }, data)
}
