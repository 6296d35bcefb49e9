// The pages that an editor shows, and what stands for them until they are known.
import type { Node as PmNode } from '@tiptap/pm/model'
import { type EditorState, Plugin, PluginKey, type Transaction } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { cached } from '../../../../common/cached'

/** A long document shows its first blocks as pages before the browser lays out the rest. */
export const FIRST_BLOCKS = 60
export const LONG = 200 // blocks

export interface ShownPages {
  set: DecorationSet
  isOpening: boolean // only the first blocks are on screen
}

export const shownPages = new PluginKey<ShownPages>('pagination')

const firstBlocks = cached((doc: PmNode): DecorationSet => {
  let pos = 0
  const looks = doc.children.slice(0, FIRST_BLOCKS).map(({ nodeSize }) => {
    pos += nodeSize
    return Decoration.node(pos - nodeSize, pos, { class: 'pw-first' })
  })
  return DecorationSet.create(doc, looks)
})

/** Without pages until they are known. */
const showAll = (tr: Transaction): Transaction =>
  tr.setMeta(shownPages, { set: DecorationSet.empty, isOpening: false }).setMeta('addToHistory', false)

const isWaiting = (state: EditorState) => state.doc.childCount > LONG && shownPages.getState(state)!.isOpening

const MOVES = /^(Arrow|Page)|^(Home|End)$/

/** From the start, so that the first layout of the text is a small one. */
export const openingPlugin = () =>
  new Plugin({
    props: {
      handleDOMEvents: {
        // The browser moves the caret through what it shows: the last of the first blocks is not the document's end.
        keydown(view, { key }) {
          if (isWaiting(view.state) && MOVES.test(key)) view.dispatch(showAll(view.state.tr))
        },
      },
      attributes: (state): Record<string, string> => (isWaiting(state) ? { 'data-opening': '' } : {}),
      decorations: state => (isWaiting(state) ? firstBlocks(state.doc) : null),
    },
  })

/** More changes than these are a new set: to take them out of the old one costs more. */
const MANY = 200

/**
 * The set with other decorations; itself when it has them already. Where nothing is new they are left alone, as most are
 * after a key: to sort all of them into a long document takes a while.
 */
export function withDecorations(
  shown: DecorationSet,
  doc: PmNode,
  next: readonly Decoration[],
): DecorationSet {
  const [before, now] = [byPlace(shown.find()), byPlace(next)]
  const gone = [...before].flatMap(([from, own]) => (areSame(own, now.get(from)) ? [] : own))
  const added = [...now].flatMap(([from, own]) => (areSame(own, before.get(from)) ? [] : own))
  if (!gone.length && !added.length) return shown
  if (gone.length + added.length > MANY) return DecorationSet.create(doc, [...next])
  return shown.remove(gone).add(doc, added)
}

/** Those that begin at one place are one matter: they stand there in the order in which they came. */
function byPlace(decorations: readonly Decoration[]): Map<number, Decoration[]> {
  const places = new Map<number, Decoration[]>()
  for (const decoration of decorations) {
    const own = places.get(decoration.from)
    if (own) own.push(decoration)
    else places.set(decoration.from, [decoration])
  }
  return places
}

const areSame = (own: readonly Decoration[], others: readonly Decoration[] = []): boolean =>
  own.length === others.length &&
  own.every(({ to, spec }) => others.some(other => other.to === to && other.spec.key === spec.key))
