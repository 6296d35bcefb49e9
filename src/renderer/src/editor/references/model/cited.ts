// The sources that a document cites.

import type { Node as PmNode } from '@tiptap/pm/model'
import { placesOf } from '../../positions/objectPositions'

const cited = new WeakMap<PmNode, readonly string[]>()

/** The tags cited, each once, in the order of first citation. */
export function citedTags(doc: PmNode): readonly string[] {
  let tags = cited.get(doc)
  if (!tags) {
    tags = [...new Set(placesOf(doc, 'citation').map(({ node }) => node.attrs.tag as string))]
    cited.set(doc, tags)
  }
  return tags
}
