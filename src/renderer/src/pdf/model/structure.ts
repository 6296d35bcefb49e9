// The structure tree: text that stands in it in place of letters on the page goes with those letters.

import { PDFArray, type PDFContext, PDFDict, type PDFObject } from '@cantoo/pdf-lib'
import { arrayIn, asDict, dictIn, key, numberIn, resolved } from './objects'
import type { Clearance } from './rewriter'

const TEXT_KEYS = ['ActualText', 'Alt', 'E', 'T'].map(key)
const MAX_DEPTH = 64

/** The value under a number of a number tree. */
function numberEntry(
  context: PDFContext,
  tree: PDFDict | undefined,
  wanted: number,
  depth = 0,
): PDFObject | undefined {
  if (!tree || depth > MAX_DEPTH) return undefined
  const pairs = arrayIn(context, tree, 'Nums')?.asArray() ?? []
  for (let i = 0; i + 1 < pairs.length; i += 2)
    if (numberIn(context, pairs[i]) === wanted) return resolved(context, pairs[i + 1])
  for (const kid of arrayIn(context, tree, 'Kids')?.asArray() ?? []) {
    const branch = asDict(context, kid)
    const limits = arrayIn(context, branch, 'Limits')?.asArray() ?? []
    const [low, high] = limits.map(limit => numberIn(context, limit))
    if ((low !== undefined && wanted < low) || (high !== undefined && wanted > high)) continue
    const found = numberEntry(context, branch, wanted, depth + 1)
    if (found) return found
  }
  return undefined
}

/** Takes the replaced text out of the elements that hold the marked content, and of those above them. */
export function clearStructure(
  context: PDFContext,
  catalog: PDFDict,
  clearances: readonly Clearance[],
): void {
  const root = dictIn(context, catalog, 'StructTreeRoot')
  const parents = dictIn(context, root, 'ParentTree')
  const done = new Set<PDFDict>()
  for (const { tree, mcid } of clearances) {
    const entry = numberEntry(context, parents, tree)
    const element = entry instanceof PDFArray ? mcid !== null && entry.get(mcid) : entry
    let dict = element ? asDict(context, element) : undefined
    while (dict instanceof PDFDict && dict !== root && !done.has(dict)) {
      done.add(dict)
      for (const name of TEXT_KEYS) dict.delete(name)
      dict = dictIn(context, dict, 'P')
    }
  }
}
