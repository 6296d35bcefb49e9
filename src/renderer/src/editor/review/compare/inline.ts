// Comparing the content of two paragraphs word by word.
import { pictureSize, readDataUrl } from '../../../office'
import { type MarkJson, type NodeJson, REVISION_MARKS } from '../../schema'
import { shownSize } from '../../schema/shownSize'
import type { Stamp } from '../record'
import { matchUp } from './match'

interface Token {
  sig: string // what it is compared by
  node: NodeJson
  look: string
  deleted: boolean
}

export const hasMark = ({ marks }: NodeJson, name: string): boolean =>
  !!marks?.some(({ type }) => type === name)

const looksOf = ({ marks = [] }: NodeJson): MarkJson[] =>
  marks.filter(({ type }) => type !== 'comment' && !(REVISION_MARKS as readonly string[]).includes(type))

export function withMark(node: NodeJson, type: string, attrs: Stamp & { before?: string }): NodeJson {
  return { ...node, marks: [...(node.marks ?? []), { type, attrs }] }
}

/** As a file gives it back: both sides, in whole px. */
function sizeOf(attrs: Record<string, any>): { width: number; height: number } {
  const data = attrs.width && attrs.height ? null : readDataUrl(String(attrs.src))
  const natural = data && pictureSize(data.type, data.bytes)
  const { width, height } = natural ? shownSize(attrs, natural) : attrs
  return { width: Math.round(width), height: Math.round(height) }
}

/** An object's look is told by its marks, and a note has another id at every reading of its file. */
export function objectSignature({ type, attrs }: NodeJson): string {
  const { format: _format, marks: _marks, ...own } = attrs ?? {}
  const latex = type === 'image' && /"latex":"((?:[^"\\]|\\.)*)"/.exec(String(own.drawing))?.[1]
  if (latex) return `formula ${latex.replace(/[{}\s]/g, '')}` // a file gives it another picture, and braces of its own
  if (type === 'image') Object.assign(own, sizeOf(own))
  return JSON.stringify({ t: type, a: type === 'noteRef' ? { ...own, id: null } : own })
}

function tokensOf(content: readonly NodeJson[]): Token[] {
  return content.flatMap(node => {
    const look = JSON.stringify(looksOf(node))
    const deleted = hasMark(node, 'deletion')
    if (!node.text) return { sig: objectSignature(node), node, look, deleted }
    return node.text.match(/\s+|\S+/g)!.map(text => ({ sig: text, node: { ...node, text }, look, deleted }))
  })
}

function merge(nodes: readonly NodeJson[]): NodeJson[] {
  const joined: NodeJson[] = []
  for (const node of nodes) {
    const last = joined.at(-1)
    const isAlike = last?.marks === node.marks || JSON.stringify(last?.marks) === JSON.stringify(node.marks)
    if (last?.text && node.text && isAlike) last.text += node.text
    else joined.push({ ...node })
  }
  return joined
}

/** What both sides say about the same words. */
function withCommentsOf(node: NodeJson, old: NodeJson, next: NodeJson): NodeJson {
  const comments = new Map(
    [...(old.marks ?? []), ...(next.marks ?? [])]
      .filter(({ type }) => type === 'comment')
      .map(mark => [mark.attrs?.id, mark]),
  )
  if (!comments.size) return node
  const others = node.marks?.filter(({ type }) => type !== 'comment') ?? []
  return { ...node, marks: [...others, ...comments.values()] }
}

function restyled(old: NodeJson, next: NodeJson, who: Stamp): NodeJson {
  const insertion = old.marks?.filter(({ type }) => type === 'insertion') ?? []
  const before = JSON.stringify(looksOf(old))
  return withMark({ ...next, marks: [...looksOf(next), ...insertion] }, 'formatChange', { ...who, before })
}

/** Both are text blocks. What the first has deleted already stays where it stands, and is paired with nothing. */
export function compareInline(a: NodeJson, b: NodeJson, who: Stamp): NodeJson[] {
  if (JSON.stringify(a.content) === JSON.stringify(b.content)) return merge(b.content ?? [])
  const all = tokensOf(a.content ?? [])
  const live = all.filter(({ deleted }) => !deleted)
  const next = tokensOf(b.content ?? [])
  const hasLooks = b.type !== 'codeBlock'
  const out: NodeJson[] = []
  let [i, j, read] = [0, 0, 0]
  const flush = (until?: Token) => {
    while (read < all.length && all[read] !== until) out.push(all[read++].node)
    read++
  }
  const deleteUpTo = (end: number) => {
    for (; i < end; i++) {
      flush(live[i])
      out.push(withMark(live[i].node, 'deletion', who))
    }
  }
  const insertUpTo = (end: number) => {
    for (; j < end; j++) out.push(withMark(next[j].node, 'insertion', who))
  }
  for (const [x, y] of matchUp(
    live.map(({ sig }) => sig),
    next.map(({ sig }) => sig),
  )) {
    deleteUpTo(x)
    insertUpTo(y)
    const [old, now] = [live[i++], next[j++]]
    flush(old)
    const node = hasLooks && old.look !== now.look ? restyled(old.node, now.node, who) : old.node
    out.push(withCommentsOf(node, old.node, now.node))
  }
  deleteUpTo(live.length)
  flush()
  insertUpTo(next.length)
  return merge(out)
}
