// The parts that have a place of their own in the editing screen: ribbon, ruler, find bar, context menu and drawing dialogs.
// Apart from `./lists`, because these parts read the lists.

import type { ScreenPlaces } from '../actions/parts'
import { FindBar } from '../tools/find/FindBar'
import { DrawingDialogs } from '../tools/insert/DrawingDialogs'
import { ContextMenu } from '../tools/menu/ContextMenu'
import { Ruler } from '../tools/ruler/Ruler'
import { Ribbon } from './Ribbon'

export const PLACES: ScreenPlaces = { Ribbon, Ruler, FindBar, ContextMenu, DrawingDialogs }
