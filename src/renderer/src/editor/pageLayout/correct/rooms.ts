// What placed pictures leave of a page, as it is drawn.
import type { FlowOptions } from '../model/flow'
import { closedUnder, freeUnder, type PageRoom, stretchesAbove } from '../model/rooms'
import type { Page } from '../pages/values'

/** A page's end inside text is drawn under the pictures, also where it would fit between them and the last line. */
export function roomOf({ room, bands, foot, next }: Page, { contentH, textW }: FlowOptions): PageRoom {
  const column = bands.at(-1)?.columns.at(-1)
  const last = column?.pieces.at(-1)
  if (!next || last?.to?.split?.kind !== 'text') return room!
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
