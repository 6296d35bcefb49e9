// Named styles at work in an editor: applied to the selection, read from it, taken off the document.
import type { Editor } from '@tiptap/core'
import { Fragment, type Node as PmNode, Slice } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { ReplaceAroundStep } from '@tiptap/pm/transform'
import { isItem } from '../../lib/listItems'
import {
  highlighted,
  onHighlighted,
  type PlacedParagraph,
  selectedParagraphs,
} from '../../lib/selectedParagraphs'
import { layoutOf } from '../references/context'
import { kindOf, kindOfLevel, lookOf, looksOf, turnedInto } from './fileLooks'
import type { LineKind } from './model/fileLooks'
import { BUILT_IN, cleanNamedStyles, type StyleLook, userStyles } from './model/named'
import { isClause, leaveNumbers } from './numberLevels'
import { headingNumber, withoutNumber } from './numbers'
import { commonLook, leaveToStyle, picked, sidedLook } from './ownLooks'
import { leaveStyles } from './quickStyles'

const levelOf = ({ type, attrs }: PmNode): number => (type.name === 'heading' ? attrs.level : 0)

const isStyled = (node: PmNode) => node.type.name === 'paragraph' || node.type.name === 'heading'

/** One undo step. An id that is in no list leaves the paragraphs looking like Normal. */
export function applyNamedStyle(editor: Editor, id: string, own = ownStyle(editor, id)): void {
  const builtIn = BUILT_IN.find(style => style.id === id)
  const type = builtIn?.level ? editor.schema.nodes.heading : editor.schema.nodes.paragraph
  const attrs = { ...(builtIn?.level && { level: builtIn.level }), namedStyle: builtIn ? null : id }
  const apply = onHighlighted(({ tr, commands }) => {
    const worn = selectedParagraphs(tr.selection).map(({ node }) => styleIdOf(node))
    leaveStyles({ tr })
    const blocks = selectedParagraphs(tr.selection)
    // A list item starts with a paragraph, so a heading is none; what its block had set stays with it.
    if (blocks.some(({ pos }) => !fits(tr, pos, type))) commands.leaveItems()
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
      if (builtIn?.level) takeLetters(editor, tr, pos, kindOf(before))
      if (own && worn[i] !== id) takeLook(tr, pos, own)
    })
    return true
  })
  editor.chain().focus().command(apply).run()
}

/** A heading has the size of its style, whatever most of its line was made before, and its font unless somebody chose another. */
export function takeLetters(editor: Editor, tr: Transaction, pos: number, was: LineKind): void {
  const node = tr.doc.nodeAt(pos)!
  const usual = lookOf(editor, was).letters?.fontFamily
  const common = commonLook([node])
  const isTaken = (field: string) => field === 'size' || (field === 'font' && common.font === usual)
  leaveToStyle(tr, { node, pos }, picked(common, isTaken))
}

/** In a received file the text has the letters of its styles itself. */
function ownStyle(editor: Editor, id: string): StyleLook | undefined {
  if (looksOf(editor).length) return
  return userStyles(cleanNamedStyles(layoutOf(editor)?.namedStyles)).find(style => style.id === id)
}

const TAKEN: readonly (keyof StyleLook)[] = ['font', 'size', 'color', 'shading', 'before', 'after', 'line']

/**
 * Text from a web page says all of its look itself. A user's own style counts more where it says something; what is bold or
 * centred stays so, as do odd words.
 */
function takeLook(tr: Transaction, pos: number, style: StyleLook): void {
  const node = tr.doc.nodeAt(pos)!
  leaveToStyle(
    tr,
    { node, pos },
    picked(commonLook([node]), field => TAKEN.includes(field) && field in style),
  )
}

/** For what an item cannot be: the selected ones become lines of the text. */
export function leaveListsFor({ tr }: { tr: Transaction }): true {
  for (const { node, pos } of selectedParagraphs(tr.selection).toReversed()) {
    if (isClause(node)) leaveNumbers(tr, { node, pos })
    leaveLists(tr, pos)
  }
  return true
}

/** Out of its lists, however deep. What follows it in them stays on its level, in lists of its own. */
function leaveLists(tr: Transaction, pos: number): void {
  const $line = tr.doc.resolve(pos)
  if (!isItem($line.parent)) return
  const [list, item] = [$line.node(-1), $line.parent]
  const [start, end] = [$line.before(), $line.after()]
  const isFirst = !$line.index(-1)
  const isLast = $line.indexAfter(-1) === list.childCount
  const shell = list.copy()
  const [from, above, open] = $line.index()
    ? [pos, Fragment.from(list.copy(Fragment.from(item.copy()))), 2]
    : isFirst
      ? [start - 1, Fragment.empty, 0]
      : [start, Fragment.from(shell), 1]
  const slice = new Slice(isLast ? above : above.addToEnd(shell), open, isLast ? 0 : 1)
  const step = new ReplaceAroundStep(from, isLast ? end + 1 : end, pos, end - 1, slice, open, true)
  leaveLists(tr.step(step), step.getMap().map(pos, 1))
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
 * would not follow. What sets a few paragraphs or words apart stays. `shown` are those that the looks were taken from.
 */
export function reachParagraphs(
  editor: Editor,
  id: string,
  fields: readonly (keyof StyleLook)[],
  shown: readonly PmNode[] = [],
): void {
  const { tr } = editor.state
  const blocks: PlacedParagraph[] = []
  tr.doc.descendants((node, pos) => {
    if (isStyled(node) && styleIdOf(node) === id) blocks.push({ node, pos })
    return !node.isTextblock
  })
  const nodes = blocks.map(({ node }) => node).filter(node => !shown.includes(node))
  const common = picked(commonLook(nodes, sidedLook), field => fields.includes(field))
  for (const block of blocks) leaveToStyle(tr, block, common, sidedLook)
  if (tr.docChanged) editor.view.dispatch(tr)
}

/** Takes a deleted style off every block of the document. */
export function forgetStyle(editor: Editor, id: string): void {
  const { tr, doc } = editor.state
  doc.descendants((node, pos) => {
    if (isStyled(node) && node.attrs.namedStyle === id) tr.setNodeAttribute(pos, 'namedStyle', null)
  })
  if (tr.docChanged) editor.view.dispatch(tr)
}
