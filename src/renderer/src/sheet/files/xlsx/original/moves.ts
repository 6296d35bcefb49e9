// Rows and columns that came or went, and sheets with another name, in every part of a package that names cells.

import {
  descendants,
  edited,
  elementsIn,
  escapeXml,
  parseXml,
  readRelationships,
  spansOf,
  textIn,
  type XmlElement,
} from '../../../../office'
import { utf8Part } from '../../../../office/xmlScanner'
import { cellName, parseRange } from '../../../model/address'
import { MAX_COLS } from '../../../model/records'
import { changeNamed, renameSheetIn, shiftFormula } from '../../../model/references'
import { changeWithRuns, hasRuns, type Tabs } from '../../../model/runs'
import { placeAfter, type Shift, shiftFrozen, shiftIndex, shiftRange } from '../../../model/shift'
import { areaName } from '../write/context'
import type { ChangedPackage } from './changedPackage'
import { movedRows } from './movedRows'
import { type ChangeFormula, type MoveXml, movedStanding } from './standing'
import type { Renamed } from './then'
import { unescapeXml } from './xml'

type Kind = 'line' | 'corner' | 'view' | 'area' | 'areas' | 'formula' | 'row' | 'col' | 'rowNumber' | 'anchor'

/** Attributes that name cells of their own sheet, by element and name. */
const ATTRIBUTES: Readonly<Record<string, Readonly<Record<string, Kind>>>> = {
  dimension: { ref: 'area' },
  pane: { topLeftCell: 'view' },
  sheetView: { topLeftCell: 'view' },
  selection: { activeCell: 'corner', sqref: 'areas' },
  mergeCell: { ref: 'area' },
  autoFilter: { ref: 'area' },
  sortState: { ref: 'area' },
  sortCondition: { ref: 'area' },
  conditionalFormatting: { sqref: 'areas' },
  dataValidation: { sqref: 'areas' },
  hyperlink: { ref: 'area' },
  protectedRange: { sqref: 'areas' },
  ignoredError: { sqref: 'areas' },
  brk: { id: 'line' },
  cellWatch: { r: 'area' },
  inputCells: { r: 'area' },
  scenario: { sqref: 'areas' },
  table: { ref: 'area' },
  location: { ref: 'area' },
  comment: { ref: 'area' },
  threadedComment: { ref: 'area' },
}

/** How many rows or columns a pane freezes. */
const SPLITS: Readonly<Record<string, Shift['axis']>> = { ySplit: 'rows', xSplit: 'cols' }

/** Formulas, which say themselves which sheet they mean. */
const FORMULAS: Readonly<Record<string, readonly string[]>> = {
  sp: ['textlink'],
  hyperlink: ['location'],
  formControlPr: ['fmlaLink', 'fmlaRange', 'fmlaTxbx', 'fmlaGroup'],
}
const TEXTS: Readonly<Record<string, Kind>> = {
  f: 'formula',
  formula: 'formula',
  formula1: 'formula',
  formula2: 'formula',
  definedName: 'formula',
  calculatedColumnFormula: 'formula',
  totalsRowFormula: 'formula',
  FmlaLink: 'formula',
  FmlaRange: 'formula',
  sqref: 'areas',
  row: 'row',
  col: 'col',
  Row: 'row',
  Column: 'col',
  Anchor: 'anchor',
}

const TAG = /<((?:[\w.-]+:)?)([\w.-]+)((?:\s+[\w:.-]+\s*=\s*(?:"[^"]*"|'[^']*'))*)(\s*\/?>)([^<]*)/g
const ATTRIBUTE = /([\w:.-]+)(\s*=\s*)(["'])(.*?)\3/g

/** Parts that lie on a sheet, and name its cells without its name. */
const OWNED = /^(drawing|vmlDrawing|comments|threadedComment|table|pivotTable|ctrlProp)$/
const WITHOUT_CELLS =
  /sharedStrings|styles|theme|docProps|\[Content|calcChain|pivotCacheRecords|metadata|\.rels$/i

/** What happened to one sheet of the file: its lines moved, or it has another name. */
export interface Move {
  /** Its part, and its place among the names of all sheets. */
  part: string
  tabs: Tabs
  shift?: Shift
  renamed?: Renamed
}

export function moveParts(pack: ChangedPackage, sheets: readonly string[], move: Move): void {
  const { part, tabs, shift, renamed } = move
  const name = tabs.names[tabs.at]
  if (shift) dropPivots(pack, part, shift)
  const own = new Set([
    part,
    ...[...readRelationships(pack, part).values()].flatMap(each =>
      OWNED.test(each.kind) ? each.target : [],
    ),
  ])
  const after =
    (isOwn: boolean): ChangeFormula =>
    formula =>
      shift
        ? changeWithRuns(
            formula,
            () => tabs,
            each => shiftFormula(each, name, isOwn, shift),
          )
        : renameSheetIn(formula, renamed!.from, renamed!.to)
  const isNamed = (text: string) =>
    text.includes(escapeXml(name)) || text.includes(escapeXml(name.replaceAll("'", "''")))
  for (const sheet of sheets)
    pack.changePlaces(sheet, place => {
      const moved = after(sheet === part)(`=${place}`).slice(1)
      return moved.includes('#REF!') ? place : moved
    })
  for (const each of pack.names) {
    if (!/\.(xml|vml)$/i.test(each) || WITHOUT_CELLS.test(each)) continue
    const isOwn = own.has(each)
    if (sheets.includes(each)) {
      const source = utf8Part(pack, each)
      const moved = movedRows(source, isOwn ? shift : undefined, inXml(after(isOwn)), text =>
        movedXml(text, name, isOwn, shift, after(isOwn)),
      )
      if (moved !== source) pack.put(each, moved)
      continue
    }
    const source = pack.text(each)!
    if (!isOwn && !isNamed(source) && !hasRuns(source)) continue
    const xml = withoutLostSeries(source, movedXml(source, name, isOwn, shift, after(isOwn), renamed))
    if (xml !== source) pack.put(each, xml)
  }
}

/** Of a chart's series, those that lost their values go, unless nothing else is drawn. */
function withoutLostSeries(before: string, after: string): string {
  if (!after.includes('#REF!') || !/<(?:\w+:)?ser>/.test(after)) return after
  const root = parseXml(after)
  const [was, is] = [parseXml(before), root].map(chart => descendants(chart, 'ser'))
  const lost = is.filter((series, i) => isLost(series) && !isLost(was[i]))
  if (lost.length === is.length) return after
  const spans = spansOf(after, root)
  return edited(
    after,
    lost.map(series => ({ ...spans.get(series)!, xml: '' })),
  )
}

const isLost = (series: XmlElement): boolean =>
  elementsIn(series)
    .filter(({ local }) => local === 'val' || local === 'yVal')
    .some(values => descendants(values, 'f').some(formula => textIn(formula).includes('#REF!')))

/** A PivotTable whose cells are all gone would be written over others. Slicers name theirs, and must find it. */
function dropPivots(pack: ChangedPackage, sheet: string, shift: Shift): void {
  if (pack.names.some(name => /\/(?:slicer|timeline)Caches\//i.test(name))) return
  pack.unrelate(sheet, ({ kind, target }) => {
    const ref =
      kind === 'pivotTable' && /<(?:\w+:)?location [^>]*?ref="([^"]+)"/.exec(pack.text(target) ?? '')?.[1]
    const range = ref && parseRange(ref)
    return !!range && !shiftRange(range, shift)
  })
}

/** The same for a formula as it stands in a part. */
const inXml = (change: ChangeFormula) => (text: string) => {
  const plain = unescapeXml(text)
  const next = change(`=${plain}`).slice(1)
  return next === plain ? text : escapeXml(next)
}

function movedXml(
  source: string,
  sheet: string,
  isOwn: boolean,
  shift: Shift | undefined,
  after: ChangeFormula,
  renamed?: Renamed,
): string {
  const areas = (text: string) => {
    if (!shift) return text
    const moved = text.split(/\s+/).flatMap(each => {
      const range = parseRange(each)
      const next = range && shiftRange(range, shift)
      if (!next) return []
      return each.includes(':')
        ? `${cellName(next.top, next.left)}:${cellName(next.bottom, next.right)}`
        : areaName(next)
    })
    return moved.join(' ') || text
  }
  const line = (axis: Shift['axis'], text: string) =>
    shift?.axis === axis && /^\s*\d+\s*$/.test(text) ? String(placeAfter(Number(text), shift)) : text
  let breaks: Shift['axis'] = 'rows'
  const moved = (kind: Kind, text: string, formula: (text: string) => string, given?: string): string => {
    if (kind === 'formula') return formula(text)
    if (kind === 'areas' && given !== undefined) return given
    if (!isOwn || !shift) return text
    if (kind === 'line') return line(breaks, text)
    if (kind === 'row') return line('rows', text)
    if (kind === 'col') return line('cols', text)
    if (kind === 'corner' || kind === 'view') {
      const place = parseRange(text)
      if (!place) return text
      const { top, left } = place
      // What comes in at the edge of the view is seen.
      const after = (i: number) =>
        kind === 'view' && shift.count > 0 ? (i ? placeAfter(i - 1, shift) + 1 : 0) : placeAfter(i, shift)
      return shift.axis === 'rows' ? cellName(after(top), left) : cellName(top, after(left))
    }
    if (kind !== 'anchor') return areas(text)
    const corners = text.split(',').map((each, i) => {
      if (i % 4 === 0) return line('cols', each)
      return i % 4 === 2 ? line('rows', each) : each
    })
    return corners.join(',')
  }
  const move: MoveXml = (xml, change, given) => {
    const formula = inXml(change)
    return xml.replace(
      TAG,
      (whole, prefix: string, local: string, attributes: string, end: string, text: string) => {
        if (local === 'rowBreaks' || local === 'colBreaks') breaks = local === 'rowBreaks' ? 'rows' : 'cols'
        const known = isOwn ? ATTRIBUTES[local] : undefined
        const texts = Object.hasOwn(TEXTS, local) ? TEXTS[local] : undefined
        const hasFormula = local === 'cfvo' && attributes.includes('"formula"')
        // A place in another file.
        const isElsewhere = local === 'hyperlink' && / (?:\w+:)id\s*=/.test(attributes)
        const formulas = hasFormula ? ['val'] : isElsewhere ? undefined : FORMULAS[local]
        const isSource = local === 'worksheetSource' && unescapeXml(attributes).includes(`sheet="${sheet}"`)
        if (!known && !formulas && !isSource && !(texts && text.trim())) return whole
        const next = attributes.replace(
          ATTRIBUTE,
          (one, name: string, equals: string, quote: string, value: string) => {
            if (!value) return one
            let other = value
            if (isSource && name === 'ref') other = areas(value)
            else if (isSource && name === 'sheet' && renamed) other = escapeXml(renamed.to)
            else if (formulas?.includes(name)) {
              const next = formula(value)
              // A link to deleted cells stays as it was.
              if (local !== 'hyperlink' || !next.includes('#REF!')) other = next
            } else if (
              local === 'pane' &&
              isOwn &&
              shift &&
              SPLITS[name] === shift.axis &&
              /"frozen/.test(attributes)
            )
              // A pane without any would count as damaged.
              other = String(Math.max(1, shiftFrozen(Number(value), shift)))
            else if (known?.[name]) other = moved(known[name], value, formula, given)
            return `${name}${equals}${quote}${other}${quote}`
          },
        )
        // Areas to print say the same without $, defined names do not.
        const isOwnName = local === 'definedName' && !attributes.includes('"_xlnm.')
        const meant = isOwnName ? inXml(named => changeNamed(named, change)) : formula
        const content = texts && text.trim() ? moved(texts, text, meant, given) : text
        return `<${prefix}${local}${next}${end}${content}`
      },
    )
  }
  if (!isOwn || !shift) return move(source, after)
  return movedStanding(shift.axis === 'cols' ? withColumns(source, shift) : source, shift, after, move)
}

/** Each column goes with its width; new ones have none. */
function withColumns(source: string, shift: Shift): string {
  return source.replace(/<(?:\w+:)?col\b[^>]*>/g, whole => {
    const [from, to] = ['min', 'max'].map(name => Number(new RegExp(` ${name}="(\\d+)"`).exec(whole)?.[1]))
    if (!from || !to) return whole
    const runs: [number, number][] = []
    for (let c = from; c <= Math.min(to, MAX_COLS); c++) {
      const next = shiftIndex(c - 1, shift)
      if (next === null) continue
      const last = runs.at(-1)
      if (last?.[1] === next) last[1]++
      else runs.push([next + 1, next + 1])
    }
    const column = ([min, max]: [number, number]) =>
      whole.replace(/ min="\d+"/, ` min="${min}"`).replace(/ max="\d+"/, ` max="${max}"`)
    return runs.map(column).join('')
  })
}
