// Word field codes of merge nodes: the instruction that a Word file holds for each, written and read.
import type { NodeJson } from '../../schema'
import { knownNameFormat } from './addressBlock'
import {
  type BlockAttrs,
  DEFAULT_ADDRESS,
  DEFAULT_GREETING,
  type MergeTest,
  RULE_DEFAULTS,
  textOf,
} from './mergeNodes'

/** Around a whole field that stands inside another field's code. */
export const NESTED_START = '\ue002'
/**
 * Both marks are private-use characters, so braces that a user types into a text cannot be taken
 * for the edges of a nested field. The reader below expects real braces in their place.
 */
export const NESTED_END = '\ue003'

type TestForm = { sign: string; value: (value: string) => string }
const same = (value: string) => value
const nothing = () => ''

/**
 * Several tests share a sign and differ by their value alone: "contains x" is written as = "*x*"
 * and "empty" as = "". readTest has to undo each form added here.
 */
const TEST_FORMS: Record<string, TestForm> = {
  equals: { sign: '=', value: same },
  notEquals: { sign: '<>', value: same },
  contains: { sign: '=', value: value => `*${value}*` },
  empty: { sign: '=', value: nothing },
  notEmpty: { sign: '<>', value: nothing },
  greater: { sign: '>', value: same },
  less: { sign: '<', value: same },
  greaterEq: { sign: '>=', value: same },
  lessEq: { sign: '<=', value: same },
}

/**
 * One test for each sign. The ones that share a sign with these are told apart in readTest by
 * their value before this table is asked.
 */
const OP_OF_SIGN: Record<string, string> = {
  '=': 'equals',
  '<>': 'notEquals',
  '>': 'greater',
  '<': 'less',
  '>=': 'greaterEq',
  '<=': 'lessEq',
}

/**
 * The blanks stand inside the marks, so each belongs to its part of the name: LAST brings one in
 * front and TITLE one behind. That is why titleLast spells out a last name without a blank, or
 * there would be two.
 */
const FIRST = '<<_FIRST0_>>'
const MIDDLE = '<< _MIDDLE0_>>'
const LAST = '<< _LAST0_>>'
const TITLE = '<<_TITLE0_ >>'
const SUFFIX = '<< _SUFFIX0_>>'

/**
 * readNameFormat turns these back into their ids, so a new format needs a case there too.
 */
export const NAME_TOKENS: Record<string, string> = {
  firstLast: FIRST + LAST,
  first: FIRST,
  firstMiddleLast: FIRST + MIDDLE + LAST,
  nick: '<<_NICK0_>>',
  titleFirst: TITLE + FIRST,
  titleLast: `${TITLE}<<_LAST0_>>`,
  titleFirstLast: TITLE + FIRST + LAST,
  titleFirstMiddleLast: TITLE + FIRST + MIDDLE + LAST,
}

/** A greeting names the suffix where Word's own greeting dialog does. */
export const GREETING_TOKENS: Record<string, string> = Object.fromEntries(
  Object.entries(NAME_TOKENS).map(([id, tokens]) => [
    id,
    /FIRST0.*LAST0/.test(tokens) ? tokens + SUFFIX : tokens,
  ]),
)

// Text that holds a field of its own inside quotes: the merge could not fill it, so it is no plain text.
const HIDDEN_FIELD = /\{\s*(?:MERGE\w+|IF|REF|ASK|FILLIN|SET|DATE|TIME|NEXT|NEXTIF|PAGE|QUOTE|DOCPROPERTY)\b/i

/**
 * Names that differ only in their whitespace become the same: "First Name" and "First_Name" both
 * give First_Name.
 */
export function wordFieldName(name: string): string {
  return name.trim().replace(/\s+/g, '_')
}

/** The text escaped for a quoted field argument; the marks of a nested field never come from a text. */
export function quote(text: string): string {
  // A run of line breaks becomes a single blank, so a \r\n does not leave two. Quotes and
  // backslashes are escaped in one pass; in two, the backslash added for a quote could be escaped
  // again.
  return text
    .replace(/[\ue002\ue003]/g, '')
    .replace(/[\\"]/g, '\\$&')
    .replace(/[\r\n]+/g, ' ')
}

export function mergeFieldCode(name: string): string {
  return `MERGEFIELD ${quoted(wordFieldName(name))}`
}

export function nested(instruction: string): string {
  return NESTED_START + instruction + NESTED_END
}

/**
 * For "First Name" contains x, this gives the nested MERGEFIELD "First_Name", then = "*x*". An
 * unknown test is written as equals, and hasOwn keeps names that every object inherits, such as
 * toString, from passing as known.
 */
export function wordTest(test: MergeTest): string {
  const op = textOf(test.op)
  const form = TEST_FORMS[Object.hasOwn(TEST_FORMS, op) ? op : 'equals']
  return `${nested(mergeFieldCode(textOf(test.field)))} ${form.sign} ${quoted(form.value(textOf(test.value)))}`
}

/**
 * Names after ASK, SET and REF stand without quotes, which works because wordFieldName leaves no
 * whitespace that would split them into two tokens.
 */
const RULE_CODES: Record<string, (attrs: Record<string, any>) => string> = {
  ask: attrs => `ASK ${wordFieldName(textOf(attrs.name))} ${question(attrs)}`,
  fillin: attrs => `FILLIN ${question(attrs)}`,
  mergerec: () => 'MERGEREC',
  mergeseq: () => 'MERGESEQ',
  next: () => 'NEXT',
  nextif: attrs => `NEXTIF ${wordTest(attrs)}`,
  skipif: attrs => `SKIPIF ${wordTest(attrs)}`,
  set: attrs => `SET ${wordFieldName(textOf(attrs.name))} ${quoted(textOf(attrs.value))}`,
  ref: attrs => `REF ${wordFieldName(textOf(attrs.name))}`,
}

/** The Word field instruction of a merge node; null for anything else. */
export function mergeInstruction(node: NodeJson): string | null {
  const attrs = node.attrs ?? {}
  switch (node.type) {
    case 'mergeField':
      // The filter drops empty switches, which would otherwise leave a blank at the end.
      return [mergeFieldCode(textOf(attrs.name)), textOf(attrs.switches)].filter(Boolean).join(' ')
    case 'mergeIf':
      return `IF ${wordTest(attrs)} ${quoted(textOf(attrs.then))} ${quoted(textOf(attrs.otherwise))}`
    case 'mergeRule':
      return Object.hasOwn(RULE_CODES, textOf(attrs.kind)) ? RULE_CODES[attrs.kind](attrs) : null
    case 'mergeBlock':
      return attrs.kind === 'greeting' ? greetingCode(attrs) : addressCode(attrs)
    default:
      return null
  }
}

/**
 * Matches an IF left with two empty texts, or a SKIPIF whose sign follows at once: in both, the
 * nested field is gone. The s flag lets the dot run over line breaks.
 */
const LOST_RULE = /^\s*(?:IF\s+""\s+""|SKIPIF\s+[=<>].*)\s*$/s
const SHOWN_RULE = /^«(IF|SKIPIF) (\S+) (.*)»$/s

/** The code of a rule that LibreOffice has dropped, from the words that the field shows in older files, which have no spares. */
export function ruleAgain(instruction: string, shown: () => string): string {
  // The shown words are fetched only when the rule is lost, and if either pattern fails, the empty
  // list leaves keyword undefined and the instruction comes back unchanged. Shown as «SKIPIF City
  // = "x"», a lost rule becomes SKIPIF {MERGEFIELD "City"} = "x", with the braces that fieldTokens
  // reads.
  const [, keyword, column, rest] = (LOST_RULE.test(instruction) && SHOWN_RULE.exec(shown())) || []
  return keyword ? `${keyword} {MERGEFIELD "${column}"} ${rest}` : instruction
}

function quoted(text: string): string {
  return `"${quote(text)}"`
}

/**
 * An empty default leaves out its \d switch, which questionSwitches reads back as an empty value.
 */
function question(attrs: Record<string, any>): string {
  const standard = attrs.value ? ` \\d ${quoted(textOf(attrs.value))}` : ''
  return quoted(textOf(attrs.prompt)) + standard + (attrs.once ? ' \\o' : '')
}

/**
 * Only the user's words are escaped, not the picture around them. The blank that closes the
 * greeting part separates it from the name, and readBlock takes it off again.
 */
function greetingCode(attrs: Partial<BlockAttrs>): string {
  const before = attrs.greeting ? `<<_BEFORE_ ${quote(attrs.greeting)} >>` : ''
  const after = attrs.ending ? `<<_AFTER_ ${quote(attrs.ending)}>>` : ''
  const fallback = attrs.fallback ? ` \\e ${quoted(attrs.fallback)}` : ''
  const name = GREETING_TOKENS[knownNameFormat(attrs.nameFormat)]
  return `GREETINGLINE \\f "${before}${name}${after}" \\l 1033${fallback}`
}

/**
 * The picture goes between its quotes without passing through quote, which would turn its line
 * breaks into blanks and run the address together. The break after the name is there only if lines
 * follow it.
 */
function addressCode(attrs: Partial<BlockAttrs>): string {
  const company = attrs.company === '1'
  const postal = attrs.postal === '1'
  const picture = [
    NAME_TOKENS[knownNameFormat(attrs.nameFormat)],
    company || postal ? '\n' : '',
    company ? '<<_COMPANY_\n>>' : '',
    postal ? '<<_STREET1_\n>><<_STREET2_\n>><<_CITY_>><<, _STATE_>><< _POSTAL_>><<\n_COUNTRY_>>' : '',
  ].join('')
  return `ADDRESSBLOCK \\f "${picture}" ${countrySwitch(attrs, postal)} \\l 1033`
}

/**
 * Without postal lines the picture has no country part, so such a block reads back as never,
 * whatever its country was. Any value but never and always counts as except.
 */
function countrySwitch(attrs: Partial<BlockAttrs>, postal: boolean): string {
  if (!postal || attrs.country === 'never') return '\\c 0'
  if (attrs.country === 'always') return '\\c 1'
  return `\\c 2 \\e ${quoted(textOf(attrs.except))}`
}

/**
 * The signs of two characters come first, or <= would split into < and =. The sticky flag makes a
 * match start exactly at lastIndex.
 */
const WORD = /<>|<=|>=|[=<>]|[^\s"{=<>]+/y

/** Splits an instruction; a quoted token keeps its leading quote, a nested field its braces. */
export function fieldTokens(instruction: string): string[] {
  const tokens: string[] = []
  let at = 0
  while (at < instruction.length) {
    const char = instruction[at]
    if (/\s/.test(char)) {
      at++
    } else if (char === '"') {
      // The leading quote tells a text from syntax: a quoted "{a}" is not taken for a nested
      // field, nor a quoted \d for a switch. A text that is never closed runs to the end.
      let text = '"'
      for (at++; at < instruction.length && instruction[at] !== '"'; at++) {
        // Skips the backslash and takes the next character as it is, so an escaped quote does not
        // end the text. Nothing is added when the backslash is the last character.
        if (instruction[at] === '\\') at++
        text += instruction[at] ?? ''
      }
      at++
      tokens.push(text)
    } else if (char === '{') {
      const end = closingBrace(instruction, at)
      tokens.push(instruction.slice(at, end))
      at = end
    } else {
      // The pattern is shared by all calls, so its position has to be set before each use. A match
      // is certain here: whitespace, quotes and opening braces went to the branches above, and any
      // other character is a sign or part of a word.
      WORD.lastIndex = at
      const [token] = WORD.exec(instruction)!
      tokens.push(token)
      at += token.length
    }
  }
  return tokens
}

/**
 * Gives the position just after the brace that closes the one at start, counting those nested
 * between them: for {a {b} c} that is the end of the whole. Without a closing brace it is the end
 * of the text.
 */
function closingBrace(text: string, start: number): number {
  let depth = 0
  for (let at = start; at < text.length; at++) {
    if (text[at] === '{') depth++
    else if (text[at] === '}' && --depth === 0) return at + 1
  }
  return text.length
}

/**
 * Takes off one quote only, so a text that itself begins with a quote keeps its own. A token that
 * is not there counts as an empty text.
 */
export function unquoted(token: string | undefined): string {
  return token === undefined ? '' : token.replace(/^"/, '')
}

/** The argument of a switch: '' when it has none, null when the switch is absent. */
export function switchOf(tokens: readonly string[], letter: string): string | null {
  const at = tokens.findIndex(token => token.toLowerCase() === `\\${letter.toLowerCase()}`)
  return at < 0 ? null : unquoted(tokens[at + 1])
}

/**
 * The merge node that a Word field stands for, or null when it is another kind of field.
 * `valueNames` gathers the names that ASK and SET fields gave so far: only those make a REF a merge rule.
 */
export function mergeNodeFromInstruction(instruction: string, valueNames: Set<string>): NodeJson | null {
  const tokens = fieldTokens(instruction)
  const keyword = (tokens[0] ?? '').toUpperCase()
  switch (keyword) {
    case 'IF':
      return readIf(tokens.slice(1))
    case 'NEXT':
    case 'MERGEREC':
    case 'MERGESEQ':
      return rule(keyword.toLowerCase(), {})
    case 'NEXTIF':
    case 'SKIPIF': {
      const test = readTest(tokens.slice(1))
      // The attributes are picked one by one because the test also carries used, which must not
      // end up in the stored node.
      return test && rule(keyword.toLowerCase(), { field: test.field, op: test.op, value: test.value })
    }
    case 'FILLIN':
      return rule('fillin', { prompt: unquoted(tokens[1]), ...questionSwitches(tokens) })
    case 'ASK':
    case 'SET': {
      const name = unquoted(tokens[1])
      if (!name) return null
      // Changes the caller's set, so the fields have to be read in document order for a later REF
      // to find its name.
      valueNames.add(name)
      if (keyword === 'SET') return rule('set', { name, value: unquoted(tokens[2]) })
      return rule('ask', { name, prompt: unquoted(tokens[2]), ...questionSwitches(tokens) })
    }
    case 'REF': {
      const name = unquoted(tokens[1])
      return valueNames.has(name) ? rule('ref', { name }) : null
    }
    case 'ADDRESSBLOCK':
    case 'GREETINGLINE':
      return { type: 'mergeBlock', attrs: readBlock(keyword, tokens) }
    default:
      return null
  }
}

/**
 * The defaults come first, so every rule node carries the full set of attributes and those given
 * here win.
 */
function rule(kind: string, attrs: Partial<typeof RULE_DEFAULTS>): NodeJson {
  return { type: 'mergeRule', attrs: { ...RULE_DEFAULTS, kind, ...attrs } }
}

function questionSwitches(tokens: readonly string[]) {
  return {
    value: switchOf(tokens, 'd') ?? '',
    once: tokens.some(token => token.toLowerCase() === '\\o') ? '1' : '',
  }
}

function readIf(tokens: string[]): NodeJson | null {
  const test = readTest(tokens)
  if (!test) return null
  const texts = tokens.slice(test.used)
  // An IF whose texts hold a field is refused as a whole, since its text would otherwise be stored
  // as plain words. A missing text is fine and becomes empty.
  if (texts.some(text => text.startsWith('{') || HIDDEN_FIELD.test(text))) return null
  const { field, op, value } = test
  return {
    type: 'mergeIf',
    // biome-ignore lint/suspicious/noThenProperty: the attribute's name in stored documents
    attrs: { field, op, value, then: unquoted(texts[0]), otherwise: unquoted(texts[1]) },
  }
}

/** The test at the start of the tokens: a nested MERGEFIELD, a sign and a value. */
function readTest(tokens: readonly string[]) {
  const [column, sign, right] = tokens
  if (!column?.startsWith('{') || !Object.hasOwn(OP_OF_SIGN, sign ?? '')) return null
  if (right === undefined || right.startsWith('{')) return null
  // The nested field is one token up to here; without its outer braces it is split again by the
  // same tokenizer.
  const [keyword, name] = fieldTokens(column.replace(/^\{|\}$/g, ''))
  const field = unquoted(name)
  if (keyword?.toUpperCase() !== 'MERGEFIELD' || !field) return null
  const value = unquoted(right)
  // The length check leaves a lone * as a plain value to compare with, since one star cannot be
  // both the first and the last. "*x*" becomes contains x.
  if (sign === '=' && value.length > 1 && value.startsWith('*') && value.endsWith('*'))
    return { field, op: 'contains', value: value.slice(1, -1), used: 3 }
  if (!value && sign === '=') return { field, op: 'empty', value, used: 3 }
  if (!value && sign === '<>') return { field, op: 'notEmpty', value, used: 3 }
  return { field, op: OP_OF_SIGN[sign], value, used: 3 }
}

/** The attributes of an address block or a greeting line. */
export function readBlock(keyword: string, tokens: readonly string[]): BlockAttrs {
  // A missing \f switch and an empty one are treated alike: for an address, both mean that every
  // part is shown.
  const given = switchOf(tokens, 'f')
  const picture = given ?? ''
  const nameFormat = readNameFormat(picture)
  if (keyword === 'GREETINGLINE') {
    return {
      ...DEFAULT_GREETING,
      nameFormat,
      greeting: /<<_BEFORE_ ([\s\S]*?)>>/.exec(picture)?.[1].replace(/ $/, '') ?? '',
      ending: /<<_AFTER_ ?([\s\S]*?)>>/.exec(picture)?.[1] ?? '',
      fallback: switchOf(tokens, 'e') ?? '',
    }
  }
  const country = switchOf(tokens, 'c')
  return {
    ...DEFAULT_ADDRESS,
    nameFormat,
    company: !picture || picture.includes('_COMPANY_') ? '1' : '',
    postal: !picture || /_STREET1_|_CITY_/.test(picture) ? '1' : '',
    country: country === '0' ? 'never' : country === '2' ? 'except' : 'always',
    except: country === '2' ? (switchOf(tokens, 'e') ?? '') : '',
  }
}

/**
 * Formats with more parts are checked first, because a picture with first, middle and last name
 * would also pass as first and last. A last name without a title has no format of its own and
 * becomes firstLast, as does a picture with no known part.
 */
function readNameFormat(picture: string): string {
  const has = (part: string) => picture.includes(`_${part}0_`)
  if (has('NICK')) return 'nick'
  const title = has('TITLE')
  if (has('FIRST') && has('MIDDLE') && has('LAST')) return title ? 'titleFirstMiddleLast' : 'firstMiddleLast'
  if (has('FIRST') && has('LAST')) return title ? 'titleFirstLast' : 'firstLast'
  if (has('FIRST')) return title ? 'titleFirst' : 'first'
  return has('LAST') && title ? 'titleLast' : 'firstLast'
}
