// Small markers whose text is worked out live: document fields, bookmarks and cross-references.
import { mergeAttributes, Node } from '@tiptap/core'
import { attributes, fixedText } from './html'

const inlineAtom = { group: 'inline', inline: true, atom: true }

export const DocField = Node.create({
  name: 'docField',
  ...inlineAtom,
  addAttributes: () =>
    attributes({ kind: fixedText('data-doc-field', 'date'), format: fixedText('data-format', 'ar-long') }),
  parseHTML: () => [{ tag: 'span[data-doc-field]' }],
  renderHTML: ({ HTMLAttributes }) => ['span', mergeAttributes(HTMLAttributes, { class: 'doc-field' })],
})

export const Bookmark = Node.create({
  name: 'bookmark',
  ...inlineAtom,
  addAttributes: () => attributes({ name: fixedText('data-bookmark') }),
  parseHTML: () => [{ tag: 'span[data-bookmark]' }],
  renderHTML: ({ node, HTMLAttributes }) => [
    'span',
    mergeAttributes(HTMLAttributes, { class: 'bookmark-mark', title: String(node.attrs.name) }),
  ],
})

export const CrossRef = Node.create({
  name: 'crossRef',
  ...inlineAtom,
  addAttributes: () => attributes({ target: fixedText('data-ref'), show: fixedText('data-show', 'text') }),
  parseHTML: () => [{ tag: 'span[data-ref]' }],
  renderHTML: ({ HTMLAttributes }) => ['span', mergeAttributes(HTMLAttributes, { class: 'cross-ref' })],
})
