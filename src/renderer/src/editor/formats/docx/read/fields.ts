// Field instructions of Word files: which live node each becomes, and which make a whole table.
import { DATE_FORMATS } from '../../../insert/model/fields'
import { mergeNodeFromInstruction } from '../../../mailings/model/fieldCodes'
import { type GeneratedTableSpec, newTableId } from '../../../references/model/tables'
import type { NodeJson } from '../../../schema/json'
import { hasRtlLetters } from '../../cssTerms'
import { resultOfCode, TABLE_RESULT } from '../../tableResults'
import { lookUp } from './elements'
import type { FileFormula } from './formulas'
import { symbolOf } from './symbols'

/** The table of contents is a node of its own; the other tables are paragraphs that carry their description. */
export type TableField =
  GeneratedTableSpec | { kind: 'toc'; levels: number; showPages: boolean; atEnd: boolean }

const LONGEST_NAME = 40

export function mergeFieldName(instruction: string): string | undefined {
  const [, quoted, plain] = /^\s*MERGEFIELD\s+(?:"([^"]+)"|([^\s\\]+))/i.exec(instruction) ?? []
  return quoted ?? plain
}

const hasSwitch = (instruction: string, letter: string) => new RegExp(`\\\\${letter}\\b`).test(instruction)

function switchValue(instruction: string, letter: string): string | undefined {
  const [, quoted, plain] =
    new RegExp(`\\\\${letter}\\s+(?:"((?:\\\\.|[^"\\\\])*)"|([^\\s"\\\\]+))`, 'i').exec(instruction) ?? []
  return quoted === undefined ? plain : unescaped(quoted)
}

const unescaped = (text: string) => text.replace(/\\(.)/g, '$1')

const FORMATS: Record<string, string> = {
  roman: 'lowerRoman',
  ROMAN: 'upperRoman',
  alphabetic: 'lowerLetter',
  ALPHABETIC: 'upperLetter',
}

type FieldReader = (instruction: string, argument: string) => NodeJson | null

const SHOWN: Record<string, string> = { REF: 'text', NOTEREF: 'noteNumber', PAGEREF: 'page' }

const reference: FieldReader = (instruction, target) => {
  // With these switches it shows the number of a paragraph.
  const [number] = ['r', 'w', 'n'].filter(letter => hasSwitch(instruction, letter))
  const keyword = instruction.split(/\s/)[0].toUpperCase()
  const isSide = hasSwitch(instruction, 'p') // "above" or "below", which others show behind a number
  // Lines of contents name the pages of hidden bookmarks, too.
  const isPlace = target.startsWith('_Ref') || (target && (keyword === 'REF' || !target.startsWith('_')))
  const isBoth = isSide && (number || keyword === 'NOTEREF')
  if ((number && keyword !== 'REF') || isBoth || !isPlace) return null
  const shown = number ? (number === 'n' ? 'number' : 'fullNumber') : SHOWN[keyword]
  const show = isSide ? 'position' : shown
  return { type: 'crossRef', attrs: { target: target.slice(0, LONGEST_NAME), show } }
}

const FIELD_READERS: Record<string, FieldReader> = {
  REF: reference,
  NOTEREF: reference,
  PAGEREF: reference,
  SEQ: (instruction, name) => {
    if (!name) return null
    const format = /\\\*\s*(\w+)/.exec(instruction)?.[1] ?? ''
    const [, perHeading] = /\\s\s*([1-9])\b/i.exec(instruction) ?? []
    const attrs = { label: name.replaceAll('_', ' '), format: lookUp(FORMATS, format) ?? 'decimal' }
    return { type: 'seqField', attrs: { ...attrs, ...(perHeading && { perHeading: Number(perHeading) }) } }
  },
  CITATION: (instruction, tag) => {
    const [own, ...others] = instruction.split(/\\m\b/).map(code => code.trim())
    const attrs = {
      tag,
      pages: switchValue(own, 'p') ?? '',
      noAuthor: hasSwitch(own, 'n'),
      noYear: hasSwitch(own, 'y'),
      ...(others.length > 0 && { others: others.join(' \\m ') }),
    }
    return tag ? { type: 'citation', attrs } : null
  },
  XE: (instruction, word) => {
    const quoted = /^XE\s+"((?:\\.|[^"\\])*)"/i.exec(instruction)?.[1]
    // A colon parts the entry from its sub-entry; one with a backslash belongs to the text. LibreOffice always writes one.
    const [main = '', sub = ''] = (quoted ?? word).split(/(?<!\\):/).map(part => unescaped(part).trim())
    return {
      type: 'indexEntry',
      attrs: {
        main,
        sub,
        see: (switchValue(instruction, 't') ?? '').replace(/^(انظر|See)\s+/i, ''),
        bold: hasSwitch(instruction, 'b'),
        italic: hasSwitch(instruction, 'i'),
      },
    }
  },
  TA: instruction => {
    const long = switchValue(instruction, 'l') ?? ''
    return {
      type: 'authorityEntry',
      attrs: {
        long,
        short: switchValue(instruction, 's') ?? long,
        category: Number(switchValue(instruction, 'c')) || 1,
      },
    }
  },
}

/** The node that a field becomes; null for one that stays as the words it shows. */
export function fieldNode(instruction: string, mergeValueNames: Set<string>): NodeJson | null {
  const code = instruction.trim()
  const merge = mergeNodeFromInstruction(code, mergeValueNames)
  if (merge) return merge
  const [keyword = '', argument = ''] = code.split(/\s+/)
  const name = keyword.toUpperCase()
  return Object.hasOwn(FIELD_READERS, name) ? FIELD_READERS[name](code, argument) : null
}

const DOCUMENT_FIELDS: Record<string, string> = {
  TITLE: 'title',
  AUTHOR: 'author',
  NUMPAGES: 'pages',
  SECTIONPAGES: 'pages', // in one of several documents
  NUMWORDS: 'words',
  FILENAME: 'fileName',
}

/**
 * The document fields that this program writes. Another program's fields stay as words: there a title or a name may be
 * another than the one shown here.
 */
export function documentField(instruction: string): NodeJson | null {
  const code = instruction.replace(/\\\*\s*MERGEFORMAT/i, '').trim()
  if (Object.hasOwn(DOCUMENT_FIELDS, code))
    return { type: 'docField', attrs: { kind: DOCUMENT_FIELDS[code] } }
  const picture = /^DATE\s+\\@\s*"([^"]*)"$/.exec(code)?.[1]
  const isSame = (name: string) => plainPicture(DATE_FORMATS[name].word) === plainPicture(picture ?? '')
  const format = picture && Object.keys(DATE_FORMATS).find(isSame)
  return format ? { type: 'docField', attrs: { kind: 'date', format } } : null
}

/** LibreOffice has a backslash before each sign between the parts, or quotes around them. */
const plainPicture = (picture: string) => picture.replace(/[\\'\u200e\u200f,]/g, '').replaceAll('\u00a0', ' ')

const PAGE_FIELDS: Record<string, string> = { PAGE: 'page', NUMPAGES: 'pages', SECTIONPAGES: 'pages' }

/** A number that a header or footer shows another of on every page. */
export function pageField(instruction: string): NodeJson | null {
  const [keyword] = instruction.trim().split(/[\s\\]/)
  const kind = lookUp(PAGE_FIELDS, keyword.toUpperCase())
  const ofSection = /^SECTION/i.test(keyword) && { ofSection: true }
  return kind ? { type: 'docField', attrs: { kind, ...ofSection } } : null
}

/** The heading that a header names, by the level which its style has; null for the number of one. */
export function headField(instruction: string, levelOf: (style: string) => number): NodeJson | null {
  const [, quoted, plain] = /^\s*STYLEREF\s+(?:"([^"]+)"|([^\s"\\]+))/i.exec(instruction) ?? []
  const style = quoted ?? plain
  const isNumber = ['n', 'r', 'w', 's', 'p'].some(letter => hasSwitch(instruction, letter))
  const level = style && !isNumber ? levelOf(style.trim()) : 0
  return level
    ? { type: 'docField', attrs: { kind: 'heading', level, isLast: hasSwitch(instruction, 'l') } }
    : null
}

/** The result of a formula in a table. */
export function tableResult({ code, counted }: FileFormula): NodeJson | null {
  const attrs = resultOfCode(code)
  return attrs && { type: TABLE_RESULT, attrs: { ...attrs, counted } }
}

/** LibreOffice has the words of the text that an entry stands on inside its field. */
export const marksWords = ({ type }: NodeJson): boolean => type === 'indexEntry' || type === 'authorityEntry'

/** Fields that show words of their own. */
const WITH_RESULT = ['seqField', 'citation', 'crossRef', 'docField', TABLE_RESULT]

/** Keeps what the field showed, and tells by it the language of a date, whose picture is the same in both. */
export function withResult(node: NodeJson, result: string): NodeJson {
  if (!WITH_RESULT.includes(node.type)) return node
  const attrs = { ...node.attrs, cached: result }
  if (node.type === 'citation') return { ...node, attrs: { ...attrs, ...leadOf(result) } }
  // Word's code is the same for both kinds of digits.
  if (node.type === 'seqField' && /^[٠-٩]+$/.test(result))
    return { ...node, attrs: { ...attrs, format: 'arabic' } }
  const format = String(node.attrs?.format ?? '')
  if (node.type !== 'docField' || !/^(ar|en)-/.test(format)) return { ...node, attrs }
  const isArabic = hasRtlLetters(result) || /[٠-٩\u200f]/.test(result)
  return { ...node, attrs: { ...attrs, format: `${isArabic ? 'ar' : 'en'}${format.slice(2)}` } }
}

function leadOf(result: string): { lead?: string } {
  const [lead] = /^\s*/.exec(result)!
  return lead ? { lead } : {}
}

const TABLE_CODE = /^\s*(TOC|INDEX|TOA|BIBLIOGRAPHY)\b/i

/** What a field that fills whole paragraphs makes; null for any other. */
export function tableSpecFor(instruction: string): TableField | null {
  const keyword = TABLE_CODE.exec(instruction)?.[1].toUpperCase()
  const id = newTableId()
  switch (keyword) {
    case 'TOC': {
      const showPages = !hasSwitch(instruction, 'n')
      const label = switchValue(instruction, 'c')
      if (label !== undefined) {
        return {
          kind: 'figures',
          id,
          label: label.replaceAll('_', ' '),
          showPages,
          leader: 'dot',
          withLabel: true,
        }
      }
      const levels = Number(/\\o\s+"\d+-(\d+)"/.exec(instruction)?.[1] ?? 3)
      const atEnd = !/\\p\s+" "/.test(instruction)
      return { kind: 'toc', levels: Math.min(6, Math.max(1, levels)), showPages, atEnd }
    }
    case 'INDEX':
      return {
        kind: 'index',
        id,
        runIn: hasSwitch(instruction, 'r'),
        columns: Number(switchValue(instruction, 'c')) || 1,
        rightAlign: hasSwitch(instruction, 'e'),
        leader: 'dot',
        letters: hasSwitch(instruction, 'h'),
      }
    case 'TOA': {
      const category = Number(switchValue(instruction, 'c')) || 0
      return {
        kind: 'authorities',
        id,
        category,
        passim: hasSwitch(instruction, 'p'),
        leader: 'dot',
        headings: true,
      }
    }
    case 'BIBLIOGRAPHY':
      return { kind: 'bibliography', id, title: '' }
    default:
      return null
  }
}

/** What a field shows that has no result in the file: Word takes the words from its code. */
export function textOfCode(code: string): string {
  const words = /^\s*(?:MACROBUTTON|GOTOBUTTON)\s+\S+\s+(.*\S)/is.exec(code)?.[1]
  if (words) return words
  const [, number, font = ''] = /^\s*SYMBOL\s+(\w+)(?:.*\\f\s+"?([^"\\]+))?/is.exec(code) ?? []
  return number ? symbolOf(Number(number), font.trim()) : ''
}

/** Numbers, formulas and bars that Word works out anew each time. */
export const isWorkedOut = (code: string): boolean =>
  /^\s*(LISTNUM|AUTONUM(LGL|OUT)?|EQ|DISPLAYBARCODE|MERGEBARCODE)\b/i.test(code)
