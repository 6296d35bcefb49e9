// Names that a document gives to things, in the tree that holds them.

import type { PDFContext, PDFDict, PDFObject } from '@cantoo/pdf-lib'
import { arrayIn, asDict } from './objects'

/**
 * Ends the walk where a tree leads back into itself.
 */
const MAX_DEPTH = 64

/**
 * A node's own pairs come before those of its kids, each in the order of its array.
 */
export function namedIn(
  context: PDFContext,
  tree: PDFDict | undefined,
  depth = 0,
): [name: PDFObject, value: PDFObject][] {
  if (!tree || depth > MAX_DEPTH) return []
  const pairs = arrayIn(context, tree, 'Names')?.asArray() ?? []
  // Names and values take turns; a last name without a value is dropped.
  const own = pairs.flatMap((name, i): [PDFObject, PDFObject][] =>
    i % 2 || !pairs[i + 1] ? [] : [[name, pairs[i + 1]!]],
  )
  const kids = arrayIn(context, tree, 'Kids')?.asArray() ?? []
  return [...own, ...kids.flatMap(kid => namedIn(context, asDict(context, kid), depth + 1))]
}
