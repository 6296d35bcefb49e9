// Named styles at work in an editor: applied to the selection, read from it, taken off the document.
import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import type { Selection, Transaction } from '@tiptap/pm/state'
import { BUILT_IN, COLOR, STYLE_ALIGNMENTS, type StyleLook } from './model/named'

const POINTS_PER_PIXEL = 0.75

interface Block {
  node: PmNode
  pos: number
}

function touchedBlocks(doc: PmNode, selection: Selection): Block[] {
  const blocks = new Map<number, PmNode>()
  for (const { $from, $to } of selection.ranges)
    doc.nodesBetween($from.pos, $to.pos, (node, pos) => {
      if (isStyled(node)) blocks.set(pos, node)
    })
  return [...blocks].map(([pos, node]) => ({ pos, node }))
}

const isStyled = (node: PmNode) => node.type.name === 'paragraph' || node.type.name === 'heading'

/** One undo step. An id that is in no list leaves the paragraphs looking like Normal. */
export function applyNamedStyle(editor: Editor, id: string): void {
  const builtIn = BUILT_IN.find(style => style.id === id)
  const type = builtIn?.level ? editor.schema.nodes.heading : editor.schema.nodes.paragraph
  const attrs = { ...(builtIn?.level && { level: builtIn.level }), namedStyle: builtIn ? null : id }
  editor
    .chain()
    .focus()
    .command(({ tr, commands }) => {
      const blocks = touchedBlocks(tr.doc, tr.selection)
      // A list item starts with a paragraph, so a heading leaves the list; what its block had set stays with it.
      if (!blocks.every(({ pos }) => fits(tr, pos, type))) commands.clearNodes()
      touchedBlocks(tr.doc, tr.selection).forEach(({ pos, node }, i) => {
        const kept = (blocks[i]?.node ?? node).attrs
        if (fits(tr, pos, type)) tr.setNodeMarkup(pos, type, { ...kept, ...attrs }, node.marks)
      })
      return true
    })
    .run()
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
  const { $from } = editor.state.selection
  for (let depth = $from.depth; depth > 0; depth--) if (isStyled($from.node(depth))) return $from.node(depth)
  return touchedBlocks(editor.state.doc, editor.state.selection)[0]?.node
}

/** The formatting at the caret, to start a new style from. */
export function styleFromSelection(editor: Editor): StyleLook {
  const text = editor.getAttributes('textStyle')
  const block = blockAtCaret(editor)?.attrs ?? {}
  const look: StyleLook = {}
  const font = String(text.fontFamily ?? '')
    .split(',')[0]
    .replace(/["']/g, '')
    .trim()
  if (font) look.font = font
  const size = Number.parseFloat(text.fontSize)
  if (Number.isFinite(size)) look.size = size
  for (const mark of ['bold', 'italic', 'underline'] as const) if (editor.isActive(mark)) look[mark] = true
  if (COLOR.test(text.color ?? '')) look.color = text.color
  const align = STYLE_ALIGNMENTS.find(side => side === block.textAlign)
  if (align) look.align = align
  if (typeof block.spaceBefore === 'number') look.before = inPoints(block.spaceBefore)
  if (typeof block.spaceAfter === 'number') look.after = inPoints(block.spaceAfter)
  if (typeof block.lineHeight === 'number') look.line = block.lineHeight
  if (typeof block.indent === 'number') look.indent = block.indent
  if (COLOR.test(block.shading ?? '')) look.shading = block.shading
  return look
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
