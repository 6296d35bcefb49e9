// Copying pages from one document into another, with all they use and nothing of the pages they only point to.

import {
  PDFArray,
  type PDFContext,
  PDFDict,
  type PDFDocument,
  PDFName,
  type PDFObject,
  PDFRawStream,
  PDFRef,
  PDFStream,
} from '@cantoo/pdf-lib'
import { copyAttachments } from './attachments'
import { copyBookmarks } from './bookmarks'
import { INHERITED, inherited, type Leaf, pagesOf } from './document'
import { copyFields, settleFieldOrder, settleFields } from './forms'
import { labelsOf } from './labels'
import { copyLayers } from './layers'
import { arrayIn, asDict, key, nameOf } from './objects'
import { Places } from './targets'

/** Numbers in a tree that stays behind: in the new document they would name other things. */
const LEFT_BEHIND = ['StructParents', 'StructParent', 'PieceInfo']
/** Of a page alone: elsewhere a font or a layer may have such a name. */
const PAGE_LEFT_BEHIND = ['Parent', 'Thumb', 'B']

type Copied = PDFObject | undefined // undefined: what it led to stays behind

/** Copies objects and remembers them, so that what is shared stays shared. */
export class Copier {
  /** References that are settled beforehand; undefined cuts them. */
  readonly settled = new Map<PDFRef, PDFRef | undefined>()
  private readonly waiting: [from: PDFRef, to: PDFRef][] = []

  constructor(
    private readonly from: PDFContext,
    private readonly to: PDFContext,
    private readonly leavesOut: (picture: PDFStream) => boolean = () => false,
  ) {}

  copy(value: PDFObject): Copied {
    const copied = this.copyValue(value)
    for (let next = this.waiting.pop(); next; next = this.waiting.pop()) {
      const object = this.from.lookup(next[0])
      const copy = object && this.copyValue(object)
      if (copy) this.to.assign(next[1], copy)
    }
    return copied
  }

  copyDict(dict: PDFDict, except: readonly string[] = []): PDFDict {
    const copy = PDFDict.withContext(this.to)
    for (const [name, value] of dict.entries()) {
      if (except.includes(name.decodeText()) || LEFT_BEHIND.includes(name.decodeText())) continue
      const copied = this.copy(value)
      if (copied) copy.set(name, copied)
    }
    return copy
  }

  private copyValue(value: PDFObject): Copied {
    if (value instanceof PDFRef) return this.copyRef(value)
    if (value instanceof PDFArray) return this.copyArray(value)
    if (value instanceof PDFDict) return this.shallow(value)
    if (value instanceof PDFStream && this.leavesOut(value))
      return this.to.stream('', { Type: 'XObject', Subtype: 'Image' }) // a name without anything behind it is a fault
    if (value instanceof PDFStream) return PDFRawStream.of(this.shallow(value.dict), value.getContents())
    return value
  }

  private shallow(dict: PDFDict): PDFDict {
    const copy = PDFDict.withContext(this.to)
    for (const [name, value] of dict.entries()) {
      if (LEFT_BEHIND.includes(name.decodeText())) continue
      const copied = this.copyValue(value)
      if (copied) copy.set(name, copied)
    }
    return copy
  }

  private copyRef(ref: PDFRef): Copied {
    if (this.settled.has(ref)) return this.settled.get(ref)
    const object = this.from.lookup(ref)
    if (!object) return undefined
    const copy = this.to.nextRef()
    this.settled.set(ref, copy)
    this.waiting.push([ref, copy])
    return copy
  }

  private copyArray(array: PDFArray): Copied {
    const copy = PDFArray.withContext(this.to)
    const items = array.asArray()
    for (const [i, item] of items.entries()) {
      const copied = this.copyValue(item)
      if (copied) copy.push(copied)
      else if (i === 0 && items[1] instanceof PDFName) return undefined // a place on a page that stays behind
    }
    return copy
  }
}

export interface CopyOptions {
  /** Only what the pages' own text needs, and the source stays as it is. */
  textOnly?: boolean
  /** All of the document: files that are attached to it go along. */
  isWhole?: boolean
}

const isImage = ({ dict }: PDFStream) => nameOf(dict.context, dict.get(key('Subtype'))) === 'Image'

/** The new pages in the order asked for; they stand in no page tree yet. Layers, fields and bookmarks join the target's. */
export function copyPages(
  source: PDFDocument,
  target: PDFDocument,
  indices: readonly number[],
  { textOnly, isWhole }: CopyOptions = {},
): Leaf[] {
  const copier = new Copier(source.context, target.context, textOnly ? isImage : undefined)
  const pages = pagesOf(source)
  const wanted = new Set(indices)
  const places = new Places(source)
  const refs = new Map<number, PDFRef>()
  const staying: Leaf[] = []
  for (const [index, page] of pages.entries()) {
    if (wanted.has(index)) {
      const ref = refs.get(pages.findIndex(other => other.ref === page.ref)) ?? target.context.nextRef()
      refs.set(index, ref)
      copier.settled.set(page.ref, ref)
    } else staying.push(page)
  }
  for (const { ref, dict } of staying) {
    if (copier.settled.has(ref)) continue
    copier.settled.set(ref, undefined)
    for (const annotation of arrayIn(source.context, dict, 'Annots')?.asArray() ?? [])
      if (annotation instanceof PDFRef) copier.settled.set(annotation, undefined)
  }
  const copied = [...refs.keys()].map(index => pages[index]!)
  if (!textOnly) {
    for (const page of copied) settleLinks(source.context, page, places, copier)
    settleFields(source, copied, copier)
    settleFieldOrder(source, copied)
  }

  const copies = new Map<PDFRef, PDFDict>()
  for (const [index, ref] of refs) {
    if (copies.has(ref)) continue
    const { dict } = pages[index]!
    const copy = copier.copyDict(dict, [...PAGE_LEFT_BEHIND, ...INHERITED, ...(textOnly ? ['Annots'] : [])])
    for (const name of INHERITED) {
      const value = inherited(source.context, dict, name)
      const copied = value && copier.copy(value)
      if (copied) copy.set(key(name), copied)
    }
    target.context.assign(ref, copy)
    copies.set(ref, copy)
  }
  const labels = labelsOf(source, pages.length)
  const leaves = indices.flatMap(index => {
    const ref = refs.get(index)
    return ref ? [{ ref, dict: copies.get(ref)!, label: labels[index] }] : []
  })
  copyLayers(source, target, copier)
  if (textOnly) return leaves
  copyFields(source, target, [copied, leaves], copier)
  copyBookmarks(source, target, places, copier)
  if (isWhole) copyAttachments(source, target, copier)
  return leaves
}

/** Links to pages that stay behind are cut; those by name get the place itself, since the names stay behind too. */
function settleLinks(context: PDFContext, page: Leaf, places: Places, copier: Copier): void {
  for (const entry of arrayIn(context, page.dict, 'Annots')?.asArray() ?? []) {
    const annotation = asDict(context, entry)
    if (!annotation || nameOf(context, annotation.get(key('Subtype'))) !== 'Link') continue
    const destination = places.destination(annotation)
    if (!destination) continue
    const target = places.pageOf(destination)
    const explicit = places.explicit(destination)
    if (explicit && target && copier.settled.get(target)) {
      annotation.delete(key('A'))
      annotation.set(key('Dest'), explicit)
    } else if (entry instanceof PDFRef) copier.settled.set(entry, undefined)
    else annotation.delete(key('A'))
  }
}
