// Headings that begin a page: there they stand without the space above them that their style gives. Other word
// processors know no such rule, so files say it of each.
import type { NodeJson } from '../schema/json'

const beginsPage = ({ attrs }: NodeJson, before: NodeJson | undefined): boolean =>
  !before ||
  Boolean(attrs?.pageBreakBefore) ||
  before.type === 'pageBreak' ||
  (before.type === 'sectionBreak' && before.attrs?.kind !== 'continuous')

const withSpaceAtTops = <Doc extends NodeJson>(doc: Doc, from: number | null, to: number | null): Doc => ({
  ...doc,
  content: doc.content?.map((node, i, nodes) =>
    node.type === 'heading' && (node.attrs?.spaceBefore ?? null) === from && beginsPage(node, nodes[i - 1])
      ? { ...node, attrs: { ...node.attrs, spaceBefore: to } }
      : node,
  ),
})

/** For a file. */
export const withClosedTops = <Doc extends NodeJson>(doc: Doc): Doc => withSpaceAtTops(doc, null, 0)

/** For a document from such a file, whose headings may come to stand further down. */
export const withOpenTops = <Doc extends NodeJson>(doc: Doc): Doc => withSpaceAtTops(doc, 0, null)
