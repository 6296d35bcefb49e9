// Validation rules: what they accept, how they are cut, and that their formulas go on testing the right cells.

import { expect, test } from 'vitest'
import { Calc } from '../calc'
import { cleanBook } from '../files/cleanBook'
import { cellName, parseRange, rangeName } from '../model/address'
import { copyRange, type PasteMode, pasteClip } from '../model/clipboard'
import { shiftCells } from '../model/positions'
import type { CellValue } from '../model/records'
import { pasteSpecial } from '../model/specialPaste'
import { typedAt } from '../model/text/entry'
import { formattedText } from '../model/text/formats'
import { bookOf, put } from '../testing/books'
import {
  allowed,
  invalidCells,
  listedEntry,
  listItems,
  type RuleSettings,
  ruleText,
  setValidation,
  validationAt,
} from '.'

/**
 * The assertion holds only for texts that name a range. A misspelt one gives null here and fails
 * later, where the range is used.
 */
const at = (text: string) => parseRange(text)!

/**
 * B1 is left without a value so that a test can try values there, and its number format shows that
 * a formatted cell still counts as blank. The other cells feed the references: C1 for limits,
 * column A for lists with a gap at A2, and C2 for a date that is calculated.
 */
function sample() {
  const { book, sheet } = bookOf([
    ['نعم', { s: { fmt: '0.00' } }, 5],
    [null, null, '=DATE(2026,8,11)'],
    ['Maybe'],
  ])
  // ANSWERS covers the blank A2, which its list has to skip. RATE is a constant and no range, so a
  // list taken from it is empty.
  book.setProp('names', { ANSWERS: { ref: '=Sheet1!$A$1:$A$3' }, RATE: { ref: '=3' } })
  return { book, sheet, calc: new Calc(book) }
}

// Each row has a rule, the values it accepts and those it refuses. Without an op the limits mean
// between, and both limits belong to the range: notBetween 10% and 1 refuses 0.1 and 1 themselves.
// A lower limit that is no number, like oops, does not count, so -100 passes under 3. A time is
// judged by the fraction of its day: 46245.5 is noon and passes, 46245.25 is 6:00 and comes before
// 8:00.
test.each<[RuleSettings, CellValue[], CellValue[]]>([
  [{ type: 'whole', a: '1', b: '١٠' }, [1, 10, null, ''], [0, 9.5, 11, '5', true]],
  [{ type: 'whole', a: 'oops', b: '3', blank: false }, [-100], [4, null]],
  [{ type: 'decimal', op: 'gt', a: '=C1' }, [5.01], [5]],
  [{ type: 'decimal', op: 'notBetween', a: '10%', b: '1' }, [0.09, 2], [0.1, 1]],
  [{ type: 'date', op: 'ge', a: '2026-08-11' }, [46245], [46244]],
  [{ type: 'time', a: '8:00', b: '17:00' }, [46245.5, 46245 + 8 / 24, 46245 + 17 / 24], [46245.25]],
  [{ type: 'length', op: 'le', a: '3' }, ['abc', 123], [1234, true]],
  [{ type: 'list', a: 'Yes، 10; 50%' }, [' yes ', 10, 0.5], ['no', 11]],
  [{ type: 'custom', a: 'AND(B1<100,C1=5)' }, [99], [100]],
  [{ type: 'custom', a: '=)(' }, [null], [1]],
])('%j accepts %j and refuses %j', (settings, good, bad) => {
  const { sheet, calc } = sample()
  const passes = (value: CellValue) => allowed(calc, sheet, { ...settings, range: at('B1') }, 0, 1, value)
  // The filter keeps the order, so one comparison proves both halves: a good value that is refused
  // goes missing, and a bad one that passes stands at the end.
  expect([...good, ...bad].filter(passes)).toEqual(good)
})

test.each([
  ['a, b ,,c', ['a', 'b', 'c']],
  ['=A:A', ['نعم', 'Maybe']],
  ['=answers', ['نعم', 'Maybe']],
  ['=C2', [expect.stringContaining('2026')]],
  ['=rate', []],
  ['=Gone!A1', []],
])('the list %s', (a, items) => {
  const { sheet, calc } = sample()
  expect(listItems(calc, sheet, { type: 'list', a }, { r: 0, c: 0 })).toEqual(items)
})

test('a received list counts from its cell, also beside inserted rows', () => {
  const { book, sheet } = bookOf([['B1:C1', 'Green', 'Black'], ['B1:B2', 'Pine', 'Cashew'], []])
  const calc = new Calc(book)
  book.setProp('names', { OWN: { ref: '=Sheet1!$B1:$C1' } })
  // Gives the number of refused entries, then the lists of both cells while a row is inserted
  // above them. The inserted row is taken out again at the end, so that each call starts from the
  // same layout.
  const refused = (a: string, counts?: true) => {
    const range = at('E1:E2')
    // The flag is left out altogether when it is not given, because its presence decides whether
    // the references move with the cell.
    book.setSheet(sheet.id, { validations: [{ type: 'list', a, ...(counts && { counts }), range }] })
    put(book, sheet, [['Green'], ['Pine']], 0, 4)
    const before = invalidCells(calc, sheet).length
    shiftCells(book, sheet, 'rows', 0, 1)
    const lists = [1, 2].map(r => listItems(calc, sheet, validationAt(sheet, r, 4)!, { r, c: 4 }).join())
    shiftCells(book, sheet, 'rows', 0, -1)
    return [before, ...lists]
  }
  expect(refused('=$B1:$C1', true)).toEqual([0, 'Green,Black', 'Pine,Cashew'])
  expect(refused('=OWN')).toEqual([0, 'Green,Black', 'Pine,Cashew'])
  // For E2 the formula moves down one row and reads B2:B3. B3 is blank, so only Pine is left.
  expect(refused('=IF($A1="",$A1,$B1:$B2)', true)).toEqual([0, 'Green,Pine', 'Pine'])
  // Without the flag both cells read B1:C1, so Pine in E2 is the one refused entry.
  expect(refused('=$B1:$C1')).toEqual([1, 'Green,Black', 'Green,Black'])
})

test('an entry from a list is what the list has there, and no day or number that reads like it', () => {
  const day = { v: 46_245, s: { fmt: 'd-mmm' } }
  const { book, sheet } = bookOf([['9/10'], ['0012'], [12], [day], ['Tea'], [0.5]])
  const calc = new Calc(book)
  // Follows the path of a typed text: the list turns it into an entry, the cell reads that entry,
  // and the rule judges the value that results. C1 is reset each time, so no format is left over
  // from the call before.
  const typed = (a: string, text: string, fmt?: string) => {
    setValidation(book, sheet, at('C1:C9'), { type: 'list', a })
    book.setCell(sheet, 0, 2, fmt ? { s: { fmt } } : {})
    const { v } = typedAt(sheet, 0, 2, listedEntry(calc, sheet, 0, 2, text))
    return [v, allowed(calc, sheet, validationAt(sheet, 0, 2)!, 0, 2, v ?? null)]
  }
  const shown = formattedText(day.v, day.s.fmt)
  const cells = ['9/10', '0012', '12', shown, 'Tea', '0.5', '9/11', '00012'].map(text =>
    typed('=$A$1:$A$6', text),
  )
  // The types matter as much as the texts: 0012 stays a text while 12 becomes a number, and 9/10
  // does not turn into a date.
  expect(cells.slice(0, 6)).toEqual(['9/10', '0012', 12, day.v, 'Tea', 0.5].map(v => [v, true]))
  expect(cells.slice(6).map(([, isAllowed]) => isAllowed)).toEqual([false, false])
  expect(typed('=$A$1:$A$6', '0012', 'd-mmm')).toEqual(['0012', true])
  expect(['9/10', '10', '5%'].map(text => typed('9/10, 10, 5%', text)[0])).toEqual(['9/10', 10, 0.05])
})

test('a new rule cuts an older one, whose pieces still test their own cells', () => {
  const { book, sheet } = bookOf()
  setValidation(book, sheet, at('A1:D4'), { type: 'custom', a: '=A1>$F$1' })
  setValidation(book, sheet, at('B2:C3'), { type: 'whole', a: '=A1', b: '10' })
  // The pieces come in the order above, below, left, right, and the new rule stands last. Each
  // formula is rewritten for the first cell of its piece: the one below starts at A4, so A1
  // becomes A4 while $F$1 stays.
  expect(sheet.field('validations')!.map(({ range, a }) => `${rangeName(range)} ${a}`)).toEqual([
    'A1:D1 =A1>$F$1',
    'A4:D4 =A4>$F$1',
    'A2:A3 =A2>$F$1',
    'D2:D3 =D2>$F$1',
    'B2:C3 =A1',
  ])
  expect(ruleText(validationAt(sheet, 1, 1)!)).toBe('المسموح: عدد صحيح بين =A1 و 10')
  // Times are fractions of a day: 1/3 is 8:00 and 17/24, about 0.7083, is 17:00.
  const hours: RuleSettings = { type: 'time', a: String(1 / 3), b: '0.7083333333333334' }
  expect(ruleText(hours)).toBe('المسموح: وقت بين 8:00 و 17:00')
  // A rule of type any without a message only cuts. It covers all the pieces, so nothing is left
  // and the field is cleared.
  setValidation(book, sheet, at('A1:D4'), { type: 'any' })
  expect(sheet.field('validations')).toBeUndefined()
})

// In the first case rows 1 and 2 go, and with them the rule's first row. B3 is then the first cell
// left and moves to B1, so the formula has to be taken from there: =B3>$F$9 becomes =B1>$F$7.
test.each([
  ['rows', 0, -2, 'B1:C3', '=B1>$F$7'],
  ['cols', 1, -1, 'B2:B5', '=B2>$E$9'],
  ['rows', 2, -1, 'B2:C4', '=B2>$F$8'],
] as const)('rules outlive the deletion of %s at %i', (axis, first, count, range, a) => {
  const { book, sheet } = bookOf()
  const rule = { range: at('B2:C5'), a: '=B2>$F$9' }
  book.setSheet(sheet.id, {
    validations: [{ ...rule, type: 'custom' }],
    cond: [{ ...rule, id: 'a', kind: 'formula' }],
  })
  shiftCells(book, sheet, axis, first, count)
  for (const name of ['validations', 'cond'] as const)
    expect(sheet.field(name)).toMatchObject([{ range: at(range), a }])
})

test('a rule on whole columns tests the same cells after rows come at the top, and a pasted one its own', () => {
  const { book, sheet } = bookOf([[1]])
  const calc = new Calc(book)
  setValidation(book, sheet, at('A:A'), { type: 'custom', a: '=A1>$F$1' })
  shiftCells(book, sheet, 'rows', 0, 2)
  const options = {
    what: 'validation',
    op: 'none',
    skipBlanks: false,
    transpose: false,
    link: false,
  } as const
  pasteSpecial(book, calc, copyRange(sheet, calc, at('A3'), false), sheet, at('C7'), options)
  // Column A still begins at A1 after the insertion, so its formula keeps A1, and only $F$1
  // follows its cell down to F3. The pasted rule is written for C7.
  expect(sheet.field('validations')!.map(({ a }) => a)).toEqual(['=A1>$F$3', '=C7>$F$3'])
})

test('pasted rules stand where their columns are pasted, as often as these are, also when they are turned', () => {
  const { book, sheet } = bookOf([['a', 'b', 'c']])
  const calc = new Calc(book)
  book.setSheet(sheet.id, {
    validations: [
      { range: at('A1:A9'), type: 'list', a: 'x,y' },
      { range: at('B1:B9'), type: 'whole', op: 'gt', a: '=A1' },
    ],
  })
  const paste = (to: string, transpose: boolean) => {
    const clip = copyRange(sheet, calc, at('A1:C1'), false)
    const options = { what: 'validation', op: 'none', skipBlanks: false, transpose, link: false } as const
    pasteSpecial(book, calc, clip, sheet, at(to), options)
    return sheet.field('validations')!.map(({ range, a }) => `${rangeName(range)} ${a}`)
  }
  // C1 has no rule, so column G receives none. The two pasted rows make one rule for each column,
  // not one for each row.
  const once = ['A1:A9 x,y', 'B1:B9 =A1', 'E1:E2 x,y', 'F1:F2 =E1']
  expect(paste('E1:G2', false)).toEqual(once)
  // Turned, B1 lands on J5. Its limit still means the cell to the left, which is now I5.
  expect(paste('J4', true)).toEqual([...once, 'J4 x,y', 'J5 =I5'])
})

// Copies of a rule that touch are joined: pasted twice, the list covers D1:E4, while the limit
// from C1 stands apart at F1 and F3. On another sheet the fixed reference gets the name of its old
// sheet, but the relative =A1 means the new one.
test.each<[string, string, PasteMode, boolean, string[]]>([
  ['a block', 'D1', 'all', false, ['D1:E2 =$A$1:$A$3', 'F1 =D1']],
  ['it twice', 'D1:F4', 'all', false, ['D1:E4 =$A$1:$A$3', 'F1 =D1', 'F3 =D3']],
  ['its values', 'D1', 'values', false, []],
  ['it on another sheet', 'A1', 'all', true, ['A1:B2 =Sheet1!$A$1:$A$3', 'C1 =A1']],
])('what may be typed goes along with cells: %s', (_name, to, mode, isOther, copies) => {
  const { book, sheet } = bookOf([['a', 'b', 'c'], ['d'], ['e']])
  const calc = new Calc(book)
  const rules = [
    { range: at('A1:B2'), type: 'list', a: '=$A$1:$A$3' },
    { range: at('C1'), type: 'whole', op: 'gt', a: '=A1' },
  ] as const
  book.setSheet(sheet.id, { validations: [...rules] })
  const target = isOther ? book.sheet(book.addSheet('Next'))! : sheet
  const said = () => (target.field('validations') ?? []).map(({ range, a }) => `${rangeName(range)} ${a}`)
  const before = said()
  pasteClip(book, calc, copyRange(sheet, calc, at('A1:C2'), false), target, at(to), mode)
  expect(said()).toEqual([...before, ...copies])
  // Clears the rules and protects the target with nothing allowed. In the case with another sheet
  // the source still has its rules, yet none of them may arrive.
  book.setSheet(target.id, { validations: null, protect: { hash: '', salt: '', allow: [] } })
  pasteClip(book, calc, copyRange(sheet, calc, at('A1:C2'), false), target, at(to), mode)
  expect(said()).toEqual([])
})

test('a stranger’s rules over the whole sheet are cleaned, and cost only its stored cells', () => {
  const range = at('A:XFD')
  // The op is a name that every plain object inherits, so a lookup that does not check for own
  // keys would take it as known. Cleaning drops it, along with the limit that is no text and the
  // empty message. An unknown type becomes any, and a rule without a range goes.
  const validations = [
    {
      range,
      type: 'whole',
      op: 'constructor',
      a: 7,
      b: '5',
      input: { title: {} },
      error: { style: 'information' },
    },
    { range, type: 'whole', b: '5' },
    { range, type: 'other' },
    { type: 'list' },
  ]
  const [cleaned] = cleanBook({ sheets: [{ validations, advFilter: { range, criteria: 3 } }] })!.sheets
  expect(cleaned.advFilter).toEqual({ range, criteria: '' })
  expect(cleaned.validations).toEqual([
    { range, type: 'whole', b: '5', error: { style: 'info' } },
    { range, type: 'whole', b: '5' },
    { range, type: 'any' },
  ])
  const { book, sheet } = bookOf([[1, 6, '=A1+B1']])
  // A text near the far corner of the sheet. Walking every cell up to it would take billions of
  // steps.
  book.setCell(sheet, 1_000_000, 16_000, { v: 'far' })
  book.setSheet(sheet.id, { validations: cleaned.validations })
  const names = (most?: number) => invalidCells(new Calc(book), sheet, most).map(({ r, c }) => cellName(r, c))
  // A1 holds 1 and passes the limit of 5, while B1 holds 6 and C1 works out to 7. A cell that two
  // rules refuse is listed once.
  expect(names()).toEqual(['B1', 'C1', 'WQK1000001'])
  expect(names(1)).toEqual(['B1'])
})

test('a limit that is a reference counts from the cell, like a custom formula', () => {
  const { book, sheet } = bookOf([
    [1, 5],
    [50, 100],
  ])
  setValidation(book, sheet, at('A1:A2'), { type: 'whole', op: 'le', a: '=B1' })
  // A2 is compared with B2, and 50 is within 100. Measured against B1 it would be refused, as 50
  // is more than 5.
  expect(invalidCells(new Calc(book), sheet)).toEqual([])
  // Cutting off A1 leaves a rule that starts at A2, so its stored limit has to become =B2 to go on
  // meaning the same cell.
  setValidation(book, sheet, at('A1'), null)
  expect(validationAt(sheet, 1, 0)?.a).toBe('=B2')
})
