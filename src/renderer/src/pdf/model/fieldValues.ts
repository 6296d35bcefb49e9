// The values of a form's fields. One may show in several places, in each as its field there has it.

import { type PDFContext, type PDFDict, type PDFDocument, PDFHexString } from '@cantoo/pdf-lib'
import { choicesOf } from './choices'
import type { Leaf } from './document'
import type { TextEdit } from './edits'
import { boundsUnder, holds, IDENTITY, type PdfRect } from './geometry'
import { arrayIn, asDict, dictIn, key, nameOf, numbersIn, textOf } from './objects'

/** Where a field shows on a page. */
export interface FieldPlace {
  page: number
  leaf: Leaf
  field: PDFDict
}

/** A line of a value, corrected where it stands. */
export type ValueEdit = TextEdit & { pdfRect: PdfRect }

export const placesOf = (context: PDFContext, leaves: readonly Leaf[]): FieldPlace[] =>
  leaves.flatMap((leaf, page) =>
    (arrayIn(context, leaf.dict, 'Annots')?.asArray() ?? [])
      .flatMap(entry => asDict(context, entry) ?? [])
      .filter(field => nameOf(context, field.get(key('Subtype'))) === 'Widget')
      .map(field => ({ page, leaf, field })),
  )

export const rectOf = (context: PDFContext, field: PDFDict): PdfRect =>
  boundsUnder(IDENTITY, (numbersIn(context, field, 'Rect') ?? [0, 0, 0, 0]) as unknown as PdfRect)

/** What a field shows; nothing for a value that is no text. */
export function shownValue(context: PDFContext, field: PDFDict): string | undefined {
  const value = ownerOf(context, field).get(key('V'))
  const text = value ? textOf(context, value) : ''
  return choicesOf(context, field)?.find(([held]) => held === text)?.[1] ?? text
}

/** Answers the places of the corrected values, each with how large its letters were seen. Fails where a field is gone. */
export function correctValues(
  { context, catalog }: PDFDocument,
  places: readonly FieldPlace[],
  edits: readonly ValueEdit[],
): Map<FieldPlace, number> {
  const sharing = places.map(({ field }) => sharedBy(context, field))
  const changes = new Map<string | PDFDict, ValueEdit[]>()
  for (const edit of edits) {
    const [x0, y0, x1, y1] = edit.pdfRect
    const at = places.findIndex(
      ({ page, field }) => page === edit.page && holds(rectOf(context, field), (x0 + x1) / 2, (y0 + y1) / 2),
    )
    if (at < 0) throw new Error('the field of a value is gone')
    changes.set(sharing[at]!, [...(changes.get(sharing[at]!) ?? []), edit])
  }
  const shown = new Map<FieldPlace, number>()
  const owners = new Map<PDFDict, string>()
  for (const [i, place] of places.entries()) {
    const lines = changes.get(sharing[i]!)
    if (!lines) continue
    const { frame, size } = lines[0]!
    shown.set(place, frame?.size ?? size)
    owners.set(ownerOf(context, place.field), corrected(shownValue(context, place.field) ?? '', lines))
  }
  const seen = new Set(places.map(({ field }) => field))
  for (const [owner, text] of owners) {
    setValue(context, owner, text)
    // On pages that another program took out.
    for (const kid of arrayIn(context, owner, 'Kids')?.asArray() ?? []) {
      const field = asDict(context, kid)
      if (field && !seen.has(field)) field.delete(key('AP'))
    }
  }
  if (owners.size) dictIn(context, catalog, 'AcroForm')?.delete(key('XFA')) // some readers prefer what it says
  return shown
}

/** With its lines as they were corrected. */
function corrected(value: string, lines: readonly ValueEdit[]): string {
  const changes = new Map<number, ValueEdit>()
  for (const line of lines) {
    const { field: old, fieldAt = 0 } = line
    const at = old ? (value.startsWith(old, fieldAt) ? fieldAt : value.indexOf(old)) : -1
    if (at < 0) return line.text // it was shown otherwise, or nothing was there but a hint
    changes.set(at, line)
  }
  let [text, end] = ['', 0]
  for (const [at, line] of [...changes].sort(([a], [b]) => a - b)) {
    if (at < end) continue // another place breaks its lines elsewhere
    text += value.slice(end, at) + line.text
    end = at + line.field!.length
  }
  return text + value.slice(end)
}

function setValue(context: PDFContext, owner: PDFDict, text: string): void {
  const old = textOf(context, owner.get(key('V')))
  const choices = choicesOf(context, owner)
  const chosen = choices?.find(([, shown]) => shown === text)?.[0]
  owner.set(key('V'), PDFHexString.fromText(chosen ?? text))
  // What "Reset" brings back. A list names the old one anyway.
  if (old && textOf(context, owner.get(key('DV'))) === old && !choices)
    owner.set(key('DV'), PDFHexString.fromText(text))
  for (const name of ['RV', 'I']) owner.delete(key(name)) // the same value in other forms
}

/** Up to the root of its tree. */
function lineageOf(context: PDFContext, field: PDFDict): PDFDict[] {
  const above = new Set<PDFDict>()
  for (let at: PDFDict | undefined = field; at && !above.has(at); at = dictIn(context, at, 'Parent'))
    above.add(at)
  return [...above]
}

/** The dictionary that holds the value. */
function ownerOf(context: PDFContext, field: PDFDict): PDFDict {
  const above = lineageOf(context, field)
  const having = (name: string) => above.find(dict => dict.has(key(name)))
  return having('V') ?? having('T') ?? field
}

/** The same for all fields that are one: they have one name and one value, though some forms hold it more than once. */
function sharedBy(context: PDFContext, field: PDFDict): string | PDFDict {
  const names = lineageOf(context, field).flatMap(dict => textOf(context, dict.get(key('T'))) ?? [])
  return names.length ? [...names, shownValue(context, field)].join('\n') : ownerOf(context, field)
}
