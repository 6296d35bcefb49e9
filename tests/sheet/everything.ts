// A workbook that holds one of everything. Its kinds come from the tables and records of the model, so that a new one
// stands here too, or the compiler asks for it.

import { defaultShape } from '../../src/renderer/src/drawing'
import { CHART_KINDS } from '../../src/renderer/src/drawing/charts'
import { BORDER_LINES } from '../../src/renderer/src/sheet/cellLook'
import { PATTERNS } from '../../src/renderer/src/sheet/cellLook/fills'
import {
  BAR_COLORS,
  COLOR_SCALES,
  DATE_OPS,
  HIGHLIGHTS,
  ICON_SETS,
} from '../../src/renderer/src/sheet/conditional/rules'
import { key, parseRange } from '../../src/renderer/src/sheet/model/address'
import { HF_CODES } from '../../src/renderer/src/sheet/model/headerFooter'
import { TABLE_STYLES } from '../../src/renderer/src/sheet/model/lists/tables'
import { PAPER } from '../../src/renderer/src/sheet/model/paper'
import { PROTECT_OPTIONS } from '../../src/renderer/src/sheet/model/protection'
import type {
  BookData,
  BookProps,
  BookSheetData,
  CellRange,
  CellRecord,
  CellStyle,
  ChartDef,
  CondKind,
  CondRule,
  FilterCondition,
  FilterRule,
  SheetFilter,
  SheetObject,
  SheetPageSetup,
  ValidationRule,
  WorkbookDocProps,
} from '../../src/renderer/src/sheet/model/records'
import { arabicDates, NUMBER_FORMATS } from '../../src/renderer/src/sheet/model/text/formats'
import { readTable, rowsOf } from '../../src/renderer/src/sheet/testing/reference/table'
import {
  CATEGORIES,
  CUSTOM_CODES,
  DATE_CODES,
  FRACTIONS,
  NEGATIVES,
  SPECIAL,
  SYMBOLS,
  settingsOf,
  TIME_CODES,
} from '../../src/renderer/src/sheet/tools/formatCells/numberFormats'

/**
 * Builds one large workbook as plain data, with sheets for number formats, looks, layout,
 * formulas, tables, filters, rules, paper, objects and protection. Lists of variants are
 * flattened, and the place of a variant in its list decides its cell, column or sheet. `cellsOf`
 * turns rows of short notation into cell records for nearly all of this. The sheets lean on each
 * other by name, address and place in the book, so moving a cell, renaming a sheet or changing the
 * order can break a formula or a name defined far away.
 */
const range = (name: string): CellRange => parseRange(name)!

/**
 * Short notation for a cell: a bare value, a full record where it needs a style or a note, or null
 * for a gap.
 */
type Typed = CellRecord | CellRecord['v'] | null

/**
 * The place in the arrays is the address, from zero: the second entry of the third row becomes B3.
 * An empty row writes nothing but still counts, so the rows after it keep their distance.
 */
const cellsOf = (rows: readonly (readonly Typed[])[]): Record<string, CellRecord> =>
  Object.fromEntries(
    rows.flatMap((row, r) =>
      row.flatMap((cell, c): [string, CellRecord][] => {
        // This has to come before the test for objects, since `typeof null` is 'object' too.
        if (cell === null || cell === undefined) return []
        if (typeof cell === 'object') return [[key(r, c), cell]]
        // Only a bare string is read as a formula: '=1+1' becomes `f`, while '007' or 'TRUE' stays
        // text in `v`. A full record never gets here and has to name `f` itself.
        return [[key(r, c), typeof cell === 'string' && cell.startsWith('=') ? { f: cell } : { v: cell }]]
      }),
    ),
  )

// Number formats

const OWN_CODES = [
  '[$-2000401]#,##0.00', // Arabic digits
  '[$-2000401]0%',
  '[$-2000401]d mmmm yyyy',
  '[$-3000429]0.0', // Persian ones
  '[$-1170401]d mmmm yyyy', // Hijri
  '[$-1060401]dd/mm/yyyy',
  '[$-401]dddd d mmmm yyyy',
  '[$-409]dddd, d mmmm yyyy',
  ...['d mmmm yyyy', 'ddd d mmm', 'h:mm AM/PM'].flatMap(code => [
    arabicDates(code, true),
    arabicDates(code, false),
  ]),
  '[$ر.س-401] #,##0.00',
  '#,##0.00 "د.أ"',
  '[>=1000]#,##0.0,"K";0',
  '[Blue]0.0;[Red]-0.0;[Green]"zero";"text: "@',
  '0;;;@',
  '* #,##0',
  '0.00_-',
  '#,##0,,"M"',
  '0 "قطعة"',
  '\\#0000',
  '??0.0??',
  'yyyy"-Q"',
  'mm/yyyy',
  '[m]:ss',
  '[s]',
  'h:mm:ss.00',
  '[h]"h" mm"m"',
  '000\\-000',
  'General" kg"',
]
/**
 * Builds two codes for each symbol, one as currency and one as accounting, from the default
 * settings with only category and symbol changed.
 */
const currencies = SYMBOLS.flatMap(symbol =>
  (['عملة', 'محاسبة'] as const).map(cat => CATEGORIES[cat].build({ ...settingsOf(), cat, symbol })!),
)
/**
 * The tables overlap, and the set keeps one of each code, in the order of its first appearance.
 * The filter takes out the bare 'General' only; 'General" kg"' stays.
 */
const CODES = [
  ...new Set([
    ...NUMBER_FORMATS.map(({ code }) => code),
    ...DATE_CODES,
    ...TIME_CODES,
    ...[...FRACTIONS, ...SPECIAL].map(({ value }) => value),
    ...currencies,
    ...Object.values(NEGATIVES).map(build => build('#,##0.000', '-')),
    ...CUSTOM_CODES,
    ...OWN_CODES,
  ]),
].filter(code => code !== 'General')

/**
 * Chosen to reach the different sections of a code: a positive number that also serves as a day at
 * 18:00, a negative one, zero, a fraction, and text for the fourth section. With '0;;;@' only the
 * positive numbers and the text show.
 */
const VALUES = [46_030.75, -1234.5678, 0, 0.25, 'نص']

/**
 * One row for each code and one column for each value, so the third code with zero is in C3.
 */
const FORMATS: BookSheetData = {
  name: 'Formats',
  cells: cellsOf(CODES.map(fmt => VALUES.map(v => ({ v, s: { fmt } })))),
}

// Looks

const LINE = { style: 'thin', color: '#c00000' }
/**
 * `-?` takes the optional mark off each style property, which makes the compiler demand an entry
 * for all of them. Some looks carry a second property that they depend on, as `ul` does with `u`
 * and `jd` with a distributed alignment.
 */
const LOOKS: { [name in keyof CellStyle]-?: readonly CellStyle[] } = {
  fmt: [{ fmt: '0.000' }],
  font: [{ font: 'Amiri' }],
  size: [{ size: 18.5 }],
  b: [{ b: true }],
  i: [{ i: true }],
  u: [{ u: true }],
  ul: (['double', 'singleAccounting', 'doubleAccounting'] as const).map(ul => ({ u: true, ul })),
  strike: [{ strike: true }],
  script: [{ script: 'super' }, { script: 'sub' }],
  color: [{ color: '#0070c0' }],
  fill: [{ fill: '#ffff00' }],
  pat: PATTERNS.flatMap(({ type }) => [
    { pat: { type, color: '#c00000' } },
    { pat: { type, color: '#0070c0' }, fill: '#ffff00' },
  ]),
  grad: [0, 45, 90].map(angle => ({ grad: { from: '#ffffff', to: '#0070c0', angle } })),
  ha: (['left', 'center', 'right', 'fill', 'justify', 'centerContinuous', 'distributed'] as const).map(
    ha => ({ ha }),
  ),
  va: (['top', 'middle', 'bottom', 'justify', 'distributed'] as const).map(va => ({ va })),
  indent: [
    { ha: 'left', indent: 2 },
    { ha: 'right', indent: 1 },
  ],
  jd: [{ ha: 'distributed', jd: true }],
  wrap: [{ wrap: true }],
  shrink: [{ shrink: true }],
  dir: [{ dir: 'ltr' }, { dir: 'rtl' }],
  rot: [{ rot: 45 }, { rot: -30 }, { rot: 90 }, { rot: -90 }, { rot: 255 }],
  unlocked: [{ unlocked: true }],
  hiddenF: [{ hiddenF: true }],
  check: [{ check: true }, { check: true }, { check: true }],
  bt: BORDER_LINES.map(({ style }) => ({ bt: { style } })),
  bb: [{ bb: LINE }],
  bl: [{ bl: LINE }],
  br: [{ br: LINE }],
  bd: [{ bd: LINE }],
  bu: [{ bu: LINE }],
}

// Every second row and column, so that no cell has the line of its neighbour.
const LOOKS_SHEET: BookSheetData = {
  name: 'Looks',
  cells: Object.fromEntries(
    Object.entries(LOOKS).flatMap(([name, styles], i) =>
      styles.map((s, j): [string, CellRecord] => [
        key(2 * i, 2 * j),
        { v: name === 'check' ? j !== 1 : name, s },
      ]),
    ),
  ),
}

// Rows, columns and what a sheet is as a whole

const LAYOUT: BookSheetData = {
  name: 'المخطط',
  rtl: true,
  color: '#00b050',
  freezeRows: 2,
  freezeCols: 1,
  gridlines: false,
  headings: false,
  zoom: 0.85,
  colW: 100,
  rowH: 30,
  cells: {
    ...cellsOf([
      ['بند', 'يناير', 'فبراير', 'مارس'],
      ['إيجار', 100, 200, 300],
      ['ماء', 10, 20, 30],
      ['كهرباء', 40, 50, 60],
      ['مجموع', '=SUM(B2:B4)', '=SUM(C2:C4)', '=SUM(D2:D4)'],
    ]),
    [key(9, 1)]: { v: 'مدموجة', s: { ha: 'center', bt: LINE, bb: LINE, bl: LINE, br: LINE } },
    [key(20, 0)]: { v: 'end' },
  },
  rows: {
    1: { lvl: 1 },
    2: { lvl: 2 },
    3: { lvl: 2, hidden: true },
    5: { h: 60 },
    6: { hidden: true },
    7: { s: { fill: '#ffeb9c' } },
  },
  cols: {
    1: { w: 150 },
    2: { lvl: 1 },
    3: { lvl: 1, w: 40 },
    4: { hidden: true },
    6: { s: { b: true } },
  },
  merges: { [key(9, 1)]: { bottom: 11, right: 3 }, [key(13, 0)]: { bottom: 13, right: 5 } },
  style: { font: 'Cairo', size: 12 },
}

// Formulas

const FUNCTIONS: BookSheetData = { name: 'Functions', cells: cellsOf(rowsOf(readTable())) }

/**
 * Empty rows and nulls leave room for results that spill. `=SORT(A1:A3,,-1)` stands in A7 and
 * fills A7:A9 with 7, 4 and 1, which `=SUM(A7#)` adds up to 12. The ranges in `dataTables` are
 * addresses of the rows at the end, so a row put in above them has to be followed there. Their
 * inputs repeat what the cells say: `=TABLE(,A1)` goes with a column input alone.
 */
const FORMULAS: BookSheetData = {
  name: 'Formulas & links',
  cells: cellsOf([
    [1, 2, 3, 'b'],
    [4, 5, 6, 'a'],
    [7, 8, 9, 'b'],
    [],
    ["='المخطط'!B2", "=SUM('المخطط'!B2:D2)", '=Functions!A1+1', '=Total*2', '=Rate', '=Local'],
    ['=SUM(Sales[Price])', '=Sales[[#Totals],[Price]]', '=ROWS(Sales[#All])', '=COUNTA(Sales[#Headers])'],
    ['=SORT(A1:A3,,-1)', null, '=UNIQUE(D1:D3)', null, '=A1:C3*2'],
    [],
    [],
    [],
    ['=SUM(A7#)', '=COUNT(A:A)', '=SUM(1:1)', '=$A$1+A$1+$A1', '="a ""b"""&D1', '=TRUE', '=1%'],
    ['=LET(x,A1,y,x+1,x*y)', '=MAP(A1:A3,LAMBDA(v,v*2))', null, '=XLOOKUP("a",D1:D3,A1:A3)'],
    ['={1,2;3,4}', null, '=SUM(Prices:Sales!B2)', '=IFERROR(1/0,"-")', '=A1:A3 A2:C2', '=@A1:A3'],
    [],
    [
      '=SUMPRODUCT((D1:D3="b")*A1:A3)',
      '=TRANSPOSE(A1:C1)',
      null,
      '=#REF!+1',
      '=DATE(2026,8,11)',
      '=TODAY()-1',
    ],
    [],
    [],
    [],
    [],
    ['=A1*B1', 1, 2, 3],
    [10, ...Array(3).fill('=TABLE(A1,B1)')],
    [20, ...Array(3).fill('=TABLE(A1,B1)')],
    [],
    [null, '=A1+1', '=A1*2', null, null, 5, 6],
    [7, '=TABLE(,A1)', '=TABLE(,A1)', null, '=B1+1', '=TABLE(B1,)', '=TABLE(B1,)'],
    [8, '=TABLE(,A1)', '=TABLE(,A1)', null, '=B1*2', '=TABLE(B1,)', '=TABLE(B1,)'],
  ]),
  dataTables: [
    { range: range('A20:D22'), rowInput: 'A1', colInput: 'B1' },
    { range: range('A24:C26'), colInput: 'A1' },
    { range: range('E24:G26'), rowInput: 'B1' },
  ],
}

// Tables and filters

const list = (rows: number) => [
  ['Item', 'Price', 'Day', 'City'],
  ...Array.from({ length: rows }, (_, i) => [
    { v: ['Pen', 'Book', 'Bag', 'Cap'][i % 4], ...(i === 1 && { s: { fill: '#ffff00' } }) },
    { v: 10 + 7 * i, ...(i === 2 && { s: { color: '#ff0000' } }) },
    { v: 46_000 + i * 20, s: { fmt: 'dd/mm/yyyy' } },
    ['عمّان', 'الرياض', 'القاهرة'][i % 3],
  ]),
]

/**
 * The header and eight rows take rows 1 to 9 and the totals row 10, hence A1:E10. Row 0 is falsy
 * and gets the heading 'Double' in place of the formula. The prices run from 10 to 59 in steps of
 * 7, so the total is 276. Another number of rows would also have to change the name `Cities`,
 * which points at D2:D9.
 */
const SALES: BookSheetData = {
  name: 'Sales',
  cells: cellsOf([
    ...list(8).map((row, r) => [...row, r ? '=Sales[[#This Row],[Price]]*2' : 'Double']),
    ['Total', '=SUBTOTAL(109,Sales[Price])'],
  ]),
  tables: {
    a: {
      name: 'Sales',
      range: range('A1:E10'),
      style: 'green',
      header: true,
      totals: true,
      banded: true,
      firstCol: true,
    },
  },
}

/**
 * Each style has a table of a header and two rows, then an empty row that keeps it from the next
 * one. That makes 4 rows a table: the second takes rows 4 to 6 from zero, which is A5:D7. The
 * style's id is key and part of the name, so the ids must differ. Banding changes from one table
 * to the next.
 */
const TABLES: BookSheetData = {
  name: 'Prices',
  cells: cellsOf(TABLE_STYLES.flatMap(() => [...list(2), []])),
  tables: Object.fromEntries(
    TABLE_STYLES.map(({ id }, i) => [
      id,
      {
        name: `Table_${id}`,
        range: { top: 4 * i, left: 0, bottom: 4 * i + 2, right: 3 },
        style: id,
        header: true,
        totals: false,
        banded: i % 2 === 0,
      },
    ]),
  ),
}

/**
 * The values are made to split the rows of `list`. Those for text all separate Pen from Book, Bag
 * and Cap. Those for numbers come in pairs with the same result: above 20 and from 24 on both
 * leave 24 to 59, which shows that `ge` counts the limit itself.
 */
const CONDITIONS: { [op in FilterCondition['op']]: string } = {
  eq: 'Pen',
  ne: 'Pen',
  begins: 'P',
  notBegins: 'P',
  ends: 'n',
  notEnds: 'n',
  contains: 'e',
  notContains: 'e',
  gt: '20',
  ge: '24',
  lt: '40',
  le: '38',
}
/**
 * Matches exactly gt, ge, lt and le. These need the Price column, while `eq`, `ne` and the text
 * conditions go to Item.
 */
const isOfNumbers = (op: string) => /^[gl][te]$/.test(op)
/**
 * Each rule comes with its column, counted from zero. The two colours are the ones `list` gives to
 * the second item as a fill and to the third price as a font colour, so they have to change
 * together. The joined rule from 17 to 45 keeps five prices: 17, 24, 31, 38 and 45.
 */
const FILTER_RULES: { [kind in FilterRule['kind']]: readonly [col: number, rule: FilterRule][] } = {
  custom: [
    ...Object.entries(CONDITIONS).map(([op, v]): [number, FilterRule] => [
      isOfNumbers(op) ? 1 : 0,
      { kind: 'custom', a: { op: op as FilterCondition['op'], v } },
    ]),
    [1, { kind: 'custom', a: { op: 'ge', v: '17' }, b: { op: 'le', v: '45' }, join: 'and' }],
    [0, { kind: 'custom', a: { op: 'eq', v: 'Pen' }, b: { op: 'eq', v: 'Cap' }, join: 'or' }],
  ],
  color: [
    [0, { kind: 'color', color: '#ffff00' }],
    [1, { kind: 'color', color: '#ff0000', font: true }],
  ],
  average: [
    [1, { kind: 'average' }],
    [1, { kind: 'average', below: true }],
  ],
  top: [
    [1, { kind: 'top', n: 3 }],
    [1, { kind: 'top', n: 25, percent: true, bottom: true }],
  ],
}
/** A sheet has one filter. */
const filters: Omit<SheetFilter, 'range'>[] = [
  { criteria: { 0: ['Pen', 'Bag'], 3: ['الرياض', 'عمّان'] } },
  { criteria: { 2: ['06/01/2026'] } },
  ...Object.values(FILTER_RULES)
    .flat()
    .map(([col, rule]) => ({ criteria: {}, rules: { [col]: rule } })),
]
/**
 * A1:D9 is the header with the eight rows of `list(8)`. The sheets are numbered from 1 in the
 * order of `filters`, so a filter put in the middle renames those after it.
 */
const FILTERS = filters.map(
  (filter, i): BookSheetData => ({
    name: `Filter ${i + 1}`,
    cells: cellsOf(list(8)),
    filter: { range: range('A1:D9'), ...filter },
  }),
)

// Conditional formats and validation

const STYLE = HIGHLIGHTS[0].style
/**
 * The rules are partial because kind, id and range are added further down. Where `limits` are
 * given, there is one for each colour of a scale and for each icon of a set, so three arrows have
 * three; a bar has two, for its ends.
 */
const CONDS: { [kind in CondKind]: readonly Partial<CondRule>[] } = {
  cell: [
    ...['gt', 'lt', 'ge', 'le', 'eq', 'ne'].map(op => ({ op, a: '30', style: STYLE })),
    ...['between', 'notBetween'].map(op => ({ op, a: '20', b: '=$A$1', style: STYLE })),
    { op: 'eq', a: 'نص', style: STYLE },
    ...HIGHLIGHTS.map(({ style }) => ({ op: 'gt', a: '40', style })),
    { op: 'gt', a: '1', style: { i: true, u: true, strike: true, fmt: '0.0' }, stop: true },
  ],
  text: ['contains', 'notContains', 'begins', 'ends'].map(op => ({ op, a: 'ab', style: STYLE })),
  date: DATE_OPS.map(({ id }) => ({ op: id, style: STYLE })),
  duplicate: [{ style: STYLE }],
  unique: [{ style: STYLE }],
  top: [
    { n: 3, percent: false, bottom: false, style: STYLE },
    { n: 20, percent: true, bottom: true, style: STYLE },
  ],
  average: ['above', 'below', 'eqAbove', 'eqBelow'].map(op => ({ op, style: STYLE })),
  blank: [{ style: STYLE }],
  noBlank: [{ style: STYLE }],
  error: [{ style: STYLE }],
  noError: [{ style: STYLE }],
  formula: [
    { a: '=A1>$B$1', style: STYLE },
    { a: "=A1>'المخطط'!$B$2", style: STYLE },
  ],
  bars: [
    ...BAR_COLORS.map(color => ({ colors: [color] })),
    { colors: ['#638ec6'], limits: [{ type: 'num', value: '5' }, { type: 'max' }], bare: true },
  ],
  scale: [
    ...COLOR_SCALES.map(({ colors }) => ({ colors: [...colors] })),
    {
      colors: ['#ffffff', '#ff0000'],
      limits: [
        { type: 'num', value: '5' },
        { type: 'percent', value: '80' },
      ],
    },
  ],
  icons: [
    ...ICON_SETS.map(({ id }) => ({ icons: id })),
    { icons: 'arrows3', reverse: true, bare: true },
    {
      icons: 'arrows3',
      limits: [
        { type: 'percent', value: '0' },
        { type: 'num', value: '20' },
        { type: 'num', value: '40', above: true },
      ],
    },
  ],
}
/**
 * The key becomes the `kind` of each rule. The order here is also the column order on the Rules
 * sheet.
 */
const conds = Object.entries(CONDS).flatMap(([kind, rules]) => rules.map(rule => ({ kind, ...rule })))

/**
 * Rule i covers the ten cells of column i and nothing else, so no two rules meet. Column A holds
 * 0, 7, 14 and so on to 56, then 63 % 60 = 3, and its rule 'gt 30' hits 35, 42, 49 and 56. The
 * cast is needed as the parts are typed as partial, so the compiler does not notice a rule that
 * lacks a property.
 */
const RULES: BookSheetData = {
  name: 'Rules',
  cells: cellsOf(Array.from({ length: 10 }, (_, r) => conds.map((_, c) => (7 * r + c) % 60))),
  cond: conds.map((rule, i) => ({
    id: `rule${i}`,
    range: { top: 0, left: i, bottom: 9, right: i },
    ...rule,
  })) as CondRule[],
}

/**
 * Shared by the messages shown on input and the alerts on a wrong entry.
 */
const WORDS = { title: 'تنبيه', text: 'اكتب قيمة صحيحة' }
/**
 * The pattern /etween$/ leaves out the first letter to match both 'between' and 'notBetween', and
 * only these get a second limit; for the others the spread of `false` adds nothing. The lists take
 * their entries from typed text, another sheet, the same sheet and a defined name.
 */
const CHECKS: { [type in ValidationRule['type']]: readonly Partial<ValidationRule>[] } = {
  any: [{ input: WORDS }],
  whole: (['between', 'notBetween', 'eq', 'ne', 'gt', 'lt', 'ge', 'le'] as const).map(op => ({
    op,
    a: '1',
    ...(/etween$/.test(op) && { b: '=$A$1' }),
  })),
  decimal: [{ op: 'gt', a: '0.5', input: WORDS }],
  list: [
    { a: 'نعم,لا,ربما' },
    { a: "='المخطط'!$A$2:$A$4" },
    { a: '=$A$1:$A$3', dropdown: false },
    { a: '=Cities' },
  ],
  date: [{ op: 'ge', a: '2026-01-31' }],
  time: [{ op: 'lt', a: '0.5' }],
  length: [{ op: 'le', a: '10', blank: false }],
  custom: [
    { a: '=ISNUMBER(A1)', error: { style: 'stop', ...WORDS } },
    { a: '=A1>0', error: { style: 'warning', ...WORDS } },
    { a: '=A1>0', error: { style: 'info', ...WORDS } },
    { a: '=A1>0', error: { style: 'info', off: true } },
  ],
}
/**
 * The order decides the place: rule i goes to row 2 * i + 5, from column B on, one to three cells
 * wide. The first is on B5 and the second on B7:C7. The defaults below are spread before the rule,
 * so its own `blank: false` or `dropdown: false` wins.
 */
const checks = Object.entries(CHECKS).flatMap(([type, rules]) => rules.map(rule => ({ type, ...rule })))
const VALIDATION: BookSheetData = {
  name: 'Checks',
  cells: cellsOf([[5, 6, 7]]),
  validations: checks.map((rule, i) => ({
    range: { top: 2 * i + 4, left: 1, bottom: 2 * i + 4, right: 1 + (i % 3) },
    op: 'between',
    blank: true,
    dropdown: true,
    ...rule,
  })) as ValidationRule[],
}

// Paper

const PARTS = { l: 'سري & خاص', c: HF_CODES.map(({ code }) => code).join(' '), r: 'Page &[Page]' }
/**
 * `Required` makes the compiler ask for each page setting that is not left out by name. Fitting to
 * pages is left out because this sheet has a fixed scale; the sheets in `PAGES` after it cover
 * that. Title rows and columns count from zero, so [0, 1] is rows 1 and 2.
 */
const PAGE: Required<Omit<SheetPageSetup, 'fitW' | 'fitH' | 'fitWidth' | 'header' | 'footer'>> = {
  orientation: 'landscape',
  size: 'A3',
  scale: 75,
  firstPage: 5,
  margins: 'custom',
  custom: { top: 2.2, bottom: 1.8, left: 1.2, right: 3 },
  hfMargin: { header: 1.1, footer: 0.9 },
  centerH: true,
  centerV: true,
  hf: {
    header: PARTS,
    footer: { c: '&[Page]' },
    firstHeader: { c: 'أولى' },
    firstFooter: { r: 'first' },
    evenHeader: { l: 'زوجية' },
    evenFooter: { r: 'even' },
    diffFirst: true,
    diffOddEven: true,
    scaleWithDoc: false,
    alignMargins: false,
  },
  area: range('A1:D40'),
  titleRows: [0, 1],
  titleCols: [0, 0],
  gridlines: true,
  blackWhite: true,
  draft: true,
  headings: true,
  errors: 'dash',
  chartsBW: true,
  rowBreaks: [10, 20],
  colBreaks: [2],
}
/**
 * Row r holds r to r + 3, from 0, 1, 2, 3 to 39, 40, 41, 42. This fills A1:D40, the print area of
 * `PAGE`, and reaches past its breaks at 10 and 20.
 */
const rows40 = Array.from({ length: 40 }, (_, r) => [r, r + 1, r + 2, r + 3])
/**
 * Each paper size gets a sheet named after it. The one for A4 has no `size` at all, since
 * spreading `false` adds nothing, and so covers a page that does not state its paper.
 */
const PAGES: BookSheetData[] = [
  { name: 'Page', cells: cellsOf(rows40), page: PAGE },
  { name: 'Fit', cells: cellsOf(rows40), page: { fitW: 1, fitH: 2, margins: 'narrow' } },
  ...Object.keys(PAPER).map(size => ({
    name: size,
    cells: cellsOf(rows40),
    page: { ...(size !== 'A4' && { size }), fitW: 1 },
  })),
]

// Cells with more than a value, and what lies over them

const DOT =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAgAAAAICAIAAABLbSncAAAAE0lEQVR4nGP4z8CAFWEXHbQSACj/P8Fu7N9hAAAAAElFTkSuQmCC'

/**
 * Text that looks like something else, as '007', '1,234' or 'TRUE', has to stay text, next to a
 * real true and false. The links lead to the web, a mail address, a cell, a name and another file.
 * One note is on a cell without a value, and the comment is on A7, for which there is no cell
 * record.
 */
const CELLS: BookSheetData = {
  name: 'Cells',
  cells: cellsOf([
    [
      { v: 'موقع', link: 'https://example.com/a?b=1&c=2#part' },
      { v: 5, link: 'mailto:a@example.com' },
    ],
    [
      { v: 'مكان', link: "#'المخطط'!B2" },
      { v: 'name', link: '#Total' },
      { v: 'file', link: 'prices/2026.xlsx#A1!B2' },
    ],
    [
      { v: 'ملاحظة', note: 'سطر أول\nsecond line' },
      { note: 'على خلية فارغة' },
      { f: '=1+1', note: 'formula' },
    ],
    [
      true,
      false,
      ' blanks  around ',
      "'quoted",
      '007',
      '=1/0',
      'line\nbreak',
      '<&>"',
      1e-12,
      123456789012345,
    ],
    [{ v: 'x'.repeat(300) }, '😀 emoji', 'قيمة‏ ‎mixed', '2026-01-01', '1,234', 'TRUE'],
  ]),
  comments: {
    [key(6, 0)]: {
      id: 'a',
      items: [
        { author: 'سارة', text: 'هل هذا صحيح؟', at: 1_780_000_000_000 },
        { author: 'Omar', text: 'Yes', at: 1_780_000_100_000 },
      ],
      resolved: true,
    },
  },
}

/**
 * Scatter and bubble start at column B, as column A holds the month labels and they need numbers
 * for x. `more` is spread last and can replace the range or title.
 */
const chart = (type: string, more: Partial<ChartDef> = {}): ChartDef => ({
  type,
  range: type === 'scatter' || type === 'bubble' ? 'B1:D6' : 'A1:D6',
  title: `مخطط ${type}`,
  ...more,
})
/**
 * Each entry goes on a column chart of its own. The axis from 2 to 40 differs from the data of the
 * Objects sheet, which run from 1 to 31, so it cannot pass for an automatic one.
 */
const CHART_SETTINGS: Partial<ChartDef>[] = [
  { legend: 'top' },
  { legend: 'right' },
  { legend: 'none' },
  { labels: true },
  { axisMin: 2, axisMax: 40 },
  { xTitle: 'الشهر', yTitle: 'المبلغ' },
  { gridlines: false },
  { colors: ['#ff0000', '#00ff00'] },
  { trendline: 'linear' },
  { trendline: 'poly2', fitted: [1] },
  { trendline: 'movavg' },
  { errorBars: 'percent' },
  { errorBars: 'stdev' },
]
/**
 * Anchor and size are left out because `OBJECTS` works them out from the place in the list.
 */
type Placed = Omit<SheetObject, 'anchor' | 'w' | 'h'>
/**
 * Charts are excluded here, as they come from `CHART_KINDS` and the settings above. Slicer and
 * timeline name the table 'Months' and a column of it from zero, so that table has to stay on the
 * Objects sheet.
 */
const OTHERS: { [kind in Exclude<SheetObject['kind'], 'chart'>]: readonly Placed[] } = {
  picture: [
    { kind: 'picture', src: DOT, name: 'شعار', alt: 'شعار الشركة' },
    { kind: 'picture', src: DOT, rot: 30, flipH: true },
    { kind: 'picture', src: DOT, hidden: true },
  ],
  drawing: [{ kind: 'drawing', spec: { ...defaultShape('ellipse'), text: 'شكل' } }],
  ink: [
    {
      kind: 'ink',
      spec: {
        pen: { kind: 'pen', color: '#d13438', width: 3 },
        points: [4, 4, 50, 90, 96, 4],
        w0: 100,
        h0: 100,
      },
    },
  ],
  map: [{ kind: 'map', chart: chart('map') }],
  slicer: [{ kind: 'slicer', filter: { table: 'Months', col: 0 } }],
  timeline: [{ kind: 'timeline', filter: { table: 'Months', col: 1 } }],
}
/**
 * Map kinds are filtered out because `OTHERS` has the map as an object kind of its own. The order
 * gives each object its id, place and depth, so a new chart kind moves all that follow.
 */
const objects: Placed[] = [
  ...CHART_KINDS.filter(({ isMap }) => !isMap).map(({ id }) => ({
    kind: 'chart' as const,
    chart: chart(id),
  })),
  ...CHART_SETTINGS.map(settings => ({ kind: 'chart' as const, chart: chart('column', settings) })),
  { kind: 'chart', chart: chart('line', { smooth: true }) },
  { kind: 'chart', chart: chart('scatter', { isJoined: true }) },
  { kind: 'chart', chart: chart('pie', { labels: true, labelValues: true }) },
  ...Object.values(OTHERS).flat(),
]
/**
 * The objects stand four in a row, 5 columns and 8 rows apart, starting at row 9 below the table.
 * Object 5 has r = 8 + 8 * 1 = 16 and c = 5 * 1 = 5, which is F17, and `z` 6.
 */
const OBJECTS: BookSheetData = {
  name: 'Objects',
  cells: cellsOf([
    ['Month', 'A', 'B', 'C'],
    ...Array.from({ length: 5 }, (_, r) => [`m${r}`, r * 7 + 3, 30 - r * 4, r * r + 1]),
  ]),
  tables: {
    a: { name: 'Months', range: range('A1:D6'), style: 'blue', header: true, totals: false, banded: true },
  },
  objects: Object.fromEntries(
    objects.map((object, i) => [
      `o${i}`,
      {
        ...object,
        anchor: { r: 8 + 8 * Math.floor(i / 4), c: 5 * (i % 4), dx: 6, dy: 4 },
        w: 300,
        h: 160,
        z: i + 1,
      },
    ]),
  ),
}

// Protection

const PROTECTED: BookSheetData = {
  name: 'Protected',
  cells: cellsOf([[{ v: 1, s: { unlocked: true } }, 2]]),
  protect: {
    hash: `${'Ab3+'.repeat(21)}AA==`,
    salt: 'c2FsdHNhbHRzYWx0c2FsdA==',
    allow: PROTECT_OPTIONS.map(({ value }) => value).filter((_, i) => i % 2 === 0),
  },
  editRanges: [{ title: 'Entries', range: range('B2:B9') }],
}

// What no file but the program's own holds

const OWN: BookSheetData = {
  name: 'Own',
  cells: cellsOf([['Item', 'Price'], ['Pen', 5], ['Bag', 7], ['Pen', 9], [{ pic: DOT }]]),
  sparks: { [key(1, 3)]: { type: 'line', range: 'B2:B4' } },
  pivots: {
    a: {
      source: 'A1:B4',
      name: 'Pivot',
      rows: [0],
      cols: [],
      values: [{ col: 1, fn: 'sum' }],
      at: { r: 10, c: 0 },
    },
  },
  scenarios: [{ name: 'Best', cells: 'B2', values: ['9'] }],
  sheetViews: [{ name: 'Mine', hiddenRows: [2] }],
  advFilter: { range: range('A1:B4'), criteria: '' },
  background: DOT,
  inkHidden: true,
  typeIcons: false,
}

/**
 * `Required` lets no property be left out. `lastPrinted` is the one number among strings, a time
 * in the same form as `at` in the comments of `CELLS`.
 */
const DOC_PROPS: Required<WorkbookDocProps> = {
  title: 'ميزانية',
  subject: 'Budget',
  tags: 'a, b',
  category: 'مالية',
  comments: 'ملاحظات',
  company: 'شركة',
  manager: 'مدير',
  status: 'نهائي',
  author: 'سارة',
  lastBy: 'Omar',
  lastPrinted: 1_780_000_000_000,
}
/**
 * '#0', '#2' and '#3' are places in `EVERYTHING.sheets` from zero: Formats, the layout sheet and
 * the formulas. `Local@#3` is therefore a name that belongs to the formulas sheet, where `=Local`
 * uses it. `Total` points at B5 of the layout sheet, 100 + 10 + 40 = 150, so `=Total*2` gives 300.
 */
const PROPS: BookProps = {
  names: {
    Total: { ref: "='المخطط'!$B$5" },
    Rate: { ref: '=0.16', comment: 'ضريبة' },
    Cities: { ref: '=Sales!$D$2:$D$9' },
    'Local@#3': { ref: "='Formulas & links'!$A$1", scope: '#3' },
  },
  docProps: DOC_PROPS,
  theme: { colors: 'blue', fonts: 'default', effect: 'none' },
  protectBook: { hash: '', salt: '' },
  sensitivity: { label: 'internal' },
  front: '#2',
  cellStyles: [{ name: 'Mine', style: { b: true } }],
  customViews: [{ name: 'All', sheetId: '#0', active: { r: 0, c: 0 } }],
  macros: { M: { name: 'M', steps: [{ kind: 'clear', what: 'all' }], relative: false } },
  scripts: { S: { name: 'S', code: 'function main() {}', at: 0 } },
  queries: {
    Q: {
      name: 'Q',
      kind: 'range',
      source: { range: 'A1:B2' },
      header: true,
      steps: {},
      target: { sheetId: '#0', r: 300, c: 9 },
    },
  },
}

/**
 * The order is part of the data. The first four sheets must keep their places for the '#'
 * references in `PROPS`, and `TABLES`, named Prices, stands right before `SALES`, so that
 * `Prices:Sales!B2` spans just these two. Formulas find sheets by name, so a new one needs a name
 * that no filter, paper size or other sheet has.
 */
export const EVERYTHING: BookData = {
  sheets: [
    FORMATS,
    LOOKS_SHEET,
    LAYOUT,
    FORMULAS,
    TABLES,
    SALES,
    FUNCTIONS,
    ...FILTERS,
    RULES,
    VALIDATION,
    ...PAGES,
    CELLS,
    OBJECTS,
    PROTECTED,
    OWN,
    { name: 'Hidden', hidden: true, cells: cellsOf([[1]]) },
  ],
  props: PROPS,
}
