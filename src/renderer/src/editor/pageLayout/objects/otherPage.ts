// A placed picture that is dropped on a page: it stands on the page of its block, so it moves into one that begins there.
import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { NodeSelection } from '@tiptap/pm/state'
import { followMoved } from '../../input/picks'
import { pageAt, pagesOf } from '../../positions'
import { TRACK_SKIP } from '../../schema/trackSkip'
import { asOneStep } from '../../undo/steps'
import { zoomOf } from '../measure/elements'

type Attrs = Record<string, any>

/** A block by its number, since moving the picture changes every position, and a place in its text. */
interface Place {
  block: number
  offset: number
}

const MOST_TRIES = 6

function startOf(doc: PmNode, block: number): number {
  let pos = 0
  for (let i = 0; i < block; i++) pos += doc.child(i).nodeSize
  return pos
}

/** The last ones of all are lines whose caption would be taken for that of the picture. */
function rankOf(doc: PmNode, block: number): number {
  const nearby = [block - 1, block, block + 1].map(at => doc.maybeChild(at))
  if (nearby.some(line => line?.attrs.caption)) return 2
  return doc.child(block).type.name === 'paragraph' ? 0 : 1
}

/**
 * The block on a page that keeps a picture there best: one that begins above the picture is not moved by it. Undefined for
 * a page on which no text block begins but those that were tried.
 */
function holderOn(
  editor: Editor,
  page: number,
  { x, y }: { x: number; y: number }, // page px: the middle of the picture's upper edge
  tried: ReadonlySet<number>,
): number | undefined {
  const { view, state } = editor
  const corner = view.dom.querySelectorAll('.pw-header')[page - 1]?.getBoundingClientRect()
  if (!corner) return
  const zoom = zoomOf(view)
  const [middle, edge] = [corner.left + x * zoom, corner.top + y * zoom]
  const { image } = state.schema.nodes
  let best: { block: number; order: number[] } | undefined
  state.doc.forEach((node, pos, block) => {
    if (tried.has(block) || !node.isTextblock || !node.type.contentMatch.matchType(image)) return
    const element = pageAt(editor, pos) === page ? view.nodeDOM(pos) : null
    if (!(element instanceof HTMLElement)) return
    const { top, left, right } = element.getClientRects()[0] ?? element.getBoundingClientRect()
    const aside = Math.max(0, left - middle, middle - right) // in another column
    const order = [rankOf(state.doc, block), top > edge ? 1 : 0, aside, Math.abs(top - edge)]
    const differing = order.findIndex((value, i) => value !== best?.order[i])
    if (!best || order[differing] < best.order[differing]) best = { block, order }
  })
  return best?.block
}

/** Answers where the picture stands then; null when the document may not be changed there. */
function moveInto(editor: Editor, at: number, { block, offset }: Place, attrs: Attrs): number | null {
  const { doc, tr } = editor.state
  const $at = doc.resolve(at)
  const { type, marks } = $at.nodeAfter!
  let to = at
  if ($at.index(0) === block && $at.parentOffset === offset) tr.setNodeMarkup(at, undefined, attrs, marks)
  else {
    tr.delete(at, at + 1)
    to = startOf(tr.doc, block) + 1 + offset
    tr.insert(to, type.create(attrs, null, marks))
    // Like any other change of its spot, this is none of the text.
    followMoved(tr, at, to).setMeta(TRACK_SKIP, true)
  }
  editor.view.dispatch(tr.setSelection(NodeSelection.create(tr.doc, to)))
  return editor.state.doc === doc ? null : to
}

/**
 * Gives a picture a spot on a page. Its own block keeps it where that begins there and stays there; where none does, such as
 * under a long table, the picture is left as it was, and the answer is no.
 */
export function placeOnPage(
  editor: Editor,
  from: number,
  page: number,
  attrs: Attrs,
  width: number, // page px, as it is seen
): boolean {
  const $from = editor.state.doc.resolve(from)
  const before = $from.nodeAfter!.attrs
  const origin: Place = { block: $from.index(0), offset: $from.parentOffset }
  const isOwnPage = page === pageAt(editor, $from.before())
  const edge = { x: attrs.posX + width / 2, y: attrs.posY }
  const tried = new Set<number>()
  let hasPlace = false
  asOneStep(editor, () => {
    let at = from
    for (let tries = 0; tries < MOST_TRIES; tries++) {
      const block = isOwnPage && !tries ? origin.block : holderOn(editor, page, edge, tried)
      if (block === undefined) break
      tried.add(block)
      const moved = moveInto(editor, at, block === origin.block ? origin : { block, offset: 0 }, attrs)
      if (moved === null) {
        hasPlace = true // what may not be changed says so by itself
        return
      }
      at = moved
      pagesOf(editor)?.measure()
      hasPlace = pageAt(editor, startOf(editor.state.doc, block)) === page
      if (hasPlace) return
      // The text moved up where the picture had been, or down from where it is now. Without it, the pages show what stays.
      editor.view.dispatch(
        editor.state.tr.setNodeAttribute(at, 'wrapType', 'front').setMeta(TRACK_SKIP, true),
      )
      pagesOf(editor)?.measure()
    }
    if (tried.size) moveInto(editor, at, origin, before)
  })
  return hasPlace
}
