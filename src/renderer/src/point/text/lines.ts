// A slide's text as a row of lines, each on a level: what is done to some of them leaves all others on theirs.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import type { RichText } from '../model'
import { becomeDoc } from './takeOver'

export interface Line {
  node: RichText
  /** That hold it, the outermost first. */
  lists: readonly RichText[]
  /** Behind another paragraph of the same item. */
  goesOn: boolean
}

export function linesIn(parent: RichText, lists: readonly RichText[] = []): Line[] {
  return (parent.content ?? []).flatMap((node, i) => {
    if (node.type === 'paragraph') return [{ node, lists, goesOn: lists.length > 0 && i > 0 }]
    return linesIn(node, node.type === 'listItem' ? lists : [...lists, node])
  })
}

interface OpenList {
  level: number
  /** Of its last line, which may have come between two lists: then they are one. */
  from: RichText
  items: RichText[]
}

/** Items with none above them on the level before, as below a line without a bullet: the number of each line, with its level, from 0. */
export type LoneItems = ReadonlyMap<number, number>

/** Lines of one kind that follow each other come into one list, unless they stood in two before. */
function textOfLines(lines: readonly Line[], before: ReadonlySet<RichText>): [RichText[], LoneItems] {
  const blocks: RichText[] = []
  const alone = new Map<number, number>()
  let open: OpenList[] = []
  for (const [i, { node, lists, goesOn }] of lines.entries()) {
    const from = lists.at(-1)
    const level = lists.length
    const there = open.find(list => list.level === level)
    open = open.filter(list => list.level < level)
    if (!from) {
      blocks.push(node)
      continue
    }
    const isNew = !before.has(from) || !before.has(there?.from as RichText)
    const isSame = there && (there.from === from || (isNew && there.from.type === from.type))
    const items = isSame ? there.items : []
    if (!isSame) {
      const holder = open.at(-1)?.items.at(-1)?.content ?? blocks
      holder.push({ type: from.type, attrs: from.attrs, content: items })
    }
    if (open.length < level - 1) alone.set(i, level - 1)
    if (isSame && goesOn) items.at(-1)!.content!.push(node)
    else items.push({ type: 'listItem', content: [node] })
    open.push({ level, from, items })
  }
  return [blocks, alone]
}

export function textblocksOf(doc: PmNode): number[] {
  const places: number[] = []
  doc.descendants((node, pos) => {
    if (node.isTextblock) places.push(pos)
    return !node.isTextblock
  })
  return places
}

/** On a transaction that has given its lines their bullets and places itself, but for those of its `LoneItems`. */
export const LINES_LISTED = 'linesListed'

/** In place of all that there were. */
export function putLines(tr: Transaction, before: readonly Line[], lines: readonly Line[]): void {
  const { schema } = tr.doc.type
  const [content, alone] = textOfLines(lines, new Set(before.flatMap(({ lists }) => lists)))
  becomeDoc(tr, schema.nodeFromJSON({ type: 'doc', content }))
  tr.setMeta(LINES_LISTED, alone)
}
