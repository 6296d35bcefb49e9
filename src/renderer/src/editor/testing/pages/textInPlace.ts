// Whether text stands where its page has it: pages are decided before anything is drawn.
import type { EditorView } from '@tiptap/pm/view'
import { COLUMN_TURN, TURN } from '../../pageLayout/measure/elements'
import { isOutOfLine } from '../../pageLayout/measure/lines'
import { KeptPages } from '../../pageLayout/pages'
import type { Page, Piece } from '../../pageLayout/pages/values'

let decided: readonly Page[] = []

const { keep } = KeptPages.prototype
KeptPages.prototype.keep = function (story, pages) {
  decided = pages
  keep.call(this, story, pages)
}

const MOST_ASIDE = 1.5 // px
/** Letters stand anywhere in a line that goes on from the page or column before. */
const MOST_IN_LINE = 9

function topOf(view: EditorView, { item, start }: Piece): number | undefined {
  const within = start.from ?? start.cut?.pos()
  if (start.cut?.split?.kind === 'drawn') {
    const drawn = view.nodeDOM(item.pos + within!) as HTMLElement
    const lines = drawn.querySelectorAll(`:scope > :not(.${TURN}, .${COLUMN_TURN})`)
    return lines[start.cut.split.line].getBoundingClientRect().top
  }
  if (within !== undefined) return lineTop(view, item.pos + within)
  const block = view.nodeDOM(item.pos)
  return block instanceof HTMLElement ? block.getBoundingClientRect().top : undefined
}

/** Of the line that begins there: its letters stand at the foot of the pictures that follow in it. */
function lineTop(view: EditorView, pos: number): number {
  const { parent, parentOffset } = view.state.doc.resolve(pos)
  const frames: HTMLElement[] = []
  let start = pos // of the line itself: a picture before it may stand elsewhere
  parent.forEach(({ type, nodeSize }, offset) => {
    const at = pos - parentOffset + offset
    const frame = type.name === 'image' && offset >= parentOffset && view.nodeDOM(at)
    if (!(frame instanceof HTMLElement)) return
    if (!isOutOfLine(frame)) frames.push(frame)
    else if (at === start) start += nodeSize
  })
  const { top: letter } = view.coordsAtPos(start, 1)
  const tops = [letter]
  for (const frame of frames) {
    const { top, bottom } = frame.getBoundingClientRect()
    if (top < letter && bottom > letter) tops.push(top)
  }
  return Math.min(...tops)
}

/** The pieces of text that stand higher or lower than the first one of their page says. */
export function misplaced(view: EditorView): string[] {
  return decided.flatMap(({ start, bands }) => {
    const faults: string[] = []
    let first: number | undefined
    for (const { top, columns } of bands)
      for (const piece of columns.flatMap(({ pieces }) => pieces)) {
        // Text boxes float, and what has no height may stand above or under a margin.
        if (piece.item.floating || piece.height <= 0) continue
        const isRest = piece.start.cut !== undefined || piece.start.from !== undefined
        const shown = topOf(view, piece)
        if (shown === undefined) continue
        const head = piece.start.cut?.repeat ?? 0 // the header rows of a table stand above it again
        const origin = shown - top - piece.y - head
        if (!isRest) first ??= origin
        if (first === undefined) continue
        const aside = Math.round(origin - first)
        if (Math.abs(aside) > (isRest ? MOST_IN_LINE : MOST_ASIDE))
          faults.push(`block ${piece.at} stands ${aside} px lower than page ${start.page} has it`)
      }
    return faults
  })
}
