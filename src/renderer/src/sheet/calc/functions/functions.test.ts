/*
 * Formulas are worked out on a small sheet and their results compared with the wanted ones, mostly
 * in tables of cases. One sheet and one Calc serve the first tables, whose formulas refer to its
 * cells, so a change to those cells can change what several cases should give. The comparison of
 * texts builds a new sheet for each pair, and a few tests call the forecast helpers and the
 * function library directly, without a workbook. The last group only translates formula text
 * between its form in a cell and its form in a file.
 */
import { describe, expect, test } from 'vitest'
import { bookOf } from '../../testing/books'
import { Calc } from '../calc'
import { fromFileFormula, toFileFormula } from '../fileFormula'
import { fitFor, interval, normInv } from '../forecast'
import { FUNCTION_CATEGORIES, FUNCTION_INFO } from '../functionInfo'
import { FUNCTION_NAMES } from '../functionNames'
import { isError } from '../values'
import { libraryFunction } from '.'

/**
 * Column A mixes numbers with blanks; column B holds one letter in both cases, and 1 both as a
 * number and as text. Sorting, UNIQUE and TOCOL are tried on these differences.
 */
const { book, sheet } = bookOf([
  [3, 'a'],
  [null, 'A'],
  [1, 1],
  [null, '1'],
])
const calc = new Calc(book)
/**
 * The text of an array constant of 16 rows, 10;20;30;20 four times over: a season of 4 steps
 * without any trend. The next value, at time 17, is therefore 10.
 */
const SEASONS = `{${Array.from({ length: 16 }, (_, i) => [10, 20, 30, 20][i % 4]).join(';')}}`
const TIMES = `{${Array.from({ length: 16 }, (_, i) => i + 1).join(';')}}`

/** Several values as one text, which shows blanks and errors too. */
function shown(formula: string): unknown {
  // Row 20 and column 20, counted from 0, lie outside the filled cells, so that no formula reads
  // its own place. R[-20]C1 relies on this row: 20 - 20 is 0, which is A1.
  const value = calc.evalAt(formula, sheet, 20, 20)
  return isError(value) ? value.message : value
}
/**
 * The 1 asks for the strict form, with braces and with quotes around texts, so that {1} and {"1"}
 * can be told apart.
 */
const all = (formula: string) => shown(`=ARRAYTOTEXT(${formula},1)`)

// Two of the forecasts have uneven timelines. Times that occur twice are averaged: 1;3, 2;4, 3;5
// and 4;6 become 2, 3, 4 and 5, so time 6 gives 7. Where time 8 is absent, the season still has to
// stay in step: time 19 is the third of its cycle, 30.
test.each([
  ['SORT(A1:A3)', '{1;3;}'],
  ['SORT(A1:A3,1,-1)', '{3;1;}'],
  ['SORT({1,2},1,2)', '{#VALUE!}'],
  ['SORT({3,1,2},1,1,TRUE)', '{1,2,3}'],
  ['SORT({TRUE;"b";2;"a";FALSE})', '{2;"a";"b";FALSE;TRUE}'],
  ['SORTBY({1;2;3},{1;1;0},-1,{1;2;3},-1)', '{2;1;3}'],
  ['UNIQUE(B1:B4)', '{"a";1}'],
  ['UNIQUE({1,1,2},TRUE)', '{1,2}'],
  ['UNIQUE(B1:B4,,TRUE)', '{#CALC!}'],
  ['WRAPROWS({1,2,3,4,5},2)', '{1,2;3,4;5,#N/A}'],
  ['WRAPROWS({1,2,3},2,0)', '{1,2;3,0}'],
  ['TAKE({1;2;3},0)', '{#CALC!}'],
  ['TAKE({1,2;3,4;5,6},-2,1)', '{3;5}'],
  ['DROP({1;2;3},5)', '{#CALC!}'],
  ['CHOOSECOLS({1,2,3},-1,1)', '{3,1}'],
  ['CHOOSECOLS({1,2,3},4)', '{#VALUE!}'],
  ['EXPAND({1},2,2)', '{1,#N/A;#N/A,#N/A}'],
  ['HSTACK({1,2},{3;4;5})', '{1,2,3;#N/A,#N/A,4;#N/A,#N/A,5}'],
  ['TRIMRANGE(A1:A9)', '{3;;1}'],
  ['TOCOL(A1:A4,1)', '{3;1}'],
  ['{1,2}+{10;20}', '{11,12;21,22}'],
  ['{1,2,3}+{1,2}', '{2,4,#N/A}'],
  ['IF({1,0},"a","b")', '{"a","b"}'],
  ['TEXT({1;2},"0.0")', '{"1.0";"2.0"}'],
  ['GROUPBY({"b";"A";"a";"B"},{1;2;3;4},SUM)', '{"A",5;"b",5;"Total",10}'],
  ['GROUPBY({"Town";"b";"a";"b"},{"Sales";1;2;3},AVERAGE)', '{"a",2;"b",2;"Total",2}'],
  ['GROUPBY({"Town";"b";"a"},{"Sales";1;2},SUM,3,0)', '{"Town","Sales";"a",2;"b",1}'],
  ['GROUPBY({"b";"a"},{1;2},SUM,2,0)', '{"Row Field 1","Value 1";"a",2;"b",1}'],
  ['GROUPBY({"b";"a"},{"x";2},COUNTA,0,0)', '{"a",1;"b",1}'],
  ['MAP({1,2},{3,4},LAMBDA(a,b,a*b))', '{3,8}'],
  ['MAP({1,2},{3;4},LAMBDA(a,b,a*b))', '{#VALUE!}'],
  ['TEXTSPLIT("a,b;c",",",";")', '{"a","b";"c",#N/A}'],
  ['TEXTSPLIT("xaby",{"a","ab"})', '{"x","by"}'],
  ['XLOOKUP({2;3},{1;2;3},{"a","b";"c","d";"e","f"})', '{"c","d";"e","f"}'],
  ['REGEXEXTRACT("2024-05",""&"(\\d+)-(\\d+)(x)?",2)', '{"2024","05",}'],
  ['FILTERXML("<a><b> 12 </b><c>x</c></a>","//*[not(*)]")', '{12;"x"}'],
  [`FORECAST.ETS(17,${SEASONS},${TIMES})`, '{10}'],
  [`FORECAST.ETS(16,${SEASONS},${TIMES})`, '{#NUM!}'],
  ['FORECAST.ETS(6,{1;3;2;4;3;5;4;6},{1;1;2;2;3;3;4;4})', '{7}'],
  [
    'ROUND(FORECAST.ETS(19,{10;20;30;20;10;20;30;10;20;30;20;10;20;30;20},{1;2;3;4;5;6;7;9;10;11;12;13;14;15;16}),6)',
    '{30}',
  ],
  [`FORECAST.ETS(20,${SEASONS},{1;2})`, '{#N/A}'],
  [`FORECAST.ETS(20,${SEASONS},${TIMES},99)`, '{#NUM!}'],
  [`FORECAST.ETS.SEASONALITY(${SEASONS})`, '{4}'],
])('%s', (formula, wanted) => {
  expect(all(formula)).toBe(wanted)
})

// Each formula asks for far more work or memory than a sheet can wait for, by its size or by calls
// within calls. It has to end in #NUM! within the 60 seconds given as the last argument.
test.each([
  'DB(1000,1,1E12,1E12)',
  'VDB(1000,1,1E12,0,1E12)',
  'AMORDEGRC(1E12,1,2,1,1E11,1E-9)',
  'MDETERM(SEQUENCE(1300,1300))',
  'LINEST(SEQUENCE(1500),SEQUENCE(1500,1500))',
  'SEQUENCE(20000)=SEQUENCE(1,20000)',
  'BESSELJ(1E15,1E9)',
  'BESSELI(100000,1E15)',
  'FILTERXML("<a>"&REPT("<b/>",8000)&"</a>","//b[//b[//b]]")',
  'SUM(MAP(SEQUENCE(100000),LAMBDA(x,SUM(SEQUENCE(100000)))))',
])('%s gives up in time', formula => expect(shown(`=${formula}`)).toBe('#NUM!'), 60_000)

// Search modes 2 and -2 take lists that rise and fall. For 5 in {1,4,6,9}, match mode 1 takes the
// next larger, 6 in third place, and -1 the next smaller, 4 in second; in the falling list the two
// places change over.
test.each([
  ['=XLOOKUP(5,{1,4,6,9},{1,2,3,4},,1,2)', 3],
  ['=XLOOKUP(5,{1,4,6,9},{1,2,3,4},,-1,2)', 2],
  ['=XLOOKUP(5,{9,6,4,1},{1,2,3,4},,1,-2)', 2],
  ['=XLOOKUP(5,{9,6,4,1},{1,2,3,4},,-1,-2)', 3],
  ['=XLOOKUP(0,{9,6,4,1},{1,2,3,4},"none",-1,-2)', 'none'],
  ['=TEXTBEFORE("a-b","-",0)', '#VALUE!'],
  ['=TEXTBEFORE("a-b","",1)', ''],
  ['=TEXTAFTER("a-b","x",,,,"none")', 'none'],
  ['=REGEXTEST("Ab","^a(?=b)",1)', true],
  ['=REGEXTEST("x","(")', '#VALUE!'],
  ['=REGEXREPLACE("aXbXc","x","-",2,1)', 'aXb-c'],
  ['=REGEXREPLACE("يوم 5","\\p{N}","٥")', 'يوم ٥'],
  ['=REGEXEXTRACT("<b>x</b><b>y</b>","<b>(.*?)</b>(?!<)")', '<b>x</b><b>y</b>'],
  ['=BAHTTEXT(1000001)', 'หนึ่งล้านหนึ่งบาทถ้วน'],
  ['=BAHTTEXT(-1)', 'ลบหนึ่งบาทถ้วน'],
  ['=ENCODEURL("a b\'(ت")', 'a%20b%27%28%D8%AA'],
  ['=HYPERLINK("x",5)', 5],
  ['=COUPNUM(40000,40000,2)', '#NUM!'],
  ['=PRICE(40000,41000,0.1,0.1,100,3)', '#NUM!'],
  ['=COUPPCD(DATE(2024,3,1),DATE(2025,8,31),2)=DATE(2024,2,29)', true],
  ['=AMORDEGRC(2400,DATE(2008,8,19),DATE(2008,12,31),300,5,0.15,1)', 0],
  ['=AMORDEGRC(2400,DATE(2008,8,19),DATE(2008,12,31),300,0,0.15,1)', 330],
  ['=RECEIVED(40000,41000,100,2)', '#NUM!'],
  ['=ADDRESS(1,28,4,FALSE)', 'R[1]C[28]'],
  ['=INDIRECT("R[-20]C1",FALSE)', 3],
  ['=SUM(SEQUENCE(1E9))', '#NUM!'],
  ['=REPT("x",40000)', '#VALUE!'],
  ['=AND(SEQUENCE(200000))', true],
])('%s', (formula, wanted) => {
  expect(shown(formula)).toBe(wanted)
})

// Pairs that differ only in digit shapes, direction marks, stretched or joined letter forms,
// composed accents or case are the same text. A missing accent, a raised digit or a hamza makes
// another one.
test.each([
  ['٠٣٢١٢٢', '032122', true],
  ['\u200f032122', '032122', true],
  ['شـركـة', 'شركة', true],
  ['ﺷﺮﻛﺔ', 'شركة', true],
  ['Cafe\u0301', 'CAFÉ', true],
  ['Cafe', 'Café', false],
  ['10²', '102', false],
  ['أحمد', 'احمد', false],
])('%s and %s: "=", lookups, conditions and lists agree', (stored, wanted, isSame) => {
  // The leading apostrophe enters both as text, so that 032122 keeps its zero and is not read as a
  // number.
  const { book, sheet } = bookOf([[`'${stored}`], [`'${wanted}`], ['x']])
  const calc = new Calc(book)
  const value = (formula: string) => calc.evalAt(formula, sheet, 20, 20)
  // The wanted text stands in row 2 itself, so a search finds row 1 when the two are the same and
  // otherwise row 2.
  const found = isSame ? 1 : 2
  expect(value('=A1=A2')).toBe(isSame)
  expect(value('=MATCH(A2,A:A,0)')).toBe(found)
  expect(value('=XMATCH(A2&"*",A:A,2)')).toBe(found)
  expect(value('=COUNTIF(A:A,A2)')).toBe(isSame ? 2 : 1)
  // Blank cells differ from the text as well, so the whole column of 2 ** 20 rows counts, less the
  // one or two cells that match: 1048574 when both do.
  expect(value('=COUNTIF(A:A,"<>"&A2)')).toBe(2 ** 20 - (isSame ? 2 : 1))
  // The x in A3 adds one distinct value to the one or two of the pair.
  expect(value('=ROWS(UNIQUE(A1:A3))')).toBe(isSame ? 2 : 3)
})

test('the inverse normal distribution and the span of a forecast', () => {
  expect([0, 0.5, 1].map(normInv)).toEqual([Number.NEGATIVE_INFINITY, 0, Number.POSITIVE_INFINITY])
  expect(normInv(0.975)).toBeCloseTo(1.959964, 6)
  const fit = fitFor([3, 5, 4, 6, 5, 8, 7, 9])
  // toBe compares identity: a second call with an equal but new array has to return the very same
  // fit, not work out another.
  expect(fitFor([3, 5, 4, 6, 5, 8, 7, 9])).toBe(fit)
  // The further ahead the forecast, the wider its span has to be.
  expect(interval(fit, 5)).toBeGreaterThan(interval(fit, 1))
})

test('functions serve tools outside formulas', () => {
  expect(libraryFunction('T.DIST.2T')!(1.96, 60)).toBeCloseTo(0.0546, 4)
  // A probability above 1 has to come back as an error value; an exception would reach the calling
  // tool.
  expect(isError(libraryFunction('T.INV.2T')!(2, 60))).toBe(true)
  // OFFSET works on a call within a workbook, so it has no form that takes plain values.
  expect(libraryFunction('OFFSET')).toBeUndefined()
})

test('whatever is described or listed in a category can be called', () => {
  const names = [...Object.keys(FUNCTION_INFO), ...FUNCTION_CATEGORIES.flatMap(category => category.names)]
  // Checked in one direction only: a function that can be called but is not described passes. The
  // filter leaves the offending names, so a failure shows them.
  expect(names.filter(name => !FUNCTION_NAMES.includes(name))).toEqual([])
})

describe('formulas in files', () => {
  // Each pair is translated both ways. In the LET case the names that it binds get a prefix
  // wherever they are in scope; the f after its closing bracket is another name and stays plain,
  // as does the sheet x in x!A1.
  test.each([
    ['SORT(A1:A5)', '_xlfn._xlws.SORT(A1:A5)'],
    ['WORKDAY.INTL(1,2)+XLOOKUP(D1,A1:A9,B1:B9)', 'WORKDAY.INTL(1,2)+_xlfn.XLOOKUP(D1,A1:A9,B1:B9)'],
    ['SUM(A1#,Rate#)', 'SUM(_xlfn.ANCHORARRAY(A1),_xlfn.ANCHORARRAY(Rate))'],
    ['SUM(OFFSET(A1,0,0)#)', 'SUM(_xlfn.ANCHORARRAY(OFFSET(A1,0,0)))'],
    ['@B:B*@Sheet2!B3', '_xlfn.SINGLE(B:B)*_xlfn.SINGLE(Sheet2!B3)'],
    ['CONCAT("SORT(_xlfn.",A1)', '_xlfn.CONCAT("SORT(_xlfn.",A1)'],
    ['LET(f,LAMBDA(y,y+x!A1),f(2))+f', '_xlfn.LET(_xlpm.f,_xlfn.LAMBDA(_xlpm.y,_xlpm.y+x!A1),_xlpm.f(2))+f'],
  ])('%s', (cell, file) => {
    expect(toFileFormula(cell)).toBe(file)
    expect(fromFileFormula(file)).toBe(cell)
  })

  test('functions that LibreOffice lacks have their own letters again, and names theirs', () => {
    // The prefixed functions are in lower case here, and the text "_xlfn.a" has to survive
    // although it looks like a prefix.
    const file = '_xlfn._xlws.filter(A1:A8,_xlfn.let(_xlpm.x,"_xlfn.a",_xlpm.x=B1:B8))+_xlfn.single(A1:A8)'
    expect(fromFileFormula(file)).toBe('FILTER(A1:A8,LET(x,"_xlfn.a",x=B1:B8))+@A1:A8')
  })

  // The tilde joins areas and becomes a comma. RANK gets brackets around its areas, or the second
  // would count as a further argument; AREAS has them already, and the tilde within a text stays.
  test.each([
    ["RANK(B2,B1:B5~'a b'!D1:D5)", "RANK(B2,(B1:B5,'a b'!D1:D5))"],
    ['AREAS((A1~B2~C3))&"a~b"', 'AREAS((A1,B2,C3))&"a~b"'],
  ])('areas that LibreOffice joins stay one argument: %s', (file, cell) => {
    expect(fromFileFormula(file)).toBe(cell)
  })
})
