// A slide's text as a row of lines, each on a level: what is done to some of them leaves all others on theirs.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { bulletOf, bulletText, LEVEL_ROOM, type RichText, roomOf, roomText, usualSign } from '../model'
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

/** In hundredths of the letters, as the style sheet has the bullets and gaps of items that say nothing of their own. */
const BULLET_ROOM = 75
const ITEM_GAP = 35

/** An item of that level with none above it, as below a line without a bullet: it says itself where it stands and what with. */
function alone(node: RichText, level: number, { type }: RichText): RichText {
  const { before = 0, after = ITEM_GAP, start } = roomOf(node.attrs?.room) ?? {}
  if (start !== undefined) return node
  const { sign = usualSign(level), ...own } = bulletOf(node.attrs?.bullet) ?? {}
  const bullet = type === 'bulletList' ? bulletText({ ...own, sign }) : node.attrs?.bullet
  const room = roomText({ before, after, start: (level + 1) * LEVEL_ROOM, hang: BULLET_ROOM })
  return { ...node, attrs: { ...node.attrs, room, bullet } }
}

interface OpenList {
  level: number
  /** Of its last line, which may have come between two lists: then they are one. */
  from: RichText
  items: RichText[]
}

/** Lines of one kind that follow each other come into one list, unless they stood in two before. */
function textOfLines(lines: readonly Line[], before: ReadonlySet<RichText>): RichText[] {
  const blocks: RichText[] = []
  let open: OpenList[] = []
  for (const { node, lists, goesOn } of lines) {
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
    const line = open.length < level - 1 ? alone(node, level - 1, from) : node
    if (isSame && goesOn) items.at(-1)!.content!.push(line)
    else items.push({ type: 'listItem', content: [line] })
    open.push({ level, from, items })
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
