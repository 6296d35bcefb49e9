// What a cell says.
import type { Node as PmNode } from '@tiptap/pm/model'

/** The text of each block directly inside the cell, one a line. */
export function cellText(cell: PmNode): string {
  const lines: string[] = []
  cell.forEach(block => void lines.push(block.textContent))
  return lines.join('\n')
}
