// Which way lines run on screen: Arabic and English stand side by side, and nobody switches a direction by hand.
import { Extension } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { Plugin, PluginKey, type Transaction } from '@tiptap/pm/state'
import { Mapping, StepMap } from '@tiptap/pm/transform'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { ARABIC, lettersOf } from './paragraphView'
import { dateSide, HOME_SIDE, isContainer, isParagraph, letteredSide, ownSide, type Side } from './sides'

/** A class on the node that starts `at` after its top-level block. */
interface Look {
  at: number
  size: number
  name: 'container' | 'follows' | 'empty'
  /** None for what has no letters and runs like the last paragraph before this block. */
  side: Side | null
  /** Of a container. Asked by the style sheet with `:has()`, every new row would restyle a whole table. */
  holdsArabic?: boolean
}

interface BlockLooks {
  looks: readonly Look[]
  /** Of its first paragraph that has a side and stands in no container. */
  first: Side | null
  /** Of its first container with letters. */
  contained: Side | null
  /** Of its last paragraph that has a side and stands in no container. */
  last: Side | null
}

const known = new WeakMap<PmNode, BlockLooks>()

/** What is empty runs from the right in a window that does. */
const emptySide = (side: Side | null): Side | null => (HOME_SIDE === 'rtl' ? HOME_SIDE : side)

function looksOf(block: PmNode): BlockLooks {
  const before = known.get(block)
  if (before) return before
  const looks: Look[] = []
  let first: Side | null = null
  let last: Side | null = null
  let contained: Side | null = null
  /** `around` is the side of the container that it stands in, undefined outside of any. */
  const visit = (node: PmNode, at: number, around: Side | null | undefined) => {
    const { type, attrs, nodeSize: size } = node
    const near = around === undefined ? last : around
    if (!isParagraph(type.name)) {
      let inside = around
      if (isContainer(type.name)) {
        const letters = lettersOf(node)
        const own = letteredSide(attrs.dir, letters)
        contained ??= own
        inside = own ?? emptySide(near)
        looks.push({ at, size, name: 'container', side: inside, holdsArabic: ARABIC.test(letters) })
      }
      node.forEach((child, offset) => {
        visit(child, at + 1 + offset, inside)
      })
    } else if (!node.childCount) {
      if (attrs.dir === 'auto') looks.push({ at, size, name: 'empty', side: emptySide(near) })
    } else if (around === undefined) {
      // Inside a container the style sheet lets such a paragraph inherit: a table of figures has thousands.
      const side = ownSide(attrs.dir, lettersOf(node))
      if (!side) {
        node.forEach(({ type, attrs }) => {
          last = dateSide(type.name, attrs) ?? last
        })
        looks.push({ at, size, name: 'follows', side: last })
      }
      last = side ?? last
      first ??= last
    }
  }
  visit(block, 0, undefined)
  const found = { looks, first, contained, last }
  known.set(block, found)
  return found
}

/** How what has no letters runs at the start of a document. */
function sideAtStart({ children }: PmNode): Side {
  if (HOME_SIDE === 'rtl') return HOME_SIDE
  const nearest = (of: 'first' | 'contained') => {
    for (const block of children) {
      const side = looksOf(block)[of]
      if (side) return side
    }
    return null
  }
  return nearest('first') ?? nearest('contained') ?? HOME_SIDE
}

/** Which way the pages of a document follow each other: as most of its text runs. */
export function readingSide({ children }: PmNode): Side {
  let votes = 0
  for (const block of children) {
    const { first, contained } = looksOf(block)
    const side = first ?? contained
    if (side) votes += side === 'rtl' ? 1 : -1
  }
  return votes ? (votes > 0 ? 'rtl' : 'ltr') : HOME_SIDE
}

/** How a table, list or quotation without letters runs at a position. */
export function emptySideAt(doc: PmNode, pos: number): Side {
  if (HOME_SIDE === 'rtl') return HOME_SIDE
  const $pos = doc.resolve(pos)
  for (let depth = $pos.depth; depth > 0; depth--) {
    const { type, attrs } = $pos.node(depth)
    const side = isContainer(type.name) && letteredSide(attrs.dir, lettersOf($pos.node(depth)))
    if (side) return side
  }
  const before = doc.children.slice(0, $pos.index(0)).findLast(block => looksOf(block).last)
  return (before && looksOf(before).last) ?? sideAtStart(doc)
}

function directionDecorations(doc: PmNode): DecorationSet {
  const decorations: Decoration[] = []
  let before = sideAtStart(doc)
  doc.forEach((block, offset, i) => {
    const { looks, last } = looksOf(block)
    if (i && /List$/.test(block.type.name) && doc.child(i - 1).isTextblock) {
      const look = { 'data-above-list': looks[0].side ?? before }
      decorations.push(Decoration.node(offset - doc.child(i - 1).nodeSize, offset, look))
    }
    for (const { at, size, name, side, holdsArabic } of looks) {
      const look = {
        class: `${name}-${side ?? before}`,
        ...(holdsArabic && { 'data-holds-arabic': '' }),
      }
      decorations.push(Decoration.node(offset + at, offset + at + size, look))
    }
    before = last ?? before
  })
  return DecorationSet.create(doc, decorations)
}

/** After a change in one block that keeps its looks: those of all others only move. Null when looks must be made anew. */
function moveLooks(set: DecorationSet, { before, doc }: Transaction): DecorationSet | null {
  if (before.childCount !== doc.childCount) return null
  let first = 0
  let start = 0
  while (first < doc.childCount && before.child(first) === doc.child(first)) {
    start += doc.child(first).nodeSize
    first++
  }
  if (first === doc.childCount) return set
  for (let i = first + 1; i < doc.childCount; i++) if (before.child(i) !== doc.child(i)) return null
  const [was, is] = [before.child(first), doc.child(first)]
  const isPlain = (block: PmNode) => block.isTextblock && !looksOf(block).looks.length
  if (!isPlain(was) || !isPlain(is) || looksOf(was).last !== looksOf(is).last) return null
  // Not through the steps: an undo or a new alignment replaces the whole block, and its look would go with it.
  return set.map(new Mapping([new StepMap([start + 1, was.content.size, is.content.size])]), doc)
}

const key = new PluginKey<DecorationSet>('direction')

export const TextDirection = Extension.create({
  name: 'lineDirection',
  addProseMirrorPlugins: () => [
    new Plugin<DecorationSet>({
      key,
      state: {
        init: (_config, state) => directionDecorations(state.doc),
        apply: (tr, set) => {
          if (!tr.docChanged) return set
          return moveLooks(set, tr) ?? directionDecorations(tr.doc)
        },
      },
      props: { decorations: state => key.getState(state) },
    }),
  ],
})
