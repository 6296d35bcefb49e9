// How the selection shows: its style together with what was set on it. Ribbon, dialogs and commands read it here.

import type { Mark, Node as PmNode, ResolvedPos } from '@tiptap/pm/model'
import type { EditorState, Transaction } from '@tiptap/pm/state'
import { resolveColor } from '../../../themes'
import { headingLine } from '../../design/styleSheet'
import type { DocLayout } from '../../pageLayout/model/settings'
import { hasLetters } from '../../schema/inlineFormat'
import { styleIdOf } from '../../styles/apply'
import { BUILT_IN, canSay, cleanNamedStyles, isBuiltIn, type StyleLook } from '../../styles/model/named'
import { blockLook, letterLook, picked } from '../../styles/ownLooks'
import { cellLook } from '../../table/model/tableStyles'
import { designFor, selectionLook } from './look'
import { nextSize } from './text'

const BLACK = '#000000'

/** A style with nothing left open, but for what there is only where a style asks for it. */
export type FullLook = StyleLook & {
  [field in 'font' | 'size' | 'color' | 'before' | 'after' | 'line']-?: NonNullable<StyleLook[field]>
}

const styleLooks = new WeakMap<DocLayout, Map<string, FullLook>>()

/** How a style looks: the document's design with what the style itself says. */
export function styleLook(id: string, layout: DocLayout): FullLook {
  const known = styleLooks.get(layout) ?? new Map<string, FullLook>()
  styleLooks.set(layout, known)
  const look = known.get(id) ?? readStyle(id, layout)
  known.set(id, look)
  return look
}

function readStyle(id: string, layout: DocLayout): FullLook {
  const { fonts, bodySize, spacing, align, set, colors } = designFor(layout)
  const level = BUILT_IN.find(style => style.id === id)?.level
  if (level) {
    const heading = set.headings[level - 1] ?? set.headings[0]
    const { size, bold, italic, underline, before, after } = heading
    return {
      font: heading.font || fonts.heading,
      size,
      bold,
      italic,
      underline,
      color: resolveColor(colors, heading.color),
      align: heading.align,
      before,
      after,
      line: headingLine({ spacing }, heading),
    }
  }
  const { before, after, line } = spacing
  const body = { font: fonts.body, size: bodySize, color: BLACK, align, before, after, line }
  return { ...body, ...(level === undefined && entryOf(id, layout)) }
}

/** How a paragraph without an alignment of its own has it from its style. */
export const alignIn = (layout: DocLayout) => (paragraph: PmNode) =>
  styleLook(styleIdOf(paragraph), layout).align

/** What the document's list says of a style. */
export function entryOf(id: string, layout: DocLayout): StyleLook {
  const {
    id: _,
    name,
    ...look
  } = cleanNamedStyles(layout.namedStyles).find(style => style.id === id) ?? { id, name: '' }
  return look
}

export const FLAGS = ['bold', 'italic', 'underline'] as const
export type Flag = (typeof FLAGS)[number]

/** How text says that it lacks what its style has. An underline runs under the whole paragraph and leaves none out. */
const REFUSALS: Partial<Record<Flag, string>> = { bold: 'fontWeight', italic: 'fontStyle' }

function markShows(marks: readonly Mark[], flag: Flag): boolean | undefined {
  if (marks.some(({ type }) => type.name === flag)) return true
  const refusal = REFUSALS[flag]
  const isRefused = refusal && marks.some(({ type, attrs }) => type.name === 'textStyle' && attrs[refusal])
  return isRefused ? false : undefined
}

/** Whether text there is bold, italic or underlined where nothing was set on it. */
function styleShows($pos: ResolvedPos, layout: DocLayout, flag: Flag): boolean {
  const shown = styleLook(styleIdOf($pos.parent), layout)[flag]
  return shown ?? (flag === 'bold' && isInBoldCell($pos))
}

function isInBoldCell($pos: ResolvedPos): boolean {
  for (let depth = $pos.depth; depth > 2; depth--) {
    const cell = $pos.node(depth)
    if (cell.type.name !== 'tableCell' && cell.type.name !== 'tableHeader') continue
    const table = $pos.node(depth - 2)
    if (!table.attrs.tableStyle) return cell.type.name === 'tableHeader'
    const row = $pos.node(depth - 1)
    const [rowIndex, column] = [$pos.index(depth - 2), $pos.index(depth - 1)]
    return !!cellLook(table.attrs, rowIndex, column, table.childCount, row.childCount)?.bold
  }
  return false
}

/** Whether all of the selected text shows it, by its style or by marks of its own. */
export function shows({ doc, selection, storedMarks }: EditorState, layout: DocLayout, flag: Flag): boolean {
  let shown: boolean | null = null
  if (!selection.empty) {
    for (const { $from, $to } of selection.ranges) {
      doc.nodesBetween($from.pos, $to.pos, (node, pos) => {
        if (hasLetters(node))
          shown = markShows(node.marks, flag) ?? styleShows(doc.resolve(pos), layout, flag)
        return shown !== false
      })
      if (shown === false) return false
    }
  }
  const { $from } = selection
  return shown ?? markShows(storedMarks ?? $from.marks(), flag) ?? styleShows($from, layout, flag)
}

/** Makes the selected text bold, italic or underlined, or takes it away, also where it comes from the style. */
export function setShown(tr: Transaction, layout: DocLayout, flag: Flag, on: boolean): boolean {
  const { doc, selection, storedMarks } = tr
  const { marks } = doc.type.schema
  const refusal = REFUSALS[flag]
  const dressed = (own: readonly Mark[], $pos: ResolvedPos): readonly Mark[] => {
    const inStyle = styleShows($pos, layout, flag)
    let next = marks[flag].removeFromSet(own)
    const text = next.find(({ type }) => type === marks.textStyle)
    const attrs = { ...text?.attrs, ...(refusal && { [refusal]: inStyle && !on ? 'normal' : null }) }
    next = marks.textStyle.removeFromSet(next)
    if (Object.values(attrs).some(Boolean)) next = marks.textStyle.create(attrs).addToSet(next)
    const isMarked = own.find(({ type }) => type === marks[flag])
    return on && (isMarked || !inStyle) ? (isMarked ?? marks[flag].create()).addToSet(next) : next
  }
  if (selection.empty) {
    const { $from } = selection
    tr.setStoredMarks(dressed(storedMarks ?? $from.marks(), $from))
    return true
  }
  for (const { $from, $to } of selection.ranges) {
    doc.nodesBetween($from.pos, $to.pos, (node, pos) => {
      if (!hasLetters(node)) return
      const [from, to] = [Math.max(pos, $from.pos), Math.min(pos + node.nodeSize, $to.pos)]
      const next = dressed(node.marks, doc.resolve(pos))
      for (const mark of node.marks) if (!mark.isInSet(next)) tr.removeMark(from, to, mark)
      for (const mark of next) if (!mark.isInSet(node.marks)) tr.addMark(from, to, mark)
    })
  }
  return true
}

/** The style of the first paragraph that the selection touches. */
export function styleAt(state: EditorState): string {
  const { block, level } = selectionLook(state)
  return level ? `h${level}` : block.namedStyle || 'p'
}

/** What the selection has of its own, as a style would say it. */
function ownLook(state: EditorState, layout: DocLayout): StyleLook {
  const { text, block } = selectionLook(state)
  const style = styleLook(styleAt(state), layout)
  const look: StyleLook = { ...blockLook(block), ...letterLook(text) }
  for (const flag of FLAGS) {
    const shown = shows(state, layout, flag)
    if (shown !== !!style[flag]) look[flag] = shown
  }
  return look
}

/**
 * What a style has to say to look like the selection: only its differences, where it begins from the same looks. What it
 * cannot say stays with the paragraph, as the room for its number.
 */
export function styleFromSelection(state: EditorState, layout: DocLayout, target = ''): StyleLook {
  const id = styleAt(state)
  const isOther = id !== target && (isBuiltIn(target) || selectionLook(state).level > 0)
  const look = isOther
    ? shownLook(state, layout)
    : { ...(id !== 'p' || id === target ? entryOf(id, layout) : {}), ...ownLook(state, layout) }
  return picked(look, field => canSay(target, field))
}

/** An indent as the paragraph holds it: 0 only where it takes away that of the style. */
export const ownIndent = (state: EditorState, layout: DocLayout, pixels: number | null): number | null =>
  pixels || (styleLook(styleAt(state), layout).indent ? 0 : null)

type Letters = Pick<FullLook, 'font' | 'size'>

/** Font and size of all the selected text; null where it has several. */
export function shownLetters(
  state: EditorState,
  layout: DocLayout,
): { [field in keyof Letters]: Letters[field] | null } {
  const { font, size } = shownLook(state, layout)
  const shown: ReturnType<typeof shownLetters> = { font, size }
  if (state.selection.empty) return shown
  for (const { $from, $to } of state.selection.ranges) {
    state.doc.nodesBetween($from.pos, $to.pos, (node, _pos, parent) => {
      if (!hasLetters(node) || !parent) return shown.font !== null || shown.size !== null
      const own = letterLook(node.marks.find(({ type }) => type.name === 'textStyle')?.attrs ?? {})
      const look = { ...styleLook(styleIdOf(parent), layout), ...own }
      if (look.font !== font) shown.font = null
      if (look.size !== size) shown.size = null
      return false
    })
  }
  return shown
}

/** Each letter of a selection in several sizes goes on from its own, or the larger ones would shrink. */
export function stepSizes(tr: Transaction, layout: DocLayout, step: 1 | -1): boolean {
  const { doc, selection } = tr
  const { textStyle } = doc.type.schema.marks
  for (const { $from, $to } of selection.ranges) {
    doc.nodesBetween($from.pos, $to.pos, (node, pos, parent) => {
      if (!hasLetters(node) || !parent) return
      const attrs = node.marks.find(({ type }) => type === textStyle)?.attrs ?? {}
      const next = nextSize({ ...styleLook(styleIdOf(parent), layout), ...letterLook(attrs) }.size, step)
      const [from, to] = [Math.max(pos, $from.pos), Math.min(pos + node.nodeSize, $to.pos)]
      if (next) tr.addMark(from, to, textStyle.create({ ...attrs, fontSize: `${next}pt` }))
    })
  }
  return true
}

const shownLooks = new WeakMap<EditorState, { layout: DocLayout; look: FullLook }>()

/** How the selection looks, from its start. */
export function shownLook(state: EditorState, layout: DocLayout): FullLook {
  const known = shownLooks.get(state)
  if (known?.layout === layout) return known.look
  const look = { ...styleLook(styleAt(state), layout), ...ownLook(state, layout) }
  shownLooks.set(state, { layout, look })
  return look
}
