// What a workbook's formulas, criteria and rules say of dates is the same in every window.

import { expect, test, vi } from 'vitest'

/** The modules as they are in a window in that language, on an American computer. */
async function inWindow(language: string) {
  // Constants such as DAY_AND_MONTH are worked out while a module loads, so the cache is emptied
  // here and the imports below wait until both stubs stand.
  vi.resetModules()
  vi.stubGlobal('name', language)
  const { resolvedOptions } = Intl.DateTimeFormat.prototype
  vi.spyOn(Intl.DateTimeFormat.prototype, 'resolvedOptions').mockImplementation(function (
    this: Intl.DateTimeFormat,
  ) {
    // Only the locale is replaced; the formatter's other options stay real.
    return { ...resolvedOptions.call(this), locale: 'en-US' }
  })
  const { Calc } = await import('../../calc')
  const { allowed, ruleText, setValidation, storedRule, validationAt } = await import('../../validation')
  const { Workbook } = await import('../workbook')
  const { holdsDates, settleStoredOrder, withPlainDates } = await import('./storedOrder')
  return {
    Calc,
    Workbook,
    allowed,
    ruleText,
    setValidation,
    storedRule,
    validationAt,
    settleStoredOrder,
    withPlainDates,
    holdsDates,
  }
}

test('in both languages, also after the workbook was made in the other one', async () => {
  const Y = await import('yjs')
  const ydoc = new Y.Doc()
  const days = [46_027, 46_063, 46_115, 46_162] // 5 January, 10 February, 3 April and 20 May 2026
  const results: unknown[] = []
  // The Arabic window makes the workbook and settles its order as day first. The English one then
  // reads the same document, and the third pass shows that this changed nothing.
  for (const language of ['ar', 'en', 'ar']) {
    const on = await inWindow(language)
    const book = new on.Workbook(ydoc)
    // Only the first pass writes an order, since later ones find it set. Without one, each window
    // would fall back on its own.
    on.settleStoredOrder(book)
    if (!book.sheets().length) {
      book.ensureSheet('Sheet1')
      const [sheet] = book.sheets()
      for (const [r, v] of days.entries()) book.setCell(sheet, r, 0, { v })
      // Day first this is 1 April, 46,113, which two of the four days reach. As 4 January, all
      // four would count.
      book.setCell(sheet, 0, 1, { f: '=COUNTIF(A1:A4,">=1/4/2026")' })
      book.setCell(sheet, 1, 1, { f: '="1/4/2026"+0' })
      book.setCell(sheet, 2, 1, { f: '=DATEVALUE("1/4/2026")' })
      const range = { top: 0, left: 2, bottom: 0, right: 2 }
      on.setValidation(book, sheet, range, on.storedRule({ type: 'date', op: 'ge', a: '1/5/2026' }))
      // As rules were stored before.
      on.setValidation(
        book,
        sheet,
        { ...range, left: 3, right: 3 },
        { type: 'date', op: 'ge', a: '1/5/2026' },
      )
    }
    const [sheet] = book.sheets()
    const calc = new on.Calc(book)
    // 46,114 is 2 April: too early for a rule from 1 May, but late enough for one from 5 January,
    // so the wrong order would let it pass.
    const isAllowed = (c: number) => on.allowed(calc, sheet, on.validationAt(sheet, 0, c)!, 0, c, 46_114)
    results.push([...[0, 1, 2].map(r => calc.value(sheet, r, 1)), isAllowed(2), isAllowed(3)])
    calc.close()
  }
  expect(results).toEqual(Array(3).fill([2, 46_113, 46_113, false, false]))
})

test('with dots the day stands in front, also where the month does with slashes', async () => {
  const { Calc, Workbook, settleStoredOrder } = await inWindow('en')
  const { conditionTest } = await import('../lists/filtering')
  const { fieldReader, mannersOf } = await import('./typedFields')
  const Y = await import('yjs')
  const book = new Workbook(new Y.Doc())
  settleStoredOrder(book)
  book.ensureSheet('Sheet1')
  const [sheet] = book.sheets()
  const calc = new Calc(book)
  book.setCell(sheet, 0, 0, { v: '01.11.2026' })
  book.setCell(sheet, 1, 0, { v: '٠١.١١.٢٠٢٦' })
  book.setCell(sheet, 2, 0, { v: 46_327 })
  // Slashes follow the order of the English window, so "1/11/2026" is 11 January and gives 1. The
  // dotted texts mean 1 November, in Arabic digits too.
  const results = [
    '=MONTH(A1)',
    '=MONTH(A2)',
    '=MONTH("1/11/2026")',
    '=COUNTIF(A3,"01.11.2026")',
    '=DATEVALUE("01.11.2026")',
  ]
  expect(results.map(formula => calc.try(formula, sheet, 9, 9))).toEqual([11, 11, 1, 1, 46_327])
  // The order handed in is month first, yet the dotted date still starts at 46,327, which is 1
  // November and not 11 January.
  const isLater = conditionTest({ op: 'ge', v: '01.11.2026' }, 'en-US')
  expect([46_326, 46_327].map(day => isLater(day, () => ''))).toEqual([false, true])

  // Each inner array is a row. In the first column only the date with slashes has its month in
  // front, so the dotted one stays 1 November. In the second, 11.13.2026 itself fits month first
  // alone, which turns the one below it into 11 January.
  const columns = [
    ['11/13/2026', '11.13.2026'],
    ['01.11.2026', '01.11.2026'],
  ]
  const cellOf = fieldReader(mannersOf(columns))
  expect(columns[1].map((field, c) => cellOf(field, c).v)).toEqual([46_327, 46_033])
  calc.close()
})

test('a date that its column tells to be in the other order is shown so, and is the same day when it is typed again', async () => {
  await inWindow('en')
  const { fieldReader, mannersOf } = await import('./typedFields')
  const { entryToCell } = await import('./entry')
  const { formattedText } = await import('./formats')
  // 25/10/2026 can only be day first, so its neighbour is 8 October, 46,303, though this window
  // would read 10 August.
  const { v, s } = fieldReader(mannersOf([['8/10/2026'], ['25/10/2026']]))('8/10/2026', 0)
  expect([v, formattedText(v!, s?.fmt)]).toEqual([46_303, '8/10/2026'])
  expect(entryToCell('8/10/2026', undefined, { above: s?.fmt })).toEqual({ v, s })
})

// Only the order is taken from the neighbour, not its dots: beside dd.mm.yyyy the new cell still
// gets d/m/yyyy, as it was typed with slashes.
test.each([
  ['en', 'd/m/yyyy', [2, 'January', 'd/m/yyyy']],
  ['en', 'dd.mm.yyyy', [2, 'January', 'd/m/yyyy']],
  ['en', 'm/d/yyyy', [1, 'February', 'm/d/yyyy']],
  ['ar', 'm/d/yyyy', [2, 'January', 'd/m/yyyy']],
])('in %s beside a date as %s, 2/1 is a day of the same order', async (language, fmt, expected) => {
  const { Workbook } = await inWindow(language)
  const { cellToEntry, commitEntry } = await import('./entry')
  const { formattedText } = await import('./formats')
  const Y = await import('yjs')
  const book = new Workbook(new Y.Doc())
  book.ensureSheet('Sheet1')
  const [sheet] = book.sheets()
  book.setCell(sheet, 1, 1, { v: 46_374, s: { fmt } })
  commitEntry(book, sheet, 1, 7, '2/1/2027')
  const paid = sheet.cell(1, 7)!
  // The code for American English keeps the month's name the same in both windows.
  const [day, month] = formattedText(paid.v!, '[$-409]d mmmm').split(' ')
  expect([Number(day), month, paid.s?.fmt, cellToEntry(paid)]).toEqual([...expected, '2/1/2027'])

  // A month whose day nobody sees is edited in the order in which the edit box shows it.
  const due = { v: 46_357, s: { fmt: 'mmmm yyyy' } } // 1 December 2026
  book.setCell(sheet, 1, 8, due)
  // Only the year is changed in the text of the edit box. Were it read back in the other order, 1
  // December would become 12 January; 365 days more prove that day and month held.
  commitEntry(book, sheet, 1, 8, cellToEntry(due).replace('2026', '2027'))
  expect(sheet.cell(1, 8)?.v).toBe(46_357 + 365)
})

// Comparison signs stay in front of the rewritten day, and dashes and short years are understood
// as well. In the last two formulas the text is compared with "=" or joined by "&", so it counts
// as mere text and must stay as it is.
test.each([
  ['=SUMIFS(E:E,B:B,">=1/1/2026",B:B,"<1/2/2026")', '=SUMIFS(E:E,B:B,">=2026-01-01",B:B,"<2026-02-01")'],
  ['=COUNTIF(B:B,"13/1/2026")+DATEVALUE("1-2-2026")', '=COUNTIF(B:B,"2026-01-13")+DATEVALUE("2026-02-01")'],
  ['="1/4/2026"+0-SUM("1/4/26" * 1)', '="2026-04-01"+0-SUM("2026-04-01" * 1)'],
  ['=EOMONTH("1/4/2026",0)-MAX(A1,"1/5/2026")', '=EOMONTH("2026-04-01",0)-MAX(A1,"2026-05-01")'],
  ['=COUNTIF(OFFSET(B1,0,0,9),"1/4/2026")', '=COUNTIF(OFFSET(B1,0,0,9),"2026-04-01")'],
  ['=IF(A1="1/2/2026","Due 1/2/2026","1/2/2026")', null],
  ['=MAX((A1:A9="1/2/2026")*1)&"-"&"1/2/2026"', null],
])('%s means the same days in the files of other programs', async (formula, written) => {
  const { withPlainDates } = await inWindow('ar')
  // The third argument is left out, so the other order is that of the American computer.
  expect(withPlainDates(formula, 'en-GB')).toBe(written ?? formula)
  expect(withPlainDates(formula, 'en-US')).toBe(formula)
})

test('a file tells an order of day and month only by dates in its formulas', async () => {
  const { holdsDates } = await inWindow('ar')
  // In the JSON of a cell the quotes inside a formula are escaped, which a plain value's are not:
  // that is why the last one tells nothing. The second has its year in front, which reads alike in
  // both orders.
  const cells = [{ f: '=COUNTIF(B:B,"<1/2/2026")' }, { f: '=COUNTIF(B:B,"<2026-02-01")' }, { v: '1/2/2026' }]
  expect(cells.map(cell => holdsDates(JSON.stringify(cell)))).toEqual([true, false, false])
})
