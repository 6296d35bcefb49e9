// The rich-text editor over an open document. A second one on the same document shares its undo history.

import { Editor, type Extensions } from '@tiptap/core'
import { Selection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import type { Awareness } from 'y-protocols/awareness'
import type * as Y from 'yjs'
import { bridge } from '../../../../bridge'
import { tr } from '../../i18n'
import { beginsStep } from '../../lib/typedSteps'
import { jumpToBookmark } from '../insert'
import { type DocLayout, dropInText, pageExtensions } from '../pageLayout'
import { setReferenceContext } from '../references'
import { isPasted } from '../review/replacement'
import { watchThreads } from '../review/threadMerging'
import { splitHistory } from '../undo/steps'
import { editorExtensions } from './extensions'
import { endWithParagraph } from './firstContent'
import { followCaret, isAllSelected, SCROLL_MARGIN, SCROLL_THRESHOLD } from './followCaret'
import { imageFiles, insertImages, isPictureByName, takeInPictures } from './images'

const CURSOR_COLORS = ['#c2410c', '#0f766e', '#7c3aed', '#be185d', '#1d4ed8', '#4d7c0f']

/** One for each screen, whatever editors it has. */
export const pickCursorColor = (): string => CURSOR_COLORS[Math.floor(Math.random() * CURSOR_COLORS.length)]

export interface EditorRequest {
  element: HTMLElement
  ydoc: Y.Doc
  awareness: Awareness
  user: { name: string; color: string }
  undoManager: Y.UndoManager
  getLayout: () => DocLayout
  onPagesChange: () => void
  onPictureRefused: (message: string) => void
  /** A picture stays where it was, as no page has a place for it where it was dropped. */
  onPictureLeft: () => void
  /** A section break stays, as the text on its sides has different columns. */
  onBreakLeft: () => void
  /** The document holds what this version does not know: it can only be read. */
  onUnknownContent: () => void
  /** It opens on its first page, as a template does, and a file that somebody wants to read. */
  atStart?: boolean
  /** Its accessible name, in Arabic. */
  label?: string
  /** More behaviour for this editor alone. */
  extensions?: Extensions
}

/** A line stays under the pointer that has pressed it and marks words in it, also at the edge of the view. */
function isUnderPointer(view: EditorView): boolean {
  if (!Reflect.get(view, 'input').mouseSelecting) return false
  const { anchor, head } = view.state.selection
  const [{ top }, now] = [anchor, head].map(pos => view.coordsAtPos(pos))
  return Math.abs(now.top - top) < now.bottom - now.top
}

/** With the caret in the first lines, the page is seen from its edge. */
function showTop(view: EditorView): boolean {
  const { head } = view.state.selection
  const workspace = view.dom.closest('.workspace')
  if (!workspace || head > (view.state.doc.firstChild?.nodeSize ?? 0)) return false
  const depth = view.coordsAtPos(head).bottom - workspace.getBoundingClientRect().top + workspace.scrollTop
  if (depth > workspace.clientHeight / 2) return false
  workspace.scrollTop = 0
  return true
}

export function openEditor(request: EditorRequest): Editor {
  const { element, ydoc, getLayout, onPagesChange, onPictureRefused, extensions = [] } = request
  const insertPictures = (files: File[], pos: number) => {
    void insertImages(editor, files, pos, onPictureRefused)
    return true
  }
  /** Cut, paste and drop are steps of undo, however soon they follow each other or the typing. */
  const ownStep = () => {
    splitHistory(editor)
    queueMicrotask(() => splitHistory(editor))
    return false
  }
  const stepFrom = (event: Event) => {
    if (beginsStep(event)) splitHistory(editor)
    return false
  }
  watchThreads(ydoc)
  endWithParagraph(ydoc)
  const editor: Editor = new Editor({
    element,
    enableCoreExtensions: { delete: false }, // it looks through every edit for deletions, which nobody here asks for
    injectCSS: false, // a style sheet that comes after the text lays out all of it a second time
    extensions: [
      ...editorExtensions(request),
      ...pageExtensions({
        getLayout,
        onPictureLeft: request.onPictureLeft,
        onBreakLeft: request.onBreakLeft,
        onPagesChange: () => {
          onPagesChange()
          keepCaretInSight()
        },
      }),
      ...extensions,
    ],
    editorProps: {
      scrollMargin: SCROLL_MARGIN,
      scrollThreshold: SCROLL_THRESHOLD,
      handleScrollToSelection: view => isAllSelected(view) || isUnderPointer(view) || showTop(view),
      handleDOMEvents: {
        cut: ownStep,
        paste: ownStep,
        drop() {
          queueMicrotask(dropInText(editor))
          return ownStep()
        },
        mousedown: (_view, event) => stepFrom(event),
        keydown: (_view, event) => stepFrom(event),
      },
      attributes: {
        class: 'doc-content',
        spellcheck: 'false',
        'aria-label': tr(request.label ?? 'محتوى المستند'),
      },
      handlePaste(view, { clipboardData }, slice) {
        const files = imageFiles(clipboardData?.files)
        const isMarkup = clipboardData?.types.includes('text/html') && !isPictureByName(slice)
        if (!files.length || isMarkup) return false
        return insertPictures(files, view.state.selection.from)
      },
      handleDrop(view, { dataTransfer, clientX, clientY }) {
        const files = imageFiles(dataTransfer?.files)
        if (!files.length) return false
        const at = view.posAtCoords({ left: clientX, top: clientY })
        return insertPictures(files, at?.pos ?? view.state.selection.from)
      },
      handleClick(view, _pos, event) {
        const address = (event.target as Element).closest?.('a')?.getAttribute('href')
        if (!address || !(event.ctrlKey || event.metaKey)) return false
        if (address.startsWith('#')) jumpToBookmark(editor, address.slice(1))
        // In text that can only be read, the window follows every click on a link.
        else if (view.editable) void bridge?.openExternal(address)
        return true
      },
    },
  })
  editor.on('transaction', ({ transaction }) => {
    if (isPasted(transaction)) void takeInPictures(editor, transaction, onPictureRefused)
  })
  const keepCaretInSight = followCaret(editor, ydoc)
  setReferenceContext(editor, { ydoc, layout: getLayout })
  // Now and not, as the framework would, after the first pages are laid out: whoever opens a document may type at once.
  // One writes on at the end, except in a long document: its end is not drawn yet, and it begins with its first page.
  const { state, view } = editor
  const isWhole = !request.atStart && view.dom.lastElementChild?.checkVisibility()
  // Behind a table of contents, which the first letter would replace if it were selected.
  const start = Selection.findFrom(state.doc.resolve(0), 1, true) ?? Selection.atStart(state.doc)
  view.dispatch(state.tr.setSelection(isWhole ? Selection.atEnd(state.doc) : start))
  if (isWhole) view.dispatch(view.state.tr.scrollIntoView())
  view.focus()
  return editor
}
