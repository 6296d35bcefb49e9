// Tables: their commands and tab, and the slicers and timelines that filter them.

import type { ObjectControl } from '../../commands'
import { Slicer } from './Slicer'
import { onColumn } from './SlicerFrame'
import { Timeline } from './Timeline'
import './tables.css'

export { TABLE_KEY, TABLES } from './commands'
export { TABLE_TAB } from './TableTab'

export const SLICER_CONTROLS: readonly ObjectControl[] = [
  { kind: 'slicer', View: onColumn(Slicer) },
  { kind: 'timeline', View: onColumn(Timeline) },
]
