// The outline of a document: its top-level blocks with their levels, and the sections under its headings.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { Selection } from '@tiptap/pm/state'
import { highlighted } from '../../../lib/selectedParagraphs'
import { isDeleted, liveText, readBlockRevision } from '../../schema'

/** The views of a document by mode. */
export const VIEW_NAMES = {
  print: 'تخطيط الطباعة',
  read: 'وضع القراءة',
  web: 'تخطيط ويب',
  outline: 'مخطط تفصيلي',
  draft: 'مسودة',
} as const
export type ViewMode = keyof typeof VIEW_NAMES

export const BODY_TEXT = 0
export const DEEPEST_LEVEL = 6

export interface TopBlock {
  node: PmNode
  pos: number
  level: number // 1 to 6 for headings, 0 for body text
  index: number
}

export interface Heading {
  pos: number
  level: number
  text: string
  end: number // where its section ends
}

export function levelOf(node: PmNode): number {
  if (node.type.name !== 'heading') return BODY_TEXT
  const level = Number(node.attrs.level ?? Number.NaN)
  return Number.isNaN(level) ? 1 : level
}

export function topBlocks(doc: PmNode): TopBlock[] {
  const blocks: TopBlock[] = []
  doc.forEach((node, pos, index) => {
    blocks.push({ node, pos, level: levelOf(node), index })
  })
  return blocks
}

/** Index past the last block of the section that starts at a block. Body text is a section of its own. */
export function sectionEnd(blocks: readonly TopBlock[], index: number): number {
  const { level } = blocks[index]
  if (level === BODY_TEXT) return index + 1
  let end = index + 1
  while (end < blocks.length && (blocks[end].level === BODY_TEXT || blocks[end].level > level)) end++
  return end
}

/** Where a block starts; past the last one, the end of the document. */
export function startOf(doc: PmNode, blocks: readonly TopBlock[], index: number): number {
  return blocks[index]?.pos ?? doc.content.size
}

/** Without those that are struck out whole. */
export function headingsOf(doc: PmNode): Heading[] {
  const blocks = topBlocks(doc)
  const isStruck = (node: PmNode) =>
    readBlockRevision(node.attrs.trackBlock)?.kind === 'del' && node.children.every(isDeleted)
  return blocks
    .filter(({ level, node }) => level !== BODY_TEXT && !isStruck(node))
    .map(({ pos, level, node, index }) => ({
      pos,
      level,
      text: liveText(node),
      end: startOf(doc, blocks, sectionEnd(blocks, index)),
    }))
}

/** The blocks that a selection touches. */
export function selectedBlocks(blocks: readonly TopBlock[], selection: Selection): TopBlock[] {
  const { from, to } = highlighted(selection)
  return blocks.filter(({ node, pos }) => pos + node.nodeSize > from && pos < to)
}
