// Fields of Word files: their codes, and the runs that hold code and result.
import { escapeXml } from '../../../../office'
import { wordFieldInstruction } from '../../../insert/model/fields'
import { NESTED_END, NESTED_START, quote } from '../../../mailings/model/fieldCodes'
import type { GeneratedTableSpec } from '../../../references/model/tables'
import type { NodeJson } from '../../../schema/json'
import { hasRtlLetters } from '../../cssTerms'
import { partsBySide, runSides } from '../../runSides'
import { type Props, runProps } from './props'

type Attrs = Record<string, any>

/** How the runs of a field are written. `more` stands at the end of their properties. */
export interface RunForm {
  props?: Props
  more?: string
  deleted?: boolean
  /** The text runs from the right, or all from the left; missing where its letters tell. */
  rtl?: boolean
}

export function runXml(inner: string, { props = {}, more = '' }: RunForm = {}): string {
  const look = runProps(props) + more
  return `<w:r>${look && `<w:rPr>${look}</w:rPr>`}${inner}</w:r>`
}

const SOFT_HYPHEN = '\u00ad'
const ELEMENTS: Record<string, string> = { '\t': '<w:tab/>', [SOFT_HYPHEN]: '<w:softHyphen/>' }

/** One run for all that runs from one side; tabs and soft hyphens are elements there. */
export function textRun(text: string, form: RunForm = {}): string {
  if (form.rtl === undefined && hasRtlLetters(text))
    return partsBySide(text, runSides(text, true))
      .map(part => textRun(part.text, { ...form, rtl: part.rtl }))
      .join('')
  const name = form.deleted ? 'delText' : 't'
  const inner = text
    .split(/([\t\u00ad])/)
    .map(
      piece =>
        ELEMENTS[piece] ?? (piece && `<w:${name} xml:space="preserve">${escapeXml(piece)}</w:${name}>`),
    )
    .join('')
  return runXml(inner, form.rtl ? { ...form, props: { ...form.props, rtl: '' } } : form)
}

const mark = (type: 'begin' | 'separate' | 'end', form: RunForm) =>
  runXml(`<w:fldChar w:fldCharType="${type}"/>`, form)

/** Code text, a run for each line. */
function codeRuns(code: string, form: RunForm): string {
  const name = form.deleted ? 'delInstrText' : 'instrText'
  return code
    .split(/\r?\n/)
    .map((line, i) =>
      runXml(`${i ? '<w:cr/>' : ''}<w:${name} xml:space="preserve">${escapeXml(line)}</w:${name}>`, form),
    )
    .join('')
}

/** A field up to where its result begins. Nested fields stand between the marks of the merge codes. */
export function fieldStartXml(instruction: string, form: RunForm = {}): string {
  const pieces = instruction.split(new RegExp(`[${NESTED_START}${NESTED_END}]`))
  const code = pieces.map((piece, i) => {
    if (i % 2) {
      const name = /"((?:\\.|[^"\\])*)"/.exec(piece)?.[1] ?? ''
      return [
        mark('begin', form),
        codeRuns(` ${piece} `, form),
        mark('separate', form),
        textRun(`«${name}»`, form),
        mark('end', form),
      ].join('')
    }
    const text = `${i ? '' : ' '}${piece}${i === pieces.length - 1 ? ' ' : ''}`
    return text && codeRuns(text, form)
  })
  return mark('begin', form) + code.join('') + mark('separate', form)
}

export const closeField = (form: RunForm = {}): string => mark('end', form)

/** `result` is finished runs. */
export function complexField(instruction: string, result: string, form: RunForm = {}): string {
  return fieldStartXml(instruction, form) + result + closeField(form)
}

/** With it Word writes a new result in Arabic too. */
const LANGUAGE: Props = { lang: 'w:val="ar-EG" w:bidi="ar-EG"' }
const ARABIC: Props = { rtl: '', ...LANGUAGE }

const isArabicField = ({ type, attrs }: NodeJson) =>
  type === 'docField' && String(attrs?.format).startsWith('ar')

/** For a paragraph's mark: LibreOffice takes the language of its dates from there. */
export const fieldLanguage = ({ content = [] }: NodeJson): string =>
  content.some(isArabicField) ? runProps(LANGUAGE) : ''

const FORMAT_SWITCHES: Record<string, string> = {
  lowerRoman: 'roman',
  upperRoman: 'ROMAN',
  lowerLetter: 'alphabetic',
  upperLetter: 'ALPHABETIC',
}

const sequenceName = (label: unknown) => String(label ?? '').replace(/\s+/g, '_')

const REFERENCES: Record<string, (target: string) => string> = {
  text: target => `REF ${target} \\h`,
  labelNumber: target => `REF ${target} \\h`,
  captionText: target => `REF ${target} \\h`,
  number: target => `REF ${target} \\n \\h`,
  fullNumber: target => `REF ${target} \\w \\h`,
  dottedNumber: target => `REF ${target} \\w \\h`,
  number2: target => `REF ${target} \\r \\h`,
  number3: target => `REF ${target} \\r \\h`,
  page: target => `PAGEREF ${target} \\h`,
  noteNumber: target => `NOTEREF ${target} \\h`,
}

/** The codes of the fields whose result is a few words. */
const INSTRUCTIONS: Record<string, (attrs: Attrs) => string> = {
  citation: ({ tag, cached, pages, noAuthor, noYear, others }) =>
    [
      `CITATION ${tag} \\l ${/[\u0600-\u06ff]/.test(String(cached ?? '')) ? 1025 : 1033}`,
      pages && `\\p "${quote(String(pages))}"`,
      noAuthor && '\\n',
      noYear && '\\y',
      others && `\\m ${others}`,
    ]
      .filter(Boolean)
      .join(' '),
  seqField: ({ label, format, from, perHeading }) =>
    `SEQ ${sequenceName(label)} \\* ${FORMAT_SWITCHES[format] ?? 'ARABIC'}` +
    (perHeading ? ` \\s ${perHeading}` : '') +
    (from ? ` \\r ${from}` : ''),
  indexEntry: ({ main, sub, see, bold, italic }) =>
    [
      `XE "${[main, sub].filter(Boolean).map(quote).join(':')}"`,
      // Arabic data: part of the file, which is the same whoever writes it.
      see && `\\t "انظر ${quote(see)}"`,
      bold && '\\b',
      italic && '\\i',
    ]
      .filter(Boolean)
      .join(' '),
  authorityEntry: ({ long, short, category }) =>
    [
      'TA',
      long && `\\l "${quote(long)}"`,
      (short || long) && `\\s "${quote(short || long)}"`,
      `\\c ${category || 1}`,
    ]
      .filter(Boolean)
      .join(' '),
  docField: ({ kind, format }) => wordFieldInstruction(kind, format),
  crossRef: ({ target, show }) =>
    Object.hasOwn(REFERENCES, show) ? REFERENCES[show](target) : `PAGEREF ${target} \\p \\h`,
}

export const isWordField = (type: string) => Object.hasOwn(INSTRUCTIONS, type)

/** Whether the whole field must be runs: inside revisions nothing else may stand. */
export function wordField(node: NodeJson, form: RunForm, onlyRuns: boolean): string {
  const { type, attrs = {} } = node
  const instruction = INSTRUCTIONS[type](attrs)
  const cached = String(attrs.cached ?? '')
  if (!instruction) return textRun(cached, form)
  const isArabic = isArabicField(node)
  if (!isArabic && !onlyRuns) {
    const result = cached ? textRun(cached, form) : ''
    return `<w:fldSimple w:instr="${escapeXml(instruction)}">${result}</w:fldSimple>`
  }
  const arabic = isArabic ? { ...form, props: { ...form.props, ...ARABIC } } : form
  return complexField(instruction, textRun(cached, arabic), arabic)
}

/** The code of the field that holds a generated table; '' for a table that Word does not make anew. */
export function tableInstruction(spec: GeneratedTableSpec): string {
  switch (spec.kind) {
    case 'figures':
      return `TOC \\h \\z \\c "${quote(sequenceName(spec.label))}"`
    case 'index':
      return [
        'INDEX',
        spec.runIn && '\\r',
        spec.rightAlign && '\\e "\t"',
        spec.columns > 1 && `\\c "${spec.columns}"`,
        spec.letters && '\\h "A"',
        '\\z "1025"',
      ]
        .filter(Boolean)
        .join(' ')
    case 'authorities':
      return ['TOA \\h', spec.category && `\\c "${spec.category}"`, spec.passim && '\\p']
        .filter(Boolean)
        .join(' ')
    case 'bibliography':
      return 'BIBLIOGRAPHY'
    default:
      return ''
  }
}
