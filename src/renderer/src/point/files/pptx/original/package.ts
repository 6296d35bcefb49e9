// The package that came, with what was changed in it: slides in their order, their notes, and all that they lead to.
import { addSensitivity, labelledProperties } from '../../../../lib/sensitivity'
import {
  type Archive,
  isSameRecord,
  PACKAGE_ROOT,
  PackageWriter,
  partNamed,
  type Relationship,
  readContentTypes,
  readRelationships,
  relationshipsOf,
} from '../../../../office'
import { CUSTOM_PART } from '../../../../office/customProperties'
import { resolveTheme, type SlideData, stageWidth } from '../../../model'
import { cleanCarriedDeck } from '../carried'
import { hasKeptSections, withSections } from '../keptSections'
import { hasOwnObjects, withOwnObjects, withoutOwnObjects } from '../ownMaster'
import { CarriedParts } from '../write/carriedParts'
import type { FileContext, ItemLook, PptxFile, PptxInput } from '../write/context'
import { fitted } from '../write/fitted'
import { addNotesMaster } from '../write/masters'
import { partType } from '../write/namespaces'
import { addShowSettings } from '../write/presentation'
import { addNotes, addSlide, contextOf, masterObject, objectXml } from '../write/slide'
import { withArtwork } from './artwork'
import type { Origin } from './copies'
import { designed } from './design'
import { withLeftLines } from './leftToRight'
import { lostIn } from './losses'
import { isNoLongerNamed, kindOf, withoutStandIns } from './named'
import { notesWith } from './notes'
import { listsOfSlides, MAIN, withNotesMaster } from './presentation'
import { deckRecord, homed, type ReadFile, type ReadSlide } from './record'
import { withCustomShows, withShowSettings } from './settings'
import { SlidePatch } from './slide'
import { Unpatchable } from './unpatchable'

export interface PatchedFile extends PptxFile {
  /** The slides whose parts are others than they were: their parts, by their ids. */
  changed: ReadonlyMap<string, string>
  /** Of these, what no part of the file could be kept of. */
  anew: ReadonlySet<string>
}

/** Parts that slides share. What else a slide leads to is its own, and a copy needs a copy of it. */
const SHARED =
  /^(slideLayout|slideMaster|notesMaster|theme|image|audio|video|media|font|commentAuthors|authors|slide)$/
/** They may do harm, or no longer hold. */
const LEFT_OUT = /^(origin|vbaProject)$/

const textOf = (content?: string | Uint8Array) => (typeof content === 'string' ? content : undefined)
const headOf = (xml = '') => /<p:sldLayout\b[^>]*>/.exec(xml)?.[0] ?? ''

function itemLookIn(xml: string, level: number, scale = 1): ItemLook | undefined {
  for (const [, head, content] of xml.matchAll(
    /<a:pPr\b([^>]*)>((?:(?!<\/a:pPr>).)*?<a:buChar\b.*?)<\/a:pPr>/gs,
  )) {
    if (Number(/\blvl="(\d)"/.exec(head)?.[1] ?? 0) !== level) continue
    const [marL, indent] = ['marL', 'indent'].map(name => {
      const length = RegExp(`\\b${name}="(-?\\d+)"`).exec(head)?.[1]
      return length === undefined ? undefined : Math.round(Number(length) * scale)
    })
    const bullet = content.match(/<a:bu\w+\b(?:[^>]*\/>|.*?<\/a:bu\w+>)/gs) ?? []
    return { marL, indent, bullet: bullet.join('') }
  }
  return undefined
}

const relatedTo = (archive: Archive, part: string, kind: string) =>
  [...readRelationships(archive, part).values()].flatMap(each => (each.kind === kind ? each.target : []))

export class PackagePatch {
  private readonly writer: PackageWriter
  private readonly file: FileContext
  private readonly records: SlideData[]
  private readonly known: (ReadSlide | undefined)[]
  /** Slides that were deleted. */
  private readonly gone: Set<string>
  private readonly parts = new Map<string, string | Uint8Array>()
  /** Parts that are written beside those of the file, or in the place of one. */
  private readonly own = new Set<string>()
  private readonly lost = new Set<string>()
  private readonly itemLooks = new Map<string, ItemLook | undefined>()
  /** Of slides that got another one: the part. */
  private readonly layouts = new Map<string, string>()
  private readonly hasSameDesign: boolean
  private hasNotes: boolean
  private readonly hasOtherMaster: boolean
  /** What the deck shows on all slides: the masters of the file, or the slides. */
  private readonly mastersHold: boolean
  private readonly slidesHold: boolean
  private readonly hasOtherShows: boolean
  private readonly hasOtherLabel: boolean

  private readonly archive: Archive
  private readonly read: ReadFile

  constructor(
    input: PptxInput,
    private readonly came: Archive,
    before: ReadFile,
    signed: (address: string) => string,
    private readonly toWriteAnew: ReadonlySet<string> = new Set(),
  ) {
    const { deck, plain = deck } = input
    const carriedDeck = cleanCarriedDeck(input.carried)
    if (!carriedDeck || !came.has(MAIN)) throw new Unpatchable('another main part')
    const { show, customShows, sensitivity, master } = deckRecord(plain, signed)
    const { show: showBefore, customShows: showsBefore, sensitivity: labelBefore } = before.deck
    const { archive, read, anchors, hasTheme } = designed(came, carriedDeck, before, plain)
    this.read = read
    this.hasOtherMaster = !isSameRecord(master, read.deck.master)
    const hold = (kind: string) =>
      relatedTo(archive, MAIN, kind).some(one => hasOwnObjects(archive.text(one)))
    this.mastersHold = hold('slideMaster')
    this.slidesHold = hold('slide')
    this.hasOtherShows = !isSameRecord([show, customShows], [showBefore, showsBefore])
    this.hasOtherLabel = !isSameRecord(sensitivity, labelBefore)
    const carried = CarriedParts.within(anchors, archive)
    const lookUp = (id = '') => (Object.hasOwn(read.slides, id) ? read.slides[id] : undefined)
    this.records = plain.slides.map(slide => homed(slide, signed))
    this.known = deck.slides.map(({ id, from }) => read.relaid?.[id] ?? lookUp(id) ?? lookUp(from))
    this.gone = new Set(Object.values(read.slides).map(({ part }) => part))
    for (const { id } of deck.slides) this.gone.delete(lookUp(id)?.part ?? '')
    const highest = Math.max(0, ...archive.names.map(name => Number(/lide(\d+)\.xml$/.exec(name)?.[1] ?? 0)))
    let time = 1
    while (archive.names.some(name => name.includes(`added${time}-`))) time++
    const prefix = `added${time}-`
    this.writer = new PackageWriter(prefix)
    const stageW = stageWidth(deck.look)
    const related = [...readRelationships(archive, MAIN).values()]
    const notesMaster = related.find(({ kind }) => kind === 'notesMaster')?.target
    this.hasNotes = !!notesMaster
    this.file = {
      ...{ ...input, carried, writer: this.writer, theme: resolveTheme(deck.theme, deck.look), stageW },
      ...{ hasTheme, fit: carried.fit(stageW), media: new Map(), charts: 0, lost: new Set(), prefix },
      slideNumbers: new Map(deck.slides.map(({ id }, index) => [id, index + 1])),
      slideParts: deck.slides.map(
        ({ id }, i) => lookUp(id)?.part ?? `ppt/slides/slide${highest + i + 1}.xml`,
      ),
      onMasters: { band: true, own: this.mastersHold || !this.slidesHold },
      notesMaster: `/${notesMaster ?? `ppt/notesMasters/${prefix}notesMaster1.xml`}`,
      itemLook: (fileLayout, level) => this.itemLook(fileLayout, level),
    }
    const artwork = withArtwork(archive, anchors, this.file, signed)
    this.archive = artwork.archive
    this.hasSameDesign = this.archive === came
    for (const one of artwork.lost) this.lost.add(one)
  }

  written(): PatchedFile {
    const { slides } = this.file.deck
    const anew = new Set<string>()
    const changed = new Map<string, string>()
    for (const [i, slide] of slides.entries()) {
      const name = this.file.slideParts![i]
      const way = this.slide(slide, i, name)
      if (way !== 'same') changed.set(slide.id, name)
      if (way === 'anew') anew.add(slide.id)
    }
    const starts = (list: readonly SlideData[]) => list.map(({ id, section }) => [id, section])
    const before = this.read.order.map(id => ({ ...this.read.slides[id].slide, id }))
    const source = textOf(this.parts.get(MAIN)) ?? this.archive.text(MAIN)!
    // They may have come in the file's properties alone.
    const lacksSections = slides.some(each => each.section !== undefined) && !source.includes('sectionLst')
    if (lacksSections || !isSameRecord(starts(slides), starts(before))) {
      const relate = (name: string) => this.writer.relate(MAIN, 'slide', `/${name}`)
      const main = { source, related: readRelationships(this.archive, MAIN), relate, isGone: this.isGone }
      this.parts.set(MAIN, listsOfSlides(main, this.file.slideParts!, slides, this.file.defaultSection))
    }
    if (this.hasOtherMaster) this.master()
    if (this.hasOtherShows) this.shows()
    if (this.hasOtherLabel) this.label()
    this.sections()
    this.leftLines()
    this.putBack(this.hasSameDesign && slides[0].id === this.read.order[0] && !changed.has(slides[0].id))
    const names = this.numbered()
    this.writer.rename(names)
    for (const [id, part] of changed) changed.set(id, names.get(part)!)
    return {
      bytes: this.writer.finish(this.archive),
      lost: [...this.file.lost],
      isOriginal: true,
      known: new Set(Object.values(this.read.slides).flatMap(({ places }) => Object.keys(places))),
      gone: [...this.lost],
      ...{ changed, anew },
    }
  }

  /** LibreOffice follows a link to a slide by the number in the name of its part, and ends where there is none. */
  private numbered(): Map<string, string> {
    const parts = this.file.slideParts!
    const numbered = parts.map((_part, i) => `ppt/slides/slide${i + 1}.xml`)
    // A slide that stands in no list may still be led to.
    const isFree = (name: string) => parts.includes(name) || !this.writer.has(name)
    const canBe = parts.every(part => /^ppt\/slides\/slide\d+\.xml$/.test(part)) && numbered.every(isFree)
    return new Map(parts.map((part, i) => [part, canBe ? numbered[i] : part]))
  }

  /** Also on layouts that hide what their master shows. */
  private master(): void {
    const { archive, file } = this
    const { deck } = file
    if (this.slidesHold && !this.mastersHold) throw new Unpatchable('a master on the slides themselves')
    const masters = relatedTo(archive, MAIN, 'slideMaster')
    const layouts = masters
      .flatMap(master => relatedTo(archive, master, 'slideLayout'))
      .filter(layout => /\sshowMasterSp="(?:0|false)"/.test(headOf(archive.text(layout))))
    for (const part of [...masters, ...layouts]) {
      const context = contextOf(file, { ...deck.slides[0], fileLayout: undefined }, 1, part)
      const objects = (lastId: number) =>
        (deck.master ?? [])
          .map((el, i) => objectXml(context, el, { id: lastId + i + 1, name: masterObject(el, i) }))
          .join('')
      const source = textOf(this.parts.get(part)) ?? archive.text(part)!
      this.parts.set(
        part,
        withOwnObjects(source, lastId => fitted(objects(lastId), file.fit)),
      )
    }
  }

  private shows(): void {
    const { deck, slideParts } = this.file
    const related = new Map<string, Pick<Relationship, 'target'>>(readRelationships(this.archive, MAIN))
    for (const { id, target } of this.writer.relationshipsOf(MAIN))
      related.set(id, { target: partNamed(MAIN, target) })
    const properties = [...related.values()].find(({ target }) => /presProps\d*\.xml$/.test(target))?.target
    const settings = properties && this.archive.text(properties)
    if (properties && settings) this.parts.set(properties, withShowSettings(settings, deck))
    else addShowSettings(this.file)
    const main = textOf(this.parts.get(MAIN)) ?? this.archive.text(MAIN)!
    this.parts.set(MAIN, withCustomShows(main, deck, slideParts!, related))
  }

  private label(): void {
    const { sensitivity } = this.file.deck
    const properties = this.archive.text(CUSTOM_PART)
    if (properties) this.parts.set(CUSTOM_PART, labelledProperties(properties, sensitivity))
    else addSensitivity(this.writer, sensitivity)
  }

  private sections(): void {
    const properties = textOf(this.parts.get(CUSTOM_PART)) ?? this.archive.text(CUSTOM_PART)
    if (properties && hasKeptSections(properties))
      this.parts.set(CUSTOM_PART, withSections(properties, this.file.deck.slides))
  }

  private leftLines(): void {
    if (!this.archive.text('docProps/app.xml')?.includes('<Application>LibreOffice')) return
    for (const name of this.file.slideParts!) {
      const source = this.own.has(name)
        ? undefined
        : (textOf(this.parts.get(name)) ?? this.archive.text(name))
      const slide = source && withLeftLines(source)
      if (slide && slide !== source) this.parts.set(name, slide)
    }
  }

  private readonly isGone = (part: string) => this.gone.has(part)

  private slide(slide: SlideData, i: number, name: string): 'same' | 'patched' | 'anew' {
    const was = this.known[i]
    if (!was || this.toWriteAnew.has(slide.id)) return this.anew(slide, i, name, was)
    const isCopy = was.part !== name
    const record = this.records[i]
    const related = readRelationships(this.archive, was.part)
    const leadsToGone = (id: string) => this.isGone(related.get(id)?.target ?? '')
    const own = ({
      section: _section,
      sectionMark: _mark,
      notes: _notes,
      comments: _comments,
      ...rest
    }: SlideData) => rest
    const isSame = isSameRecord(own(was.slide), own(record)) && ![...related.keys()].some(leadsToGone)
    try {
      const source = this.archive.text(was.part)!
      const changes = new Map<string, string | Uint8Array>()
      if (was.slide.fileLayout !== record.fileLayout) {
        const layout = this.file.carried!.layoutOf(slide)
        if (!layout) throw new Unpatchable('another layout')
        this.layouts.set(name, this.file.carried!.need(layout.part))
      }
      if (!isSame) {
        const patch = new SlidePatch(
          this.file,
          source,
          was,
          { slide, record, number: i + 1 },
          {
            ...{ related, isGone: this.isGone },
            relatedTo: part => readRelationships(this.archive, part),
            textOf: part => textOf(changes.get(part)) ?? this.archive.text(part),
            bytesOf: part => this.archive.bytes(part),
            change: (part, content) => void changes.set(part, content),
            originOf: element => this.originOf(element, was),
          },
        )
        const xml = patch.xml()
        for (const one of patch.lost) this.lost.add(one)
        if (xml !== source) changes.set(was.part, xml)
      }
      const written = textOf(changes.get(was.part)) ?? source
      if (this.hasOtherMaster && hasOwnObjects(written)) changes.set(was.part, withoutOwnObjects(written))
      const hasNewNotes = (was.slide.notes ?? '') !== (slide.notes ?? '')
      const notes = hasNewNotes && [...related.values()].find(({ kind }) => kind === 'notesSlide')?.target
      if (notes)
        changes.set(notes, notesWith(contextOf(this.file, slide, i + 1), this.archive.text(notes)!, slide))
      if (isCopy) this.copy(was.part, name, changes)
      else for (const [part, xml] of changes) this.parts.set(part, xml)
      if (hasNewNotes && !notes) {
        this.needNotes()
        addNotes(contextOf(this.file, slide, i + 1), slide.notes ?? '')
      }
      return isSame && !hasNewNotes ? 'same' : 'patched'
    } catch (error) {
      console.warn('[save presentation] slide written anew:', i + 1, error)
      return this.anew(slide, i, name, was)
    }
  }

  private originOf(element: string, here: ReadSlide): Origin | undefined {
    const has = ({ places }: ReadSlide) => Object.hasOwn(places, element)
    const slide = has(here) ? here : Object.values(this.read.slides).find(has)
    const source = slide && this.archive.text(slide.part)
    return slide && source ? { slide, source, isHere: slide === here } : undefined
  }

  private anew(slide: SlideData, i: number, name: string, was?: ReadSlide): 'anew' {
    const { carried, deck } = this.file
    const near = deck.slides.slice(0, i + 1).findLast(one => carried!.layoutOf(one))
    const fileLayout = carried!.layoutOf(slide)
      ? slide.fileLayout
      : (near?.fileLayout ?? carried!.anyLayout())
    const isHome = was?.part === name
    const keeps = (kind: string) =>
      kind === 'comments' || (kind === 'notesSlide' && (was?.slide.notes ?? '') === (slide.notes ?? ''))
    const kept = isHome ? relationshipsOf(this.archive, name).filter(({ type }) => keeps(kindOf(type))) : []
    const notes = kept.some(({ type }) => kindOf(type) === 'notesSlide') ? undefined : slide.notes
    if (notes) this.needNotes()
    this.writer.unrelate(name) // what was tried before
    this.own.add(name)
    for (const { id, type, target } of kept) this.writer.relate(name, type, target, { id })
    const xml = addSlide(this.file, { ...slide, notes, fileLayout }, i + 1)
    if (isHome) for (const one of lostIn(this.archive.text(name) ?? '', xml)) this.lost.add(one)
    return 'anew'
  }

  /** As on the first slide of that layout which has such items. */
  private itemLook(fileLayout: string | undefined, level: number): ItemLook | undefined {
    const key = `${fileLayout} ${level}`
    if (!this.itemLooks.has(key)) {
      const slides = Object.values(this.read.slides).filter(({ slide }) => slide.fileLayout === fileLayout)
      let found: ItemLook | undefined
      for (const { part } of slides)
        found ??= itemLookIn(this.archive.text(part) ?? '', level, this.file.fit?.scale)
      this.itemLooks.set(key, found)
    }
    return this.itemLooks.get(key)
  }

  /** With all that only the slide leads to. */
  private copy(part: string, name: string, changes: ReadonlyMap<string, string | Uint8Array>): void {
    const names = new Map([[part, name]])
    const typeOf = readContentTypes(this.archive)
    for (const [from, to] of names) {
      this.own.add(to)
      this.writer.addPart(to, changes.get(from) ?? this.archive.bytes(from)!, typeOf(from))
      for (const { id, type, target, external } of relationshipsOf(this.archive, from)) {
        const whole = partNamed(from, target)
        const kind = kindOf(type)
        if (kind === 'comments') continue
        if (!external && !SHARED.test(kind) && !names.has(whole) && this.archive.has(whole))
          names.set(whole, whole.replace(/[^/]*$/, `${this.file.prefix}${this.own.size}-${names.size}-$&`)) // the loop comes to it
        const layout = kind === 'slideLayout' && this.layouts.get(to)
        const now = layout || (external ? target : `/${names.get(whole) ?? whole}`)
        this.writer.relate(to, type, now, { id, external })
      }
    }
  }

  /** Many a file has no master for notes until somebody writes one. */
  private needNotes(): void {
    if (this.hasNotes) return
    this.hasNotes = true
    addNotesMaster(this.file)
    const id = this.writer.relate(MAIN, 'notesMaster', this.file.notesMaster!)
    this.parts.set(MAIN, withNotesMaster(this.archive.text(MAIN)!, id))
  }

  /** A show differs from a presentation in this alone. */
  private mainType(): string {
    const type = readContentTypes(this.archive)(MAIN)
    if (type.includes('slideshow') === !!this.file.asShow) return type
    return partType(this.file.asShow ? 'slideshow.main' : 'presentation.main')
  }

  /** What was deleted from a slide stays behind: nobody is to find it in the file. */
  private putBack(hasSameCover: boolean): void {
    const { archive, writer, parts } = this
    const typeOf = readContentTypes(archive)
    const found = new Set([PACKAGE_ROOT, ...this.own])
    const follow = (part: string) => {
      for (const { target, external } of writer.relationshipsOf(part))
        if (!external && archive.has(partNamed(part, target))) found.add(partNamed(part, target))
    }
    for (const part of found) {
      follow(part)
      if (this.own.has(part)) continue
      const xml = textOf(parts.get(part))
      if (part)
        writer.addPart(
          part,
          parts.get(part) ?? archive.bytes(part)!,
          part === MAIN ? this.mainType() : typeOf(part),
        )
      for (const { id, type, target, external } of relationshipsOf(archive, part)) {
        const kind = kindOf(type)
        const name = partNamed(part, target)
        if (LEFT_OUT.test(kind) || (kind === 'thumbnail' && !hasSameCover)) continue
        if (!external && (this.gone.has(name) || !archive.has(name))) continue
        const [before, now] = [this.came.text(part), xml ?? archive.text(part)]
        if (now && isNoLongerNamed({ id, type }, before, now)) continue
        if (kind === 'vmlDrawing' && now) {
          const drawn = archive.text(name) ?? ''
          const left = withoutStandIns(drawn, before, now)
          if (left !== drawn) parts.set(name, left)
        }
        const layout = kind === 'slideLayout' ? this.layouts.get(part) : undefined
        writer.relate(part, type, layout ?? target, { id, external })
        if (!external) found.add(layout ? partNamed(part, layout) : name) // the loop comes to it as well
      }
    }
  }
}
