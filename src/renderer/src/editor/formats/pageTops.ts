// Headings, and titles of contents, that begin a page: there they stand without the space above them that their style
// gives, but in documents of other word processors. These know no such rule, so files say it of each.
import type { DocLayout } from '../pageLayout/model'
import type { NodeJson } from '../schema/json'

const beginsPage = ({ attrs }: NodeJson, before: NodeJson | undefined): boolean =>
  !before ||
  Boolean(attrs?.pageBreakBefore) ||
  before.type === 'pageBreak' ||
  (before.type === 'sectionBreak' && before.attrs?.kind !== 'continuous')

/** `from` and `to` are the space above the headings. */
const withTops = <Doc extends NodeJson>(doc: Doc, from: number | null, to: number | null): Doc => ({
  ...doc,
  content: doc.content?.map((node, i, all) =>
    node.type === 'heading' && (node.attrs?.spaceBefore ?? null) === from && beginsPage(node, all[i - 1])
      ? { ...node, attrs: { ...node.attrs, spaceBefore: to } }
      : node,
  ),
})

/** For a file. */
export function withClosedTops<Doc extends NodeJson>(doc: Doc, { spaceAtTops }: Partial<DocLayout>): Doc {
  if (spaceAtTops) return doc
  const isTop = (node: NodeJson, i: number) =>
    node.type === 'tableOfContents' && beginsPage(node, doc.content?.[i - 1])
  const closed = (node: NodeJson) => ({ ...node, attrs: { ...node.attrs, spaceBefore: 0 } })
  const { content } = withTops(doc, null, 0)
  return { ...doc, content: content?.map((node, i) => (isTop(node, i) ? closed(node) : node)) }
}

/** Of a document that is being read from such a file: its headings may come to stand further down. */
export const withOpenHeadings = <Doc extends NodeJson>(doc: Doc, { spaceAtTops }: Partial<DocLayout>): Doc =>
  spaceAtTops ? doc : withTops(doc, 0, null)
