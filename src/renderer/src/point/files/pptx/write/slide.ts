// A slide's part with its objects, and the part of its notes.

import { partNamed, tag, textTag } from '../../../../office'
import {
  type ElementKind,
  type SlideData,
  type SlideElement,
  type SlideNarration,
  STAGE_H,
} from '../../../model'
import { directionOf } from '../../../text/direction'
import { BAND_NAME, FIXED_DATE, MASTER_NAME, NARRATION_NAME, OBJECT_NAMES } from '../names'
import { areaFor } from '../slideSize'
import { carriedXml } from './carriedObjects'
import { chartXml } from './chart'
import { chartOf } from './chartData'
import { type FileContext, type Identity, type SlideContext, slidePart, slideTarget } from './context'
import { fitted } from './fitted'
import {
  backgroundXml,
  layoutPart,
  MASTER_COLORS,
  NOTES,
  NOTES_MASTER,
  placeholderTree,
  SLIDE_IMAGE,
  themeColorNames,
} from './masters'
import { mediaXml, picturePart, pictureXml } from './media'
import { NAMESPACES, partType } from './namespaces'
import { narratedTimingXml } from './narration'
import { shapeTree } from './objects'
import { fontName, solidFill } from './paint'
import { drawnShapeXml, shapeXml, zoomXml } from './shapes'
import { tableXml } from './table'
import { timingXml } from './timing'
import { transitionXml } from './transition'

/** Gives nothing for an element that is not written. */
type ObjectWriter = (slide: SlideContext, el: SlideElement, identity: Identity) => string

const imageXml: ObjectWriter = (slide, el, identity) => {
  const chart = chartOf(el)
  return chart ? chartXml(slide, el, identity, chart) : pictureXml(slide, el, identity)
}

const WRITERS: Record<ElementKind, ObjectWriter> = {
  text: shapeXml,
  shape: shapeXml,
  image: imageXml,
  ink: pictureXml,
  table: tableXml,
  media: mediaXml,
  camera: mediaXml,
  zoom: zoomXml,
}

const USUAL_PLACE = 'ppt/slides/slide.xml'

/** Whether the fonts of the theme in the file that came are those of the deck. */
function followsFonts({ theme, deck, carried }: FileContext): boolean {
  const { own } = deck.look ?? {}
  const { fonts } = carried?.deck ?? {}
  return fonts
    ? fontName(theme.font) === fonts.text && fontName(theme.titleFont) === fonts.title
    : theme.font === own?.font && theme.titleFont === own.titleFont
}

/** `part` is that on which the objects stand. */
export function contextOf(
  file: FileContext,
  data: SlideData,
  number: number,
  part = slidePart(file, number),
): SlideContext {
  const ids = new Map<string, string>()
  // Targets are written as from the usual folder; another program's slide may stand elsewhere.
  const from = (target: string) => (file.slideParts ? `/${partNamed(USUAL_PLACE, target)}` : target)
  const relate: SlideContext['relate'] = (kind, target, options) => {
    const key = `${kind} ${target}`
    if (!ids.has(key))
      ids.set(key, file.writer.relate(part, kind, options?.external ? target : from(target), options))
    return ids.get(key)!
  }
  const layout = file.carried?.layoutOf(data)
  return {
    ...{ file, number, relate, layout, fileLayout: data.fileLayout },
    // In the file that came, all parts have its own theme.
    colorNames:
      layout?.colors ??
      (((layout || file.slideParts) && file.carried?.deck.colors) || themeColorNames(file.theme)),
    hasThemeFonts: !layout || file.hasTheme || followsFonts(file),
  }
}

export const objectXml = (slide: SlideContext, el: SlideElement, identity: Identity): string =>
  carriedXml(slide, el, identity) ??
  drawnShapeXml(slide, el, identity) ??
  WRITERS[el.kind](slide, el, identity)

/** What an object of the deck's own master is called. */
export function masterObject({ field, fmt }: SlideElement, index: number): string {
  const role = field === 'date' && !fmt ? FIXED_DATE : field
  return [MASTER_NAME, index + 1, ...(role ? [role] : [])].join(' ')
}

/** The object that holds a slide's narration. */
export function speakerXml(slide: SlideContext, { src, dur }: SlideNarration, id: number): string {
  const corner = { x: slide.file.stageW - 70, y: STAGE_H - 70, w: 48, h: 48 }
  const own = { kind: 'narration', dur: String(dur) }
  return mediaXml(
    slide,
    { id: '', kind: 'media', media: 'audio', src, ...corner },
    { id, name: NARRATION_NAME, own },
  )
}

/** With the shape ids of the slide's own elements and of its narration. */
function objectsOf(slide: SlideContext, { els, hideMaster, narration }: SlideData) {
  const { deck, theme, stageW, onMasters } = slide.file
  const objects: string[] = []
  const add = (el: SlideElement, name: string, more?: Partial<Identity>) => {
    const id = objects.length + 2
    const identity = { id, name, ...more }
    const xml = objectXml(slide, el, identity)
    if (xml) objects.push(xml)
    return xml && String(id)
  }

  if (theme.band && !onMasters?.band)
    add({ id: '', kind: 'shape', deco: true, x: 0, y: 0, w: stageW, h: 10 }, BAND_NAME)
  for (const [index, el] of (hideMaster || onMasters?.own ? [] : (deck.master ?? [])).entries())
    add(el, masterObject(el, index))
  const taken = new Set<Identity['placeholder']>()
  let bodies = 0
  const shapeIds = new Map<string, string>()
  for (const [index, el] of els.entries()) {
    const role = el.field ?? el.ph
    // A slide may have many bodies, but only one of each other role.
    const placeholder = role === 'body' || !taken.has(role) ? role : undefined
    const id = add(el, el.name || `${OBJECT_NAMES[el.kind]} ${index + 1}`, {
      placeholder,
      nth: role === 'body' ? bodies++ : undefined,
    })
    if (!id) continue
    shapeIds.set(el.id, id)
    taken.add(role)
  }
  const speaker = narration && speakerXml(slide, narration, objects.length + 2)
  if (speaker) objects.push(speaker)
  return {
    tree: shapeTree(objects.join('')),
    shapeIds,
    speaker: speaker && String(objects.length + 1),
  }
}

export function addNotes({ file, number, relate }: SlideContext, notes: string): void {
  const paragraphs = notes.split(/\r?\n/).map(line => {
    const rtl = (directionOf(line) ?? (file.rtl ? 'rtl' : 'ltr')) === 'rtl'
    const run = line && tag('a:r', {}, textTag('a:t', line))
    return tag('a:p', {}, tag('a:pPr', { algn: rtl ? 'r' : 'l', rtl: Number(rtl) }) + run)
  })
  const part = `notesSlides/${file.prefix ?? ''}notesSlide${number}.xml`
  const page = tag(
    'p:cSld',
    {},
    placeholderTree([SLIDE_IMAGE, { ...NOTES, paragraphs: paragraphs.join('') }]),
  )
  file.writer.addXml(`ppt/${part}`, tag('p:notes', NAMESPACES, page + MASTER_COLORS), partType('notesSlide'))
  file.writer.relate(`ppt/${part}`, 'notesMaster', file.notesMaster ?? `../${NOTES_MASTER}`)
  file.writer.relate(`ppt/${part}`, 'slide', slideTarget(file, number))
  relate('notesSlide', `../${part}`)
}

/** Nothing for the background of its layout. */
export function groundXml(slide: SlideContext, { bg, backdrop }: SlideData): string {
  const picture = backdrop && picturePart(slide.file, backdrop)
  if (!picture) return bg ? backgroundXml(solidFill(bg)) : ''
  const blip = tag('a:blip', { 'r:embed': slide.relate('image', picture) })
  return backgroundXml(`<a:blipFill>${blip}<a:stretch><a:fillRect/></a:stretch></a:blipFill>`)
}

/** Gives the XML of its part. */
export function addSlide(file: FileContext, data: SlideData, number: number): string {
  const slide = contextOf(file, data, number)
  const { layout } = slide
  slide.relate('slideLayout', layout ? file.carried!.need(layout.part) : `../${layoutPart(data.layout)}`)
  const { tree, shapeIds, speaker } = objectsOf(slide, data)
  const area = areaFor(file)
  const content = [
    tag('p:cSld', {}, groundXml(slide, data) + tree),
    MASTER_COLORS,
    data.transition && transitionXml(slide, data.transition),
    speaker ? narratedTimingXml(data, shapeIds, area, speaker) : timingXml(data, shapeIds, area),
  ]
  const xml = tag(
    'p:sld',
    {
      ...NAMESPACES,
      showMasterSp: layout && data.hideMaster && 0,
      show: data.hidden && 0,
    },
    content.join(''),
  )
  const placed = fitted(xml, file.fit)
  file.writer.addXml(slidePart(file, number), placed, partType('slide'))
  if (data.notes) addNotes(slide, data.notes)
  return placed
}
