// One editor's page area with what stands on it: the open note, ink being written, its replay.

import type { Editor } from '@tiptap/core'
import { type RefObject, useEffect, useRef } from 'react'
import { flushSync } from 'react-dom'
import type { EditorActions } from '../../editor/actions'
import { isWriting } from '../../editor/input'
import { LAYOUT_OPTIONS_EVENT } from '../../editor/insert'
import type { DocLayout } from '../../editor/pageLayout'
import { NOTE_EVENT } from '../../editor/references'
import { InkOverlay, InkReplay } from '../../editor/tools/draw/InkOverlay'
import { openBand } from '../../editor/tools/insert/bands'
import { NoteEditor } from '../../editor/tools/notes'
import { editDrawing, takesWords } from '../../editor/tools/objectFormat/FormatTab'
import { MarginCards } from '../../editor/tools/review/MarginCards'
import { MarkupRules } from '../../editor/tools/review/MarkupRules'
import { keepSelection, PageArea, pointAt } from '../../editor/workspace'
import type { ScreenState } from './useScreenState'

/**
 * Draws one editor's page area and listens to events on its DOM. View, zoom and ink tool come from
 * the actions, the open note and the replay from the screen state. Where two pages share that
 * state, isActive decides which one shows the note editor and the replay, and second leaves out
 * the markup rules. usePageEvents turns clicks, keys and custom events into calls on the same
 * actions.
 */
export interface PageProps {
  editor: Editor | null
  actions: EditorActions
  screen: ScreenState
  shown: DocLayout
  /** The ribbon acts on this editor. */
  isActive: boolean
  /** The lower half of a split. */
  second?: boolean
  workspace: RefObject<HTMLDivElement | null>
  open: (element: HTMLElement) => () => void
}

/**
 * The rest, named area, holds second, workspace and open and goes to PageArea as it came. All that
 * stands on the page waits for a non-null editor, so the area itself can be drawn before there is
 * one.
 */
export function Page({ editor, actions, screen, shown, isActive, ...area }: PageProps) {
  const { view, zoom, setZoom, inkTool, toast } = actions
  usePageEvents(editor, actions)
  return (
    <PageArea
      {...area}
      editor={editor}
      layout={shown}
      view={view}
      zoom={zoom}
      setZoom={setZoom}
      selectsInk={inkTool?.type === 'select'}
    >
      {editor && !area.second && <MarkupRules editor={editor} actions={actions} />}
      {editor && <MarginCards editor={editor} actions={actions} />}
      {editor && inkTool && <InkOverlay editor={editor} tool={inkTool} toast={toast} />}
      {editor && isActive && screen.replay > 0 && (
        <InkReplay key={screen.replay} editor={editor} onDone={screen.endReplay} />
      )}
      {editor && isActive && screen.noteOpen && (
        <NoteEditor
          key={screen.noteOpen}
          editor={editor}
          id={screen.noteOpen}
          onClose={() => actions.openNote(null)}
        />
      )}
    </PageArea>
  )
}

/** What opens a note, a header, a drawing or a context menu. */
function usePageEvents(editor: Editor | null, actions: EditorActions): void {
  const { openNote, openContextMenu } = actions
  // Refreshed on each render, so the click and key listeners find the current actions without the
  // effect having to take down and add its listeners whenever the actions object changes.
  const latest = useRef(actions)
  latest.current = actions
  useEffect(() => {
    if (!editor) return
    const { dom } = editor.view
    // At once: the next key belongs to the note already.
    const onNote = (event: Event) => flushSync(() => openNote((event as CustomEvent<string>).detail))
    const onMenu = (event: PointerEvent) => {
      event.preventDefault()
      openContextMenu(pointAt(editor, event))
    }
    const onOptions = (event: Event) => {
      const { x, y } = (event as CustomEvent<{ x: number; y: number }>).detail
      openContextMenu({ x, y, layoutOnly: true })
    }
    // Serves click and dblclick alike: openBand gets both, while a picture is edited on the double
    // one only. closest also finds the picture when the press lands on a child of its container.
    const onClick = (event: MouseEvent) => {
      const context = { editor, actions: latest.current }
      openBand(context, event)
      const isPicture = event.target instanceof Element && event.target.closest('[data-resize-container]')
      if (event.type === 'dblclick' && isPicture) editDrawing(context)
    }
    // At once: the letter belongs to the dialog already. The text would take its caret away from the shape.
    const onKey = (event: KeyboardEvent) => {
      if (!isWriting(event) || !takesWords(editor)) return
      // Registered for the capture phase, this keeps the key from the editor's bubbling handlers.
      // The default action is not prevented, so the letter is typed into whatever has the focus
      // once flushSync returns.
      event.stopImmediatePropagation()
      flushSync(() => editDrawing({ editor, actions: latest.current }))
    }
    // One abort takes off every listener below, even the inline mousedown one, which has no name
    // to remove it by.
    const listening = new AbortController()
    const { signal } = listening
    dom.addEventListener(NOTE_EVENT, onNote, { signal })
    dom.addEventListener('mousedown', event => keepSelection(editor, event), { capture: true, signal })
    dom.addEventListener('keydown', onKey, { capture: true, signal })
    dom.addEventListener('contextmenu', onMenu, { signal })
    for (const type of ['click', 'dblclick'] as const) dom.addEventListener(type, onClick, { signal })
    window.addEventListener(LAYOUT_OPTIONS_EVENT, onOptions, { signal })
    return () => listening.abort()
  }, [editor, openNote, openContextMenu])
}
