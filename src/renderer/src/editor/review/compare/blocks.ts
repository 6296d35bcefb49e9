// Comparing two texts line by line: equal ones pair, then those that share most words.

import { type Comparable, pairing } from '../../../../../common/pairing'
import { type BlockRevision, type NodeJson, readBlockRevision, TRACKED_BLOCKS } from '../../schema'
import type { Stamp } from '../record'
import { compareInline, hasMark, objectSignature, withMark, withoutTurns } from './inline'
import { depthOf, type Line, linesOf } from './lines'
import { MergedText } from './merged'
import { soundPairs } from './soundPairs'
import { isSoundTable } from './tables'

const MARKS = { ins: 'insertion', del: 'deletion' }

const isTextBlock = ({ type }: NodeJson) => ['paragraph', 'heading', 'codeBlock'].includes(type)
const kindOf = ({ type, content }: NodeJson) => `${type} ${!content}`
const spansOf = (row?: NodeJson): number[] => row?.content?.map(({ attrs }) => attrs?.colspan ?? 1) ?? []
const widthOf = (rows: readonly NodeJson[]) => spansOf(rows[0]).reduce((sum, span) => sum + span, 0)
const cellsOf = (row: NodeJson) => spansOf(row).join()

function signature(node: NodeJson): string {
  const { type, content } = node
  if (isTextBlock(node))
    return `${type}|${withoutTurns(content?.map(({ text }) => text ?? '').join('') ?? '')}`
  return content ? `${type}|[${content.map(signature).join('\0')}]` : objectSignature(node)
}

/** Nothing for a deleted block that can carry no revision: it would outlast accepting. */
function markWhole(node: NodeJson, kind: 'ins' | 'del', who: Stamp): NodeJson[] {
  const isTracked = TRACKED_BLOCKS.includes(node.type)
  const content = isTextBlock(node)
    ? node.content?.map(child => (hasMark(child, MARKS[kind]) ? child : withMark(child, MARKS[kind], who)))
    : node.content?.flatMap(child => markWhole(child, kind, who))
  if (!isTracked && !content?.length) return kind === 'del' ? [] : [node]
  const own = readBlockRevision(node.attrs?.trackBlock)
  if (!isTracked || own?.kind === kind) return [{ ...node, content }]
  const attrs = { ...node.attrs, trackBlock: JSON.stringify({ kind, ...who }) }
  const isNewRow = node.type === 'tableRow' && own
  return [{ ...node, attrs, content: isNewRow ? content?.map(cell => withEnds(cell, own)) : content }]
}

/** A row has one revision: that it was new before it was deleted, its lines tell. */
function withEnds(node: NodeJson, revision: BlockRevision): NodeJson {
  if (!isTextBlock(node)) return { ...node, content: node.content?.map(child => withEnds(child, revision)) }
  return { ...node, attrs: { ...node.attrs, trackBlock: JSON.stringify(revision) } }
}

function comparedContent(a: NodeJson, b: NodeJson, who: Stamp): NodeJson[] | undefined {
  if (isTextBlock(b)) return compareInline(a, b, who)
  const [old, next] = [a.content, b.content]
  if (!old || !next) return next
  // In a table that keeps its columns, rows that are merged otherwise would make one that is too long.
  if (b.type === 'table' && widthOf(old) === widthOf(next)) return compareBlocks(old, next, who, cellsOf)
  const isByPosition = b.type === 'tableRow' && old.length === next.length
  return isByPosition ? next.map((cell, i) => comparePair(old[i], cell, who)) : compareBlocks(old, next, who)
}

function comparePair(a: NodeJson, b: NodeJson, who: Stamp): NodeJson {
  const { content: _content, ...block } = b
  const content = comparedContent(a, b, who)
  const trackBlock = a.attrs?.trackBlock
  // Some programs save a sum as the words that it shows.
  const formula = !b.attrs?.formula && a.attrs?.formula && signature(a) === signature(b) && a.attrs.formula
  return {
    ...block,
    ...((trackBlock || formula) && {
      attrs: { ...b.attrs, ...(trackBlock && { trackBlock }), ...(formula && { formula }) },
    }),
    ...(content?.length && { content }),
  }
}

/** A table whose differences cannot be told by rows and columns is replaced whole. */
function compareOrReplace(a: NodeJson, b: NodeJson, who: Stamp): NodeJson[] {
  const compared = comparePair(a, b, who)
  if (b.type !== 'table' || isSoundTable(compared, a, b)) return [compared]
  return [...markWhole(a, 'del', who), ...markWhole(b, 'ins', who)]
}

const hasDeletedMark = ({ attrs }: NodeJson) => readBlockRevision(attrs?.trackBlock)?.kind === 'del'

/** Whether nothing of the block outlasts accepting. */
function isDeleted(node: NodeJson): boolean {
  const { type, content = [] } = node
  if (!TRACKED_BLOCKS.includes(type)) return content.length > 0 && content.every(isDeleted)
  if (!hasDeletedMark(node)) return false
  return !isTextBlock(node) || content.every(child => hasMark(child, MARKS.del))
}

/** Of the words of a sentence: with less, what stayed would be lost between what is struck out and what is new. */
const LEAST_SHARED = 0.4

const wordsOf = ({ text, content = [] }: NodeJson): string => text ?? content.map(wordsOf).join(' ')

/** What the first has deleted already stays where it stands, and is paired with nothing. */
export function compareBlocks(
  a: readonly NodeJson[],
  b: readonly NodeJson[],
  who: Stamp,
  formOf = kindOf,
): NodeJson[] {
  const [old, next] = [linesOf(a), linesOf(b)]
  const deleted = new Set(old.filter(({ block }) => isDeleted(block)))
  const comparable = (line: Line): Comparable => {
    const { block, places, isMarked } = line
    const place = [...places.map(({ list }) => list.type), isMarked].join()
    const text = wordsOf(block).trim()
    return { key: `${place} ${signature(block)}`, form: `${place} ${formOf(block)}`, text, isPlain: !text }
  }
  const alone = (i: number): Comparable => ({ key: `${i}`, form: `${i}`, text: '' })
  const pairs = pairing(
    old.map((line, i) => {
      // Paragraphs that are being joined pair by their last one, whose mark stays.
      const isJoined = hasDeletedMark(line.block) && i + 1 < old.length
      return deleted.has(line) || isJoined ? alone(i) : comparable(line)
    }),
    next.map(comparable),
    LEAST_SHARED,
  )
  const merged = new MergedText()
  let [i, j] = [0, 0]
  const settle = (x: number, y: number) => {
    while (i < x || j < y) {
      // The deeper one first: what the other stands in is still open then.
      const isOld = j === y || (i < x && depthOf(old[i]) >= depthOf(next[j]))
      if (isOld) {
        const first = old[i++]
        merged.add({ first }, deleted.has(first) ? [first.block] : markWhole(first.block, 'del', who))
      } else {
        const second = next[j++]
        merged.add({ second }, markWhole(second.block, 'ins', who))
      }
    }
  }
  for (const [x, y] of soundPairs(pairs, old, next)) {
    settle(x, y)
    const [first, second] = [old[i++], next[j++]]
    merged.add({ first, second }, compareOrReplace(first.block, second.block, who))
  }
  settle(old.length, next.length)
  merged.numberOn(b)
  return merged.blocks
}
