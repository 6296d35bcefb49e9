// Positions of an edit, led into its tracked form, which still holds everything that the edit deleted.
import type { Transaction } from '@tiptap/pm/state'
import type { Mappable, Step } from '@tiptap/pm/transform'

/** Content that a step put in: where it starts in the edit's own document, and where in the tracked one. */
export interface Inserted {
  start: number
  size: number
  trackedStart: number
  /** How many steps the tracked document had once the content stood there. */
  steps: number
}

export class TrackedMapping {
  private readonly inserted: (readonly Inserted[])[] = []
  /** Before `head`, and closer to the end than `tail`, nothing was touched so far: there both documents agree. */
  private head = Number.POSITIVE_INFINITY
  private tail = Number.POSITIVE_INFINITY

  constructor(
    private readonly source: Transaction,
    private readonly tracked: Transaction,
  ) {}

  /** From the edit's document before its step number `index`. */
  map(pos: number, assoc: number, index: number): number {
    const toEnd = (this.source.docs[index] ?? this.source.doc).content.size - pos
    if (pos < this.head) return pos
    if (toEnd < this.tail) return this.tracked.doc.content.size - toEnd
    for (let i = index - 1; i >= 0; i--) {
      const own = this.inserted[i].find(one => isInside(pos, assoc, one))
      if (own) {
        return this.tracked.mapping.slice(own.steps).map(own.trackedStart + pos - own.start, assoc)
      }
      pos = this.source.steps[i].getMap().invert().map(pos, assoc)
    }
    return this.tracked.mapping.map(pos, assoc)
  }

  /** The same for steps and selections, which map themselves; nothing counts as deleted. */
  mappable(index: number): Mappable {
    const map = (pos: number, assoc = 1) => this.map(pos, assoc, index)
    const mapResult = (pos: number, assoc = 1) => ({
      pos: map(pos, assoc),
      deleted: false,
      deletedBefore: false,
      deletedAfter: false,
      deletedAcross: false,
    })
    return { map, mapResult }
  }

  /** After step number `index`, whose tracked form began at step `first` of the tracked document. */
  passed(index: number, first: number, inserted: readonly Inserted[]): void {
    this.inserted.push(inserted)
    this.touched(this.source, index)
    for (let i = first; i < this.tracked.steps.length; i++) this.touched(this.tracked, i)
  }

  private touched({ steps, docs }: Transaction, index: number): void {
    steps[index].getMap().forEach((from, to) => {
      this.head = Math.min(this.head, from)
      this.tail = Math.min(this.tail, docs[index].content.size - to)
    })
  }
}

/** What a step put in that was made in both documents alike, such as the brackets of a list. */
export function insertedAlike(own: Step, tracked: Step, steps: number): Inserted[] {
  const [was, is] = [own, tracked].map(step => {
    const ranges: { start: number; size: number }[] = []
    step.getMap().forEach((_from, _to, start, end) => {
      ranges.push({ start, size: end - start })
    })
    return ranges
  })
  const isAlike = was.length === is.length && was.every(({ size }, i) => size === is[i].size)
  return isAlike ? was.map((range, i) => ({ ...range, trackedStart: is[i].start, steps })) : []
}

function isInside(pos: number, assoc: number, { start, size }: Inserted): boolean {
  if (pos === start) return assoc > 0 && size > 0
  return pos === start + size ? assoc < 0 : pos > start && pos < start + size
}
