/*
 * Follows a mail merge from the reading of recipients, as delimited text, tables, cards or a
 * stored list, through conditions, sorting and rows left out, to the merged copies and the
 * document they are joined into. Tests of whole merges build a small document of plain nodes, give
 * it to mergeNow or mergeAsking with records keyed by column name, and read the words or
 * attributes of the copies. Those of joined documents pass these copies on to joinCopies. The
 * tests share only helpers and constant lists, so each can run alone.
 */
import { expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import { withBegunNumbers } from '../../formats/lineNumbers'
import type { DocumentJson, NodeJson } from '../../schema/json'
import { LineNumbers } from '../../schema/lineNumbers'
import { testRule } from './conditions'
import { copyContents, joinCopies } from './copies'
import { copyStarts, mergeAsking, mergeNow, previewTexts } from './engine'
import { LABEL_PRESETS, labelTemplate } from './labels'
import { carriedByLetters, sectionsOfLetters } from './letterheads'
import { leftOutAgain, sortBy } from './listEdits'
import { activeRecords, listResult, newRow, readList } from './recipients'
import { listFromTable, readDelimited } from './tableLists'
import { listFromVCards } from './vCards'

const rule = (kind: string, attrs = {}): NodeJson => ({ type: 'mergeRule', attrs: { kind, ...attrs } })
/**
 * All content goes into a single paragraph, so two letters joined are three blocks: a paragraph, a
 * page break and a paragraph.
 */
const letter = (...content: NodeJson[]): DocumentJson => ({
  type: 'doc',
  content: [{ type: 'paragraph', content }],
})
/**
 * Names count from n0. A condition that contains "1" therefore meets n1, and in longer lists n10,
 * n11 and n12 too.
 */
const people = (count: number) => Array.from({ length: count }, (_, at) => ({ 'First Name': `n${at}` }))
/**
 * The bar shows where one node ends and the next begins. A node with neither text nor content
 * gives '', so an emptied paragraph still counts as a block.
 */
const wordsIn = (node: NodeJson): string => node.text ?? node.content?.map(wordsIn).join('|') ?? ''

// The first text has three semicolons and one comma, so the comma stays inside its cell. A quote
// counts only at the start of a cell: e"f keeps its own, and a doubled one inside quotes gives
// one. Rows of blanks go. Without a closing quote the cell runs to the end of the text, line
// breaks included.
test.each([
  [
    'the commonest delimiter',
    'a;b;c,d\r\n1;2',
    [
      ['a', 'b', 'c,d'],
      ['1', '2'],
    ],
  ],
  ['quotes', 'a,"b,""c""\nd",e"f\n , \n', [['a', 'b,"c"\nd', 'e"f']]],
  ['a quote that never closes', 'a\r"b\nc', [['a'], ['b\nc']]],
])('readDelimited reads %s', (_name, text, rows) => {
  expect(readDelimited(text)).toEqual(rows)
})

test('the contents of a copy name its headings, with their fields filled in', () => {
  const heading = (text: string) => ({
    type: 'heading',
    attrs: { level: 1 },
    content: [{ type: 'text', text }],
  })
  const doc: DocumentJson = { type: 'doc', content: [heading('For Layla'), heading('Terms')] }
  // The entries have the headings as the main document shows them, with the field still unfilled,
  // in the same order as in the copy.
  const contents = ['For «Name»', 'Terms'].map(text => ({ text, page: 1 }))
  expect(copyContents(contents, { doc }).map(({ text }) => text)).toEqual(['For Layla', 'Terms'])
})

test('a table gets columns of different names, and 5,000 rows at most', () => {
  // The second A takes the name "A 2", so the third column, which had that name, has to become "A
  // 2 2". An empty heading is named by its place, counted from 1. Rows shorter than the headings
  // are filled up with ''.
  const list = listFromTable('', [['A', 'A', 'A 2', ''], ...Array(6000).fill([' x '])])!
  expect(list.columns).toEqual(['A', 'A 2', 'A 2 2', 'عمود 4'])
  expect(list.rows).toHaveLength(5000)
  expect(list.rows[0].values).toEqual(['x', '', '', ''])
})

test('titles, weights and dates above the names of the columns are none of them', () => {
  const table = [
    ['Name', 'Mark', 'Rank'],
    ['Ali', '9', '1'],
    ['Mona', '', '2'],
  ]
  // Years are headings here although they are numbers, so a row can't be passed over as figures
  // just for having them.
  const years = [['Name', '2026', '2027'], ...table.slice(1)]
  const columnsOf = (rows: string[][]) => listFromTable('', rows)!.columns.join()
  expect(listFromTable('', [['Marks 2027', '', ''], ['Weight', '٤٠٪', ''], ...table])).toMatchObject({
    columns: ['Name', 'Mark', 'Rank'],
    rows: [{ values: ['Ali', '9', '1'] }, { values: ['Mona', '', '2'] }],
  })
  expect(columnsOf([['Marks'], ...years])).toBe('Name,2026,2027')
  // Headings in two rows, as merged cells leave them: Term 1 spans two columns and gives way to
  // the names below it, while Name and Sum, with nothing below, are kept from the upper row.
  const merged = [
    ['Name', 'Term 1', '', 'Sum'],
    ['', 'Test 1', 'Test 2'],
    ['Ali', '9', '8', '17'],
  ]
  expect(listFromTable('', [['Marks'], ...merged])).toMatchObject({
    columns: ['Name', 'Test 1', 'Test 2', 'Sum'],
    rows: [{ values: ['Ali', '9', '8', '17'] }],
  })
  expect(
    columnsOf([
      ['Name', 'City', ''],
      ['Ali', 'Cairo', 'x'],
    ]),
  ).toBe('Name,City,عمود 3')
  expect(columnsOf([['Name', '2026', ''], ...table.slice(1)])).toBe('Name,2026,عمود 3')
  // A single heading over wider rows remains the heading; the second column, which has none, is
  // named by its place.
  expect(columnsOf([['Name'], ['Ali', 'Cairo']])).toBe('Name,عمود 2')
  // Two tables side by side, with empty columns at 1 and 5. These count as places, so the last
  // column, whose weights stand below an empty heading, is the seventh.
  const beside = table.map((row, at) => ['', ...row, '', ['Test', '1', '2'][at], ['', '40%', '60%'][at]])
  expect(columnsOf([['', 'Marks'], ...beside])).toBe('عمود 1,Name,Mark,Rank,عمود 5,Test,عمود 7')
})

test('a photograph and an escaped semicolon leave a card its address', () => {
  // A line that begins with a blank continues the one before it, which makes "Sa" and "mi" one
  // name. The address has a prefix before its property, and its escaped semicolon must not part
  // the street into two fields.
  const card =
    'BEGIN:VCARD\r\nFN:Sa\r\n mi\r\nPHOTO;ENCODING=b:QQ==\r\nitem1.ADR:;;Main\\; 5;Amman;;11;JO\r\nEND:VCARD'
  // Empty values are dropped first: this checks what was read and in which order, not the column
  // of each value.
  expect(listFromVCards('', card)!.rows[0].values.filter(Boolean)).toEqual([
    'Sami',
    'Main; 5',
    'Amman',
    '11',
    'JO',
  ])
})

// As text, "10" would come before "9", so these hold only where both sides are read as numbers.
// The digits are Western, Arabic and Persian, with their own signs for decimals (10.5), thousands
// (1,000) and percent, which may also stand in front.
test.each(['10', '١٠', '۱۰', '١٠٫٥', '١٬٠٠٠', '1,000', '10%', '٪١٠'])('%s is more than nine', amount => {
  expect(testRule({ field: 'a', op: 'greater', value: '٩' }, { a: amount })).toBe(true)
})

// Text or leading digits alone would mislead: "45.00" sorts after "100", and 2 July comes after 15
// June although 2 is less than 15.
test.each([
  ['45.00', '£100', false],
  ['1,250.50', '£100', true],
  ['£45.00', '100', false],
  ['£110.50', '100', true],
  ['-£5', '1', false],
  ['45.00', '١٠٠ ريال', false],
  ['250 SAR', '100 SAR', true],
  ['2 July 2026', '15 June 2026', true],
])('%s is more than %s: %s', (own, wanted, isMore) => {
  expect(testRule({ field: 'a', op: 'greater', value: wanted }, { a: own })).toBe(isMore)
  // Both sides can be read in each of these cases, so "at most" has to be the exact opposite of
  // "more".
  expect(testRule({ field: 'a', op: 'lessEq', value: wanted }, { a: own })).toBe(!isMore)
})

// A currency or a time that one side leaves out is no difference, but two that differ are. The
// last cases must not be compared as plain numbers: 0012 would become 12, '' would become 0, and
// both numbers of 17 digits would round to 12345678901234568.
test.each([
  ['45.00', '£45', true],
  ['£45', '€45', false],
  ['2,900.00', '2900', true],
  ['15 Jul 2027', '15 July 2027', true],
  ['15 Jul 2027', '15/7/2027', true],
  ['2026-01-05 09:30', '5 Jan 2026', true],
  ['2026-01-05 09:30', '5 Jan 2026 10:30', false],
  ['50%', '50', true],
  ['٪٥٠', '50%', true],
  ['1,250.50', '1250.5', true],
  ['1,250.50', '1250.50', true],
  ['Haddad', 'haddad', true],
  ['50% off', '50% OFF', true],
  ['2,900.00', '290', false],
  ['', '0', false],
  // Of plots, flats and accounts
  ['12/13', '13/12', false],
  ['3-4', '3/4', false],
  ['3.10', '3.1', false],
  ['0012', '12', false],
  ['1,2', '12', false],
  ['12345678901234567', '12345678901234568', false],
])('%s is equal to %s: %s', (own, wanted, isSame) => {
  expect(testRule({ field: 'a', op: 'equals', value: wanted }, { a: own })).toBe(isSame)
  expect(testRule({ field: 'a', op: 'notEquals', value: wanted }, { a: own })).toBe(!isSame)
})

test('what a field brings to the start of a line, list or table does not turn it', () => {
  // With 'auto' the first letter that has a direction decides the side of the line, and after
  // merging that letter may come from the recipient.
  const line = (...content: NodeJson[]) => ({ type: 'paragraph', attrs: { dir: 'auto' }, content })
  const name = { type: 'mergeField', attrs: { name: 'name' } }
  // Arabic data: words of an Arabic letter
  const own = { type: 'text', text: ' نجح' }
  const cell = (content: NodeJson) => ({ type: 'tableCell', content: [content] })
  const row = { type: 'tableRow', content: [cell(line(name)), cell(line(own))] }
  const fields = { type: 'tableRow', content: [cell(line(name))] }
  const tables = [row, fields].map(content => ({ type: 'table', content: [content] }))
  const doc = { type: 'doc', content: [line(name, own), line(name), ...tables] }
  const sides = mergeNow(doc as DocumentJson, [{ name: 'Emma' }, { name: 'سامي' }]).map(copy =>
    copy.doc.content!.map(({ attrs }) => attrs?.dir),
  )
  // Emma would turn the first line and both tables to the left, so they are fixed to 'rtl'. The
  // Arabic name agrees with them and nothing is fixed. The second line has no words of its own and
  // stays 'auto' in both copies.
  expect(sides).toEqual([
    ['rtl', 'auto', 'rtl', 'rtl'],
    ['auto', 'auto', undefined, undefined],
  ])
})

test.each([
  ['1.2.2026', '1.3.', true],
  ['2026-02-27', '1/3/2026', true],
  ['٢٧ شباط ٢٠٢٦', '1/3/2026', true],
  ['Friday, 27 February 2026', '1-Mar-26', true],
  ['12/3/2026 9:30', '1.3.2026', false],
  ['1 Sep 2026', '30 Jun 2026', false],
  ['1 Feb 2026', '1 Sept 2026', true],
  ['٢١ صفر ١٣٣٠هـ', '٩ شعبان ١٣٧٤ هـ', true],
  ['٩ شعبان ١٣٧٤هـ', '1/4/1955', false], // the day before
  ['3/12/2015', '30/4/2015', true, '3/25/2015'], // a limit that can only begin with the day
  ['3/12/2015', '4/1/2015', true, '3/25/2015'], // a column that begins with the month
])('whether %s comes before %s: %s', (date, limit, isBefore, other = '13/1/2026') => {
  // The second record shows how the column is written: 13/1/2026 can only begin with the day,
  // 3/25/2015 only with the month. Beside the latter, 3/12/2015 is 12 March and comes before 30
  // April; as 3 December it would not.
  const records = [{ a: date }, { a: other }]
  // A limit without a year, such as "1.3.", depends on today's date, so this is held at June 2026
  // (months count from 0). Only Date is replaced; timers run as usual.
  vi.useFakeTimers({ now: new Date(2026, 5), toFake: ['Date'] })
  expect(testRule({ field: 'a', op: 'less', value: limit }, records[0], records)).toBe(isBefore)
  vi.useRealTimers()
})

// The sign of the era may be left out on one side. In the arithmetical Islamic calendar Shaban has
// 29 days, so a 30th that was merely counted on would fall on 1 Ramadan; the two have to stay
// different.
test.each([
  ['٩ شعبان ١٣٧٤هـ', '9 شعبان 1374', true],
  ['٩ شعبان ١٣٧٤هـ', '٨ شعبان ١٣٧٤هـ', false],
  ['٣٠ شعبان ١٤٤٤', '١ رمضان ١٤٤٤', false],
  ['٩ شعبان ١٣٧٤هـ', '2/4/1955', false], // its calendar may be a day off
])('whether %s is the day %s: %s', (date, other, isSame) => {
  expect(testRule({ field: 'a', op: 'equals', value: other }, { a: date })).toBe(isSame)
})

test('a column of dates is sorted by its days, any other as text', () => {
  const sorted = (...texts: string[]) =>
    sortBy(
      texts.map(text => newRow([text])),
      0,
      false,
    ).map(row => row.values[0])
  // As text, 15/2/2026 would come before 2/1/2026. The empty cell comes first and doesn't keep the
  // column from being one of dates.
  expect(sorted('1/12/2025', '15/2/2026', '', '2/1/2026')).toEqual(['', '1/12/2025', '2/1/2026', '15/2/2026'])
  expect(sorted('1 Sep 2027', '1 Feb 2027', '30 Oct 2027')).toEqual([
    '1 Feb 2027',
    '1 Sep 2027',
    '30 Oct 2027',
  ])
  // One date among names doesn't make a column of dates: all are compared as text, digits before
  // letters.
  expect(sorted('1/12/2025', 'Zoe', 'Adam')).toEqual(['1/12/2025', 'Adam', 'Zoe'])
})

const HEADINGS = ['No.', 'First Name', 'Surname', 'Department', 'Salary']
const STAFF = ['1 Ali Saleh IT 910', '2 Omar Saleh HR 920', '3 Omar Hadi IT 930', '4 Ali Hadi HR 940']
/**
 * Adds before it joins: 0 + 2 + " Ali Saleh IT 910" gives "2 Ali Saleh IT 910". Everybody moves
 * down by one, and slice(1) relies on numbers of one digit.
 */
const RENUMBERED = ['1 Huda Nasser IT 900', ...STAFF.map((row, at) => at + 2 + row.slice(1))]
/**
 * No heading here contains "name", so recipients are known by the letters of the whole row: "2
 * Omar A2 B 56" becomes "Omar A B".
 */
const PUPIL_HEADINGS = ['No.', 'Pupil', 'Code', 'Class', 'Phone']
const PUPILS = ['1 Ali A1 A 55', '2 Omar A2 B 56', '3 Huda A3 B 57']
/**
 * Without names, rows 2 and 3 both come down to "A B". The one left out can't be told from the
 * other, and the result is null.
 */
const CODES = ['1 A1 A 55', '2 A2 B 56', '3 A3 B 57']
// Null also comes where the name left out is missing and an unknown one has appeared, as with Omer
// for Omar, or where two rows now bear it. If it is missing and all others are known, that person
// has simply gone and the list is taken.
test.each([
  ['a changed salary', STAFF.with(1, '2 Omar Saleh HR 950'), '1 3 4'],
  ['a figure and a department that others have', STAFF.with(1, '2 Omar Saleh IT 930'), '1 3 4'],
  ['a new recipient', [...STAFF, '5 Huda Nasser HR 900'], '1 3 4 5'],
  ['numbers that run anew', RENUMBERED, '1 2 4 5'],
  ['somebody who has left', STAFF.toSpliced(1, 1), '1 3 4'],
  ['a corrected name', STAFF.with(1, '2 Omer Saleh HR 920'), null],
  ['a namesake', [...STAFF, '5 Omar Saleh IT 900'], null],
  ['names under another heading', PUPILS.with(0, '1 Ali A1 B 55'), '1 3', PUPIL_HEADINGS, PUPILS],
  ['somebody else in the same class', PUPILS.with(1, '2 Sami A2 B 56'), null, PUPIL_HEADINGS, PUPILS],
  ['running codes alone', CODES, null, ['No.', 'Code', 'Class', 'Phone'], CODES],
])(
  'a list that is loaded again with %s leaves out whom it did',
  (_name, lines, included, columns = HEADINGS, former = STAFF) => {
    // These lists have no file, so they can't count as unchanged and are compared by names alone.
    const listOf = (texts: string[]) => ({
      ...{ source: '', columns, skip: null },
      rows: texts.map(text => newRow(text.split(' '))),
    })
    const before = listOf(former)
    before.rows[1].included = false
    const again = leftOutAgain(before, listOf(lines))
    const numbers = again?.rows.filter(row => row.included).map(({ values }) => values[0])
    expect(numbers?.join(' ') ?? null).toBe(included)
  },
)

test('a list whose file has not changed leaves out the same rows, also where their names tell nobody', () => {
  const rows = ['Ali Saleh', 'Ali Saleh', 'Ali Hadi', 'Ali Hadi']
  const listOf = (texts: string[]) => ({
    ...{ source: '', columns: ['First Name', 'Town'], skip: null, file: { path: 'a', sheet: '', sign: 'b' } },
    rows: texts.map(text => newRow(text.split(' '))),
  })
  // Whole rows are numbered among their likes. The row left out is the first "Ali Hadi" of the
  // reversed list, so the first "Ali Hadi" of the new one, its third row, is left out. By name all
  // four are "Ali", which would give null.
  const before = listOf(rows.toReversed())
  before.rows[0].included = false
  expect(leftOutAgain(before, listOf(rows))?.rows.map(row => row.included)).toEqual([true, true, false, true])
})

// Rows that are no objects are dropped, a value that is no text or number becomes '', and 1
// becomes "1". Rows that don't say whether they are included count as included.
test.each([
  ['oops', []],
  [{ columns: 'a', rows: [] }, []],
  [{ columns: ['a'], rows: [null, { values: [{}] }, { values: [1] }], skip: 3 }, [{ a: '' }, { a: '1' }]],
])('a damaged list %j gives what can be read', (stored, records) => {
  const ydoc = new Y.Doc()
  ydoc.getMap('mailMerge').set('list', stored)
  expect(activeRecords(readList(ydoc))).toEqual(records)
})

test('rules skip, count and ask as often as they say', async () => {
  // The rule finds the column "First Name" in spite of the underscore, and n1 in spite of the
  // capital.
  const doc = letter(
    rule('skipif', { field: 'First_Name', op: 'equals', value: 'N1' }),
    rule('ask', { name: 'x', prompt: 'once', once: '1' }),
    ...[rule('ref', { name: 'x' }), rule('fillin', { prompt: 'each' }), rule('mergeseq'), rule('mergerec')],
    { type: 'mergeField', attrs: { name: 'gone' } },
  )
  const copies = await mergeAsking(doc, people(3), {}, async ({ prompt, recipient }) => prompt + recipient)
  // Recipient 1 is skipped, so the second copy has 2 as its number among the copies but 3 as its
  // place in the list. The question marked as once is put for recipient 0 only and its answer is
  // used again. A field without a column shows its name.
  expect(copies!.map(copy => wordsIn(copy.doc))).toEqual(['once0|each0|1|1|«gone»', 'once0|each2|2|3|«gone»'])
  // An empty answer is still an answer, while null gives up the whole merge, even after recipient
  // 0 was answered.
  expect(await mergeAsking(doc, people(3), {}, async ({ recipient }) => (recipient ? null : ''))).toBeNull()
})

test('a label sheet takes as many recipients as it has labels', () => {
  // The first preset has 2 columns and 5 rows. All labels but the first begin with a rule for the
  // next record, so a sheet uses 1 + 9 recipients.
  expect(copyStarts(labelTemplate(LABEL_PRESETS[0]).content, people(25))).toEqual([0, 10, 20])
})

test('on a label sheet a skipped recipient gives the label to the next one', () => {
  // Each label has its condition after the field, so whether a recipient is skipped must be known
  // before the label is filled.
  const labels = [[], [rule('next')], [rule('next')]].map(first => [
    ...first,
    { type: 'mergeField', attrs: { name: 'First Name' } },
    rule('skipif', { field: 'First Name', op: 'contains', value: '1' }),
  ])
  const doc = letter(...labels.flat())
  const copies = mergeNow(doc, people(13))
  // Of 13 recipients n1, n10, n11 and n12 are skipped; the nine others fill three sheets without a
  // gap.
  expect(copies.map(copy => wordsIn(copy.doc))).toEqual(['n0|n2|n3', 'n4|n5|n6', 'n7|n8|n9'])
  expect(previewTexts(doc, people(13), 0, {}).filter(Boolean)).toEqual(['n0', 'n2', 'n3'])
})

test('a line without its value goes, and a label without a recipient is empty', () => {
  const field = (name: string): NodeJson => ({ type: 'mergeField', attrs: { name } })
  const line = (...content: NodeJson[]): NodeJson => ({ type: 'paragraph', content })
  const town = line(field('Town'), { type: 'text', text: ', Jordan' })
  const label = (...first: NodeJson[]): NodeJson => ({
    type: 'tableCell',
    content: [line(...first, field('Name')), line(field('Street')), town],
  })
  // Two labels to a sheet and three recipients: the last label of the second sheet has nobody, and
  // even its fixed words ", Jordan" must go.
  const row = { type: 'tableRow', content: [label(), label(rule('next'))] }
  const doc: DocumentJson = { type: 'doc', content: [{ type: 'table', content: [row] }] }
  const address = (Name: string, Street: string) => ({ Name, Street, Town: 'Amman' })
  const copies = mergeNow(doc, [address('a', 'x'), address('b', ''), address('c', 'z')])
  const labels = copies.flatMap(copy => copy.doc.content[0].content![0].content!)
  expect(labels.map(({ content }) => content!.map(wordsIn))).toEqual([
    ['a', 'x', 'Amman|, Jordan'],
    ['b', 'Amman|, Jordan'],
    ['c', 'z', 'Amman|, Jordan'],
    [''],
  ])
})

test('joined copies have notes and bookmarks of their own', () => {
  const doc = letter(
    { type: 'bookmark', attrs: { name: 'b' } },
    { type: 'crossRef', attrs: { target: 'b' } },
    { type: 'text', text: 'up', marks: [{ type: 'link', attrs: { href: '#b' } }] },
    { type: 'noteRef', attrs: { id: 'n' } },
  )
  // The first copy keeps the names of the main document. In the second, the reference and the link
  // have to follow the renamed bookmark, or they would lead into the first letter.
  const [first, between, second] = joinCopies(mergeNow(doc, people(2)), 'letters').content
  const [bookmark, reference, link, note] = second.content!
  expect([first, between.type]).toEqual([doc.content[0], 'pageBreak'])
  expect([bookmark.attrs?.name, reference.attrs?.target, link.marks?.[0].attrs?.href]).toEqual([
    'b_2',
    'b_2',
    '#b_2',
  ])
  expect(note.attrs?.id).not.toBe('n')
})

test('clauses begin anew in each merged letter, and count on in a directory', () => {
  const forms = ['0|decimal|%1.', '1|decimal,decimal|%1.%2']
  const clause = (level: number) => ({ type: 'paragraph', attrs: { numbered: forms[level] } })
  const doc: DocumentJson = { type: 'doc', content: [clause(0), clause(1), clause(0)] }
  // The change is made to the joined lines before withBegunNumbers gets them, so both ways of
  // counting see the same edited document.
  const numbersOf = (type: 'letters' | 'directory', change?: (lines: NodeJson[]) => void) => {
    const { content } = joinCopies(mergeNow(doc, people(2)), type)
    change?.(content)
    const shown = [content, withBegunNumbers({ type: 'doc', content }).content].map(lines => {
      const numbers = new LineNumbers()
      return lines.flatMap(({ type, attrs = {} }) => {
        // pass is given every line, page breaks too, before a paragraph is counted. The lines from
        // withBegunNumbers must come to the same numbers by next alone.
        if (lines === content) numbers.pass(attrs)
        return type === 'paragraph' ? numbers.next(attrs) : []
      })
    })
    expect(shown[1]).toEqual(shown[0]) // in files
    return shown[0].join(' ')
  }
  expect(numbersOf('letters')).toBe('1. 1.1 2. 1. 1.1 2.')
  expect(numbersOf('letters', lines => lines.splice(4, 1))).toBe('1. 1.1 2. 1.1 1.')
  expect(numbersOf('letters', lines => lines.splice(4, 0, lines[0]))).toBe('1. 1.1 2. 1. 2. 2.1 3.')
  expect(numbersOf('directory')).toBe('1. 1.1 2. 3. 3.1 4.')
})

// Arabic data: the words of a line before its field
test.each([
  ['ينتهي في: ', '30 Oct 2027', '\u200e30 Oct 2027'],
  ['الفئة: ', 'F 65+', 'F 65+\u200e'],
  ['الفئة: ', 'F 20-34', 'F 20-34'],
  ['الشركة: ', 'Rami Ltd. (سوسة)', 'Rami Ltd. (سوسة)'],
  ['Club: ', 'نادي سوسة ج.', 'نادي سوسة ج.\u200f'],
  ['ينتهي في: ', '2,900.00', '2,900.00'],
  ['ينتهي في: ', 'Oct 30', 'Oct 30'],
  ['هاتفك: ', '077 279 3146', '077\u00a0279\u00a03146'],
  ['هاتفك: ', '+962 789833818', '\u200e+962\u00a0789833818'],
  ['', '+962 789833818', '\u202a+962\u00a0789833818\u202c'],
  ['الرصيد: ', '-1,970.19', '\u200e-1,970.19'],
  ['الرصيد: ', '-1,970.19 EGP', '\u200e-1,970.19 EGP'],
  ['الرصيد: ', '-5 جنيه', '\u200e-5 جنيه'],
  ['', '-1,970.19', '\u202a-1,970.19\u202c'],
  ['', '-5 جنيه', '\u202a-5\u202c جنيه'],
  ['Balance: ', '-5', '-5'],
  ['في السنة ', '2026 - 2027', '2026 - 2027'],
  ['ends on ', '30 Oct 2027', '30 Oct 2027'],
  ['ends on ', '30 أكتوبر 2027', '\u200f30 أكتوبر 2027'],
])('in the line "%s", %s stays in one piece', (words, value, shown) => {
  // What surrounds the value decides: -1,970.19 gets one mark in front after Arabic words, is
  // enclosed in a pair where it is alone in the line, and needs none after English words. Blanks
  // in phone numbers become ones that don't break.
  const content = [
    { type: 'text', text: words },
    { type: 'mergeField', attrs: { name: 'date' } },
  ]
  const [{ doc }] = mergeNow({ type: 'doc', content: [{ type: 'paragraph', content }] }, [{ date: value }])
  expect(doc.content[0].content!.at(-1)!.text).toBe(shown)
})

test('an amount alone in a cell of an English letter needs no marks', () => {
  const line = (...content: NodeJson[]) => ({ type: 'paragraph', content })
  const field = { type: 'mergeField', attrs: { name: 'Balance' } }
  // Unlike a document with nothing but the amount, this one has an English paragraph that tells
  // the side.
  const doc: DocumentJson = {
    type: 'doc',
    content: [line({ type: 'text', text: 'Your balance' }), line(field)],
  }
  const [copy] = mergeNow(doc, [{ Balance: '-1,970.19' }])
  expect(copy.doc.content[1].content![0].text).toBe('-1,970.19')
})

// Arabic data: the words of a line before its field, and the name of the month
test('a date is written as the code of its field says, in the language of its line', () => {
  const field = { type: 'mergeField', attrs: { name: 'End', switches: '\\@ "d MMMM yyyy"' } }
  const line = (...words: string[]) => ({
    type: 'paragraph',
    content: [...words.map(text => ({ type: 'text', text })), field],
  })
  const doc: DocumentJson = { type: 'doc', content: [line(), line('until '), line('حتى '), line('from ')] }
  // The second recipient is there for the date 10/30/2027, which can only begin with the month; so
  // 10/9/2027 in the same column is 9 October and not 10 September.
  const [copy] = mergeNow(doc, [{ End: '10/9/2027' }, { End: '10/30/2027' }])
  const shown = copy.doc.content.map(({ content }) => content!.at(-1)!.text)
  expect(shown).toEqual(['9 October 2027', '9 October 2027', '9 أكتوبر 2027', '9 October 2027'])
})

test('the rows of a directory are one table', () => {
  const line = (...content: NodeJson[]) => ({ type: 'paragraph', content })
  const cell = { type: 'tableCell', content: [line({ type: 'mergeField', attrs: { name: 'First Name' } })] }
  const table = { type: 'table', content: [{ type: 'tableRow', content: [cell] }] }
  // Gives the number of children of each block: 3 is a table of three rows, 0 an empty paragraph.
  const blocksOf = (...content: NodeJson[]) =>
    joinCopies(mergeNow({ type: 'doc', content }, people(3)), 'directory').content.map(
      block => block.content?.length ?? 0,
    )
  expect(blocksOf(table, line())).toEqual([3, 0])
  // Words after the table belong to each recipient, so the tables stay apart: three tables and
  // three lines, with one child each.
  expect(blocksOf(table, line({ type: 'text', text: '—' }))).toEqual([1, 1, 1, 1, 1, 1])
})

test('each merged letter is a section of its own where first pages have a letterhead', () => {
  const section = { header: { first: 'logo' }, footer: {}, hasFirst: true, setup: [] }
  const anchors = { sections: { a: section, b: section }, last: 'b', was: {} }
  const carried = { parts: new Uint8Array(), anchors }
  const doc = letter({ type: 'mergeField', attrs: { name: 'First Name' } })
  // Each letter now has two sections: one that ends at this break, and the last, which has no
  // break of its own.
  doc.content.push({ type: 'sectionBreak', attrs: { kind: 'nextPage', setup: 'a' } }, doc.content[0])
  const sections = sectionsOfLetters(carried, { count: 1 })!
  const { content } = joinCopies(mergeNow(doc, people(2)), 'letters', sections)
  const ends = content.filter(({ type }) => type === 'sectionBreak').map(({ attrs }) => attrs?.setup)
  const { last, sections: named } = carriedByLetters(carried, sections, 2).anchors as typeof anchors
  // Two letters give the breaks a~0, b~0 and a~1, and b~1 as the last section. Each needs an entry
  // of the same name and in this order, or its pages would lose their headers.
  expect([...ends, last]).toEqual(Object.keys(named))
  expect(new Set(ends).size).toBe(3)
  // A single section without a first page of its own needs no sections for the letters.
  const alike = { ...anchors, sections: { b: { ...section, hasFirst: false } } }
  expect(sectionsOfLetters({ ...carried, anchors: alike }, {})).toBeNull()
})

test('two who change a list of recipients at once both keep their cells, rows and columns', () => {
  const row = (id: string, ...values: string[]) => ({ id, values, included: true })
  const list = (columns: string[], ...rows: ReturnType<typeof row>[]) => ({
    source: '',
    columns,
    rows,
    skip: null,
  })
  // What both began with. One then renames Town, moves Sami to Aqaba and to the top, and adds Rim;
  // the other corrects Huda to Hoda and adds Year.
  const seen = list(['Name', 'Town'], row('a', 'Huda', 'Amman'), row('b', 'Sami', 'Irbid'))
  const made = list(
    ['Name', 'City'],
    row('b', 'Sami', 'Aqaba'),
    row('a', 'Huda', 'Amman'),
    row('c', 'Rim', ''),
  )
  const now = list(['Name', 'Town', 'Year'], row('a', 'Hoda', 'Amman', '7'), row('b', 'Sami', 'Irbid', '8'))
  // Rows are matched by id, so the new order doesn't mix up their cells, and a cell that only one
  // of the two changed takes that change. City replaces Town instead of standing beside it, and
  // Rim gets '' for the year.
  expect(listResult(seen, made, now)).toEqual(
    list(
      ['Name', 'City', 'Year'],
      row('b', 'Sami', 'Aqaba', '8'),
      row('a', 'Hoda', 'Amman', '7'),
      row('c', 'Rim', '', ''),
    ),
  )
})
