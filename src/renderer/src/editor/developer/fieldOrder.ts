// Tab leads from field to field; behind the last one it goes on in the text, or to the next cell of a table.

import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { Selection } from '@tiptap/pm/state'

const isField = (node: PmNode) => node.type.name === 'contentControl'

function holdsFields(block: PmNode): boolean {
  let holds = false
  block.descendants(node => {
    holds ||= isField(node)
    return !holds
  })
  return holds
}

/** The fields of a document, and its sections that are written in as a whole. */
function stopsIn({ state, storage }: Editor): number[] {
  const hasOpenSections = storage.editProtection?.mode !== 'forms'
  const stops: number[] = []
  state.doc.descendants((node, pos) => {
    const isSection = hasOpenSections && node.type.name === 'controlBlock' && !holdsFields(node)
    if (isSection || isField(node)) stops.push(pos)
    return !isSection
  })
  return stops
}

/** From the field at `pos` to the next one, or back to the one before it. */
export function goToField(editor: Editor, pos: number, isBack: boolean): void {
  const { view } = editor
  const stops = stopsIn(editor)
  const next = isBack ? stops.findLast(stop => stop < pos) : stops.find(stop => stop > pos)
  if (next === undefined) {
    view.focus()
    editor.commands.setTextSelection(isBack ? pos : pos + 1)
    if (isBack) editor.commands.goToPreviousCell()
    else editor.commands.goToNextCell()
    return
  }
  const node = editor.state.doc.nodeAt(next)!
  if (isField(node)) {
    const field = (view.nodeDOM(next) as HTMLElement).querySelector<HTMLElement>('input, select, button')
    field?.focus()
    if (field instanceof HTMLInputElement) field.select()
    return
  }
  view.focus()
  const { doc, tr } = editor.state
  view.dispatch(tr.setSelection(Selection.near(doc.resolve(next + node.nodeSize - 1), -1)).scrollIntoView())
}
