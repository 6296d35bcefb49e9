// What several people do to the levels of a list at once is put together. Whoever gives a point another level writes it anew elsewhere,
// with all that stands under it, and of two who do so only one copy stays. So it is worked out for each line on which level it belongs,
// by what each of them has made of the level that both knew, and behind which line it was begun; and the list is put right by that.
import type { EditorView } from '@tiptap/pm/view'
import type { ProsemirrorBinding } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { deliveryOf } from '../../../../../common/sync'
import { holderOf, keyOf, lineageOf } from '../../undo/copies'
import { nodeOf, typeOf } from '../../undo/othersWords'
import type { Arrival } from './arrival'
import { followMove } from './history'
import { changedBlocks } from './letters'
import { newToSender } from './seen'
import { isLine, isListOf, type StandingRow, standingRows, writeRows } from './standingRows'

/** Longer lists stay as they have come together: each of their letters would be looked up. */
const MOST = 30_000

interface Wanted {
  level: number
  /** Whether it is for this device to put it right. */
  isFor: boolean
}

interface Begun {
  /** The start of the line, and a letter of the one that it was begun behind. */
  line: string
  behind: string
  isOwn: boolean
}

export interface Levels {
  /** By the names of what letters and lines go back to. */
  wanted: ReadonlyMap<string, Wanted>
  begun: readonly Begun[]
  blocks: ReadonlySet<Y.Item>
  since: Y.Transaction['beforeState']
}

interface Line {
  item: Y.Item
  ids: Y.ID[]
}

const isItemOf = (item: Y.Item | null): item is Y.Item => !!item && !!nodeOf(item)?.name.endsWith('Item')

function* linesIn(block: Y.Item): Generator<Line> {
  if (!isLine(block)) {
    for (let child = typeOf(block)?._start; child; child = child.right ?? undefined) yield* linesIn(child)
    return
  }
  const ids: Y.ID[] = []
  const read = (type: Y.AbstractType<any> | null) => {
    for (let item = type?._start; item; item = item.right ?? undefined)
      if (item.content instanceof Y.ContentString || nodeOf(item)?.isInline)
        for (let i = 0; i < item.length; i++) ids.push(Y.createID(item.id.client, item.id.clock + i))
      else read(typeOf(item))
  }
  read(typeOf(block))
  yield { item: block, ids }
}

/** The line that a point begins with. */
function lineOfPoint(point: Y.Item): Y.Item | null {
  let first: Y.Item | null = null
  for (let child = typeOf(point)?._start; child; child = child.right ?? undefined)
    if (isLine(child) && (!first || (first.deleted && !child.deleted))) first = child
  return first
}

/** To be asked in `afterTransaction`, when it is still to be read what was deleted. Null where no list has changed. */
export function levelsWanted(arrival: Arrival, fragment: Y.XmlFragment): Levels | null {
  const { change, lineage, left } = arrival
  if (left) return null
  const { doc, beforeState, deleteSet } = change
  const { store, clientID } = doc
  const blocks = new Set([...changedBlocks(change, fragment)].filter(isListOf))
  if (!blocks.size) return null
  const isJoining = !!deliveryOf(change)?.stateVector
  const isArrived = ({ client, clock }: Y.ID) => clock >= (beforeState.get(client) ?? 0)
  const isNew = newToSender(change)
  if (!isNew) return null
  const isUnseen = (id: Y.ID) => !isArrived(id) && (isJoining || id.client === clientID) && isNew(id)
  const isPending = (client: number) => {
    const last = Y.createID(client, (beforeState.get(client) ?? 0) - 1)
    return last.clock >= 0 && isUnseen(last)
  }
  // Where the others knew all, there is nothing to put together.
  if (![...beforeState.keys()].some(isPending)) return null
  const wasDeleted = (item: Y.Item) => item.deleted && !Y.isDeleted(deleteSet, item.id)
  const levelAt = (id: Y.ID): number => {
    const item = id.clock < Y.getState(store, id.client) ? Y.getItem(store, id) : null
    let level = 0
    for (let holder = item instanceof Y.Item ? holderOf(item) : null; holder; holder = holderOf(holder))
      level += Number(isItemOf(holder))
    return level
  }
  const isOneGesture = (id: Y.ID, other: Y.ID) => {
    const [a, b] = [id, other].map(each => lineage.firstCopiedWith(each))
    return !!a && !!b && !Y.compareIDs(a, id) && Y.compareIDs(lineage.rootOf(a), lineage.rootOf(b))
  }
  /**
   * By how many levels the others, or this user, have moved what both knew; undefined of what they did not know, and null where it is
   * no point any more.
   */
  const shiftOf = (
    id: Y.ID,
    isBegun: (id: Y.ID) => boolean,
    isOther: (id: Y.ID) => boolean,
  ): number | null | undefined => {
    let known: Y.ID | undefined = id
    while (known && isBegun(known)) known = lineage.sourceOf(known)
    if (!known) return undefined
    const copy = lineage.lastCopyOf(known, isOther)
    if (!copy) return copy === null ? null : 0
    const [was, is] = [known, copy].map(levelAt)
    if (!was || !is) return null
    return is - was === levelAt(id) - was && is !== was && isOneGesture(id, copy) ? 0 : is - was
  }
  const shiftAround = (
    line: Y.Item,
    isBegun: (id: Y.ID) => boolean,
    isOther: (id: Y.ID) => boolean,
  ): number | null => {
    const point = holderOf(line)
    const first = isItemOf(point) ? lineOfPoint(point) : null
    const list = first === line ? holderOf(point!) : null
    const above = first === line ? list && holderOf(list) : point
    const parent = isItemOf(above) ? lineOfPoint(above) : null
    if (!parent || parent === line) return 0
    const [{ ids }] = linesIn(parent)
    for (const id of [...ids, parent.id]) {
      const shift = shiftOf(id, isBegun, isOther)
      if (shift !== undefined) return shift
    }
    return shiftAround(parent, isBegun, isOther)
  }
  const wanted = new Map<string, Wanted>()
  const begun: Begun[] = []
  const rootOf = (id: Y.ID) => keyOf(lineage.rootOf(id))
  const note = (
    { item, ids }: Line,
    isBegun: (id: Y.ID) => boolean,
    isOther: (id: Y.ID) => boolean,
    isOwn: boolean,
  ) => {
    const level = levelAt(item.id)
    for (const id of [...ids, item.id]) {
      const shift = shiftOf(id, isBegun, isOther)
      if (shift === null || (!isOwn && shift !== undefined)) continue
      const by = shift ?? shiftAround(item, isBegun, isOther)
      if (by === null) continue
      const heir = lineage.heirOf(id)
      const isLost = isBegun(id) && !!heir && heir.client !== clientID
      const key = rootOf(id)
      if (!wanted.has(key))
        wanted.set(key, {
          level: level + by,
          isFor: isJoining || (isOwn ? shift === undefined || isLost : !!by),
        })
    }
  }
  let read = 0
  /** The last line above, as this user has it and as the others have. */
  let [own, others]: (Line | null)[] = [null, null]
  const behind = ({ item, ids }: Line) => rootOf(ids.at(-1) ?? item.id)
  for (let block = fragment._start; block; block = block.right) {
    if (!isListOf(block) || !(blocks.has(block) || block.deleted)) {
      ;[own, others] = [null, null]
      continue
    }
    for (const line of linesIn(block)) {
      const { item } = line
      read += line.ids.length
      if (read > MOST) return null
      const isBegun = (isNew: (id: Y.ID) => boolean) =>
        isNew(item.id) &&
        !lineage.sourceOf(item.id) &&
        line.ids.every(id => isNew(id) && !lineage.sourceOf(id))
      if (!isArrived(item.id) && !wasDeleted(item)) {
        const stood = {
          item,
          ids: line.ids.filter(id => !isArrived(id) && !wasDeleted(Y.getItem(store, id) as Y.Item)),
        }
        note(stood, isUnseen, isArrived, true)
        if (own && isBegun(isUnseen)) begun.push({ line: rootOf(item.id), behind: behind(own), isOwn: true })
        own = stood
      }
      const isThere =
        !isUnseen(item.id) &&
        (!item.deleted ||
          (wasDeleted(item) && [item.id, ...line.ids].some(id => lineage.lastCopyOf(id, isUnseen))))
      if (!isThere) continue
      if (isArrived(item.id)) note(line, isArrived, isUnseen, false)
      if (isJoining && others && isBegun(isArrived))
        begun.push({ line: rootOf(item.id), behind: behind(others), isOwn: false })
      others = line
    }
  }
  return { wanted, begun, blocks, since: beforeState }
}

/** Lines that stand elsewhere than behind the one that they were begun behind go there. */
function inOrder(rows: readonly StandingRow[], { begun }: Levels): StandingRow[] {
  const ordered = [...rows]
  const placeOf = (name: string) => ordered.findIndex(({ names }) => names.includes(name))
  const sideOf = new Map(begun.map(({ line, isOwn }) => [line, isOwn]))
  for (const { line, behind, isOwn } of begun) {
    const [at, above] = [placeOf(line), placeOf(behind)]
    if (at < 0 || above < 0 || at === above) continue
    const between = at < above ? ordered : ordered.slice(above + 1, at)
    if (between.every(({ names }) => names[0] && sideOf.get(names[0]) === !isOwn)) continue
    const [row] = ordered.splice(at, 1)
    ordered.splice(placeOf(behind) + 1, 0, { ...row, isMoved: true })
  }
  return ordered
}

export function settleLevels(
  levels: Levels,
  binding: ProsemirrorBinding,
  view: EditorView,
  manager: Y.UndoManager | undefined,
): void {
  const { blocks, since } = levels
  const lineage = lineageOf(binding.doc)
  const isNew = ({ id }: Y.Item) => id.clock >= (since.get(id.client) ?? 0)
  const isAsked = (block: Y.Item) => isListOf(block) && (blocks.has(block) || isNew(block))
  const rows = standingRows(binding, view.state.doc, isAsked, lineage)
  if (!rows.length) return
  const wanted = inOrder(rows, levels).map(row => {
    const [start, ...letters] = row.names
    const name = [...letters, start].find(each => levels.wanted.has(each))
    const want = name && row.level ? levels.wanted.get(name) : undefined
    if (!want?.isFor || want.level === row.level || want.level < 1) return row
    return { ...row, level: want.level, isMoved: true }
  })
  followMove(manager, binding.doc, [], () => writeRows(rows, wanted, view, false))
}
