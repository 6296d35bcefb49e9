// Small markers whose text is worked out live: document fields, bookmarks and cross-references.
import { mergeAttributes, Node } from '@tiptap/core'
import type { Node as PmNode, ResolvedPos } from '@tiptap/pm/model'
import { attributes, fixedText } from './html'
import { partOfText } from './partOfText'

export const DocField = Node.create({
  name: 'docField',
  ...partOfText,
  addAttributes: () =>
    attributes({ kind: fixedText('data-doc-field', 'date'), format: fixedText('data-format', 'ar-long') }),
  parseHTML: () => [{ tag: 'span[data-doc-field]' }],
  renderHTML: ({ HTMLAttributes }) => ['span', mergeAttributes(HTMLAttributes, { class: 'doc-field' })],
})

/** Those that cross-references make: nobody sees them. */
export const isHiddenBookmark = (node: PmNode | null | undefined): boolean =>
  node?.type.name === 'bookmark' && String(node.attrs.name).startsWith('_Ref')

/** How far bookmarks reach from there on. Word sets one in front of whatever a cross-reference names. */
export function bookmarksAt({ parent, parentOffset }: ResolvedPos): number {
  let end = parentOffset
  while (parent.nodeAt(end)?.type.name === 'bookmark') end++
  return end - parentOffset
}

/**
 * Where a line is parted for a caret behind bookmarks that stand in front of its words: they go with these. The browser puts
 * the caret there.
 */
export function partingPlace({ doc, pos, parent, parentOffset }: ResolvedPos): number {
  const start = pos - parentOffset
  const size = bookmarksAt(doc.resolve(start))
  return parentOffset <= size && size < parent.content.size ? start : pos
}

export const Bookmark = Node.create({
  name: 'bookmark',
  ...partOfText,
  addAttributes: () => attributes({ name: fixedText('data-bookmark') }),
  parseHTML: () => [{ tag: 'span[data-bookmark]' }],
  renderHTML: ({ node, HTMLAttributes }) => [
    'span',
    mergeAttributes(HTMLAttributes, { class: 'bookmark-mark', title: String(node.attrs.name) }),
  ],
})

export const CrossRef = Node.create({
  name: 'crossRef',
  ...partOfText,
  addAttributes: () => attributes({ target: fixedText('data-ref'), show: fixedText('data-show', 'text') }),
  parseHTML: () => [{ tag: 'span[data-ref]' }],
  renderHTML: ({ HTMLAttributes }) => ['span', mergeAttributes(HTMLAttributes, { class: 'cross-ref' })],
})
