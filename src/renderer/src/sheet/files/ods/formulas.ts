// OpenDocument formulas: references in brackets, other separators, and other names for some functions.

import type { Token } from '@borgar/fx'
import { fromFileFormula } from '../../calc/fileFormula'
import { FUTURE, WORKSHEET } from '../../calc/functionNames'
import { splitReference } from '../../model/address'
import { formulaParams, sheetPrefix } from '../../model/references'
import { withoutLoneRuns } from '../../model/runs'
import { isNamed, tokensOf } from '../formulaForms'

const words = (text: string) => text.split(' ')

/** Newer functions that the standard has too. */
const STANDARD = new Set(
  words(
    'ACOT ACOTH ARABIC BASE BITAND BITLSHIFT BITOR BITRSHIFT BITXOR COMBINA COT COTH CSC CSCH DAYS DECIMAL GAMMA GAUSS ' +
      'IFNA IMCOSH IMCOT IMCSC IMCSCH IMSEC IMSECH IMSINH IMTAN ISFORMULA ISOWEEKNUM MUNIT NUMBERVALUE PDURATION ' +
      'PERMUTATIONA PHI RRI SEC SECH SHEET SHEETS UNICHAR UNICODE XOR',
  ),
)
const FOREIGN = 'COM.MICROSOFT.'
/**
 * The two sides overlap: FDIST becomes LEGACY.FDIST, while F.DIST becomes FDIST. A name must
 * therefore be looked up once and never run through the map again.
 */
const RENAMED = new Map<string, string>([
  ...words('CHIDIST CHIINV CHITEST FDIST FINV NORMSDIST NORMSINV TDIST').map(
    name => [name, `LEGACY.${name}`] as const,
  ),
  ...words('AGGREGATE CEILING FLOOR ISO.CEILING NETWORKDAYS.INTL WORKDAY.INTL').map(
    name => [name, FOREIGN + name] as const,
  ),
  ['F.DIST', 'FDIST'],
  ['F.INV', 'FINV'],
  ['FORMULATEXT', 'FORMULA'],
  ['SKEW.P', 'SKEWP'],
])
/**
 * The same pairs turned round for reading, which needs each name on the right to occur once.
 */
const OWN_NAMES = new Map([...RENAMED].map(([own, other]) => [other, own]))

/**
 * A fixed new name goes first. Otherwise a function that is known here but not in the standard's
 * list gets the prefix, and any other name stays as it is, in capitals.
 */
function functionName(text: string): string {
  const name = text.toUpperCase()
  const isForeign = (FUTURE.has(name) || WORKSHEET.has(name)) && !STANDARD.has(name)
  return RENAMED.get(name) ?? (isForeign ? FOREIGN + name : name)
}

const isCells = (token: Token | undefined) => !!token && /^range(?:_beam|_ternary)?$/.test(token.type)

/**
 * Sheet1!a1:b2 becomes [$'Sheet1'.A1:.B2]. A run of sheets needs two corners even for one cell, so
 * the end falls back to the start: 'A:B'!C1 becomes [$'A'.C1:$'B'.C1].
 */
function bracketed(text: string): string {
  const { sheet, range } = splitReference(text)
  const [from = '', to = ''] = sheet?.split(':').map(name => `$'${name.replaceAll("'", "''")}'`) ?? []
  const [start, end = to && start] = range.toUpperCase().split(':')
  return `[${from}.${start}${end ? `:${to}.${end}` : ''}]`
}

/** Null for a formula with what the format has no words for: names, tables, "@" and "#". */
export function toOdsFormula(formula: string): string | null {
  // The equals sign has to be there: it is the first token, so an opening bracket has one before
  // it to look at.
  const tokens = tokensOf(formula.startsWith('=') ? formula : `=${formula}`)
  const params = new Set(formulaParams(formula).map(name => name.toLowerCase()))
  // The brackets that are open at this point, innermost last. They tell what a comma means:
  // SUM(A1,B2) separates arguments with ";", but in SUM((A1,B2)) the inner pair is a group and its
  // comma joins areas with "~".
  const open: ('call' | 'group' | 'array')[] = []
  let text = 'of:'
  for (const [i, token] of tokens.entries()) {
    const { type, value } = token
    const [before, after] = [tokens[i - 1], tokens[i + 1]]
    if (value === '@' || value === '#' || (isNamed(token) && !params.has(value.toLowerCase()))) return null
    // A bracket right behind another closed one calls the result of what stands before it, so its
    // commas separate arguments too.
    if (value === '(') open.push(before.type === 'func' || before.value === ')' ? 'call' : 'group')
    else if (value === '{') open.push('array')
    else if (value === ')' || value === '}') open.pop()

    if (isCells(token)) text += bracketed(value)
    else if (type === 'func') text += params.has(value.toLowerCase()) ? value : functionName(value)
    else if (type === 'bool') text += open.at(-1) === 'array' || after?.value === '(' ? value : `${value}()`
    else if (type === 'whitespace' && isCells(before) && isCells(after)) text += '!'
    else if (value === ',') text += open.at(-1) === 'call' || open.at(-1) === 'array' ? ';' : '~'
    else text += value === ';' ? '|' : value
  }
  return text
}

/**
 * One corner: a sheet's name, quoted or not, which may be missing, then a point and the cell up to
 * the next colon. $'Sheet1'.A1:.B2 has two, the second without a name.
 */
const CORNER = /(?:\$?('(?:[^']|'')*'|[^.':]+))?\.([^:]+)/g

/** What stands between the brackets of a reference. Where a formula has a sheet's name at both ends, it is a run, also of one. */
export function fromOdsReference(text: string, isInFormula = false): string {
  const corners = [...text.matchAll(CORNER)]
  if (!corners.length || text.includes('#REF!')) return '#REF!'
  const names = corners.flatMap(([, name]) => name?.replace(/^'|'$/g, '').replaceAll("''", "'") ?? [])
  // Outside formulas the same name at both ends counts once, so $Sheet1.A1:$Sheet1.B2 is
  // Sheet1!A1:B2. In a formula both stay, and fromOdsFormula passes the result to withoutLoneRuns.
  const sheets = isInFormula ? names : [...new Set(names)]
  const isRun = sheets.length > 1
  const prefix = isRun ? `'${sheets.join(':').replaceAll("'", "''")}'!` : sheets.map(sheetPrefix).join('')
  const cells = corners.map(([, , cell]) => cell)
  // A run over sheets that has the same cell at both ends names it once, the reverse of what
  // bracketed() does.
  return prefix + (isRun && cells[0] === cells[1] ? cells[0] : cells.join(':'))
}

/**
 * The order matters: strings and error values are taken first, so that a semicolon in quotes or
 * the "!" of #REF! is not changed as a sign. Then come references, functions with their opening
 * bracket, and single signs.
 */
const PARTS = /"(?:[^"]|"")*"|#[A-Z/\d]+[!?]|\[((?:'(?:[^']|'')*'|[^\]'])*)\]|([A-Z][\w.]*)\((\)?)|[;|!]/gi
const SIGNS: Readonly<Record<string, string>> = { ';': ',', '|': ';', '!': ' ' }

export function fromOdsFormula(text: string): string {
  const source = text.replace(/^(?:\w+:)?=/, '')
  // Such a formula is written as here already.
  if (text.startsWith('msoxl:')) return `=${fromFileFormula(source)}`
  const own = source.replace(PARTS, (part, reference?: string, name?: string, close = '') => {
    if (reference !== undefined) return fromOdsReference(reference, true)
    if (!name) return SIGNS[part] ?? part
    // The closing bracket is caught along with the name just to see that nothing stands inside:
    // TRUE() becomes TRUE.
    if (close && /^(?:TRUE|FALSE)$/i.test(name)) return name
    // LEGACY.FDIST turns into FDIST, and FDIST into F.DIST. A name that is not in the map just
    // loses the prefix, if it has one.
    return `${OWN_NAMES.get(name) ?? name.replace(FOREIGN, '')}(${close}`
  })
  // Functions that the writing program does not know keep their names from an Office file.
  return withoutLoneRuns(`=${fromFileFormula(own)}`)
}
