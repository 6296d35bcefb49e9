// The elements beside a sheet's cells: found by their places, and written anew where something in them changed.

import { elementsIn, elementXml, parseXml, RELATIONSHIP_TYPES, type XmlElement } from '../../../../office'
import { CLOSE, END, OPEN, XmlScanner } from '../../../../office/xmlScanner'
import { merged } from './merge'
import { prefixed, prefixOf, Splice } from './xml'

/** Children of a worksheet, and of a workbook, in the order that the format fixes. */
export const SHEET_ORDER =
  `sheetPr dimension sheetViews sheetFormatPr cols sheetData sheetCalcPr sheetProtection protectedRanges scenarios
  autoFilter sortState dataConsolidate customSheetViews mergeCells phoneticPr conditionalFormatting dataValidations
  hyperlinks printOptions pageMargins pageSetup headerFooter rowBreaks colBreaks customProperties cellWatches
  ignoredErrors smartTags drawing legacyDrawing legacyDrawingHF drawingHF picture oleObjects controls webPublishItems
  tableParts extLst`.split(/\s+/)
export const BOOK_ORDER =
  `fileVersion fileSharing workbookPr workbookProtection bookViews sheets functionGroups externalReferences
  definedNames calcPr oleSize customWorkbookViews pivotCaches smartTagPr smartTagTypes webPublishing fileRecoveryPr
  webPublishObjects extLst`.split(/\s+/)

interface Place {
  local: string
  start: number
  end: number
}

/** Replaces elements of one name; those that give nothing go. The first of a name takes what comes new. */
export type ElementChange = (elements: XmlElement[]) => (XmlElement | string)[]

/** A part whose children stand in a fixed order. What was not changed stays byte for byte. */
export class PartElements {
  private readonly places: Place[] = []
  private readonly prefix: string
  private readonly hasRelationships: boolean
  /** Where the root element ends. */
  private readonly end: number
  private readonly changes = new Map<string, string>()

  constructor(
    private readonly bytes: Uint8Array,
    private readonly order: readonly string[] = SHEET_ORDER,
  ) {
    const part = new Splice(bytes)
    const scanner = new XmlScanner(bytes)
    let [end, head] = [bytes.length, '']
    for (let before = 0, token = scanner.next(); token !== END; before = scanner.at, token = scanner.next()) {
      if (token === OPEN && scanner.depth === 1) head = part.text(scanner.tagStart, scanner.at)
      else if (token === OPEN && scanner.depth === 2) {
        const { name: local, tagStart: start } = scanner
        while (scanner.next() !== CLOSE || scanner.depth > 1);
        this.places.push({ local, start, end: scanner.at })
      } else if (token === CLOSE && scanner.depth === 0) end = before
    }
    this.end = end
    this.prefix = prefixOf(head)
    this.hasRelationships = head.includes('xmlns:r=')
  }

  read(local: string): XmlElement[] {
    const part = new Splice(this.bytes)
    return this.places
      .filter(place => place.local === local)
      .map(({ start, end }) => parseXml(part.text(start, end)))
  }

  /** Begins with what earlier changes have left. */
  change(local: string, change: ElementChange): void {
    const changed = this.changes.get(local)
    const next = change(
      changed === undefined ? this.read(local) : elementsIn(parseXml(`<all>${changed}</all>`)),
    )
    const xml = next.map(each => (typeof each === 'string' ? this.inFile(each) : elementXml(each))).join('')
    this.changes.set(local, xml)
  }

  /** Takes over what differs between two versions of the elements that today's writer makes. */
  merge(was: string, is: string): void {
    if (was === is) return
    const [before, after] = [was, is].map(xml => elementsIn(parseXml(`<all>${xml}</all>`)))
    for (const local of new Set([...before, ...after].map(element => element.local))) {
      const [a, b] = [before, after].map(list => list.find(element => element.local === local))
      if (a && b && elementXml(a) === elementXml(b)) continue
      this.change(local, ([own, ...others]) => {
        if (!b) return []
        if (!own) return [elementXml(b)]
        return [merged(own, a ?? { ...b, attributes: {}, children: [] }, b), ...others]
      })
    }
  }

  /** New elements with the prefix of the file, and the names that they use. */
  private inFile(xml: string): string {
    const named = prefixed(xml, this.prefix)
    if (this.hasRelationships || !named.includes(' r:') || named.includes(' xmlns:r=')) return named
    return named.replace(/^<[^\s/>]+/, head => `${head} xmlns:r="${RELATIONSHIP_TYPES}"`)
  }

  finish(): Uint8Array {
    const edits: { start: number; end: number; rank: number; xml: string }[] = []
    for (const [local, xml] of this.changes) {
      const rank = this.order.indexOf(local)
      const own = this.places.filter(place => place.local === local)
      const later = this.places.find(place => this.order.indexOf(place.local) > rank)
      const at = later?.start ?? this.end
      if (!own.length) edits.push({ start: at, end: at, rank, xml })
      own.forEach(({ start, end }, i) => {
        edits.push({ start, end, rank, xml: i ? '' : xml })
      })
    }
    edits.sort((a, b) => a.start - b.start || a.end - b.end || a.rank - b.rank)
    const part = new Splice(this.bytes)
    for (const { start, end, xml } of edits) part.replace(start, end, xml)
    return part.finish()
  }
}
