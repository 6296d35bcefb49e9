// The parts that have a place of their own in the editing screen: ribbon, ruler, find bar and context menu.
// Apart from `./lists`, because these parts read the lists.

import { FindBar } from '../find/FindBar'
import { ContextMenu } from '../menu/ContextMenu'
import { Ribbon } from '../ribbon/Ribbon'
import { Ruler } from '../ruler/Ruler'
import type { ScreenPlaces } from './parts'

export const PLACES: ScreenPlaces = { Ribbon, Ruler, FindBar, ContextMenu }
