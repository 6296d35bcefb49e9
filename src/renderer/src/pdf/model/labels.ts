// The names that readers show for pages, such as i, ii, 1, 2. Each page keeps its own wherever it goes.

import { type PDFDict, type PDFDocument, PDFHexString } from '@cantoo/pdf-lib'
import { arrayIn, asDict, dictIn, key, nameOf, numberIn, textOf } from './objects'

export interface PageLabel {
  style?: string // of its number; without one it has none
  prefix?: string
  number: number
}

/**
 * Stops at a tree whose Kids lead back to one of its own parents, which would otherwise recurse
 * until the stack overflows.
 */
const MAX_DEPTH = 64

/** By the places of the pages; nothing for one that is counted by its place alone. */
export function labelsOf({ context, catalog }: PDFDocument, count: number): (PageLabel | undefined)[] {
  const ranges = new Map<number, PDFDict>()
  const read = (tree: PDFDict | undefined, depth: number) => {
    if (!tree || depth > MAX_DEPTH) return
    const pairs = arrayIn(context, tree, 'Nums')?.asArray() ?? []
    // Nums alternates first page and range, as in [0, r, 4, s]; a last key without its range is
    // passed over.
    for (let i = 0; i + 1 < pairs.length; i += 2) {
      const [first, range] = [numberIn(context, pairs[i]), asDict(context, pairs[i + 1])]
      if (first !== undefined && range) ranges.set(first, range)
    }
    for (const kid of arrayIn(context, tree, 'Kids')?.asArray() ?? []) read(asDict(context, kid), depth + 1)
  }
  read(dictIn(context, catalog, 'PageLabels'), 0)
  let [from, range]: [number, PDFDict?] = [0]
  return Array.from({ length: count }, (_none, index) => {
    // A range holds until the next one starts, so both variables outlive the step; pages before
    // the first range get nothing.
    if (ranges.has(index)) [from, range] = [index, ranges.get(index)]
    if (!range) return undefined
    // Without St, counting starts at 1. With St 3 in a range from index 4, the page at index 6
    // gets 3 + 6 - 4 = 5.
    const number = (numberIn(context, range.get(key('St'))) ?? 1) + index - from
    return {
      style: nameOf(context, range.get(key('S'))),
      prefix: textOf(context, range.get(key('P'))),
      number,
    }
  })
}

export function setLabels(
  { context, catalog }: PDFDocument,
  labels: readonly (PageLabel | undefined)[],
): void {
  if (!labels.some(Boolean)) return void catalog.delete(key('PageLabels'))
  // Once one page has a label, the others need their place spelled out, or the range before them
  // would run on over them.
  const named = labels.map((label, index): PageLabel => label ?? { style: 'D', number: index + 1 })
  const ranges = named.flatMap(({ style, prefix, number }, index) => {
    const last = named[index - 1]
    const isSameKind = last?.style === style && last?.prefix === prefix
    // Pages that merely count on need no range: i, ii, 1, 2 gives ranges at 0 and 2. The first
    // page opens one in any case.
    if (index && isSameKind && (!style || number === last!.number + 1)) return []
    const range = {
      ...(style && { S: style, St: number }),
      ...(prefix && { P: PDFHexString.fromText(prefix) }),
    }
    return [index, range]
  })
  catalog.set(key('PageLabels'), context.obj({ Nums: ranges }))
}
