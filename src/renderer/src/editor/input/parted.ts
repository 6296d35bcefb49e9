// Which part has what was set for one line alone, once that has become two.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { NOT_SPLIT } from '../schema'

const indexOf = ({ children }: PmNode, name: string) => children.findIndex(({ type }) => type.name === name)

const isNumbered = (part: PmNode) => indexOf(part, 'seqField') >= 0

/**
 * A caption, or a row of a generated list, may have had a title typed in front of it: then what says it is the rest. A caption
 * has its number in it, and a row its words before the pages. Of two captions that had come into one line, both stay.
 */
const KEPT: Record<string, (first: PmNode, rest: PmNode) => [first: boolean, rest: boolean]> = {
  caption: (first, rest) => [isNumbered(first) || !isNumbered(rest), isNumbered(rest)],
  gen: (first, rest) => {
    const pages = indexOf(rest, 'leaderTab')
    const words = pages < 0 ? rest.children : rest.children.slice(0, pages)
    const isRest = indexOf(first, 'leaderTab') < 0 && words.some(({ text }) => text?.trim())
    return [!isRest, isRest]
  },
}

export function clearOwn(tr: Transaction, pos: number): void {
  const { attrs } = tr.doc.nodeAt(pos)!
  for (const name of NOT_SPLIT) if (attrs[name] != null) tr.setNodeAttribute(pos, name, null)
}

/** Of what `line` had, by the positions of its parts. */
export function shareOwn(tr: Transaction, first: number, rest: number, line = tr.doc.nodeAt(rest)!): void {
  const [above, below] = [first, rest].map(pos => tr.doc.nodeAt(pos)!)
  for (const name of NOT_SPLIT) {
    const own = line.attrs[name]
    if (own == null) continue
    const [isFirst, isRest] = KEPT[name]?.(above, below) ?? [true, false]
    if (!isFirst) tr.setNodeAttribute(first, name, null)
    const left = isRest ? own : null
    if (below.attrs[name] !== left) tr.setNodeAttribute(rest, name, left)
  }
}
