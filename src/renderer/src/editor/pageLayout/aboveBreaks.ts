// A break stands on the page that it ends, right under the last line: the block above it leaves no room there. Found here
// and not by the style sheet: a rule that asks each block what follows it restyles all of the text above every new one.
import type { Node as PmNode } from '@tiptap/pm/model'
import { type EditorState, Plugin } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { cached } from '../../../../common/cached'
import { sparseSet } from '../positions'
import { placesOf } from '../positions/objectPositions'
import { ABOVE_BREAK } from './measure/elements'

const looks = cached((doc: PmNode): DecorationSet | null => {
  const breaks = placesOf(doc, 'pageBreak').filter(({ node, parent }) => node === parent)
  const above = breaks.flatMap(({ pos }) => {
    const { nodeBefore } = doc.resolve(pos)
    return nodeBefore ? Decoration.node(pos - nodeBefore.nodeSize, pos, { class: ABOVE_BREAK }) : []
  })
  return above.length ? sparseSet(DecorationSet.create(doc, above)) : null
})

export const aboveBreaks = () => new Plugin({ props: { decorations: ({ doc }: EditorState) => looks(doc) } })
