// The main part of a kept workbook, and what it says about itself: its list of sheets, names, protection, theme, author.

import { cleanSensitivity, labelledProperties } from '../../../../lib/sensitivity'
import {
  attribute,
  elementsIn,
  elementXml,
  isSameRecord,
  parseXml,
  type XmlElement,
} from '../../../../office'
import { CUSTOM_PART, NO_PROPERTIES } from '../../../../office/customProperties'
import { utf8Part } from '../../../../office/xmlScanner'
import { themeXml } from '../../../../themes/themePart'
import type { BookProps } from '../../../model/records'
import { isEnglish } from '../../../model/text/formats'
import { DEFAULT_THEME, schemesOf } from '../../../model/theme'
import { tag } from '../../markup'
import type { BookSnapshot } from '../../snapshot'
import { Parts } from '../parts'
import { withTableLooks } from '../tableLooks'
import { addTheme, bookElements, planSheets } from '../write'
import type { PartWriter } from '../write/context'
import { addCustomProperties, addProperties } from '../write/properties'
import type { PlannedSheet } from '../write/sheet'
import { BOOK_ORDER, PartElements } from './around'
import type { PatchContext } from './cells'
import type { ChangedPackage } from './changedPackage'
import type { KeptFile } from './file'
import { merged } from './merge'
import type { Then } from './then'
import { headOf, prefixOf, Unpatchable } from './xml'

type Named = keyof BookProps

export class WorkbookPatch {
  /** Sheets came, went, changed places or have other names. */
  readonly hasOtherTabs: boolean
  private readonly others: readonly Named[]

  constructor(
    private readonly file: KeptFile,
    private readonly then: Then,
    private readonly now: BookSnapshot,
  ) {
    const { sheets, props: before = {} } = file.read
    const isSameTab = ({ name, hidden, fromFile }: BookSnapshot['sheets'][number], i: number) =>
      fromFile?.sheet === i && sheets[i].name === name && !!sheets[i].hidden === !!hidden
    this.hasOtherTabs = now.sheets.length !== sheets.length || !now.sheets.every(isSameTab)
    const { names } = then
    const was = {
      ...before,
      names: namesByPlace(names, scope => placeIn(scope, then, before.names === names)),
    }
    const is = {
      ...now.props,
      names: namesByPlace(
        now.props.names,
        scope => now.sheets.find(({ id }) => id === scope)?.fromFile?.sheet,
      ),
    }
    this.others = (['names', 'docProps', 'sensitivity', 'theme', 'protectBook', 'calc'] as const).filter(
      name => !isSameRecord(was[name] ?? {}, is[name] ?? {}),
    )
  }

  get isChanged(): boolean {
    return this.hasOtherTabs || this.others.length > 0
  }

  get hasOtherNames(): boolean {
    return this.hasOtherTabs || this.others.includes('names')
  }

  /** `hasOtherAreas`: print areas, titles or filters, which stand among the names. */
  write(
    pack: ChangedPackage,
    planned: readonly PlannedSheet[],
    parts: readonly string[],
    context: PatchContext,
    hasOtherAreas: boolean,
  ): void {
    const { file, then, now, others } = this
    const { main } = file
    const source = utf8Part(pack, main)
    const elements = new PartElements(source, BOOK_ORDER)
    if (this.hasOtherTabs) this.writeTabs(pack, elements, planned, parts)
    const isOther =
      this.hasOtherNames || hasOtherAreas || others.some(name => name === 'protectBook' || name === 'calc')
    if (isOther) {
      const before = then.snapshot
      const [was, is] = [
        bookElements(before, planSheets(before, new Set(), []), context),
        bookElements(now, planned, context),
      ]
      elements.merge(was.protection, is.protection)
      elements.merge(was.calc, is.calc)
      elements.merge(this.withPlaces(was.names), is.names)
    }
    if (context.isUnfinished)
      elements.change('calcPr', ([calc = parseXml('<calcPr/>')]) => [
        { ...calc, attributes: { ...calc.attributes, fullCalcOnLoad: '1' } },
      ])
    const bytes = elements.finish()
    if (bytes !== source) pack.put(main, bytes)
    if (others.includes('docProps')) this.writeProperties(pack)
    const theme = file.parts.partOf(main, 'theme', 'xl/theme/theme1.xml')
    if (theme && others.includes('theme')) this.writeTheme(pack, theme)
    if (!theme && (others.includes('theme') || context.charts.length)) addTheme(pack, main, now)
    this.writeCustomProperties(pack, planned)
  }

  private writeTabs(
    pack: ChangedPackage,
    elements: PartElements,
    planned: readonly PlannedSheet[],
    parts: readonly string[],
  ): void {
    const { file, now } = this
    const used = new Set(now.sheets.flatMap(({ fromFile }) => fromFile?.sheet ?? []))
    const visible = now.sheets.findIndex(({ hidden }) => !hidden)
    const newPlace = this.newPlaces()
    elements.change('sheets', ([list]) => {
      const own = elementsIn(list)
      const ids = own.map(tab => Number(attribute(tab, 'sheetId')) || 0)
      let last = Math.max(0, ...ids)
      const prefix = prefixOf(list.name)
      const tabs = now.sheets.map(({ hidden, fromFile }, i): XmlElement => {
        const old = fromFile && own[file.sheets[fromFile.sheet]?.tab]
        // Some programs say of every sheet in sight that it is.
        const stateThen = attribute(old, 'state')
        const isHiddenThen = !!stateThen && stateThen !== 'visible'
        const state: Record<string, string> =
          hidden && i !== visible ? { state: isHiddenThen ? stateThen : 'hidden' } : {}
        if (old) {
          const { state: _state, ...rest } = old.attributes
          return { ...old, attributes: { ...rest, name: planned[i].name, ...state } }
        }
        const id = pack.relate(file.main, 'worksheet', `/${parts[i]}`)
        const xml = tag('sheet', {
          name: planned[i].name,
          sheetId: ++last,
          ...state,
          'xmlns:r': RELATIONS,
          'r:id': id,
        })
        return { ...parseXml(xml), name: `${prefix}sheet` }
      })
      // Tabs of other kinds are not read, and stay behind the sheets.
      const unread = own.filter((_tab, i) => !file.sheets.some(({ tab }) => tab === i))
      return [{ ...list, children: [...tabs, ...unread] }]
    })
    elements.change('bookViews', views =>
      views.map(view => ({
        ...view,
        children: elementsIn(view).map(each => {
          const active = newPlace(Number(attribute(each, 'activeTab')) || 0) ?? Math.max(0, visible)
          const { firstSheet: _first, activeTab: _active, ...rest } = each.attributes
          return { ...each, attributes: { ...rest, ...(active && { activeTab: String(active) }) } }
        }),
      })),
    )
    // The names that belong to a sheet count it among the tabs.
    elements.change('definedNames', lists =>
      lists.flatMap(list => {
        const children = elementsIn(list).flatMap(name => moved(name, newPlace))
        return children.length ? [{ ...list, children }] : []
      }),
    )
    file.sheets.forEach(({ part, element }, i) => {
      if (used.has(i)) return
      const id = attribute(element, 'id')
      pack.unrelate(file.main, each => each.id === id && each.target === part)
    })
  }

  /** Where a tab stands now; nothing for one that is gone. */
  private newPlaces(): (tab: number) => number | undefined {
    const { file, now } = this
    return tab => {
      const place = now.sheets.findIndex(
        ({ fromFile }) => fromFile && file.sheets[fromFile.sheet]?.tab === tab,
      )
      return place < 0 ? undefined : place
    }
  }

  private withPlaces(names: string): string {
    if (!names || !this.hasOtherTabs) return names
    const list = parseXml(names)
    const places = this.now.sheets.map(({ fromFile }) => fromFile?.sheet)
    const place = (sheet: number) => {
      const at = places.indexOf(sheet)
      return at < 0 ? undefined : at
    }
    const children = elementsIn(list).flatMap(name => moved(name, place))
    return children.length ? elementXml({ ...list, children }) : ''
  }

  private writeProperties(pack: ChangedPackage): void {
    const { file, now } = this
    const [was, is] = [file.read.props ?? {}, now.props].map(({ docProps }) => propertyParts({ docProps }))
    const parts = new Parts(pack)
    for (const [name, kind] of [
      ['docProps/core.xml', 'core-properties'],
      ['docProps/app.xml', 'extended-properties'],
    ]) {
      const [a, b] = [was, is].map(each => parseXml(each.get(name)!))
      const part = parts.partOf('', kind, name)
      if (!part) throw new Unpatchable(`no ${name}`)
      if (elementXml(a) !== elementXml(b)) pack.put(part, mergedPart(pack.text(part)!, a, b))
    }
  }

  /** The label, and the looks of tables where they are others. */
  private writeCustomProperties(pack: ChangedPackage, planned: readonly PlannedSheet[]): void {
    const was = this.file.read.sheets.flatMap(({ tables }) => Object.values(tables ?? {}))
    const is = planned.flatMap(({ tables }) => tables.map(({ def }) => def))
    const [before, after] = [was, is].map(tables => withTableLooks(NO_PROPERTIES, tables))
    const hasOtherLabel = this.others.includes('sensitivity')
    if (before === after && !hasOtherLabel) return
    const source = pack.text(CUSTOM_PART)
    let part = source ?? NO_PROPERTIES
    if (hasOtherLabel) part = labelledProperties(part, cleanSensitivity(this.now.props.sensitivity))
    if (before !== after) part = withTableLooks(part, is, was)
    if (source) pack.put(CUSTOM_PART, part)
    else addCustomProperties(pack, part)
  }

  private writeTheme(pack: ChangedPackage, part: string): void {
    const { file, now } = this
    const [was, is] = [file.read.props ?? {}, now.props].map(({ theme }) => {
      const { colors, fonts } = schemesOf({ ...DEFAULT_THEME, ...theme })
      return parseXml(themeXml(colors, fonts, { inEnglish: isEnglish }))
    })
    pack.put(part, mergedPart(pack.text(part)!, was, is))
  }
}

const RELATIONS = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'

function mergedPart(source: string, was: XmlElement, is: XmlElement): string {
  return headOf(source) + elementXml(merged(parseXml(source), was, is))
}

function moved(name: XmlElement, place: (tab: number) => number | undefined): XmlElement[] {
  const tab = attribute(name, 'localSheetId')
  if (!tab) return [name]
  const next = place(Number(tab))
  return next === undefined
    ? []
    : [{ ...name, attributes: { ...name.attributes, localSheetId: String(next) } }]
}

type Names = BookProps['names']

/** Names with the places that their sheets have in the file: ids are others in each document. */
function namesByPlace(names: Names, place: (scope: string) => number | undefined): Record<string, unknown> {
  return Object.fromEntries(
    Object.entries(names ?? {}).map(([key, { scope, ...rest }]) => {
      const at = scope ? (place(scope) ?? 'new') : ''
      return [`${key.split('@', 1)[0]}@${at}`, rest]
    }),
  )
}

const placeIn = (scope: string, then: Then, isPlain: boolean): number =>
  isPlain ? Number(scope.slice(1)) : then.placeOf(scope)

/** The parts in which a new file keeps what it says about itself, with one and the same moment in each. */
function propertyParts(props: BookSnapshot['props']): Map<string, string> {
  const parts = new Map<string, string>()
  const writer: Pick<PartWriter, 'addXml' | 'relate'> = {
    addXml: (name, xml) => void parts.set(name, xml.replace(/<dcterms:.*?<\/dcterms:\w+>/g, '')),
    relate: () => '',
  }
  addProperties(writer as never, props, [])
  return parts
}
