// Blocks that stand for a break or a generated list: page, section and column breaks, the table of contents.
import { mergeAttributes, Node } from '@tiptap/core'
import type { Node as PmNode, ResolvedPos } from '@tiptap/pm/model'
import { tr } from '../../i18n'
import { attributes, fixedText, flag, text } from './html'

export const SECTION_LABELS: Record<string, string> = {
  nextPage: 'فاصل قسم (الصفحة التالية)',
  continuous: 'فاصل قسم (مستمر)',
  evenPage: 'فاصل قسم (صفحة زوجية)',
  oddPage: 'فاصل قسم (صفحة فردية)',
}

/** A document of its own begins below, as each letter of a merge: pages, notes, captions and lines count anew from there. */
const numbersAnew = flag('data-numbers-anew', 'true', null)

export const beginsDocument = ({ attrs }: { attrs?: Record<string, any> }): boolean =>
  Boolean(attrs?.numbersAnew)

export const PageBreak = Node.create({
  name: 'pageBreak',
  group: 'block',
  atom: true,
  addAttributes: () => attributes({ numbersAnew }),
  parseHTML: () => [{ tag: 'div[data-page-break]' }],
  renderHTML: ({ HTMLAttributes }) => [
    'div',
    mergeAttributes(HTMLAttributes, {
      'data-page-break': 'true',
      'data-label': tr('فاصل صفحات'),
      class: 'page-break-node',
    }),
  ],
})

export const SectionBreak = Node.create({
  name: 'sectionBreak',
  group: 'block',
  atom: true,
  addAttributes: () =>
    attributes({
      kind: fixedText('data-section-break', 'nextPage'),
      columns: text('data-columns'),
      // The name of the section's page setup in the file that the document came from.
      setup: text('data-setup'),
      numbersAnew,
    }),
  parseHTML: () => [{ tag: 'div[data-section-break]' }],
  renderHTML: ({ node, HTMLAttributes }) => [
    'div',
    mergeAttributes(HTMLAttributes, {
      'data-label': Object.hasOwn(SECTION_LABELS, node.attrs.kind) ? tr(SECTION_LABELS[node.attrs.kind]) : '',
      class: 'section-break-node',
    }),
  ],
})

export const ColumnBreak = Node.create({
  name: 'columnBreak',
  group: 'block',
  atom: true,
  parseHTML: () => [{ tag: 'div[data-column-break]' }],
  renderHTML: ({ HTMLAttributes }) => [
    'div',
    mergeAttributes(HTMLAttributes, {
      'data-column-break': 'true',
      'data-label': tr('فاصل عمود'),
      class: 'column-break-node',
    }),
  ],
})

const BREAKS = new Set(['pageBreak', 'sectionBreak', 'columnBreak'])

export const isBreak = ({ type }: PmNode): boolean => BREAKS.has(type.name)

export const endsPage = ({ type, attrs }: PmNode): boolean =>
  type.name === 'pageBreak' || (type.name === 'sectionBreak' && attrs.kind !== 'continuous')

/** Between two breaks with a page to themselves: no line stands there to write in. */
export function isOnEmptyPage($pos: ResolvedPos): boolean {
  if ($pos.depth) return false
  const { children } = $pos.parent
  const leadsToEnd = (blocks: readonly PmNode[]) => {
    const next = blocks.find(block => endsPage(block) || !isBreak(block))
    return next !== undefined && endsPage(next)
  }
  return leadsToEnd(children.slice($pos.index())) && leadsToEnd(children.slice(0, $pos.index()).toReversed())
}

const unlessFalse = (html: string) => (key: string) => ({
  default: true,
  parseHTML: (element: HTMLElement) => element.getAttribute(html) !== 'false',
  renderHTML: (attrs: Record<string, any>) => ({ [html]: String(attrs[key] !== false) }),
})

export const TableOfContents = Node.create({
  name: 'tableOfContents',
  group: 'block',
  atom: true,
  addAttributes: () => ({
    ...attributes({
      title: fixedText('data-title', 'جدول المحتويات'),
      showPages: unlessFalse('data-show-pages'),
      rightAlign: unlessFalse('data-right-align'),
      leader: fixedText('data-leader', 'dot'),
      // The lines of the first level, as files bring them.
      boldFirst: flag('data-bold-first'),
      comments: text('data-comments'), // `commentsOn`
    }),
    levels: {
      default: 3,
      parseHTML: element => Number(element.getAttribute('data-levels') ?? 3) || 3,
      renderHTML: attrs => ({ 'data-levels': String(attrs.levels) }),
    },
  }),
  parseHTML: () => [{ tag: 'div[data-toc]' }],
  renderHTML: ({ HTMLAttributes }) => [
    'div',
    mergeAttributes(HTMLAttributes, { 'data-toc': 'true', class: 'toc' }),
  ],
})
