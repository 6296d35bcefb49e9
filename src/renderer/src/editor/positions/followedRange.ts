// A range followed while a dialog or pane is open: the text may be edited meanwhile, here or on another device.
import type { Editor } from '@tiptap/core'
import { ySyncPluginKey } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { whereabouts } from '../undo/copies'
import { onMoves } from './followedNodes'
import { findPosition, keepPosition } from './lasting'

export interface TextRange {
  from: number
  to: number
}

export interface FollowedRange {
  now: () => TextRange
  /** Whether it holds the words that it held at first. */
  isIntact: () => boolean
  stop: () => void
}

/** Answers where the words of a range stand again that were taken from their place, as by cutting and pasting them. */
function followWords({ state }: Editor, { from, to }: TextRange): (editor: Editor) => TextRange | null {
  const ids = from < to ? [from + 1, to].map(end => keepPosition(state, end).relative?.item) : []
  return ({ state }) => {
    const ydoc: Y.Doc | undefined = ySyncPluginKey.getState(state)?.doc
    const [first, last] = ids
    if (!ydoc || !first || !last || !Y.getItem(ydoc.store, first).deleted) return null
    const lineage = whereabouts(ydoc)
    const [start, end] = [first, last].map(id => {
      const item = lineage.heirOf(id)
      const relative = item && new Y.RelativePosition(null, null, item, -1)
      return relative ? findPosition(state, { relative, offset: 0 }) : null
    })
    return start && end && start <= end ? { from: start - 1, to: end } : null
  }
}

/** What is typed at an edge stays outside, unless the range `grows`. */
export function followRange(editor: Editor, { from, to }: TextRange, edges?: 'grows'): FollowedRange {
  const inwards = edges ? -1 : 1
  const find = followWords(editor, { from, to })
  const read = () => {
    let words = ''
    editor.state.doc.nodesBetween(from, to, (node, pos) => {
      if (!node.isInline || node.marks.some(({ type }) => type.name === 'deletion')) return
      words += node.text?.slice(Math.max(0, from - pos), to - pos) ?? '\ufffc'
    })
    return from < to ? words : ''
  }
  const words = read()
  const stop = onMoves(editor, mapping => {
    from = mapping.map(from, inwards)
    to = Math.max(from, mapping.map(to, -inwards))
  })
  const now = () => {
    const moved = from < to || editor.isDestroyed ? null : find(editor)
    if (moved) ({ from, to } = moved)
    return { from, to }
  }
  const isIntact = () => {
    if (editor.isDestroyed) return false
    now()
    return read() === words
  }
  return { now, isIntact, stop }
}
