// The editor's actions, made anew when one of their values changes.

import type { Editor } from '@tiptap/core'
import { type RefObject, useMemo } from 'react'
import { drawingOf } from '../../drawing'
import type { EditorActions } from '../../editor/actions'
import { fitCover } from '../../editor/cover'
import type { WordSeed } from '../../editor/formats/seed'
import { SETTINGS_ORIGIN } from '../../editor/live/extensions'
import {
  changedSettings,
  type DocLayout,
  effectiveLayout,
  followPaper,
  pageBox,
  readLayout,
  writeLayout,
} from '../../editor/pageLayout'
import { selectedImage } from '../../editor/pictures'
import { cleanNotes, collectNotes } from '../../editor/references'
import { forbidsEdits } from '../../editor/review'
import { asOneStep } from '../../editor/undo/steps'
import { zoomToFit } from '../../editor/workspace'
import { tr, trWith } from '../../i18n'
import type { Dialogs } from '../../ui'
import type { OpenedDocument } from '../document'
import type { EditorScreenProps } from '../registry'
import { WORD_START } from './start'
import type { DocumentLayout } from './useDocumentLayout'
import type { Saving } from './useSaving'
import type { ScreenState } from './useScreenState'

/**
 * The editor and the workspace come as refs, so an action uses what is mounted when it runs, and
 * has to cope with null.
 */
interface ActionsOptions {
  screen: Pick<EditorScreenProps, 'session' | 'store' | 'docId' | 'online' | 'onOpen' | 'onOpenPdf'>
  document: Pick<OpenedDocument, 'ydoc'>
  title: string
  state: ScreenState
  settings: DocumentLayout
  saving: Saving
  macros: EditorActions['macros']
  editor: RefObject<Editor | null>
  workspace: RefObject<HTMLElement | null>
  undoDepth: () => number
  leave: () => Promise<void>
  dialogs: Dialogs
  toast: (text: string) => void
}

/**
 * Works in two layers. The functions in the first stay the same while the screen stands; the
 * second adds the present values and the functions that read them. A new title therefore gives a
 * new object, but the same save and setLayout within it.
 */
export function useActions(options: ActionsOptions): EditorActions {
  const { screen, document, title, state, settings, saving, macros } = options
  const { session, store, docId, online, onOpen, onOpenPdf } = screen
  const { editor, workspace, undoDepth, leave, dialogs, toast } = options
  const { ydoc } = document
  const { shared, setJustMine, setDrawing } = state
  const { layout, preview } = settings
  const { protection, trackChanges } = layout
  const { save, saveAs, printNow, shareByEmail } = saving

  /** What changes only with the screen: the same functions as long as it stands. */
  const lasting = useMemo(() => {
    // With seen, the patch holds what differs between that layout and the one made from it;
    // without seen, what was made is the patch itself. Where protection forbids edits, it stops
    // before anything is read or written.
    const setLayout: EditorActions['setLayout'] = (made, seen) => {
      const open = editor.current
      const guard = open?.storage.editProtection
      if (guard && forbidsEdits(guard.mode)) return guard.onBlocked(false)
      const patch = seen ? changedSettings(ydoc, seen, made) : made
      const before = readLayout(ydoc)
      const after = { ...before, ...patch }
      const heightIn = (layout: DocLayout) => pageBox(effectiveLayout(layout)).contentH
      // A change of paper can change the text as well. If followPaper has nothing to do, an empty
      // transaction takes its place, so fitCover has one to add to in either case. Both heights
      // are measured on the effective layouts, before and after the patch.
      const moved =
        open &&
        fitCover(followPaper(open.state, before, after) ?? open.state.tr, heightIn(before), heightIn(after))
      const write = () => writeLayout(ydoc, patch, SETTINGS_ORIGIN)
      if (!open || !moved?.docChanged) return write()
      // The text and the settings change together, so one undo has to bring back both. If the text
      // stays as it is, the settings are written alone.
      asOneStep(open, () => {
        open.view.dispatch(moved)
        write()
      })
    }
    const operations = {
      setLayout,
      // Does not pass through setLayout and its check, so protection can also be changed while it
      // forbids edits. Without SETTINGS_ORIGIN it is written as setTracking writes.
      setProtection: protection => writeLayout(ydoc, { protection }),
      previewDesign: preview,
      undoDepth,
      save: async () => void (await save()),
      saveAs: async () => void (await saveAs()),
      print: printNow,
      shareByEmail,
      close: leave,
      rename: name => store.rename(docId, name),
      newDocument: () => onOpen(store.create('').id, { fresh: true }),
      openDrawing: (spec, editing) => setDrawing({ spec, purpose: editing ? 'edit' : 'insert' }),
      signDrawing: () => {
        const spec = editor.current && drawingOf(selectedImage(editor.current)?.attrs ?? {})
        if (spec) setDrawing({ spec, purpose: 'sign' })
      },
      // Opens the first note at or behind the start of the selection, or else the first of all.
      // With notes at 10 and 40, a selection from 20 opens the one at 40, and one from 50 goes
      // round to 10. The settings are read through latest, so this function need not be remade
      // when they change.
      showNote: () => {
        const open = editor.current
        if (!open) return
        const { doc, selection } = open.state
        const notes = collectNotes(doc, cleanNotes(settings.latest.current.notes), () => 1)
        const note = notes.find(({ pos }) => pos >= selection.from) ?? notes[0]
        if (note) shared.openNote(note.id)
      },
      // The store catches up first, as the links could otherwise be out of date. A path without a
      // link answers false.
      lacksChanges: async path => {
        await store.catchUp()
        return !!store.links()[path]?.behind
      },
      openFile: () => WORD_START.browse({ store, onOpen, onOpenPdf, notify: dialogs.info }),
    } satisfies Partial<EditorActions>
    return operations
  }, [
    ydoc,
    preview,
    undoDepth,
    save,
    saveAs,
    printNow,
    shareByEmail,
    leave,
    onOpen,
    onOpenPdf,
    store,
    docId,
    editor,
    dialogs,
    settings.latest,
    shared.openNote,
    setDrawing,
  ])

  const tracking = trackChanges || shared.justMine || protection.mode === 'tracked'
  // An empty reviewer name also falls back to the account's name.
  const reviewAuthor = shared.reviewerName || session.user.name
  // The members become dependencies below, and React compares those by position: the keys must be
  // the same, in the same order, at every drawing.
  const values = { ...shared, online: !!online, layout, title, tracking, reviewAuthor, macros }
  // biome-ignore lint/correctness/useExhaustiveDependencies: `values` is made at every drawing; its members count
  return useMemo<EditorActions>(
    () => ({
      ...lasting,
      ...values,
      ydoc,
      docId,
      session,
      userId: session.user.id,
      dialogs,
      toast,
      // Without a name the new document takes this one's title, or a general word if that is
      // empty. The options in more can replace content and layout, but not the three marks behind
      // them.
      openNewDocument: (template, content, layout, { name = title || tr('مستند'), ...more } = {}) => {
        const seed: WordSeed = { content, layout, ...more, fresh: true, ownWork: true, atStart: true }
        onOpen(store.create(trWith(template, name)).id, seed)
      },
      // Side by side and multiple pages keep their own arrangement; any other kind of fit goes
      // with pages one below another. The zoom is worked out from the workspace's present size.
      fitZoom: (kind, pages) => {
        const room = workspace.current
        if (!room) return
        const across = kind === 'side' || kind === 'multiple' ? kind : 'vertical'
        shared.setView({ mode: 'print', immersive: false, across })
        shared.setZoom(zoomToFit(kind, layout, { width: room.clientWidth, height: room.clientHeight }, pages))
      },
      // The two flags exclude each other: 'mine' sets the one of this screen and clears the shared
      // one, 'everyone' does the reverse, and 'off' clears both. Where protection demands
      // tracking, 'off' is refused before either changes.
      setTracking: wanted => {
        if (wanted === 'off' && protection.mode === 'tracked') {
          toast('التعقب مطلوب في هذا المستند المحمي')
          return
        }
        setJustMine(wanted === 'mine')
        writeLayout(ydoc, { trackChanges: wanted === 'everyone' }) // for every device, so no undo here takes it back
      },
    }),
    [lasting, ydoc, docId, session, dialogs, toast, workspace, setJustMine, ...Object.values(values)],
  )
}
