// What the screen tells its editor: whether it may be written in, how changes are tracked, and what fields show.

import type { Editor } from '@tiptap/core'
import { useEffect, useLayoutEffect, useMemo, useRef } from 'react'
import { setDrawingTheme } from '../../drawing'
import { type EditorActions, isPaged, surfaceOf } from '../../editor/actions'
import { type Design, designOf, drawingThemeOf } from '../../editor/design'
import { setDocMeta } from '../../editor/insert'
import { type DocLayout, setBandValues } from '../../editor/pageLayout'
import { observeSources } from '../../editor/references'
import { isProtected } from '../../editor/review'
import { useMergePreview } from '../../editor/tools/mailings/merge'
import { outlineState, setOutline, showSyllables } from '../../editor/view'
import { reviewClasses } from '../../editor/workspace'
import { VIEWS } from '../../editor/workspace/lists'

/** A message for every refused key would be one long message. */
const BLOCKED_MS = 2500
/** Until the pages stand that another view asks for. */
const PAGES_MS = 300

interface SettingsOptions {
  editor: Editor | null
  actions: EditorActions
  shown: DocLayout
  /** The document holds what this version does not know. */
  unknown: boolean
}

/**
 * Answers the design in force. All of it is told before anything is drawn: the first pages would otherwise be measured
 * several times.
 */
export function useEditorSettings({ editor, actions, shown, unknown }: SettingsOptions): Design {
  const { view, viewing, review, tracking, reviewAuthor, layout, title, session, ydoc, toast } = actions
  const { protection, citationStyle, notes } = layout
  const design = useMemo(() => designOf(shown), [shown])
  const paged = isPaged(view)
  const editable = !viewing && !unknown && !VIEWS[view.mode].readOnly

  useLayoutEffect(() => {
    if (editor && editor.isEditable !== editable) editor.setEditable(editable, false)
  }, [editor, editable])

  const blockedAt = useRef(0)
  useLayoutEffect(() => {
    if (!editor) return
    Object.assign(editor.storage.trackChanges, {
      enabled: tracking,
      author: reviewAuthor,
      trackFormatting: review.trackFormatting,
    })
    Object.assign(editor.storage.editProtection, {
      mode: protection.mode,
      formatting: protection.formatting,
      onBlocked: (isPart: boolean) => {
        if (Date.now() - blockedAt.current < BLOCKED_MS) return
        blockedAt.current = Date.now()
        toast(
          protection.mode === 'tracked' && !isPart
            ? 'لا يمكن قبول التغييرات أو رفضها في هذا المستند المحمي'
            : 'هذا الجزء من المستند محمي من التغيير',
        )
      },
    })
  }, [editor, tracking, reviewAuthor, review.trackFormatting, protection, toast])

  useLayoutEffect(() => {
    if (!editor) return
    const classes = [...reviewClasses(review), isProtected(protection) && 'protected'].filter(Boolean)
    // The framework draws the element's attributes anew whenever its options change.
    editor.setOptions({
      editorProps: {
        ...editor.options.editorProps,
        attributes: {
          ...(editor.options.editorProps.attributes as Record<string, string>),
          class: ['doc-content', ...classes].join(' '),
        },
      },
    })
  }, [editor, review, protection])

  useLayoutEffect(() => setDrawingTheme(drawingThemeOf(design)), [design])

  useLayoutEffect(() => {
    if (!editor) return
    setDocMeta(editor, { title, author: session.user.name, fileName: title })
    setBandValues(title)
    redraw(editor)
  }, [editor, title, session.user.name])

  // biome-ignore lint/correctness/useExhaustiveDependencies: citations and notes are drawn from these settings
  useLayoutEffect(() => {
    if (editor) redraw(editor)
  }, [editor, citationStyle, notes])
  useLayoutEffect(() => (editor ? observeSources(ydoc, () => redraw(editor)) : undefined), [editor, ydoc])

  // biome-ignore lint/correctness/useExhaustiveDependencies: pages are measured anew when any of these change
  useLayoutEffect(() => {
    if (!editor) return
    const { pagination } = editor.storage
    pagination.paused = !paged
    pagination.refresh()
  }, [editor, paged, shown, review])

  const outline = view.mode === 'outline'
  useLayoutEffect(() => {
    if (editor && outlineState(editor).on !== outline) setOutline(editor, { on: outline })
  }, [editor, outline])
  const syllables = view.immersive && view.syllables
  useLayoutEffect(() => {
    if (editor && editor.storage.syllables.on !== syllables) showSyllables(editor, syllables)
  }, [editor, syllables])

  useMergePreview(editor, actions)
  useCaretInView(editor, view)

  return design
}

/** Of pages side by side, the caret's is shown whole. */
function showCaret({ view, state, storage, commands }: Editor): void {
  const page = storage.pagination.pageAt(state.selection.head)
  const band = view.dom.querySelector(`.pages-across .pw-header[data-page="${page}"]`)
  band?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  commands.scrollIntoView()
}

/** In another view the text stands elsewhere: one goes on where the caret is. */
function useCaretInView(editor: Editor | null, view: EditorActions['view']): void {
  const look = [view.mode, surfaceOf(view), view.imWidth, view.spacing].join()
  const before = useRef(look)
  useEffect(() => {
    if (before.current === look || !editor) return
    before.current = look
    const show = () => void (editor.isDestroyed || showCaret(editor))
    show()
    const timer = setTimeout(show, PAGES_MS)
    // Nobody who has turned the page by then is taken back.
    const stop = () => clearTimeout(timer)
    const acts = ['keydown', 'wheel', 'pointerdown'] as const
    for (const act of acts) window.addEventListener(act, stop, true)
    return () => {
      stop()
      for (const act of acts) window.removeEventListener(act, stop, true)
    }
  }, [editor, look])
}

/** Fields and references show their present values at the next transaction. */
function redraw(editor: Editor): void {
  if (editor.isDestroyed) return
  editor.view.dispatch(editor.state.tr.setMeta('addToHistory', false))
  editor.storage.pagination.refresh()
}
