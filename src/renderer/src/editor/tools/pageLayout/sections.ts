// Sections: the breaks that end them, and their columns. The last section's columns stand in the settings.

import type { Editor } from '@tiptap/core'
import type { Node as PmNode, ResolvedPos } from '@tiptap/pm/model'
import { Selection } from '@tiptap/pm/state'
import { highlighted } from '../../../lib/selectedParagraphs'
import type { EditorActions } from '../../actions'
import {
  type ColumnSettings,
  cleanColumns,
  type DocLayout,
  holderOf,
  pageDimensions,
  SETS_COLUMNS,
  topLevelBreaks,
} from '../../pageLayout'
import { breakInside, lineBelow } from '../../paragraph'
import type { Place } from '../../positions/objectPositions'
import { type NodeJson, partingPlace } from '../../schema'
import { TRACK_SKIP } from '../../schema/trackSkip'
import { asOneStep } from '../../undo/steps'

export type ColumnTarget = 'section' | 'forward' | 'doc'
export type SectionKind = 'nextPage' | 'continuous' | 'evenPage' | 'oddPage'

export function textWidthOf(layout: DocLayout): number {
  const gutter = layout.gutterPos === 'left' ? layout.gutter : 0
  return pageDimensions(layout).w - layout.marginLeft - layout.marginRight - gutter
}

export function columnsAt(doc: PmNode, pos: number, layout: DocLayout): ColumnSettings {
  const holder = holderOf(doc, pos)
  return cleanColumns(holder ? holder.node.attrs.columns : layout.columns)
}

export const columnsHere = ({ state }: Editor, layout: DocLayout): ColumnSettings =>
  columnsAt(state.doc, state.selection.from, layout)

const blockStart = ($pos: ResolvedPos) => ($pos.depth ? $pos.before(1) : $pos.pos)
const blockEnd = ($pos: ResolvedPos) => ($pos.depth ? $pos.after(1) : $pos.pos)

/** Where the selected blocks end, with breaks and rules behind the last line of them. */
function selectedEnd(selection: Selection): number {
  const end = Math.max(blockEnd(highlighted(selection).$to), blockStart(selection.$to))
  const { nodeBefore } = selection.$to.doc.resolve(end)
  return nodeBefore?.type.name === 'sectionBreak' ? end - nodeBefore.nodeSize : end
}

/** Whether nothing but empty paragraphs follows. */
function isLastText(doc: PmNode, end: number): boolean {
  let isLast = true
  doc.nodesBetween(Math.min(end, doc.content.size), doc.content.size, (node, pos) => {
    if (pos >= end && !(node.type.name === 'paragraph' && !node.childCount)) isLast = false
    return false
  })
  return isLast
}

export function applyColumns(
  editor: Editor,
  { layout, setLayout }: Pick<EditorActions, 'layout' | 'setLayout'>,
  columns: ColumnSettings,
  to: ColumnTarget,
): void {
  const { doc, selection, schema, tr } = editor.state
  const { $from } = highlighted(selection)
  const holder = holderOf(doc, $from.pos)
  const wanted = JSON.stringify(columns)
  const present = holder ? (holder.node.attrs.columns ?? '') : JSON.stringify(cleanColumns(layout.columns))
  const start = blockStart($from)
  // What is written on there belongs to the selected text.
  const end = selectedEnd(selection)
  const isToEnd = to === 'section' && !selection.empty && isLastText(doc, end)
  const setOn = (breaks: readonly Place[]) => {
    for (const { node, pos } of breaks)
      if (node.attrs.columns !== wanted) tr.setNodeAttribute(pos, 'columns', wanted)
  }
  const breakAt = (pos: number, text: string) => {
    // Before the first block it would end a section of nothing.
    if (pos > 0) tr.insert(pos, schema.nodes.sectionBreak.create({ kind: 'continuous', columns: text }))
  }

  if (to === 'doc') setOn(topLevelBreaks(doc))
  else if (to === 'forward') {
    setOn(topLevelBreaks(doc).filter(({ pos }) => pos >= start))
    breakAt(start, present)
  } else if (!selection.empty) {
    // Breaks that enclose the selected blocks already serve again, or chosen over and over they would pile up.
    const next = doc.nodeAt(end)
    const isBegun = doc.resolve(start).nodeBefore?.type.name === 'sectionBreak'
    if (next?.type.name === 'sectionBreak') setOn([{ node: next, pos: end, parent: doc }])
    else if (!isToEnd) breakAt(end, wanted)
    if (!isBegun) breakAt(start, present)
  } else if (holder) setOn([holder])

  const reachesEnd = to !== 'section' || (selection.empty && !holder) || isToEnd
  tr.setMeta(SETS_COLUMNS, true)
  // Columns are no tracked change: without these breaks, others would spread over the text around.
  if (editor.storage.editProtection?.mode !== 'tracked') tr.setMeta(TRACK_SKIP, true)
  asOneStep(editor, () => {
    if (tr.docChanged) editor.view.dispatch(tr)
    const wasRefused = tr.docChanged && editor.state.doc === doc
    if (reachesEnd && !wasRefused) setLayout({ columns })
  })
  editor.view.focus()
}

/**
 * Puts a block between the top-level blocks at the caret, and the caret after it. A list or a table goes on behind it; in
 * a text box there is no place for it.
 */
export function breakAtCursor(editor: Editor, content: NodeJson): void {
  asOneStep(editor, () => {
    const { state, storage } = editor
    if (state.selection.$from.depth > 1) {
      const { tr, schema } = state
      breakInside(tr, [schema.nodeFromJSON(content)], !storage.trackChanges?.enabled)
      editor.view.dispatch(tr)
      return
    }
    const { $from, empty } = state.selection
    if (empty && $from.parent.isTextblock) editor.commands.setTextSelection(partingPlace($from))
    const { $from: $caret } = editor.state.selection
    const isMidway = $caret.parentOffset > 0 && $caret.parentOffset < $caret.parent.content.size
    if (empty && $caret.depth === 1 && $caret.parent.isTextblock && isMidway) editor.commands.splitBlock()

    const { selection, schema, tr } = editor.state
    const { $from: $place } = selection
    const isBefore = $place.parent.isTextblock && $place.parentOffset === 0 && $place.parent.content.size > 0
    const place = !$place.depth ? selection.to : isBefore ? blockStart($place) : blockEnd($place)
    const node = schema.nodeFromJSON(content)
    const next = tr.doc.nodeAt(place)
    const isFollowed = next?.isTextblock || next?.type.name.endsWith('List')
    tr.insert(place, isFollowed ? node : [node, schema.nodeFromJSON(lineBelow(editor))])
    editor.view.dispatch(
      tr.setSelection(Selection.near(tr.doc.resolve(place + node.nodeSize + 1))).scrollIntoView(),
    )
  })
  editor.view.focus()
}

/** The text before it keeps its columns, and the text after it goes on with the same. */
export function insertSectionBreak(editor: Editor, layout: DocLayout, kind: SectionKind): void {
  const columns = JSON.stringify(columnsHere(editor, layout))
  breakAtCursor(editor, { type: 'sectionBreak', attrs: { kind, columns } })
}
