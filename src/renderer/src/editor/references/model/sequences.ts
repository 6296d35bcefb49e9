// Sequence numbers: captions and other numbered things, counted by their label in each document.
import type { Node as PmNode } from '@tiptap/pm/model'
import { placesByDocument } from '../../positions/documents'
import { isDeleted } from '../../schema'
import { formatNumber } from './notes'

interface Counts {
  at: Map<number, { label: string; number: number }>
  totals: Map<string, number>
}

const counted = new WeakMap<PmNode, Counts>()

/**
 * The number of the field at `pos`; how many of its label there are when none stands there.
 * What is struck out doesn't count, and shows the number that it would have.
 */
export function seqNumber(doc: PmNode, pos: number, label: string, format: string): string {
  const { at, totals } = countsOf(doc)
  const own = at.get(pos)
  return formatNumber(own?.label === label ? own.number : (totals.get(label) ?? 1), format)
}

function countsOf(doc: PmNode): Counts {
  const known = counted.get(doc)
  if (known) return known
  const counts: Counts = { at: new Map(), totals: new Map() }
  for (const places of placesByDocument(doc, 'seqField')) {
    counts.totals = new Map()
    for (const { node, pos } of places) {
      const { label } = node.attrs
      const number = (counts.totals.get(label) ?? 0) + 1
      if (!isDeleted(node)) counts.totals.set(label, number)
      counts.at.set(pos, { label, number })
    }
  }
  counted.set(doc, counts)
  return counts
}

const fields = new WeakMap<PmNode, readonly (PmNode | null)[]>()
let lastFields: readonly (PmNode | null)[] = []

/**
 * The number fields in order, with null between those of two documents. The same list comes back as long as none can have
 * another number.
 */
export function numberFields(doc: PmNode): readonly (PmNode | null)[] {
  let list = fields.get(doc)
  if (!list) {
    const now = placesByDocument(doc, 'seqField').flatMap((places, i) => [
      ...(i ? [null] : []),
      ...places.map(({ node }) => node),
    ])
    const same = now.length === lastFields.length && now.every((node, i) => node === lastFields[i])
    list = same ? lastFields : now
    fields.set(doc, list)
    lastFields = list
  }
  return list
}
