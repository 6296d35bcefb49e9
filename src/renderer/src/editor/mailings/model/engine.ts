// The merge engine: one document with fields and a list of recipients become filled copies.
import type { DocumentJson, NodeJson } from '../../schema/json'
import {
  HOME_SIDE,
  holdsLetters,
  isSublist,
  ownSide,
  type Side,
  visitSides,
  writtenSide,
} from '../../schema/sides'
import { blockText, effectiveMatch, type FieldMatch, type RecipientRecord } from './addressBlock'
import { breather } from './breather'
import { isMonthFirstIn, testRule, valueIn } from './conditions'
import { shownWith } from './fieldSwitches'
import { type BlockAttrs, isMergeNode, textOf } from './mergeNodes'
import { mergeNodesIn } from './usedFields'

export interface MergeOptions {
  from?: number // counted from 0
  to?: number // one past the last
  match?: FieldMatch
  columns?: readonly string[]
}

export interface MergeQuestion {
  prompt: string
  fallback: string
  key: string
  once: boolean
  recipient: number
}

export interface MergeCopy {
  doc: DocumentJson
  /** The recipient at which the copy started, and its position. */
  record: RecipientRecord
  index: number
}

interface MergeState {
  records: readonly RecipientRecord[]
  match: FieldMatch
  cursor: number
  end: number
  sequence: number // copies kept so far
  values: Map<string, string>
  answered: Map<string, string>
  /** For whom there is nothing: the skip rules of the whole document. */
  isSkipped: (record: RecipientRecord) => boolean
  /** That of most lines, for a date that stands alone in its own. */
  side: Side | null
  /** How the tables of the main document run. */
  tables: () => ReadonlyMap<NodeJson, Side>
  /** In a preview: the text of every merge node. */
  log?: string[]
}

type Attrs = Record<string, any>
/** Stops at each question, and with null after each copy. */
type Run<Result> = Generator<MergeQuestion | null, Result, string>

const FLOW_RULES = ['next', 'nextif', 'skipif']

/** To the next recipient for whom there is something. On a sheet of labels, the others of the sheet keep theirs. */
function moveOn(state: MergeState): void {
  do state.cursor++
  while (state.cursor < state.end && state.isSkipped(state.records[state.cursor]))
}

/** What a rule does to the run; the text that it answers stands in its place. */
const RULES: Record<
  string,
  (attrs: Attrs, state: MergeState, record?: RecipientRecord) => string | undefined
> = {
  mergerec: (_attrs, { cursor }, record) => record && String(cursor + 1),
  mergeseq: (_attrs, { sequence }, record) => record && String(sequence + 1),
  next: (_attrs, state) => void moveOn(state),
  nextif: (attrs, state, record) => {
    if (record && testRule(attrs, record, state.records)) moveOn(state)
  },
  set: ({ name, value }, { values }) => void values.set(textOf(name), textOf(value)),
  ref: ({ name }, { values }) => values.get(textOf(name)),
}

/** `side` is that of the line. */
const FIELDS: Record<
  string,
  (attrs: Attrs, record: RecipientRecord, state: MergeState, side: Side | null) => string
> = {
  mergeField: ({ name, switches }, record, { records, side: usual }, side) => {
    const field = textOf(name)
    const value = valueIn(record, field)
    if (value === null || !switches) return value ?? `«${field}»`
    const isMonthFirst = isMonthFirstIn(records, field)
    return shownWith(value, textOf(switches), { isMonthFirst, side: side ?? usual })
  },
  mergeIf: (attrs, record, { records }) =>
    textOf(testRule(attrs, record, records) ? attrs.then : attrs.otherwise),
  mergeBlock: (attrs, record, { match }) => blockText(record, match, attrs as BlockAttrs),
}

function sideOfMost({ content }: DocumentJson): Side | null {
  const sides = content.flatMap(node => writtenSide(node) ?? [])
  const rtl = sides.filter(side => side === 'rtl').length
  return sides.length ? (rtl * 2 >= sides.length ? 'rtl' : 'ltr') : null
}

function tableSides(doc: DocumentJson): ReadonlyMap<NodeJson, Side> {
  const sides = new Map<NodeJson, Side>()
  const note = (node: NodeJson, side: Side) => {
    if (node.type === 'table') sides.set(node, side)
    return side
  }
  visitSides(doc, note, HOME_SIDE)
  return sides
}

function newState(doc: DocumentJson, records: readonly RecipientRecord[], options: MergeOptions): MergeState {
  const { from = 0, to = records.length, match, columns = Object.keys(records[0] ?? {}) } = options
  let tables: ReadonlyMap<NodeJson, Side> | undefined
  const skips = mergeNodesIn(doc).flatMap(({ attrs }) => (attrs?.kind === 'skipif' ? [attrs] : []))
  return {
    records,
    match: effectiveMatch(columns, match),
    cursor: from,
    end: Math.min(to, records.length),
    sequence: 0,
    values: new Map(),
    answered: new Map(),
    isSkipped: record => skips.some(rule => testRule(rule, record, records)),
    side: sideOfMost(doc),
    tables: () => (tables ??= tableSides(doc)),
  }
}

function* answerTo({ kind, name, prompt, value, once }: Attrs, state: MergeState): Run<string> {
  const key = [kind, name, prompt].map(textOf).join(':')
  const known = once ? state.answered.get(key) : undefined
  const question = {
    prompt: textOf(prompt),
    fallback: textOf(value),
    key,
    once: !!once,
    recipient: state.cursor,
  }
  const answer = known ?? (yield question)
  state.answered.set(key, answer)
  return answer
}

function* fieldValue({ type, attrs = {} }: NodeJson, state: MergeState, side: Side | null): Run<string> {
  const record = state.cursor < state.end ? state.records[state.cursor] : undefined
  if (type !== 'mergeRule') return record ? FIELDS[type](attrs, record, state, side) : ''
  if (attrs.kind === 'fillin') return yield* answerTo(attrs, state)
  if (attrs.kind === 'ask') state.values.set(textOf(attrs.name), yield* answerTo(attrs, state))
  return (Object.hasOwn(RULES, attrs.kind) && RULES[attrs.kind](attrs, state, record)) || ''
}

/** Lines with a break between each two. */
export function inlineLines(lines: readonly string[], marks?: NodeJson['marks']): NodeJson[] {
  const look = marks?.length ? { marks } : {}
  return lines.flatMap((text, at) => [
    ...(at ? [{ type: 'hardBreak' }] : []),
    ...(text ? [{ type: 'text', text, ...look }] : []),
  ])
}

const isComment = ({ type }: { type: string }) => type === 'comment'

const withoutComments = (node: NodeJson): NodeJson =>
  node.marks?.some(isComment) ? { ...node, marks: node.marks.filter(mark => !isComment(mark)) } : node

const isBlank = ({ type, text }: NodeJson) => type === 'hardBreak' || (type === 'text' && !text?.trim())

/** A line that had only what this recipient lacks. */
const isLeftBlank = ({ content = [] }: NodeJson, filled: NodeJson): boolean =>
  content.some(({ type }) => Object.hasOwn(FIELDS, type)) && !!filled.content?.every(isBlank)

/** A label for which no recipient is left stays empty, whatever stands beside its fields. */
function* fillCell(cell: NodeJson, state: MergeState): Run<NodeJson> {
  const { cursor, end } = state
  const filled = yield* fillNode(cell, state)
  const isUnused = state.cursor > cursor && state.cursor >= end
  const [{ content, ...line }] = filled.content?.length ? filled.content : [{ type: 'paragraph' }]
  return isUnused ? { ...filled, content: [line] } : filled
}

/**
 * Lines, lists and tables run as their own words do, whichever script a field brings before these. A table of fields alone keeps
 * the side that it has among them.
 */
function withOwnSide(node: NodeJson, filled: NodeJson, { tables }: MergeState): NodeJson {
  const side = writtenSide(node) ?? (node.type === 'table' ? tables().get(node) : null)
  return side && writtenSide(filled) !== side ? { ...filled, attrs: { ...filled.attrs, dir: side } } : filled
}

/**
 * An amount, or the numbers of a phone, such as 077 279 3146 or +962 79 5551234. Of "2026 - 2027", each line has its own
 * order.
 */
const NUMBER = /^[+−-]?\p{N}+(?:[ .,٫٬]\p{N}+)*[%٪]?/u

/** In a line of the other script, the plus sign of "F 65+" and the full stop of "Ltd." would stand before the word. */
function withOwnEnd(text: string, line: Side | null): string {
  const side = ownSide(null, text)
  if (!side || !line || holdsLetters(text, line) || !/[^\p{L}\p{N}\s]$/u.test(text)) return text
  return text + (side === 'ltr' ? '\u200e' : '\u200f')
}

/**
 * In a line of the other script, 30 Oct 2027 would read "Oct 2027 30", and among Arabic words -5 would read "5-": marks keep
 * what begins with a number in one piece. `usual` is the side of most lines.
 */
function inOnePiece(text: string, line: Side | null, usual: Side | null): string {
  const [number] = NUMBER.exec(text) ?? []
  if (!number) return withOwnEnd(text, line)
  const rest = text.slice(number.length)
  const side = ownSide(null, rest)
  // No such blank parts digits, whichever way the line runs.
  const whole = rest ? text : text.replaceAll(' ', '\u00a0')
  if (/^\p{N}/u.test(number)) {
    if (!side || !line || side === line) return whole
    return (side === 'ltr' ? '\u200e' : '\u200f') + text
  }
  if ((line ?? side ?? usual) === 'ltr') return whole
  if (line) return `\u200e${whole}`
  // A line of its own runs like those around it, and a mark would turn it round.
  return `\u202a${whole.slice(0, number.length)}\u202c${rest}`
}

/** What holds no field is shared by all copies. */
function* fillNode<Json extends NodeJson>(node: Json, state: MergeState): Run<Json> {
  const before = node.content ?? []
  const content: NodeJson[] = []
  let blank: NodeJson | undefined
  for (const each of before) {
    const child = withoutComments(each)
    if (!isMergeNode(child.type)) {
      const fill = child.type === 'tableCell' ? fillCell : fillNode
      const filled: NodeJson = child.content ? yield* fill(child, state) : child
      if (isLeftBlank(child, filled)) blank = filled
      else if (filled === child || isSublist(child.type, node.type)) content.push(filled)
      else content.push(withOwnSide(child, filled, state))
      continue
    }
    const side = writtenSide(node)
    const value = yield* fieldValue(child, state, side)
    const isBlock = child.type === 'mergeBlock'
    const text = isBlock ? value : inOnePiece(value.replace(/\s*[\r\n]\s*/g, ' '), side, state.side)
    state.log?.push(text)
    content.push(...inlineLines(text.split('\n'), child.marks))
  }
  if (blank && !content.length) content.push(blank)
  const isSame = content.length === before.length && content.every((child, at) => child === before[at])
  return isSame ? node : { ...node, content }
}

function* mergeRun(
  doc: DocumentJson,
  records: readonly RecipientRecord[],
  options: MergeOptions,
): Run<MergeCopy[]> {
  const state = newState(doc, records, options)
  const copies: MergeCopy[] = []
  state.cursor--
  for (moveOn(state); state.cursor < state.end; moveOn(state)) {
    const index = state.cursor
    const filled = yield* fillNode(doc, state)
    state.sequence = copies.push({ doc: filled, record: records[index], index })
    yield null
  }
  return copies
}

function withFallbacks<Result>(run: Run<Result>): Result {
  let step = run.next()
  while (!step.done) step = run.next(step.value?.fallback ?? '')
  return step.value
}

/** Every question takes its default answer. */
export const mergeNow = (
  doc: DocumentJson,
  records: readonly RecipientRecord[],
  options: MergeOptions = {},
) => withFallbacks(mergeRun(doc, records, options))

/** Null as soon as a question is cancelled. */
export async function mergeAsking(
  doc: DocumentJson,
  records: readonly RecipientRecord[],
  options: MergeOptions,
  ask: (question: MergeQuestion) => Promise<string | null>,
): Promise<MergeCopy[] | null> {
  const run = mergeRun(doc, records, options)
  const breathe = breather()
  let step = run.next()
  while (!step.done) {
    await breathe()
    const answer = step.value ? await ask(step.value) : ''
    if (answer === null) return null
    step = run.next(answer)
  }
  return step.value
}

/** The text of every merge node in the copy that starts at a recipient. */
export function previewTexts(
  doc: DocumentJson,
  records: RecipientRecord[],
  index: number,
  match: FieldMatch,
): string[] {
  const log: string[] = []
  withFallbacks(fillNode(doc, { ...newState(doc, records, { from: index, match }), sequence: index, log }))
  return log
}

/** The recipients at which copies start. Only the rules that move on or skip decide that. */
export function copyStarts(doc: DocumentJson, records: readonly RecipientRecord[]): number[] {
  const content = mergeNodesIn(doc).filter(({ attrs }) => FLOW_RULES.includes(attrs?.kind))
  if (!content.length) return [...records.keys()]
  return mergeNow({ type: 'doc', content }, records).map(({ index }) => index)
}
