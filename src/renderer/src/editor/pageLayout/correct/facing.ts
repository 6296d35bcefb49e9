// Pages whose margins face those of others. All text is measured in the margins of the first page. Where something floats,
// the browser would find other room for it in other margins: there blocks keep those they were measured in, and are moved
// into their own as they are shown.

import { holdsPlaced } from '../../schema/spots'
import type { FlowOptions } from '../model/flow'
import type { Page } from '../pages/values'
import type { Standing } from './standing'

const piecesOf = ({ bands }: Page) => bands.flatMap(({ columns }) => columns.flatMap(({ pieces }) => pieces))

const hasFloats = (page: Page) => page.room !== undefined || piecesOf(page).some(({ item }) => item.floating)

/** The pages that are drawn that way. */
export function movedPages(pages: readonly Page[], { shift }: FlowOptions): ReadonlySet<number> {
  const moved = new Set<number>()
  if (shift(1) === shift(2)) return moved
  pages.forEach((page, i) => {
    const { start, next } = page
    const goesOn = next !== undefined && (next.place.cut !== undefined || next.place.from !== undefined)
    if (!shift(start.number) || !(hasFloats(page) || (goesOn && hasFloats(pages[i + 1])))) return
    // The number of a heading does not go along with its words.
    const mayMove = piecesOf(page).every(
      ({ item: { node } }) => node.type.name === 'paragraph' || !holdsPlaced(node),
    )
    if (mayMove) moved.add(start.page)
  })
  return moved
}

/** Placed pictures need their block where it stands, so there only its words are moved. */
export const hasMovedWords = ({ isMoved, piece }: Standing): boolean =>
  isMoved && holdsPlaced(piece.item.node)

/** How far the block itself stands aside from where it was measured. */
export const shiftOf = (one: Standing, { shift }: FlowOptions): number =>
  hasMovedWords(one) ? 0 : shift(one.page.start.number)

/** How far aside the browser finds its room beside what floats. */
export const roomSide = ({ isMoved, page }: Standing, { shift }: FlowOptions): number =>
  isMoved ? 0 : shift(page.start.number)
