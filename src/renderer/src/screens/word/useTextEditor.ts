// The screen's editor: opened on the page's element, with one undo history for text and settings.

import type { Editor } from '@tiptap/core'
import { type RefObject, useCallback, useEffect, useRef, useState } from 'react'
import type { Session } from '../../../../bridge'
import { changed } from '../../editor/actions'
import { openUndo } from '../../editor/live/extensions'
import { openEditor, pickCursorColor } from '../../editor/live/openEditor'
import type { DocLayout } from '../../editor/pageLayout'
import { useDialogs } from '../../ui'
import type { OpenedDocument } from '../document'

export interface TextEditor {
  editor: Editor | null
  open: (element: HTMLElement) => () => void
  undoDepth: () => number
  unknown: boolean
}

export function useTextEditor(
  { ydoc, awareness }: Pick<OpenedDocument, 'ydoc' | 'awareness'>,
  session: Session,
  layout: RefObject<DocLayout>,
): TextEditor {
  const { info } = useDialogs()
  const [undo] = useState(() => openUndo(ydoc))
  const [color] = useState(pickCursorColor)
  const [editor, setEditor] = useState<Editor | null>(null)
  const [unknown, setUnknown] = useState(false)
  const name = useRef(session.user.name)

  const open = useCallback(
    (element: HTMLElement) => {
      let opened: Editor | null = null
      opened = openEditor({
        element,
        ydoc,
        awareness,
        user: { name: name.current, color },
        undoManager: undo.manager,
        getLayout: () => layout.current,
        onPages: () => opened && changed(opened),
        onPictureRefused: message => void info('تعذّر إدراج الصورة', message),
        onUnknownContent: () => setUnknown(true),
      })
      setEditor(opened)
      return () => opened?.destroy()
    },
    [ydoc, awareness, undo, color, layout, info],
  )
  useEffect(() => () => undo.close(), [undo])

  const undoDepth = useCallback(() => undo.manager.undoStack.length, [undo])
  return { editor, open, undoDepth, unknown }
}
