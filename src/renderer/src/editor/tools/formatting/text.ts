// Formatting of the selected text: its marks, and copying them from one place to another.

import type { Editor } from '@tiptap/core'
import type { Mark } from '@tiptap/pm/model'
import { changed } from '../../actions'
import { asOneStep } from '../../undo/steps'
import { LEAST_SIZE, MOST_SIZE, SIZES } from './choices'

/** Looks alone. Comments, revisions, links and languages are no formatting: clearing must not lose them. */
const FORMATTING = [
  'bold',
  'italic',
  'underline',
  'strike',
  'subscript',
  'superscript',
  'highlight',
  'textStyle',
  'code',
]

const isFormatting = (mark: Mark) => FORMATTING.includes(mark.type.name)

export interface TextStyleChange {
  color?: string | null
  fontFamily?: string | null
  fontSize?: string | null
  textEffect?: string | null
}

/** Null takes one away. */
export const setTextStyle = (editor: Editor, change: TextStyleChange): boolean =>
  asOneStep(editor, () => editor.chain().focus().setMark('textStyle', change).removeEmptyTextStyle().run())

/** Other sizes are left alone. */
export function setSize(editor: Editor, points: number): void {
  if (points >= LEAST_SIZE && points <= MOST_SIZE) setTextStyle(editor, { fontSize: `${points}pt` })
}

/** The next size of the list, upwards or downwards; none at its end. */
export const nextSize = (size: number, step: 1 | -1): number | undefined =>
  step === 1 ? SIZES.find(other => other > size) : SIZES.findLast(other => other < size)

export const clearFormatting = (editor: Editor): boolean =>
  asOneStep(editor, () =>
    FORMATTING.reduce((chain, name) => chain.unsetMark(name), editor.chain().focus()).run(),
  )

interface Painter {
  marks: readonly Mark[]
  stop: () => void
}

const painters = new WeakMap<Editor, Painter>()

export const isPainting = (editor: Editor): boolean => painters.has(editor)

/** Copies the formatting at the start of the selection; the next text that is selected with the pointer gets it. */
export function togglePainter(editor: Editor): void {
  const painter = painters.get(editor)
  if (painter) {
    painter.stop()
    return
  }

  const { selection, storedMarks } = editor.state
  const { $from, empty } = selection
  const marks = (empty ? storedMarks : $from.marksAcross($from)) ?? $from.marks()
  armPainter(editor, marks.filter(isFormatting))
}

/** What was copied in one half of a split is painted in the half that is entered next. */
export function handPainter(from: Editor, to: Editor): void {
  const painter = painters.get(from)
  if (!painter || from === to) return
  painter.stop()
  // Each editor has a schema of its own.
  const marks = painter.marks.map(mark => to.schema.markFromJSON(mark.toJSON()))
  armPainter(to, marks)
}

function armPainter(editor: Editor, marks: readonly Mark[]): void {
  const page = editor.view.dom
  // The editor hears of the new selection a moment after the pointer is released.
  const onRelease = () => setTimeout(() => paint(editor), SETTLED)
  const onKeyDown = ({ key }: KeyboardEvent) => key === 'Escape' && stop()
  const stop = () => {
    page.removeEventListener('pointerup', onRelease)
    page.removeEventListener('keydown', onKeyDown)
    page.classList.remove('painting')
    editor.off('destroy', stop)
    painters.delete(editor)
    if (!editor.isDestroyed) changed(editor)
  }
  page.addEventListener('pointerup', onRelease)
  page.addEventListener('keydown', onKeyDown)
  page.classList.add('painting')
  editor.on('destroy', stop)
  painters.set(editor, { marks, stop })
  changed(editor)
}

const SETTLED = 30 // ms

function paint(editor: Editor): void {
  const painter = painters.get(editor)
  if (!painter || editor.isDestroyed || editor.state.selection.empty) return
  const { tr, selection, schema } = editor.state
  for (const { $from, $to } of selection.ranges) {
    for (const name of FORMATTING) tr.removeMark($from.pos, $to.pos, schema.marks[name])
    for (const mark of painter.marks) tr.addMark($from.pos, $to.pos, mark)
  }
  painter.stop()
  asOneStep(editor, () => editor.view.dispatch(tr))
}
