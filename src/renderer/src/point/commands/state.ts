// What the editor shows and what is open in it. The state of single tools stands in their slices.

import { recordOf } from '../../../../common/cleaning'
import { readPreference, writePreference } from '../../lib/preferences'
import type { Direction } from '../model'
import { cleanGrid, type GridPrefs } from '../stage/snapping'
import type { ChangeMarks } from './changeMarks'
import type { DialogEntry, DialogFamily } from './lists'

export type ViewId = 'normal' | 'outline' | 'sorter' | 'notesPage' | 'master' | 'handout' | 'notesMaster'
export type ColorMode = 'color' | 'gray' | 'bw'

export const CANVAS_VIEWS: readonly ViewId[] = ['normal', 'outline', 'master']

export const HOME_TAB = 'الصفحة الرئيسية'
export const VIEW_TAB = 'عرض'

export interface OpenDialog {
  key: number
  entry: DialogEntry<unknown>
  data: unknown
}

export interface EditorState {
  /** In the Slide Master view: the slide to go back to. */
  currentId: string
  selected: readonly string[]
  editingId: string | null
  /** The box opens with all its text selected. */
  selectAll: boolean
  /** It counts only for the table `el`. */
  tableCell: { el: string; row: number; col: number } | null
  view: ViewId
  tab: string
  /** Shown again when a contextual tab goes. */
  tabBefore: string
  panel: string | null
  dialogs: Partial<Record<DialogFamily, OpenDialog>>
  /** Null: the slide fits the window, at `fitWidth` px. */
  zoom: number | null
  fitWidth: number
  colorMode: ColorMode
  viewDir: Direction
  grid: GridPrefs
  inkHidden: boolean
  notesOpen: boolean
  notesHeight: number
  listWidth: number
  movingSplit: boolean
  /** The slides that begin folded sections. */
  folded: ReadonlySet<string>
  changed: ChangeMarks
}

const GRID = 'slidmere.grid'
const VIEW_DIR = 'slidmere.viewDir'

/** What is absent or unreadable counts as empty. */
export function readRecord(key: string): Record<string, unknown> {
  try {
    return recordOf(JSON.parse(readPreference(key) ?? '{}')) ?? {}
  } catch {
    return {}
  }
}

export const storeGrid = (grid: GridPrefs) => writePreference(GRID, JSON.stringify(grid))
export const storeViewDir = (dir: Direction) => writePreference(VIEW_DIR, dir)

export function firstState(currentId: string, dir: Direction, changed: ChangeMarks): EditorState {
  const viewDir = readPreference(VIEW_DIR)
  return {
    currentId,
    selected: [],
    editingId: null,
    selectAll: false,
    tableCell: null,
    view: 'normal',
    tab: HOME_TAB,
    tabBefore: HOME_TAB,
    panel: null,
    dialogs: {},
    zoom: null,
    fitWidth: 900,
    colorMode: 'color',
    viewDir: viewDir === 'rtl' || viewDir === 'ltr' ? viewDir : dir,
    grid: cleanGrid(readRecord(GRID)),
    inkHidden: false,
    notesOpen: true,
    notesHeight: 92,
    listWidth: 230,
    movingSplit: false,
    folded: new Set(),
    changed,
  }
}
