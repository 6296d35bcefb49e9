// The masters and layouts of the file that came, with what was changed of their artwork in the Slide Master. They are changed
// as its slides are: objects that nobody touched keep their XML.
import {
  type Archive,
  isSameRecord,
  PackageWriter,
  readRelationships,
  tag,
  withTexts,
  withWritten,
} from '../../../../office'
import {
  type FileBacking,
  holdsDesign,
  isArtworkChanged,
  mappedBackings,
  type SlideData,
  type SlideElement,
  sizedDesign,
} from '../../../model'
import type { CarriedDeck } from '../carried'
import { type ReadArtwork, readArtwork } from '../read'
import type { FileContext } from '../write/context'
import { isAlike } from './check'
import { lostIn } from './losses'
import { isNoLongerNamed } from './named'
import { changesOf } from './object'
import { MAIN } from './presentation'
import { homed, type ReadSlide } from './record'
import { SlidePatch } from './slide'
import { Unpatchable } from './unpatchable'

interface Layer {
  part: string
  /** A layout that shows it, by the name that slides have for it, and its part. */
  fileLayout: string
  layout: string
  /** As the file had it, as it is now, and as it goes to the writer. */
  came: SlideElement[]
  now: SlideElement[]
  drawn: SlideElement[]
}

type Signed = (address: string) => string
type Design = { masters: FileBacking[]; layouts: FileBacking[] }

const asSlide = (els: SlideElement[]): SlideData => ({ id: '', layout: 'blank', els })

function partOf(archive: Archive, { layouts }: CarriedDeck, layout = ''): string {
  const part = Object.hasOwn(layouts, layout) ? layouts[layout].part : ''
  return archive.has(`carried/${part}`) ? `carried/${part}` : part
}

const related = (archive: Archive, part: string, kind: string): string[] =>
  [...readRelationships(archive, part).values()].flatMap(one => (one.kind === kind ? one.target : []))

function changedLayers(
  archive: Archive,
  anchors: CarriedDeck,
  { deck, plain = deck }: FileContext,
  signed: Signed,
): Layer[] {
  const { design, look } = plain
  if (!design || !isArtworkChanged(design) || !holdsDesign(plain)) return []
  const came = sizedDesign({ masters: design.masters, layouts: design.layouts }, look)
  const [now, drawn] = [sizedDesign(design, look), sizedDesign(deck.design!, look)]
  const masterOf = (part: string) => related(archive, part, 'slideMaster')[0] ?? ''
  const isSame = (one: SlideElement[], other: SlideElement[]) =>
    isSameRecord(homed(asSlide(one), signed), homed(asSlide(other), signed))
  return (['masters', 'layouts'] as const).flatMap(kind =>
    came[kind].flatMap((layer: FileBacking, i): Layer[] => {
      const els = (of: Design) => of[kind][i].els
      if (isSame(layer.els, els(now))) return []
      const fileLayout =
        kind === 'layouts' ? layer.id : (came.layouts.find(({ master }) => master === layer.id)?.id ?? '')
      const layout = partOf(archive, anchors, fileLayout)
      const part = kind === 'layouts' ? layout : masterOf(layout)
      return archive.has(part)
        ? [{ part, fileLayout, layout, came: layer.els, now: els(now), drawn: els(drawn) }]
        : []
    }),
  )
}

/** An element by itself, whatever it is called in its layer. */
function lookOf(el: SlideElement, signed: Signed): Partial<SlideElement> {
  const [{ id: _id, name: _name, carried: _carried, ...look }] = homed(asSlide([el]), signed).els
  return look
}

/**
 * Layouts that no slide has are out of reach in the Slide Master. Where they repeat artwork that was changed, such as a logo,
 * it changes there too, unless some slide still shows it as it was.
 */
function unseenLayers(
  archive: Archive,
  anchors: CarriedDeck,
  { deck, plain = deck }: FileContext,
  changed: readonly Layer[],
  signed: Signed,
): Layer[] {
  const shown = new Set(plain.slides.map(({ fileLayout }) => partOf(archive, anchors, fileLayout)))
  const behind = mappedBackings(sizedDesign(plain.design!, plain.look))
  const standing = [...behind].flatMap(([layout, { els }]) =>
    shown.has(partOf(archive, anchors, layout)) ? els.map(el => lookOf(el, signed)) : [],
  )
  const changes = changed.flatMap(({ came, now, drawn }) =>
    came.flatMap(el => {
      const was = lookOf(el, signed)
      const at = now.findIndex(({ id }) => id === el.id)
      return standing.some(look => isSameRecord(look, was)) ? [] : { was, now: now[at], drawn: drawn[at] }
    }),
  )
  if (!changes.length) return []
  const known = new Set([...shown, ...changed.map(({ part }) => part)])
  const masters = new Set(changed.flatMap(({ layout }) => related(archive, layout, 'slideMaster')))
  const parts = [...masters].flatMap(master =>
    related(archive, master, 'slideLayout').filter(part => archive.has(part) && !known.has(part)),
  )
  const read = readArtwork(withMain(archive, anchors), new Map(parts.map(part => [part, part])))
  return parts.flatMap((part): Layer[] => {
    const came = read.get(part)!.els
    const found = came.map(el => {
      const look = lookOf(el, signed)
      return changes.find(({ was }) => isSameRecord(was, look))
    })
    if (!found.some(Boolean)) return []
    const changedAs = (as: 'now' | 'drawn') =>
      came.flatMap((el, i): SlideElement[] => {
        const change = found[i]
        if (!change) return [el]
        return change[as] ? [{ ...change[as], id: el.id, name: el.name, carried: el.carried }] : []
      })
    const [{ fileLayout }] = changed
    return [{ part, fileLayout, layout: part, came, now: changedAs('now'), drawn: changedAs('drawn') }]
  })
}

/** Of a part that cannot be changed at all. */
const CHANGES = 'تعديلات الشريحة الرئيسية'

/** The layer as it was read, and as it is to be. `isAnew`: objects on it that hold anything changed are written anew. */
function recordsOf({ part, came, now }: Layer, read: ReadArtwork, signed: Signed, isAnew: boolean) {
  const isKnown = read.els.length === came.length
  const [before, after] = [came, now].map(els => homed(asSlide(els), signed).els)
  const els = homed(asSlide(read.els), signed).els.map((el, i) => ({
    ...el,
    id: isKnown ? came[i].id : el.id,
  }))
  const of = <T>(notes: ReadonlyMap<string, T>): Record<string, T> =>
    Object.fromEntries(
      els.flatMap(({ id }, i) => {
        const noted = notes.get(read.els[i].id)
        return noted === undefined ? [] : [[id, noted]]
      }),
    )
  const known: ReadSlide = { part, slide: asSlide(els), places: of(read.places), frames: of(read.frames) }
  const unitOf = (id: string) => known.places[id]?.split('/')[1]
  const isSame = ({ id }: SlideElement, i: number) =>
    isSameRecord(
      before[i],
      after.find(el => el.id === id),
    )
  const changedUnits = new Set(before.flatMap((el, i) => (isSame(el, i) ? [] : [unitOf(el.id)])))
  const record = after.map((el): SlideElement => {
    const at = before.findIndex(({ id }) => id === el.id)
    if (!isKnown || (isAnew && changedUnits.has(unitOf(el.id)))) return { ...el, id: `new ${el.id}` }
    const changes = changesOf(before[at], el).map(field => [field, el[field as keyof SlideElement]])
    return { ...els[at], ...Object.fromEntries(changes) }
  })
  return { known, record }
}

export interface WithArtwork {
  archive: Archive
  /** Arabic names of what the changes took from it. */
  lost: string[]
}

/** For the reader, which begins there. Some decks keep the masters of their file alone. */
function withMain(archive: Archive, { size }: CarriedDeck): Archive {
  const now = tag('p:sldSz', { ...size })
  const main = archive.text(MAIN)?.replace(/<p:sldSz\b[^>]*>/, now) ?? tag('p:presentation', {}, now)
  return withTexts(archive, new Map([[MAIN, main]]))
}

/** `file` is the one being written, whose slides stand on these masters. */
export function withArtwork(
  archive: Archive,
  anchors: CarriedDeck,
  file: FileContext,
  signed: Signed,
): WithArtwork {
  const changed = changedLayers(archive, anchors, file, signed)
  if (!changed.length) return { archive, lost: [] }
  const layers = [...changed, ...unseenLayers(archive, anchors, file, changed, signed)]
  const asked = new Map(layers.map(({ part, layout }) => [part, layout]))
  const read = readArtwork(withMain(archive, anchors), asked)
  let time = 1
  while (archive.names.some(name => name.includes(`master${time}-`))) time++
  const prefix = `master${time}-`

  const write = (anew: ReadonlySet<string>): WithArtwork & { wrong: Set<string> } => {
    const writer = new PackageWriter(prefix)
    const context = { ...file, writer, prefix, media: new Map(), slideParts: file.slideParts ?? [] }
    const texts = new Map<string, string>()
    const lost = new Set<string>()
    const records = new Map<string, SlideElement[]>()
    const wrong = new Set<string>()
    for (const layer of layers) {
      const { part, fileLayout, drawn } = layer
      const source = archive.text(part)!
      const relationships = readRelationships(archive, part)
      const { known, record } = recordsOf(layer, read.get(part)!, signed, anew.has(part))
      const slide = { ...asSlide(drawn.map((el, i) => ({ ...el, id: record[i].id }))), fileLayout }
      records.set(part, record)
      try {
        const now = { slide, record: asSlide(record), number: 1, part }
        const patch = new SlidePatch(context, source, known, now, {
          ...{ related: relationships, isGone: () => false, originOf: () => undefined },
          relatedTo: one => readRelationships(archive, one),
          textOf: one => texts.get(one) ?? archive.text(one),
          bytesOf: one => archive.bytes(one),
          change: (one, content) => {
            if (typeof content !== 'string') throw new Unpatchable('a workbook')
            texts.set(one, content)
          },
        })
        const xml = patch.xml()
        texts.set(part, xml)
        for (const one of [...patch.lost, ...(anew.has(part) ? lostIn(source, xml) : [])]) lost.add(one)
      } catch (error) {
        console.warn('[save presentation] artwork:', part, error)
        records.delete(part)
        texts.delete(part)
        if (anew.has(part)) lost.add(CHANGES)
        else wrong.add(part)
      }
    }
    const isLeading = (part: string, { id, type }: { id: string; type: string }) =>
      !isNoLongerNamed({ id, type }, archive.text(part), texts.get(part)!)
    const written = withWritten(archive, texts, writer, isLeading)
    const again = readArtwork(withMain(written, anchors), asked)
    for (const [part, record] of records)
      if (!anew.has(part) && !isAlike(again.get(part)!, { els: record })) wrong.add(part)
    return { archive: written, lost: [...lost], wrong }
  }
  const written = write(new Set())
  return written.wrong.size ? write(written.wrong) : written
}
