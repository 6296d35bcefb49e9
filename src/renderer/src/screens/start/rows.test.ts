import { expect, test } from 'vitest'
import type { DocEntry } from '../../lib/docStore'
import { DAY_MS, midnightOf } from '../../lib/fileWords'
import { buildRows, groupByDate, matches, recentFolders, wordsOf } from './rows'

const doc = (id: string, updatedAt: number, title = id): DocEntry => ({ id, title, createdAt: 0, updatedAt })
const file = (name: string, modified: number, folder = 'D:\\Work') => ({
  path: `${folder}\\${name}`,
  name,
  folder,
  modified,
  openedAt: 0,
})

test('a document made from a recent file is one row, named by the file', () => {
  const docs = [doc('report', 10), doc('plain', 20)]
  const all = [...docs, doc('book', 5)] // of another app
  const store = {
    get: (id: string) => all.find(entry => entry.id === id),
    links: () =>
      new Map(
        Object.entries({
          'report.docx': 'report',
          'copy.docx': 'report',
          'book.xlsx': 'book',
          'old.docx': 'gone',
        }).map(([name, id]) => [`D:\\Work\\${name}`, { id, modified: 0 }]),
      ),
  }
  const files = [file('report.docx', 30), file('copy.docx', 40), file('book.xlsx', 50), file('old.docx', 15)]
  const rows = buildRows(store, docs, files, 'here')
  expect(rows.map(row => [row.key, row.title, row.where, row.modified])).toEqual([
    ['report', 'report.docx', 'D: » Work', 30],
    ['plain', 'plain', 'here', 20],
    ['file:D:\\Work\\old.docx', 'old.docx', 'D: » Work', 15],
  ])
})

test('a search finds every word in title, stored title or place', () => {
  const row = {
    key: 'a',
    title: 'Untitled document',
    where: 'Documents » Reports',
    modified: 0,
    doc: doc('a', 0, 'مستند بدون عنوان'),
  }
  expect(matches(row, wordsOf('untitled', ' REPORTS '))).toBe(true)
  expect(matches(row, wordsOf('بدون'))).toBe(true)
  expect(matches(row, wordsOf('untitled other'))).toBe(false)
  expect(matches(row, wordsOf('  '))).toBe(true)
})

test('rows fall into the days since midnight', () => {
  const now = new Date(2026, 4, 20, 12).getTime()
  const midnight = midnightOf(now)
  const times = [now + DAY_MS, midnight, midnight - 1, midnight - 7 * DAY_MS, midnight - 7 * DAY_MS - 1]
  const rows = times.map(modified => ({ key: String(modified), title: '', where: '', modified }))
  expect(groupByDate(rows, now).map(group => [group.label, group.rows.length])).toEqual([
    ['اليوم', 2],
    ['أمس', 1],
    ['الأسبوع الماضي', 1],
    ['الأقدم', 1],
  ])
})

test('a folder stands once, dated by its newest file', () => {
  expect(recentFolders([file('a', 1), file('b', 9), file('c', 5, 'E:\\')])).toEqual([
    { path: 'D:\\Work', modified: 9 },
    { path: 'E:\\', modified: 5 },
  ])
})
