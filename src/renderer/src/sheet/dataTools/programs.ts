// Programs: the ways in which a text can be put together from pieces of the other cells of its row.

/** The texts of one row, by column. */
export type RowTexts = Readonly<Record<number, string>>

const firstOf = ([first = '']: string) => first

const CASES = {
  same: (text: string) => text,
  upper: (text: string) => text.toUpperCase(),
  lower: (text: string) => text.toLowerCase(),
  proper: (text: string) => firstOf(text).toUpperCase() + text.slice(firstOf(text).length).toLowerCase(),
}

interface Token {
  col: number
  /** The whole text, or a word: from the start, or below 0 from the end. */
  idx: 'all' | number
  /** Its words as blanks part them: Al-Masri is one. */
  byBlanks: boolean
  part: 'all' | 'first'
  tf: keyof typeof CASES
}

/** Pieces taken from the row, and constant texts. */
export type Program = readonly (Token | string)[]

/** Vowel marks belong to their word. */
const WORD = /[\p{L}\p{N}][\p{L}\p{M}\p{N}]*(?:['’]\p{L}[\p{L}\p{M}]*)?/gu
/** Without the brackets around it; a comma ends it as well, except in a number. */
const BETWEEN_BLANKS = /[\p{L}\p{N}](?:(?:[^\s,;،؛]|(?<=\p{N})[,،](?=\p{N}))*[\p{L}\p{M}\p{N}])?/gu

function textOf({ col, idx, byBlanks, part, tf }: Token, row: RowTexts): string {
  const words = byBlanks ? BETWEEN_BLANKS : WORD
  const piece = (idx === 'all' ? row[col] : row[col].match(words)?.at(idx)) ?? ''
  return CASES[tf](part === 'first' ? firstOf(piece) : piece)
}

/** Null when the row lacks one of the pieces. */
export function runProgram(program: Program, row: RowTexts): string | null {
  const texts = program.map(segment => (typeof segment === 'string' ? segment : textOf(segment, row)))
  return texts.includes('') ? null : texts.join('')
}

// The search. Costs are whole numbers, so that equal ones are equal.

const MOST_PROGRAMS = 400
const NEW_CONSTANT = 150
/** What stands together in one text is taken from there: an invoice has no year of the day beside it. */
const OTHER_COLUMN = 12
const characterCost = (character: string) => (/[\p{L}\p{M}\p{N}]/u.test(character) ? 400 : 30)

function tokenCost({ idx, part, tf }: Token): number {
  const place = idx === 'all' ? -20 : idx < 0 ? 20 : idx
  return 100 + place + (part === 'first' ? 30 : 0) + (tf === 'same' ? 0 : 10)
}

const tokensOf = (col: number, byBlanks: boolean): Token[] =>
  (['all', 0, 1, 2, 3, 4, 5, -1, -2, -3] as const).flatMap(idx =>
    (['all', 'first'] as const).flatMap(part =>
      (Object.keys(CASES) as Token['tf'][]).map(tf => ({ col, idx, byBlanks, part, tf })),
    ),
  )

/** A program as its first segment and the rest, which many share. The empty program has neither. */
interface Chain {
  cost: number
  first?: Token | string
  rest?: Chain
  /** Of its first token. */
  col?: number
}

function withCharacter(character: string, rest: Chain): Chain {
  const cost = rest.cost + characterCost(character)
  if (typeof rest.first === 'string') return { ...rest, cost, first: character + rest.first }
  return { cost: cost + NEW_CONSTANT, first: character, rest, col: rest.col }
}

function withToken(token: Token, cost: number, rest: Chain): Chain {
  const isApart = (rest.col ?? token.col) !== token.col
  return { cost: cost + rest.cost + (isApart ? OTHER_COLUMN : 0), first: token, rest, col: token.col }
}

function segmentsOf(chain: Chain): Program {
  const segments: (Token | string)[] = []
  for (let at = chain; at.rest; at = at.rest) segments.push(at.first!)
  return segments
}

/** The cheapest ones that make the output of such pieces. */
function chainsOf(row: RowTexts, output: string, tokens: readonly Token[]): Chain[] {
  const pieces = tokens
    .map(token => ({ token, text: textOf(token, row), cost: tokenCost(token) }))
    .filter(({ text }) => /[\p{L}\p{N}]/u.test(text)) // the minus sign of an amount is no hyphen
  const from = new Map<number, Chain[]>([[output.length, [{ cost: 0 }]]])
  for (let at = output.length - 1; at >= 0; at--) {
    const taken = pieces
      .filter(({ text }) => output.startsWith(text, at))
      .flatMap(({ token, text, cost }) =>
        from.get(at + text.length)!.map(rest => withToken(token, cost, rest)),
      )
    const typed = from.get(at + 1)!.map(rest => withCharacter(output[at], rest))
    from.set(at, [...taken, ...typed].sort((a, b) => a.cost - b.cost).slice(0, MOST_PROGRAMS))
  }
  return from.get(0)!
}

/**
 * Those that make the output from the row, the cheapest first. Where the example leaves open how far a word goes, it ends at a
 * blank.
 */
export const programs = (row: RowTexts, output: string, cols: readonly number[]): Program[] =>
  [true, false]
    .flatMap(byBlanks => {
      const tokens = cols.flatMap(col => tokensOf(col, byBlanks))
      return chainsOf(row, output, tokens)
    })
    .sort((a, b) => a.cost - b.cost)
    .map(segmentsOf)
