// What a cell says.
import type { Node as PmNode } from '@tiptap/pm/model'

/** The text of each block directly inside the cell, one a line. */
export function cellText(cell: PmNode): string {
  const lines: string[] = []
  cell.forEach(block => void lines.push(block.textContent))
  return lines.join('\n')
}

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
