// Revisions as they stand in the document: their marks, the block attribute and their authors' colours.
import { Extension, Mark, mergeAttributes } from '@tiptap/core'
import { Fragment, type Node as PmNode } from '@tiptap/pm/model'
import { attributes, fixedText } from './html'
import type { MarkJson } from './json'

export const REVISION_MARKS = ['insertion', 'deletion', 'formatChange'] as const
/** The marks of character look that a change of formatting records. */
export const FORMAT_MARKS: readonly string[] = [
  'bold',
  'italic',
  'underline',
  'strike',
  'textStyle',
  'highlight',
  'subscript',
  'superscript',
  'code',
]

/** The look that text had before its tracked change. */
export function formerMarks(before: string): MarkJson[] {
  try {
    const marks = JSON.parse(before)
    return Array.isArray(marks) ? marks.filter(mark => FORMAT_MARKS.includes(mark?.type)) : []
  } catch {
    return [] // damaged: the plain look
  }
}
/** Blocks that hold nothing: every one of them is revised whole. */
const LEAF_BLOCKS = ['horizontalRule', 'pageBreak', 'sectionBreak', 'columnBreak', 'tableOfContents']
/** Blocks with a revision of their own. All others come and go with what stands in them. */
export const TRACKED_BLOCKS: readonly string[] = [
  'paragraph',
  'heading',
  'codeBlock',
  'tableRow',
  ...LEAF_BLOCKS,
]

export interface BlockRevision {
  kind: 'ins' | 'del'
  author: string
  date: string
}

const PALETTE = ['#b3261e', '#1565c0', '#2e7d32', '#8e24aa', '#c75b00', '#00838f', '#ad1457', '#5d4037']

export function authorColor(name: string): string {
  let hash = 0
  for (const letter of name) hash = (Math.imul(hash, 31) + letter.codePointAt(0)!) >>> 0
  return PALETTE[hash % 8]
}

/** The revision in a `trackBlock` attribute; whatever does not read as one counts as none. */
export function readBlockRevision(value: unknown): BlockRevision | null {
  if (typeof value !== 'string' || !value) return null
  try {
    const { kind, author, date } = JSON.parse(value) ?? {}
    if (kind !== 'ins' && kind !== 'del') return null
    return {
      kind,
      author: typeof author === 'string' ? author : '',
      date: typeof date === 'string' ? date : '',
    }
  } catch {
    return null // older or damaged text
  }
}

/**
 * Whether one person inserted, or deleted, everything in a node, with its own revision. So it is with boxes, whose revision is
 * that of what stands in them.
 */
export function isRevisedWhole(node: PmNode, { kind, author }: Omit<BlockRevision, 'date'>): boolean {
  if (node.isInline) {
    const name = kind === 'ins' ? 'insertion' : 'deletion'
    return node.marks.some(({ type, attrs }) => type.name === name && attrs.author === author)
  }
  if ('trackBlock' in node.attrs) {
    const revision = readBlockRevision(node.attrs.trackBlock)
    if (revision?.kind !== kind || revision.author !== author) return false
  }
  return node.children.every(child => isRevisedWhole(child, { kind, author }))
}

/**
 * Whether a paragraph mark goes and stays with the block after it: lines that an inserted table parts, or that were deleted
 * together with a break between them, can only be joined once nothing stands there.
 */
export function belongsToNext(mark: BlockRevision, next: PmNode | null): boolean {
  return !!next && (next.isLeaf || !!next.type.spec.isolating) && isRevisedWhole(next, mark)
}

/** Who has struck out a piece of text; undefined where it stands. */
export const struckBy = (inline: PmNode): string | undefined =>
  inline.marks.find(({ type }) => type.name === 'deletion')?.attrs.author

export const isDeleted = (inline: PmNode): boolean =>
  inline.marks.some(({ type }) => type.name === 'deletion')

/** What a block says without its tracked deletions: a price changed from 10 to 20 must not read 1020. */
export function liveText(block: PmNode): string {
  let text = ''
  block.descendants(node => {
    if (node.isLeaf && !isDeleted(node)) text += node.textContent
  })
  return text
}

/** What is copied or pasted brings no revisions along: what was deleted stays away, the rest is plain. */
export function withoutRevisions(content: Fragment): Fragment {
  const kept: PmNode[] = []
  content.forEach(node => {
    if (isDeleted(node)) return
    const revision = readBlockRevision(node.attrs.trackBlock)
    if (revision?.kind === 'del' && !node.isTextblock) return
    const attrs =
      revision || node.attrs.formerLook ? { ...node.attrs, trackBlock: null, formerLook: null } : node.attrs
    const marks = node.marks.filter(({ type }) => !(REVISION_MARKS as readonly string[]).includes(type.name))
    kept.push(node.isText ? node.mark(marks) : node.type.create(attrs, withoutRevisions(node.content), marks))
  })
  return Fragment.fromArray(kept)
}

const revisionMark = (name: string, className: string, more = {}, priority?: number) =>
  Mark.create({
    name,
    priority,
    inclusive: false,
    addAttributes: () =>
      attributes({ author: fixedText('data-author'), date: fixedText('data-date'), ...more }),
    parseHTML: () => [{ tag: `span.${className}` }],
    renderHTML: ({ mark, HTMLAttributes }) => [
      'span',
      mergeAttributes(HTMLAttributes, {
        class: className,
        style: `--rev: ${authorColor(String(mark.attrs.author))}`,
      }),
      0,
    ],
  })

export const Insertion = revisionMark('insertion', 'rev-ins')
export const Deletion = revisionMark('deletion', 'rev-del')
/** Its element stands around those of the new look, so that the original view can show the old one in their place. */
export const FormatChange = revisionMark(
  'formatChange',
  'rev-format',
  { before: fixedText('data-before', '[]') },
  500, // after links, before all looks
)

/** How a block shows its own revision in HTML. */
export function revisionAttributes(trackBlock: unknown): Record<string, string> {
  const revision = readBlockRevision(trackBlock)
  if (!revision) return {}
  return {
    'data-track-block': String(trackBlock),
    'data-track': revision.kind,
    style: `--rev: ${authorColor(revision.author)}`,
  }
}

/** Revisions of paragraph marks, rows, rules, breaks and the like. */
export const BlockRevisions = Extension.create({
  name: 'blockRevisions',
  addGlobalAttributes: () => [
    {
      types: [...TRACKED_BLOCKS],
      attributes: {
        trackBlock: {
          default: null,
          parseHTML: element => element.getAttribute('data-track-block'),
          renderHTML: attrs => revisionAttributes(attrs.trackBlock),
        },
      },
    },
  ],
})
