// Which way a text runs, by its letters. Screen and files both ask here, so that they agree.
import { english } from '../../i18n'
import type { NodeJson } from './json'

export type Side = 'rtl' | 'ltr'

const RTL = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufeff]/
const WITH_DIRECTION = /\p{L}/u
const LETTERS = /\p{L}/gu
/** What gives a line of `dir="auto"` its direction: letters and the two direction marks, but no digits of any script. */
const STRONG = /[\p{L}\u200e\u200f]/u

const CONTAINERS = new Set(['bulletList', 'orderedList', 'taskList', 'blockquote', 'table'])

export const isContainer = (type: string): boolean => CONTAINERS.has(type)
export const isParagraph = (type: string): boolean => type === 'paragraph' || type === 'heading'

export const hasRtlLetters = (text: string): boolean => RTL.test(text)

/** Whether any letter of a text belongs to scripts that run this way. */
export const holdsLetters = (text: string, side: Side): boolean =>
  (text.match(LETTERS) ?? []).some(letter => RTL.test(letter) === (side === 'rtl'))

/** Such words change places in a line that runs the other way. */
export const holdsBothSides = (text: string): boolean =>
  holdsLetters(text, 'rtl') && holdsLetters(text, 'ltr')

/** Around words of both sides in a line that runs otherwise; a mark at each end does not hold their order. */
export const EMBEDDED = { ltr: '\u202a', rtl: '\u202b', end: '\u202c' }

export const isSide = (dir: unknown): dir is Side => dir === 'rtl' || dir === 'ltr'

const stated = (dir: unknown): Side | null => (isSide(dir) ? dir : null)

/** Of a table, list or quotation: its `dir`, else its first letter that has a direction. */
export function letteredSide(dir: unknown, text: string): Side | null {
  const letter = WITH_DIRECTION.exec(text)?.[0]
  return stated(dir) ?? (letter ? (RTL.test(letter) ? 'rtl' : 'ltr') : null)
}

export function firstSideIn<Part>(parts: readonly Part[], sideOf: (part: Part) => Side | null): Side | null {
  for (const part of parts) {
    const side = sideOf(part)
    if (side) return side
  }
  return null
}

export const isSublist = (type: string, parent: string): boolean => /List$/.test(type) && /Item$/.test(parent)

/** Of a list in an item of another one: its `dir`, else that of the other list, whatever is written in it. Null for all else. */
export const sublistSide = (type: string, dir: unknown, parent: string, around?: Side | null): Side | null =>
  isSublist(type, parent) ? (stated(dir) ?? around ?? null) : null

/** Arabic where nothing tells. */
export const containerSide = (dir: unknown, text: string): Side => letteredSide(dir, text) ?? 'rtl'

/** Of a paragraph: its `dir`, else its first letter. None for digits and signs alone. */
export function ownSide(dir: unknown, text: string): Side | null {
  const letter = STRONG.exec(text)?.[0]
  return stated(dir) ?? (letter ? (RTL.test(letter) || letter === '\u200f' ? 'rtl' : 'ltr') : null)
}

/**
 * With signs and currencies before it, or one behind it. In phone numbers and ranges, blanks and signs stand between digits.
 * Arabic digits have their signs where sentences have them.
 */
const AMOUNT = /^(?:[(+−\p{Sc}-]\s?)*[.,]?\d+(?:[.,'’\u00a0\u202f]\d+)*(?:\s?[%‰\p{Sc}])?\)?$/u

/**
 * Whether a line is nothing but a number, such as -300, that would turn round to 300- from right to left. One with indents,
 * tabs or a user's style stays as it is: from the left, these would move it to another place than the numbers around it.
 */
export function isTurnedNumber(text: string, attrs: NodeJson['attrs'] = {}): boolean {
  const { indent, indentRight, textIndent, namedStyle } = attrs
  if (indent || indentRight || textIndent || namedStyle || text.includes('\t')) return false
  const number = text.trim()
  return /[+−\s-]/.test(number) && AMOUNT.test(number)
}

/** Of all lines of a table of contents, as most of its headings run: else the numbers of some would stand at the other side. */
export function contentsSide(headings: readonly { text: string; side?: Side | null }[]): Side {
  const sides = headings.map(({ text, side }) => side ?? ownSide(null, text))
  return sides.filter(side => side === 'rtl').length * 2 >= sides.length ? 'rtl' : 'ltr'
}

/** Of a live date its language; null for all else in a line. */
export function dateSide(type: string, attrs: Record<string, unknown> = {}): Side | null {
  if (type !== 'docField' || attrs.kind !== 'date') return null
  const language = String(attrs.format).split('-')[0]
  return language === 'en' ? 'ltr' : language === 'ar' ? 'rtl' : null
}

/**
 * That of the interface. From right to left, what is empty runs that way everywhere, and so does what has no letters at
 * the start of a document. From left to right, both run like the nearest lines with letters, those before them first.
 */
export const HOME_SIDE: Side = english ? 'ltr' : 'rtl'

/** A node's own text, or that of everything in it. */
export function textOf(node: NodeJson): string {
  return node.text ?? node.content?.map(textOf).join('') ?? ''
}

/** Its text but for what a tracked change has struck out or put in. */
const textWithout = (change: 'deletion' | 'insertion', { text, content, marks }: NodeJson): string =>
  marks?.some(({ type }) => type === change)
    ? ''
    : (text ?? content?.map(child => textWithout(change, child)).join('') ?? '')

/** What a node says without its struck-out words. */
export const standingText = (node: NodeJson): string => textWithout('deletion', node)

/** What tells how a node runs: struck-out words only where no others do, as in a translation typed over the text. */
export function tellingText(node: NodeJson): string {
  const standing = standingText(node)
  return ownSide(null, standing) ? standing : textOf(node)
}

/** Whether it runs from right to left for a tracked translation alone. */
export function isTranslated(node: NodeJson): boolean {
  const refused = textWithout('insertion', node)
  const isLatin = ownSide(null, refused) === 'ltr' && !hasRtlLetters(refused)
  return isLatin && ownSide(null, standingText(node)) === 'rtl'
}

/** A quotation has no `dir`: it runs as its first line does that has one or letters. */
const sideOfContainer = (node: NodeJson): Side | null =>
  node.type === 'blockquote'
    ? firstSideIn(node.content ?? [], line => letteredSide(line.attrs?.dir, tellingText(line)))
    : letteredSide(node.attrs?.dir, tellingText(node))

/** Of a paragraph or container by its `dir` and the words in it, without those that its fields show. */
export function writtenSide(node: NodeJson): Side | null {
  if (isParagraph(node.type)) return ownSide(node.attrs?.dir, tellingText(node))
  return isContainer(node.type) ? sideOfContainer(node) : null
}

export const isCell = (type: string): boolean => /^table(Cell|Header)$/.test(type)

/** It stands where the other lines of its Arabic cell do. */
const numberInCell = ({ attrs }: NodeJson) => ({
  dir: 'ltr',
  textAlign: /^(left|center)$/.test(attrs?.textAlign) ? attrs?.textAlign : 'right',
})

/**
 * A copy in which `dir` is written where the screen works it out: on containers, on paragraphs that run otherwise than
 * their struck-out words, and on those of digits, signs or pictures alone. These run like their container, else like a
 * live date in them or the paragraph before them. `home` is the side of the interface, and `isStated` tells where it is written.
 */
export function withDirections<Doc extends NodeJson>(
  doc: Doc,
  home: Side = 'rtl',
  isStated: (node: NodeJson, side: Side) => boolean = () => true,
): Doc {
  const copy = (node: NodeJson): NodeJson => {
    if (!node.content) return { ...node }
    if (!isParagraph(node.type)) return { ...node, content: node.content.map(copy) }
    const side = writtenSide(node)
    const isOther = side !== ownSide(node.attrs?.dir, textOf(node))
    return isOther ? { ...node, attrs: { ...node.attrs, dir: side } } : { ...node }
  }
  const directed = copy(doc)
  const settle = (node: NodeJson, side: Side, parent: string) => {
    if (!isStated(node, side)) return side
    const isInCell = node.type === 'paragraph' && isCell(parent)
    const isNumber = isInCell && side === 'rtl' && isTurnedNumber(textOf(node), node.attrs)
    node.attrs = { ...node.attrs, ...(isNumber ? numberInCell(node) : { dir: side }) }
    return side
  }
  visitSides(directed, settle, home)
  return directed as Doc
}

/**
 * A copy in which empty paragraphs have a `dir` as well, for programs that do not turn them round when somebody writes
 * there: they run like their list or table, else like the text before them, else like what follows. It goes by what
 * `withDirections` has written.
 */
export function withEmptySides<Doc extends NodeJson>(doc: Doc, home: Side = 'rtl'): Doc {
  let before = firstSide(doc) ?? home
  const copy = (node: NodeJson, around: Side | null): NodeJson => {
    const { type, attrs, content = [] } = node
    if (isParagraph(type)) {
      const own = writtenSide(node)
      if (own && !around) before = own
      return own || content.length ? node : { ...node, attrs: { ...attrs, dir: around ?? before } }
    }
    const side = isContainer(type) ? (stated(attrs?.dir) ?? around) : around
    return node.content ? { ...node, content: content.map(child => copy(child, side)) } : node
  }
  return copy(doc, null) as Doc
}

const dateIn = (content: readonly NodeJson[]): Side | null =>
  content.map(child => dateSide(child.type, child.attrs)).findLast(Boolean) ?? null

/** Of the first paragraph that has one and stands in no container, else of the first container with letters. */
function firstSide(doc: NodeJson): Side | null {
  let contained: Side | null = null
  const find = (node: NodeJson): Side | null => {
    const { type, content = [] } = node
    if (isParagraph(type)) return content.length ? (writtenSide(node) ?? dateIn(content)) : null
    if (isContainer(type)) {
      contained ??= sideOfContainer(node)
      return null
    }
    return firstSideIn(content, find)
  }
  return find(doc) ?? contained
}

/**
 * Tells each container and each paragraph without a side of its own how the screen would run it. `settle` answers how
 * it runs after all, which those inside and after it follow.
 */
export function visitSides(
  doc: NodeJson,
  settle: (node: NodeJson, side: Side, parent: string) => Side,
  home: Side = 'rtl',
): void {
  let before = home === 'rtl' ? home : (firstSide(doc) ?? home)
  const visit = (node: NodeJson, around: Side | null, parent = ''): void => {
    const { type, attrs, content = [] } = node
    if (isParagraph(type)) {
      if (!content.length) return
      const side = writtenSide(node) ?? settle(node, around ?? dateIn(content) ?? before, parent)
      if (!around) before = side
      return
    }
    const otherwise = home === 'rtl' ? home : (around ?? before)
    const own = () => sublistSide(type, attrs?.dir, parent, around) ?? sideOfContainer(node)
    const side = isContainer(type) ? settle(node, own() ?? otherwise, parent) : around
    for (const child of content) visit(child, side, type)
  }
  visit(doc, null)
}
