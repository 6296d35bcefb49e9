// Sequence numbers: captions and other numbered things, counted by their label in each document.
import type { Node as PmNode } from '@tiptap/pm/model'
import { placesByDocument } from '../../positions/documents'
import { placesOf } from '../../positions/objectPositions'
import { isDeleted } from '../../schema'
import { formatNumber } from './notes'

/** Counts in the order of the text. */
export class Sequences {
  private readonly numbers = new Map<string, number>()
  /** The heading below which the last one of each label stands. */
  private readonly chapters = new Map<string, number>()
  private readonly headings: number[] = []

  passHeading(level: number): void {
    for (let at = level; at <= LOWEST_HEADING; at++) this.headings[at] = (this.headings[at] ?? 0) + 1
  }

  /** What is struck out doesn't count, and shows the number that it would have. */
  next({ label, perHeading }: Record<string, any>, isStruck: boolean): number {
    const chapter = perHeading ? (this.headings[perHeading] ?? 0) : this.chapters.get(label)
    const goesOn = chapter === this.chapters.get(label)
    const number = goesOn ? this.last(label) + 1 : 1
    if (isStruck) return number
    this.numbers.set(label, number)
    if (chapter !== undefined) this.chapters.set(label, chapter)
    return number
  }

  last(label: string): number {
    return this.numbers.get(label) ?? 0
  }
}

const LOWEST_HEADING = 9

interface Counts {
  at: Map<number, { label: string; number: number }>
  sequences: Sequences
}

const counted = new WeakMap<PmNode, Counts>()

/** The number of the field at `pos`; the last one of its label when none stands there. */
export function seqNumber(doc: PmNode, pos: number, label: string, format: string): string {
  const { at, sequences } = countsOf(doc)
  const own = at.get(pos)
  return formatNumber(own?.label === label ? own.number : sequences.last(label) || 1, format)
}

function countsOf(doc: PmNode): Counts {
  const known = counted.get(doc)
  if (known) return known
  const counts: Counts = { at: new Map(), sequences: new Sequences() }
  const headings = headingsFor(doc)
  for (const places of placesByDocument(doc, 'seqField')) {
    counts.sequences = new Sequences()
    for (const { node, pos } of places) {
      while (headings.length && headings[0].pos < pos) counts.sequences.passHeading(headings.shift()!.level)
      const { label } = node.attrs
      counts.at.set(pos, { label, number: counts.sequences.next(node.attrs, isDeleted(node)) })
    }
  }
  counted.set(doc, counts)
  return counts
}

/** Those that numbers may begin anew with. */
function headingsFor(doc: PmNode): { pos: number; level: number }[] {
  const headings: { pos: number; level: number }[] = []
  if (placesOf(doc, 'seqField').some(({ node }) => node.attrs.perHeading))
    doc.forEach(({ type, attrs }, pos) => {
      if (type.name === 'heading') headings.push({ pos, level: attrs.level })
    })
  return headings
}

/** A number is the level of a heading between them. */
type Fields = readonly (PmNode | number | null)[]
const fields = new WeakMap<PmNode, Fields>()
let lastFields: Fields = []

/**
 * The number fields in order, with null between those of two documents. The same list comes back as long as none can have
 * another number.
 */
export function numberFields(doc: PmNode): Fields {
  let list = fields.get(doc)
  if (!list) {
    const headings = headingsFor(doc)
    const now = placesByDocument(doc, 'seqField').flatMap((places, i) => [
      ...(i ? [null] : []),
      ...places.flatMap(({ node, pos }) => {
        const above = headings.findIndex(heading => heading.pos > pos)
        const passed = headings.splice(0, above < 0 ? headings.length : above)
        return [...passed.map(({ level }) => level), node]
      }),
    ])
    const same = now.length === lastFields.length && now.every((node, i) => node === lastFields[i])
    list = same ? lastFields : now
    fields.set(doc, list)
    lastFields = list
  }
  return list
}
