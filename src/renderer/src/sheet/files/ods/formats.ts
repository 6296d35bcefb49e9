// OpenDocument number formats: a format code as the data styles that say the same, and back.

import { tokenize } from 'numfmt'
import { attribute, elementsIn, escapeXml, textIn, type XmlElement } from '../../../office'
import { type Attributes, tag } from '../markup'
import { numberOf } from '../xlsx/parts'

type Token = ReturnType<typeof tokenize>[number]

/**
 * Used in both directions. The values have to stay in lower case, as formatCode compares them with
 * a lowered attribute. A color with a name that is not here is left out when writing.
 */
const COLORS: Readonly<Record<string, string>> = {
  black: '#000000',
  blue: '#0000ff',
  cyan: '#00ffff',
  green: '#00ff00',
  magenta: '#ff00ff',
  red: '#ff0000',
  white: '#ffffff',
  yellow: '#ffff00',
}
/** Languages by the numbers that codes have for them. */
const LANGUAGES: Readonly<Record<string, string>> = {
  '401': 'ar-SA',
  '801': 'ar-IQ',
  C01: 'ar-EG',
  '1401': 'ar-DZ',
  '1801': 'ar-MA',
  '2801': 'ar-SY',
  '2C01': 'ar-JO',
  '3001': 'ar-LB',
  '3801': 'ar-AE',
  '407': 'de-DE',
  '409': 'en-US',
  '809': 'en-GB',
  '40A': 'es-ES',
  '40C': 'fr-FR',
}

// Writing

const DIGITS = new Set(['ZERO', 'HASH', 'QMARK', 'POINT', 'GROUP', 'SCALE', 'EXP'])
/**
 * Keys are in the lower case that letters() gives. "m" and "mm" stand for months here; fieldXml
 * picks out the minutes before it looks here.
 */
const FIELDS: Readonly<Record<string, [name: string, attributes?: Attributes]>> = {
  d: ['day'],
  dd: ['day', { 'number:style': 'long' }],
  ddd: ['day-of-week'],
  dddd: ['day-of-week', { 'number:style': 'long' }],
  m: ['month'],
  mm: ['month', { 'number:style': 'long' }],
  mmm: ['month', { 'number:textual': 'true' }],
  mmmm: ['month', { 'number:textual': 'true', 'number:style': 'long' }],
  yy: ['year'],
  yyyy: ['year', { 'number:style': 'long' }],
  h: ['hours'],
  hh: ['hours', { 'number:style': 'long' }],
  s: ['seconds'],
  ss: ['seconds', { 'number:style': 'long' }],
}

const isField = ({ type }: Token) => type === 'DATETIME' || type === 'DURATION' || type === 'AMPM'
/**
 * Without its brackets a running field such as "[h]" is looked up like a plain "h"; only the
 * token's type still tells them apart.
 */
const letters = ({ raw }: Token) => raw.toLowerCase().replace(/[[\]]/g, '')

const textXml = (text: string) => text && `<number:text>${escapeXml(text)}</number:text>`

/** What a token writes that is neither a digit nor a field. */
function literal({ type, raw, value }: Token): string {
  // A skip leaves the width of some character free. The styles get one plain blank for it,
  // whatever the character was.
  if (type === 'SKIP') return ' '
  if (type === 'FILL' || type === 'COLOR' || type === 'CONDITION' || type === 'LOCALE') return ''
  return type === 'STRING' || type === 'ESCAPED' ? String(value) : raw
}

/** The number that the tokens between the first and the last digit stand for. */
function numberXml(tokens: readonly Token[]): string {
  const types = tokens.map(({ type }) => type)
  const count = (part: readonly string[], ...wanted: string[]) =>
    part.filter(type => wanted.includes(type)).length
  // Fractions are settled first, as they share no attributes with decimal numbers. "# ??/??" has
  // its last blank before the slash at 1, so the whole part is "#" with no required digit, and
  // both numerator and denominator get 2.
  const slash = types.indexOf('SLASH')
  if (slash > 0) {
    // Without a blank this is -1: the whole part is then empty and the numerator starts at the
    // first token.
    const space = types.lastIndexOf('SPACE', slash)
    return tag('number:fraction', {
      'number:min-integer-digits': count(types.slice(0, Math.max(0, space)), 'ZERO'),
      'number:min-numerator-digits': count(types.slice(space + 1, slash), 'ZERO', 'HASH', 'QMARK'),
      'number:min-denominator-digits': count(types.slice(slash + 1), 'ZERO', 'HASH', 'QMARK'),
    })
  }
  // Digits behind the exponent must not count as decimals, so the mantissa is cut off before the
  // decimal point is looked for.
  const exponent = types.indexOf('EXP')
  const mantissa = exponent < 0 ? types : types.slice(0, exponent)
  // Without a decimal point the whole mantissa lies before it, and the slice for the decimals
  // comes out empty.
  const point = mantissa.includes('POINT') ? mantissa.indexOf('POINT') : mantissa.length
  const [whole, decimals] = [mantissa.slice(0, point), mantissa.slice(point + 1)]
  // All decimals count as places, but just the zeros as required ones: "0.0##" gives 3 places and
  // 1 required. Every scaling comma multiplies the factor by 1000.
  const attributes = {
    'number:decimal-places': count(decimals, 'ZERO', 'HASH', 'QMARK'),
    'number:min-decimal-places': count(decimals, 'ZERO'),
    'number:min-integer-digits': count(whole, 'ZERO'),
    'number:grouping': whole.includes('GROUP') && 'true',
    'number:display-factor': types.includes('SCALE') && 1000 ** count(types, 'SCALE'),
  }
  if (exponent > 0)
    return tag('number:scientific-number', {
      ...attributes,
      'number:min-exponent-digits': count(types.slice(exponent), 'ZERO'),
    })
  // A text among the digits stands so many of them before the decimal point.
  const embedded = tokens.slice(0, point).flatMap((token, i) => {
    if (DIGITS.has(token.type)) return []
    // The position counts digits from the right, grouping commas not included. In "000-0000" four
    // digits follow the hyphen, so it gets 4, and digitsCode puts it back from there.
    const position = count(whole.slice(i), 'ZERO', 'HASH', 'QMARK')
    return tag('number:embedded-text', { 'number:position': position }, escapeXml(literal(token)))
  })
  return tag('number:number', attributes, embedded.join(''))
}

/**
 * Takes the list of fields alone, so that the neighbors of an "m" are fields too, whatever colons
 * or texts stand between them. In "h:mm:ss" the "mm" follows "h" and becomes minutes; in
 * "dd/mm/yyyy" it stays a month.
 */
function fieldXml(fields: readonly Token[], i: number, decimals: number): string {
  const token = fields[i]
  if (token.type === 'AMPM') return tag('number:am-pm')
  const name = letters(token)
  // After hours and before seconds "m" means minutes.
  const isMinutes =
    /^mm?$/.test(name) &&
    (token.type === 'DURATION' ||
      /^h/.test(fields[i - 1] ? letters(fields[i - 1]) : '') ||
      /^s/.test(fields[i + 1] ? letters(fields[i + 1]) : ''))
  if (isMinutes) return tag('number:minutes', { 'number:style': name === 'mm' && 'long' })
  // A run of "m" that the table lacks, such as "mmmmm", becomes the short name of the month.
  const [element, attributes] = FIELDS[name] ?? FIELDS[name.startsWith('m') ? 'mmm' : 'yyyy']
  return tag(`number:${element}`, { ...attributes, 'number:decimal-places': decimals || undefined })
}

/**
 * One part of a format code between semicolons. The kind is an element's name without its prefix,
 * and the condition is set just where the section brings its own.
 */
interface Section {
  kind: string
  attributes: Attributes
  content: string
  condition?: string
}

/**
 * Turns one section's tokens into a style's kind, attributes and content. Any date or time field
 * sends it down the first path, which returns early; the rest is written as number or text.
 */
function section(tokens: readonly Token[]): Section {
  // "€-407" splits into the sign "€" and the language "407". Where only a language is given the
  // sign is empty, and then no currency comes of it.
  const [sign, language] = String(tokens.find(({ type }) => type === 'LOCALE')?.value ?? '').split('-', 2)
  // A language that the table lacks leaves the locale empty; a currency sign beside it is still
  // written.
  const [lang, country] = (LANGUAGES[language?.toUpperCase()] ?? '').split('-')
  const locale = lang ? { 'number:language': lang, 'number:country': country } : {}
  // Without a color token this looks up the word "undefined", which is no key, so there is no
  // color.
  const color = COLORS[String(tokens.find(({ type }) => type === 'COLOR')?.value).toLowerCase()]
  const condition = tokens.find(({ type }) => type === 'CONDITION')?.value
  const rest = { condition: condition === undefined ? undefined : String(condition) }
  const ink = color ? tag('style:text-properties', { 'fo:color': color }) : ''
  const fields = tokens.filter(isField)
  if (fields.length) {
    // The written fields are asked, not the letters, because "m" may be a month or minutes. So
    // "h:mm" is a time, and "d/m h:mm" a date on account of its day.
    const isDate = fields.some((_token, i) => /:(?:day|month|year)/.test(fieldXml(fields, i, 0)))
    let content = ''
    for (let i = 0; i < tokens.length; i++) {
      const token = tokens[i]
      if (!isField(token)) {
        content += textXml(literal(token))
        continue
      }
      // Decimals of seconds belong to the field's own element. For "ss.00" the two zeros behind
      // the point give 2 decimals, and the loop then jumps over the point and both zeros, which
      // would otherwise be written again as text.
      const zeros = /^s/.test(letters(token)) && tokens[i + 1]?.type === 'POINT' ? tokens.slice(i + 2) : []
      const end = zeros.findIndex(({ type }) => type !== 'ZERO')
      const decimals = end < 0 ? zeros.length : end
      // The place among the fields is found by identity, which works because the filter keeps the
      // same token objects.
      content += fieldXml(fields, fields.indexOf(token), decimals)
      if (decimals) i += decimals + 1
    }
    // A field in brackets runs on past its usual limit, as "[h]" does past 24 hours. The style
    // says so as a whole, and formatCode puts the brackets back on its first time field.
    const overflow = fields.some(({ type }) => type === 'DURATION') && 'false'
    return {
      ...rest,
      kind: isDate ? 'date-style' : 'time-style',
      attributes: isDate ? locale : { 'number:truncate-on-overflow': overflow },
      content: ink + content,
    }
  }
  const isDigit = ({ type }: Token) => DIGITS.has(type)
  // Everything from the first to the last digit makes one number element, including texts in
  // between. Both are -1 for a section without digits.
  const [from, to] = [tokens.findIndex(isDigit), tokens.findLastIndex(isDigit)]
  let content = ''
  // The number is written once, at its first digit; the tokens up to its last digit are then
  // passed over, as numberXml has dealt with them. All others keep their place before or after it.
  tokens.forEach((token, i) => {
    if (i === from) content += numberXml(tokens.slice(from, to + 1))
    else if (i > from && i <= to && from >= 0) return
    else if (token.type === 'GENERAL') content += tag('number:number', { 'number:min-integer-digits': 1 })
    else if (token.type === 'TEXT') content += tag('number:text-content')
    else if (token.type === 'LOCALE' && sign)
      content += tag('number:currency-symbol', locale, escapeXml(sign))
    else content += textXml(literal(token))
  })
  const has = (type: string) => tokens.some(token => token.type === type)
  // The order decides where several apply: a text placeholder goes before a percent sign, and that
  // before a currency sign. The percent sign itself is written as plain text in the content.
  const kind = has('TEXT') ? 'text' : has('PERCENT') ? 'percentage' : sign ? 'currency' : 'number'
  return { ...rest, kind: `${kind}-style`, attributes: {}, content: ink + content }
}

/** For sections without conditions of their own; the last one stands for all other values. */
const CONDITIONS: readonly (readonly string[])[] = [[], ['>=0'], ['>0', '<0'], ['>0', '<0', '=0']]

/** The data styles of a format code, of which the last bears the name. */
export function formatXml(code: string, name: string): string {
  // Sections are split at the breaks, so a code without any still gives one section, and its style
  // bears the name alone.
  const parts: Token[][] = [[]]
  for (const token of tokenize(code)) {
    if (token.type === 'BREAK') parts.push([])
    else parts.at(-1)!.push(token)
  }
  // Sections past the fourth are dropped.
  const sections = parts.slice(0, 4).map(section)
  // The number of sections decides which conditions are implied. "#,##0.00;[Red]-#,##0.00" has
  // two, so the first gets ">=0" and becomes the style N1P0, while the second bears the name N1
  // and maps to it.
  const usual = CONDITIONS[sections.length - 1]
  const styles = sections
    .slice(0, -1)
    .map(({ kind, attributes, content }, i) =>
      tag(
        `number:${kind}`,
        { 'style:name': `${name}P${i}`, 'style:volatile': 'true', ...attributes },
        content,
      ),
    )
  // The names have to match those of the helper styles above, index by index. A section's own
  // condition goes before the implied one.
  const maps = sections.slice(0, -1).map(({ condition }, i) =>
    tag('style:map', {
      'style:condition': `value()${condition ?? usual[i]}`,
      'style:apply-style-name': `${name}P${i}`,
    }),
  )
  // The last section goes without a condition: it is what remains when no map applies. Its maps
  // stand behind its content.
  const { kind, attributes, content } = sections.at(-1)!
  return (
    styles.join('') + tag(`number:${kind}`, { 'style:name': name, ...attributes }, content + maps.join(''))
  )
}

// Reading

export const DATA_STYLES = new Set(
  ['number', 'currency', 'percentage', 'date', 'time', 'boolean', 'text'].map(kind => `${kind}-style`),
)

const isLong = (element: XmlElement) => attribute(element, 'style') === 'long'
/** Blanks and signs stand as they are, from the first letter to the last one in quotes. */
const quotedText = (text: string) =>
  text.replace(/[^\s:/().,%+-](?:.*[^\s:/().,%+-])?/s, part => `"${part.replaceAll('"', '')}"`)

/**
 * Gives the digits of a number style back as placeholders. A style that asks for no decimals,
 * grouping, texts or more than one whole digit says nothing about the look, and so is "General".
 */
function digitsCode(element: XmlElement): string {
  const [whole, decimals] = ['min-integer-digits', 'decimal-places'].map(name => numberOf(element, name))
  const isGrouped = attribute(element, 'grouping') === 'true'
  const texts = elementsIn(element).filter(({ local }) => local === 'embedded-text')
  if (decimals === undefined && !isGrouped && (whole ?? 1) <= 1 && !texts.length) return 'General'
  // The limits of 30 here and for the decimals keep a huge count in a file from making a huge
  // code.
  const needed = Math.min(whole ?? 1, 30)
  // Grouping needs four places to show a comma: one required digit gives "###0", and the next step
  // makes "#,##0" of it.
  let digits = '0'.repeat(needed).padStart(isGrouped ? 4 : 1, '#')
  if (isGrouped) digits = digits.replace(/(?<=.)(?=(?:.{3})+$)/g, ',')
  // Places are counted from the right end, so a text that is put in leaves the places of those
  // further right as they are. Seven digits with a text at 4 are cut at 3: 000"-"0000. A position
  // beyond the first digit is passed over.
  for (const text of texts) {
    const at = digits.length - (numberOf(text, 'position') ?? 0)
    if (at >= 0) digits = `${digits.slice(0, at)}"${textIn(text).replaceAll('"', '')}"${digits.slice(at)}`
  }
  const most = Math.min(decimals ?? 0, 30)
  // Without a minimum all decimals are required. With 3 places and a minimum of 1 the code ends in
  // ".0##".
  const least = Math.min(most, numberOf(element, 'min-decimal-places') ?? most)
  // A factor of 1000 has the logarithm 3 and so gives one comma, a million two. Factors below 1
  // would give a negative count, which is held at none.
  const scale = Math.round(Math.log10(numberOf(element, 'display-factor') ?? 1) / 3)
  return (
    digits + (most ? `.${'0'.repeat(least)}${'#'.repeat(most - least)}` : '') + ','.repeat(Math.max(0, scale))
  )
}

/**
 * Makes a reader for a field with a short and a long form; unless told otherwise the long one is
 * the short one doubled, as "d" and "dd".
 */
const fieldsOf =
  (short: string, long = short + short) =>
  (element: XmlElement) =>
    isLong(element) ? long : short

/**
 * How each child of a data style reads as code, by its name without prefix. Children that are not
 * listed, such as maps and text properties, add nothing to the code; formatCode looks at those
 * itself.
 */
const CODES: Readonly<Record<string, (element: XmlElement) => string>> = {
  number: digitsCode,
  'scientific-number': element =>
    `${digitsCode(element).replace('General', '0')}E+${'0'.repeat(numberOf(element, 'min-exponent-digits') ?? 2)}`,
  fraction(element) {
    // A count of 0 would leave no placeholder at all, so it becomes 1, and more than 9 are cut.
    const [top, bottom] = ['min-numerator-digits', 'min-denominator-digits'].map(name =>
      '?'.repeat(Math.min(numberOf(element, name) || 1, 9)),
    )
    return `# ${top}/${numberOf(element, 'denominator-value') ?? bottom}`
  },
  text: element => quotedText(textIn(element)),
  'fill-character': element => `*${textIn(element).slice(0, 1)}`,
  'text-content': () => '@',
  'currency-symbol'(element) {
    const symbol = textIn(element)
    const language = `${attribute(element, 'language')}-${attribute(element, 'country')}`
    const number = Object.keys(LANGUAGES).find(id => LANGUAGES[id] === language)
    // Without a known language just the sign stands in the brackets.
    return symbol && `[$${symbol}${number ? `-${number}` : ''}]`
  },
  day: fieldsOf('d'),
  month: element =>
    attribute(element, 'textual') === 'true' ? fieldsOf('mmm', 'mmmm')(element) : fieldsOf('m')(element),
  year: fieldsOf('yy', 'yyyy'),
  'day-of-week': fieldsOf('ddd', 'dddd'),
  hours: fieldsOf('h'),
  minutes: fieldsOf('m'),
  seconds: element =>
    fieldsOf('s')(element) +
    (numberOf(element, 'decimal-places')
      ? `.${'0'.repeat(Math.min(numberOf(element, 'decimal-places')!, 3))}`
      : ''),
  'am-pm': () => 'AM/PM',
}

/** The code of a data style; `others` are those that it leads to. */
export function formatCode(style: XmlElement, others: ReadonlyMap<string, XmlElement>, depth = 0): string {
  const parts = elementsIn(style)
  let code = parts.map(part => (Object.hasOwn(CODES, part.local) ? CODES[part.local](part) : '')).join('')
  // Only the first run of hours, minutes or seconds gets brackets: "h:mm" becomes "[h]:mm".
  if (attribute(style, 'truncate-on-overflow') === 'false')
    code = code.replace(/h+|m+|s+/, field => `[${field}]`)
  const language = `${attribute(style, 'language')}-${attribute(style, 'country')}`
  const number = Object.keys(LANGUAGES).find(id => LANGUAGES[id] === language)
  // The language is told only where names of months or days are written out, as digits alone look
  // the same without it.
  if (number && /mmm|ddd/.test(code)) code = `[$-${number}]${code}`
  const ink = parts.find(({ local }) => local === 'text-properties')
  const color = Object.keys(COLORS).find(name => COLORS[name] === attribute(ink, 'color').toLowerCase())
  if (color) code = `[${color[0].toUpperCase()}${color.slice(1)}]${code}`
  // Styles that a map leads to come with depth 1 and stop here: their own maps are not followed,
  // so styles that lead to each other cannot loop.
  if (depth) return code
  // A map counts if its style is known and its condition compares the value with a number; others
  // are dropped.
  const maps = parts.flatMap(part => {
    const other = part.local === 'map' && others.get(attribute(part, 'apply-style-name'))
    const condition = /^value\(\)\s*([<>=!]+\s*-?[\d.]+)$/.exec(attribute(part, 'condition'))?.[1]
    return other && condition ? [{ condition, code: formatCode(other, others, 1) }] : []
  })
  // Conditions are left away only if all of them are those that the number of sections implies.
  // One map with ">=0" gives two plain sections; ">=100" and "<0" are not the usual pair, so both
  // are written in brackets. Without maps this holds too, and the code stands alone.
  const isUsual = maps.every(({ condition }, i) => condition === CONDITIONS[maps.length]?.[i])
  return [...maps.map(map => (isUsual ? '' : `[${map.condition}]`) + map.code), code].join(';')
}
