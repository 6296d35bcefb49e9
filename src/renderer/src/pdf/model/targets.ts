// Where links, bookmarks and names of a document lead.

import {
  PDFArray,
  type PDFContext,
  type PDFDict,
  type PDFDocument,
  PDFHexString,
  PDFName,
  type PDFObject,
  PDFRef,
  PDFString,
} from '@cantoo/pdf-lib'
import { namedIn } from './nameTree'
import { arrayIn, asDict, dictIn, key, nameOf, resolved, textOf } from './objects'

/** The document's named places. */
export class Places {
  /**
   * Both kinds of named places share this map under their decoded text; where a name is in both,
   * the tree's entry replaces the older dictionary's.
   */
  private readonly named = new Map<string, PDFObject>()
  private readonly context: PDFContext

  constructor(doc: PDFDocument) {
    this.context = doc.context
    const old = dictIn(this.context, doc.catalog, 'Dests')
    for (const [name, value] of old?.entries() ?? []) this.named.set(name.decodeText(), value)
    const tree = dictIn(this.context, dictIn(this.context, doc.catalog, 'Names'), 'Dests')
    for (const [name, value] of namedIn(this.context, tree))
      this.named.set(textOf(this.context, name) ?? '', value)
  }

  /** The explicit form of a destination: a page and how to show it. */
  explicit(value: PDFObject | undefined): PDFArray | undefined {
    const { context } = this
    let found = resolved(context, value)
    // Strings and names are looked up alike; an unknown one ends as undefined.
    if (found instanceof PDFString || found instanceof PDFHexString || found instanceof PDFName)
      found = resolved(context, this.named.get(found.decodeText()))
    // A place may be a dictionary that holds the array under /D.
    if (found && !(found instanceof PDFArray)) found = arrayIn(context, asDict(context, found), 'D')
    return found instanceof PDFArray ? found : undefined
  }

  /**
   * Undefined for an empty array, and where the first entry is no reference, such as a page
   * number. The entry is not resolved, since the reference itself tells which page it is.
   */
  pageOf(value: PDFObject | undefined): PDFRef | undefined {
    const array = this.explicit(value)
    const page = array?.size() ? array.get(0) : undefined
    return page instanceof PDFRef ? page : undefined
  }

  /** What a link or a bookmark leads to inside this document. */
  destination(holder: PDFDict): PDFObject | undefined {
    // A /Dest goes before an action. Of actions only GoTo counts, so one that opens a web address
    // gives undefined.
    const direct = holder.get(key('Dest'))
    if (direct) return direct
    const action = dictIn(this.context, holder, 'A')
    return nameOf(this.context, action?.get(key('S'))) === 'GoTo' ? action?.get(key('D')) : undefined
  }

  /**
   * Undefined as soon as one step fails: no destination, an unknown name or no page reference.
   */
  leadsTo(holder: PDFDict): PDFRef | undefined {
    return this.pageOf(this.destination(holder))
  }
}
