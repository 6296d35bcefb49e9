// What stands in the editing screen of an open text document: title bar, ribbon, page, panes and dialogs.

import type { Editor } from '@tiptap/core'
import { useEffect, useRef } from 'react'
import { flushSync } from 'react-dom'
import { bridge } from '../../../../bridge'
import type { EditorContext } from '../../editor/actions'
import { SCREEN_COMMANDS } from '../../editor/actions/screenCommands'
import type { WordSeed } from '../../editor/formats/seed'
import { LAYOUT_OPTIONS_EVENT } from '../../editor/insert'
import { NOTE_EVENT } from '../../editor/references'
import { NoteEditor } from '../../editor/tools/notes'
import {
  keepSelection,
  PageArea,
  pointAt,
  QuickAccess,
  StatusBar,
  useCommandKeys,
  useFontsInUse,
  useKeyboardHome,
} from '../../editor/workspace'
import { COMMANDS, DIALOGS, PANES, VIEWS } from '../../editor/workspace/lists'
import { PLACES } from '../../editor/workspace/places'
import { tr } from '../../i18n'
import { Icon, PrintMarking, useDialogs, useToast, useWindowChrome } from '../../ui'
import {
  type BodyProps,
  placeOf,
  TitleBar,
  useDocumentName,
  useFailureNotice,
  useLeaving,
  VersionsPanel,
} from '../document'
import { useActions } from './useActions'
import { useDocumentLayout } from './useDocumentLayout'
import { useEditorSettings } from './useEditorSettings'
import { useSaving } from './useSaving'
import { type ScreenState, useScreenState } from './useScreenState'
import { useTextEditor } from './useTextEditor'
import { restoreVersion, VersionPreview } from './versions'
import { WORDS } from './words'
import './word.css'

/**
 * Puts an open text document on the screen and wires its parts together. WordBody first sets up
 * dialogs, toasts, screen state and layout, then the editor, then saving and leaving, and after
 * these the actions that gather them all. Bars, RulerPlace, Pane and Over receive editor and
 * actions as one context and are absent until an editor exists. The fields of the screen state and
 * of the actions decide which notice, find bar, note, panel, dialog or menu is drawn.
 */
const PRINT_MS = 1200 // until a document that came to be printed is drawn

export function WordBody(props: BodyProps<WordSeed>) {
  const { session, store, docId, seed, online, document, onClose } = props
  useWindowChrome('brand')
  const dialogs = useDialogs()
  const { toast, toastView } = useToast()
  useFailureNotice(document, toast)
  const name = useDocumentName(store, docId)
  const screen = useScreenState(docId)
  const settings = useDocumentLayout(document.ydoc)
  const { editor, open, undoDepth, unknown } = useTextEditor(document, session, settings.latest)

  // Saving and the actions get this ref or a function reading it, not the editor itself, so a
  // callback that runs later finds the editor of the latest render, or null while there is none.
  const current = useRef<Editor | null>(null)
  current.current = editor
  const workspace = useRef<HTMLDivElement>(null)

  // Must come before useLeaving, which takes saveAgain and saveCopy from it. The stored state and
  // the editor are passed as functions, so they are looked up when asked for and not at render
  // time.
  const saving = useSaving({
    stored: () => document.stored(),
    editor: () => current.current,
    ydoc: document.ydoc,
    title: name.title,
    view: screen.shared.view,
    setView: screen.putView,
    dialogs,
    toast,
  })
  const { leave, question } = useLeaving({
    document,
    store,
    docId,
    title: name.title,
    words: WORDS,
    fresh: !!seed?.fresh,
    saveAgain: saving.saveAgain,
    saveCopy: saving.saveCopy,
    onClose,
  })
  // Comes after the hooks whose results it takes: screen state, settings, saving, undoDepth and
  // leave. The hooks below it need the actions in turn.
  const actions = useActions({
    screen: props,
    document,
    title: name.title,
    state: screen,
    settings,
    saving,
    editor: current,
    workspace,
    undoDepth,
    leave,
    dialogs,
    toast,
  })
  const design = useEditorSettings({ editor, actions, shown: settings.shown, unknown })
  useFontsInUse(editor, design)
  useKeyboardHome(editor)
  useFocusView(actions.view.focus)
  usePrintSeed(seed)

  const { view, zoom } = actions
  const paged = VIEWS[view.mode].paged
  // Null as long as the editor is, so one check on it guards the parts that cannot do without an
  // editor.
  const context = editor && { editor, actions }
  // The first path known wins: the one from saving, then the store's, then the seed's. An empty
  // path in the seed counts as none because of the ||, whereas ?? passes over only null and
  // undefined in the first two.
  const linked = saving.path ?? store.pathOfDoc(docId) ?? (seed?.file?.path || null)
  // React writes a false data attribute out as "false". With undefined it is left off, so a
  // selector can go by its mere presence.
  return (
    <div className="word" data-view={view.mode} data-focus={view.focus || undefined}>
      <PrintMarking value={settings.layout.sensitivity} />
      <TitleBar
        session={session}
        document={document}
        online={online}
        name={name}
        words={WORDS}
        file={{
          location: linked ?? tr(placeOf(session.local)),
          path: linked,
          onVersions: actions.showVersions,
          onSaveAs: () => void saving.saveAs(),
        }}
        sensitivity={settings.layout.sensitivity}
        onLeave={() => void leave()}
        onNamed={() => editor?.view.focus()}
        onSearch={PLACES.FindBar && (text => actions.openFind(false, text))}
      >
        {context && <QuickAccess {...context} />}
      </TitleBar>
      {context && <Bars {...context} screen={screen} unknown={unknown} />}
      <div className="word-row">
        <main className="word-main">
          {context && <RulerPlace {...context} />}
          <PageArea
            layout={settings.shown}
            zoom={zoom}
            paged={paged}
            workspace={workspace}
            open={open}
            setZoom={actions.setZoom}
          >
            {editor && screen.note && (
              <NoteEditor
                key={screen.note}
                editor={editor}
                id={screen.note}
                onClose={() => actions.openNote(null)}
              />
            )}
          </PageArea>
        </main>
        {context && actions.panel === 'versions' && (
          <VersionsPanel
            session={session}
            docId={docId}
            document={document}
            toast={toast}
            onClose={actions.closePanel}
            Preview={VersionPreview}
            restore={version => restoreVersion(context.editor, version)}
          />
        )}
        {context && <Pane {...context} />}
      </div>
      {context && <StatusBar {...context} />}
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

interface ScreenContext extends EditorContext {
  screen: ScreenState
}

/** Between the title bar and the page. */
function Bars({ screen, unknown, ...context }: ScreenContext & { unknown: boolean }) {
  const { editor, actions } = context
  const { Ribbon, FindBar } = PLACES
  // Either, both or neither may hold; entries that don't are false and draw nothing. The
  // untranslated sentence serves as key, since the two differ and stay the same in every language.
  const notices = [
    actions.viewing && 'وضع العرض: يمكنك القراءة فقط. للتعديل اختر "تحرير" من أعلى الشريط.',
    unknown && 'في هذا المستند ما لا تعرفه هذه النسخة من البرنامج، لذلك يُفتح للقراءة فقط.',
  ]
  return (
    <>
      {Ribbon && <Ribbon {...context} />}
      {notices.map(
        notice =>
          notice && (
            <p key={notice} className="word-notice" role="status">
              {tr(notice)}
            </p>
          ),
      )}
      {FindBar && screen.find && (
        <FindBar {...screen.find} editor={editor} toast={actions.toast} onClose={screen.closeFind} />
      )}
    </>
  )
}

/**
 * Needs all of its conditions at once: with showRuler true and the mode 'print', viewing alone
 * still takes the ruler away.
 */
function RulerPlace({ editor, actions }: EditorContext) {
  const { showRuler, viewing, view, layout, setLayout, zoom } = actions
  const { Ruler } = PLACES
  if (!Ruler || !showRuler || viewing || view.mode !== 'print') return null
  return <Ruler editor={editor} layout={layout} setLayout={setLayout} zoom={zoom} />
}

/**
 * Nothing is drawn when no panel is open or PANES has no entry for it. The versions panel is drawn
 * in WordBody, where the session and the document it needs are at hand.
 */
function Pane(context: EditorContext) {
  const { panel, closePanel } = context.actions
  const SidePane = panel && PANES[panel]
  return SidePane ? <SidePane {...context} onClose={closePanel} /> : null
}

/** Dialogs and menus, and the keys and events that open them. */
function Over({ screen, ...context }: ScreenContext) {
  // The editor is never null here, since WordBody mounts this part only with a context. The effect
  // below can therefore use its DOM without a check.
  const { editor, actions } = context
  const { openNote, openContextMenu } = actions
  useCommandKeys(ALL_COMMANDS, context)

  useEffect(() => {
    const { dom } = editor.view
    // At once: the next key belongs to the note already.
    const onNote = (event: Event) => flushSync(() => openNote((event as CustomEvent<string>).detail))
    const onMenu = (event: MouseEvent) => {
      // Keeps the browser's own menu from opening along with this one.
      event.preventDefault()
      openContextMenu(pointAt(editor, event))
    }
    const onPress = (event: MouseEvent) => keepSelection(editor, event)
    const onOptions = (event: Event) => {
      const { x, y } = (event as CustomEvent<{ x: number; y: number }>).detail
      openContextMenu({ x, y, layoutOnly: true })
    }
    dom.addEventListener(NOTE_EVENT, onNote)
    dom.addEventListener('mousedown', onPress, true)
    dom.addEventListener('contextmenu', onMenu)
    window.addEventListener(LAYOUT_OPTIONS_EVENT, onOptions)
    return () => {
      dom.removeEventListener(NOTE_EVENT, onNote)
      // The capture flag has to match the one used when adding; without it the browser finds no
      // such listener and leaves the old one on the DOM.
      dom.removeEventListener('mousedown', onPress, true)
      dom.removeEventListener('contextmenu', onMenu)
      window.removeEventListener(LAYOUT_OPTIONS_EVENT, onOptions)
    }
  }, [editor, openNote, openContextMenu])

  const Dialog = screen.dialog && DIALOGS[screen.dialog]
  const { ContextMenu, DrawingDialogs } = PLACES
  return (
    <>
      {Dialog && <Dialog {...context} onClose={screen.closeDialog} />}
      {DrawingDialogs && screen.drawing && (
        <DrawingDialogs {...context} request={screen.drawing} onClose={() => screen.setDrawing(null)} />
      )}
      {ContextMenu && screen.menu && (
        <ContextMenu {...context} request={screen.menu} onClose={screen.closeMenu} />
      )}
    </>
  )
}

/**
 * Built once for the module, so useCommandKeys gets the same array at each render. It may stand
 * below Over, which reads it only when rendering, after the module has been evaluated.
 */
const ALL_COMMANDS = [...Object.values(SCREEN_COMMANDS), ...COMMANDS]

/**
 * The cleanup runs when focus is switched off and also on unmount, so closing a document in focus
 * view ends fullscreen too. If focus was never on, no call is made. Without a bridge both calls
 * are skipped.
 */
function useFocusView(on: boolean): void {
  useEffect(() => {
    if (!on) return
    void bridge?.windows.fullscreen(true)
    return () => void bridge?.windows.fullscreen(false)
  }, [on])
}

/**
 * Goes by the seed of the first render: the ref keeps that value and the effect has no
 * dependencies, so a later seed starts no print.
 */
function usePrintSeed(seed: WordSeed | undefined): void {
  const wanted = useRef(seed?.print)
  useEffect(() => {
    if (!wanted.current) return
    wanted.current = false
    const timer = setTimeout(() => void bridge?.print(), PRINT_MS)
    // Leaving early cancels the print: a screen unmounted 500 ms after it came clears the timer,
    // which would have fired at 1200 ms.
    return () => clearTimeout(timer)
  }, [])
}
