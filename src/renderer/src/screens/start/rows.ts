// The rows of a file list: the account's documents and the recent files, one row for the two where they belong together.

import type { RecentFile } from '../../../../bridge'
import { tr } from '../../i18n'
import { type DocKind, isUntitled } from '../../lib/apps'
import type { DocEntry, DocStore } from '../../lib/docStore'
import { titleOfFile } from '../../lib/fileLinks'
import { DAY_MS, midnightOf, shortFolder, shownTitle } from '../../lib/fileWords'
import { searchText } from '../../lib/textSearch'

export interface FileListRow {
  key: string // the document's id, or "file:" and the path; favourites go by it
  title: string
  where: string
  modified: number
  note?: string // about the file, as shown
  doc?: DocEntry
  firstWords?: string
  file?: RecentFile
}

/** Nobody named it: its first words tell what it is. */
export const isNameless = ({ doc, file }: FileListRow): boolean => !file && !!doc && isUntitled(doc.title)

export const withFirstWords = (
  rows: readonly FileListRow[],
  words: ReadonlyMap<string, string>,
): FileListRow[] => rows.map(row => ({ ...row, firstWords: row.doc && words.get(row.doc.id) }))

const newestFirst = <T extends { modified: number }>(rows: T[]) =>
  rows.sort((a, b) => b.modified - a.modified)

const docRow = (doc: DocEntry, accountLabel: string): FileListRow => ({
  key: doc.id,
  title: shownTitle(doc),
  where: accountLabel,
  modified: doc.updatedAt,
  doc,
})

const BEHIND = 'ليست فيه آخر تغييراتك'

const fileRow = (file: RecentFile, isBehind: boolean): FileListRow => ({
  key: `file:${file.path}`,
  title: file.name,
  where: shortFolder(file.folder),
  modified: file.modified,
  note: isBehind ? tr(BEHIND) : undefined,
  file,
})

/** The document in its file: named and dated by the file as long as that holds what the document does. */
function linkedRow(doc: DocEntry, file: RecentFile, isBehind: boolean): FileListRow {
  const isNamesake = doc.title === titleOfFile(file.name)
  const folder = shortFolder(file.folder)
  return {
    key: doc.id,
    title: isNamesake && !isBehind ? file.name : shownTitle(doc),
    where: isNamesake && !isBehind ? folder : `${folder} » ${file.name}`,
    modified: isBehind ? doc.updatedAt : file.modified,
    note: isBehind ? tr(BEHIND) : undefined,
    doc,
    file,
  }
}

export function buildRows(
  store: Pick<DocStore, 'links' | 'get' | 'fileOf' | 'leftBehind'>,
  docs: readonly DocEntry[],
  files: readonly RecentFile[],
  accountLabel: string,
  kind: DocKind,
): FileListRow[] {
  const isLeftBehind = ({ path, modified }: RecentFile) => !!store.leftBehind(path, modified, kind)
  const links = store.links()
  const ours = new Set(docs.map(doc => doc.id))
  const fileOf = new Map<string, RecentFile>()
  const alone: RecentFile[] = []
  for (const file of files) {
    const link = links[file.path]
    const isKnown = !!link && !!store.get(link.id)
    if (isKnown && !ours.has(link.id)) continue
    // Changed by another program, or left when the document was saved elsewhere, it opens with what it holds itself. One whose
    // last changes are in another account opens there.
    const isChanged = isKnown && link.modified > 0 && link.modified !== file.modified
    const isHome = isKnown && !isChanged && store.fileOf(link.id)?.path === file.path
    if (isHome && !isLeftBehind(file)) fileOf.set(link.id, file)
    else alone.push(file)
  }
  const rows = docs.map(doc => {
    const file = fileOf.get(doc.id)
    return file ? linkedRow(doc, file, !!links[file.path].behind) : docRow(doc, accountLabel)
  })
  // What was worked on last stands first, also where its file is older. Of a document that is in its file, that tells when.
  const used = ({ doc, file, modified }: FileListRow) => {
    const link = file && links[file.path]
    return link?.written && !link.behind ? modified : Math.max(doc?.updatedAt ?? 0, modified)
  }
  return [...rows, ...alone.map(file => fileRow(file, isLeftBehind(file)))].sort((a, b) => used(b) - used(a))
}

export const accountRows = (docs: readonly DocEntry[], accountLabel: string): FileListRow[] =>
  newestFirst(docs.map(doc => docRow(doc, accountLabel)))

export const wordsOf = (...texts: string[]): string[] =>
  searchText(texts.join(' ')).split(/\s+/).filter(Boolean)

export function matches(row: FileListRow, words: readonly string[]): boolean {
  const text = searchText(`${row.title} ${row.doc?.title ?? ''} ${row.where} ${row.firstWords ?? ''}`)
  return words.every(word => text.includes(word))
}

export interface RowGroup {
  label: string
  rows: FileListRow[]
}

/** By the day of the last change, newest first; groups without rows are left out. */
export function groupByDate(rows: readonly FileListRow[], now = Date.now()): RowGroup[] {
  const midnight = midnightOf(now)
  const spans = [
    { label: 'اليوم', from: midnight },
    { label: 'أمس', from: midnight - DAY_MS },
    { label: 'الأسبوع الماضي', from: midnight - 7 * DAY_MS },
    { label: 'الأقدم', from: Number.NEGATIVE_INFINITY },
  ]
  const groups = spans.map(({ label }): RowGroup => ({ label, rows: [] }))
  for (const row of rows) groups[spans.findIndex(span => row.modified >= span.from)].rows.push(row)
  return groups.filter(group => group.rows.length)
}

export interface RecentFolder {
  path: string
  modified: number // of its newest recent file
}

export function recentFolders(files: readonly RecentFile[]): RecentFolder[] {
  const times = new Map<string, number>()
  for (const { folder, modified } of files) times.set(folder, Math.max(modified, times.get(folder) ?? 0))
  return newestFirst([...times].map(([path, modified]) => ({ path, modified })))
}
