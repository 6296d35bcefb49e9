// What the text stands on in each view.

import type { ViewState } from './types'

/** Pages one under the other or side by side; the workspace's width; read mode's columns; the reader's one column. */
export type Surface = 'pages' | 'across' | 'plain' | 'columns' | 'column'

export function surfaceOf({ mode, immersive, across, read }: ViewState): Surface {
  if (mode === 'read') return read.layout === 'paper' ? 'across' : 'columns'
  if (immersive) return 'column'
  if (mode !== 'print') return 'plain'
  return across === 'vertical' ? 'pages' : 'across'
}

export const isPaged = (view: ViewState): boolean => ['pages', 'across'].includes(surfaceOf(view))

/** The view in which pages stand as on paper. */
export const PRINT_LAYOUT = {
  mode: 'print',
  across: 'vertical',
  immersive: false,
} as const satisfies Partial<ViewState>
