// Several pictures at once: those picked with Ctrl and a click, in the order they were picked.
import type { Editor } from '@tiptap/core'
import { type EditorState, NodeSelection, Plugin, PluginKey, type Transaction } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { mappingOf } from '../../positions'

type Change = { toggle: number; first?: number } | { clear: true } | { from: number; to: number }

const key = new PluginKey<readonly number[]>('objectPicks')

export const pickedPositions = ({ state }: Editor): readonly number[] => key.getState(state) ?? []

export const clearPicks = (tr: Transaction): Transaction => tr.setMeta(key, { clear: true })

/** The picture at `from` is deleted and stands at `to` after the transaction: still picked, if it was. */
export const followMoved = (tr: Transaction, from: number, to: number): Transaction =>
  tr.setMeta(key, { from, to })

function outlines(state: EditorState): DecorationSet {
  const picked = (key.getState(state) ?? []).filter(pos => state.doc.nodeAt(pos)?.type.name === 'image')
  const decorations = picked.map(pos => Decoration.node(pos, pos + 1, { class: 'object-picked' }))
  return DecorationSet.create(state.doc, decorations)
}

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
      apply(tr, picks) {
        const mapping = tr.docChanged ? mappingOf(tr) : null
        const change: Change | undefined = tr.getMeta(key)
        const follow = (pos: number) =>
          change && 'from' in change && change.from === pos ? change.to : mapping!.map(pos)
        // The place of a deleted picture becomes that of its neighbour, which may be picked itself.
        const moved = mapping && picks.length ? [...new Set(picks.map(follow))] : picks
        if (!change || 'from' in change) return moved
        if ('clear' in change) return []
        const { toggle, first } = change
        if (first !== undefined) return [first, toggle]
        return moved.includes(toggle) ? moved.filter(pos => pos !== toggle) : [...moved, toggle]
      },
    },
    props: {
      decorations: outlines,
      handleClickOn(view, _pos, node, nodePos, event) {
        if (node.type.name !== 'image' || !(event.ctrlKey || event.metaKey)) return false
        if ((event.target as Element).closest?.('a')) return false
        view.dispatch(view.state.tr.setMeta(key, { toggle: nodePos, first: firstPick(view.state, nodePos) }))
        return true
      },
    },
  })
