// One slide with what was changed on it: objects that nobody touched keep their XML letter for letter.
import {
  type Edit,
  edited,
  elementsIn,
  isSameRecord as isSame,
  parseXml,
  spansOf,
  type XmlElement,
} from '../../../../office'
import { plainText, type SlideData, type SlideElement, STAGE_H } from '../../../model'
import { all, attr, child, children, contentOf, num } from '../read/nodes'
import { identityOf } from '../read/objectProps'
import type { FileContext } from '../write/context'
import { fitted } from '../write/fitted'
import { NAMESPACES } from '../write/namespaces'
import { contextOf, groundXml, objectXml } from '../write/slide'
import { timingXml } from '../write/timing'
import { transitionXml } from '../write/transition'
import { copiedObject, type Origin } from './copies'
import type { PartsOfSlide } from './diagram'
import { lostIn } from './losses'
import { changesOf, objectEdits } from './object'
import type { ReadSlide } from './record'
import { idleNodes } from './timing'
import { Unpatchable } from './unpatchable'

const PLACE = ['x', 'y', 'w', 'h']

/** `is` is the record of `slide` with the ids that its elements had in the file. */
export function patchedSlide(
  file: FileContext,
  source: string,
  { slide: was, places, frames }: ReadSlide,
  slide: SlideData,
  number: number,
  is: SlideData,
  parts: PartsOfSlide & { originOf(element: string): Origin | undefined },
  isGone: (part: string) => boolean,
): { xml: string; lost: string[] } {
  if (!isSame(was.narration, is.narration)) throw new Unpatchable('narration')
  const root = parseXml(source)
  const tree = child(root, 'cSld', 'spTree')
  if (!tree) throw new Unpatchable('no tree')
  for (const [name, value] of Object.entries(NAMESPACES))
    if (root.attributes[name] !== value) throw new Unpatchable('other namespaces')
  const spans = spansOf(source, root)
  const context = contextOf(file, slide, number)
  const scene = { context, source, spans, frames, parts }
  const edits: Edit[] = []
  const lost = new Set<string>()
  const xmlOf = (one: XmlElement) => source.slice(spans.get(one)!.start, spans.get(one)!.end)
  const replace = (one: XmlElement, xml: string) => {
    const { start, end } = spans.get(one)!
    edits.push({ start, end, xml })
  }
  const pathOf = (place: string): XmlElement[] => {
    const path = [tree]
    for (const i of place.split('/').slice(1)) {
      const next = elementsIn(path.at(-1)!)[Number(i)]
      if (!next) throw new Unpatchable('another place')
      path.push(next)
    }
    return path
  }
  const unitOf = (id: string) => places[id] && pathOf(places[id])[1]

  let free = Math.max(1, ...all(tree, 'cNvPr').map(one => num(one, 'id') ?? 0))
  const shapeIds = new Map<string, string>()
  const deckIds = new Map(is.els.map(({ id }, i) => [id, slide.els[i].id]))
  const now = new Map(is.els.map((el, i) => [el.id, { record: el, el: slide.els[i] }]))
  const write = (el: SlideElement, id = ++free): string => {
    shapeIds.set(el.id, String(id))
    return fitted(objectXml(context, el, { id, name: el.name ?? `${el.kind} ${id}` }), file.fit)
  }

  const added = (record: SlideElement, el: SlideElement): string => {
    const origin = el.from && parts.originOf(el.from)
    const copied = origin && copiedObject(scene, origin, { record, el }, free + 1)
    if (!copied) return write(el)
    shapeIds.set(el.id, String(++free))
    return copied
  }

  let isDivided = false
  const byPlace = new Map<string, SlideElement[]>()
  for (const el of was.els) byPlace.set(places[el.id], [...(byPlace.get(places[el.id]) ?? []), el])
  for (const [place, els] of byPlace) {
    if (!place) throw new Unpatchable('no place')
    const path = pathOf(place)
    const object = path.at(-1)!
    const [identity] = contentOf({ ...tree, children: [object] }).map(identityOf)
    for (const { id } of els) shapeIds.set(deckIds.get(id) ?? '', attr(identity, 'id') ?? '')
    const there = els.flatMap(({ id }) => now.get(id) ?? [])
    const changes = there.map(({ record }, i) => changesOf(els[i], record))
    const changed = changes.findIndex(fields => fields.length)
    if (there.length === els.length && changed < 0) continue
    const shifts = new Set(there.map(({ record }, i) => `${record.x - els[i].x} ${record.y - els[i].y}`))
    const isShift = shifts.size === 1 && changes.flat().every(field => field === 'x' || field === 'y')
    const isOne = changes.every((fields, i) => i === changed || !fields.length)
    if (there.length === els.length && (isShift || isOne)) {
      const fields = changes[changed]
      const isFrame = fields.some(field => PLACE.includes(field))
      const { record, el } = there[isShift ? 0 : changed]
      const at = isShift ? 0 : changed
      const words = plainText(els[at].text)
      const nth = els.slice(0, at).filter(({ text }) => text && plainText(text) === words).length
      const change = { was: els[at], is: record, el, fields, nth }
      const own = els.length === 1 || isShift || !isFrame ? objectEdits(scene, path, change) : undefined
      if (own) {
        edits.push(...own)
        continue
      }
    }
    // What moved the object moves its first piece. The others have effects of their own.
    isDivided ||= there.slice(1).some(({ record }) => is.anims?.some(anim => anim.el === record.id))
    const xml = there.map(({ el }, i) => write(el, i ? undefined : num(identity, 'id'))).join('')
    if (there.length) for (const one of lostIn(xmlOf(object), xml)) lost.add(one)
    replace(object, xml)
  }

  // New ones stand right above those that they follow.
  const units: XmlElement[] = []
  const above = new Map<XmlElement | undefined, string>()
  for (const [i, { id }] of is.els.entries()) {
    const unit = unitOf(id)
    if (!unit) above.set(units.at(-1), (above.get(units.at(-1)) ?? '') + added(is.els[i], slide.els[i]))
    else if (unit !== units.at(-1)) units.push(unit)
  }
  if (new Set(units).size < units.length) throw new Unpatchable('a group taken apart')
  const inUnit = (els: readonly SlideElement[], unit: XmlElement) =>
    els.flatMap(({ id }) => (now.has(id) && unitOf(id) === unit ? id : [])).join()
  if (units.some(unit => inUnit(was.els, unit) !== inUnit(is.els, unit)))
    throw new Unpatchable('another order inside a group')
  const inFile = units.toSorted((a, b) => spans.get(a)!.start - spans.get(b)!.start)
  const inner = [...edits]
  for (const [i, unit] of inFile.entries()) {
    const { start, end } = spans.get(units[i])!
    const extra = above.get(units[i])
    if (unit === units[i] && !extra) continue
    const own = inner.filter(edit => edit.start >= start && edit.end <= end)
    const xml = edited(source.slice(0, end), own).slice(start)
    replace(unit, xml + (extra ?? ''))
  }
  const ground = above.get(undefined)
  const head = child(tree, 'grpSpPr')
  if (ground && head) edits.push({ start: spans.get(head)!.end, end: spans.get(head)!.end, xml: ground })

  // What surrounds the objects.
  const holders = children(root)
  const holderOf = (name: string) =>
    holders.find(one => contentOf({ ...root, children: [one] })[0]?.local === name)
  const setHolder = (name: string, xml: string) => {
    const holder = holderOf(name)
    const before = (name === 'timing' && holderOf('transition')) || holderOf('clrMapOvr') || holderOf('cSld')!
    if (holder) replace(holder, xml)
    else edits.push({ start: spans.get(before)!.end, end: spans.get(before)!.end, xml })
  }
  if (!isSame([was.bg, was.backdrop], [is.bg, is.backdrop])) {
    const [bg, start] = [child(root, 'cSld', 'bg'), spans.get(child(root, 'cSld')!)!.from]
    if (bg) replace(bg, groundXml(context, slide))
    else edits.push({ start, end: start, xml: groundXml(context, slide) })
  }
  if (!isSame(was.transition, is.transition))
    setHolder('transition', slide.transition ? transitionXml(context, slide.transition) : '')
  const idsIn = (xml: XmlElement) => new Set(all(xml, 'cNvPr').map(one => attr(one, 'id') ?? ''))
  const [before, stay] = [idsIn(tree), idsIn(parseXml(edited(source, edits)))]
  const played = (was.anims ?? []).filter(({ el, trigger }) => now.has(el) && (!trigger || now.has(trigger)))
  if (isDivided || !isSame(played, is.anims ?? []))
    setHolder('timing', timingXml(slide, shapeIds, { w: file.stageW, h: STAGE_H }))
  else
    for (const timing of all(root, 'timing'))
      for (const one of idleNodes(timing, id => before.has(id) && !stay.has(id))) replace(one, '')
  const flags = { show: slide.hidden && '0', showMasterSp: slide.hideMaster && '0' }
  if (!!was.hidden !== !!is.hidden || !!was.hideMaster !== !!is.hideMaster) {
    const { start, from } = spans.get(root)!
    const own = Object.entries(flags).flatMap(([name, value]) => (value ? ` ${name}="${value}"` : []))
    const xml = source.slice(start, from).replace(/ (show|showMasterSp)="[^"]*"/g, '')
    edits.push({ start, end: from, xml: xml.replace(/>$/, `${own.join('')}>`) })
  }
  for (const name of ['hlinkClick', 'hlinkMouseOver'])
    for (const link of all(root, name))
      if (isGone(parts.related.get(attr(link, 'r:id') ?? '')?.target ?? '')) replace(link, '')
  return { xml: edited(source, edits), lost: [...lost] }
}
