// Notes, citations, sequence numbers, hidden entries and the leader tabs of generated tables.
import { mergeAttributes, Node } from '@tiptap/core'
import { trWith } from '../../i18n'
import { attributes, fixedText, flag, number, text } from './html'
import { partOfText } from './partOfText'
import { plainText } from './plainText'

export const NoteRef = Node.create({
  name: 'noteRef',
  ...partOfText,
  addAttributes: () =>
    attributes({
      id: fixedText('data-note-ref'),
      kind: fixedText('data-kind', 'footnote'),
      content: fixedText('data-content'), // JSON text of a document of its own
    }),
  // Before the superscript mark, which reads every other `sup`.
  parseHTML: () => [{ tag: 'sup[data-note-ref]', priority: 60 }],
  // No hole for content is given, so the `sup` is written empty and the note's text travels in its
  // attributes alone.
  renderHTML: ({ HTMLAttributes }) => ['sup', mergeAttributes(HTMLAttributes, { class: 'note-ref' })],
})

/**
 * Spells out the inline atom settings itself instead of spreading `partOfText`. `plainText` has no
 * entry for this type, so there it reads as an empty string.
 */
export const Citation = Node.create({
  name: 'citation',
  group: 'inline',
  inline: true,
  atom: true,
  addAttributes: () =>
    attributes({
      tag: fixedText('data-citation'),
      pages: text('data-pages', ''),
      noAuthor: flag('data-no-author'),
      noYear: flag('data-no-year'),
      others: text('data-others', ''), // works that a field of a Word file names with it, in its codes
      lead: text('data-lead', ''), // the blank that other programs put into the field, before its words
    }),
  parseHTML: () => [{ tag: 'span[data-citation]' }],
  renderHTML: ({ HTMLAttributes }) => ['span', mergeAttributes(HTMLAttributes, { class: 'citation' })],
})

export const SeqField = Node.create({
  name: 'seqField',
  ...partOfText,
  addAttributes: () =>
    attributes({
      label: fixedText('data-seq'),
      format: fixedText('data-format', 'decimal'),
      perHeading: number('data-per-heading'), // counts anew below each heading down to this level
    }),
  // Matches on the attribute that `label` is kept in, so no separate marker is needed, unlike for
  // `IndexEntry`.
  parseHTML: () => [{ tag: 'span[data-seq]' }],
  renderHTML: ({ HTMLAttributes }) => ['span', mergeAttributes(HTMLAttributes, { class: 'seq-field' })],
})

export const IndexEntry = Node.create({
  name: 'indexEntry',
  ...partOfText,
  addAttributes: () =>
    attributes({
      main: text('data-main', ''),
      sub: text('data-sub', ''),
      see: text('data-see', ''),
      bold: flag('data-bold'),
      italic: flag('data-italic'),
    }),
  parseHTML: () => [{ tag: 'span[data-index-entry]' }],
  // The constant `data-index-entry` is what the parse rule looks for. None of the attributes above
  // carries it, so without it a written entry would not be read back as one. The title names the
  // main term only.
  renderHTML: ({ node, HTMLAttributes }) => [
    'span',
    mergeAttributes(HTMLAttributes, {
      'data-index-entry': 'true',
      class: 'hidden-mark',
      title: trWith('فهرس: {0}', node.attrs.main),
    }),
  ],
})

export const AuthorityEntry = Node.create({
  name: 'authorityEntry',
  ...partOfText,
  addAttributes: () => ({
    ...attributes({ long: text('data-long', ''), short: text('data-short', '') }),
    category: {
      default: 1,
      // A missing attribute gives `Number(null)`, which is 0, and a word gives NaN; both fall back
      // to 1, and so does a written "0". A "3" is read as 3.
      parseHTML: element => Number(element.getAttribute('data-category')) || 1,
      renderHTML: attrs => ({ 'data-category': String(attrs.category) }),
    },
  }),
  parseHTML: () => [{ tag: 'span[data-authority]' }],
  // `data-authority` is again a fixed marker for the parse rule, and the title shows the short
  // form, not the long one.
  renderHTML: ({ node, HTMLAttributes }) => [
    'span',
    mergeAttributes(HTMLAttributes, {
      'data-authority': 'true',
      class: 'hidden-mark',
      title: trWith('مرجع: {0}', node.attrs.short),
    }),
  ],
})

/**
 * In text output this is a single tab character, which `plainText` returns for the type whatever
 * its leader is.
 */
export const LeaderTab = Node.create({
  name: 'leaderTab',
  ...partOfText,
  addAttributes: () => attributes({ leader: fixedText('data-leader', 'dot') }),
  parseHTML: () => [{ tag: 'span[data-leader]' }],
  // The leader also goes into the class, so `dot` gives `leader-tab dot`, but the parse rule goes
  // by `data-leader`.
  renderHTML: ({ node, HTMLAttributes }) => [
    'span',
    mergeAttributes(HTMLAttributes, { class: `leader-tab ${node.attrs.leader}` }),
  ],
  renderText: plainText,
})
