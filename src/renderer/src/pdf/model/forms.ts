// Form fields of copied pages: they go along, can be filled, and have names of their own.

import {
  PDFArray,
  type PDFContext,
  PDFDict,
  type PDFDocument,
  PDFHexString,
  PDFName,
  type PDFObject,
  PDFRef,
  PDFStream,
  PDFString,
} from '@cantoo/pdf-lib'
import type { Copier } from './copying'
import type { Leaf } from './document'
import { inFillingOrder } from './fieldOrder'
import {
  arrayIn,
  asDict,
  decodeStream,
  dictIn,
  key,
  nameOf,
  numberIn,
  numbersIn,
  textOf,
  toLatin1,
} from './objects'

/**
 * Bounds the climb through Parent in rootsOf and the descent through Kids in settleFields, so that
 * fields which name each other in a circle do not keep either going for ever.
 */
const MAX_DEPTH = 100
const SIGNATURES_EXIST = 1
/** What a field takes from its form when it has none of its own. */
const FORM_DEFAULTS = ['DA', 'Q']
/** In a field's script, the calls that name other fields. */
const NAMING_CALLS = /\b(?:getField|AFSimple_Calculate)\s*\((?:[^()]|\([^()]*\))*\)/g

const annotationsOf = (context: PDFContext, pages: readonly Leaf[]) =>
  pages.flatMap(({ dict }) => arrayIn(context, dict, 'Annots')?.asArray() ?? [])

/** From the widgets up, and whatever else the form lists. */
function rootsOf({ context, catalog }: PDFDocument, pages: readonly Leaf[]): Set<PDFRef> {
  const listed = arrayIn(context, dictIn(context, catalog, 'AcroForm'), 'Fields')?.asArray() ?? []
  // Fields that are listed but have no widget on these pages count as well: settleFields must come
  // upon them to leave them behind. Entries written out in the list itself, without a reference,
  // are passed over.
  const roots = new Set(listed.filter(field => field instanceof PDFRef))
  for (const entry of annotationsOf(context, pages)) {
    if (nameOf(context, asDict(context, entry)?.get(key('Subtype'))) !== 'Widget') continue
    let root = entry
    // Climbs from a widget to its topmost field, since naming and listing are done there. A widget
    // without Parent is its own root; several widgets of one field end at the same reference,
    // which the set holds once.
    for (let depth = 0; depth < MAX_DEPTH; depth++) {
      const above = asDict(context, root)?.get(key('Parent'))
      if (!(above instanceof PDFRef)) break
      root = above
    }
    if (root instanceof PDFRef) roots.add(root)
  }
  return roots
}

/** Before the pages: what tells in which order their fields are filled in stays behind, so they are listed in it. */
export function settleFieldOrder({ context }: PDFDocument, pages: readonly Leaf[]): void {
  const producer = textOf(context, asDict(context, context.trailerInfo.Info)?.get(key('Producer')))
  for (const { dict } of pages) {
    const listed = arrayIn(context, dict, 'Annots')
    const fields = (listed?.asArray() ?? []).flatMap((entry, at) => {
      const field = asDict(context, entry)
      if (!(entry instanceof PDFRef) || nameOf(context, field?.get(key('Subtype'))) !== 'Widget') return []
      const [x = 0, y = 0, right = 0, top = 0] = numbersIn(context, field, 'Rect') ?? []
      return [{ at, entry, id: `${entry.objectNumber}`, x, y, w: right - x, h: top - y }]
    })
    // Only the places that widgets held are filled anew, so other annotations keep theirs: [w1,
    // link, w2] with the order w2, w1 becomes [w2, link, w1]. Without Annots there are no fields,
    // and the list is not touched.
    for (const [i, { entry }] of inFillingOrder(fields, producer).entries()) listed!.set(fields[i]!.at, entry)
  }
}

/** Before the pages: a field that shows on none of them stays behind, and so does its value. */
export function settleFields(source: PDFDocument, pages: readonly Leaf[], copier: Copier): void {
  const { context } = source
  const shown = new Set(annotationsOf(context, pages))
  // Settles the kids before the field itself and answers whether anything at or below it is shown.
  // The map visits every kid first; a bare some would stop at the first that shows and leave its
  // hidden siblings unsettled.
  const settle = (field: PDFObject, depth: number): boolean => {
    const kids = arrayIn(context, asDict(context, field), 'Kids')?.asArray() ?? []
    const isShown =
      shown.has(field) || (depth < MAX_DEPTH && kids.map(kid => settle(kid, depth + 1)).some(shows => shows))
    if (!isShown && field instanceof PDFRef) copier.settled.set(field, undefined)
    return isShown
  }
  for (const root of rootsOf(source, pages)) settle(root, 0)
}

/** After the pages, which are given as they stand in the target. */
export function copyFields(
  source: PDFDocument,
  target: PDFDocument,
  [from, to]: readonly [from: readonly Leaf[], to: readonly Leaf[]],
  copier: Copier,
): void {
  const form = dictIn(source.context, source.catalog, 'AcroForm')
  const { context } = target
  const copies = [...rootsOf(source, from)].flatMap(root => copier.copy(root) ?? [])
  if (!form || !copies.length) return
  if (!dictIn(context, target.catalog, 'AcroForm'))
    target.catalog.set(key('AcroForm'), context.register(context.obj({ Fields: [] })))
  const whole = dictIn(context, target.catalog, 'AcroForm')!
  const fields = arrayIn(context, whole, 'Fields') ?? PDFArray.withContext(context)
  whole.set(key('Fields'), fields)

  // Must come before the loop below adds the copies to Fields, or each of their names would count
  // as taken by itself.
  const names = freeNames(context, fields.asArray(), copies)
  const fonts = copyResources(source.context, form, whole, copier)
  for (const copy of copies) {
    const field = asDict(context, copy)
    if (!field) continue
    // The copy will hang under the target's form, whose defaults may differ, so those of the
    // source are written into the root field. One that the field has itself wins.
    for (const name of FORM_DEFAULTS) {
      const value = form.get(key(name))
      const copied = !field.has(key(name)) && value && copier.copy(value)
      if (copied) field.set(key(name), copied)
    }
    const name = names.get(textOf(context, field.get(key('T'))) ?? '')
    if (name) field.set(key('T'), PDFHexString.fromText(name))
    fields.push(copy)
  }
  if (names.size || fonts.size)
    for (const dict of withTheirFields(context, [...copies, ...annotationsOf(context, to)])) {
      renameFonts(context, dict, fonts)
      if (names.size) renameInScripts(context, dict, names)
    }

  const order = (arrayIn(source.context, form, 'CO')?.asArray() ?? []).flatMap(
    field => copier.copy(field) ?? [],
  )
  if (order.length)
    whole.set(key('CO'), context.obj([...(arrayIn(context, whole, 'CO')?.asArray() ?? []), ...order]))
  if (String(source.context.lookup(form.get(key('NeedAppearances')))) === 'true')
    whole.set(key('NeedAppearances'), context.obj(true))
  const flags = numberIn(context, whole.get(key('SigFlags'))) ?? 0
  // Only this one bit is taken over, on top of what the target has: a source with 3 and a target
  // with 2 give 2 | 1 = 3, while a source with 2 changes nothing.
  if ((numberIn(source.context, form.get(key('SigFlags'))) ?? 0) & SIGNATURES_EXIST)
    whole.set(key('SigFlags'), context.obj(flags | SIGNATURES_EXIST))
}

/** For each name that is taken, another. Fields of one name are one field, with one value. */
function freeNames(
  context: PDFContext,
  fields: readonly PDFObject[],
  added: readonly PDFObject[],
): Map<string, string> {
  const namesOf = (list: readonly PDFObject[]) =>
    new Set(list.map(field => textOf(context, asDict(context, field)?.get(key('T'))) ?? ''))
  const [taken, own] = [namesOf(fields), namesOf(added)]
  const names = new Map<string, string>()
  for (const name of own) {
    if (!name || !taken.has(name)) continue
    // Keeps clear of the names on both sides: with Name in the target, and Name and Name_2 among
    // the copies, Name becomes Name_3. So no new name is itself one to be replaced, and a script
    // that two fields share can be gone through twice.
    let number = 2
    while (taken.has(`${name}_${number}`) || own.has(`${name}_${number}`)) number++
    names.set(name, `${name}_${number}`)
  }
  return names
}

/** Fonts and the like that fields are written with. Answers the new names of those whose own was taken. */
function copyResources(from: PDFContext, form: PDFDict, whole: PDFDict, copier: Copier): Map<string, string> {
  const { context } = whole
  const renamed = new Map<string, string>()
  const own = dictIn(context, whole, 'DR') ?? PDFDict.withContext(context)
  whole.set(key('DR'), own)
  for (const [kind] of dictIn(from, form, 'DR')?.entries() ?? []) {
    const entries = dictIn(from, dictIn(from, form, 'DR'), kind.decodeText())?.entries() ?? []
    const known = dictIn(context, own, kind.decodeText()) ?? PDFDict.withContext(context)
    for (const [name, value] of entries) {
      const copied = copier.copy(value)
      if (!copied) continue
      // The name itself is tried first: where Helv and Helv_2 are known, Helv becomes Helv_3.
      // Names added earlier in this run count as known too.
      let free = name
      for (let number = 2; known.has(free); number++) free = PDFName.of(`${name.decodeText()}_${number}`)
      // String keeps the slash, as in /Helv, which is how renameFonts finds the name in DA.
      if (free !== name && kind === key('Font')) renamed.set(String(name), String(free))
      known.set(free, copied)
    }
    if (known.keys().length) own.set(kind, known)
  }
  return renamed
}

/**
 * Each dictionary comes once, however many ways lead to it. That ends circles, and keeps
 * renameFonts from following a chain, where Helv becomes Helv_2 and a font that was Helv_2 becomes
 * Helv_2_2.
 */
function withTheirFields(context: PDFContext, entries: readonly PDFObject[]): Set<PDFDict> {
  const found = new Set<PDFDict>()
  const visit = (entry: PDFObject) => {
    const dict = asDict(context, entry)
    if (!dict || found.has(dict)) return
    found.add(dict)
    for (const kid of arrayIn(context, dict, 'Kids')?.asArray() ?? []) visit(kid)
  }
  entries.forEach(visit)
  return found
}

function renameFonts(context: PDFContext, dict: PDFDict, fonts: ReadonlyMap<string, string>): void {
  const look = textOf(context, dict.get(key('DA')))
  // With Helv renamed, "/Helv 12 Tf" becomes "/Helv_2 12 Tf"; names that are not in the map stay.
  // Without DA both sides are undefined and nothing is written.
  const next = look?.replace(/\/[^\s/[\]<>()]+/g, name => fonts.get(name) ?? name)
  if (next !== look) dict.set(key('DA'), PDFString.of(next!))
}

/** A total that adds up fields by their names goes on adding up its own. */
function renameInScripts(context: PDFContext, field: PDFDict, names: ReadonlyMap<string, string>): void {
  // Only root fields were given new names, so just the part before the first dot is replaced:
  // Sum.Tax becomes Sum_2.Tax.
  const renamed = (name: string) => {
    const [root = '', ...rest] = name.split('.')
    return [names.get(root) ?? root, ...rest].join('.')
  }
  const events = dictIn(context, field, 'AA')?.values() ?? []
  for (const entry of [field.get(key('A')), ...events]) {
    const action = asDict(context, entry)
    const held = context.lookup(action?.get(key('JS')))
    const script = held instanceof PDFStream ? toLatin1(decodeStream(held)) : textOf(context, held)
    // Inside these calls quoted text is read as a list parted by commas, so "a, b" becomes "a,
    // b_2" when b was renamed. Quoted text elsewhere in the script stays as it is.
    const next = script?.replace(NAMING_CALLS, call =>
      call.replace(/(["'])(.*?)\1/g, (_all, quote: string, list: string) =>
        [quote, list.replace(/[^,\s][^,]*/g, renamed), quote].join(''),
      ),
    )
    if (next !== undefined && next !== script) action!.set(key('JS'), PDFHexString.fromText(next))
  }
}
