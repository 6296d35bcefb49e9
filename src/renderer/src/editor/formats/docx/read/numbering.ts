// Numbering of Word files: what kind of list each paragraph stands in, and the number that it shows.

import { attribute, childrenNamed } from '../../../../office'
import type { NodeJson } from '../../../schema/json'
import { FIRST } from '../../../schema/lineNumbers'
import { isNumberFormat } from '../../../schema/numberText'
import { LAST_BARE, NUMBERS, numberForm, shownStyle } from '../../numbers'
import { BULLETS, FORMER_BULLETS, LINE_LISTS } from '../names'
import { child, type Element, isOn, lookUp, numberOf, valueIn } from './elements'
import { type ParaProps, type RunProps, readParaProps, readRunProps } from './properties'
import type { StyleTable } from './styles'

export interface NumberLevel {
  format: string
  text: string
  start: number
  /** The paragraph style that puts its paragraphs on this level. */
  style: string
  look: RunProps
  para: ParaProps
  /** It repeats the numbers of the levels above as 1, 2, 3, whatever their own form is. */
  isLegal: boolean
}

interface Numbered {
  /** Lists of one definition count together. */
  definition: string
  levels: ReadonlyMap<number, NumberLevel>
  /** Where the list's own count begins, by level. */
  restarts: ReadonlyMap<number, number>
  /** What its numbers are counted by here; '' for the list of the headings (`markCountedLists`). */
  name: string
  /** The name that all of its definition have from here on: it begins anew. */
  section?: string
  /** Its clauses stand between other text, and are numbered one by one. */
  isApart: boolean
  /** The first list in the text that counts by its name; its levels are those of all others. */
  isFirst: boolean
}

/** By `numId`. */
export type NumberingLevels = ReadonlyMap<string, Numbered>

/** This program once wrote two of its own styles in other forms. */
const FORMS_BEFORE: Record<string, { was: string; is: string }> = {
  'qv-numbers-arabic': { was: 'arabicAbjad', is: 'hindiNumbers' },
  'qv-numbers-roman': { was: 'upperRoman', is: 'lowerRoman' },
}

/** This program's own lists of lines that are numbered one by one, with their names. */
const LINES = new RegExp(`^qv-${LINE_LISTS}-?(\\w*)$`)

/** Word has nine levels; a file that names more must not make lists in lists without end. */
const LAST_LEVEL = 8

export function readNumbering(root: Element, styles: StyleTable): NumberingLevels {
  const definitions = new Map<string, { levels: Map<number, NumberLevel>; link: string; lines?: string }>()
  for (const element of childrenNamed(root, 'abstractNum')) {
    const levels = new Map(childrenNamed(element, 'lvl').map(readLevel))
    const before = lookUp(FORMS_BEFORE, valueIn(element, 'name'))
    for (const level of levels.values()) if (before?.was === level.format) level.format = before.is
    const [lines] = LINES.exec(valueIn(element, 'name'))?.slice(1) ?? []
    definitions.set(attribute(element, 'abstractNumId'), {
      levels,
      link: valueIn(element, 'numStyleLink'),
      lines,
    })
  }
  const numbering = new Map<string, Numbered>()
  const links = new Map<string, string>()
  for (const element of childrenNamed(root, 'num')) {
    const id = attribute(element, 'numId')
    const definition = valueIn(element, 'abstractNumId')
    const known = definitions.get(definition)
    if (!id || !known) continue
    if (known.link) links.set(id, known.link)
    const levels = new Map(known.levels)
    const restarts = new Map<number, number>()
    for (const override of childrenNamed(element, 'lvlOverride')) {
      const at = numberOf(attribute(override, 'ilvl')) ?? 0
      const own = child(override, 'lvl')
      if (own) levels.set(at, readLevel(own)[1])
      const start = numberOf(valueIn(override, 'startOverride'))
      if (start !== undefined) restarts.set(at, start)
    }
    const isApart = known.lines !== undefined
    const isFirst = isApart && ![...numbering.values()].some(one => one.definition === definition)
    numbering.set(id, { definition, levels, restarts, name: known.lines ?? '', isApart, isFirst })
  }
  // A definition may hold nothing but the name of a list style, whose own numbering then counts.
  for (const [id, link] of links) {
    const target = numbering.get(styles.resolve(link).para.numId ?? '')
    if (target) numbering.set(id, target)
  }
  return numbering
}

function readLevel(element: Element): [number, NumberLevel] {
  const level = numberOf(attribute(element, 'ilvl')) ?? 0
  const format = valueIn(element, 'numFmt') || 'decimal'
  const text = valueIn(element, 'lvlText') || (child(element, 'lvlPicBulletId') ? BULLETS.disc[0] : '')
  return [
    level,
    {
      format,
      text: format === 'none' ? text.replace(`%${level + 1}`, '') : text, // its own number shows nothing
      start: numberOf(valueIn(element, 'start')) ?? 1,
      style: valueIn(element, 'pStyle'),
      look: readRunProps(child(element, 'rPr'), {}), // its font is that of a sign
      para: readParaProps(child(element, 'pPr')),
      isLegal: isOn(child(element, 'isLgl')),
    },
  ]
}

export type ListKind = 'bulletList' | 'orderedList' | 'taskList'

/** `numbered` is empty for what is no number. */
export interface LineNumber {
  numbered: string
  numberList?: string
  numberFrom?: string
}

export interface ListInfo {
  /** Items that count together have the same one, whichever lists of the file they stand in. */
  count: string
  level: number
  kind: ListKind
  /** What the paragraph shows before its text; '' for nothing. */
  label: string
  /** Its number outside lists, in the attributes of a heading or paragraph. To be asked once where it is shown so. */
  lineNumber: () => LineNumber
  /** Other text stands between the clauses of its list: they are no items here. */
  isApart: boolean
  /** What the list sets of the look of its numbers. */
  look: RunProps
  /** Where it puts its paragraphs. */
  para: ParaProps
  /** A list here shows its numbers in the same form. */
  isShown: boolean
  /** What the paragraph's number is; 1 in bulleted lists. */
  number: number
  /** The list style of the document's own that a list with this mark has in those lists. */
  styleIn: (around: readonly NodeJson[]) => string | null
  /** What its number repeats of those above, as in "2.1"; '' for nothing. */
  under: string
  /** From which level on, counted from this one, the numbers have no stop behind them. */
  bareFrom: number | null
}

interface Count {
  number: number
  /** No paragraph stands on the level yet: the first one will have this number. */
  isOpen?: boolean
}

/** Counts the numbered paragraphs of a document in their order. */
export class ListCounter {
  private readonly counts = new Map<string, Count[]>() // of the levels, by definition
  private readonly begun = new Set<string>()
  private readonly sections = new Map<string, string>() // by definition
  /** The numbers of headings and paragraphs, as the screen counts them, by the names of their lists. */
  private readonly shown = new Map<string, readonly number[]>()

  /** Texts that stand beside another on the same page have names of their own for their lists. */
  constructor(
    private readonly numbering: NumberingLevels,
    private readonly prefix = '',
  ) {}

  /** The place of a paragraph in its list; every numbered paragraph asks once, also one that becomes no list item. */
  next(numId: string, ilvl: number | undefined, styleId: string): ListInfo {
    const list = this.numbering.get(numId)
    const level = Math.min(LAST_LEVEL, Math.max(0, ilvl ?? levelOfStyle(list, styleId)))
    const at = list?.levels.get(level)
    const isBullet = at !== undefined && (at.format === 'bullet' || at.format === 'none')
    const number = isBullet ? 1 : this.count(numId, list, level, at?.start ?? 1)
    const counts = [...(this.counts.get(list?.definition ?? '') ?? [])]
    const formats = formatsOf(list, level)
    return {
      count: isBullet || !list ? numId : `definition ${list.definition}`,
      level,
      kind: isBullet ? 'bulletList' : 'orderedList',
      label: at?.text ?? '',
      lineNumber: () => {
        if (isBullet || !at || !list) return { numbered: '' }
        const numbers = formats.map((_, i) => shownOn(list, counts, i))
        return { numbered: [level, formats, at.text].join('|'), ...this.countedBy(list, at.text, numbers) }
      },
      look: at?.look ?? {},
      para: at?.para ?? {},
      isShown: !at || isBullet || isShown(list, at, level, formats),
      number,
      isApart: Boolean(list?.isApart && at && !isBullet),
      styleIn: isBullet
        ? around => bulletStyle(at.text, around)
        : around => numberStyle(list, at?.format ?? 'decimal', level, around),
      under: isBullet || !list || !isMultilevelList(list, level) ? '' : numbersAbove(list, counts, level),
      bareFrom: at && !isBullet ? bareFrom(list, level) : null,
    }
  }

  /** The list on screen, and where it begins with other numbers than it would come to there. */
  private countedBy({ definition, name }: Numbered, text: string, numbers: number[]): Partial<LineNumber> {
    const numberList = this.prefix + (this.sections.get(definition) ?? name)
    const shown = this.shown.get(numberList) ?? []
    const next = numbers.map((_, i) => (shown[i] ?? 0) + (i === numbers.length - 1 ? 1 : 0))
    const isSame = numbers.every((number, i) => number === (next[i] || FIRST) || !text.includes(`%${i + 1}`))
    this.shown.set(numberList, isSame ? next : numbers)
    return { ...(numberList && { numberList }), ...(!isSame && { numberFrom: numbers.join('.') }) }
  }

  private count(numId: string, list: Numbered | undefined, level: number, start: number): number {
    const key = list ? list.definition : `?${numId}`
    const counts = this.counts.get(key) ?? []
    this.counts.set(key, counts)
    if (list && !this.begun.has(numId)) {
      this.begun.add(numId)
      if (list.section) this.sections.set(list.definition, list.section)
      for (const [restarted, from] of list.restarts) counts[restarted] = { number: from, isOpen: true }
    }
    const { number, isOpen } = counts[level] ?? { number: start, isOpen: true }
    counts[level] = { number: isOpen ? number : number + 1 }
    counts.length = level + 1 // deeper levels begin again
    return counts[level].number
  }
}

const shownOn = ({ levels }: Numbered, counts: readonly Count[], level: number): number =>
  counts[level]?.number ?? levels.get(level)?.start ?? FIRST

const numbersAbove = (list: Numbered, counts: readonly Count[], level: number): string =>
  Array.from({ length: level }, (_, i) => shownOn(list, counts, i)).join('.')

export function levelOfStyle(list: Numbered | undefined, styleId: string): number {
  for (const [level, { style }] of list?.levels ?? []) if (styleId && style === styleId) return level
  return 0
}

/** Marks as other programs write them, most of them as letters of a symbol font. */
const SAME_MARKS: Record<string, string> = {
  '\uf0b7': '•',
  '·': '•',
  '●': '•',
  o: '◦',
  '○': '◦',
  '\uf0a7': '▪',
  '§': '▪',
  '■': '▪',
  '\uf0fc': '✓',
  ü: '✓',
  '✔': '✓',
  '\uf0d8': '➤',
  '\uf0e4': '➤', // as LibreOffice writes it, and the next
  '\uf081': '◦',
  Ø: '➤',
  '➢': '➤',
  '-': '–',
  '—': '–',
  '−': '–',
  '\uf02d': '–',
  '\uf06f': '☐',
  '\uf071': '☐',
  '\uf0a8': '☐',
  '□': '☐',
  '❑': '☐',
  '❏': '☐',
  '\uf076': '❖',
  '◆': '❖',
}
const sameMark = (mark: string) => lookUp(SAME_MARKS, mark) ?? mark

function bulletStyle(mark: string, around: readonly NodeJson[]): string | null {
  const shown = sameMark(mark)
  const style = around.findLast(({ attrs }) => attrs?.listStyle)?.attrs?.listStyle
  const former = lookUp(FORMER_BULLETS, style ?? '')?.[around.length]
  const usual = [BULLETS[shownStyle('bulletList', around)][0], former ?? '']
  if (usual.some(one => sameMark(one) === shown)) return null
  return Object.keys(BULLETS).find(style => sameMark(BULLETS[style][0]) === shown) ?? null
}

/** The program's own style, or the name of the form; null where the list has that form by itself. */
function numberStyle(
  list: Numbered | undefined,
  format: string,
  level: number,
  around: readonly NodeJson[],
): string | null {
  const inherited = shownStyle('orderedList', around)
  const isMultilevel = isMultilevelList(list, level)
  const text = list?.levels.get(level)?.text ?? ''
  const hasWords = /\p{L}/u.test(text) && !/%1.*%2/.test(text)
  if (isMultilevel && format === 'decimal' && !hasWords)
    return inherited === 'multilevel' ? null : 'multilevel'
  const [, before, after] = LABEL.exec(text) ?? ['', '', '.']
  const isUsual = !before && after === '.'
  if (isUsual && inherited !== 'multilevel' && NUMBERS[inherited][0] === format) return null
  const own = Object.keys(NUMBERS).find(style => style !== 'multilevel' && NUMBERS[style][0] === format)
  const form = `${before}${format}${after}`
  return isUsual && own ? own : numberForm(form) ? form : (own ?? null)
}

/** Those of the levels down to that one, as it shows them. */
function formatsOf(list: Numbered | undefined, level: number): string[] {
  const isLegal = list?.levels.get(level)?.isLegal
  return Array.from({ length: level + 1 }, (_, i) => {
    const { format = 'decimal' } = list?.levels.get(i) ?? {}
    return isLegal && format !== 'decimalZero' ? 'decimal' : format
  })
}

/** A single number between words or signs. */
const LABEL = /^([^%]*)%\d([^%]*?)\s*$/

/** The numbers of the levels down to that one, as in 1.1.1, whether or not with a stop behind them. */
const isPath = (text: string, level: number) =>
  text.trimEnd().replace(/\.$/, '') === Array.from({ length: level + 1 }, (_, i) => `%${i + 1}`).join('.')

const isMultilevelList = (list: Numbered | undefined, level: number) =>
  /%1.*%2/.test(list?.levels.get(Math.max(1, level))?.text ?? '')

/** A list whose levels are no path has only its own numbers to tell. */
function bareFrom(list: Numbered | undefined, level: number): number | null {
  const textAt = (at: number) => list?.levels.get(at)?.text.trimEnd() ?? ''
  if (!isMultilevelList(list, level)) return /^%\d$/.test(textAt(level)) ? 0 : null
  for (let i = 0; i <= LAST_BARE; i++) {
    const text = textAt(level + i)
    if (isPath(text, level + i) && !text.endsWith('.')) return i
  }
  return null
}

/** Whether a list here would show other numbers than that level, which lines that are numbered one by one can show. */
export function needsOwnNumbers(list: Numbered, level: number): boolean {
  const at = list.levels.get(level)
  const formats = formatsOf(list, level)
  const canShow = at && /%\d/.test(at.text) && !/["\\;]/.test(at.text) && formats.every(isNumberFormat)
  return !!canShow && !isShown(list, at, level, formats)
}

/** Whether lists here show their numbers as that level does. */
function isShown(
  list: Numbered | undefined,
  { format, text }: NumberLevel,
  level: number,
  formats: readonly string[],
): boolean {
  if (
    /%1.*%2/.test(text) ||
    (isMultilevelList(list, level) && format === 'decimal' && !/\p{L}/u.test(text))
  ) {
    const from = bareFrom(list, 0)
    const isBare = from !== null && level >= from
    return (
      formats.every(one => one === 'decimal') &&
      isPath(text, level) &&
      isBare !== text.trimEnd().endsWith('.')
    )
  }
  const [, before, after] = LABEL.exec(text) ?? []
  if (before === undefined) return false
  return (format === 'decimal' && !before && !after) || numberForm(before + format + after) !== null
}
