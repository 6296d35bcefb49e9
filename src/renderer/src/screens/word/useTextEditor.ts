// The screen's editors: opened on the page's elements, with one undo history for text and settings.

import type { Editor } from '@tiptap/core'
import { type RefObject, useCallback, useEffect, useRef, useState } from 'react'
import { Awareness } from 'y-protocols/awareness'
import type { Session } from '../../../../bridge'
import { changed } from '../../editor/actions'
import { openUndo } from '../../editor/live/extensions'
import { type EditorRequest, openEditor, pickCursorColor } from '../../editor/live/openEditor'
import { type DocLayout, setCarriedBands } from '../../editor/pageLayout'
import { CHANGED_SINCE } from '../../lib/undo'
import { carriedIn } from '../../office'
import { type ShowToast, useDialogs } from '../../ui'
import type { OpenedDocument } from '../document'

/**
 * Opens Tiptap editors on elements of the page, all of them on one Yjs document and one undo
 * manager, so that undoing in either half of a split goes through the same history. Both open and
 * openSecond go through openOn and answer the function that takes their editor down again. The
 * history is opened during the first render, ahead of the editors, and closed when the screen
 * goes.
 */
const FILLED = 'كتب جهاز آخر في ما أضفته، فبقي كما هو.'

export interface TextEditor {
  editor: Editor | null
  open: (element: HTMLElement) => () => void
  /** The editor of a split's lower half. */
  second: Editor | null
  openSecond: TextEditor['open']
  /**
   * Reads the length of the stack when called; a change of it renders nothing by itself.
   */
  undoDepth: () => number
  /**
   * Set once the editor reports content it does not know, and not taken back in this hook.
   */
  unknown: boolean
}

export function useTextEditor(
  { ydoc, awareness, atStart }: Pick<OpenedDocument, 'ydoc' | 'awareness' | 'atStart'>,
  session: Session,
  layout: RefObject<DocLayout>,
  toast: ShowToast,
): TextEditor {
  const { info } = useDialogs()
  const [undo] = useState(() => {
    setCarriedBands(carriedIn(ydoc)) // the first pages already show them
    return openUndo(ydoc)
  })
  const [color] = useState(pickCursorColor)
  const [editor, setEditor] = useState<Editor | null>(null)
  const [second, setSecond] = useState<Editor | null>(null)
  const [unknown, setUnknown] = useState(false)
  // A ref keeps the name from the first render, so a later change of it does not reopen the
  // editors.
  const name = useRef(session.user.name)

  const openOn = useCallback(
    (request: Pick<EditorRequest, 'element' | 'awareness' | 'label'>) => {
      // Declared ahead of the call because onPagesChange may come while openEditor is still
      // running; it is then null and the report is passed over.
      let opened: Editor | null = null
      opened = openEditor({
        ...request,
        ydoc,
        user: { name: name.current, color },
        undoManager: undo.manager,
        // Labels are filled in from the first.
        atStart: atStart || layout.current.mergeType === 'labels',
        // Read through the ref at each call, so a new layout reaches the editor without reopening
        // it.
        getLayout: () => layout.current,
        onPagesChange: () => opened && changed(opened),
        onPictureRefused: message => void info('تعذّر إدراج الصورة', message),
        onPictureLeft: () => void info('بقيت الصورة في مكانها', 'لا تبدأ في تلك الصفحة فقرة تحملها.'),
        onBreakLeft: () =>
          void info('بقي فاصل القسم', 'للنص قبله وبعده أعمدة مختلفة. لحذفه، اجعل أعمدتهما متماثلة أولًا.'),
        onUnknownContent: () => setUnknown(true),
      })
      return opened
    },
    [ydoc, undo, color, layout, info, atStart],
  )
  const open = useCallback(
    (element: HTMLElement) => {
      const opened = openOn({ element, awareness })
      setEditor(opened)
      return () => opened.destroy()
    },
    [openOn, awareness],
  )
  const openSecond = useCallback(
    (element: HTMLElement) => {
      // Its caret is shown to no other device.
      const own = new Awareness(ydoc)
      const opened = openOn({ element, awareness: own, label: 'الجزء الثاني من المستند' })
      // Both editors show the same document, so a position in one is good in the other. The lower
      // half starts at the caret of the upper.
      if (editor) opened.commands.setTextSelection(editor.state.selection.head)
      opened.commands.scrollIntoView()
      // The keyboard stays with the first editor although another has just been opened.
      editor?.view.focus()
      setSecond(opened)
      return () => {
        // Clears the state only if it still holds this editor; one opened since is kept.
        setSecond(shown => (shown === opened ? null : shown))
        // Removing a focused element leaves the body as the active one. If something else has the
        // focus, it keeps it.
        const hadKeyboard = document.activeElement === document.body
        if (hadKeyboard && editor && !editor.isDestroyed) editor.view.focus()
        // Once tabs and panes that worked on it have let go.
        setTimeout(() => {
          // The editor goes before the awareness it was opened on.
          opened.destroy()
          own.destroy()
        })
      }
    },
    [openOn, ydoc, editor],
  )
  useEffect(() => {
    undo.onSkipped = isFilled => toast(isFilled ? FILLED : CHANGED_SINCE)
  }, [undo, toast])
  // undo comes from useState and stays the same, so this runs when the screen is taken down, not
  // between renders.
  useEffect(() => () => undo.close(), [undo])

  const undoDepth = useCallback(() => undo.manager.undoStack.length, [undo])
  return { editor, open, second, openSecond, undoDepth, unknown }
}
