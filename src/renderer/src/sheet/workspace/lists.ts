// Everything that the spreadsheet is made of. A tool joins with its lines here; their order is the order on screen, and
// of keys the first match wins. What each list takes is typed in `commands/entries.ts`.

import { endTabRun, type SheetLists } from '../commands'
import { ANALYSIS, AnalysisGroup, TOOL_DIALOG, TOOL_LIST } from '../tools/analysis'
import {
  AUDITING,
  AUDITING_BRIDGE,
  CircularStatus,
  dropArrowsOfOtherSheet,
  dropArrowsOnMove,
  ERROR_CHECKING_DIALOG,
  EVALUATE_DIALOG,
  traceArrows,
  WATCH_WINDOW,
  watchCircles,
} from '../tools/auditing'
import { BRIDGE_KEYS, publishBridge } from '../tools/bridge'
import { CELL_KEYS, CELLS, cellsMenu, SIZES } from '../tools/cells'
import { CHANGES, CHANGES_BRIDGE, CHANGES_PANE, ChangesGroup, logChanges } from '../tools/changes'
import { CHART_DIALOG, INSERT_CHART_DIALOG } from '../tools/charts'
import { ACCESSIBILITY_PANE, CHECKS, CheckGroups, PERFORMANCE_PANE, STATISTICS_DIALOG } from '../tools/checks'
import { CLIPBOARD, clipboardMenu, DUPLICATE_KEY, PASTE_VALUES_KEY } from '../tools/clipboard'
import {
  COMMENTS,
  COMMENTS_PANE,
  CommentsButton,
  followDrafts,
  followPins,
  NOTES,
  NotesOverlay,
  ThreadCount,
} from '../tools/comments'
import { CONDITIONAL_BRIDGE, CONDITIONAL_COMMANDS, RULE_DIALOG, RULES_MANAGER } from '../tools/conditional'
import { DataToolsGroup, SortFilterGroup } from '../tools/data'
import { DATA_FORM, DATA_FORM_DIALOG } from '../tools/dataForm'
import { ADVANCED_FILTER_DIALOG, CONSOLIDATE_DIALOG, DATA_TOOLS, FLASH_FILL_KEY } from '../tools/dataTools'
import { DISPLAY, DISPLAY_KEYS, SPLIT, ZoomControl } from '../tools/display'
import { DRAW, DRAW_KEY, DRAW_TAB, InkLayer, InkReplay } from '../tools/draw'
import {
  CellEditor,
  checkLength,
  ENTRY,
  ENTRY_KEYS,
  entryMenu,
  followMoves,
  followRecords,
  followSheets,
  keepDateOrder,
  keepKeyboardHome,
  keepTypedAhead,
  NoteBubble,
  referenceHighlights,
  tellOverruled,
} from '../tools/entry'
import { FILE_TAB } from '../tools/file'
import {
  FILE_KEYS,
  FILES,
  MARKUP_READERS,
  NATIVE_READER,
  NATIVE_WRITER,
  ODS_READER,
  OPEN_WRITERS,
  SAVE_TOOL,
  TEXT_READERS,
  TEXT_WRITERS,
  WEB_WRITER,
  XLSX_READERS,
  XLSX_WRITERS,
} from '../tools/files'
import {
  CLEAR_ALL_FILTERS,
  CUSTOM_FILTER,
  FILTER_BRIDGE,
  FILTER_KEY,
  FILTER_MENU,
  FILTER_MENU_KEY,
  FILTERS,
  filterButtons,
  filterByValueEntry,
} from '../tools/filter'
import { FIND, FIND_DIALOG, FIND_KEYS } from '../tools/find'
import { FORMAT_CELLS, FORMAT_CELLS_KEY, FORMAT_DIALOG, formatCellsEntry } from '../tools/formatCells'
import { FORMAT_KEYS, FORMATTING, watchPainter } from '../tools/formatting'
import { FORMULAS, FORMULAS_TAB } from '../tools/formulas'
import { GO_TO, GO_TO_DIALOG, GO_TO_KEYS, SPECIAL_DIALOG } from '../tools/goTo'
import { FEEDBACK_DIALOG, HELP, HELP_BRIDGE, HELP_KEY, HELP_PANES, HELP_TAB } from '../tools/help'
import { BORDERS, HOME_TAB } from '../tools/home'
import { INFO, INFO_PAGE, tellRestores } from '../tools/info'
import {
  CHARTS,
  cellPictureEntry,
  DRAWING_DIALOG,
  HEADER_FOOTER,
  ILLUSTRATIONS,
  IN_CELLS,
  INSERT_TAB,
  MODEL_DIALOG,
  PICTURES,
  SCREENSHOT_DIALOG,
  SYMBOL_DIALOG,
  sparklinesEntry,
} from '../tools/insert'
import { FUNCTION_DIALOG, INSERT_FUNCTION } from '../tools/insertFunction'
import { DATA_CARD, DataTypesGroup, LINKED_DATA } from '../tools/linkedData'
import {
  addStep,
  MACRO_KEYS,
  MACROS,
  MACROS_DIALOG,
  MacrosGroup,
  RECORD_ACTIONS,
  StopRecording,
} from '../tools/macros'
import { NAME_MANAGER, NAME_MANAGER_KEY, NAMES } from '../tools/names'
import { NAVIGATION_KEYS } from '../tools/navigation'
import {
  dropObjectSelection,
  OBJECT_KEYS,
  OBJECT_TAB,
  OBJECTS,
  SELECTED_OBJECT,
  SELECTION_PANE,
  SheetObjects,
} from '../tools/objects'
import {
  OUTLINE,
  OUTLINE_KEY,
  OutlineRibbonGroup,
  OutlineStrip,
  outlineLevels,
  SUBTOTAL_DIALOG,
} from '../tools/outline'
import { ARRANGE, PAGE_LAYOUT, PAGE_LAYOUT_TAB } from '../tools/pageLayout'
import { PAGE_SETUP_DIALOG } from '../tools/pageSetup'
import { breakPreview, PAGE_VIEWS, VIEW_MODES, WorkbookViewsGroup } from '../tools/pageView'
import { PASTE_DIALOG, PASTE_SPECIAL, PASTE_SPECIAL_KEY, pasteSpecialEntry } from '../tools/pasteSpecial'
import { CellPicker } from '../tools/picking'
import {
  INSERT_PIVOTS,
  PIVOT_DIALOG,
  PIVOT_TAB,
  PIVOT_TOOLS,
  RECOMMENDED_PIVOTS_DIALOG,
} from '../tools/pivot'
import { PDF_WRITER, PRINT, PRINT_KEY, PRINT_TOOL, watchPrinting } from '../tools/print'
import {
  LanguageGroup,
  PROOFING,
  ProofingGroup,
  SPELLING_DIALOG,
  SPELLING_KEY,
  THESAURUS_PANE,
  TRANSLATE_PANE,
} from '../tools/proofing'
import { EDIT_RANGES_DIALOG, PROTECT, PROTECT_DIALOG } from '../tools/protect'
import {
  GetDataGroup,
  QUERIES,
  QUERIES_PANE,
  QUERY_BRIDGE,
  QUERY_EDITOR,
  QueriesGroup,
  REFRESH_KEY,
  refreshOnOpen,
} from '../tools/queries'
import { PICTURE_BRIDGE, PICTURE_DATA } from '../tools/recognition'
import { ALL_INK, CommentsGroup, InkGroup, NotesGroup, ProtectGroup } from '../tools/review'
import { AUTOMATE_TAB, SCRIPT_EDITOR, SCRIPTS, SCRIPTS_LIST } from '../tools/scripts'
import { SERIES, SERIES_DIALOG } from '../tools/series'
import { SHEET_KEYS, SHEETS } from '../tools/sheets'
import {
  CUSTOM_VIEWS_DIALOG,
  followBase,
  SHEET_VIEW_OPTIONS,
  SHEET_VIEWS,
  SheetViewGroup,
  SheetViewStatus,
} from '../tools/sheetViews'
import { SOLVER_DIALOG } from '../tools/solver'
import { SORTING, sortMenu } from '../tools/sorting'
import { EditMode, ErrorHelp, FilteredCount, Statistics } from '../tools/status'
import { CELL_STYLE_COMMANDS } from '../tools/styles'
import { SLICER_CONTROLS, TABLE_KEY, TABLE_TAB, TABLES } from '../tools/tables'
import {
  checkEntry,
  closeDropdown,
  DROPDOWN_KEYS,
  VALIDATION,
  VALIDATION_DIALOG,
  ValidationOverlay,
} from '../tools/validation'
import {
  FOCUS_CELL,
  focusBands,
  leadPartner,
  SHOW,
  ShowGroup,
  WINDOWS,
  WindowGroup,
  watchWindows,
  ZoomGroup,
} from '../tools/view'
import { FORECAST_DIALOG, ForecastGroup, SCENARIO_MANAGER, WHAT_IF } from '../tools/whatIf'
import {
  CALCULATION,
  CALCULATION_KEYS,
  CalculateButton,
  followFonts,
  followTheme,
  HISTORY_KEYS,
  REDO_TOOL,
  UNDO_TOOL,
  WORKBOOK,
  watchStale,
} from '../tools/workbook'
import { followWindowKeys } from './windowKeys'

/**
 * Entries that are spread are arrays adding several items; the others add one each, and
 * SLICER_CONTROLS and PAGE_VIEWS are handed over whole. Among the keys, MACRO_KEYS stand first and
 * so win over every tool's own, while ENTRY_KEYS and NAVIGATION_KEYS stand last and get only what
 * nothing above has matched; a new key belongs above whatever it must override. Three tabs,
 * labelled Data, Review and View in Arabic, are put together here because their groups come from
 * several tools; the others arrive complete. HELP_PANES is an object, so its panes follow the
 * order of its properties.
 */
export const LISTS: SheetLists = {
  commands: [
    WORKBOOK,
    ENTRY,
    CLIPBOARD,
    FORMATTING,
    CELLS,
    SIZES,
    SORTING,
    SHEETS,
    DISPLAY,
    SPLIT,
    CALCULATION,
    FORMULAS,
    NAMES,
    AUDITING,
    FILES,
    INFO,
    BORDERS,
    FILTERS,
    CLEAR_ALL_FILTERS,
    FIND,
    INSERT_FUNCTION,
    GO_TO,
    PASTE_SPECIAL,
    SERIES,
    FORMAT_CELLS,
    CELL_STYLE_COMMANDS,
    CONDITIONAL_COMMANDS,
    PRINT,
    PAGE_LAYOUT,
    ARRANGE,
    OBJECTS,
    SELECTED_OBJECT,
    PICTURES,
    ILLUSTRATIONS,
    CHARTS,
    IN_CELLS,
    HEADER_FOOTER,
    VIEW_MODES,
    TABLES,
    VALIDATION,
    DATA_TOOLS,
    OUTLINE,
    INSERT_PIVOTS,
    PIVOT_TOOLS,
    DATA_FORM,
    DRAW,
    QUERIES,
    LINKED_DATA,
    ANALYSIS,
    WHAT_IF,
    PROOFING,
    CHECKS,
    CHANGES,
    PROTECT,
    ...COMMENTS,
    NOTES,
    ALL_INK,
    SHEET_VIEWS,
    SHOW,
    FOCUS_CELL,
    WINDOWS,
    MACROS,
    RECORD_ACTIONS,
    SCRIPTS,
    HELP,
  ],
  keys: [
    MACRO_KEYS,
    DRAW_KEY,
    ...OBJECT_KEYS,
    DUPLICATE_KEY,
    FILTER_MENU_KEY,
    ...DROPDOWN_KEYS,
    HELP_KEY,
    FLASH_FILL_KEY,
    OUTLINE_KEY,
    TABLE_KEY,
    FORMAT_CELLS_KEY,
    REFRESH_KEY,
    SPELLING_KEY,
    ...GO_TO_KEYS,
    PASTE_SPECIAL_KEY,
    PASTE_VALUES_KEY,
    FILTER_KEY,
    ...FIND_KEYS,
    ...CALCULATION_KEYS,
    NAME_MANAGER_KEY,
    ...HISTORY_KEYS,
    ...FILE_KEYS,
    PRINT_KEY,
    ...FORMAT_KEYS,
    ...CELL_KEYS,
    ...DISPLAY_KEYS,
    ...SHEET_KEYS,
    ...ENTRY_KEYS,
    ...NAVIGATION_KEYS,
  ],
  menu: [
    clipboardMenu,
    pasteSpecialEntry,
    formatCellsEntry,
    cellsMenu,
    sortMenu,
    filterByValueEntry,
    cellPictureEntry,
    sparklinesEntry,
    entryMenu,
  ],
  bridge: [
    BRIDGE_KEYS,
    FILTER_BRIDGE,
    CONDITIONAL_BRIDGE,
    QUERY_BRIDGE,
    PICTURE_BRIDGE,
    CHANGES_BRIDGE,
    AUDITING_BRIDGE,
    HELP_BRIDGE,
  ],
  tabs: [
    FILE_TAB,
    HOME_TAB,
    INSERT_TAB,
    DRAW_TAB,
    PAGE_LAYOUT_TAB,
    FORMULAS_TAB,
    {
      label: 'بيانات',
      groups: [
        GetDataGroup,
        QueriesGroup,
        DataTypesGroup,
        SortFilterGroup,
        DataToolsGroup,
        AnalysisGroup,
        ForecastGroup,
        OutlineRibbonGroup,
      ],
    },
    {
      label: 'مراجعة',
      groups: [
        ProofingGroup,
        CheckGroups,
        LanguageGroup,
        ChangesGroup,
        CommentsGroup,
        NotesGroup,
        ProtectGroup,
        InkGroup,
      ],
    },
    {
      label: 'عرض',
      groups: [SheetViewGroup, WorkbookViewsGroup, ShowGroup, ZoomGroup, WindowGroup, MacrosGroup],
    },
    AUTOMATE_TAB,
    HELP_TAB,
    TABLE_TAB,
    PIVOT_TAB,
    OBJECT_TAB,
  ],
  stripEnd: [CommentsButton],
  quickTools: [SAVE_TOOL, UNDO_TOOL, REDO_TOOL, PRINT_TOOL],
  statusStart: [EditMode, StopRecording, SheetViewStatus, CalculateButton, CircularStatus, FilteredCount],
  statusEnd: [Statistics, ErrorHelp, ZoomControl],
  dialogs: [
    MACROS_DIALOG,
    FILTER_MENU,
    CUSTOM_FILTER,
    FIND_DIALOG,
    FUNCTION_DIALOG,
    NAME_MANAGER,
    ERROR_CHECKING_DIALOG,
    EVALUATE_DIALOG,
    WATCH_WINDOW,
    GO_TO_DIALOG,
    SPECIAL_DIALOG,
    PASTE_DIALOG,
    SERIES_DIALOG,
    INSERT_CHART_DIALOG,
    CHART_DIALOG,
    FORMAT_DIALOG,
    RULE_DIALOG,
    RULES_MANAGER,
    INFO_PAGE,
    PAGE_SETUP_DIALOG,
    DRAWING_DIALOG,
    SCREENSHOT_DIALOG,
    MODEL_DIALOG,
    SYMBOL_DIALOG,
    QUERY_EDITOR,
    PICTURE_DATA,
    DATA_CARD,
    TOOL_LIST,
    TOOL_DIALOG,
    SOLVER_DIALOG,
    SCENARIO_MANAGER,
    FORECAST_DIALOG,
    VALIDATION_DIALOG,
    ADVANCED_FILTER_DIALOG,
    CONSOLIDATE_DIALOG,
    SUBTOTAL_DIALOG,
    PIVOT_DIALOG,
    RECOMMENDED_PIVOTS_DIALOG,
    DATA_FORM_DIALOG,
    SPELLING_DIALOG,
    STATISTICS_DIALOG,
    PROTECT_DIALOG,
    EDIT_RANGES_DIALOG,
    CUSTOM_VIEWS_DIALOG,
    SHEET_VIEW_OPTIONS,
    FEEDBACK_DIALOG,
  ],
  panes: [
    SCRIPTS_LIST,
    SCRIPT_EDITOR,
    COMMENTS_PANE,
    SELECTION_PANE,
    QUERIES_PANE,
    THESAURUS_PANE,
    TRANSLATE_PANE,
    PERFORMANCE_PANE,
    ACCESSIBILITY_PANE,
    CHANGES_PANE,
    ...Object.values(HELP_PANES),
  ],
  fixtures: [CellPicker],
  layers: [
    NotesOverlay,
    NoteBubble,
    SheetObjects,
    InkLayer,
    InkReplay,
    ValidationOverlay,
    OutlineStrip,
    ThreadCount,
    CellEditor,
  ],
  objectControls: SLICER_CONTROLS,
  views: PAGE_VIEWS,
  gridProps: [referenceHighlights, traceArrows, filterButtons, breakPreview, outlineLevels, focusBands],
  readers: [...XLSX_READERS, NATIVE_READER, ODS_READER, ...TEXT_READERS, ...MARKUP_READERS],
  writers: [...XLSX_WRITERS, NATIVE_WRITER, ...OPEN_WRITERS, ...TEXT_WRITERS, WEB_WRITER, PDF_WRITER],
  commitChecks: [checkLength, checkEntry],
  onOpen: [
    keepDateOrder,
    followTheme,
    followFonts,
    followMoves,
    followRecords,
    followSheets,
    tellOverruled,
    tellRestores,
    followPins,
    followDrafts,
    watchStale,
    watchCircles,
    dropArrowsOnMove,
    watchPainter,
    watchPrinting,
    keepTypedAhead,
    keepKeyboardHome,
    followWindowKeys,
    publishBridge,
    logChanges,
    refreshOnOpen,
    followBase,
    watchWindows,
  ],
  onStep: [addStep],
  onSelect: [endTabRun, dropObjectSelection, closeDropdown, dropArrowsOfOtherSheet],
  onScroll: [leadPartner],
}
