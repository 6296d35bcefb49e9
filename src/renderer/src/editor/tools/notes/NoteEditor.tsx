// The editor of a footnote or endnote, laid over its row on the page. What is typed goes into the note's reference mark.

import { Editor, type EditorEvents } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { Selection } from '@tiptap/pm/state'
import { ySyncPluginKey } from '@tiptap/y-tiptap'
import { useLayoutEffect, useRef } from 'react'
import type * as Y from 'yjs'
import { tr } from '../../../i18n'
import { chordsOf } from '../../../lib/chords'
import { onFirstKey } from '../../../lib/firstKey'
import { LATELY } from '../../../lib/latelyWritten'
import { offerOrphan } from '../../../lib/orphans'
import { beginsStep } from '../../../lib/typedSteps'
import { TypedLinks } from '../../input/typedLinks'
import { setReferenceContext, sourceKeeper } from '../../references/context'
import { noteRevisions, withNoteRevisions } from '../../schema'
import { HOME_SIDE } from '../../schema/sides'
import { noteLooks, OtherLetters } from '../../styles'
import { splitHistory } from '../../undo/steps'
import {
  clearsNote,
  DELETED,
  isWrittenOver,
  lettersOf,
  offerNote,
  referenceOf,
  type Written,
} from './clearedNote'
import { joinNotes, parseNote, readNote, writeNote } from './noteText'
import { isForLetters, setOpenNote } from './openNote'
import './notes.css'

interface NoteEditorProps {
  editor: Editor
  id: string
  onClose: () => void
}

const SAVE_MS = 150
const LOOK_MS = 300 // the row moves when pages are laid out anew

const HISTORY: Record<string, 'undo' | 'redo'> = {
  'Ctrl+Z': 'undo',
  'Ctrl+Y': 'redo',
  'Ctrl+Shift+Z': 'redo',
}

const BESIDE_MARK = { width: 420, gap: 8 } // page px

/** In a view without pages notes have no rows: the editor stands under its mark in the text. */
function underMark(mark: DOMRect, sheet: DOMRect, zoom: number): Pick<DOMRect, 'left' | 'top' | 'width'> {
  const gap = BESIDE_MARK.gap * zoom
  const width = Math.min(BESIDE_MARK.width * zoom, sheet.width - 2 * gap)
  const left = Math.max(sheet.left + gap, Math.min(mark.left, sheet.right - gap - width))
  return { left, top: mark.bottom + gap, width }
}

const ROW_LOOK = `--doc-font --doc-fonts --arabic-base --arabic-space --note-line --arabic-note-line`.split(
  ' ',
)

/** The editor covers its row: it shows the row's number itself, and sets its lines alike. */
function dressLike(element: HTMLElement, row: HTMLElement): void {
  const label = (row.querySelector('.pw-note-mark') ?? row).textContent
  const shown = getComputedStyle(row)
  element.style.setProperty('--note-label', JSON.stringify(label))
  for (const name of ROW_LOOK) element.style.setProperty(name, shown.getPropertyValue(name))
}

export function NoteEditor({ editor: main, id, onClose }: NoteEditorProps) {
  const box = useRef<HTMLDivElement>(null)
  const close = useRef(onClose)
  close.current = onClose

  useLayoutEffect(() => {
    const element = box.current!
    let stored: string = referenceOf(main, id)?.node.attrs.content ?? ''
    const { extensions, doc } = readNote(stored)
    let scrolled = false // to its row on the page
    let saved = doc // what `stored` holds, as this editor has it
    let timer: ReturnType<typeof setTimeout> | undefined
    /** What this user has written in it, until others have taken that away. */
    let own: Written | null = null
    /** Another device has just taken away all that it knew of the text. */
    let isCleared = false
    /** It has just changed the document. */
    let isTheirs = false
    let endAsking: () => void = () => undefined
    const stepFrom = (_view: unknown, event: Event) => {
      if (beginsStep(event)) {
        save()
        splitHistory(main)
      }
      return false
    }
    const note = new Editor({
      element,
      extensions: [...extensions, OtherLetters, TypedLinks],
      content: doc.toJSON(),
      injectCSS: false,
      editorProps: {
        handleScrollToSelection: () => !scrolled, // it has no place yet
        handleDOMEvents: { keydown: stepFrom, mousedown: stepFrom },
        attributes: ({ doc }) => ({
          class: 'note-text',
          ...(doc.textContent ? { dir: 'auto' } : { dir: HOME_SIDE, 'data-empty': '' }),
          spellcheck: 'false',
          'aria-label': tr('نص الحاشية'),
        }),
      },
      onUpdate: ({ transaction }) => {
        if (!transaction.getMeta(ySyncPluginKey)?.isTheirs) {
          const before = own?.doc.eq(transaction.before) ? own.before : transaction.before
          const { doc, selection } = note.state
          own = { before, doc, caret: selection.head, at: Date.now() }
        }
        clearTimeout(timer)
        timer = setTimeout(save, SAVE_MS)
      },
    })
    const settings = { fileLooks: noteLooks(main) }
    const ydoc = sourceKeeper(main)
    if (ydoc) setReferenceContext(note, { ydoc, layout: () => settings })
    setOpenNote(main, { editor: note, write: save })
    saved = note.state.doc
    // Now and not, as the framework would, a frame later: the first letters would go into the document.
    note.view.dispatch(note.state.tr.setSelection(Selection.atEnd(saved)))
    note.view.focus()

    function save(): void {
      clearTimeout(timer)
      timer = undefined
      const reference = referenceOf(main, id)
      if (!reference || note.state.doc.eq(saved)) return
      const revisions = noteRevisions(reference.node.attrs.content)
      const written = withNoteRevisions(writeNote(note.state.doc), revisions)
      stored = written
      saved = note.state.doc
      main.view.dispatch(main.state.tr.setNodeAttribute(reference.pos, 'content', written))
      takeOver() // a protected document may have refused it
    }

    /** Another device, or undo, changed the note: it is shown, together with what was typed here meanwhile. */
    function takeOver(): void {
      if (note.isDestroyed) return
      const now: string | undefined = referenceOf(main, id)?.node.attrs.content
      const [wasCleared, wasTheirs] = [isCleared, isTheirs]
      isCleared = false
      isTheirs = false
      if (now === undefined || now === stored) return
      const there = parseNote(note.schema, now)
      if (!there) return
      if (own && Date.now() - own.at > LATELY) own = null
      const both = joinNotes(saved, note.state.doc, there)
      const isGone =
        (wasCleared && !there.textContent.includes(saved.textContent.trim())) ||
        (wasTheirs && !!own && isWrittenOver(own, both))
      if (isGone) offerCleared(there)
      const joined = isGone ? there : both
      stored = now
      saved = there
      const { tr, selection } = note.state
      if (joined.eq(note.state.doc)) return
      const start = joined.content.findDiffStart(note.state.doc.content) ?? 0
      const end = joined.content.findDiffEnd(note.state.doc.content)
      const overlap = end ? Math.max(0, start - Math.min(end.a, end.b)) : 0
      if (end) tr.replace(start, end.b + overlap, joined.slice(start, end.a + overlap))
      tr.setSelection(selection.map(tr.doc, tr.mapping))
      // Words that have their look.
      note.view.dispatch(tr.setMeta(ySyncPluginKey, { isChangeOrigin: true, isTheirs: wasTheirs }))
    }

    const caretIn = (doc: PmNode, caret: number) =>
      note.view.hasFocus() ? lettersOf(doc, caret).length : undefined

    /** Another device cleared the text, or wrote over it. Whoever only stood there is asked when he types on. */
    function offerCleared(left: PmNode): void {
      const { doc, selection } = note.state
      const last = own && !own.doc.eq(doc) ? own : { doc, caret: selection.head }
      const cleared = { before: last.doc, writingAt: last.caret, caret: caretIn(last.doc, last.caret) }
      const offer = () => !!shared && offerNote(main, shared, id, cleared)
      endAsking()
      if (own) offer()
      else
        endAsking = onFirstKey(
          target => element.contains(target),
          isWriting => isWriting && note.state.doc.eq(left) && offer(),
        )
      own = null
    }

    /** Another device deleted the note's mark: the words, and the keys that follow, go on in a card. */
    function offerWords(): void {
      if (note.isDestroyed || main.isDestroyed || referenceOf(main, id)) return
      const { doc, selection } = note.state
      const caret = caretIn(doc, selection.head)
      if (shared) offerOrphan(shared, { message: DELETED, text: lettersOf(doc), caret })
      close.current()
    }

    /** The caret goes behind the note's mark: what is pressed next works there, and not where it stood pages away. */
    const finish = () => {
      save()
      close.current()
      const reference = referenceOf(main, id)
      if (reference) main.commands.setTextSelection(reference.pos + reference.node.nodeSize)
    }
    /** By a key, as after a search: commands work where the caret is. */
    const onFocus = () => {
      save()
      close.current()
    }
    const onPress = (event: Event) => {
      if (!element.contains(event.target as Node) && !isForLetters(event.target)) finish()
    }
    const onKeyDown = (event: KeyboardEvent) => {
      const history = chordsOf(event).map(chord => HISTORY[chord])[0]
      if (history) {
        save()
        main.commands[history]()
      } else if (event.key === 'Escape' && !event.isComposing) {
        finish()
        main.view.focus()
        main.commands.scrollIntoView()
      } else return
      event.preventDefault()
      event.stopPropagation()
    }

    let frame = 0
    const place = () => {
      const sheet = element.closest<HTMLElement>('.page-sheet')
      const reference = main.storage.pagination.paused ? referenceOf(main, id) : undefined
      const mark = reference && main.view.nodeDOM(reference.pos)
      const row =
        mark instanceof HTMLElement
          ? mark
          : sheet?.querySelector<HTMLElement>(`.pw-note-row[data-note="${CSS.escape(id)}"]`)
      if (!sheet || !row) return
      const outer = sheet.getBoundingClientRect()
      const zoom = outer.width / sheet.offsetWidth
      const inner =
        row === mark ? underMark(row.getBoundingClientRect(), outer, zoom) : row.getBoundingClientRect()
      const next = [inner.left - outer.left, inner.top - outer.top, inner.width].map(length => length / zoom)
      const { style } = element
      const before = [style.left, style.top, style.width].map(Number.parseFloat)
      const moved = next.reduce((sum, length, i) => sum + Math.abs(length - before[i]), 0)
      if (!(moved < 0.5))
        Object.assign(style, { left: `${next[0]}px`, top: `${next[1]}px`, width: `${next[2]}px` })
      dressLike(element, row)
      style.opacity = '1'
      if (!scrolled || moved >= 0.5)
        (row === mark ? element : row).scrollIntoView({ block: 'nearest', inline: 'nearest' })
      scrolled = true
    }
    const onTransaction = ({ transaction }: EditorEvents['transaction']) => {
      queueMicrotask(takeOver) // once what two wrote at the same time is put together
      // Lines that others split or join are put right before this is looked at.
      const isFromOthers = transaction.getMeta(ySyncPluginKey)?.isUndoRedoOperation === false
      isTheirs ||= isFromOthers
      if (isFromOthers && !referenceOf(main, id)) queueMicrotask(offerWords)
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(place)
    }

    const shared: Y.Doc | undefined = ySyncPluginKey.getState(main.state)?.doc
    const onChange = (change: Y.Transaction) => {
      isCleared ||= clearsNote(change, id)
    }

    place()
    shared?.on('afterTransaction', onChange)
    const clock = setInterval(place, LOOK_MS)
    main.on('transaction', onTransaction)
    main.on('focus', onFocus)
    element.addEventListener('keydown', onKeyDown)
    document.addEventListener('mousedown', onPress, true)
    return () => {
      save()
      endAsking()
      shared?.off('afterTransaction', onChange)
      clearInterval(clock)
      cancelAnimationFrame(frame)
      main.off('transaction', onTransaction)
      main.off('focus', onFocus)
      document.removeEventListener('mousedown', onPress, true)
      setOpenNote(main, null)
      note.destroy()
    }
  }, [main, id])

  return <div className="note-editor" ref={box} data-ui="" style={{ opacity: 0 }} />
}
