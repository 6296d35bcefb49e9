// Headings, and titles of contents, that begin a page: there they stand without the space above them that their style
// gives, but in documents of other word processors. These know no such rule, so files say it of each.
import type { DocLayout } from '../pageLayout/model'
import type { NodeJson } from '../schema/json'

const beginsPage = ({ attrs }: NodeJson, before: NodeJson | undefined): boolean =>
  !before ||
  Boolean(attrs?.pageBreakBefore) ||
  before.type === 'pageBreak' ||
  (before.type === 'sectionBreak' && before.attrs?.kind !== 'continuous')

/** Those whose space above is that. */
const headingsAtTops = ({ content = [] }: NodeJson, space: number | null): NodeJson[] =>
  content.filter(
    (node, i) =>
      node.type === 'heading' &&
      (node.attrs?.spaceBefore ?? null) === space &&
      beginsPage(node, content[i - 1]),
  )

/** For a file. */
export function withClosedTops<Doc extends NodeJson>(doc: Doc, { spaceAtTops }: Partial<DocLayout>): Doc {
  if (spaceAtTops) return doc
  const tops = new Set(headingsAtTops(doc, null))
  const isTop = (node: NodeJson, i: number) =>
    tops.has(node) || (node.type === 'tableOfContents' && beginsPage(node, doc.content?.[i - 1]))
  const closed = (node: NodeJson) => ({ ...node, attrs: { ...node.attrs, spaceBefore: 0 } })
  return { ...doc, content: doc.content?.map((node, i) => (isTop(node, i) ? closed(node) : node)) }
}

/** The same in place, for what the file that is being written into had. */
export function closeTops(doc: NodeJson, { spaceAtTops }: Partial<DocLayout>): void {
  if (spaceAtTops) return
  for (const heading of headingsAtTops(doc, null)) heading.attrs = { ...heading.attrs, spaceBefore: 0 }
}

/** Of a document that is being read from such a file: its headings may come to stand further down. */
export function openTops(doc: NodeJson): void {
  for (const heading of headingsAtTops(doc, 0)) heading.attrs = { ...heading.attrs, spaceBefore: null }
}
