// A range followed while a dialog or pane is open: the text may be edited meanwhile, here or on another device.
import type { Editor } from '@tiptap/core'
import { onMoves } from './followedNodes'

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

/** What is typed at an edge stays outside, unless the range `grows`. */
export function followRange(editor: Editor, { from, to }: TextRange, edges?: 'grows'): FollowedRange {
  const inwards = edges ? -1 : 1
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
  return { now: () => ({ from, to }), isIntact: () => !editor.isDestroyed && read() === words, stop }
}
