/*
 * Checks how documents and files are merged into rows, searched, grouped by day and reduced to
 * folders. The times are small made-up numbers, where larger means newer, except in the grouping
 * test, which needs real days. The merging test gives buildRows a plain object as its store but
 * the real fileOf over the same links, so the choice of a document's own file is tested along with
 * the rows.
 */
import { expect, test } from 'vitest'
import type { DocEntry } from '../../lib/docStore'
import { type FileLink, fileOf } from '../../lib/fileLinks'
import { DAY_MS, midnightOf } from '../../lib/fileWords'
import { buildRows, groupByDate, matches, recentFolders, wordsOf } from './rows'

/**
 * The id doubles as the title, so the document 'report' is a namesake of report.docx without
 * further setup.
 */
const doc = (id: string, updatedAt: number, title = id): DocEntry => ({ id, title, createdAt: 0, updatedAt })
const file = (name: string, modified: number, folder = 'D:\\Work') => ({
  path: `${folder}\\${name}`,
  name,
  folder,
  modified,
  openedAt: 0,
})

test('a document and its file are one row, named by the file as long as that has all of it', () => {
  const docs = [
    doc('report', 10),
    doc('plain', 20),
    doc('Own name', 15),
    doc('late', 60),
    doc('other', 5),
    doc('older', 1),
  ]
  // The store knows 'book' but the list passed in does not have it. Its file must therefore
  // vanish, although its time of 50 would put it second.
  const all = [...docs, doc('book', 5)] // of another app
  // Each link lacks what its case does not need: modified 0 means no time to compare with, so
  // named.docx (file time 3) does not count as changed.
  const links = Object.fromEntries(
    Object.entries<Partial<FileLink>>({
      'left.docx': { id: 'report', modified: 40 }, // when it was saved elsewhere
      'report.docx': { id: 'report', modified: 30 },
      'named.docx': { id: 'Own name' },
      'late.docx': { id: 'late', modified: 7, behind: 'here' },
      'other.txt': { id: 'other', modified: 4 }, // which it was read from
      'other.docx': { id: 'other', modified: 8 }, // and changed since
      'book.xlsx': { id: 'book' },
      'old.docx': { id: 'older', modified: 2 },
      'away.docx': { id: 'gone' },
    }).map(([name, link]) => [`D:\\Work\\${name}`, { id: '', modified: 0, ...link }]),
  )
  const store = {
    get: (id: string) => all.find(entry => entry.id === id),
    links: () => links,
    fileOf: (id: string) => fileOf(links, id),
    leftBehind: (path: string) => (path.endsWith('old.docx') ? 'of the last account' : null),
  }
  const files = [
    file('left.docx', 40),
    file('report.docx', 30),
    file('named.docx', 3),
    file('late.docx', 7),
    file('other.txt', 4),
    file('other.docx', 9),
    file('book.xlsx', 50),
    file('old.docx', 2),
    file('away.docx', 0),
  ]
  const rows = buildRows(store, docs, files, 'here', 'word')
  // The order follows the last use, not the time shown: 'Own name' shows its file's 3 but was
  // edited at 15, so it stands between 20 and 9. other.docx has 9 against the 8 in its link, so it
  // counts as changed and stands alone.
  expect(rows.map(row => [row.key, row.title, row.where, row.modified, !!row.note])).toEqual([
    ['late', 'late', 'D: » Work » late.docx', 60, true],
    ['file:D:\\Work\\left.docx', 'left.docx', 'D: » Work', 40, false],
    ['report', 'report.docx', 'D: » Work', 30, false],
    ['plain', 'plain', 'here', 20, false],
    ['Own name', 'Own name', 'D: » Work » named.docx', 3, false],
    ['file:D:\\Work\\other.docx', 'other.docx', 'D: » Work', 9, false],
    ['other', 'other', 'here', 5, false],
    ['file:D:\\Work\\other.txt', 'other.txt', 'D: » Work', 4, false],
    ['file:D:\\Work\\old.docx', 'old.docx', 'D: » Work', 2, true],
    ['older', 'older', 'here', 1, false],
    ['file:D:\\Work\\away.docx', 'away.docx', 'D: » Work', 0, false],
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
  // Blank input gives no words, and a row without words to fail on matches: an empty search box
  // shows the whole list.
  expect(matches(row, wordsOf('  '))).toBe(true)
})

// In turn: alef without its hamza, a vowel mark and a final heh for teh marbuta; the digits differ
// in the first query.
test.each(['احمد 2026', 'تَقرير أحمد', 'مكتبه ٢٠٢٦'])(
  '%s finds a name that is written with other letters',
  query => {
    const row = { key: 'a', title: 'تقرير أحمد عن المكتبة ٢٠٢٦', where: '', modified: 0 }
    expect(matches(row, wordsOf(query))).toBe(true)
  },
)

test('rows fall into the days since midnight', () => {
  const now = new Date(2026, 4, 20, 12).getTime()
  const midnight = midnightOf(now)
  // Both edges of the spans: a time in the future still counts as today, midnight itself belongs
  // to today, one millisecond earlier to yesterday, and exactly seven days back to last week.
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
