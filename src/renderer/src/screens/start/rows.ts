// The rows of a file list: the account's documents and the recent files, one row for the two where they belong together.

import type { RecentFile } from '../../../../bridge'
import { isUntitled } from '../../lib/apps'
import type { DocEntry, DocStore } from '../../lib/docStore'
import { DAY_MS, midnightOf, shortFolder, shownTitle } from '../../lib/fileWords'

export interface FileListRow {
  key: string // the document's id, or "file:" and the path; favourites go by it
  title: string
  where: string
  modified: number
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

const fileRow = (file: RecentFile): FileListRow => ({
  key: `file:${file.path}`,
  title: file.name,
  where: shortFolder(file.folder),
  modified: file.modified,
  file,
})

export function buildRows(
  store: Pick<DocStore, 'links' | 'get'>,
  docs: readonly DocEntry[],
  files: readonly RecentFile[],
  accountLabel: string,
): FileListRow[] {
  const links = store.links() // read once: it is parsed from storage each time
  const ours = new Set(docs.map(doc => doc.id))
  const fileOf = new Map<string, RecentFile>()
  const alone: RecentFile[] = []
  for (const file of files) {
    const id = links.get(file.path)?.id
    if (!id || !store.get(id)) alone.push(file)
    else if (ours.has(id) && !fileOf.has(id)) fileOf.set(id, file)
  }
  const rows = docs.map(doc => {
    const file = fileOf.get(doc.id)
    if (!file) return docRow(doc, accountLabel)
    return { ...fileRow(file), key: doc.id, modified: Math.max(doc.updatedAt, file.modified), doc }
  })
  return newestFirst([...rows, ...alone.map(fileRow)])
}

export const accountRows = (docs: readonly DocEntry[], accountLabel: string): FileListRow[] =>
  newestFirst(docs.map(doc => docRow(doc, accountLabel)))

export const wordsOf = (...texts: string[]): string[] =>
  texts.join(' ').toLowerCase().split(/\s+/).filter(Boolean)

export function matches(row: FileListRow, words: readonly string[]): boolean {
  const text = `${row.title} ${row.doc?.title ?? ''} ${row.where} ${row.firstWords ?? ''}`.toLowerCase()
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
