// Named styles at work in an editor: applied to the selection, read from it, taken off the document.
import type { Editor } from '@tiptap/core'
import type { Mark, Node as PmNode } from '@tiptap/pm/model'
import { liftListItem } from '@tiptap/pm/schema-list'
import { EditorState, TextSelection, type Transaction } from '@tiptap/pm/state'
import { withoutGaps } from '../../../../common/cleaning'
import { firstFamily } from '../../fonts/families'
import {
  highlighted,
  onHighlighted,
  type PlacedParagraph,
  selectedParagraphs,
} from '../../lib/selectedParagraphs'
import { kindOf, kindOfLevel, turnedInto } from './fileLooks'
import { BUILT_IN, type StyleLook } from './model/named'
import { headingNumber, withoutNumber } from './numbers'

const POINTS_PER_PIXEL = 0.75

const levelOf = ({ type, attrs }: PmNode): number => (type.name === 'heading' ? attrs.level : 0)

const isStyled = (node: PmNode) => node.type.name === 'paragraph' || node.type.name === 'heading'

/** One undo step. An id that is in no list leaves the paragraphs looking like Normal. */
export function applyNamedStyle(editor: Editor, id: string): void {
  const builtIn = BUILT_IN.find(style => style.id === id)
  const type = builtIn?.level ? editor.schema.nodes.heading : editor.schema.nodes.paragraph
  const attrs = { ...(builtIn?.level && { level: builtIn.level }), namedStyle: builtIn ? null : id }
  const apply = onHighlighted(({ tr, commands }) => {
    const blocks = selectedParagraphs(tr.selection)
    // A list item starts with a paragraph, so a heading leaves the list; what its block had set stays with it.
    for (const { pos } of blocks.toReversed()) if (!fits(tr, pos, type)) leaveLists(tr, pos)
    if (!selectedParagraphs(tr.selection).every(({ pos }) => fits(tr, pos, type))) commands.clearNodes()
    const number = builtIn?.level ? headingNumber(editor, tr.doc, blocks[0]?.pos ?? 0, builtIn.level) : {}
    selectedParagraphs(tr.selection).forEach(({ pos, node }, i) => {
      const before = blocks[i]?.node ?? node
      if (!fits(tr, pos, type)) return
      const isSameKind = levelOf(before) === (builtIn?.level ?? 0)
      tr.setNodeMarkup(
        pos,
        type,
        {
          ...{ ...before.attrs, ...attrs },
          ...(!isSameKind && {
            ...withoutNumber(before.attrs),
            ...turnedInto(editor, before.attrs, kindOf(before), builtIn && kindOfLevel(builtIn.level)),
          }),
          ...((!isSameKind || !before.attrs.numbered) && number),
        },
        node.marks,
      )
      if (builtIn?.level) takeSize(tr, pos)
    })
    return true
  })
  editor.chain().focus().command(apply).run()
}

/** A heading has the size of its style, whatever most of its line was made before. */
function takeSize(tr: Transaction, pos: number): void {
  const node = tr.doc.nodeAt(pos)!
  leaveToStyle(
    tr,
    { node, pos },
    picked(commonLook([node]), field => field === 'size'),
  )
}

/** For what an item cannot be: the selected ones become lines of the text. */
export function leaveListsFor({ tr }: { tr: Transaction }): true {
  for (const { pos } of selectedParagraphs(tr.selection).toReversed()) leaveLists(tr, pos)
  return true
}

/** Out of its lists, however deep. */
function leaveLists(tr: Transaction, pos: number): void {
  let at = pos + 1
  for (;;) {
    // A state of its own: the command would take earlier steps of the transaction for its own.
    const state = EditorState.create({ doc: tr.doc, selection: TextSelection.create(tr.doc, at) })
    const item = state.selection.$from.node(-1).type
    if (!/^(list|task)Item$/.test(item.name)) return
    const lifted = liftListItem(item)(state, ({ steps, mapping }) => {
      for (const step of steps) tr.step(step)
      at = mapping.map(at)
    })
    if (!lifted) return
  }
}

function fits(tr: Transaction, pos: number, type: PmNode['type']): boolean {
  const $pos = tr.doc.resolve(pos)
  return $pos.parent.canReplaceWith($pos.index(), $pos.index() + 1, type)
}

/** The built-in or named style of the block that holds the caret. */
export function currentStyleId(editor: Editor): string {
  const block = blockAtCaret(editor)
  if (block?.type.name === 'heading') return `h${block.attrs.level}`
  return block?.attrs.namedStyle || 'p'
}

function blockAtCaret(editor: Editor): PmNode | undefined {
  const { $from } = highlighted(editor.state.selection)
  for (let depth = $from.depth; depth > 0; depth--) if (isStyled($from.node(depth))) return $from.node(depth)
  return selectedParagraphs(editor.state.selection)[0]?.node
}

const BLOCK_FIELDS = {
  align: 'textAlign',
  before: 'spaceBefore',
  after: 'spaceAfter',
  line: 'lineHeight',
  indent: 'indent',
  shading: 'shading',
} as const
const TEXT_FIELDS = { font: 'fontFamily', size: 'fontSize', color: 'color' } as const
const MARK_FIELDS = { bold: 'fontWeight', italic: 'fontStyle', underline: '' } as const

type Attrs = Readonly<Record<string, any>>

/** Attributes of a paragraph as a style would say them. */
export function blockLook(attrs: Attrs): StyleLook {
  const look: Record<string, unknown> = {}
  for (const [field, name] of Object.entries(BLOCK_FIELDS)) look[field] = attrs[name] ?? undefined
  for (const field of ['before', 'after'] as const)
    if (typeof look[field] === 'number') look[field] = inPoints(look[field])
  return withoutGaps(look)
}

/** Those of the mark that holds font, size and colour. */
export const letterLook = ({ fontFamily, fontSize, color }: Attrs): StyleLook =>
  withoutGaps({
    font: firstFamily(fontFamily ?? '') || undefined,
    size: fontSize ? Number.parseFloat(fontSize) : undefined,
    color: color ?? undefined,
  })

function textLook(marks: readonly Mark[]): Record<string, unknown> {
  const style = marks.find(({ type }) => type.name === 'textStyle')?.attrs ?? {}
  const look: Record<string, unknown> = letterLook(style)
  for (const [field, refusal] of Object.entries(MARK_FIELDS)) {
    if (marks.some(({ type }) => type.name === field)) look[field] = true
    else if (style[refusal]) look[field] = false
  }
  return look
}

const LOOK_FIELDS = Object.keys({ ...BLOCK_FIELDS, ...TEXT_FIELDS, ...MARK_FIELDS }) as (keyof StyleLook)[]

/** What more than half of the text has of its own. Odd words, odd paragraphs and empty lines count for little. */
function commonLook(blocks: readonly PmNode[]): StyleLook {
  const looks = [
    blocks.map(({ attrs, nodeSize }) => ({ look: blockLook(attrs) as Record<string, unknown>, nodeSize })),
    blocks.flatMap(({ children }) =>
      children.map(({ marks, nodeSize }) => ({ look: textLook(marks), nodeSize })),
    ),
  ]
  const common: Record<string, unknown> = {}
  for (const parts of looks) {
    const total = parts.reduce((sum, { nodeSize }) => sum + nodeSize, 0)
    for (const field of LOOK_FIELDS) {
      const sizes = new Map<unknown, number>()
      for (const { look, nodeSize } of parts)
        if (look[field] !== undefined) sizes.set(look[field], (sizes.get(look[field]) ?? 0) + nodeSize)
      const most = [...sizes].find(([, size]) => size * 2 > total)
      if (most) common[field] = most[0]
    }
  }
  return common
}

/** Takes this look off the paragraph and its words wherever they have it of their own: the style says it now. */
function leaveToStyle(tr: Transaction, { node, pos }: PlacedParagraph, look: StyleLook): void {
  const { textStyle } = tr.doc.type.schema.marks
  const own = blockLook(node.attrs)
  for (const [field, name] of Object.entries(BLOCK_FIELDS) as [keyof typeof BLOCK_FIELDS, string][])
    if (field in look && own[field] === look[field]) tr.setNodeAttribute(pos, name, null)
  node.forEach(({ marks, nodeSize }, offset) => {
    const shown = textLook(marks)
    const [from, to] = [pos + 1 + offset, pos + 1 + offset + nodeSize]
    const cleared: Record<string, null> = {}
    for (const [field, name] of Object.entries({ ...TEXT_FIELDS, ...MARK_FIELDS })) {
      if (!(field in look) || shown[field] !== look[field as keyof StyleLook]) continue
      if (name) cleared[name] = null
      const mark = marks.find(({ type }) => type.name === field)
      if (mark) tr.removeMark(from, to, mark)
    }
    const style = marks.find(({ type }) => type === textStyle)
    if (!style || !Object.keys(cleared).length) return
    const attrs = { ...style.attrs, ...cleared }
    tr.removeMark(from, to, style)
    if (Object.values(attrs).some(Boolean)) tr.addMark(from, to, textStyle.create(attrs))
  })
}

const picked = (look: StyleLook, isWanted: (field: keyof StyleLook) => boolean): StyleLook =>
  Object.fromEntries(Object.entries(look).filter(([field]) => isWanted(field as keyof StyleLook)))

/** Of a paragraph or heading. */
export const styleIdOf = ({ type, attrs }: PmNode): string =>
  type.name === 'heading' ? `h${attrs.level}` : attrs.namedStyle || 'p'

/** After a style took over the look of the selection: its paragraphs need nothing of their own for that any more. */
export function leaveSelectionToStyle(editor: Editor, id: string, look: StyleLook): void {
  const { tr } = editor.state
  for (const block of selectedParagraphs(tr.selection)) {
    if (styleIdOf(block.node) !== id) continue
    const own = commonLook([block.node])
    leaveToStyle(
      tr,
      block,
      picked(own, field => own[field] === look[field]),
    )
  }
  if (tr.docChanged) editor.view.dispatch(tr)
}

/**
 * After these looks of a style were changed: most of its text may have got one of its own when all was selected, and
 * would not follow. What sets a few paragraphs or words apart stays.
 */
export function reachParagraphs(editor: Editor, id: string, fields: readonly (keyof StyleLook)[]): void {
  const { tr } = editor.state
  const blocks: PlacedParagraph[] = []
  tr.doc.descendants((node, pos) => {
    if (isStyled(node) && styleIdOf(node) === id) blocks.push({ node, pos })
    return !node.isTextblock
  })
  const common = picked(commonLook(blocks.map(({ node }) => node)), field => fields.includes(field))
  for (const block of blocks) leaveToStyle(tr, block, common)
  if (tr.docChanged) editor.view.dispatch(tr)
}

const inPoints = (pixels: number) => Math.round(pixels * POINTS_PER_PIXEL * 10) / 10

/** Takes a deleted style off every block of the document. */
export function forgetStyle(editor: Editor, id: string): void {
  const { tr, doc } = editor.state
  doc.descendants((node, pos) => {
    if (isStyled(node) && node.attrs.namedStyle === id) tr.setNodeAttribute(pos, 'namedStyle', null)
  })
  if (tr.docChanged) editor.view.dispatch(tr)
}
