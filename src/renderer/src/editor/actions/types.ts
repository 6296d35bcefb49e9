// What the editing screen offers to everything that stands in it. What does not exist yet is missing here.

import type { Editor } from '@tiptap/core'
import type * as Y from 'yjs'
import type { Session } from '../../../../bridge'
import type { DrawingSpec } from '../../drawing'
import type { MacroDraft, RecordedMacro } from '../../macros/records'
import type { Dialogs } from '../../ui'
import type { InkTool } from '../draw/tool'
import type { WordSeed } from '../formats/seed'
import type { DocLayout } from '../pageLayout/model/settings'
import type { DocumentJson } from '../schema'
import type { ViewMode } from '../view'

/** Side panes, one at a time. A new name here asks for its line in `PANES`. */
export type PaneName =
  | 'versions'
  | 'styles'
  | 'navigation'
  | 'selection'
  | 'clipboard'
  | 'help'
  | 'training'
  | 'whatsNew'
  | 'support'
  | 'comments'
  | 'reviewing'
  | 'editor'
  | 'thesaurus'
  | 'translate'
  | 'accessibility'
  | 'restrict'
/** Dialogs that commands open. A new name here asks for its line in `DIALOGS`. */
export type DialogName =
  | 'feedback'
  | 'font'
  | 'paragraph'
  | 'zoom'
  | 'properties'
  | 'macros'
  | 'record'
  | 'spelling'
  | 'wordCount'
  | 'language'
  | 'trackOptions'
  | 'compare'
  | 'combine'
/** Ways to look at the document. A new name here asks for its line in `VIEWS`. */
export type { ViewMode }

export interface ReadSettings {
  column: 'narrow' | 'default' | 'wide'
  color: 'none' | 'sepia' | 'inverse'
  layout: 'columns' | 'paper'
}

export interface ViewState {
  mode: ViewMode
  /** Only the page: no bars, the whole screen. */
  focus: boolean
  /** In print layout: pages one under the other, or side by side. */
  across: 'vertical' | 'side' | 'multiple'
  gridlines: boolean
  read: ReadSettings
  /** The immersive reader, and its settings. */
  immersive: boolean
  imWidth: 'veryNarrow' | 'narrow' | 'moderate' | 'wide'
  imColor: ReadSettings['color'] | 'cream' | 'mint' | 'sky'
  lineFocus: 0 | 1 | 3 | 5
  spacing: boolean
  syllables: boolean
}

export interface MacroActions {
  recording: boolean
  paused: boolean
  /** Open the two dialogs. */
  show: () => void
  record: () => void
  start: (draft: MacroDraft) => void
  /** Pauses, or resumes. */
  pause: () => void
  /** Ends the recording and stores the macro. */
  stop: () => void
  play: (macro: RecordedMacro) => void
}

export interface ReviewOptions {
  display: 'all' | 'simple' | 'none' | 'original'
  comments: boolean
  ink: boolean
  insDel: boolean
  formatting: boolean
  balloons: 'format' | 'all' | 'inline'
  hiddenAuthors: readonly string[] // never restored from storage
  insStyle: 'underline' | 'double' | 'bold' | 'italic' | 'color'
  delStyle: 'strike' | 'double' | 'color'
  barPos: 'start' | 'end' | 'none'
  trackFormatting: boolean
  paneHorizontal: boolean
}

/** Comments in their pane, as cards beside the text, or neither. */
export type CommentsView = 'list' | 'contextual' | 'off'
export type Tracking = 'off' | 'mine' | 'everyone'
export type ZoomFit = 'pageWidth' | 'textWidth' | 'onePage' | 'side' | 'multiple'

export interface FindRequest {
  replace: boolean
  query?: string
  /** Rises with every request: the same one twice leads back into an open bar. */
  count: number
}

export interface DrawingRequest {
  spec: DrawingSpec
  /** Editing and signing replace the selected drawing. */
  purpose: 'insert' | 'edit' | 'sign'
}

export interface ContextMenuRequest {
  x: number // in the window
  y: number
  /** The misspelt word under the pointer. */
  spell?: { at: { from: number; to: number }; word: string }
  /** Only the wrapping of the selected picture. */
  layoutOnly?: boolean
}

/**
 * The values are those of the moment the object was made. A new object comes when one of them changes, not when the
 * text does: what follows the text reads it with `useFollow`.
 */
export interface EditorActions {
  view: ViewState
  zoom: number // 1 is 100 %
  showRuler: boolean
  split: boolean
  inkTool: InkTool | null
  /** The recipient whose values stand in the merge fields, counted from 0. */
  mergeIndex: number | null
  macros: MacroActions
  viewing: boolean // reading only
  panel: PaneName | null
  review: ReviewOptions
  tracking: boolean
  justMine: boolean // only this person's changes, on this device
  reviewerName: string
  reviewAuthor: string
  commentsView: CommentsView
  readingAloud: boolean
  a11yLive: boolean // the status bar counts what the accessibility check finds
  layout: DocLayout
  ydoc: Y.Doc
  docId: string
  title: string
  userId: string
  session: Session
  online: boolean

  setView: (patch: Partial<ViewState>) => void
  setZoom: (zoom: number) => void
  /** Goes to print layout. `pages`: how many stand side by side with "multiple". */
  fitZoom: (kind: ZoomFit, pages?: number) => void
  setSplit: (split: boolean) => void
  setShowRuler: (shown: boolean) => void
  setViewing: (viewing: boolean) => void

  /** Shows the pane, or closes it when it is the one shown. */
  showPanel: (pane: PaneName) => void
  /** Shows the pane, and never closes it. */
  openPanel: (pane: PaneName) => void
  closePanel: () => void
  showVersions: () => void
  openDialog: (dialog: DialogName) => void
  openFind: (replace: boolean, query?: string) => void
  openContextMenu: (request: ContextMenuRequest) => void
  /** The dialog of the drawing's kind. Its result is inserted, or with `editing` replaces the selected drawing. */
  openDrawing: (spec: DrawingSpec, editing?: boolean) => void
  /** The signing dialog, when a signature line or field is selected. */
  signDrawing: () => void

  setReview: (patch: Partial<ReviewOptions>) => void
  setTracking: (tracking: Tracking) => void
  setReviewerName: (name: string) => void
  setCommentsView: (view: CommentsView) => void
  setReadingAloud: (on: boolean) => void
  setA11yLive: (on: boolean) => void
  /** No undo takes it back, or reaches what was done before it. */
  setProtection: (protection: DocLayout['protection']) => void

  /**
   * Undone together with the text, and refused where protection forbids edits. A dialog says what it had `seen` of these settings
   * when it was opened: what its user left alone stays as others have made it meanwhile.
   */
  setLayout: (patch: Partial<DocLayout>, seen?: Partial<DocLayout>) => void
  /** How many steps can be undone. */
  undoDepth: () => number
  /** Shows the page as if these settings were in force, until called with null. Writes nothing. */
  previewDesign: (design: Partial<DocLayout> | null) => void

  setInkTool: (tool: InkTool | null) => void
  replayInk: () => void
  setMergeIndex: (index: number | null) => void

  rename: (title: string) => void
  save: () => Promise<void>
  saveAs: () => Promise<void>
  print: () => Promise<void>
  shareByEmail: () => Promise<void>
  /** Asks when there is something to lose, then ends the screen. */
  close: () => Promise<void>
  newDocument: () => void
  openFile: () => Promise<void>
  /** Whether a document of this account has changes that its file lacks. */
  lacksChanges: (path: string) => Promise<boolean>
  /** `title` is translated. In its slot stands, as written, `name`, or else the name of this document. */
  openNewDocument: (
    title: string,
    content: DocumentJson,
    layout: Partial<DocLayout>,
    options?: Pick<WordSeed, 'print' | 'comments' | 'recipients' | 'carried'> & { name?: string },
  ) => void

  openNote: (id: string | null) => void
  /** The first note from the caret on, else the document's first. */
  showNote: () => void

  toast: (text: string) => void
  dialogs: Dialogs
}

/** What a command works on, and what tabs, panes and dialogs are given. */
export interface EditorContext {
  editor: Editor
  actions: EditorActions
}
