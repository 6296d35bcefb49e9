// What the look of a block takes from its neighbours, as classes of its own. Found here and not by the style sheet: a rule
// that asks each block what follows it restyles all of the text above every new one, and sees no further than a page's end.
import type { Node as PmNode } from '@tiptap/pm/model'
import { type EditorState, Plugin } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { cached } from '../../../../common/cached'
import { sparseSet } from '../positions'
import { isList } from './model/flow'

/** A break stands on the page that it ends, right under the last line: the block above it leaves no room there. */
const ABOVE_BREAK = 'above-page-break'
/** Nothing parts the block from the next one, or from the last. */
const JOINS_NEXT = 'joins-next'
const JOINS_LAST = 'joins-last'

const isBoxed = ({ attrs }: PmNode) => attrs.border === 'box'
const isInset = ({ attrs }: PmNode) => !!(attrs.indent || attrs.indentRight)

/**
 * Paragraphs share one box, as they do in a Word file, unless one of them stands in. Points that stand by themselves on a
 * deeper level are as close to the items around them as in one list.
 */
const areJoined = (above: PmNode, below: PmNode): boolean =>
  isList(above)
    ? isList(below) && (isInset(above) || isInset(below))
    : isBoxed(above) && isBoxed(below) && isInset(above) === isInset(below)

/** By the block's place among those of the document. */
export const neighbourLooks = cached(({ children }: PmNode): ReadonlyMap<number, string> => {
  const looks = new Map<number, string>()
  const add = (i: number, look: string) => looks.set(i, looks.has(i) ? `${looks.get(i)} ${look}` : look)
  for (let i = 1; i < children.length; i++) {
    const [above, below] = [children[i - 1], children[i]]
    if (below.type.name === 'pageBreak') add(i - 1, ABOVE_BREAK)
    if (!areJoined(above, below)) continue
    add(i - 1, JOINS_NEXT)
    add(i, JOINS_LAST)
  }
  return looks
})

const shown = cached((doc: PmNode): DecorationSet | null => {
  const looks = neighbourLooks(doc)
  if (!looks.size) return null
  const decorations: Decoration[] = []
  doc.forEach((block, pos, i) => {
    const look = looks.get(i)
    if (look) decorations.push(Decoration.node(pos, pos + block.nodeSize, { class: look }))
  })
  return sparseSet(DecorationSet.create(doc, decorations))
})

export const neighbours = () => new Plugin({ props: { decorations: ({ doc }: EditorState) => shown(doc) } })
