// What the pointer does on the pages while the Draw tab is shown.
import type { PenSpec } from '../../ink'

export type InkTool =
  { type: 'select' } | { type: 'eraser' } | { type: 'pen'; pen: PenSpec; toShape: boolean }
