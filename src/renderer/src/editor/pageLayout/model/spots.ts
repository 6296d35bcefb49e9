// Pictures with a spot of their own on their page.

import type { Node as PmNode } from '@tiptap/pm/model'

type Attrs = Record<string, unknown>

export const isPositioned = ({ posX, posY }: Attrs): boolean =>
  posX !== null && posX !== undefined && posY !== null && posY !== undefined

/** Behind the text or in front of it. */
export const isFree = (wrapType: unknown): boolean => wrapType === 'behind' || wrapType === 'front'

export const isPlaced = ({ type, attrs }: PmNode): boolean => type.name === 'image' && isPositioned(attrs)

/** Only directly in a paragraph of the text itself may a picture leave its line. */
export const holdsPlaced = (block: PmNode): boolean => block.isTextblock && block.children.some(isPlaced)
