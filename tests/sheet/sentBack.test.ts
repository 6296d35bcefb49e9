// A workbook with everything in it, sent to a colleague who types in a cell in LibreOffice and sends it back.

import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as Y from 'yjs'
import { isRecord } from '../../src/common/cleaning'
import { Calc } from '../../src/renderer/src/sheet/calc'
import { ruleFromExcel, ruleToExcel } from '../../src/renderer/src/sheet/conditional/fileRules'
import { cellName, colName, rangeName, unkey } from '../../src/renderer/src/sheet/model/address'
import { loadBookData } from '../../src/renderer/src/sheet/model/bookData'
import { filteredRows } from '../../src/renderer/src/sheet/model/lists/filteredRows'
import {
  BOOK_PROPS,
  type BookData,
  type BookProps,
  type CondRule,
  EXTRA,
  SHEET_FIELDS,
  type SheetFields,
  type SheetFilter,
} from '../../src/renderer/src/sheet/model/records'
import { shownText } from '../../src/renderer/src/sheet/model/text/cellText'
import { toText } from '../../src/renderer/src/sheet/model/values'
import { type Sheet, Workbook } from '../../src/renderer/src/sheet/model/workbook'
import { type Program, startProgram } from '../program'
import { changeInLibreOffice } from './colleague'
import { EVERYTHING } from './everything'
import { ask, chooseFile, notice, openBook, ready } from './workbooks'

/** What comes back otherwise, and why nothing here can help it. Each of these has to be met. */
const LOST: readonly (readonly [what: RegExp, why: string])[] = [
  [/^Formats J5 /, 'typed by the colleague'],

  // What LibreOffice 7.4 does to files of any program
  [/^Formats [AB]\d+ shown: .* → \d+ (رجب|جمادى)/, 'it has one Hijri calendar, and not that of Umm al-Qura'],
  [/^Looks \w+ (pat|grad): .* → undefined/, 'it fills cells with one colour'],
  [/^Looks [A-Z]+2[35] fill: .* → #/, 'that is a mixture of those of the pattern or the gradient'],
  [/^Looks \w+ (ul|jd|ha: centerContinuous|va: justify)/, 'it has no such underline or alignment'],
  [/^(Looks|Cells) \w+ wrap: undefined/, 'cells of several lines are wrapped there'],
  [/^Looks \w+ ha: undefined/, 'it says on which side turned texts stand'],
  [/^Looks row 5 height/, 'its rows are as high as their letters'],
  [/^Cells \w+ color: undefined → #0000ff/, 'it colours links'],
  [/^Functions \w+ shown: .* → .*[صم]$/, 'it gives times that a formula works out a format of their own'],
  [/formula: =(TRUE|FALSE)(\(\))? → undefined/, 'it writes a truth value in the same way'],
  [/formula: (.*)\bSUM\(Prices:Sales!B2\) → \1SUM\(Prices:Sales!B2:B2\)/, 'it writes both corners'],
  [/formula: =1234567890123456789&"" → =1\.23456789012346E\+18&""$/, 'it writes 15 digits'],
  [/formula: (.*)\b1E20 → \1\b1E\+20$/, 'it writes the sign'],
  [/formula: =SUM\(A1:A3:B2\) → =SUM\(A1:B3\)$/, 'it writes the same range'],
  [/formula: =HYPGEOMDIST\((.*)\) → =HYPGEOM\.DIST\(\1,0\)$/, 'it writes the newer name'],
  [/formula: =WEEKNUM\(F1\) → =WEEKNUM\(F1,1\)$/, 'it writes what is understood'],
  [
    /formula: (.*\b(?:SUM|MAX|DBCS|PHONETIC|BAHTTEXT)\b.*) → \1$/i,
    'it has small letters for names that it does not know',
  ],
  [/formula: =(.*) → =INDEX\(\1,1,1\)$/, 'it does not tell formulas of one value from those of many'],
  [
    /^Filter \d+ (row|filter 1: .*average|sheet hiding)/,
    'it has no filter by the average, but leaves rows hidden',
  ],
  [/^Rules .* (stop|limits)/, 'its rules always stop, and its limits always count'],
  [/^Page page (blackWhite|draft|errors|scaleWithDoc|alignMargins)/, 'it does not print so'],
  [/^Objects object \d+ hidden/, 'it shows them'],
  [
    /^workbook (protectBook|theme|tags|Rate)/,
    'it drops the protection, the theme, commas and comments on names',
  ],
  [/^workbook lastBy/, 'the colleague has no name'],

  // What no XLSX has from here, whoever opens it
  [/formula: .*(GETPIVOTDATA|FIELDVALUE).* → =#/, 'what these read is not in the file'],
  [/^Page page chartsBW/, 'the format has no such setting'],
  [/^Cells (sheet comments|A7 note)/, 'comments are notes there'],
  [/^Objects object \d+ (range: A1:D6 → A1:B6|colors: )/, 'charts say which cells and colours they show'],
  [/^Objects object (1[4-9]|2[034]|4[4-6]) /, 'drawn as pictures'],
  [/^Objects object 4[78] /, 'slicers and timelines are left out'],
  [/^Own /, 'the kinds that only a workbook of this program has'],
  [/^workbook (cellStyles|queries|customViews|macros|scripts)/, 'they too'],
]

let program: Program
let page: Page

beforeAll(async () => {
  program = await startProgram({ args: ['--app=sheet'] })
  page = await program.window('sheet')
})
afterAll(() => program?.stop())

/** Of files that came, and of what was done since. */
const NOT_MADE_HERE: ReadonlySet<keyof SheetFields | keyof BookProps> = new Set([
  'hiding',
  'codeName',
  'fileShapes',
  'fromFile',
  'links',
  'textFile',
  'dateOrder',
  'calc', // a colleague's program would not calculate then
])

// A field added to the lists of the model fails here until `EVERYTHING` has it or `NOT_MADE_HERE`
// names it. A name listed there that `EVERYTHING` does have fails too.
test('the workbook has every kind of thing that one can have', () => {
  const { sheets, props } = EVERYTHING
  // One sheet that has the field is enough.
  const has = (name: string) => sheets.some(sheet => name in sheet) || name in props!
  const lacking = [...SHEET_FIELDS, ...EXTRA, ...BOOK_PROPS].filter(name => !has(name))
  expect(new Set(lacking)).toEqual(NOT_MADE_HERE)
})

/**
 * The key is sheet, place and property, as in "Formats J5 shown", or "workbook" and a name. The
 * patterns of `LOST` are matched against these words, so a change of wording here changes what
 * they excuse.
 */
type Facts = Map<string, string>

/**
 * Rows 1 to 45 and columns A to P, whose sizes and looks are compared even where they have no
 * cells. Cells are compared wherever they are.
 */
const USED = { rows: 45, cols: 16 }

/** As a file has it: rules of some kinds are formulas there. */
const inFile = (rule: CondRule) => ruleFromExcel(rule.range, ruleToExcel(rule, 1).rules[0], rule.id) ?? rule

/** A text that is chosen is also a condition, "equals". */
function conditionsOf({ criteria, rules = {} }: SheetFilter): object {
  // A custom rule counts as chosen texts only if all its conditions are "eq": one condition "eq"
  // with "x" in column 3 gives `['3', ['x']]`. With any other operator it stays a rule.
  const chosen = Object.entries(rules).flatMap(([col, rule]): [string, string[]][] => {
    if (rule.kind !== 'custom') return []
    const all = [rule.a, ...(rule.b ? [rule.b] : [])]
    return all.every(({ op }) => op === 'eq') ? [[col, all.map(({ v }) => v)]] : []
  })
  const texts = { ...criteria, ...Object.fromEntries(chosen) }
  // A column that already counts as texts is not given a second time as a rule. The texts are
  // sorted, so the order of choosing makes no difference.
  const others = Object.entries(rules).filter(([col]) => !(col in texts))
  return {
    texts: Object.entries(texts).map(([col, all]) => [col, [...all].sort()]),
    ...Object.fromEntries(others),
  }
}

/** The same text for records that differ in their order alone. */
const textOf = (value: unknown) =>
  typeof value === 'string'
    ? value
    : JSON.stringify(value, (_key, part) =>
        isRecord(part) ? Object.fromEntries(Object.entries(part).sort(([a], [b]) => (a < b ? -1 : 1))) : part,
      )

/** What there is to see, also of the cells that only `other` has. */
function factsOf(data: BookData, other: BookData): Facts {
  const facts: Facts = new Map()
  // Both workbooks are loaded and calculated afresh by the same code, so values are compared as
  // this program works them out and not as a file happened to store them.
  const book = new Workbook(new Y.Doc())
  loadBookData(book, data, 'seed')
  const calc = new Calc(book)
  book.sheets().forEach((sheet, i) => {
    // Undefined values are left out, so a property that is missing equals one that is undefined.
    // In a difference, the side that lacks it reads "undefined".
    const say = (place: string, values: object) => {
      for (const [name, value] of Object.entries(values)) {
        if (value !== undefined) facts.set(`${sheet.name} ${place} ${name}`, textOf(value))
      }
    }
    const { name: _name, cells, merges: _merges, ...rest } = data.sheets[i]
    // Cells of either side, so that both maps speak of the same places. A place without a cell
    // still has the look of its row or column. The other workbook needs at least as many sheets,
    // in the same order.
    const places = new Set([...Object.keys(cells!), ...Object.keys(other.sheets[i].cells!)])
    for (const k of places) sayCell(sheet, calc, k, say)
    for (let r = 0; r < USED.rows; r++) {
      const { hidden, lvl } = rest.rows?.[r] ?? {}
      // Index 100 lies beyond the used columns, which leaves the look of the row itself. For
      // columns, row index 1000 does the same.
      say(`row ${r + 1}`, { height: sheet.rowHeight(r), hidden, lvl, look: sheet.lineStyle(r, 100) })
    }
    for (let c = 0; c < USED.cols; c++) {
      const { hidden, lvl } = rest.cols?.[c] ?? {}
      say(`column ${colName(c)}`, { width: sheet.colWidth(c), hidden, lvl, look: sheet.lineStyle(1000, c) })
    }
    for (const range of sheet.mergeList()) say('merged', { [rangeName(range)]: true })
    // Told by name, since the keys under which tables are stored may differ after a journey
    // through a file.
    for (const { name, ...table } of Object.values(rest.tables ?? {})) say(`table ${name}`, table)
    // Objects are known by their rank in `z`, counted from 1. `LOST` uses these numbers, so an
    // object put between others in `EVERYTHING` shifts those after it.
    const objects = Object.values(rest.objects ?? {}).sort((a, b) => (a.z ?? 0) - (b.z ?? 0))
    objects.forEach(({ chart, z: _z, ...object }, n) => {
      // The defaults make a chart that leaves out its legend or labels equal to one that states
      // them. `Sales!A1:D6` becomes `A1:D6` below, so the name of the sheet does not count.
      const { parts: _parts, range = '', legend = 'bottom', labels = false, ...settings } = chart ?? {}
      // Pictures are packed anew.
      const own = { ...object, ...(object.src && { src: 'a picture' }) }
      say(
        `object ${n + 1}`,
        chart ? { ...own, range: range.replace(/^.*!/, ''), legend, labels, ...settings } : own,
      )
    })
    for (const rule of rest.cond ?? []) {
      // Both sides pass through Excel's form of the rule, so one that a file can only hold as a
      // formula is compared as that formula. The id is dropped because it says nothing about what
      // the rule does.
      const { range, id: _id, ...test } = inFile(rule)
      say(`rule ${rangeName(range)}`, { ...test, a: test.a?.replace(QUOTES, '$1!') })
    }
    for (const { range, ...check } of rest.validations ?? [])
      say(`check ${rangeName(range)}`, { ...check, a: check.a?.replace(QUOTES, '$1!') })
    // Takes out what is said elsewhere, so that `whole` holds all other fields and a new one is
    // compared without any change here. `colW`, `rowH` and `style` are not compared as stored, but
    // through the sizes and looks of the lines above.
    const {
      filter,
      page,
      rows,
      cols,
      tables,
      objects: _o,
      cond,
      validations,
      colW,
      rowH,
      style,
      ...whole
    } = rest
    if (filter) say('filter', { range: rangeName(filter.range), ...conditionsOf(filter) })
    // Without a header, nothing is printed where it would be.
    const { hfMargin, hf, ...setup } = page ?? {}
    say('page', { ...setup, ...(hf && { hfMargin, ...hf }) })
    // The rows that the filter hides are worked out anew in place of a stored list, and `fromFile`
    // is made undefined so that `say` skips it.
    say('sheet', { ...whole, hiding: [...filteredRows(sheet, calc)], fromFile: undefined })
  })
  // Names and document properties are laid out flat, so a defined name `Rate` becomes the fact
  // "workbook Rate".
  const { names = {}, docProps = {}, ...props } = data.props ?? {}
  for (const [name, value] of Object.entries({ ...names, ...docProps, ...props }))
    facts.set(`workbook ${name}`, textOf(value).replace(QUOTES, '$1!'))
  // Comes last because cells and filters above still need the calculation.
  calc.close()
  return facts
}

/**
 * These give another value at each calculation, so only the formulas of such cells are compared.
 * Without a `g` flag, `test` keeps no position from one cell to the next.
 */
const VOLATILE = /RAND|NOW\(|TODAY\(/
/** Around the names of sheets that need none. */
const QUOTES = /'(\p{L}+)'!/gu

function sayCell(sheet: Sheet, calc: Calc, k: string, say: (place: string, values: object) => void): void {
  const [r, c] = unkey(k)
  // The stored value is set aside, as the calculated one is compared below. Where there is no
  // cell, the style of the line stands in, because that is what one sees there.
  const { v: _v, f, s = {}, ...rest } = sheet.cell(r, c) ?? { s: sheet.lineStyle(r, c) }
  // The format is not compared by its code but by the text it produces, under `shown`. Alignment
  // at the bottom is left unsaid, which makes it equal to none.
  const { fmt: _fmt, va, ...look } = s
  const value = calc.value(sheet, r, c)
  const isVolatile = VOLATILE.test(f ?? '')
  // The type goes before the value, so the number 5 and the text "5" are different facts. An empty
  // cell states neither `value` nor `shown`.
  say(cellName(r, c), {
    ...rest,
    ...look,
    ...(va !== 'bottom' && { va }),
    formula: f?.replace(QUOTES, '$1!'),
    value: value === null || isVolatile ? undefined : `${typeof value} ${toText(value)}`,
    shown: value === null || isVolatile ? undefined : shownText(sheet, calc, r, c),
  })
}

test('what a colleague sends back from LibreOffice is as it was', { timeout: 300_000 }, async () => {
  await page.getByText('مصنف فارغ').click()
  await ready(page, 'مصنف')
  await openBook(program, page, 'everything', EVERYTHING)
  // Taken from the program and not from `EVERYTHING`, so whatever opening the workbook already
  // changed does not count as lost on the way.
  const made: BookData = await ask(page, 'book')
  const [sent, back] = ['sent.xlsx', 'back.xlsx'].map(name => join(program.folder, name))
  // The answer to the dialog has to be there before F12 asks for it.
  program.answer({ kind: 'save', answer: sent })
  await page.keyboard.press('F12')
  await page.getByText(/تم حفظ.*sent/).waitFor()
  // Saving has to say that pivot tables do not go along as such.
  expect(await notice(page)).toContain('PivotTable')
  // The first entry of `LOST` expects this text in J5, so the test also fails if the colleague's
  // change never arrived.
  await changeInLibreOffice(join(program.folder, 'colleague'), sent, back, ['Formats', 'J5', 'seen'])
  await chooseFile(program, page, 'returned.xlsx', readFileSync(back))
  await notice(page)
  await ready(page, 'returned')
  const returned: BookData = await ask(page, 'book')
  // Each side is also given the other's data, so cells that were added are found as well as those
  // that were lost.
  const [before, after] = [factsOf(made, returned), factsOf(returned, made)]
  // Keys of both maps, each once: a fact that only one side has is a difference too, with
  // "undefined" on the other.
  const differences = [...new Set([...before.keys(), ...after.keys()])]
    .filter(fact => before.get(fact) !== after.get(fact))
    .map(fact => `${fact}: ${before.get(fact)} → ${after.get(fact)}`)
  // One matching pattern is enough to excuse a line.
  const unexplained = differences.filter(line => !LOST.some(([what]) => what.test(line)))
  expect(unexplained).toEqual([])
  // The reverse check: an entry of `LOST` that matches no difference fails the test, so the list
  // cannot keep excuses that are no longer needed.
  expect(LOST.filter(([what]) => !differences.some(line => what.test(line)))).toEqual([])
})
