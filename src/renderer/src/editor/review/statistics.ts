// A document's figures: its counts of words and characters, and the score of its writing.
import type { Node as PmNode } from '@tiptap/pm/model'
import { cached } from '../../../../common/cached'
import type { TextRange } from '../positions'
import { isDeleted, type NodeJson } from '../schema'
import { countText, type TextCounts } from './proofingText'

const LINES = ['paragraph', 'heading']

/**
 * Pieces of one paragraph or heading join without a gap, so a word split by formatting stays
 * whole; children of other nodes join with a line break, so neighbouring paragraphs don't fuse.
 */
const textOf = ({ type, text, content = [] }: NodeJson): string =>
  type === 'hardBreak' ? ' ' : (text ?? content.map(textOf).join(LINES.includes(type) ? '' : '\n'))

function noteText({ attrs }: PmNode): string {
  try {
    return textOf(JSON.parse(attrs.content))
  } catch {
    return '' // an empty note holds no JSON
  }
}

export function countDocument(
  doc: PmNode,
  ranges: readonly TextRange[],
  withBoxesAndNotes: boolean,
): TextCounts & { paragraphs: number } {
  const lines: string[] = []
  const notes: string[] = []
  for (const { from, to } of ranges)
    doc.nodesBetween(from, to, (block, start) => {
      // The result tells nodesBetween whether to go down into the box; on false its paragraphs are
      // not counted.
      if (block.type.name === 'textBox') return withBoxesAndNotes
      if (!block.isTextblock) return true
      let line = ''
      block.forEach((node, offset) => {
        const pos = start + 1 + offset
        if (isDeleted(node)) return
        // Clips the text to the range: text at 10 with a range from 12 to 15 gives slice(2, 5).
        // Without the floor of zero, a negative index would count from the end.
        if (node.text) line += node.text.slice(Math.max(0, from - pos), Math.max(0, to - pos))
        else if (node.type.name === 'hardBreak') line += ' '
        else if (node.type.name === 'noteRef' && withBoxesAndNotes) notes.push(noteText(node))
      })
      lines.push(line)
      return false
    })
  // Notes add to the text counted but not to the paragraphs, and blank lines are no paragraphs
  // either.
  return {
    ...countText([...lines, ...notes].join('\n')),
    paragraphs: lines.filter(line => line.trim()).length,
  }
}

/**
 * A run such as "?!" ends one sentence and the point in 3.5 none, since white space or the block's
 * end must follow.
 */
const endsIn = cached(
  (block: PmNode) =>
    block.textBetween(0, block.content.size, '\n', ' ').match(/[.!?؟]+(?=\s|$)/g)?.length ?? 0,
)

export const countSentences = (doc: PmNode): number =>
  Math.max(
    1,
    doc.children.reduce((sum, block) => sum + endsIn(block), 0),
  )

/** One correction in 100 words costs four points, one refinement a quarter of that. */
export const writingScore = (words: number, corrections: number, refinements: number): number =>
  words ? Math.max(0, Math.round(100 - ((corrections + refinements / 4) / words) * 400)) : 100
