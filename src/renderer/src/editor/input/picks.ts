// Several pictures at once: those picked with Ctrl and a click, in the order they were picked. They are copied and
// deleted together, until something else is selected.
import type { Editor } from '@tiptap/core'
import { Fragment, Slice } from '@tiptap/pm/model'
import { type EditorState, NodeSelection, Plugin, PluginKey, type Transaction } from '@tiptap/pm/state'
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view'
import { mappingOf } from '../positions'

type Change = { toggle: number; first?: number } | { clear: true } | { from: number; to: number }

const key = new PluginKey<readonly number[]>('objectPicks')

export const pickedPositions = ({ state }: Editor): readonly number[] => key.getState(state) ?? []

export const clearPicks = (tr: Transaction): Transaction => tr.setMeta(key, { clear: true })

/** After a plain click. */
export function dropPicks(view: EditorView): void {
  if (key.getState(view.state)?.length) view.dispatch(clearPicks(view.state.tr))
}

/** The picture at `from` is deleted and stands at `to` after the transaction: still picked, if it was. */
export const followMoved = (tr: Transaction, from: number, to: number): Transaction =>
  tr.setMeta(key, { from, to })

/** Where the picked pictures stand, in the order of the text. */
const picturesIn = (state: EditorState): number[] =>
  (key.getState(state) ?? [])
    .filter(pos => state.doc.nodeAt(pos)?.type.name === 'image')
    .toSorted((a, b) => a - b)

function outlines(state: EditorState): DecorationSet {
  const decorations = picturesIn(state).map(pos => Decoration.node(pos, pos + 1, { class: 'object-picked' }))
  return DecorationSet.create(state.doc, decorations)
}

/** `tr` begins with this state. False where no picture is picked. */
export function deletePicked(tr: Transaction, state: EditorState): boolean {
  const picked = picturesIn(state)
  for (const pos of picked.toReversed()) tr.delete(pos, pos + 1)
  return picked.length > 0
}

/** What a copy takes while pictures are picked. */
export function pickedSlice(state: EditorState): Slice | null {
  const nodes = picturesIn(state).map(pos => state.doc.nodeAt(pos)!)
  return nodes.length ? new Slice(Fragment.from(nodes), 0, 0) : null
}

/** What is selected elsewhere takes the place of the picked ones. */
const isLeft = (tr: Transaction, old: EditorState, picks: readonly number[]) =>
  tr.selectionSet && !tr.docChanged && !tr.selection.eq(old.selection) && !picks.includes(tr.selection.from)

/** The selected picture is the first of several, when the next one is picked. */
function firstPick(state: EditorState, next: number): number | undefined {
  const { selection } = state
  const isFirst = !key.getState(state)?.length && selection instanceof NodeSelection
  return isFirst && selection.node.type.name === 'image' && selection.from !== next
    ? selection.from
    : undefined
}

export const objectPicks = () =>
  new Plugin<readonly number[]>({
    key,
    state: {
      init: () => [],
      apply(tr, picks, old) {
        const mapping = tr.docChanged ? mappingOf(tr) : null
        const change: Change | undefined = tr.getMeta(key)
        const follow = (pos: number) =>
          change && 'from' in change && change.from === pos ? change.to : mapping!.map(pos)
        // The place of a deleted picture becomes that of its neighbour, which may be picked itself.
        const moved = mapping && picks.length ? [...new Set(picks.map(follow))] : picks
        if (!change && isLeft(tr, old, picks)) return []
        if (!change || 'from' in change) return moved
        if ('clear' in change) return []
        const { toggle, first } = change
        if (first !== undefined) return [first, toggle]
        return moved.includes(toggle) ? moved.filter(pos => pos !== toggle) : [...moved, toggle]
      },
    },
    props: {
      decorations: outlines,
      handleKeyDown(view, { key: pressed }) {
        const isLeaving = pressed === 'Escape' && !!key.getState(view.state)?.length
        if (isLeaving) dropPicks(view)
        return isLeaving
      },
      handleClickOn(view, _pos, node, nodePos, event) {
        if (node.type.name !== 'image' || !(event.ctrlKey || event.metaKey)) return false
        if ((event.target as Element).closest?.('a')) return false
        view.dispatch(view.state.tr.setMeta(key, { toggle: nodePos, first: firstPick(view.state, nodePos) }))
        return true
      },
    },
  })
