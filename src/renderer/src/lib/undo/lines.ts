// How lines stood before a step deleted letters in them. Later on, a place in a shared text says little: what stood beside it may have
// come back elsewhere since. So letters come back between those that they stood between, wherever these are by then.
import * as Y from 'yjs'
import type { Step } from './steps'

type Letters = [client: number, clock: number, length: number]

interface Line {
  text: Y.Text
  letters: Letters[]
}

const LINES = Symbol('lines')
const linesOf = (step: Step): readonly Line[] => step.meta.get(LINES) ?? []

const indexIn = ({ letters }: Line, { client, clock }: Y.ID) =>
  letters.findIndex(([by, from, length]) => by === client && clock >= from && clock < from + length)

/** To be called in `afterTransaction` of each change that belongs to the step. */
export function noteLines(step: Step, { changed, deleteSet, beforeState }: Y.Transaction): void {
  if (!deleteSet.clients.size) return
  const noted: Line[] = []
  for (const [text, keys] of changed) {
    if (!(text instanceof Y.Text) || !keys.has(null) || text._item?.deleted) continue
    const known = linesOf(step).filter(line => line.text === text)
    const letters: Letters[] = []
    let isNews = false
    for (let item = text._start; item; item = item.right) {
      const { id, length, countable, deleted } = item
      const isGoing = deleted && Y.isDeleted(deleteSet, id)
      const isNew = id.clock >= (beforeState.get(id.client) ?? 0)
      if (!countable || isNew || (deleted && !isGoing)) continue
      letters.push([id.client, id.clock, length])
      isNews ||= isGoing && known.every(line => indexIn(line, id) < 0)
    }
    if (isNews) noted.push({ text, letters })
  }
  if (noted.length) step.meta.set(LINES, [...linesOf(step), ...noted])
}

/** What stood on one side of an item, the nearest first. Null where the step has deleted its whole line. */
export type Neighbours = (item: Y.Item, side: 'left' | 'right') => Iterable<Letters> | null

function* beside(letters: readonly Letters[], at: number, id: Y.ID, side: 'left' | 'right') {
  const [client, clock, length] = letters[at]
  const next = id.clock + 1
  if (side === 'left') {
    yield [client, clock, id.clock - clock] satisfies Letters
    for (let i = at - 1; i >= 0; i--) yield letters[i]
  } else {
    yield [client, next, clock + length - next] satisfies Letters
    for (let i = at + 1; i < letters.length; i++) yield letters[i]
  }
}

export function neighboursIn(step: Step): Neighbours {
  const byText = new Map<unknown, Line[]>()
  const isOwn = ([client, clock]: Letters) => Y.isDeleted(step.insertions, Y.createID(client, clock))
  /** What the step itself had written by then did not stand there before it: that counts where nothing else is left. */
  function* ownLast(letters: () => Iterable<Letters>) {
    for (const each of letters()) if (!isOwn(each)) yield each
    for (const each of letters()) if (isOwn(each)) yield each
  }
  for (const line of linesOf(step)) {
    const known = byText.get(line.text)
    if (known) known.push(line)
    else byText.set(line.text, [line])
  }
  return (item, side) => {
    const id = side === 'left' ? item.id : item.lastId
    for (const line of byText.get(item.parent) ?? []) {
      const at = indexIn(line, id)
      if (at >= 0) return ownLast(() => beside(line.letters, at, id, side))
    }
    return null
  }
}
