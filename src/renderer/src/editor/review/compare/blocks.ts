// Comparing two lists of blocks: equal ones pair, and what lies between pairs as far as it is of one kind.

import { matches } from '../../../../../common/matches'
import { type NodeJson, readBlockRevision, TRACKED_BLOCKS } from '../../schema'
import type { Stamp } from '../record'
import { compareInline, hasMark, objectSignature, withMark } from './inline'
import { isSoundTable } from './tables'

const MARKS = { ins: 'insertion', del: 'deletion' }

const isTextBlock = ({ type }: NodeJson) => ['paragraph', 'heading', 'codeBlock'].includes(type)
const sameKind = (a: NodeJson, b: NodeJson) => a.type === b.type && !a.content === !b.content

const spansOf = (row?: NodeJson): number[] => row?.content?.map(({ attrs }) => attrs?.colspan ?? 1) ?? []
const widthOf = (rows: readonly NodeJson[]) => spansOf(rows[0]).reduce((sum, span) => sum + span, 0)
const sameCells = (a: NodeJson, b: NodeJson) => spansOf(a).join() === spansOf(b).join()

function signature(node: NodeJson): string {
  const { type, content } = node
  if (isTextBlock(node)) return `${type}|${content?.map(({ text }) => text ?? '').join('') ?? ''}`
  return content ? `${type}|[${content.map(signature).join('\0')}]` : objectSignature(node)
}

/** Nothing for a deleted block that can carry no revision: it would outlast accepting. */
function markWhole(node: NodeJson, kind: 'ins' | 'del', who: Stamp): NodeJson[] {
  const isTracked = TRACKED_BLOCKS.includes(node.type)
  const content = isTextBlock(node)
    ? node.content?.map(child => (hasMark(child, MARKS[kind]) ? child : withMark(child, MARKS[kind], who)))
    : node.content?.flatMap(child => markWhole(child, kind, who))
  if (!isTracked && !content?.length) return kind === 'del' ? [] : [node]
  const isMarked = !isTracked || readBlockRevision(node.attrs?.trackBlock)?.kind === kind
  const attrs = isMarked ? node.attrs : { ...node.attrs, trackBlock: JSON.stringify({ kind, ...who }) }
  return [{ ...node, attrs, content }]
}

function comparedContent(a: NodeJson, b: NodeJson, who: Stamp): NodeJson[] | undefined {
  if (isTextBlock(b)) return compareInline(a, b, who)
  const [old, next] = [a.content, b.content]
  if (!old || !next) return next
  // In a table that keeps its columns, rows that are merged otherwise would make one that is too long.
  if (b.type === 'table' && widthOf(old) === widthOf(next)) return compareBlocks(old, next, who, sameCells)
  const isByPosition = b.type === 'tableRow' && old.length === next.length
  return isByPosition ? next.map((cell, i) => comparePair(old[i], cell, who)) : compareBlocks(old, next, who)
}

function comparePair(a: NodeJson, b: NodeJson, who: Stamp): NodeJson {
  const { content: _content, ...block } = b
  const content = comparedContent(a, b, who)
  const trackBlock = a.attrs?.trackBlock
  return {
    ...block,
    ...(trackBlock && { attrs: { ...b.attrs, trackBlock } }),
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

/** What the first list has deleted already stays where it stands, and is paired with nothing. */
export function compareBlocks(
  a: readonly NodeJson[],
  b: readonly NodeJson[],
  who: Stamp,
  pairs = sameKind,
): NodeJson[] {
  const out: NodeJson[] = []
  let [i, j] = [0, 0]
  const deleted = new Set(a.filter(isDeleted))
  const remove = (node: NodeJson) => out.push(...(deleted.has(node) ? [node] : markWhole(node, 'del', who)))
  const settle = (x: number, y: number) => {
    while (i < x && j < y) {
      // Paragraphs that are being joined pair by their last one, whose mark stays.
      if (deleted.has(a[i]) || (i + 1 < x && hasDeletedMark(a[i]))) remove(a[i++])
      else if (pairs(a[i], b[j])) out.push(...compareOrReplace(a[i++], b[j++], who))
      else break
    }
    while (i < x) remove(a[i++])
    while (j < y) out.push(...markWhole(b[j++], 'ins', who))
  }
  const signatures = a.map(node => (deleted.has(node) ? '' : signature(node)))
  for (const [x, y] of matches(signatures, b.map(signature))) {
    settle(x, y)
    out.push(...compareOrReplace(a[i++], b[j++], who))
  }
  settle(a.length, b.length)
  return out
}
