// The styles that a PivotTable can have.

import type { CellStyle, Color } from '../model/records'

interface PivotLook {
  id: string
  label: string
  head: Color
  /**
   * Colours both the border under the header and the one above the grand total.
   */
  line: Color
  /**
   * When left out, the header style carries no text colour at all, as the spread in edgeStyles
   * then adds nothing.
   */
  text?: Color
}

export const PIVOT_LOOKS: readonly PivotLook[] = [
  { id: 'green', label: 'أخضر', head: '#dcf0e3', line: '#107c41' },
  { id: 'blue', label: 'أزرق', head: '#d9e1f2', line: '#2f5597' },
  { id: 'orange', label: 'برتقالي', head: '#fce4d6', line: '#c55a11' },
  { id: 'gray', label: 'رمادي', head: '#ededed', line: '#595959' },
  { id: 'dark', label: 'داكن', head: '#203864', line: '#203864', text: '#ffffff' },
  { id: 'none', label: 'بسيط', head: '#ffffff', line: '#7f7f7f' },
]

/**
 * A missing or unknown id falls back to the first look, so reordering the list changes the
 * default, and emptying it would break edgeStyles.
 */
export const lookOf = (id: string | undefined): PivotLook =>
  PIVOT_LOOKS.find(look => look.id === id) ?? PIVOT_LOOKS[0]

/** Of the first and the last line of the output. */
export function edgeStyles(id: string | undefined): { header: CellStyle; grand: CellStyle } {
  const { head, line, text } = lookOf(id)
  const border = { style: 'thin', color: line }
  return {
    header: { b: true, fill: head, ...(text && { color: text }), bb: border },
    grand: { b: true, bt: border },
  }
}
