// The parts of the deck's file that go into the next one.

import {
  type Archive,
  type Attributes,
  type Carried,
  carriedTarget,
  openParts,
  openWhole,
  type PackageWriter,
  parseXml,
  putBackParts,
  readRelationships,
  withTexts,
} from '../../../../office'
import { type DeckData, holdsDesign, moveSince, type PlaceholderRole, type SlideData } from '../../../model'
import { type CarriedDeck, type CarriedLayout, cleanCarriedDeck } from '../carried'
import { withoutOwnObjects } from '../ownMaster'
import { all, child } from '../read/nodes'
import { roleOf } from '../read/shapes'
import { movedBacking, sizeAfter, sizedChart } from '../resizing'
import { type Fit, fitOf, ownWidth } from '../slideSize'

/** Earlier documents have the parts beside the file. */
function openKept(carried: Carried | undefined): Archive | null {
  const parts = openParts(carried)
  if (parts?.names.length || !carried?.original) return parts
  const { original } = carried
  return openWhole({ parts: carried.parts, original }, () => undefined, new Uint8Array()).archive
}

const BACKINGS = /<p:sld(?:Master|Layout)\b/
const CHARTS = /<c:chartSpace\b/

/** Parts of one kind in another state. */
function withNext(parts: Archive, kind: RegExp, next: (xml: string) => string): Archive {
  const texts = parts.names.flatMap((name): [string, string][] => {
    const xml = /\.xml$/.test(name) && parts.text(name)
    return xml && kind.test(xml.slice(0, 500)) ? [[name, next(xml)]] : []
  })
  return withTexts(parts, new Map(texts))
}

export class CarriedParts {
  readonly #needed = new Set<string>()
  readonly #holders = new Map<string, Attributes[]>()

  private constructor(
    readonly deck: CarriedDeck,
    private parts: Archive,
    private readonly holdsDesign: boolean,
    private readonly isWhole = false,
  ) {}

  /** `file` is the whole one, where that is open already. */
  static open(carried: Carried | undefined, deck: DeckData, file?: Archive): CarriedParts | undefined {
    const anchors = cleanCarriedDeck(carried)
    const kept = file ?? openKept(carried)
    if (!anchors || !kept) return undefined
    const parts = withNext(kept, BACKINGS, withoutOwnObjects) // slides that are written anew have them
    const { size } = anchors
    const move = size && moveSince(deck.look, deck.look?.stageW ?? fitOf(size).stageW)
    if (!move || move.from === move.to) return new CarriedParts(anchors, parts, holdsDesign(deck))
    const change = { before: size, move }
    const today = { ...anchors, size: sizeAfter(change) }
    const sized = withNext(parts, BACKINGS, movedBacking(change))
    return new CarriedParts(today, withNext(sized, CHARTS, sizedChart(change)), holdsDesign(deck))
  }

  /** The file itself, which goes back as a whole with its design. */
  static within(anchors: CarriedDeck, file: Archive): CarriedParts {
    return new CarriedParts(anchors, file, true, true)
  }

  /** The parts in another state. */
  change(next: (parts: Archive, anchors: CarriedDeck) => Archive): void {
    this.parts = next(this.parts, this.deck)
  }

  private named(part: string): string {
    return this.isWhole && this.parts.has(`carried/${part}`) ? `carried/${part}` : part
  }

  has(part: string): boolean {
    return this.parts.has(this.named(part))
  }

  /** The target that leads to it. */
  need(part: string): string {
    this.#needed.add(part)
    return this.isWhole ? `/${this.named(part)}` : carriedTarget(part)
  }

  /** The placeholders of one role in a layout, in their order. None where its master has no styles to hand down. */
  holdersIn(layout: string, role: PlaceholderRole): Attributes[] {
    let holders = this.#holders.get(layout)
    if (!holders) {
      const name = this.named(layout)
      const master = [...readRelationships(this.parts, name).values()].find(
        ({ kind }) => kind === 'slideMaster',
      )
      const hasStyles = /<p:titleStyle>/.test(this.parts.text(master?.target ?? '') ?? '')
      const tree = hasStyles && child(parseXml(this.parts.text(name) ?? '<none/>'), 'cSld', 'spTree')
      holders = tree ? all(tree, 'ph').map(({ attributes }) => attributes) : []
      this.#holders.set(layout, holders)
    }
    return holders.filter(({ type }) => roleOf(String(type ?? 'obj')) === role)
  }

  anyLayout(): string | undefined {
    return Object.keys(this.deck.layouts)[0]
  }

  /** Undefined once the deck has another theme. */
  layoutOf({ fileLayout = '' }: SlideData): CarriedLayout | undefined {
    const { layouts } = this.deck
    const layout = this.holdsDesign && Object.hasOwn(layouts, fileLayout) ? layouts[fileLayout] : undefined
    return layout && this.has(layout.part) ? layout : undefined
  }

  /** All of them, with the theme of the first: their owner goes on in every layout. */
  masters(): { id: number; target: string; theme?: string }[] {
    if (!this.holdsDesign) return []
    return this.deck.masters
      .filter(({ part }) => this.has(part))
      .map(({ id, part }) => {
        const theme = [...readRelationships(this.parts, part).values()].find(({ kind }) => kind === 'theme')
        return { id, target: this.need(part), theme: theme && carriedTarget(theme.target) }
      })
  }

  /** How the slides that the masters are made for lie on the stage; nothing where both have the same measures. */
  fit(stageW: number): Fit | undefined {
    const size = this.holdsDesign && this.deck.masters.length && this.deck.size
    const fit = size && (stageW === ownWidth(size) ? fitOf(size, stageW) : fitOf(size))
    const isStage = fit && fit.scale === 1 && !fit.mapping.x && !fit.mapping.y
    return fit && fit.stageW === stageW && !isStage ? fit : undefined
  }

  /** Masters and their layouts are numbered together. */
  highestId(): number {
    const layouts = this.deck.masters.flatMap(({ part }) =>
      [...(this.parts.text(part) ?? '').matchAll(/<\w+:sldLayoutId\b[^>]*?\sid="(\d+)"/g)].map(([, id]) =>
        Number(id),
      ),
    )
    return Math.max(0, ...layouts, ...this.deck.masters.map(({ id }) => id))
  }

  putBack(writer: PackageWriter): void {
    if (this.#needed.size) putBackParts(writer, this.parts, [...this.#needed])
  }
}
