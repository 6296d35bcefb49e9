// Reading a PPTX or PPSX file into a deck. It runs in a worker and in Node.

import { readSensitivity } from '../../../../lib/sensitivity'
import { type Archive, ArchiveError, type Carried, textIn, type XmlElement } from '../../../../office'
import {
  type Box,
  cleanDeck,
  type DeckData,
  type DeckLook,
  NARROW_STAGE_W,
  newId,
  resolveTheme,
  type SlideData,
  type SlideElement,
} from '../../../model'
import { withKeptSections } from '../keptSections'
import { OWN_DESIGN, PROGRAM_NAME } from '../names'
import { type ReadFile, recordOfFile } from '../original/record'
import { fitOf, ownWidth, type SlideSize, USUAL_SIZE } from '../slideSize'
import { Carrying } from './carrying'
import { cutPicture } from './cropping'
import { artworkOn, colorNames, Designs, ownThemeOf, themeFonts } from './design'
import { liftMaster, slideWithoutMaster, withoutBand, withoutMaster } from './master'
import { all, attr, child, children, first, flag, type Node, num, prefixed } from './nodes'
import type { DeckScope } from './scope'
import { readShows } from './show'
import { readSlide, templateOf } from './slide'
import { LOSSES, type Loss, type Part, relatedPart, returns, Source } from './source'

export interface ReadDeck {
  deck: DeckData
  losses: string[] // interface texts, not yet translated
  differing: string[] // of what shows here otherwise and goes back as it came
  carried?: Carried
  asRead?: ReadFile // of a file that is kept whole
  headroom: Map<string, number> // the height that an element's words must fit, which only a page can see to
}

const PRESENTATION = 'ppt/presentation.xml'
const PROPERTIES = 'docProps/custom.xml'
const PROGRAM = 'docProps/app.xml'
const MOST_SLIDES = 10_000
const MOST_ELEMENTS = 200_000
const MOST_ON_SLIDE = 10_000
const SHORTEST_SIDE = 9525 // of a slide, in EMU

/** That saved the file last. */
function programOf(source: Source): string {
  const program = first(source.part(PROGRAM).root, 'Application')
  return program ? textIn(program) : ''
}

interface Choices {
  theme: string
  look?: DeckLook
}

/** The theme and its look as they were chosen here. */
function ownChoices({ root }: Part): Choices | undefined {
  const node = first(root, OWN_DESIGN)
  try {
    return node && { theme: attr(node, 'theme') ?? '', look: JSON.parse(attr(node, 'look') ?? '{}') }
  } catch {
    return undefined
  }
}

/** The colours and fonts of the master that the first slide has. */
function fileTheme(scope: DeckScope, firstSlide?: string): Choices {
  const slide = scope.source.part(firstSlide)
  const template = templateOf(relatedPart(slide, 'slideLayout'), scope)
  return { theme: 'plain', look: { own: ownThemeOf(template, scope.theme, scope, slide.root) } }
}

function sizeOf(presentation: Node, source: Source): SlideSize {
  const node = child(presentation, 'sldSz')
  const size = { cx: num(node, 'cx') ?? USUAL_SIZE.cx, cy: num(node, 'cy') ?? USUAL_SIZE.cy }
  if (size.cx >= SHORTEST_SIDE && size.cy >= SHORTEST_SIDE) return size
  source.losses.add('slideSize')
  return USUAL_SIZE
}

/** By the slide that each begins with. */
const sectionNames = (presentation: Node) =>
  new Map(
    all(presentation, 'section').map(node => [
      attr(first(node, 'sldId'), 'id') ?? '',
      attr(node, 'name')?.trim() ?? '',
    ]),
  )

/** A picture that cannot be cut is left out: it would show what its author cut away. */
async function cutPictures(slides: SlideData[], { crops, source }: DeckScope, cut: typeof cutPicture) {
  const done = new Map<string, Map<string, string | undefined>>() // by picture, then by crop
  for (const [el, crop] of crops) {
    const whole = el.src!
    const key = Object.values(crop).join()
    const versions = done.get(whole) ?? new Map<string, string | undefined>()
    done.set(whole, versions)
    if (!versions.has(key)) {
      const refuse = (error: unknown) => void console.warn('[read presentation]', error)
      versions.set(key, await cut(whole, crop).catch(refuse))
    }
    const src = versions.get(key)
    if (!src) source.losses.add('pictureFormat')
    el.src = src && source.takeRoom(src.length, whole.length) ? src : undefined
  }
  for (const slide of slides) slide.els = slide.els.filter(el => el.kind !== 'image' || el.src)
}

/** What every reading begins with. Fails with "invalid", or with the error of the archive. */
function begin(data: Uint8Array | Archive) {
  const source = new Source(data)
  const presentation = source.part(PRESENTATION)
  if (!presentation.root) throw new Error('invalid')
  const entries = children(child(presentation.root, 'sldIdLst'), 'sldId')
  if (entries.length > MOST_SLIDES) throw new ArchiveError('too_large')
  const names = entries.map(entry => presentation.related.get(prefixed(entry, 'id') ?? '')?.target)
  const slideIds = entries.map(newId)
  const size = sizeOf(presentation.root, source)
  const program = programOf(source)
  const isMade = program === PROGRAM_NAME
  const scope: DeckScope = {
    source,
    carrying: new Carrying(isMade),
    isLibreOffice: program.startsWith('LibreOffice'),
    theme: resolveTheme(),
    presentation,
    fit: fitOf(size, ownWidth(size)),
    slideIds,
    idByPart: new Map(names.flatMap((name, i) => (name ? [[name, slideIds[i]]] : []))),
    templates: new Map(),
    crops: new Map(),
    places: new Map(),
    frames: new Map(),
    headroom: new Map(),
  }
  const choices = (isMade && ownChoices(presentation)) || fileTheme(scope, names[0])
  scope.theme = resolveTheme(choices.theme, choices.look)
  return { ...{ source, presentation, entries, names, size, isMade, scope }, ...choices }
}

export interface ChosenSlides {
  /** By their parts. */
  slides: ReadonlyMap<string, SlideData>
  places: ReadonlyMap<string, string>
  frames: ReadonlyMap<string, Box>
}

/** These slides alone, with whole pictures: to see what was written. */
export async function readChosenSlides(
  data: Uint8Array | Archive,
  parts: ReadonlySet<string>,
): Promise<ChosenSlides> {
  const { source, scope, names } = begin(data)
  const designs = new Designs(scope, scope.carrying)
  const slides = new Map<string, SlideData>()
  for (const [place, name] of names.entries()) {
    if (!name || !parts.has(name)) continue
    const part = source.part(name)
    if (part.root?.local === 'sld')
      slides.set(name, slideWithoutMaster(readSlide(part, place, scope, designs)))
  }
  await cutPictures([...slides.values()], scope, async src => src)
  const cleaned = cleanDeck({ theme: 'plain', slides: [...slides.values()] })?.slides ?? []
  const { places, frames } = scope
  return { slides: new Map([...slides.keys()].map((name, i) => [name, cleaned[i]])), places, frames }
}

export interface ReadArtwork {
  els: SlideElement[]
  /** As of the elements of slides. */
  places: ReadonlyMap<string, string>
  frames: ReadonlyMap<string, Box>
}

/** What stands on masters and layouts: `layers` are their parts, each with a layout that shows it. Pictures are whole. */
export function readArtwork(data: Archive, layers: ReadonlyMap<string, string>): Map<string, ReadArtwork> {
  const { scope } = begin(data)
  const { places, frames } = scope
  const read = [...layers].map(([part, layout]): [string, ReadArtwork] => {
    const template = templateOf(layout, scope)
    const els = artworkOn(part === layout ? template.layout : template.master, template, scope)
    const slide = withoutMaster({ id: '', layout: 'blank', els })
    return [
      part,
      { els: cleanDeck({ theme: 'plain', slides: [slide] })?.slides[0].els ?? [], places, frames },
    ]
  })
  return new Map(read)
}

/** Fails with "invalid" or "empty", or with the error of the archive. */
export async function unpackPptx(data: Uint8Array, cut = cutPicture): Promise<ReadDeck> {
  const { source, presentation, entries, names, size, isMade, scope, theme, look } = begin(data)
  const designs = new Designs(scope, scope.carrying)

  const sections = sectionNames(presentation.root)
  const slides: SlideData[] = []
  const idByRelationship = new Map<string | undefined, string>()
  let section: string | undefined // waits for a slide that can be read
  const damaged: XmlElement[] = []
  let elements = 0
  for (const [place, entry] of entries.entries()) {
    section = sections.get(attr(entry, 'id') ?? 'none') ?? section
    const part = source.part(names[place])
    if (part.root?.local !== 'sld') {
      const isSound = source.isSound(names[place])
      source.losses.add(isSound ? 'slides' : 'damagedSlides')
      if (!isSound) damaged.push(entry)
      continue
    }
    const slide = { ...readSlide(part, place, scope, designs), section }
    elements += slide.els.length
    if (elements > MOST_ELEMENTS || slide.els.length > MOST_ON_SLIDE) throw new ArchiveError('too_large')
    slides.push(slide)
    idByRelationship.set(prefixed(entry, 'id'), slide.id)
    section = undefined
  }
  if (!slides.length) throw new Error('empty')
  const design = designs.finish(scope.templates.values(), layout => templateOf(layout, scope))
  await cutPictures(slides, scope, cut)

  const properties = source.bytes(PROPERTIES)
  const read = cleanDeck({
    theme,
    dir: flag(presentation.root, 'rtl') ? 'rtl' : isMade ? 'ltr' : undefined,
    ...liftMaster(isMade && scope.theme.band ? slides.map(withoutBand) : slides, design, isMade),
    ...readShows(source, presentation, idByRelationship),
    look: {
      ...look,
      resized: undefined, // all of the file is in its size
      size: scope.fit.stageW === NARROW_STAGE_W ? '4:3' : undefined,
      stageW: ownWidth(size),
    },
    sensitivity:
      properties && (await readSensitivity({ [PROPERTIES]: properties as Uint8Array<ArrayBuffer> })),
  })!
  const deck = scope.isLibreOffice && !sections.size ? withKeptSections(read, properties) : read
  const [template] = scope.templates.values()
  scope.carrying.keepMasters(presentation, {
    size,
    colors: colorNames(template),
    fonts: themeFonts(template),
  })
  scope.carrying.leaveOut(presentation, damaged)
  const carried = scope.carrying.finish(source, deck)
  const notes = { ...scope, parts: new Map([...scope.idByPart].map(([part, id]) => [id, part])) }
  const comesBack = (loss: Loss) => !!carried && returns(loss, !!carried.original)
  const lossNames = (returning: boolean) => [
    ...new Set([...source.losses].filter(loss => comesBack(loss) === returning).map(loss => LOSSES[loss])),
  ]
  return {
    deck,
    carried,
    losses: lossNames(false),
    differing: lossNames(true),
    headroom: scope.headroom,
    asRead: carried?.original && recordOfFile(deck, notes, address => source.signOf(address)),
  }
}
