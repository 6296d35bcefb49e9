// The strokes that a document holds.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { EditorView } from '@tiptap/pm/view'
import { cleanInk, type InkSpec } from '../../ink'
import { type Place, placesOf } from '../positions/objectPositions'

/** A stroke erased while changes are tracked stays in the text until that is accepted, and counts as gone. */
const isStroke = ({ attrs, marks }: PmNode) =>
  attrs.ink && !marks.some(({ type }) => type.name === 'deletion')

export const strokesOf = (doc: PmNode): Place[] => placesOf(doc, 'image').filter(({ node }) => isStroke(node))

/** Null when it is missing or cannot be read: a stranger's file can hold anything there. */
export function storedSpec({ attrs }: PmNode): InkSpec | null {
  try {
    return cleanInk(JSON.parse(attrs.inkSpec)) ?? null
  } catch {
    return null
  }
}

export function pictureAt(view: EditorView, pos: number): HTMLImageElement | null {
  const frame = view.nodeDOM(pos)
  return frame instanceof Element ? frame.querySelector('img') : null
}
