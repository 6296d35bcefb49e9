// Random calls of the lookup, criteria, array and financial functions, over cells of every kind.

import type { Typed } from '../books'
import type { Random } from '../random'

/**
 * Each column below has this many values, and no range made here goes further down.
 */
export const HEIGHT = 12
const _ = null

/** A numbers, B words, C both and what looks like them, D and E rising, F falling, G payments, H days, I wanted. */
const COLUMNS: readonly (readonly Typed[])[] = [
  [10, 20, 20, 0, -5, 0.3, '=0.1+0.2', _, 40, 2.5, 10, 501_234_567],
  ['apple', 'banana', 'Cherry', 'date', 'APPLE', 'a*b', _, 'قلم', 'axb', 'Banana', 'fig', 'قلم'],
  ['0501234567', 20, '20', _, 'apple', '0501234567', 0, '2024-03-15', 45_366, '1e3', 1000, '007'],
  [-5, 0, 0.3, 2.5, 7, 10, 20, 20, 30, 40, 1000, 45_366],
  ['ant', 'apple', 'banana', 'bee', 'cherry', 'date', 'eel', 'fig', 'grape', 'kiwi', 'lime', 'pear'],
  [90, 50, 40, 30, 20, 12, 10, 7, 2.5, 1, 0, -5],
  [-10_000, 1200, 900, 3100, 450, 2000, 1750, 80, 2600, 300, 5100, 700],
  [45_000, 45_031, 45_100, 45_200, 45_366, 45_400, 45_731, 45_800, 46_000, 46_100, 46_500, 47_000],
  [_, 20, '20', 'apple', 0, '0501234567', '=0.1+0.2', 'قلم', '2024-03-15', 'zebra', 15, '007'],
]

/**
 * Turns the columns into rows, as a book is built from rows. The first row starts with 10, 'apple'
 * and '0501234567', the heads of A, B and C.
 */
export const RANDOM_CELLS: readonly (readonly Typed[])[] = Array.from({ length: HEIGHT }, (_, r) =>
  COLUMNS.map(column => column[r]),
)

/** A formula, and what the reference is asked in its place where it lacks the function. */
export type RandomCall = string | readonly [ours: string, theirs: string]

/**
 * These are pieces of formulas, not values, so texts bring their own quotes. The last one is taken
 * from the end of column B, so it is sure to be found in the full column.
 */
const CONSTANTS = [
  '10',
  '20',
  '0',
  '0.3',
  '0.1+0.2',
  '25',
  '-9',
  '1000',
  '7',
  '"20"',
  '"apple"',
  '"BANANA"',
  `"${COLUMNS[1].at(-1)}"`,
]
/**
 * In a search "*" and "?" stand for other characters, and "~" takes that meaning away: "a*" fits
 * both 'a*b' and 'axb' in column B, "a~*b" only the first.
 */
const TEXTS = ['"0501234567"', '"007"', '"1e3"', '"2024-03-15"', '"a*"', '"a~*b"', '"?a*"', '"none"']
const OPERATORS = ['', '=', '<>', '>', '<', '>=', '<=']

/** What the calls of one formula are made of. Its ranges span the same rows. */
function partsOf({ int, pick }: Random) {
  // With the bottom at least four rows below the top, a range has five rows or more. Makers that
  // ask for row or place 1 to 5 rely on it.
  const top = int(1, 4)
  const bottom = int(top + 4, HEIGHT)
  const block = (left: string, right: string) => `${left}${top}:${right}${bottom}`
  // Picks one of the letters anew at each call: 'ABC' may give B2:B9 and next time C2:C9. A maker
  // that needs the same column twice has to keep the result.
  const column = (letters: string) => {
    const letter = pick([...letters])
    return block(letter, letter)
  }
  // One is drawn from each group and then one of the three, so the groups have equal chances
  // however long their lists are.
  const wanted = () => pick([pick(CONSTANTS), pick(TEXTS), `I${int(1, HEIGHT)}`])
  const number = () => pick(['-9', '0', '0.1+0.2', '2.5', '15', '20', '35', '1000', '1E6'])
  // Half of the draws are a bare value, a quarter join an operator to one, as in ">"&20, and a
  // quarter are an operator alone, which may be the empty text.
  const criterion = () =>
    pick([wanted(), wanted(), `"${pick(OPERATORS)}"&${wanted()}`, `"${pick(OPERATORS)}"`])
  // Gives two or three values, side by side with "," or one below the other with ";", such as
  // {20,"a*"}. The sign is drawn once, because an array of mixed signs would need rows of equal
  // length.
  const several = (make: () => string | number, sign = pick([',', ';'])) =>
    `{${Array.from({ length: int(2, 3) }, make).join(sign)}}`
  // An array in braces takes constants only, so the sum 0.1+0.2 is left out.
  const constant = () => pick([...CONSTANTS, ...TEXTS].filter(text => !text.includes('+')))
  return { int, pick, top, bottom, block, column, wanted, number, criterion, several, constant }
}

type Maker = (parts: ReturnType<typeof partsOf>) => RandomCall

/** All values of an array as one text. */
const joined = (array: string) => `TEXTJOIN("|",FALSE,IFERROR(${array},"error"))`

/**
 * Searches for the nearest value need sorted cells, so they use D and E, which rise, or F, which
 * falls, with -1. Column numbers stay within the block: up to 6 fits even C:H, the narrowest of
 * the first maker.
 */
const LOOKUPS: readonly Maker[] = [
  p => `VLOOKUP(${p.wanted()},${p.block(p.pick(['A', 'B', 'C']), 'H')},${p.int(4, 6)},FALSE)`,
  p => `VLOOKUP(${p.number()},${p.block('D', 'H')},${p.int(1, 5)}${p.pick(['', ',TRUE'])})`,
  p => `VLOOKUP(${p.pick(['"a"', '"Bee"', '"cow"', '"z"'])},${p.block('E', 'H')},${p.int(1, 4)})`,
  p => `HLOOKUP(${p.wanted()},A${p.top}:H${p.bottom},1,FALSE)`,
  p => `MATCH(${p.wanted()},${p.column('ABC')},0)`,
  p => `MATCH(${p.number()},${p.pick([`${p.column('D')},1`, p.column('D'), `${p.column('F')},-1`])})`,
  p => `LOOKUP(${p.number()},${p.pick([`${p.column('D')},${p.column('EFG')}`, p.block('D', 'F')])})`,
  p => `INDEX(${p.block('D', 'H')},${p.int(1, 5)},${p.int(1, 5)})`,
  p => `INDEX(${p.column('EFG')},MATCH(${p.wanted()},${p.column('ABC')},0))`,
  p => {
    // Drawn once, so that both formulas ask the same. Only CONSTANTS are used, as none has a
    // wildcard: MATCH with 0 would obey one, while XLOOKUP takes it literally by default.
    const [wanted, list, results] = [p.pick(CONSTANTS), p.column('ABC'), p.column('EFG')]
    return [
      `XLOOKUP(${wanted},${list},${results},"none")`,
      `IFNA(INDEX(${results},MATCH(${wanted},${list},0)),"none")`,
    ]
  },
  p => {
    // Both look for the value itself or the next larger one, which in MATCH needs a falling list.
    // In all of column F, 15 is not found and 20 is, at place 5.
    const [wanted, list] = [p.number(), p.column('F')]
    return [`XMATCH(${wanted},${list},1)`, `MATCH(${wanted},${list},-1)`]
  },
]

/**
 * SUMIFS and its kin demand ranges of equal size, which they get because all columns of one call
 * share their rows.
 */
const CRITERIA: readonly Maker[] = [
  p => `COUNTIF(${p.column('ABC')},${p.criterion()})`,
  p => `COUNTIF(${p.block('A', 'C')},${p.criterion()})`,
  p => `SUMIF(${p.column('ABC')},${p.criterion()}${p.pick(['', `,${p.column('FG')}`])})`,
  p => `AVERAGEIF(${p.column('ABC')},${p.criterion()},${p.column('FG')})`,
  p => `COUNTIFS(${p.column('FG')},">"&${p.number()},${p.column('ABC')},${p.criterion()})`,
  p =>
    `${p.pick(['SUMIFS', 'AVERAGEIFS', 'MAXIFS', 'MINIFS'])}(${p.column('FG')},${p.column('D')},"<="&${p.number()},${p.column('ABC')},${p.criterion()})`,
]

/**
 * A cell shows one value, so arrays are joined into a text or summed. In a joined array each error
 * becomes "error", so that it does not hide the values beside it.
 */
const ARRAYS: readonly Maker[] = [
  p => joined(`COUNTIF(${p.column('ABC')},${p.several(p.constant)})`),
  p => joined(`SUMIF(${p.column('AB')},${p.several(p.constant)},${p.column('FG')})`),
  p => joined(`MATCH(${p.several(p.constant)},${p.column('ABC')},0)`),
  p => joined(`VLOOKUP(D${p.top + 1},${p.block('D', 'H')},${p.several(() => p.int(1, 5))},FALSE)`),
  p => `VLOOKUP(${p.pick(CONSTANTS)},CHOOSE({1,2},${p.column('DE')},${p.column('FG')}),2,FALSE)`,
  p => joined(`CHOOSE(${p.several(() => p.int(1, 3))},"a",${p.number()},"c")`),
  p => joined(`IF(${p.column('ACD')}${p.pick(['>', '=', '<>'])}${p.pick(CONSTANTS)},${p.column('EF')},"no")`),
  p => `SUM(IF(${p.column('AD')}>${p.number()},${p.pick([`,${p.column('G')}`, `${p.column('G')},`])}))`,
  p => `SUMPRODUCT((${p.column('ABC')}=${p.wanted()})*${p.column('FG')})`,
  p => `SUMPRODUCT(${p.column('AF')},${p.column('DG')})`,
  p => `SUMPRODUCT(SUBTOTAL(${p.pick([1, 2, 4, 9])},OFFSET(G1,ROW(${p.column('A')})-1,0)))`,
  p => joined(`${p.pick(['LARGE', 'SMALL'])}(${p.column('ADFG')},${p.several(() => p.int(1, 4))})`),
  p => joined(`FREQUENCY(${p.column('FG')},{0,20,1000})`),
  p => `SUM(MMULT(TRANSPOSE(${p.column('DF')}),${p.column('FG')}))`,
  p => {
    // FILTER gives 0 when nothing passes, and IF gives 0 for each row that fails, so both sums are
    // the same.
    const [values, test] = [p.column('FG'), `${p.column('ABC')}${p.pick(['=', '<>'])}${p.wanted()}`]
    return [`SUM(FILTER(${values},${test},0))`, `SUM(IF(${test},${values},0))`]
  },
  p => {
    // The value at place k of the sorted list is the k-th largest or smallest. No more than 5 is
    // asked, as a range may have just five rows.
    const [values, k, isFalling] = [p.column('DFG'), p.int(1, 5), p.int(0, 1)]
    return [
      `INDEX(SORT(${values},1,${isFalling ? -1 : 1}),${k})`,
      `${isFalling ? 'LARGE' : 'SMALL'}(${values},${k})`,
    ]
  },
  p => {
    // A value that occurs n times adds 1/n each time, so 1 in all: the two 20s in D add a half
    // each. The columns are ones without empty cells, which could bring a division by zero.
    const values = p.column('DEF')
    return [`ROWS(UNIQUE(${values}))`, `SUM(1/COUNTIF(${values},${values}))`]
  },
]

/**
 * From 0.001 to 0.2, which is 0.1 % to 20 %.
 */
const rate = ({ int }: Random) => int(1, 200) / 1000
const amount = ({ int, pick }: Random) => pick([`${int(500, 90_000)}`, `"${int(500, 9000)}"`])
/**
 * The optional end of a loan function: what is left at the end, then 1 for payments at the start
 * of a period. I1 is an empty cell.
 */
const loanEnd = ({ pick }: Random) => pick(['', ',I1', ',500', ',0,1', ',-200,1'])

/**
 * Arguments are kept in order: a period is at most 12 of at least 12, and a first one at most 9
 * where the last is at least 9. IRR, XIRR and MIRR start at G1, which holds the only negative
 * payment of the column, since a rate needs both signs.
 */
const FINANCE: readonly Maker[] = [
  p =>
    `${p.pick(['PMT', 'FV', 'PV'])}(${p.pick([rate(p), rate(p), 'I1'])},${p.int(1, 60)},${amount(p)}${loanEnd(p)})`,
  p => `${p.pick(['IPMT', 'PPMT'])}(${rate(p)},${p.int(1, 12)},${p.int(12, 60)},${amount(p)}${loanEnd(p)})`,
  p => `NPER(${rate(p) / 10},-${p.int(100, 3000)},${amount(p)}${loanEnd(p)})`,
  p => `RATE(${p.pick([12, 36, 60, 120, 360])},-${p.int(50, 900)},${p.int(1000, 20_000)}${loanEnd(p)})`,
  p => `IRR(G1:G${p.bottom}${p.pick(['', ',0.5', ',-0.2'])})`,
  p => `IRR({-${p.int(1000, 20_000)}${`,${p.int(20, 900)}`.repeat(p.int(2, 40))}})`,
  p => `XIRR(G1:G${p.bottom},H1:H${p.bottom})`,
  p => `XNPV(${rate(p)},${p.column('G')},${p.column('H')})`,
  p => `NPV(${rate(p)},${p.column('ACG')})`,
  p => `MIRR(G1:G${p.bottom},${rate(p)},${rate(p)})`,
  p =>
    `${p.pick(['CUMIPMT', 'CUMPRINC'])}(${rate(p)},60,${p.int(500, 9000)},${p.int(1, 9)},${p.int(9, 60)},${p.int(0, 1)})`,
  p => `${p.pick(['SYD', 'DB', 'DDB'])}(${p.int(2000, 9000)},${p.int(100, 900)},10,${p.int(1, 10)})`,
  p =>
    `YIELD(H1,H${p.int(7, 12)},${rate(p)},${p.int(70, 130)},100,${p.pick([1, 2, 4])},${p.pick([0, 1, 4])})`,
  p => `SUM(PMT(${p.several(() => rate(p))},${p.int(6, 60)},${p.int(500, 9000)}))`,
]

export function randomCalls(random: Random, each: number): RandomCall[] {
  // The criteria makers stand here three times and so give three times as many calls. Each call
  // gets new parts from the one generator, so a maker that is added or moved changes all calls
  // after it.
  return [...LOOKUPS, ...CRITERIA, ...CRITERIA, ...CRITERIA, ...ARRAYS, ...FINANCE].flatMap(make =>
    Array.from({ length: each }, () => make(partsOf(random))),
  )
}
