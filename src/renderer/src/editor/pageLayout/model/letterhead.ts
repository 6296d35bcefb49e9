// Which of an opened file's own headers and footers each page shows, with what number, and how much room they take.

import type { XmlElement } from '../../../office'
import type { PageOracle } from '../../positions'
import { numberText } from '../../schema/numberText'
import type { BandChanges } from './bandChanges'
import { type BandKind, bareNumberText } from './bands'
import {
  type CarriedPages,
  type CarriedSection,
  changedFirst,
  goesOn,
  type HeldBands,
  heldBands,
  isUntouched,
  ownTexts,
  type PageKind,
  sectionNames,
} from './carried'
import { ownText } from './ownPage'
import { headOn, headsIn, longestHead, type PlacedHeading, type RunningHead } from './runningHeads'
import type { DocLayout } from './settings'

/** Where a section of the document begins. */
interface SectionStart {
  section: CarriedSection
  page: number
  /** With it a document begins, be it one of several that were joined. */
  isOpening: boolean
}

/** The end of a section in the text. */
interface SectionEnd {
  setup: unknown // the name that its break carries
  end: number
  endsDocument?: boolean
}

type Pages = Pick<PageOracle, 'pageAt' | 'numbered'>

const TWIPS = 15 // per px
const USUAL_DISTANCE = 48 // px from the paper's edge

const setupOf = ({ setup }: CarriedSection, local: string): XmlElement['attributes'] =>
  setup.find(element => element.local === local)?.attributes ?? {}

export class Letterhead {
  /** Of each part, in px; those that are not drawn yet have none. */
  readonly heights = new Map<string, number>()
  private starts: SectionStart[] = []
  private numbered: Pages['numbered'] = page => ({ number: page, count: page })
  private measuredFor = ''
  /** What the document's margin leaves free where no header is higher. */
  private marginTop: number | undefined
  private readonly held = new WeakMap<DocLayout, Record<BandKind, HeldBands | null>>()
  private readonly heads: ReadonlyMap<string, readonly RunningHead[]>
  private headings: readonly PlacedHeading[] = []

  constructor(private readonly pages: CarriedPages) {
    this.place([], { pageAt: () => 1, numbered: this.numbered })
    this.heads = new Map(Object.entries(pages.shown).map(([part, nodes]) => [part, headsIn(nodes)]))
  }

  /** Whether any of them names headings of the text, which are told then after every laying out. */
  get namesHeadings(): boolean {
    return [...this.heads.values()].some(heads => heads.length > 0)
  }

  placeHeadings(headings: readonly PlacedHeading[]): void {
    this.headings = headings
  }

  headOn(page: number, head: RunningHead): string {
    return headOn(this.headings, page, head)
  }

  longestHead(head: RunningHead): string {
    return longestHead(this.headings, head)
  }

  /** All that a part names on a page. */
  headsOn(page: number, part: string | null): string[] {
    return (this.heads.get(part ?? '') ?? []).map(head => this.headOn(page, head))
  }

  private heldIn(layout: DocLayout, kind: BandKind): HeldBands | null {
    const known = this.held.get(layout) ?? {
      header: heldBands(this.pages, layout, 'header'),
      footer: heldBands(this.pages, layout, 'footer'),
    }
    this.held.set(layout, known)
    return known[kind]
  }

  /** The pages that have the file's own. */
  private heldPages(layout: DocLayout, kind: BandKind): readonly PageKind[] {
    return (this.partsOf(kind).length && this.heldIn(layout, kind)?.pages) || []
  }

  /** What was set anew in one of the file's own. */
  changesOf(layout: DocLayout, kind: BandKind, part: string | null): BandChanges | null {
    return part === null ? null : (this.heldIn(layout, kind)?.changesOf(part) ?? null)
  }

  /** What can be changed in it by itself; null for that of the usual pages, whose words the document's settings have. */
  textsOf(kind: BandKind, part: string): string[] | null {
    return ownTexts(this.pages, kind, part)
  }

  /** Whether a page has the file's own header or footer, be that none. */
  holds(layout: DocLayout, kind: BandKind, page: number): boolean {
    return this.heldPages(layout, kind).includes(this.kindOf(layout, page))
  }

  /** How high its parts are is asked anew where something else stands in them. */
  measureFor(layout: DocLayout): void {
    const content = JSON.stringify([
      this.parts.map(({ kind, part }) => this.changesOf(layout, kind, part)),
      [...this.heads.values()].flat().map(head => this.longestHead(head)),
    ])
    this.marginTop = layout.marginTop + (layout.gutterPos === 'top' ? layout.gutter : 0)
    if (content !== this.measuredFor) this.heights.clear()
    this.measuredFor = content
  }

  /** After every laying out. */
  place(breaks: readonly SectionEnd[], { pageAt, numbered }: Pages): void {
    this.numbered = numbered
    const names = sectionNames(
      this.pages,
      breaks.map(({ setup }) => setup),
    )
    this.starts = names.flatMap((name, i) => {
      const section = this.pages.sections[name]
      if (!section || goesOn(names, i)) return []
      const above: SectionEnd | undefined = breaks[i - 1]
      return above
        ? [{ section, page: pageAt(above.end), isOpening: above.endsDocument === true }]
        : [{ section, page: 1, isOpening: true }]
    })
  }

  private partsOf(kind: BandKind): string[] {
    return [...new Set(Object.values(this.pages.sections).flatMap(section => Object.values(section[kind])))]
  }

  /** All that may have to be drawn. */
  get parts(): { kind: BandKind; part: string }[] {
    return (['header', 'footer'] as const).flatMap(kind => this.partsOf(kind).map(part => ({ kind, part })))
  }

  /** The first section on a page gives it its header and footer. */
  private startFor(page: number): SectionStart | undefined {
    return this.starts.find(start => start.page === page) ?? this.starts.findLast(start => start.page < page)
  }

  private kindOf(layout: DocLayout, page: number): PageKind {
    const start = this.startFor(page)
    const { number } = this.numbered(page)
    const hasFirst = (number === 1 ? changedFirst(this.pages, layout) : null) ?? start?.section.hasFirst
    if (hasFirst && (number === 1 || start?.page === page)) return 'first'
    return this.pages.hasEven && number % 2 === 0 ? 'even' : 'default'
  }

  /** How long the lines were that a part was made for, in px: those of the first section that has it. */
  lineOf(part: string, layout: DocLayout): number | undefined {
    const section = Object.values(this.pages.sections).find(({ header, footer }) =>
      [header, footer].some(bands => Object.values(bands).includes(part)),
    )
    const [pgSz, pgMar] = ['pgSz', 'pgMar'].map(name => section?.setup.find(({ local }) => local === name))
    const text = pgSz && pgMar && ownText({ pgSz, pgMar }, layout)
    return text && text.width / TWIPS
  }

  /** Null for a page that shows nothing there. */
  partFor(layout: DocLayout, kind: BandKind, page: number): string | null {
    return this.startFor(page)?.section[kind][this.kindOf(layout, page)] ?? null
  }

  /** Whether the document's first page shows a header or footer that the file has for it alone. */
  hasOwnFirst(layout: DocLayout): boolean {
    if (this.kindOf(layout, 1) !== 'first') return false
    return (['header', 'footer'] as const).some(kind => {
      const shown = this.pages.shown[this.partFor(layout, kind, 1) ?? '']
      return this.holds(layout, kind, 1) && !!shown?.some(({ content }) => content?.length)
    })
  }

  /** From the paper's edge. */
  distance(kind: BandKind, page: number): number {
    const start = this.startFor(page)
    const twips = start && Number(setupOf(start.section, 'pgMar')[`w:${kind}`])
    return twips ? twips / TWIPS : USUAL_DISTANCE
  }

  private roomOf(kind: BandKind, part: string | undefined, page: number): number {
    const height = part && this.heights.get(part)
    return height ? this.distance(kind, page) + height : 0
  }

  /** What every page leaves free for it. A header of a document's first page alone moves only that page's text. */
  room(layout: DocLayout, kind: BandKind): number {
    const held = this.heldPages(layout, kind)
    const rooms = this.starts.flatMap(({ section, page, isOpening }) =>
      held
        .filter(
          pages => pages !== 'first' || kind === 'footer' || (section.hasFirst && page > 1 && !isOpening),
        )
        .map(pages => this.roomOf(kind, section[kind][pages], page)),
    )
    return Math.max(0, ...rooms)
  }

  /** How much further down the first page's text begins than that of the others; negative where its header is lower. */
  firstTop(layout: DocLayout, top: number): number {
    if (!this.holds(layout, 'header', 1)) return 0
    const room = this.roomOf('header', this.partFor(layout, 'header', 1) ?? undefined, 1)
    return Math.max(this.marginTop ?? top, room) - top
  }

  /** How many pages the section has that a page is of, in a document of so many. Of joined ones each counts as a section. */
  sectionPages(page: number, count: number): number {
    if (this.starts.some(start => start.isOpening && start.page > 1)) return count
    const first = this.startFor(page)?.page ?? 1
    const next = this.starts.find(start => start.page > first)
    return (next?.page ?? count + 1) - first
  }

  /** Null where the document has a header and footer of its own settings. */
  shownNumber(layout: DocLayout, page: number): string | null {
    const isShown = (['header', 'footer'] as const).some(kind =>
      this.heldPages(layout, kind).includes('default'),
    )
    return isShown ? this.numberOn(layout, page) : null
  }

  /** Sections may count anew, and in another form. */
  numberOn(layout: DocLayout, page: number): string {
    const { number } = this.numbered(page)
    // The words around it are the file's own.
    if (!isUntouched(this.pages, layout, 'pgNumType')) return bareNumberText(layout, number)
    const settingsOf = (start?: SectionStart) => (start ? setupOf(start.section, 'pgNumType') : {})
    const first = page - number + 1 // of its document
    const restart =
      this.starts.findLast(
        start => start.page > first && start.page <= page && settingsOf(start)['w:start'] !== undefined,
      ) ?? this.startFor(first)
    const from = settingsOf(restart)['w:start']
    const before = page - Math.max(first, restart?.page ?? first)
    const format = settingsOf(this.startFor(page))['w:fmt']
    return numberText(format ?? 'decimal', before + (from === undefined ? 1 : Number(from) || 0))
  }
}

let current: Letterhead | null = null

/** A window shows one document. */
export function showLetterhead(pages: CarriedPages | null): Letterhead | null {
  current = pages && new Letterhead(pages)
  return current
}

export const letterhead = (): Letterhead | null => current
