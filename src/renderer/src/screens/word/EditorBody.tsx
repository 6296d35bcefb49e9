// What stands in the editing screen of an open text document: title bar, ribbon, page, panes and dialogs.

import type { Editor } from '@tiptap/core'
import { type RefObject, type SyntheticEvent, useEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { bridge } from '../../../../bridge'
import { type EditorContext, isPaged, surfaceOf } from '../../editor/actions'
import { SCREEN_COMMANDS } from '../../editor/actions/screenCommands'
import type { WordSeed } from '../../editor/formats/seed'
import { whenLaidOut } from '../../editor/pageLayout/laidOut'
import { FindBar } from '../../editor/tools/find/FindBar'
import { DrawingDialogs } from '../../editor/tools/insert/DrawingDialogs'
import { useMacros } from '../../editor/tools/macros/useMacros'
import { ContextMenu } from '../../editor/tools/menu/ContextMenu'
import { writeOpenNote } from '../../editor/tools/notes'
import { ReadAloudBar } from '../../editor/tools/readAloud/ReadAloudBar'
import { Ruler } from '../../editor/tools/ruler/Ruler'
import { LineFocus } from '../../editor/tools/view/LineFocus'
import { ReadModeBar } from '../../editor/tools/view/ReadModeBar'
import { useScrollTogether } from '../../editor/tools/view/windows'
import { historyOf } from '../../editor/undo/history'
import {
  StatusBar,
  tintOf,
  useCommandKeys,
  useFontsInUse,
  useKeyboardHome,
  WordQuickAccess,
} from '../../editor/workspace'
import { COMMANDS, DIALOGS, PANES } from '../../editor/workspace/lists'
import { Ribbon } from '../../editor/workspace/Ribbon'
import { tr } from '../../i18n'
import { Icon, PrintMarking, useDialogs, useToast, useWindowChrome } from '../../ui'
import {
  type BodyProps,
  placeOf,
  TitleBar,
  useDocumentFile,
  useDocumentName,
  useFailureNotice,
  useLeaving,
  useLinkedFile,
  useOthersLeaving,
  VersionsPanel,
} from '../document'
import { Page } from './Page'
import { SplitPane } from './SplitPane'
import { useActions } from './useActions'
import { useDocumentLayout } from './useDocumentLayout'
import { useEditorSettings } from './useEditorSettings'
import { useSaving } from './useSaving'
import { type ScreenState, useScreenState } from './useScreenState'
import { useTextEditor } from './useTextEditor'
import { restoreVersion, useRestoreNotice, VersionPreview } from './versions'
import { WORDS } from './words'
import './word.css'

/**
 * Joins the hooks of an open text document and hands their results to the parts of the screen. The
 * editor comes from useTextEditor and may be null at first; saving, leaving and the actions are
 * built around it, and the parts that need an editor wait for it. View, dialogs, menus and the
 * search bar live in the screen state, the page setup in the settings read from the shared
 * document.
 */
export function EditorBody(props: BodyProps<WordSeed>) {
  const { session, store, docId, seed, online, document, onClose } = props
  useWindowChrome('brand')
  const dialogs = useDialogs()
  const { toast, toastView } = useToast()
  useFailureNotice(document, toast)
  const name = useDocumentName(store, docId)
  const screen = useScreenState(docId)
  // Comes before the editor, which is given settings.latest when it is made, while the parts drawn
  // below use settings.shown.
  const settings = useDocumentLayout(document.ydoc)
  const { editor, open, second, openSecond, undoDepth, unknown } = useTextEditor(
    document,
    session,
    settings.latest,
    toast,
  )

  useRestoreNotice(editor, document.ydoc, toast)
  useOthersLeaving(document.ydoc, historyOf, toast)

  const { view, split, openDialog } = screen.shared
  // Reading mode hides the second half without clearing the split, so it returns when reading
  // ends.
  const isSplit = split && view.mode !== 'read'
  // Commands act on the half of a split that was entered last.
  const [entered, setEntered] = useState<Editor | null>(null)
  // Compared with the second editor as it is now: an entered half that has since been closed or
  // replaced no longer matches, and commands fall back to the first.
  const activeEditor = isSplit && second && entered === second ? second : editor
  // For callbacks that run later, such as saving or leaving. Written on every render, it gives
  // them the half in use at that moment instead of the one from when they were made.
  const current = useRef<Editor | null>(null)
  current.current = activeEditor
  const workspace = useRef<HTMLDivElement>(null)

  const file = useDocumentFile({ document, store, docId, title: name.title, dialogs, toast })
  const linked = useLinkedFile(store, docId)
  const saving = useSaving({
    file,
    stored: () => document.stored(),
    // A function, not the editor itself: a save that starts after a change of halves must work on
    // the current one.
    editor: () => current.current,
    ydoc: document.ydoc,
    title: name.title,
    view,
    setView: screen.putView,
    dialogs,
  })
  const { leave, question } = useLeaving({
    document,
    store,
    docId,
    title: name.title,
    words: WORDS,
    file,
    saveTo: saving.saveTo,
    // A cancelled or failed save must not pass for a copy, so just the answer 'written' counts as
    // success.
    saveCopy: async () => (await saving.saveAs()) === 'written',
    // The last steps before the screen closes. They need the editor, so they have to run while it
    // still stands.
    finish: () => {
      name.keep()
      writeOpenNote(current.current)
      return true
    },
    onClose,
  })
  // Macros, the editor settings and the fonts are bound to the first editor, whichever half is
  // entered; the actions get the ref and so follow the active half.
  const macros = useMacros({ editor, ydoc: document.ydoc, openDialog, toast })
  const actions = useActions({
    screen: props,
    document,
    title: name.title,
    state: screen,
    settings,
    saving,
    macros,
    editor: current,
    workspace,
    undoDepth,
    leave,
    dialogs,
    toast,
  })
  const design = useEditorSettings({ editor, actions, shown: settings.shown, unknown })
  useFontsInUse(editor, design)
  useKeyboardHome(activeEditor)
  useScrollTogether(workspace)
  useFocusView(view.focus)
  // Takes the first editor too: a document opened for printing is printed once that one has been
  // laid out.
  usePrintSeed(seed, editor, saving.printNow)

  const page = { actions, screen, shown: settings.shown }
  // Null until there is an editor. Everything below that takes the context is left out until then,
  // so those parts can rely on having one.
  const context = activeEditor && { editor: activeEditor, actions }
  // The handlers sit on the whole main area, which holds the second half too. The test for the
  // workspace lets events from there pass, and SplitPane reports itself through onEnter. They
  // listen in the capture phase, so the active half is set before a control inside handles the
  // same event.
  const enterFirst = ({ target }: SyntheticEvent) => {
    if (workspace.current?.contains(target as Node)) setEntered(null)
  }
  return (
    <div
      className="word"
      data-view={view.mode}
      data-focus={view.focus || undefined}
      data-tint={tintOf(view)}
      data-spacing={(view.immersive && view.spacing) || undefined}
    >
      <PrintMarking value={settings.layout.sensitivity} />
      <TitleBar
        session={session}
        document={document}
        online={online}
        name={name}
        words={WORDS}
        linked={linked}
        file={{
          location: tr(placeOf(session.local)),
          onVersions: actions.showVersions,
          onSaveAs: () => void saving.saveAs(),
        }}
        sensitivity={settings.layout.sensitivity}
        onLeave={() => void leave()}
        onNamed={() => activeEditor?.view.focus()}
        onSearch={text => actions.openFind(false, text)}
      >
        {context && <WordQuickAccess {...context} />}
      </TitleBar>
      {context && <Bars {...context} screen={screen} unknown={unknown} />}
      <div className="word-row">
        <main className="word-main" onFocusCapture={enterFirst} onPointerDownCapture={enterFirst}>
          {context && view.mode === 'read' && <ReadMode {...context} workspace={workspace} />}
          {context && <RulerPlace {...context} />}
          <Page
            {...page}
            editor={editor}
            isActive={activeEditor === editor}
            workspace={workspace}
            open={open}
          />
          {editor && surfaceOf(view) === 'column' && view.lineFocus > 0 && (
            <LineFocus editor={editor} lines={view.lineFocus} workspace={workspace} />
          )}
          {editor && isSplit && (
            <SplitPane
              {...page}
              editor={second}
              isActive={activeEditor === second}
              open={openSecond}
              unknown={unknown}
              onEnter={setEntered}
            />
          )}
          {editor && actions.readingAloud && <ReadAloudBar editor={editor} actions={actions} />}
        </main>
        {context && actions.panel === 'versions' && (
          <VersionsPanel
            session={session}
            docId={docId}
            document={document}
            toast={toast}
            onClose={actions.closePanel}
            preview={version => <VersionPreview version={version} editor={context.editor} />}
            restore={(version, name) => restoreVersion(context.editor, version, name)}
          />
        )}
        {context && <Pane {...context} />}
      </div>
      {/* A half that was opened without pages has never counted them. */}
      {editor && activeEditor && (
        <StatusBar editor={isPaged(view) ? activeEditor : editor} actions={actions} />
      )}
      {context && <Over {...context} screen={screen} />}
      {view.focus && (
        <button type="button" className="btn leave-focus" onClick={() => actions.setView({ focus: false })}>
          <Icon name="close" size={18} />
          {tr('الخروج من التركيز (Esc)')}
        </button>
      )}
      {question}
      {toastView}
    </div>
  )
}

/**
 * What the bars and the dialogs get on top of the editor and its actions: the state of the screen,
 * where open dialogs, menus and the search bar are kept.
 */
interface ScreenContext extends EditorContext {
  screen: ScreenState
}

/** Between the title bar and the page. */
function Bars({ screen, unknown, ...context }: ScreenContext & { unknown: boolean }) {
  const { editor, actions } = context
  // Either entry may be false and is then skipped when drawn. Both can show at once, since viewing
  // is chosen by the user and unknown content is a matter of the document.
  const notices = [
    actions.viewing && 'وضع العرض: يمكنك القراءة فقط. للتعديل اختر "تحرير" من أعلى الشريط.',
    unknown && 'في هذا المستند ما لا تعرفه هذه النسخة من البرنامج، لذلك يُفتح للقراءة فقط.',
  ]
  return (
    <>
      <Ribbon {...context} readOnly={unknown} />
      {notices.map(
        notice =>
          notice && (
            <p key={notice} className="word-notice" role="status">
              {tr(notice)}
            </p>
          ),
      )}
      {screen.find && (
        <FindBar {...screen.find} editor={editor} toast={actions.toast} onClose={screen.closeFind} />
      )}
    </>
  )
}

/**
 * Takes the place of the ruler while reading. Its settings are kept under view.read, and leaving
 * goes back to the print view, whatever the view was before.
 */
function ReadMode({
  editor,
  actions,
  workspace,
}: EditorContext & { workspace: RefObject<HTMLElement | null> }) {
  const { view, zoom, setView, openPanel } = actions
  const find = () => {
    // Without flushSync React would draw the panel after this handler, and the search field looked
    // up in the next line would not exist yet.
    flushSync(() => openPanel('navigation'))
    document.querySelector<HTMLElement>('.word-row .search-box input')?.focus()
  }
  return (
    <ReadModeBar
      editor={editor}
      settings={view.read}
      zoom={zoom}
      area={workspace}
      onChange={patch => setView({ read: { ...view.read, ...patch } })}
      onExit={() => setView({ mode: 'print' })}
      onFind={find}
    />
  )
}

/**
 * The ruler changes the page setup, so it is left out while viewing, and also where the text is
 * not laid out on pages.
 */
function RulerPlace({ editor, actions }: EditorContext) {
  const { showRuler, viewing, view, layout, setLayout, zoom } = actions
  if (!showRuler || viewing || surfaceOf(view) !== 'pages') return null
  return <Ruler editor={editor} layout={layout} setLayout={setLayout} zoom={zoom} />
}

function Pane(context: EditorContext) {
  const { panel, closePanel } = context.actions
  // The versions panel is drawn by EditorBody itself, as it needs the session and the document; a
  // panel name without an entry in PANES draws nothing here.
  const SidePane = panel && PANES[panel]
  return SidePane ? <SidePane {...context} onClose={closePanel} /> : null
}

/** Dialogs and menus, and the keys of commands. */
function Over({ screen, ...context }: ScreenContext) {
  // Called here rather than in EditorBody, because a hook cannot be skipped there while the
  // context is still null. The command keys therefore work from the moment there is an editor.
  useCommandKeys(ALL_COMMANDS, context)
  // The dialog is kept by name, so one that is open gets the current editor and actions on each
  // render.
  const Dialog = screen.dialog && DIALOGS[screen.dialog]
  return (
    <>
      {Dialog && <Dialog {...context} onClose={screen.closeDialog} />}
      {screen.drawing && (
        <DrawingDialogs {...context} request={screen.drawing} onClose={() => screen.setDrawing(null)} />
      )}
      {screen.menu && <ContextMenu {...context} request={screen.menu} onClose={screen.closeMenu} />}
    </>
  )
}

/**
 * Built once for the module, so the list keeps its identity and does not look changed to the hook
 * on every render.
 */
const ALL_COMMANDS = [...Object.values(SCREEN_COMMANDS), ...COMMANDS]

/**
 * Ties the full screen of the window to the focus view. The cleanup runs when focus is switched
 * off and also when the document is closed during it, so the window does not stay in full screen.
 */
function useFocusView(on: boolean): void {
  useEffect(() => {
    if (!on) return
    void bridge?.windows.fullscreen(true)
    return () => void bridge?.windows.fullscreen(false)
  }, [on])
}

/**
 * Prints a document that was opened for printing, one time, after its pages have been laid out.
 */
function usePrintSeed(seed: WordSeed | undefined, editor: Editor | null, print: () => Promise<void>): void {
  // A ref takes its starting value from the first render, so a later change of the seed does not
  // ask for another print.
  const wanted = useRef(seed?.print)
  useEffect(() => {
    if (!wanted.current || !editor) return
    void whenLaidOut(editor).then(isOpen => {
      // Checked again after the wait: print may be a new function on a later render, which runs
      // the effect anew and leaves several waits pending. The first to finish clears the wish and
      // the others stop here. Where the layout answers false, the wish stays for a later run.
      if (!isOpen || !wanted.current) return
      wanted.current = false
      return print()
    })
  }, [editor, print])
}
