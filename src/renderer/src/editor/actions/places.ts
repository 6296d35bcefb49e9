// The parts that have a place of their own in the editing screen: ribbon, ruler, find bar and context menu.
// Apart from `./lists`, because these parts read the lists.

import type { ScreenPlaces } from './parts'

export const PLACES: ScreenPlaces = {}
