// What was set on the selection, worked out once for each state of a document. `selectionLook.ts` adds what its style says.

import type { Node as PmNode } from '@tiptap/pm/model'
import type { EditorState } from '@tiptap/pm/state'
import { highlighted } from '../../../lib/selectedParagraphs'
import { type Design, designOf } from '../../design'
import type { DocLayout } from '../../pageLayout/model/settings'
import { hasLetters } from '../../schema/inlineFormat'
import { isClause } from '../../styles'

type Attrs = Readonly<Record<string, any>>

export interface SelectionLook {
  /** What all of the selected text carries, by name, with the attributes at its start. */
  marks: Readonly<Record<string, Attrs>>
  /** Colour, font, size and effect where the selection starts. */
  text: Attrs
  /** The first paragraph or heading that the selection touches. */
  block: Attrs
  level: number // of a heading; 0 for a paragraph
  list: ListName | null // the innermost one around the start
  item: 'listItem' | 'taskItem' | null
}

export type ListName = 'bulletList' | 'orderedList' | 'taskList'

const LISTS: readonly string[] = ['bulletList', 'orderedList', 'taskList'] satisfies ListName[]
const ITEMS: readonly string[] = ['listItem', 'taskItem']

const looks = new WeakMap<EditorState, SelectionLook>()

export function selectionLook(state: EditorState): SelectionLook {
  let look = looks.get(state)
  if (!look) {
    look = readLook(state)
    looks.set(state, look)
  }
  return look
}

function readLook(state: EditorState): SelectionLook {
  const { $from } = highlighted(state.selection)
  const { marks, text, block } = readText(state)
  const around = Array.from({ length: $from.depth }, (_, i) => $from.node($from.depth - i).type.name)
  return {
    marks,
    text,
    block: block?.attrs ?? {},
    level: block?.type.name === 'heading' ? block.attrs.level || 1 : 0,
    list:
      (around.find(name => LISTS.includes(name)) as ListName) ??
      (block && isClause(block) ? 'orderedList' : null),
    item: (around.find(name => ITEMS.includes(name)) as SelectionLook['item']) ?? null,
  }
}

const isParagraph = (node: PmNode) => node.type.name === 'paragraph' || node.type.name === 'heading'

function readText({ doc, selection, storedMarks }: EditorState) {
  const { $from, empty, ranges } = highlighted(selection)
  let block: PmNode | null = isParagraph($from.parent) ? $from.parent : null
  let common: Map<string, Attrs> | null = null
  let text: Attrs | null = null
  if (!empty) {
    for (const range of ranges) {
      doc.nodesBetween(range.$from.pos, range.$to.pos, node => {
        if (!block && isParagraph(node)) block = node
        if (!hasLetters(node)) return common?.size !== 0 || !block
        const here = new Map(node.marks.map(({ type, attrs }) => [type.name, attrs]))
        text ??= here.get('textStyle') ?? {}
        if (!common) common = here
        else for (const name of common.keys()) if (!here.has(name)) common.delete(name)
        return false
      })
    }
  }
  if (!common) {
    const marks = storedMarks ?? $from.marks()
    common = new Map(marks.map(({ type, attrs }) => [type.name, attrs]))
    text = common.get('textStyle') ?? {}
  }
  return { marks: Object.fromEntries(common), text: text ?? {}, block: block as PmNode | null }
}

const designs = new WeakMap<DocLayout, Design>()

/** The design in effect; a layout is one object until a setting changes. */
export function designFor(layout: DocLayout): Design {
  let design = designs.get(layout)
  if (!design) {
    design = designOf(layout)
    designs.set(layout, design)
  }
  return design
}
