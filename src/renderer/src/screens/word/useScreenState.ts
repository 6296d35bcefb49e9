// What the editing screen shows besides the text: the view, the zoom, the open pane, bar, dialog and menu.

import { useCallback, useMemo, useState } from 'react'
import type {
  CommentsView,
  ContextMenuRequest,
  DialogName,
  DrawingRequest,
  EditorActions,
  FindRequest,
  PaneName,
  ReviewOptions,
  ViewState,
} from '../../editor/actions'
import { KEYS, limitZoom, patchView, readReview, readView } from '../../editor/workspace'
import { readPreference, writePreference } from '../../lib/preferences'

/**
 * Keeps the editing screen's own settings in React state and hands them out in two parts: shared,
 * with the values and setters that go into the editor's actions, and the rest, which the caller
 * uses itself. Stored preferences are read once, when the hook first runs, and the setters of
 * stored settings write the preference along with the state. The setters come from one memo made
 * at the first render, while the values around them are gathered anew at each render.
 */
type Shared = Pick<
  EditorActions,
  | 'view'
  | 'zoom'
  | 'showRuler'
  | 'split'
  | 'setSplit'
  | 'inkTool'
  | 'setInkTool'
  | 'mergeIndex'
  | 'setMergeIndex'
  | 'replayInk'
  | 'openPanel'
  | 'viewing'
  | 'panel'
  | 'review'
  | 'justMine'
  | 'reviewerName'
  | 'setView'
  | 'setZoom'
  | 'setShowRuler'
  | 'setViewing'
  | 'showPanel'
  | 'closePanel'
  | 'showVersions'
  | 'openDialog'
  | 'openFind'
  | 'openContextMenu'
  | 'openNote'
  | 'setReview'
  | 'setReviewerName'
  | 'commentsView'
  | 'setCommentsView'
  | 'readingAloud'
  | 'setReadingAloud'
  | 'a11yLive'
  | 'setA11yLive'
>

export interface ScreenState {
  /** As it goes into the editor's actions. */
  shared: Shared
  find: FindRequest | null
  dialog: DialogName | null
  menu: ContextMenuRequest | null
  noteOpen: string | null
  drawing: DrawingRequest | null
  /** Rises with every request for a replay of the ink; 0 while none runs. */
  replay: number
  endReplay: () => void
  splitHeight: number // of the lower half, px
  setSplitHeight: (height: number) => void
  setDrawing: (request: DrawingRequest | null) => void
  setJustMine: (justMine: boolean) => void
  putView: (view: ViewState) => void
  closeFind: () => void
  closeDialog: () => void
  closeMenu: () => void
}

export function useScreenState(docId: string): ScreenState {
  const [view, putView] = useState(readView)
  const [split, setSplit] = useState(false)
  // Reckoned once, at the first render: a window 900 px high gives a lower half of 315 px.
  const [splitHeight, setSplitHeight] = useState(() => Math.round(0.35 * innerHeight))
  const [inkTool, setInkTool] = useState<EditorActions['inkTool']>(null)
  const [mergeIndex, setMergeIndex] = useState<number | null>(null)
  const [replay, setReplay] = useState(0)
  const [zoom, putZoom] = useState(1)
  // Anything but a stored 'off' shows the ruler, so it is there until somebody has turned it off.
  const [showRuler, putRuler] = useState(() => readPreference(KEYS.ruler) !== 'off')
  const [viewing, setViewing] = useState(false)
  const [panel, setPanel] = useState<PaneName | null>(null)
  const [review, putReview] = useState(readReview)
  const [justMine, putJustMine] = useState(() => readPreference(KEYS.justMine(docId)) === '1')
  const [reviewerName, putReviewer] = useState(() => readPreference(KEYS.reviewer) ?? '')
  // Only half of what commentsView is worked out from: an open comments pane makes it 'list',
  // whatever stands here.
  const [cardsShown, setCardsShown] = useState(false)
  const [readingAloud, setReadingAloud] = useState(false)
  const [a11yLive, putA11yLive] = useState(() => readPreference(KEYS.a11yLive) === '1')
  const [find, setFind] = useState<FindRequest | null>(null)
  const [dialog, setDialog] = useState<DialogName | null>(null)
  const [menu, setMenu] = useState<ContextMenuRequest | null>(null)
  const [noteOpen, setNoteOpen] = useState<string | null>(null)
  const [drawing, setDrawing] = useState<DrawingRequest | null>(null)

  // The empty dependency list holds because nothing in here reads a value of the render: earlier
  // state comes in through updaters. An entry that used view or docId directly would keep the ones
  // of the first render.
  const operations = useMemo(
    () => ({
      setView: (patch: Partial<ViewState>) => {
        // Compared with undefined because false has to be stored too, as '0'. A patch without
        // gridlines leaves the preference alone.
        if (patch.gridlines !== undefined) writePreference(KEYS.gridlines, patch.gridlines ? '1' : '0')
        putView(before => patchView(before, patch))
      },
      setSplit,
      setInkTool,
      setMergeIndex,
      // A count and not a flag, so that a second request during a replay, 1 to 2, still changes
      // the state and renders again.
      replayInk: () => setReplay(count => count + 1),
      setZoom: (next: number) => putZoom(limitZoom(next)),
      setShowRuler: (shown: boolean) => {
        writePreference(KEYS.ruler, shown ? 'on' : 'off')
        putRuler(shown)
      },
      setViewing,
      // Asking for the pane that is open closes it; openPanel, by contrast, sets what it is given.
      showPanel: (pane: PaneName) => setPanel(before => (before === pane ? null : pane)),
      openPanel: setPanel,
      closePanel: () => setPanel(null),
      showVersions: () => setPanel('versions'),
      openDialog: setDialog,
      // The count makes a repeated search for the same words a new request: 1, then 2. After
      // closeFind it begins at 1 again. A query left out does not carry over from the request
      // before.
      openFind: (replace: boolean, query?: string) =>
        setFind(before => ({ replace, query, count: (before?.count ?? 0) + 1 })),
      openContextMenu: setMenu,
      openNote: setNoteOpen,
      setReview: (patch: Partial<ReviewOptions>) =>
        putReview(before => {
          // Merged and stored inside the updater, so that two patches in a row both end up in the
          // preference. React may run an updater twice in strict mode; the second run writes the
          // same string.
          const next = { ...before, ...patch }
          writePreference(KEYS.review, JSON.stringify(next))
          return next
        }),
      setCommentsView: (wanted: CommentsView) => {
        setCardsShown(wanted === 'contextual')
        // The list lives in the comments pane, so leaving it closes that pane but spares another
        // one: 'off' with the versions open keeps the versions.
        setPanel(before => (wanted === 'list' ? 'comments' : before === 'comments' ? null : before))
      },
      setReadingAloud,
      setA11yLive: (on: boolean) => {
        writePreference(KEYS.a11yLive, on ? '1' : '0')
        putA11yLive(on)
      },
      setReviewerName: (name: string) => {
        writePreference(KEYS.reviewer, name)
        putReviewer(name)
      },
    }),
    [],
  )
  // Kept out of the memo above because the key depends on docId, so this setter has to be made
  // anew for another document.
  const setJustMine = useCallback(
    (next: boolean) => {
      writePreference(KEYS.justMine(docId), next ? '1' : '0')
      putJustMine(next)
    },
    [docId],
  )

  return {
    shared: {
      ...operations,
      view,
      zoom,
      showRuler,
      split,
      inkTool,
      mergeIndex,
      viewing,
      panel,
      review,
      justMine,
      reviewerName,
      commentsView: panel === 'comments' ? 'list' : cardsShown ? 'contextual' : 'off',
      readingAloud,
      a11yLive,
    },
    find,
    dialog,
    menu,
    noteOpen,
    drawing,
    splitHeight,
    setSplitHeight,
    replay,
    endReplay: useCallback(() => setReplay(0), []),
    setDrawing,
    setJustMine,
    putView,
    closeFind: useCallback(() => setFind(null), []),
    closeDialog: useCallback(() => setDialog(null), []),
    closeMenu: useCallback(() => setMenu(null), []),
  }
}
