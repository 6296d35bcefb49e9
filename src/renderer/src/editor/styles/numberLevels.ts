// Levels of numbered lines outside lists: the clauses and headings of an opened Word file. A line that changes its level looks
// like the others there, wherever they stand.
import type { Editor } from '@tiptap/core'
import type { Attrs, Node as PmNode } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { isItem } from '../../lib/listItems'
import type { PlacedParagraph } from '../../lib/selectedParagraphs'
import { cellBeside } from '../positions/cellBeside'
import { layoutOf } from '../references/context'
import { formerNumberText, readFormerNumber } from '../schema/formerNumber'
import { countsOn, listOfLine, NUMBER_ATTRIBUTES, NUMBER_LEVELS, numberParts } from '../schema/lineNumbers'
import { formOfLevel } from '../schema/numberForm'
import { isRunningText, NOT_SPLIT } from '../schema/paragraphs'
import { kindOf, kindOfLevel, turnedInto } from './fileLooks'
import { cleanNumberLevels } from './model'
import { withoutNumber } from './numbers'

const isHeading = ({ type }: PmNode) => type.name === 'heading'

/** Whether it has a number that counts on, and may have one of another level. */
export const hasNumberLevel = ({ attrs }: PmNode): boolean =>
  Boolean(attrs.numbered && !attrs.gen && countsOn(attrs.numbered))

/** A line that its list numbers as it does items. */
export const isClause = (node: PmNode): boolean => node.type.name === 'paragraph' && hasNumberLevel(node)

/** What a line on that level is like. */
interface Model {
  heading: number // 0 for text
  number: Attrs
  line?: PmNode
}

/** The last such line above a place, or else the first below it. */
function nearestLine(doc: PmNode, place: number, isLike: (line: PmNode) => boolean): PmNode | undefined {
  const found: { above?: PmNode; below?: PmNode } = {}
  doc.descendants((node, pos) => {
    if (pos !== place && node.isTextblock && isLike(node)) {
      if (pos < place) found.above = node
      else found.below ??= node
    }
    return !node.isTextblock && !found.below
  })
  return found.above ?? found.below
}

/** From a line that stands on the level already, or from what the file says of it. */
function modelOf(editor: Editor, doc: PmNode, place: number, list: string, level: number): Model | undefined {
  const isThere = (attrs: Attrs) =>
    listOfLine(attrs) === list && numberParts(attrs.numbered).level === level && countsOn(attrs.numbered)
  const line = nearestLine(doc, place, node => hasNumberLevel(node) && isThere(node.attrs))
  const given: Attrs | undefined =
    line?.attrs ?? cleanNumberLevels(layoutOf(editor)?.numberLevels)?.find(isThere)
  if (!given) return undefined
  const names = [...NUMBER_ATTRIBUTES, 'indent', 'textIndent']
  const number = Object.fromEntries(names.map(name => [name, given[name] ?? null]))
  const heading = line ? (isHeading(line) ? line.attrs.level : 0) : (given.heading ?? 0)
  return { heading, number: { ...number, numberFrom: null }, line }
}

/** What makes a line a clause like the one at `place`, so many levels below it; like that one itself where its list has none there. */
export function clauseOnLevel(editor: Editor, place: number, below: number): Attrs {
  const { doc } = editor.state
  const { attrs } = doc.nodeAt(place)!
  const level = numberParts(attrs.numbered).level + below
  const model = below ? modelOf(editor, doc, place, listOfLine(attrs), level) : undefined
  if (model && !model.heading) return model.number
  const names = [...NUMBER_ATTRIBUTES, 'indent', 'textIndent']
  return { ...Object.fromEntries(names.map(name => [name, attrs[name]])), numberFrom: null }
}

const isPlain = (line: PmNode) => isRunningText(line) && line.content.size > 0 && !line.attrs.numbered

/** Takes the number off a clause, which remembers it. A new line is to be like other text. */
export function leaveNumbers(tr: Transaction, { pos, node }: PlacedParagraph): void {
  const { content, attrs } = node
  const beside = new Set(content.size ? [] : tr.doc.resolve(pos).parent.children)
  const text = beside.size ? nearestLine(tr.doc, pos, line => isPlain(line) && beside.has(line)) : undefined
  const { level } = numberParts(attrs.numbered)
  const formerNumber = content.size ? formerNumberText({ level, clause: attrs }) : null
  const look = { ...withoutNumber(attrs), formerNumber, ...(text && lookOfLine(text)) }
  tr.setNodeMarkup(pos, null, { ...node.attrs, ...look }, node.marks)
  if (text) tr.setStoredMarks(lettersOfLine(text))
}

interface Beside {
  clause: PmNode
  isBelow: boolean
}

/** The clause whose list a line joins that gets a number: right above the selected ones or among them, or else right below. */
function clauseBeside(lines: readonly PlacedParagraph[], doc: PmNode): Beside | null {
  const [$first, $last] = [lines[0], lines.at(-1)!].map(({ pos }) => doc.resolve(pos))
  if ($first.parent !== $last.parent) return null
  const { children } = $first.parent
  const [from, to] = [$first.index(), $last.index()]
  const isCell = /cell/.test(String($first.parent.type.spec.tableRole))
  /** A cell that ends there is followed by the next in its column. */
  const lineBeside = (way: 1 | -1): PmNode | null | undefined => {
    const other = isCell ? cellBeside(doc, $first.before(), way) : null
    return other === null ? undefined : doc.nodeAt(other)![way > 0 ? 'firstChild' : 'lastChild']
  }
  const above = children[from - 1] ?? lineBeside(-1)
  const clause = [above, ...children.slice(from, to + 1)].find(line => line && isClause(line))
  const below = children[to + 1] ?? lineBeside(1)
  return clause
    ? { clause, isBelow: false }
    : below && isClause(below)
      ? { clause: below, isBelow: true }
      : null
}

/** Whether a clause has the numbers that a list style gives; "multilevel" is that of a list whose numbers repeat those above. */
function showsStyle(editor: Editor, doc: PmNode, { attrs }: PmNode, style: string | null): boolean {
  const { level, formats, text } = numberParts(attrs.numbered)
  if (style === 'multilevel') {
    const repeats = (one: Attrs) =>
      listOfLine(one) === listOfLine(attrs) && /%\d.*%\d/.test(numberParts(one.numbered).text)
    const levels = cleanNumberLevels(layoutOf(editor)?.numberLevels) ?? []
    return levels.some(repeats) || !!nearestLine(doc, -1, line => hasNumberLevel(line) && repeats(line.attrs))
  }
  const { format, before, after } = formOfLevel(style, 0)
  return formats[level] === format && text.trim() === `${before}%${level + 1}${after}`
}

/** The clause that a line was before its number was taken away, in the list that its text has now. */
function formerClause(editor: Editor, doc: PmNode, pos: number, beside?: string): Model | undefined {
  const $line = doc.resolve(pos)
  const former = readFormerNumber($line.nodeAfter!.attrs.formerNumber)
  if (!former?.clause || isItem($line.parent)) return undefined
  const own = listOfLine(former.clause)
  const isUsed = nearestLine(doc, -1, line => hasNumberLevel(line) && listOfLine(line.attrs) === own)
  const model = modelOf(editor, doc, pos, isUsed ? own : (beside ?? own), former.level)
  if (!model || model.heading) return undefined
  const { numbered, numberList } = model.number
  const bare = Object.fromEntries(Object.keys(model.number).map(name => [name, null]))
  return { ...model, number: { ...bare, ...former.clause, numbered, numberList } }
}

/**
 * Text that gets numbers beside clauses counts with them: on the level of the one above it, or else on that under which the one
 * below stands. What was a clause before is the same one again, wherever it stands. False where neither is so, or where the others
 * have other numbers than a chosen style.
 */
export function joinClauses(
  editor: Editor,
  tr: Transaction,
  lines: readonly PlacedParagraph[],
  style?: string | null,
): boolean {
  const { doc } = tr
  const isOne = lines.length === 1
  const joining = lines.filter(({ node }) => node.type.name === 'paragraph' && !isClause(node))
  const texts = joining.filter(({ node }) => isOne || node.content.size)
  const beside = lines.length ? clauseBeside(lines, doc) : null
  if (style !== undefined && !(beside && showsStyle(editor, doc, beside.clause, style))) return false
  if (!texts.length) return style !== undefined && !joining.length
  const list = beside ? listOfLine(beside.clause.attrs) : undefined
  const models = texts.map(
    ({ pos }) => formerClause(editor, doc, pos, list) ?? usualClause(editor, doc, pos, beside),
  )
  if (!models.every(model => model !== undefined)) return false
  texts.forEach((line, i) => {
    moveTo(editor, tr, line, models[i])
  })
  return true
}

function usualClause(editor: Editor, doc: PmNode, pos: number, beside: Beside | null): Model | undefined {
  if (!beside) return undefined
  const { attrs } = beside.clause
  const { level } = numberParts(attrs.numbered)
  const onLevel = (at: number) => modelOf(editor, doc, pos, listOfLine(attrs), at)
  const above = beside.isBelow && level ? onLevel(level - 1) : undefined
  return above && !above.heading ? above : onLevel(level)
}

/** One level deeper or up; from the topmost, clauses lose their numbers. False where none of the lines can move. */
export function changeNumberLevels(
  editor: Editor,
  tr: Transaction,
  lines: readonly PlacedParagraph[],
  by: 1 | -1,
): boolean {
  const { doc } = tr
  let isMoved = false
  for (const { pos, node } of lines.filter(({ node }) => hasNumberLevel(node))) {
    const level = numberParts(node.attrs.numbered).level + by
    if (level < 0 && isClause(node)) {
      leaveNumbers(tr, { pos, node })
      isMoved = true
    }
    if (level < 0 || level >= NUMBER_LEVELS) continue
    const model = modelOf(editor, doc, pos, listOfLine(node.attrs), level)
    if (!model) continue
    moveTo(editor, tr, { pos, node }, model)
    isMoved = true
  }
  return isMoved
}

/** The new line under a heading of that level is a clause where the file begins its text with one. */
export function beginClause(editor: Editor, tr: Transaction, pos: number, heading: number): void {
  const node = tr.doc.nodeAt(pos)!
  const levels = cleanNumberLevels(layoutOf(editor)?.numberLevels)
  const first = levels?.find(({ under }) => under?.includes(heading))
  const model = first && modelOf(editor, tr.doc, pos, listOfLine(first), numberParts(first.numbered).level)
  if (model) moveTo(editor, tr, { pos, node }, model)
}

function moveTo(editor: Editor, tr: Transaction, { pos, node }: PlacedParagraph, model: Model): void {
  const { heading, number, line } = model
  const { nodes } = editor.schema
  const isNew = !node.content.size && line && !heading
  const attrs = {
    ...node.attrs,
    ...(isNew && lookOfLine(line)),
    ...turnedInto(editor, node.attrs, kindOf(node), kindOfLevel(heading)),
    ...(heading && { level: heading, namedStyle: null }),
    ...number,
    formerNumber: null,
  }
  tr.setNodeMarkup(pos, heading ? nodes.heading : nodes.paragraph, attrs, node.marks)
  if (isNew) tr.setStoredMarks(lettersOfLine(line))
}

/** Nothing is written in a new line yet: all of it is to be like the others. */
function lookOfLine({ attrs }: PmNode): Attrs {
  const own = [...NOT_SPLIT, 'dir', 'trackBlock', 'locked', 'emptyLook']
  return Object.fromEntries(Object.entries(attrs).filter(([name]) => !own.includes(name)))
}

const LETTERS = ['bold', 'italic', 'underline', 'textStyle']

const lettersOfLine = ({ children }: PmNode) =>
  children.find(({ isText }) => isText)?.marks.filter(({ type }) => LETTERS.includes(type.name)) ?? null
