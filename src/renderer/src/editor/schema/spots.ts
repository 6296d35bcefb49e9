// Pictures with a spot of their own on their page.

import type { Node as PmNode, ResolvedPos } from '@tiptap/pm/model'
import { NodeSelection, type Selection } from '@tiptap/pm/state'

type Attrs = Record<string, unknown>

export const isPositioned = ({ posX, posY }: Attrs): boolean =>
  posX !== null && posX !== undefined && posY !== null && posY !== undefined

/** Behind the text or in front of it. */
export const isFree = (wrapType: unknown): boolean => wrapType === 'behind' || wrapType === 'front'

export const isPlaced = ({ type, attrs }: PmNode): boolean => type.name === 'image' && isPositioned(attrs)

/** Only directly in a paragraph of the text itself may a picture leave its line. */
export const holdsPlaced = (block: PmNode): boolean => block.isTextblock && block.children.some(isPlaced)

/** With text beside it, or at its spot. */
export function isOutOfLine({ depth }: ResolvedPos, { type, attrs }: PmNode): boolean {
  if (type.name !== 'image') return false
  return attrs.wrap === 'left' || attrs.wrap === 'right' || (depth === 1 && isPositioned(attrs))
}

/** Nothing that comes into the text takes its place. */
export const isOutOfLineSelected = (selection: Selection): boolean =>
  selection instanceof NodeSelection && isOutOfLine(selection.$from, selection.node)
