// What placed pictures leave of a page, as it is drawn.
import type { FlowOptions } from '../model/flow'
import {
  closedUnder,
  freeUnder,
  type PageRoom,
  stretchesAbove,
  stretchesEnd,
  takenAbove,
} from '../model/rooms'
import { isClearOf } from '../pages/apart'
import type { Page } from '../pages/values'
import { bottomOf, type Standing } from './standing'

/** A page's end inside text is drawn under the pictures, also where it would fit between them and the last line. */
export function roomOf({ room, bands, foot, next }: Page, { contentH, textW }: FlowOptions): PageRoom {
  const column = bands.at(-1)?.columns.at(-1)
  const last = column?.pieces.at(-1)
  if (!next || column!.box.w < textW || last?.to?.split?.kind !== 'text') return room!
  const top = room!.after?.height ?? 0
  const end = bands.at(-1)!.top + column!.reach - top
  const stretches = closedUnder(room!.stretches, end, textW)
  const above = stretchesAbove(stretches, contentH - foot.height - top)
  return {
    ...room!,
    stretches,
    rest: { pos: last.item.pos + last.to.pos(), height: freeUnder(above, end) },
  }
}

/**
 * In one of several columns it stands beside the pictures of the others, or else under them all. Answers how far down that
 * is, if a picture takes room from the column of its block.
 */
export function endUnderPictures(one: Standing, { textW, contentH }: FlowOptions): number | undefined {
  const { page, band, column, piece, origin } = one
  const endsPage = piece.to?.split?.kind === 'text' && column === band.columns.at(-1)
  if (!page.room || column.box.w === textW || !endsPage) return
  const stretches = takenAbove(page.room, contentH - page.foot.height)
  const bottom = bottomOf(one)
  const isUnder = stretches.some(
    stretch => stretch.bottom > bottom && !isClearOf(origin.column.box, stretch, textW),
  )
  return isUnder ? Math.max(bottom, stretchesEnd(stretches)) : undefined
}
