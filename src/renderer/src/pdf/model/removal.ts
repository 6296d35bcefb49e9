// Pages that were taken out leave nothing behind: no bookmark, name, field or structure that speaks of them.

import {
  PDFArray,
  type PDFContext,
  type PDFDict,
  type PDFDocument,
  type PDFObject,
  PDFRef,
} from '@cantoo/pdf-lib'
import { cutBookmarks } from './bookmarks'
import type { Leaf } from './document'
import { arrayIn, asDict, dictIn, key, nameOf } from './objects'
import { Places } from './targets'

/**
 * Guards the recursions against trees that lead back to themselves. Beyond it a branch of names
 * counts as empty, fields are left as they are, and a structure element counts as staying.
 */
const MAX_DEPTH = 100

interface Gone {
  context: PDFContext
  places: Places
  /**
   * Holds references, not dictionaries: pdf-lib keeps one PDFRef for each object number and
   * generation, so a lookup by identity works.
   */
  pages: ReadonlySet<PDFObject>
  /**
   * The entries just as the Annots arrays hold them, so that the same reference is found again in
   * fields and structure.
   */
  annotations: ReadonlySet<PDFObject>
}

/**
 * Walks each place that may name a removed page and cuts the entry there. The objects themselves
 * are deleted last, after the walks that resolve entries through the context.
 */
export function cutReferences(doc: PDFDocument, removed: readonly Leaf[], staying: readonly Leaf[]): void {
  const { context, catalog } = doc
  // A page whose reference also stands among the staying ones is not gone, and its annotations are
  // kept.
  const kept = new Set(staying.map(page => page.ref))
  const pages = removed.filter(page => !kept.has(page.ref))
  const annotations = pages.flatMap(page => arrayIn(context, page.dict, 'Annots')?.asArray() ?? [])
  const gone: Gone = {
    context,
    places: new Places(doc),
    pages: new Set(pages.map(page => page.ref)),
    annotations: new Set(annotations),
  }
  for (const page of staying) cutLinks(gone, page.dict)
  cutBookmarks(context, dictIn(context, catalog, 'Outlines'), dict => isGone(gone, gone.places.leadsTo(dict)))
  cutNames(gone, dictIn(context, dictIn(context, catalog, 'Names'), 'Dests'), 0)
  // Destinations may also stand in a plain dictionary of the catalog, with the names as its keys.
  const named = dictIn(context, catalog, 'Dests')
  for (const [name, value] of named?.entries() ?? [])
    if (isGone(gone, gone.places.pageOf(value))) named!.delete(name)
  const form = dictIn(context, catalog, 'AcroForm')
  // Has to run before the calculated fields are cut: it leaves the Kids of a field that lost its
  // last widget as an empty array, and that is how the next step knows the field.
  cutFields(gone, form, 'Fields', 0)
  cutCalculated(gone, form)
  cutStructure(gone, dictIn(context, catalog, 'StructTreeRoot'), undefined, 0)
  const opening = catalog.get(key('OpenAction'))
  const action = asDict(context, opening)
  // The entry is either an action with its target in D or the destination itself, which is no
  // dictionary and so is passed on as it is.
  if (opening && isGone(gone, gone.places.pageOf(action?.get(key('D')) ?? opening)))
    catalog.delete(key('OpenAction'))
  // A reference to an object that is not there counts as nothing.
  for (const ref of [...gone.pages, ...gone.annotations]) if (ref instanceof PDFRef) context.delete(ref)
}

/**
 * A target that leads to no page counts as staying.
 */
const isGone = ({ pages }: Gone, page: PDFObject | undefined) => !!page && pages.has(page)

function keepOnly(array: PDFArray, keeps: (item: PDFObject) => boolean): boolean {
  let cut = false
  // Runs backwards, because a removal moves the later items down by one.
  for (let i = array.size() - 1; i >= 0; i--) {
    if (keeps(array.get(i))) continue
    array.remove(i)
    cut = true
  }
  return cut
}

function cutLinks(gone: Gone, page: PDFDict): void {
  const annotations = arrayIn(gone.context, page, 'Annots')
  if (!annotations) return
  keepOnly(annotations, entry => {
    const dict = asDict(gone.context, entry)
    return (
      !dict ||
      nameOf(gone.context, dict.get(key('Subtype'))) !== 'Link' ||
      !isGone(gone, gone.places.leadsTo(dict))
    )
  })
}

/** Answers whether the branch still holds a name. */
function cutNames(gone: Gone, tree: PDFDict | undefined, depth: number): boolean {
  if (!tree || depth > MAX_DEPTH) return false
  const { context, places } = gone
  const names = arrayIn(context, tree, 'Names')
  if (names) {
    // Names and values alternate, so the loop goes back in pairs: with four items it visits 2,
    // then 0. The value goes first, while the index of its name still holds.
    for (let i = names.size() - 2; i >= 0; i -= 2)
      if (isGone(gone, places.pageOf(names.get(i + 1)))) {
        names.remove(i + 1)
        names.remove(i)
      }
    // The limits are the first and last name of the branch, and readers skip branches by them. An
    // emptied leaf needs none, since its parent drops it.
    const limits = arrayIn(context, tree, 'Limits')
    if (limits?.size() === 2 && names.size()) {
      limits.set(0, names.get(0))
      limits.set(1, names.get(names.size() - 2))
    }
    return names.size() > 0
  }
  const kids = arrayIn(context, tree, 'Kids')
  if (!kids) return false
  // Kids are cut first, so their own limits are already right when they are read below.
  keepOnly(kids, kid => cutNames(gone, asDict(context, kid), depth + 1))
  const ends = [kids.size() ? kids.get(0) : undefined, kids.size() ? kids.get(kids.size() - 1) : undefined]
  const limits = arrayIn(context, tree, 'Limits')
  // The lower limit comes from the first kid and the upper one from the last, so `side` picks both
  // the kid and the entry.
  for (const [side, end] of ends.entries()) {
    const limit = arrayIn(context, asDict(context, end), 'Limits')
    if (limits?.size() === 2 && limit?.size() === 2) limits.set(side, limit.get(side))
  }
  return kids.size() > 0
}

function cutFields(gone: Gone, holder: PDFDict | undefined, name: string, depth: number): void {
  const { context, annotations } = gone
  const list = arrayIn(context, holder, name)
  if (!list || depth > MAX_DEPTH) return
  keepOnly(list, field => {
    if (annotations.has(field)) return false
    const dict = asDict(context, field)
    // Counted before the recursion, to tell a field that has lost its kids from one that never had
    // any; the latter stays.
    const hadKids = arrayIn(context, dict, 'Kids')?.size()
    cutFields(gone, dict, 'Kids', depth + 1)
    return !hadKids || !!arrayIn(context, dict, 'Kids')?.size()
  })
}

/** The form names once more which fields are worked out from others. */
function cutCalculated({ context, annotations }: Gone, form: PDFDict | undefined): void {
  const order = arrayIn(context, form, 'CO')
  if (!order) return
  keepOnly(
    order,
    field => !annotations.has(field) && arrayIn(context, asDict(context, field), 'Kids')?.size() !== 0,
  )
}

/** Answers whether anything of the element stays. */
function cutStructure(
  gone: Gone,
  element: PDFDict | undefined,
  above: PDFObject | undefined,
  depth: number,
): boolean {
  if (!element || depth > MAX_DEPTH) return true
  const { context, annotations } = gone
  // An element without a page of its own inherits that of the element above it.
  const page = element.get(key('Pg')) ?? above
  const keeps = (kid: PDFObject | undefined): boolean => {
    const dict = asDict(context, kid)
    if (!dict) return !isGone(gone, page) // a number: marked content of the element's page
    const object = dict.get(key('Obj'))
    const kind = nameOf(context, dict.get(key('Type')))
    // A reference to an object goes with its annotation too, even if its page stays or is not
    // known.
    if (kind === 'MCR' || kind === 'OBJR')
      return !isGone(gone, dict.get(key('Pg')) ?? page) && !(object && annotations.has(object))
    const stays = cutStructure(gone, dict, page, depth + 1)
    if (!stays && kid instanceof PDFRef) context.delete(kid) // the tree of parents names it too
    return stays
  }
  const kids = element.get(key('K'))
  if (!kids) return !isGone(gone, page)
  const list = context.lookup(kids)
  // A single kid may stand without an array. When it goes, K goes with it and the caller drops the
  // element.
  if (!(list instanceof PDFArray)) {
    if (keeps(kids)) return true
    element.delete(key('K'))
    return false
  }
  const before = list.size()
  keepOnly(list, keeps)
  // An array that was empty from the start lost nothing, so its element stays.
  return list.size() > 0 || before === 0
}
