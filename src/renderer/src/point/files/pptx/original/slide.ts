// One slide with what was changed on it: objects that nobody touched keep their XML letter for letter.
import {
  type Edit,
  edited,
  elementsIn,
  isSameRecord as isSame,
  parseXml,
  type Span,
  spansOf,
  type XmlElement,
} from '../../../../office'
import { plainText, type SlideData, type SlideElement } from '../../../model'
import { OBJECT_NAMES } from '../names'
import { narrationSeconds, narrationsOf } from '../read/clips'
import { all, attr, child, children, contentOf, num } from '../read/nodes'
import { identityOf } from '../read/objectProps'
import { areaFor } from '../slideSize'
import { EMU_PER_PX } from '../units'
import type { FileContext } from '../write/context'
import { fitted } from '../write/fitted'
import { NAMESPACES } from '../write/namespaces'
import { narratedTimingXml } from '../write/narration'
import { contextOf, groundXml, objectXml, speakerXml } from '../write/slide'
import { timingXml } from '../write/timing'
import { transitionXml } from '../write/transition'
import { copiedObject, type Origin } from './copies'
import type { PartsOfSlide } from './diagram'
import { changedTiming } from './effects'
import { lostIn, OTHER_EFFECTS } from './losses'
import { changesOf, objectEdits, type Scene } from './object'
import type { ReadSlide } from './record'
import { idleNodes } from './timing'
import { Unpatchable } from './unpatchable'

const FRAME = ['x', 'y', 'w', 'h']

export interface SlideNow {
  slide: SlideData
  /** With the ids that its elements had in the file. */
  record: SlideData
  number: number // counted from 1
  /** Where it is no slide but a master or a layout. */
  part?: string
}

export interface Surroundings extends PartsOfSlide {
  /** Where the element stands that a new one is a copy of. */
  originOf(element: string): Origin | undefined
  isGone(part: string): boolean
}

interface Element {
  record: SlideElement
  el: SlideElement
}

const PLACE = /<a:off x="(-?\d+)" y="(-?\d+)"\/><a:ext cx="(\d+)" cy="(\d+)"\/>/g

/** Objects that stand right in what the group stands in, in the measures that hold inside it. */
function insideGroup(xml: string, group: XmlElement): string {
  const own = child(group, 'grpSpPr', 'xfrm')
  if (!xml || !own) return xml
  if (['rot', 'flipH', 'flipV'].some(name => attr(own, name))) throw new Unpatchable('a turned group')
  const [off, ext, inOff, inExt] = ['off', 'ext', 'chOff', 'chExt'].map(name => child(own, name))
  const [sx, sy] = ['cx', 'cy'].map(side => (num(inExt, side) || 1) / (num(ext, side) || 1))
  const [x, y] = ['x', 'y'].map(side => [num(off, side) ?? 0, num(inOff, side) ?? 0])
  const placed = (at: string, [from, to]: number[], scale: number) =>
    Math.round((Number(at) - from) * scale + to)
  return xml.replace(
    PLACE,
    (_all, left, top, w, h) =>
      `<a:off x="${placed(left, x, sx)}" y="${placed(top, y, sy)}"/>` +
      `<a:ext cx="${Math.round(w * sx)}" cy="${Math.round(h * sy)}"/>`,
  )
}

/** Fails with `Unpatchable` where the slide is to be written anew. */
export class SlidePatch {
  /** What the writer does not know of objects that it wrote anew. */
  readonly lost = new Set<string>()
  private readonly root: XmlElement
  private readonly tree: XmlElement
  private readonly spans: ReadonlyMap<XmlElement, Span>
  private readonly scene: Scene
  private readonly edits: Edit[] = []
  private readonly elements: ReadonlyMap<string, Element>
  private readonly shapeIds = new Map<string, string>()
  private lastId: number
  private speaker?: string // the object of a narration that is new here
  /** Pieces of an object that has become several: their effects are their own. */
  private readonly divided = new Set<string>()
  /** Those that stand above or below their group by now, with others between. */
  private readonly freed: ReadonlySet<string> = new Set()

  constructor(
    private readonly file: FileContext,
    private readonly source: string,
    private readonly known: ReadSlide,
    private readonly now: SlideNow,
    private readonly around: Surroundings,
  ) {
    const { slide, record, number, part } = now
    this.root = parseXml(source)
    const tree = child(this.root, 'cSld', 'spTree')
    const isUsual = Object.entries(NAMESPACES).every(([name, value]) => this.root.attributes[name] === value)
    if (!tree || !isUsual) throw new Unpatchable('another kind of slide')
    this.tree = tree
    this.spans = spansOf(source, this.root)
    const context = contextOf(file, slide, number, part)
    this.scene = { context, source, spans: this.spans, frames: known.frames, parts: around }
    this.elements = new Map(record.els.map((el, i) => [el.id, { record: el, el: slide.els[i] }]))
    this.lastId = Math.max(1, ...all(tree, 'cNvPr').map(one => num(one, 'id') ?? 0))
    this.freed = this.outsideGroups()
    for (const id of this.freed) this.divided.add(id)
  }

  xml(): string {
    this.objects()
    this.narration()
    this.order()
    this.ground()
    this.motion()
    this.flags()
    this.links()
    return edited(this.source, this.edits)
  }

  private replace(one: XmlElement, xml: string): void {
    const { start, end } = this.spans.get(one)!
    this.edits.push({ start, end, xml })
  }

  private insert(at: number, xml: string): void {
    this.edits.push({ start: at, end: at, xml })
  }

  private pathOf(place: string): XmlElement[] {
    const path = [this.tree]
    for (const step of place.split('/').slice(1)) {
      const next = elementsIn(path.at(-1)!)[Number(step)]
      if (!next) throw new Unpatchable('another place')
      path.push(next)
    }
    return path
  }

  /** The object or the group that holds the element, right on the slide. */
  private unitOf(id: string): XmlElement | undefined {
    const place = this.freed.has(id) ? undefined : this.known.places[id]
    return place ? this.pathOf(place)[1] : undefined
  }

  /** A group stays where most of it stands together. */
  private outsideGroups(): Set<string> {
    const runs: { unit: XmlElement; ids: string[] }[] = []
    for (const id of this.elements.keys()) {
      const unit = this.unitOf(id)
      if (unit && unit === runs.at(-1)?.unit) runs.at(-1)!.ids.push(id)
      else if (unit) runs.push({ unit, ids: [id] })
    }
    const longest = new Map<XmlElement, string[]>()
    for (const { unit, ids } of runs)
      if (ids.length > (longest.get(unit)?.length ?? 0)) longest.set(unit, ids)
    return new Set(runs.flatMap(({ unit, ids }) => (longest.get(unit) === ids ? [] : ids)))
  }

  /** `role` is the place in its layout that it had. */
  private written(el: SlideElement, id = ++this.lastId, role?: string): string {
    this.shapeIds.set(el.id, String(id))
    const name = el.name ?? `${OBJECT_NAMES[el.kind]} ${id - 1}`
    const placeholder = role ? (el.field ?? el.ph) : this.newField(el)
    const xml = objectXml(this.scene.context, el, { id, name, placeholder: placeholder || undefined })
    return fitted(role ? xml.replace(/<p:ph\b[^>]*\/>/, role) : xml, this.file.fit)
  }

  /** A slide has one placeholder of each kind. */
  private newField({ id, field }: SlideElement): SlideElement['field'] {
    const first = [...this.elements.values()].find(({ el }) => el.field === field)
    return first?.el.id === id ? field : undefined
  }

  private added({ record, el }: Element): string {
    const origin = el.from && this.around.originOf(el.from)
    const copied = origin && copiedObject(this.scene, origin, { record, el }, this.lastId + 1)
    if (!copied) return this.written(el)
    this.shapeIds.set(el.id, String(++this.lastId))
    return copied
  }

  private objects(): void {
    const byPlace = new Map<string, SlideElement[]>()
    for (const el of this.movedGroups()) {
      const place = this.known.places[el.id]
      if (!place) throw new Unpatchable('no place')
      byPlace.set(place, [...(byPlace.get(place) ?? []), el])
    }
    for (const [place, els] of byPlace) this.object(this.pathOf(place), els)
  }

  /** Where all of a group was moved together, the group is. Gives what was read, in its new place. */
  private movedGroups(): SlideElement[] {
    const { els } = this.known.slide
    const groups = new Map<XmlElement | undefined, SlideElement[]>()
    for (const el of els) {
      const unit = this.unitOf(el.id)
      if (unit?.local === 'grpSp') groups.set(unit, [...(groups.get(unit) ?? []), el])
    }
    const moved = new Map<string, SlideElement>()
    for (const [unit, members] of groups) {
      const shifts = members.map(el => {
        const now = this.elements.get(el.id)?.record
        return now && { x: now.x - el.x, y: now.y - el.y }
      })
      const [shift] = shifts
      const off = child(unit, 'grpSpPr', 'xfrm', 'off')
      const isNear = (a: number, b = Number.NaN) => Math.abs(a - b) < 0.01
      const isTogether = shift && shifts.every(one => isNear(shift.x, one?.x) && isNear(shift.y, one?.y))
      if (!off || !isTogether || !(shift.x || shift.y)) continue
      const { sx, sy } = this.file.fit?.mapping ?? { sx: 1 / EMU_PER_PX, sy: 1 / EMU_PER_PX }
      const place = { x: (num(off, 'x') ?? 0) + shift.x / sx, y: (num(off, 'y') ?? 0) + shift.y / sy }
      this.replace(off, `<a:off x="${Math.round(place.x)}" y="${Math.round(place.y)}"/>`)
      for (const el of members) {
        const { x, y } = this.elements.get(el.id)!.record
        moved.set(el.id, { ...el, x, y })
      }
    }
    return els.map(el => moved.get(el.id) ?? el)
  }

  /** `els` is what the reader made of it. */
  private object(path: readonly XmlElement[], els: readonly SlideElement[]): void {
    const object = path.at(-1)!
    const [identity] = contentOf({ ...this.tree, children: [object] }).map(identityOf)
    const there = els.flatMap(({ id }) => (this.freed.has(id) ? [] : (this.elements.get(id) ?? [])))
    for (const { el } of there) this.shapeIds.set(el.id, attr(identity, 'id') ?? '')
    const edits = there.length === els.length ? this.objectEdits(path, els, there) : undefined
    if (edits) {
      this.edits.push(...edits)
      return
    }
    // What moved the object moves its first piece. The others have effects of their own.
    for (const { el } of there.slice(1)) this.divided.add(el.id)
    const { start, end } = this.spans.get(object)!
    const [role] = /<p:ph\b[^>]*\/>/.exec(this.source.slice(start, end)) ?? []
    const written = there
      .map(({ el }, i) => this.written(el, i ? undefined : num(identity, 'id'), i ? undefined : role))
      .join('')
    const xml = path.slice(1, -1).reduce(insideGroup, written)
    if (there.length) for (const name of lostIn(this.source.slice(start, end), xml)) this.lost.add(name)
    this.replace(object, xml)
  }

  /** Where all of it was moved together, or one piece of it was changed otherwise. */
  private objectEdits(
    path: readonly XmlElement[],
    els: readonly SlideElement[],
    there: readonly Element[],
  ): Edit[] | undefined {
    const changes = there.map(({ record }, i) => changesOf(els[i], record))
    const changed = changes.findIndex(fields => fields.length)
    if (changed < 0) return []
    const by = (now: number, then: number) => (now - then).toFixed(2)
    const shifts = new Set(
      there.map(({ record }, i) => `${by(record.x, els[i].x)} ${by(record.y, els[i].y)}`),
    )
    const isShift = shifts.size === 1 && changes.flat().every(field => field === 'x' || field === 'y')
    const isOne = changes.every((fields, i) => i === changed || !fields.length)
    const isFramed = els.length > 1 && changes[changed].some(field => FRAME.includes(field))
    if (!isShift && (!isOne || isFramed)) return undefined
    const at = isShift ? 0 : changed
    const words = plainText(els[at].text)
    const nth = els.slice(0, at).filter(({ text }) => text && plainText(text) === words).length
    const { record, el } = there[at]
    return objectEdits(this.scene, path, { was: els[at], is: record, el, fields: changes[changed], nth })
  }

  /** New ones stand right above those that they follow; what is invisible here keeps its place. */
  private order(): void {
    const units: XmlElement[] = []
    const above = new Map<XmlElement | undefined, string>()
    for (const element of this.elements.values()) {
      const unit = this.unitOf(element.record.id)
      const last = units.at(-1)
      if (!unit) above.set(last, (above.get(last) ?? '') + this.added(element))
      else if (unit !== last) units.push(unit)
    }
    const inUnit = (els: readonly SlideElement[], unit: XmlElement) =>
      els.flatMap(({ id }) => (this.elements.has(id) && this.unitOf(id) === unit ? id : [])).join()
    const { known, now } = this
    if (units.some(unit => inUnit(known.slide.els, unit) !== inUnit(now.record.els, unit)))
      throw new Unpatchable('another order inside a group')

    const inFile = units.toSorted((a, b) => this.spans.get(a)!.start - this.spans.get(b)!.start)
    const inner = [...this.edits]
    for (const [i, unit] of inFile.entries()) {
      const extra = above.get(units[i])
      if (unit === units[i] && !extra) continue
      const { start, end } = this.spans.get(units[i])!
      const own = inner.filter(edit => edit.start >= start && edit.start < end)
      this.replace(unit, edited(this.source.slice(0, end), own).slice(start) + (extra ?? ''))
    }
    const lowest = above.get(undefined)
    const head = child(this.tree, 'grpSpPr')
    if (lowest && head) this.insert(this.spans.get(head)!.end, lowest)
  }

  private ground(): void {
    const { known, now, root } = this
    const groundOf = ({ bg, backdrop }: SlideData) => [bg, backdrop]
    if (isSame(groundOf(known.slide), groundOf(now.record))) return
    const xml = groundXml(this.scene.context, now.slide)
    const bg = child(root, 'cSld', 'bg')
    if (bg) this.replace(bg, xml)
    else this.insert(this.spans.get(child(root, 'cSld')!)!.from, xml)
  }

  private narration(): void {
    const { known, now, tree } = this
    if (isSame(known.slide.narration, now.record.narration)) return
    const narrations = narrationsOf(this.root)
    const before = all(tree, 'pic').find(one => narrationSeconds(one, { narrations }) !== undefined)
    if (before && known.slide.narration) this.replace(before, '')
    const { narration } = now.slide
    const xml = narration && speakerXml(this.scene.context, narration, ++this.lastId)
    if (!xml) return
    this.speaker = String(this.lastId)
    const end = this.spans.get(child(tree, 'extLst')!)?.start ?? this.spans.get(tree)!.to
    this.insert(end, fitted(xml, this.file.fit))
  }

  /** Alternate content may hold it. */
  private holderOf(name: string): XmlElement | undefined {
    const { root } = this
    return children(root).find(one => contentOf({ ...root, children: [one] })[0]?.local === name)
  }

  private setHolder(name: 'transition' | 'timing', xml: string): void {
    const holder = this.holderOf(name)
    const transition = name === 'timing' ? this.holderOf('transition') : undefined
    const before = transition ?? this.holderOf('clrMapOvr') ?? this.holderOf('cSld')!
    if (holder) this.replace(holder, xml)
    else this.insert(this.spans.get(before)!.end, xml)
  }

  private motion(): void {
    const { known, now, root, tree } = this
    const { transition } = now.slide
    if (!isSame(known.slide.transition, now.record.transition))
      this.setHolder('transition', transition ? transitionXml(this.scene.context, transition) : '')

    const isKnown = (id?: string) => !id || this.elements.has(id)
    const played = (known.slide.anims ?? []).filter(({ el, trigger }) => isKnown(el) && isKnown(trigger))
    const hasOwn = (now.slide.anims ?? []).some(({ el }) => this.divided.has(el))
    const idsIn = (xml: XmlElement) => new Set(all(xml, 'cNvPr').map(one => attr(one, 'id') ?? ''))
    const [before, left] = [idsIn(tree), idsIn(parseXml(edited(this.source, this.edits)))]
    const isGone = (shape: string) => before.has(shape) && !left.has(shape)
    if (hasOwn || this.speaker || !isSame(played, now.record.anims ?? [])) this.effects(isGone)
    else
      for (const timing of all(root, 'timing'))
        for (const one of idleNodes(timing, isGone)) this.replace(one, '')
  }

  private effects(isGone: (shape: string) => boolean): void {
    const { known, now, shapeIds, divided, source, spans, speaker } = this
    const size = areaFor(this.file)
    const timing = this.holderOf('timing')
    if (timing?.local !== 'timing') {
      const xml = speaker
        ? narratedTimingXml(now.slide, shapeIds, size, speaker)
        : timingXml(now.slide, shapeIds, size)
      this.setHolder('timing', xml)
      return
    }
    const elsByShape = new Map<string, string[]>()
    for (const { id } of known.slide.els) {
      for (const object of this.pathOf(known.places[id] ?? '').slice(1)) {
        const shape = attr(identityOf(object), 'id') ?? ''
        elsByShape.set(shape, [id, ...(elsByShape.get(shape) ?? [])])
      }
    }
    const { xml, isPoorer } = changedTiming(timing, {
      ...{ source, spans, shapeIds, divided, size, elsByShape, speaker },
      ...{ before: known.slide.anims ?? [], slide: now.slide, now: now.record.anims ?? [] },
      isThere: shape => !isGone(shape),
    })
    this.setHolder('timing', xml)
    if (isPoorer) this.lost.add(OTHER_EFFECTS)
  }

  private flags(): void {
    const { known, now, root } = this
    const flagsOf = ({ hidden, hideMaster }: SlideData) => [!!hidden, !!hideMaster]
    if (isSame(flagsOf(known.slide), flagsOf(now.record))) return
    const { start, from } = this.spans.get(root)!
    const head = this.source.slice(start, from).replace(/ (show|showMasterSp)="[^"]*"/g, '')
    const flags = (now.slide.hidden ? ' show="0"' : '') + (now.slide.hideMaster ? ' showMasterSp="0"' : '')
    this.edits.push({ start, end: from, xml: head.replace(/>$/, `${flags}>`) })
  }

  /** Those to slides that were deleted go. */
  private links(): void {
    const { related, isGone } = this.around
    for (const name of ['hlinkClick', 'hlinkMouseOver'])
      for (const link of all(this.root, name))
        if (isGone(related.get(attr(link, 'r:id') ?? '')?.target ?? '')) this.replace(link, '')
  }
}
