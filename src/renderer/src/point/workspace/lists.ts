// All that the editor is made of. A tool joins with a folder in ../tools and its lines here.

import { HOME_TAB, joinGroups, type Lists, VIEW_TAB } from '../commands'
import { automationSlice } from '../tools/automation'
import { CANVAS_KEYS, FIRST_LETTER, MasterAreas, TEXT_OPENER, TYPING_KEYS, WorkColumn } from '../tools/canvas'
import { clipboardCommands } from '../tools/clipboard'
import {
  CommentsButton,
  CommentsItem,
  CommentsMarker,
  CommentsPane,
  commentCommands,
  InsertCommentGroup,
} from '../tools/comments'
import {
  CustomizeGroup,
  DesignSlidesGroup,
  designCommands,
  ThemesGroup,
  VariantsGroup,
} from '../tools/design'
import { DesignerGroup, DesignerPane } from '../tools/designer'
import { DRAW_TAB, drawCommands, INK_LAYERS, INK_TOOL } from '../tools/draw'
import { EDITING_KEYS, editingCommands } from '../tools/editing'
import {
  FileGroup,
  fileCommands,
  NATIVE_FORMAT,
  OPEN_KEY,
  PPSX_FORMAT,
  PPTX_FORMAT,
  SAVE_AS_KEY,
  SAVE_KEY,
  SaveAsShowButton,
  ShareMenu,
} from '../tools/file'
import { CLOSE_FIND_KEY, FIND_KEYS, FindBar, FindButtons, findCommands, searchDeck } from '../tools/find'
import { HELP_KEY, HELP_PANES, HELP_TAB, helpCommands } from '../tools/help'
import { HOME_GROUPS } from '../tools/home'
import {
  InsertSlidesGroup,
  InsertTextGroup,
  insertCommands,
  LINK_KEY,
  LinksGroup,
  SymbolsGroup,
} from '../tools/insert'
import { MACRO_KEYS, MacrosGroup, macroCommands, RecordingItem } from '../tools/macros'
import { MASTER_TAB, masterCommands } from '../tools/master'
import {
  CameraGroup,
  DRAWING_OPENER,
  IllustrationsGroup,
  MediaGroup,
  mediaCommands,
  PicturesGroup,
  RecordingBar,
} from '../tools/media'
import {
  ANIMATION_PAINTER,
  ANIMATIONS_RIBBON_TAB,
  AnimationPane,
  animationCommands,
  OrderBadges,
  PREVIEW,
  TRANSITIONS_RIBBON_TAB,
  transitionCommands,
} from '../tools/motion'
import { OutlinePane } from '../tools/outline'
import { FORMAT_PAINTER, painterCommands } from '../tools/painter'
import {
  HANDOUT_TAB,
  HandoutMasterView,
  NOTES_MASTER_TAB,
  NotesMasterView,
  NotesPageView,
  paperCommands,
} from '../tools/paper'
import { PDF_FORMAT, PRINT_KEY, PrintButton, printCommands, printSlice } from '../tools/print'
import { PointQuickAccess } from '../tools/quickAccess'
import {
  AccessItem,
  AccessPane,
  ChangesPane,
  REVIEW_KEYS,
  REVIEW_TAB,
  reviewCommands,
  ThesaurusPane,
  TranslatePane,
  warmSpelling,
} from '../tools/review'
import {
  SelectionPane,
  SelectionPaneButton,
  SelectionPaneItem,
  SelectionPaneSection,
} from '../tools/selection'
import { shapeCommands } from '../tools/shapes'
import {
  RECORD_TAB,
  ReadingViewButton,
  SHOW_KEYS,
  ShowItem,
  ShowOverlay,
  SLIDE_SHOW_TAB,
  showCommands,
  showSlice,
} from '../tools/show'
import { MasterList, SLIDE_LIST_KEYS, SlideList, SlideSorter } from '../tools/slideList'
import { NEW_SLIDE_KEY, slideCommands } from '../tools/slides'
import { NotesItem, PlaceItem, TitleItem, ViewsItem, ZoomItem } from '../tools/status'
import { TABLE_RIBBON_TAB, TablesGroup, tableCommands } from '../tools/table'
import { BOLD_KEY, fontCommands, LETTER_KEYS, paragraphCommands } from '../tools/text'
import { ExportVideoButton, VideoProgress, videoCommands } from '../tools/video'
import { BackToColorGroup, COLOR_TABS, MOVE_SPLIT_KEYS, VIEW_GROUPS, viewCommands } from '../tools/view'

/**
 * Three of these formats come from the file tool and the PDF one from the print tool. The constant
 * is not exported and reaches the editor through `saveFormats` at the end of `LISTS`, so a new
 * format has to be added to this array as well as defined in its tool.
 */
const POINT_SAVE_FORMATS = [PPTX_FORMAT, NATIVE_FORMAT, PPSX_FORMAT, PDF_FORMAT]

/**
 * A Controller is built with this object. `useWindowKeys` splits `windowKeys` by their `exclusive`
 * mark and runs the marked ones in the capture phase, so the order written here counts only within
 * each half. In `panes` the help panes are spread first, so a pane named below them wins if a key
 * occurs twice. The handout and notes master views take their labels from their ribbon tabs, which
 * keeps the two in step. The gray and black-and-white tabs share one group, and each is shown only
 * while `cmd.colorMode` has its value.
 */
export const LISTS: Lists = {
  commands: joinGroups([
    editingCommands,
    slideCommands,
    clipboardCommands,
    painterCommands,
    fontCommands,
    paragraphCommands,
    shapeCommands,
    insertCommands,
    mediaCommands,
    tableCommands,
    drawCommands,
    masterCommands,
    designCommands,
    showCommands,
    viewCommands,
    fileCommands,
    transitionCommands,
    animationCommands,
    videoCommands,
    paperCommands,
    printCommands,
    macroCommands,
    helpCommands,
    findCommands,
    reviewCommands,
    commentCommands,
  ]),
  slices: [automationSlice, showSlice, printSlice, warmSpelling],

  tabs: [
    { label: 'ملف', groups: [FileGroup] },
    { label: HOME_TAB, groups: HOME_GROUPS },
    {
      label: 'إدراج',
      groups: [
        InsertSlidesGroup,
        TablesGroup,
        PicturesGroup,
        CameraGroup,
        IllustrationsGroup,
        LinksGroup,
        InsertCommentGroup,
        InsertTextGroup,
        SymbolsGroup,
        MediaGroup,
      ],
    },
    DRAW_TAB,
    {
      label: 'تصميم',
      groups: [ThemesGroup, VariantsGroup, CustomizeGroup, DesignSlidesGroup, DesignerGroup],
    },
    TRANSITIONS_RIBBON_TAB,
    ANIMATIONS_RIBBON_TAB,
    SLIDE_SHOW_TAB,
    RECORD_TAB,
    REVIEW_TAB,
    { label: VIEW_TAB, groups: [...VIEW_GROUPS, MacrosGroup] },
    HELP_TAB,
    MASTER_TAB,
    HANDOUT_TAB,
    NOTES_MASTER_TAB,
    { label: COLOR_TABS.gray, shown: cmd => cmd.colorMode === 'gray', groups: [BackToColorGroup] },
    { label: COLOR_TABS.bw, shown: cmd => cmd.colorMode === 'bw', groups: [BackToColorGroup] },
    TABLE_RIBBON_TAB,
  ],
  stripEnd: [CommentsButton, ShareMenu],
  search: searchDeck,
  slots: {
    titleBar: [PointQuickAccess],
    aboveCanvas: [FindBar],
    'home.editing': [FindButtons],
    'home.select': [SelectionPaneItem],
    arrange: [SelectionPaneSection],
    'file.output': [PrintButton],
    'record.export': [SaveAsShowButton, ExportVideoButton],
    'view.views': [ReadingViewButton],
    'view.show': [SelectionPaneButton],
  },

  views: [
    { id: 'normal', label: 'عادي', icon: 'slide', inStatusBar: true, parts: [SlideList, WorkColumn] },
    { id: 'outline', label: 'طريقة عرض المخطط التفصيلي', icon: 'outline', parts: [OutlinePane, WorkColumn] },
    { id: 'sorter', label: 'فارز الشرائح', icon: 'apps', inStatusBar: true, parts: [SlideSorter] },
    { id: 'notesPage', label: 'صفحة الملاحظات', icon: 'notes', parts: [SlideList, NotesPageView] },
    {
      id: 'master',
      label: 'الشريحة الرئيسية',
      icon: 'master',
      master: true,
      parts: [MasterList, WorkColumn],
    },
    { id: 'handout', label: HANDOUT_TAB.label, icon: 'many-pages', master: true, parts: [HandoutMasterView] },
    {
      id: 'notesMaster',
      label: NOTES_MASTER_TAB.label,
      icon: 'file-text',
      master: true,
      parts: [NotesMasterView],
    },
  ],
  statusItems: [
    PlaceItem,
    AccessItem,
    TitleItem,
    RecordingItem,
    NotesItem,
    CommentsItem,
    ViewsItem,
    ShowItem,
    ZoomItem,
  ],
  panes: {
    ...HELP_PANES,
    comments: CommentsPane,
    access: AccessPane,
    thesaurus: ThesaurusPane,
    translate: TranslatePane,
    changes: ChangesPane,
    animations: AnimationPane,
    designer: DesignerPane,
    selection: SelectionPane,
  },
  overlays: [ShowOverlay, RecordingBar, VideoProgress],

  layersUnderFrames: [MasterAreas],
  layersOverFrames: [OrderBadges, CommentsMarker, ...INK_LAYERS],
  standIns: [PREVIEW],
  armedTools: [FORMAT_PAINTER, ANIMATION_PAINTER, INK_TOOL],
  openers: [DRAWING_OPENER, TEXT_OPENER],

  canvasKeys: [...TYPING_KEYS, ...LETTER_KEYS, CLOSE_FIND_KEY, ...CANVAS_KEYS],
  slideListKeys: [...SLIDE_LIST_KEYS, FIRST_LETTER],
  windowKeys: [
    ...SHOW_KEYS,
    MOVE_SPLIT_KEYS,
    MACRO_KEYS,
    BOLD_KEY,
    HELP_KEY,
    OPEN_KEY,
    SAVE_KEY,
    SAVE_AS_KEY,
    PRINT_KEY,
    LINK_KEY,
    ...FIND_KEYS,
    ...REVIEW_KEYS,
    NEW_SLIDE_KEY,
    ...EDITING_KEYS,
  ],

  saveFormats: POINT_SAVE_FORMATS,
}
