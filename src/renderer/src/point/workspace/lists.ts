// All that the editor is made of. A tool joins with a folder in ../tools and its lines here.

import { HOME_TAB, joinGroups, type Lists, VIEW_TAB } from '../commands'
import { automationSlice } from '../tools/automation'
import { CANVAS_KEYS, MasterAreas, TEXT_OPENER, TYPING_KEYS, WorkColumn } from '../tools/canvas'
import { clipboardCommands } from '../tools/clipboard'
import {
  CustomizeGroup,
  DesignSlidesGroup,
  designCommands,
  ThemesGroup,
  VariantsGroup,
} from '../tools/design'
import { EDITING_KEYS, editingCommands } from '../tools/editing'
import {
  FileGroup,
  fileCommands,
  NATIVE_FORMAT,
  PPSX_FORMAT,
  PPTX_FORMAT,
  SAVE_KEY,
  SaveAsShowButton,
  ShareMenu,
} from '../tools/file'
import { HOME_GROUPS } from '../tools/home'
import {
  InsertSlidesGroup,
  InsertTextGroup,
  insertCommands,
  LINK_KEY,
  LinksGroup,
  SymbolsGroup,
} from '../tools/insert'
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
import { fontCommands, paragraphCommands } from '../tools/text'
import { ExportVideoButton, VideoProgress, videoCommands } from '../tools/video'
import { BackToColorGroup, COLOR_TABS, MOVE_SPLIT_KEYS, VIEW_GROUPS, viewCommands } from '../tools/view'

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
  ]),
  slices: [automationSlice, showSlice, printSlice],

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
        InsertTextGroup,
        SymbolsGroup,
        MediaGroup,
      ],
    },
    { label: 'تصميم', groups: [ThemesGroup, VariantsGroup, CustomizeGroup, DesignSlidesGroup] },
    TRANSITIONS_RIBBON_TAB,
    ANIMATIONS_RIBBON_TAB,
    SLIDE_SHOW_TAB,
    RECORD_TAB,
    { label: VIEW_TAB, groups: VIEW_GROUPS },
    MASTER_TAB,
    HANDOUT_TAB,
    NOTES_MASTER_TAB,
    { label: COLOR_TABS.gray, shown: cmd => cmd.colorMode === 'gray', groups: [BackToColorGroup] },
    { label: COLOR_TABS.bw, shown: cmd => cmd.colorMode === 'bw', groups: [BackToColorGroup] },
    TABLE_RIBBON_TAB,
  ],
  stripEnd: [ShareMenu],
  slots: {
    'file.output': [PrintButton],
    'record.export': [SaveAsShowButton, ExportVideoButton],
    'view.views': [ReadingViewButton],
  },

  views: [
    { id: 'normal', label: 'عادي', icon: 'slide', inStatusBar: true, parts: [SlideList, WorkColumn] },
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
  statusItems: [PlaceItem, TitleItem, NotesItem, ViewsItem, ShowItem, ZoomItem],
  panes: { animations: AnimationPane },
  overlays: [ShowOverlay, RecordingBar, VideoProgress],

  layersUnderFrames: [OrderBadges, MasterAreas],
  layersOverFrames: [],
  standIns: [PREVIEW],
  armedTools: [FORMAT_PAINTER, ANIMATION_PAINTER],
  openers: [DRAWING_OPENER, TEXT_OPENER],

  canvasKeys: [...TYPING_KEYS, ...CANVAS_KEYS],
  slideListKeys: SLIDE_LIST_KEYS,
  windowKeys: [...SHOW_KEYS, MOVE_SPLIT_KEYS, SAVE_KEY, PRINT_KEY, LINK_KEY, NEW_SLIDE_KEY, ...EDITING_KEYS],

  saveFormats: [PPTX_FORMAT, NATIVE_FORMAT, PPSX_FORMAT, PDF_FORMAT],
}
