// Page setup of Word files: what their sections, settings and properties come to as the document's layout.

import { withoutGaps } from '../../../../../../common/cleaning'
import { attribute, childrenNamed, elementsIn, textIn, type XmlElement } from '../../../../office'
import { MERGE_TYPES, WORD_MERGE_TYPES } from '../../../mailings/model/mergeNodes'
import {
  type ColumnSettings,
  cleanColumns,
  cleanHyphenation,
  cleanLineNumbers,
  type DocLayout,
  type DocProperties,
  EMPTY_PROPERTIES,
  nearestPageSize,
  PAGE_SIZES,
} from '../../../pageLayout/model'
import { cleanNotes, NUMBER_FORMATS } from '../../../references/model/notes'
import { cleanProtection } from '../../../review/protection'
import { isUsualDistance, NO_AUTHOR, PAGE_WAYS } from '../names'
import {
  allNamed,
  child,
  type Element,
  isOn,
  isTrue,
  lengthOf,
  lookUp,
  numberOf,
  pixels,
  valueIn,
} from './elements'

/**
 * Everything is worked out here first and then handed to `cleanColumns`. Without a `cols` element
 * the defaults below come to one column of equal width.
 */
export function readColumns(section: Element): ColumnSettings {
  const columns = child(section, 'cols')
  const own = childrenNamed(columns, 'col')
  // Unequal widths count only when the file also lists them: `equalWidth="0"` without any `col` is
  // still read as equal. The count then comes from `num`, otherwise from the number of `col`
  // elements, whatever `num` says.
  const isEqual = !['0', 'false', 'off'].includes(attribute(columns, 'equalWidth')) || !own.length
  const count = isEqual ? (numberOf(attribute(columns, 'num')) ?? 1) : own.length
  // The fallback is in twips, 15 to a px, so a missing `space` gives 720 / 15 = 48 px.
  const px = (element: Element, name: string, twips: number) => pixels(attribute(element, name)) ?? twips / 15
  return cleanColumns({
    count,
    equal: isEqual,
    spacing: px(columns, 'space', 720),
    widths: own.map(column => px(column, 'w', 0)),
    spacings: own.map(column => px(column, 'space', 0)),
    line: isTrue(attribute(columns, 'sep')),
    preset:
      count === 1 ? 'one' : isEqual && count === 2 ? 'two' : isEqual && count === 3 ? 'three' : 'custom',
  })
}

type Patch = Partial<DocLayout>

/** From the section that gives the paper; what pages count from and how the first looks stands in the first. */
export function pageSettings(main: XmlElement, first: XmlElement): Patch {
  // The paper comes first, margins and the rest are laid over it. A key is set only where the file
  // gives something to set.
  const patch: Patch = paperSettings(main)
  const margins = child(main, 'pgMar')
  // The sign is dropped, since Word writes a negative top or bottom margin for one that the header
  // or footer may not push. A missing side stays undefined rather than 0, which lets `left` fall
  // back to `start` while a real 0 is kept.
  const margin = (side: string) => {
    const length = pixels(attribute(margins, side))
    return length === undefined ? undefined : Math.round(Math.abs(length))
  }
  // The usual distance is judged by the raw numbers of the file, before rounding to px could blur
  // them. A usual distance, a missing one and 0 are all left out.
  const distance = (band: string, side: string) => {
    const [own, room] = [band, side].map(name => Number(attribute(margins, name)))
    return isUsualDistance(own, Math.abs(room)) ? undefined : margin(band) || undefined
  }
  Object.assign(
    patch,
    withoutGaps({
      marginTop: margin('top'),
      marginBottom: margin('bottom'),
      marginLeft: margin('left') ?? margin('start'),
      marginRight: margin('right') ?? margin('end'),
      gutter: margin('gutter') || undefined,
      headerDistance: distance('header', 'top'),
      footerDistance: distance('footer', 'bottom'),
    }),
  )
  const vAlign = valueIn(main, 'vAlign')
  // Other values, such as `top` and `both`, leave the key unset.
  if (vAlign === 'center' || vAlign === 'bottom') patch.vAlign = vAlign
  const lines = child(main, 'lnNumType')
  if (lines) {
    const restart = attribute(lines, 'restart')
    // A missing `restart` counts as `newPage` and gives `page`. A missing `start` is 0 in the file
    // and so 1 here.
    patch.lineNumbers = cleanLineNumbers({
      mode: restart === 'continuous' ? restart : restart === 'newSection' ? 'section' : 'page',
      start: (numberOf(attribute(lines, 'start')) ?? 0) + 1, // the file counts from 0
      countBy: numberOf(attribute(lines, 'countBy')) ?? 1,
      distance: pixels(attribute(lines, 'distance')) ?? 0,
    })
  }
  // The format is taken from the main section, but the start below from the first, so the two may
  // come from different elements.
  if (attribute(child(main, 'pgNumType'), 'fmt') === 'lowerRoman') patch.pageNumberFormat = 'roman'
  const start = numberOf(attribute(child(first, 'pgNumType'), 'start'))
  // Compared with undefined because 0 is a valid first number.
  if (start !== undefined) patch.pageNumberStart = start
  const title = child(first, 'titlePg')
  // The element alone, without `val`, switches it on.
  if (title && !['0', 'false'].includes(attribute(title, 'val'))) patch.firstPageDifferent = true
  return patch
}

/**
 * 6 px are 90 twips, about 1.6 mm.
 */
const NEAR = 6 // px by which a paper may miss a named one

function paperSettings(section: XmlElement): Patch {
  const size = child(section, 'pgSz')
  const [w, h] = [pixels(attribute(size, 'w')), pixels(attribute(size, 'h'))]
  // Without both sides neither size nor orientation is set.
  if (!w || !h) return {}
  // Papers are compared upright: a sheet of 1123 × 794 px is measured as 794 × 1123.
  const [short, long] = [Math.min(w, h), Math.max(w, h)]
  const name = nearestPageSize(w, h)
  const paper = PAGE_SIZES[name]
  // The nearest size is only a candidate, so both sides must lie within `NEAR`. Otherwise the
  // paper is kept as Custom.
  const isNamed = Math.abs(paper.w - short) <= NEAR && Math.abs(paper.h - long) <= NEAR
  // Custom sides are stored upright as well, and `orientation` alone tells that the sheet is
  // turned. A file with 1200 × 800 px and no `orient` gives customW 800, customH 1200 and
  // landscape.
  return {
    ...(isNamed ? { size: name } : { size: 'Custom', customW: Math.round(short), customH: Math.round(long) }),
    orientation: attribute(size, 'orient') === 'landscape' || w > h ? 'landscape' : 'portrait',
  }
}

export function noteSettings(section: XmlElement, settings: Element): DocLayout['notes'] {
  // The section's element replaces that of the settings as a whole. If it gives only `numFmt`, a
  // `numStart` in the settings is not looked at and counting starts at 1.
  const foot = child(section, 'footnotePr') ?? child(settings, 'footnotePr')
  const end = child(section, 'endnotePr') ?? child(settings, 'endnotePr')
  // Undefined for a format that `NUMBER_FORMATS` lacks, which then becomes decimal for footnotes
  // and lowerRoman for endnotes.
  const format = (notes: Element) => NUMBER_FORMATS.find(({ word }) => word === valueIn(notes, 'numFmt'))?.id
  return cleanNotes({
    footFormat: format(foot) ?? 'decimal',
    footStart: numberOf(valueIn(foot, 'numStart')) ?? 1,
    footRestart: valueIn(foot, 'numRestart') === 'eachPage' ? 'page' : 'continuous',
    footPosition: valueIn(foot, 'pos') === 'beneathText' ? 'text' : 'page',
    endFormat: format(end) ?? 'lowerRoman',
    endStart: numberOf(valueIn(end, 'numStart')) ?? 1,
  })
}

/**
 * From Word's `edit` values to the modes here. `forms` is not among them, because `fileSettings`
 * decides that mode by its `isForm` argument.
 */
const MODES: Record<string, string> = {
  readOnly: 'readOnly',
  comments: 'comments',
  trackedChanges: 'tracked',
}

/** Whether only the fields can be filled in, wherever they stand. A section can be left open. */
export const isForm = (settings: Element, body: Element): boolean => {
  // `every` holds for an empty list, so a document without `formProt` is a form throughout, while
  // one section that turns it off makes the answer false for the whole file.
  const guard = child(settings, 'documentProtection')
  return (
    attribute(guard, 'edit') === 'forms' &&
    isTrue(attribute(guard, 'enforcement')) &&
    allNamed(body, 'formProt').every(isOn)
  )
}

/** Whether letters are made of it, from a list that it names or by the fields that it has. */
export const isForMerge = (settings: Element, body: Element): boolean =>
  child(settings, 'mailMerge') !== undefined ||
  allNamed(body, 'instrText').some(code => /^\s*MERGEFIELD\b/i.test(textIn(code))) ||
  allNamed(body, 'fldSimple').some(field => /^\s*MERGEFIELD\b/i.test(attribute(field, 'instr')))

export function pageWays(settings: Element | undefined): Patch {
  const ways = childrenNamed(child(settings, 'compat'), 'compatSetting').map(way => attribute(way, 'name'))
  // Where two names set the same key, the later one in the file wins.
  return Object.assign({}, ...ways.map(way => lookUp(PAGE_WAYS, way)))
}

/** From the part that holds for the whole file. */
export function fileSettings(root: Element, isUnhyphenated: boolean, isForm: boolean): Patch {
  const patch: Patch = {}
  const has = (name: string) => child(root, name) !== undefined
  // An element without `val` counts as on, a missing one as off.
  const isNotFalse = (name: string) => has(name) && !['false', '0'].includes(valueIn(root, name))
  if (has('mirrorMargins')) patch.mirrorMargins = true
  if (has('gutterAtTop')) patch.gutterPos = 'top'
  if (isNotFalse('trackRevisions')) patch.trackChanges = true
  Object.assign(patch, pageWays(root))
  const merge = valueIn(child(root, 'mailMerge'), 'mainDocumentType')
  // `WORD_MERGE_TYPES` leads from the types here to Word's names, so it is searched backwards.
  const mergeType = MERGE_TYPES.find(type => WORD_MERGE_TYPES[type] === merge)
  if (mergeType) patch.mergeType = mergeType

  const guard = child(root, 'documentProtection')
  // Protection that is described but not enforced is left out, with its hash.
  if (guard && isTrue(attribute(guard, 'enforcement'))) {
    // The newer `hashValue` goes before the older `hash`. `legacy` is true only when the older one
    // stands alone, and false when there is no password at all.
    const [hashValue, oldHash] = [attribute(guard, 'hashValue'), attribute(guard, 'hash')]
    const edit = attribute(guard, 'edit')
    patch.protection = cleanProtection({
      mode: isForm ? 'forms' : lookUp(MODES, edit),
      formatting: isTrue(attribute(guard, 'formatting')),
      hash: hashValue || oldHash,
      salt: attribute(guard, 'saltValue') || attribute(guard, 'salt'),
      legacy: !hashValue && oldHash !== '',
    })
  }
  // `isUnhyphenated` outweighs the file's own switch.
  if (isNotFalse('autoHyphenation') && !isUnhyphenated) {
    // A missing zone comes to 360 / 20 = 18.
    patch.hyphenation = cleanHyphenation({
      mode: 'auto',
      zone: (lengthOf(valueIn(root, 'hyphenationZone'), 20) ?? 360) / 20,
      limit: numberOf(valueIn(root, 'consecutiveHyphenLimit')) ?? 0,
      caps: !has('doNotHyphenateCaps'),
    })
  }
  return patch
}

/**
 * Elements are matched by local name, whatever their namespace. The Record type makes the compiler
 * ask for an element for each property.
 */
const PROPERTY_ELEMENTS: Record<keyof DocProperties, string> = {
  subject: 'subject',
  author: 'creator',
  keywords: 'keywords',
  category: 'category',
  status: 'contentStatus',
  comments: 'description',
}

/** Nothing when all are empty. */
export function coreProperties(root: Element): DocProperties | undefined {
  // A copy, since the loop writes into it and `EMPTY_PROPERTIES` is shared.
  const properties = { ...EMPTY_PROPERTIES }
  for (const [field, name] of Object.entries(PROPERTY_ELEMENTS)) {
    const element = root && elementsIn(root).find(({ local }) => local === name)
    properties[field as keyof DocProperties] = element ? textIn(element).trim() : ''
  }
  // This must come before the test for emptiness: a file whose only property is this placeholder
  // then gives undefined.
  if (properties.author === NO_AUTHOR) properties.author = ''
  return Object.values(properties).some(Boolean) ? properties : undefined
}

/** Whether a document begins with it, as this program says that: endnotes, which files know at the end of each, count anew. */
export const beginsDocument = (section: Element): boolean =>
  valueIn(child(section, 'endnotePr'), 'numRestart') === 'eachSect'

const BREAK_KINDS = ['continuous', 'evenPage', 'oddPage']

/** A section tells by itself how it begins, and so what the break before it is. */
export const breakKind = (section: Element): string => {
  const type = valueIn(section, 'type')
  // A missing or unlisted type, such as `nextColumn`, becomes `nextPage`, which is also Word's
  // default.
  return BREAK_KINDS.includes(type) ? type : 'nextPage'
}
