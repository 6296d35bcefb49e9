// What the deck takes along of its file.

import {
  type Carried,
  edited,
  gatherParts,
  gatherWhole,
  isSameRecord,
  linksCut,
  noParts,
  PACKAGE_ROOT,
  partsBelow,
  readRelationships,
  spansOf,
  type XmlElement,
} from '../../../../office'
import type { DeckData } from '../../../model'
import type { CarriedDeck, CarriedLayout, CarriedObject } from '../carried'
import { all, attr, child, children, first, num, prefixed } from './nodes'
import { LOSSES, type Part, type Source } from './source'

const MAIN = 'ppt/presentation.xml'
const FOLDER = 'carried/'
/** Relationships to what no longer holds or may do harm. */
const NOT_KEPT = ['origin', 'vbaProject']
const LARGE = 2 ** 16 // bytes of a part that is not to be stored twice

/** As it was called before a file of ours took it in. */
const nameBefore = (part: string) => (part.startsWith(FOLDER) ? part.slice(FOLDER.length) : part)

export class Carrying {
  readonly #prefix = crypto.randomUUID().slice(0, 8) // a slide may come into the deck of another file
  readonly #deck: CarriedDeck = { objects: {}, layouts: {}, masters: [], colors: {} }
  readonly #roots = new Set<string>()
  #damaged: { presentation: Part; slides: readonly XmlElement[] } | undefined

  constructor(private readonly isOwn: boolean) {}

  /** This program writes such parts anew. */
  isMade(part: string): boolean {
    return this.isOwn && !part.startsWith(FOLDER)
  }

  /** Gives the name by which the element has it. */
  keep({ part, picture, ...object }: CarriedObject): string | undefined {
    if (this.isMade(part)) return undefined
    const name = `${this.#prefix}-${Object.keys(this.#deck.objects).length}`
    this.#roots.add(part)
    this.#deck.objects[name] = { ...object, part: nameBefore(part) }
    if (picture) {
      this.#roots.add(picture)
      this.#deck.objects[name].picture = nameBefore(picture)
    }
    return name
  }

  /** Gives the name by which slides have it. Its master comes along with all of its layouts. */
  keepLayout(part: string, layout: Omit<CarriedLayout, 'part'>): string {
    const name = `${this.#prefix}-l${Object.keys(this.#deck.layouts).length}`
    this.#deck.layouts[name] = { part: nameBefore(part), ...layout }
    return name
  }

  keepMasters({ root, related }: Part, design: Pick<CarriedDeck, 'size' | 'colors' | 'fonts'>): void {
    Object.assign(this.#deck, design)
    for (const layout of Object.values(this.#deck.layouts))
      if (isSameRecord(layout.colors ?? {}, design.colors)) delete layout.colors
    for (const entry of children(child(root, 'sldMasterIdLst'), 'sldMasterId')) {
      const part = related.get(prefixed(entry, 'id') ?? '')?.target
      if (!part || this.isMade(part)) continue
      this.#roots.add(part)
      this.#deck.masters.push({ part: nameBefore(part), id: num(entry, 'id') ?? 0 })
    }
  }

  /** Slides in the presentation's list that no program can read: with them, others would refuse the whole file. */
  leaveOut(presentation: Part, slides: readonly XmlElement[]): void {
    if (slides.length) this.#damaged = { presentation, slides }
  }

  finish(source: Source, { slides }: DeckData): Carried | undefined {
    if (!this.#roots.size) return undefined
    const { archive } = source
    const roots = [...this.#roots]
    const original = !this.isOwn && this.#wholeFile(source, slides)
    const gathered = original
      ? { parts: noParts(), cut: linksCut(archive, roots) }
      : gatherParts(archive, roots)
    if (!gathered) return void source.losses.add('design')
    if (gathered.cut.length) source.losses.add('linked')
    return { parts: gathered.parts, anchors: this.#deck, ...(original && { original }) }
  }

  /** Without what the deck holds itself. Masters need their pictures also when the deck has lost them. */
  #wholeFile(source: Source, slides: DeckData['slides']): Uint8Array | null {
    const { archive } = source
    const related = [...readRelationships(archive, PACKAGE_ROOT).values()]
    if (!related.some(({ target }) => target === MAIN)) return null
    const addresses = slides.flatMap(({ els, backdrop }) => [
      backdrop,
      ...els.flatMap(el => [el.src, el.poster]),
    ])
    const inDeck = source.heldBy(new Set(addresses))
    const needed = new Set(partsBelow(archive, [...this.#roots]))
    const held = inDeck.filter(name => archive.sizeOf(name) > LARGE && !needed.has(name))
    const { presentation, slides: damaged = [] } = this.#damaged ?? {}
    const parts = damaged.map(entry => presentation!.related.get(prefixed(entry, 'id') ?? '')?.target ?? '')
    const changed = new Map(
      presentation && [[MAIN, withoutSlides(archive.text(MAIN)!, presentation, damaged)]],
    )
    const lost = damaged.length ? [LOSSES.damagedSlides] : []
    return gatherWhole(archive, { kinds: NOT_KEPT, parts, lost, held, changed })
  }
}

/** Also in its sections and custom shows. */
function withoutSlides(xml: string, { root }: Part, slides: readonly XmlElement[]): string {
  const [ids, links] = [attr, prefixed].map(read => new Set(slides.map(one => read(one, 'id'))))
  const spans = spansOf(xml, root!)
  const named = [
    ...slides,
    ...all(first(root, 'sectionLst'), 'sldId').filter(one => ids.has(attr(one, 'id'))),
    ...all(child(root, 'custShowLst'), 'sld').filter(one => links.has(prefixed(one, 'id'))),
  ]
  return edited(
    xml,
    named.map(one => ({ ...spans.get(one)!, xml: '' })),
  )
}
