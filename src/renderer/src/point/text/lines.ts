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

/** Lines of one kind that follow each other come into one list, unless they stood in two before. */
function textOfLines(lines: readonly Line[], before: ReadonlySet<RichText>): RichText[] {
  const blocks: RichText[] = []
  let open: { from: RichText; items: RichText[] }[] = []
  for (const { node, lists, goesOn } of lines) {
    const from = lists.at(-1)
    const depth = Math.min(lists.length, open.length + 1)
    const there = open[depth - 1]
    open = open.slice(0, depth)
    if (!from) {
      blocks.push(node)
      continue
    }
    const isNew = !before.has(from) || !before.has(there?.from)
    const isSame = there && (there.from === from || (isNew && there.from.type === from.type))
    if (!isSame) {
      const items: RichText[] = []
      const holder = open[depth - 2]?.items.at(-1)?.content ?? blocks
      holder.push({ type: from.type, attrs: from.attrs, content: items })
      open = [...open.slice(0, depth - 1), { from, items }]
    }
    const { items } = open[depth - 1]
    if (isSame && goesOn) items.at(-1)!.content!.push(node)
    else items.push({ type: 'listItem', content: [node] })
  }
  return blocks
}

export function textblocksOf(doc: PmNode): number[] {
  const places: number[] = []
  doc.descendants((node, pos) => {
    if (node.isTextblock) places.push(pos)
    return !node.isTextblock
  })
  return places
}

/** On a transaction that has given its lines their bullets and places itself. */
export const LINES_LISTED = 'linesListed'

/** In place of all that there were. */
export function putLines(tr: Transaction, before: readonly Line[], lines: readonly Line[]): void {
  const { schema } = tr.doc.type
  const content = textOfLines(lines, new Set(before.flatMap(({ lists }) => lists)))
  becomeDoc(tr, schema.nodeFromJSON({ type: 'doc', content }))
  tr.setMeta(LINES_LISTED, true)
}
