// What a cell says.
import type { Node as PmNode } from '@tiptap/pm/model'

export const isDeleted = (inline: PmNode): boolean =>
  inline.marks.some(({ type }) => type.name === 'deletion')

/** The same without tracked deletions: a price changed from 10 to 20 must not read 1020. */
export function liveText(cell: PmNode): string {
  const lines = cell.children.map(block => {
    let line = ''
    block.descendants(node => {
      if (node.isLeaf && !isDeleted(node)) line += node.textContent
    })
    return line
  })
  return lines.join('\n')
}
