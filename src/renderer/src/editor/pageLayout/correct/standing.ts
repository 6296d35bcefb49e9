// The pieces of all pages in the order of the text, each with what its place depends on.
import type { FlowOptions } from '../model/flow'
import type { Band, Column, Page, Piece } from '../pages/values'

export interface Standing {
  piece: Piece
  page: Page
  band: Band
  column: Column
  place: number // in the document, where it begins
  /** The one before it in the text. */
  above?: Standing
  /** The first piece of its block: the browser puts all others under it. */
  origin: Standing
  isMoved: boolean // with all of its page (facing.ts)
}

export function standingOn(pages: readonly Page[], moved: ReadonlySet<number>): Standing[] {
  const all: Standing[] = []
  for (const page of pages)
    for (const band of page.bands)
      for (const column of band.columns)
        for (const piece of column.pieces) {
          const above = all.at(-1)
          const { item, start } = piece
          const within = start.from ?? start.cut?.pos()
          const place = item.pos + (within ?? 0)
          const isMoved = moved.has(page.start.page)
          const one = { piece, page, band, column, above, place, isMoved } as Standing
          one.origin = above && within !== undefined ? above.origin : one
          all.push(one)
        }
  return all
}

export const isRest = (one: Standing) => one.origin !== one
export const opensPage = ({ page, above }: Standing) => above?.page !== page
export const opensColumn = ({ column, above }: Standing) => above?.column !== column
export const opensBand = ({ band, above }: Standing) => above?.band !== band

/** Whether it stands beside other columns, or is narrower than the page. */
export const isInColumn = ({ band, column, piece }: Standing, { textW }: FlowOptions) =>
  piece.isApart || band.columns.length > 1 || column.box.w < textW

/** Where it ends, from the top of its page's text. */
export const bottomOf = ({ band, piece }: Standing) => band.top + piece.y + piece.height

/** No block ends above where it begins: so far the browser has what follows under the last piece of one. */
export function dropUnder(one: Standing): number {
  const { piece, page, origin } = one
  if (!isRest(one) || piece.to) return 0
  return Math.max(0, (origin.page === page ? origin.piece.y : 0) - piece.y - piece.height)
}
