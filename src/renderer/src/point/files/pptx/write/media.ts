// Pictures, sounds and videos. Each is one part, however often it is used.

import { PICTURE_TYPES, pictureType, readDataUrl, tag } from '../../../../office'
import type { SlideElement } from '../../../model'
import type { FileContext, Identity, SlideContext } from './context'
import { linkOf } from './links'
import { P14 } from './namespaces'
import { effectsXml, nameXml, ownXml } from './objects'
import { geometry, outline, transform } from './paint'

type MediaKind = 'audio' | 'video'

export const FILE_PICTURES = ['image/png', 'image/jpeg', 'image/gif', 'image/bmp']

const MEDIA_RELATIONSHIP = 'http://schemas.microsoft.com/office/2007/relationships/media'
const PLAY_ON_CLICK = '<a:hlinkClick r:id="" action="ppaction://media"/>'

/** One grey pixel: every sound and video must have a picture. */
const PLAIN_COVER =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAAAAAA6fptVAAAACklEQVR4nGNoAAAAggCBd81ytgAAAABJRU5ErkJggg=='

/** By a word of the content type, tried in this order. */
const EXTENSIONS: Record<MediaKind, Record<string, string>> = {
  audio: { mp4: 'm4a', m4a: 'm4a', webm: 'webm', mpeg: 'mp3', wav: 'wav', ogg: 'ogg', quicktime: 'mov' },
  video: { mp4: 'mp4', webm: 'webm', ogg: 'ogg', quicktime: 'mov' },
}
const USUAL = { audio: ['mp3', 'audio/mpeg'], video: ['mp4', 'video/mp4'] }

const dataOf = ({ decoded }: FileContext, src: string) => decoded?.get(src) ?? readDataUrl(src)

/** The part as a slide names it; nothing for what cannot be read. */
function partOf(
  file: FileContext,
  src: string,
  add: (number: number) => string | undefined,
): string | undefined {
  if (!file.media.has(src)) file.media.set(src, add(file.media.size + 1))
  const name = file.media.get(src)
  return name && `../media/${name}`
}

export function picturePart(file: FileContext, src: string): string | undefined {
  return partOf(file, src, number => {
    const bytes = dataOf(file, src)?.bytes
    const type = bytes && pictureType(bytes)
    if (!bytes || !type || !FILE_PICTURES.includes(type)) return undefined
    const name = `${file.prefix ?? ''}image${number}.${Object.keys(PICTURE_TYPES).find(ending => PICTURE_TYPES[ending] === type)}`
    file.writer.addPicture(`ppt/media/${name}`, bytes)
    return name
  })
}

function recordingPart(file: FileContext, src: string, kind: MediaKind): string | undefined {
  return partOf(file, src, number => {
    const data = dataOf(file, src)
    if (!data) return undefined
    const known = Object.entries(EXTENSIONS[kind]).find(([word]) => data.type.includes(word))?.[1]
    const [extension, type] = known && /^\w+\/[\w.+-]+$/.test(data.type) ? [known, data.type] : USUAL[kind]
    const name = `${file.prefix ?? ''}media${number}.${extension}`
    file.writer.addMedia(`ppt/media/${name}`, data.bytes, type)
    return name
  })
}

function lose({ file, number }: SlideContext): string {
  file.lost.add(number)
  return ''
}

/** Outlines of pictures and cameras. */
const ROUNDED = ['ellipse', 'roundRect']

export function picXml(
  slide: SlideContext,
  el: SlideElement,
  identity: Identity,
  part: string,
  player = '',
): string {
  const name = nameXml(identity, el, linkOf(slide, el) || (player && PLAY_ON_CLICK))
  const blip = tag('a:blip', { 'r:embed': slide.relate('image', part) })
  const look = [
    transform(el),
    geometry(ROUNDED.includes(el.shape ?? '') ? el.shape! : 'rect'),
    el.kind === 'image' && el.line ? outline(el.line, el.lineW ?? 2) : '',
    effectsXml(el, slide.file.theme),
  ]
  return (
    `<p:pic><p:nvPicPr>${name}<p:cNvPicPr/>${tag('p:nvPr', {}, player)}</p:nvPicPr>` +
    `<p:blipFill>${blip}<a:stretch><a:fillRect/></a:stretch></p:blipFill><p:spPr>${look.join('')}</p:spPr></p:pic>`
  )
}

/** For ink too, which comes with its picture. */
export function pictureXml(slide: SlideContext, el: SlideElement, identity: Identity): string {
  if (!el.src) return el.path ? lose(slide) : ''
  const part = picturePart(slide.file, el.src)
  return part ? picXml(slide, el, identity, part) : lose(slide)
}

/** The two ways in which a picture names its recording, for older and for newer programs. */
function recordingXml(slide: SlideContext, target: string, kind: MediaKind, own = ''): string {
  const embedded = tag('p14:media', { 'xmlns:p14': P14, 'r:embed': slide.relate(MEDIA_RELATIONSHIP, target) })
  return (
    tag(`a:${kind}File`, { 'r:link': slide.relate(kind, target) }) +
    `<p:extLst><p:ext uri="{DAA4B4D4-6D71-4841-9C94-3DE7FCFB9230}">${embedded}</p:ext>${own}</p:extLst>`
  )
}

function playerXml(slide: SlideContext, el: SlideElement, kind: MediaKind, identity: Identity): string {
  const { online, src = '' } = el
  if (online) return tag('a:videoFile', { 'r:link': slide.relate('video', online, { external: true }) })
  const part = recordingPart(slide.file, src, kind)
  return part ? recordingXml(slide, part, kind, ownXml(identity)) : lose(slide)
}

/** A picture with the recording that its file has for it. */
export function clipXml(
  slide: SlideContext,
  el: SlideElement,
  identity: Identity,
  target: string,
  kind: MediaKind,
): string | undefined {
  const cover = el.src && picturePart(slide.file, el.src)
  return cover ? picXml(slide, el, identity, cover, recordingXml(slide, target, kind)) : undefined
}

export function mediaXml(slide: SlideContext, el: SlideElement, identity: Identity): string {
  const { file } = slide
  const kind = el.media ?? 'video'
  const own = {
    kind: el.kind === 'camera' ? 'camera' : undefined,
    poster: el.poster ? undefined : 0,
    hidden: el.hide,
    ...identity.own,
  }
  const cover =
    (el.poster && picturePart(file, el.poster)) || picturePart(file, file.covers?.[kind] ?? PLAIN_COVER)
  if (!cover) return lose(slide)
  // Another program has no picture of the speaker to show there.
  if (el.kind === 'camera' && !el.src) {
    const player = tag('p:extLst', {}, ownXml({ ...identity, own }))
    return picXml(slide, { ...el, hide: true }, identity, cover, player)
  }
  if (!el.online && !el.src?.startsWith(el.kind === 'camera' ? 'data:video' : 'data:')) return ''
  const player = playerXml(slide, el, kind, { ...identity, own })
  return player && picXml(slide, el, identity, cover, player)
}
