// Lines that stand in what somebody else remade or moved meanwhile: where they belong now.
import type { Node as PmNode, ResolvedPos } from '@tiptap/pm/model'
import * as Y from 'yjs'
import { holderOf, keyOf } from '../../undo/copies'
import { nodeOf } from '../../undo/othersWords'
import type { Arrival } from './arrival'
import { type Letter, LINE } from './letters'
import { isPoint, isWithin, levelOf, outermostList } from './points'
import type { Successors } from './rebase'

/** A line that this user had begun in a list, a table or a quote which someone else remade meanwhile. */
export interface LineMove {
  /** In the line that it belongs behind, or before. */
  at: number
  isBehind: boolean
  /** None where it still stands: the editor may not show all of the change yet. */
  line?: PmNode
  isItem: boolean
  /** Its list still is one: it is a point of that also beside a line which somebody has taken out. */
  isListed?: boolean
  /** By how many levels the line that it stood beside has gone down. */
  lowered?: number
  letters: Letter[]
  /** The start of the line, as it stood or still stands. */
  start: Letter
  /** An empty line in its new place, which gives way to it. */
  filler?: Letter
}

/** `before` and `doc` are the document before the delivery and now. */
export function findLineMoves(
  letters: readonly Letter[],
  successors: Successors,
  before: PmNode,
  doc: PmNode,
  isOwn: (id: Y.ID) => boolean,
): LineMove[] {
  const heirOf = (letter: Letter | undefined) =>
    letter && letter.after < 0 ? successors.get(letter) : undefined
  const isKnown = ({ before, follows }: Letter) => before >= 0 && !follows
  /** Whether any other line of its list is a point by now, or there was none. */
  const isListed = ($line: ResolvedPos, above: Letter | undefined) => {
    const list = outermostList($line)
    if (!list) return false
    const others = letters.filter(
      letter => letter.char === LINE && isKnown(letter) && letter !== above && isWithin(letter.before, list),
    )
    const isNowPoint = (line: Letter | undefined) => !!line && isPoint(doc.resolve(line.after + 1))
    return !others.length || others.some(line => isNowPoint(successors.get(line)))
  }
  const moves = letters.flatMap((start, i) => {
    if (start.char !== LINE || !start.follows || start.after >= 0 || !isOwn(start.id)) return []
    const end = letters.findIndex(({ char, before }, at) => at > i && char === LINE && before >= 0)
    const own = letters.slice(i + 1, end < 0 ? undefined : end).filter(({ before }) => before >= 0)
    const [last, next] = [letters.slice(0, i).findLast(isKnown), letters.slice(i).find(isKnown)]
    const left = heirOf(last)
    const beside = left ?? heirOf(next)
    // Of its letters, some may stand elsewhere: the others go there.
    const $line = before.resolve(start.before)
    const isItem = $line.parent.type.name === 'listItem' && $line.index() === 0
    if (!beside || !(own.length || isItem) || !own.every(({ follows }) => follows)) return []
    const at = beside.after + Number(beside.char === LINE)
    const stood = (left ? last : next)!
    const $stood = before.resolve(stood.before + Number(stood.char === LINE))
    const lowered = levelOf(doc.resolve(at)) - levelOf($stood)
    const above = letters.slice(0, i).findLast(letter => letter.char === LINE && isKnown(letter))
    return {
      at,
      isBehind: !!left,
      line: $line.nodeAfter!,
      isItem,
      isListed: isItem && isListed($line, above),
      lowered,
      letters: own,
      start,
    }
  })
  // The last one first: of those that go to one place, each comes before the others.
  return moves.reverse()
}

/**
 * Lines that this user had begun behind letters which somebody else has put into a new line meanwhile, as two do who press Enter in
 * one line: of two new lines in one place, the shared document knows no order. They go behind those letters again. Where
 * somebody has remade the line below them, and it stands above them now, they go before that. So do lines that he has pasted, as
 * `isPasted` tells. A line that others have moved, as `isMoved` tells, stands where these want it: it takes none of those along, but
 * such as were begun behind it. One that only waits to be moved on, as `isPassing` tells, takes none at all. Lines that others have
 * begun behind a pasted one that goes, as `isBegunBehind` tells, go along: their writers know that this device has heard of them.
 */
export function linesBehindParted(
  letters: readonly Letter[],
  successors: Successors,
  doc: PmNode,
  isOwn: (id: Y.ID) => boolean,
  isPasted: (line: Letter) => boolean,
  isMoved: (line: Letter) => boolean,
  isPassing: (line: Letter) => boolean,
  isBegunBehind: (line: Letter, above: Letter) => boolean,
): LineMove[] {
  const lineOf = new Map<Letter, Letter | undefined>()
  let last: Letter | undefined
  for (const letter of letters) {
    if (letter.char === LINE && letter.after >= 0) last = letter
    lineOf.set(letter, last)
  }
  const filled = filledLines(letters)
  const below = new Map<Letter, Letter | undefined>()
  let next: Letter | undefined
  for (const letter of letters.toReversed()) {
    if (letter.char !== LINE || letter.before < 0) continue
    const now = successors.get(letter)
    if (letter.follows || isPasted(letter)) below.set(letter, next)
    else if (!now || now === letter || !isMoved(now)) next = now
  }
  const known = letters.filter(
    letter =>
      letter.char === LINE && letter.after >= 0 && !letter.follows && (letter.before >= 0 || isMoved(letter)),
  )
  /** Cells know their own place. */
  const isInTable = ({ after }: Letter) => {
    const $line = doc.resolve(after)
    return Array.from({ length: $line.depth }, (_, i) => $line.node(i + 1)).some(
      ({ type }) => type.spec.tableRole,
    )
  }
  /** Others have moved the line in which it was begun, or put something between the two. */
  const isLeftBehind = (begun: Letter, above: Letter) =>
    above.after > begun.after
      ? isMoved(above)
      : known.some(({ after }) => after > above.after && after < begun.after)
  const places = new Map<Letter, Letter>()
  const moves: LineMove[] = []
  let line: Letter | undefined
  let beside: Letter | undefined
  let isInPasted = false
  /** The line above, if it was pasted, and goes. */
  let going: LineMove | undefined
  const moveTo = (start: Letter, place: Pick<LineMove, 'at' | 'isBehind'>) => {
    const $line = doc.resolve(start.after)
    const isItem = $line.parent.type.name === 'listItem' && $line.index() === 0
    const { at, isBehind } = place
    moves.unshift({ at, isBehind, isItem, letters: filled.get(start) ?? [], start })
    if (isInPasted) going = moves[0]
  }
  for (const letter of letters) {
    const above = going
    if (letter.char === LINE && letter.after >= 0) going = undefined
    if (letter.before < 0) {
      if (letter.char === LINE && letter.after >= 0 && above && isBegunBehind(letter, above.start))
        moveTo(letter, above)
      continue
    }
    if (letter.char === LINE) isInPasted = isPasted(letter)
    const isBegun = letter.char === LINE && (letter.follows || isInPasted)
    if (!letter.follows && !isInPasted) {
      beside = successors.get(letter)
      if (letter.char === LINE) line = beside === letter ? letter : undefined
      continue
    }
    const standing = beside && lineOf.get(beside)
    const now = standing && isPassing(standing) ? undefined : standing
    if (!isBegun || letter.after < 0 || !isOwn(letter.id) || isPassing(letter)) continue
    const passed = below.get(letter)
    const isPassed = !!passed && passed.after < letter.after && !(now && now.after > passed.after)
    const isParted = !!line && !!now && line.after < letter.after && letter.after < now.after
    const isLeft =
      letter.follows && !!now && !isInTable(letter) && !isInTable(now) && isLeftBehind(letter, now)
    const place = isPassed ? passed : ((now && places.get(now)) ?? (isParted || isLeft ? beside : undefined))
    if (!place) continue
    if (!isPassed) places.set(letter, place)
    moveTo(letter, { at: place.after + Number(place.char === LINE), isBehind: !isPassed })
  }
  return moves
}

/**
 * Where two people press Enter at the end of one point, with others under it, both new lines come into what goes on below: the second
 * one would be a line of the first one's point. It becomes a point before that. `before` and `doc` are as in `findLineMoves`.
 */
export function linesInOnePoint(
  letters: readonly Letter[],
  before: PmNode,
  doc: PmNode,
  isOwn: (id: Y.ID) => boolean,
): LineMove[] {
  const lines = letters.filter(({ char, after }) => char === LINE && after >= 0)
  return lines.flatMap((start, i): LineMove[] => {
    const above = lines[i - 1]
    if (!above || above.before >= 0 || start.before < 0 || !start.follows || !isOwn(start.id)) return []
    const [$was, $line] = [before.resolve(start.before), doc.resolve(start.after)]
    const isJoined = $line.parent.type.name === 'listItem' && $line.index() === 1 && !$was.index()
    if (!isJoined || $line.posAtIndex(0) !== above.after || $was.parent.type !== $line.parent.type) return []
    const own = filledLines(letters).get(start) ?? []
    return [
      { at: above.after + 1, isBehind: false, line: $was.nodeAfter!, isItem: true, letters: own, start },
    ]
  })
}

/** The letters that stand in each line with any. */
export function filledLines(letters: readonly Letter[]): Map<Letter, Letter[]> {
  const lines = new Map<Letter, Letter[]>()
  let line: Letter | undefined
  for (const letter of letters) {
    if (letter.char === LINE) line = letter
    else if (letter.after >= 0 && line) lines.get(line)?.push(letter) ?? lines.set(line, [letter])
  }
  return lines
}

/**
 * Lines that stand in a cell of a table, beside one that stands elsewhere now, as `standing` tells: they go there, and leave no
 * rows behind. Where none stood beside them, they go to what the cell has become.
 */
export function linesInCells(
  letters: readonly Letter[],
  standing: (line: Letter) => Letter | undefined,
  isStranded: (line: Letter) => boolean,
  { change, lineage }: Arrival,
): LineMove[] {
  const cellOf = ({ id }: Letter) => {
    let holder = holderOf(Y.getItem(change.doc.store, id) as Y.Item)
    while (holder && !nodeOf(holder)?.spec.tableRole?.includes('cell')) holder = holderOf(holder)
    return holder
  }
  const lines = letters.filter(({ char, after }) => char === LINE && after >= 0)
  const filled = filledLines(letters)
  const cells = new Map(lines.map(line => [line, cellOf(line)]))
  const inCell = new Map<string, Letter[]>()
  for (const [line, cell] of cells) {
    const key = cell && keyOf(cell.id)
    if (key) inCell.get(key)?.push(line) ?? inCell.set(key, [line])
  }
  const linesIn = (cell: Y.ID | undefined) => (cell && inCell.get(keyOf(cell))) ?? []
  // The last one first: of those that go to one place, each comes before the others.
  const moves: LineMove[] = []
  for (const start of lines) {
    const cell = isStranded(start) ? cells.get(start) : null
    if (!cell) continue
    const others = linesIn(cell.id)
    const place = others.indexOf(start)
    const above = others.slice(0, place).findLast(line => !isStranded(line))
    const old = above ?? others.slice(place + 1).find(line => !isStranded(line))
    const last = old || !filled.has(start) ? undefined : linesIn(lineage.heirOf(cell.id)).at(-1)
    const beside = old ? standing(old) : last
    if (!beside || cellOf(beside) === cell) continue
    moves.unshift({
      at: beside.after + 1,
      isBehind: !!above || !old,
      isItem: false,
      letters: filled.get(start) ?? [],
      start,
      filler: last && !filled.has(last) ? last : undefined,
    })
  }
  return moves
}

type Place = Pick<LineMove, 'at' | 'isBehind' | 'lowered'>

/**
 * Items that others have in what this user's undo takes away, and that it had to leave: they go beside those that they stood beside.
 * What stood under a line that is gone stands where the words of that are now, or takes its place. `left` has the list, or what is around it.
 */
export function leftItems(
  letters: readonly Letter[],
  successors: Successors,
  left: ReadonlySet<Y.Item>,
  { change }: Arrival,
): LineMove[] {
  const itemOf = ({ id }: Letter) => {
    let line: Y.Item | null = Y.getItem(change.doc.store, id) as Y.Item
    while (line && !nodeOf(line)?.isTextblock) line = holderOf(line)
    const item = line && holderOf(line)
    return item && nodeOf(item)?.name === 'listItem' ? item : null
  }
  const listOf = (letter: Letter) => {
    const item = itemOf(letter)
    return item && holderOf(item)
  }
  const isLeft = (part: Y.Item | null): boolean => !!part && (left.has(part) || isLeft(holderOf(part)))
  const levelIn = (item: Y.Item | null): number =>
    item ? Number(nodeOf(item)?.name === 'listItem') + levelIn(holderOf(item)) : 0
  const lines = letters.filter(({ char, before }) => char === LINE && before >= 0)
  const filled = filledLines(letters)
  const places = new Map<Letter, Place>()
  const placeFor = (start: Letter, list: Y.Item): Place | undefined => {
    const [above, below] = [lines.slice(0, lines.indexOf(start)), lines.slice(lines.indexOf(start) + 1)]
    const isBeside = (line: Letter) => line.after < 0 && !!successors.get(line) && listOf(line) === list
    const [last, next] = [above.findLast(isBeside), below.find(isBeside)]
    const stood = last ?? next
    const beside = stood && successors.get(stood)
    if (beside) {
      const lowered = levelIn(itemOf(beside)) - levelIn(itemOf(stood))
      return { at: beside.after + 1, isBehind: !!last, lowered }
    }
    const parent = above.findLast(line => itemOf(line) === holderOf(list))
    if (!parent || places.has(parent) || (parent.after >= 0 && !parent.givesWay)) return places.get(parent!)
    const at = letters.indexOf(parent)
    const end = letters.findIndex(({ char }, i) => i > at && char === LINE)
    const words = letters.slice(at + 1, end).map(letter => successors.get(letter))
    const now = words.findLast(letter => letter && !letter.givesWay)
    if (now && listOf(now)) return { at: now.after + 1, isBehind: true }
    return parent.after < 0 ? undefined : { at: parent.after + 1, isBehind: false }
  }
  return lines
    .flatMap((start): LineMove[] => {
      const own = start.after < 0 || start.givesWay ? undefined : filled.get(start)
      const list = own && listOf(start)
      const place = list && isLeft(list) ? placeFor(start, list) : undefined
      if (!own || !place) return []
      places.set(start, place)
      return [{ ...place, isItem: true, letters: own, start }]
    })
    .reverse()
}
