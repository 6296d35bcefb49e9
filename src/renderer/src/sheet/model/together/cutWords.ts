// Cut words: one writes in a cell that another cuts and pastes elsewhere on its sheet, neither having heard of the other. The
// word goes where the cell went, whoever of them comes back with his part, and however often the cell was moved. What had been
// pasted in its old place stands there.

import * as Y from 'yjs'
import { deletedThere, deliveryOf, unsentTest } from '../../../../../common/sync/delivery'
import type { CellKey, CellRecord } from '../records'
import { changedIn } from '../undo/edits'
import type { Sheet } from '../workbook'
import type { Arrival } from './arrival'
import { type Birth, Births, cutsSince, cutTrail, nameOf } from './births'
import type { Contested } from './contested'
import { lineageOf } from './lineage'
import { replacedBy } from './replaced'

/** What one side has written in a cell. */
interface Written {
  k: CellKey
  item: Y.Item
  /** The same before it was last cut. */
  word: Birth
  isCut: boolean
}

/** What each side has made of the cells that both knew, by the names of these. */
type Side = Map<string, Written>

/** To be called when a device has joined, while the cells stand where both wrote. */
export function contestedCuts(sheet: Sheet, arrival: Arrival): Map<CellKey, Contested> {
  const { change } = arrival
  const { doc } = change
  const contested = new Map<CellKey, Contested>()
  const delivery = deliveryOf(change)
  if (!delivery?.stateVector) return contested
  const isUnsent = unsentTest(delivery)
  const isNews = ({ client, clock }: Birth) =>
    arrival.isNew({ client, clock }) || isUnsent(Y.createID(client, clock))
  if (!cutsSince(doc, sheet.id, isNews)) return contested
  const isDropped = deletedThere(delivery)
  const births = new Births(doc, sheet.id, change)
  const trailOf = cutTrail(doc, sheet.id)
  const ownAt = (k: CellKey) => arrival.before(sheet.cells._map.get(k))
  const theirsAt = (k: CellKey) => {
    let item = sheet.cells._map.get(k) ?? null
    while (item && isUnsent(item.id)) item = item.left
    return item && !isDropped(item.lastId) ? item : null
  }
  type At = (k: CellKey) => Y.Item | null
  const writtenBy = (keys: Iterable<CellKey>, itemAt: At, othersAt: At): Side => {
    const written = [...keys].flatMap(k => {
      const item = itemAt(k)
      if (!item || !isNews(item.lastId)) return []
      const trail = trailOf(item.lastId)
      // Where the other side has still the cell that both knew, nobody has cut it.
      const there = trail.length ? null : othersAt(k)
      return there && !isNews(there.lastId) ? [] : [{ k, item, trail }]
    })
    const cut = new Set(written.flatMap(({ trail }) => trail.map(({ was }) => nameOf(was))))
    const side: Side = new Map()
    for (const { k, item, trail } of written) {
      const { client, clock } =
        trail.find(({ was }) => !isNews(was))?.was ?? trail.at(-1)?.was ?? births.find(item.lastId)
      const before = new Set(trail.map(({ was }) => nameOf(was)))
      for (const birth of lineageOf(doc, births, Y.createID(client, clock))) {
        const name = nameOf(birth)
        // Something else was written where the cell had stood.
        if (cut.has(name) && !before.has(name)) break
        if (isNews(birth)) continue
        side.set(name, { k, item, word: { client, clock }, isCut: trail.length > 0 })
        break
      }
    }
    return side
  }
  const own = writtenBy(sheet.cells._map.keys(), ownAt, theirsAt)
  const theirs: Side = own.size ? writtenBy(changedIn(change, sheet.cells), theirsAt, ownAt) : new Map()
  const moved = [...own].flatMap(([name, mine]) => {
    const other = theirs.get(name)
    return other && other.k !== mine.k && mine.isCut !== other.isCut ? [{ mine, other }] : []
  })
  const contentOf = (item: Y.Item | null) => arrival.named(arrival.content<CellRecord>(item))
  const left = new Set(moved.map(({ mine, other }) => (mine.isCut ? other : mine).k))
  for (const { mine, other } of moved) {
    const [cut, word] = mine.isCut ? [mine, other] : [other, mine]
    const [cutAt, wordAt] = mine.isCut ? [ownAt, theirsAt] : [theirsAt, ownAt]
    const both = { isUntyped: false, own: mine.item.lastId, born: other.word, isToSettle: true }
    const record = contentOf(mine.item)
    const replaced = isNews(mine.word) ? replacedBy(doc, mine.word, record, each => !isNews(each)) : null
    // What was typed in its new place gives way to it, unless that belongs elsewhere as well.
    const there = left.has(cut.k) ? null : wordAt(cut.k)
    const typed = there && isNews(there.lastId) ? contentOf(there) : null
    contested.set(cut.k, {
      ...{
        ...both,
        before: replaced ? replaced.before : record,
        since: replaced?.by ?? null,
        mine: record,
        theirs: contentOf(other.item),
      },
      ...{ isAfterCut: true, covered: typed && { record: typed, by: there!.lastId } },
    })
    if (contested.get(word.k)?.isAfterCut) continue
    const last = cutAt(word.k)
    const stays = contentOf(last)
    contested.set(word.k, {
      ...{
        ...both,
        before: stays,
        since: null,
        mine: mine.isCut ? stays : null,
        theirs: mine.isCut ? null : stays,
      },
      ...(last && { [mine.isCut ? 'own' : 'born']: last.lastId }),
    })
  }
  return contested
}
