// Which way lines run on screen: Arabic and English stand side by side, and nobody switches a direction by hand.
import { Extension } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { Plugin, PluginKey, type Transaction } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { ARABIC, lettersOf } from './paragraphView'
import { containerSide, dateSide, FIRST_SIDE, isContainer, isParagraph, ownSide, type Side } from './sides'

/** A class on the node that starts `at` after its top-level block. */
interface Look {
  at: number
  size: number
  /** None for a paragraph without letters that runs like the last one before this block. */
  name: string | null
  /** Of a container. Asked by the style sheet with `:has()`, every new row would restyle a whole table. */
  holdsArabic?: boolean
}

interface BlockLooks {
  looks: readonly Look[]
  /** Of its last paragraph that has a side and stands in no container. */
  last: Side | null
}

const known = new WeakMap<PmNode, BlockLooks>()

const following = (side: Side) => `follows-${side}`

function looksOf(block: PmNode): BlockLooks {
  const found = known.get(block)
  if (found) return found
  const looks: Look[] = []
  let last: Side | null = null
  const visit = (node: PmNode, at: number, isContained: boolean) => {
    const { type, attrs, nodeSize: size } = node
    if (!isParagraph(type.name)) {
      const contains = isContainer(type.name)
      if (contains) {
        const letters = lettersOf(node)
        const name = `container-${containerSide(attrs.dir, letters)}`
        looks.push({ at, size, name, holdsArabic: ARABIC.test(letters) })
      }
      node.forEach((child, offset) => {
        visit(child, at + 1 + offset, isContained || contains)
      })
    } else if (!node.childCount) {
      if (attrs.dir === 'auto') looks.push({ at, size, name: 'empty-rtl' })
    } else if (!isContained) {
      // Inside a container the style sheet lets such a paragraph inherit: a table of figures has thousands.
      const side = ownSide(attrs.dir, lettersOf(node))
      if (!side) {
        node.forEach(({ type, attrs }) => {
          last = dateSide(type.name, attrs) ?? last
        })
        looks.push({ at, size, name: last && following(last) })
      }
      last = side ?? last
    }
  }
  visit(block, 0, false)
  known.set(block, { looks, last })
  return { looks, last }
}

function directionDecorations(doc: PmNode): DecorationSet {
  const decorations: Decoration[] = []
  let before = FIRST_SIDE
  doc.forEach((block, offset) => {
    const { looks, last } = looksOf(block)
    for (const { at, size, name, holdsArabic } of looks) {
      const look = { class: name ?? following(before), ...(holdsArabic && { 'data-holds-arabic': '' }) }
      decorations.push(Decoration.node(offset + at, offset + at + size, look))
    }
    before = last ?? before
  })
  return DecorationSet.create(doc, decorations)
}

/** Typing in one block: its looks stay, and those of all others only move. */
function keepsLooks({ before, doc }: Transaction): boolean {
  if (before.childCount !== doc.childCount) return false
  let first = 0
  while (first < doc.childCount && before.child(first) === doc.child(first)) first++
  if (first === doc.childCount) return true
  for (let i = first + 1; i < doc.childCount; i++) if (before.child(i) !== doc.child(i)) return false
  const [was, is] = [before.child(first), doc.child(first)]
  const isPlain = (block: PmNode) => block.isTextblock && !looksOf(block).looks.length
  return isPlain(was) && isPlain(is) && looksOf(was).last === looksOf(is).last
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
          return keepsLooks(tr) ? set.map(tr.mapping, tr.doc) : directionDecorations(tr.doc)
        },
      },
      props: { decorations: state => key.getState(state) },
    }),
  ],
})
