// Generated tables from the ribbon: inserted and updated with the page numbers that they leave behind themselves.

import type { Editor } from '@tiptap/core'
import type { EditorContext } from '../../actions'
import { edit } from '../../actions/edit'
import { type PagesContext, withPages } from '../../actions/withPages'
import { followBlock } from '../../live/followCaret'
import { cleanColumns, ONE_COLUMN } from '../../pageLayout'
import { pagesOf } from '../../positions'
import {
  AUTHORITY_CATEGORIES,
  followTables,
  type GeneratedTableSpec,
  hasFollowing,
  type Leader,
  newTableId,
  rowsFor,
  type TableKind,
  updateTables,
} from '../../references'
import type { NodeJson } from '../../schema'
import { columnsAt } from '../pageLayout/sections'
import { FIGURE, labelField } from './captions'
import { alignField, countOf, leaderField, pagesField, yesNo } from './fields'

const WITH_PAGES: readonly TableKind[] = ['figures', 'index', 'authorities']
/** A table that grows moves what it lists. Its numbers may make it grow again, but not for ever. */
const MOST_PASSES = 3

export const CATEGORIES = AUTHORITY_CATEGORIES.map((label, index) => ({ value: String(index + 1), label }))

/** Whatever moves pages changes the numbers in all of them. */
const updateNumbered = (editor: Editor) => updateTables(editor, WITH_PAGES)

/** One step of the history, with as many further passes as the page numbers need. */
function change(context: EditorContext, kind: TableKind, first: () => unknown): void {
  const { editor } = context
  if (editor.isDestroyed) return
  if (!WITH_PAGES.includes(kind)) return void edit(editor, first)
  withPages(context, () =>
    edit(editor, () => {
      let before: unknown = null
      first()
      for (let pass = 0; pass < MOST_PASSES && editor.state.doc !== before; pass++) {
        before = editor.state.doc
        pagesOf(editor)?.measure()
        updateNumbered(editor)
      }
    }),
  )
}

/** Before a copy leaves the document: lists of figures and sources say what it has by now. */
export function bringUpToDate(context: PagesContext): void {
  const { editor } = context
  if (!editor.isEditable || !hasFollowing(editor)) return
  withPages(context, () => {
    for (let pass = 0; pass < MOST_PASSES && followTables(editor); pass++) pagesOf(editor)?.measure()
  })
}

/** Says `done` unless there was no such table, or protection has refused the change. */
export function update(context: EditorContext, kind: TableKind, done: string): void {
  let updated = 0
  change(context, kind, () => {
    updated = updateTables(context.editor, [kind])
  })
  if (updated) context.actions.toast(done)
}

/** All that bear page numbers. */
export const updateAll = (context: EditorContext): void =>
  change(context, 'figures', () => updateNumbered(context.editor))

/** After the block of the caret, or above the line at whose start it stands: there the user writes on. */
function placeOfRows({ state }: Editor): number {
  const { $from, to } = state.selection
  if (!$from.depth) return to
  const { content, attrs } = $from.parent
  const isStart = $from.depth === 1 && !$from.parentOffset && (content.size > 0 || !attrs.pageBreakBefore)
  return isStart ? $from.before(1) : $from.after(1)
}

export function insertRows(context: EditorContext, spec: GeneratedTableSpec): void {
  const { editor, actions } = context
  change(context, spec.kind, () => {
    const { doc, schema, tr } = editor.state
    const place = placeOfRows(editor)
    const blocks = rowsFor(editor, spec)
    if (spec.kind === 'index' && spec.columns > 1) {
      // A break holds the columns of the section that it ends.
      blocks.unshift(sectionBreak(columnsAt(doc, place, actions.layout)))
      blocks.push(sectionBreak(cleanColumns({ ...ONE_COLUMN, count: spec.columns, preset: 'custom' })))
    }
    // What is typed next must not become a row: an update would take it away.
    const next = doc.resolve(place).nodeAfter
    if (!next?.isTextblock || next.attrs.gen) blocks.push({ type: 'paragraph' })
    const nodes = blocks.map(json => schema.nodeFromJSON(json))
    editor.view.dispatch(tr.insert(place, nodes))
    editor.view.focus()
    const first = editor.view.nodeDOM(place)
    // Once the pages have moved what follows.
    if (first instanceof HTMLElement) requestAnimationFrame(() => followBlock(editor, first))
  })
}

const sectionBreak = (columns: object): NodeJson => ({
  type: 'sectionBreak',
  attrs: { kind: 'continuous', columns: JSON.stringify(columns) },
})

export async function insertFigures(context: EditorContext): Promise<void> {
  const answer = await context.actions.dialogs.form('جدول الأشكال', [
    labelField(context, FIGURE),
    pagesField(true),
    leaderField(),
  ])
  if (!answer) return
  insertRows(context, {
    kind: 'figures',
    id: newTableId(),
    label: answer.label,
    showPages: answer.pages === 'yes',
    leader: answer.leader as Leader,
    withLabel: true,
  })
}

const INDEX_TYPES = [
  { value: 'indented', label: 'بمسافة بادئة' },
  { value: 'runin', label: 'متتابع' },
]

export async function insertIndex(context: EditorContext): Promise<void> {
  const answer = await context.actions.dialogs.form('فهرس', [
    { name: 'type', label: 'النوع', options: INDEX_TYPES, value: 'indented' },
    { name: 'columns', label: 'الأعمدة', type: 'number', value: '2' },
    alignField(false),
    leaderField(),
    yesNo('letters', 'عناوين الحروف', false),
  ])
  if (!answer) return
  insertRows(context, {
    kind: 'index',
    id: newTableId(),
    runIn: answer.type === 'runin',
    columns: countOf(answer.columns, 1, 4),
    rightAlign: answer.align === 'yes',
    leader: answer.leader as Leader,
    letters: answer.letters === 'yes',
  })
}

export async function insertAuthorities(context: EditorContext): Promise<void> {
  const answer = await context.actions.dialogs.form('جدول المرجعيات', [
    { name: 'category', label: 'الفئة', options: [{ value: '0', label: 'الكل' }, ...CATEGORIES], value: '0' },
    yesNo('passim', 'كتابة passim لما يتكرر كثيرًا', true),
    leaderField(),
  ])
  if (!answer) return
  insertRows(context, {
    kind: 'authorities',
    id: newTableId(),
    category: Number(answer.category),
    passim: answer.passim === 'yes',
    leader: answer.leader as Leader,
    headings: true,
  })
}
