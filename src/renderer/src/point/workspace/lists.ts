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
import { FileGroup, fileCommands, NATIVE_FORMAT, SAVE_KEY, ShareMenu } from '../tools/file'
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
import { FORMAT_PAINTER, painterCommands } from '../tools/painter'
import { shapeCommands } from '../tools/shapes'
import { MasterList, SLIDE_LIST_KEYS, SlideList, SlideSorter } from '../tools/slideList'
import { NEW_SLIDE_KEY, slideCommands } from '../tools/slides'
import { NotesItem, PlaceItem, TitleItem, ViewsItem, ZoomItem } from '../tools/status'
import { TABLE_RIBBON_TAB, TablesGroup, tableCommands } from '../tools/table'
import { fontCommands, paragraphCommands } from '../tools/text'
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
    viewCommands,
    fileCommands,
  ]),
  slices: [automationSlice],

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
    { label: VIEW_TAB, groups: VIEW_GROUPS },
    MASTER_TAB,
    { label: COLOR_TABS.gray, shown: cmd => cmd.colorMode === 'gray', groups: [BackToColorGroup] },
    { label: COLOR_TABS.bw, shown: cmd => cmd.colorMode === 'bw', groups: [BackToColorGroup] },
    TABLE_RIBBON_TAB,
  ],
  stripEnd: [ShareMenu],
  slots: {},

  views: [
    { id: 'normal', label: 'عادي', icon: 'slide', inStatusBar: true, parts: [SlideList, WorkColumn] },
    { id: 'sorter', label: 'فارز الشرائح', icon: 'apps', inStatusBar: true, parts: [SlideSorter] },
    {
      id: 'master',
      label: 'الشريحة الرئيسية',
      icon: 'master',
      master: true,
      parts: [MasterList, WorkColumn],
    },
  ],
  statusItems: [PlaceItem, TitleItem, NotesItem, ViewsItem, ZoomItem],
  panes: {},
  overlays: [RecordingBar],

  layersUnderFrames: [MasterAreas],
  layersOverFrames: [],
  standIns: [],
  armedTools: [FORMAT_PAINTER],
  openers: [DRAWING_OPENER, TEXT_OPENER],

  canvasKeys: [...TYPING_KEYS, ...CANVAS_KEYS],
  slideListKeys: SLIDE_LIST_KEYS,
  windowKeys: [MOVE_SPLIT_KEYS, SAVE_KEY, LINK_KEY, NEW_SLIDE_KEY, ...EDITING_KEYS],

  saveFormats: [NATIVE_FORMAT],
}
