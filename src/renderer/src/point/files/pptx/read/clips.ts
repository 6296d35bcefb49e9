// Videos and sounds: pictures that name a recording.

import type { XmlElement } from '../../../../office'
import { youtubeId } from '../../../media/addresses'
import type { SlideElement } from '../../../model'
import { all, attr, child, children, first, flag, lookUp, type Node, num, prefixed } from './nodes'
import { identityOf, ownOf } from './objectProps'
import type { SlideScope } from './scope'
import { nonVisual } from './template'

const KINDS: Record<string, 'video' | 'audio'> = {
  videoFile: 'video',
  quickTimeFile: 'video',
  audioFile: 'audio',
  wavAudioFile: 'audio',
  audioCd: 'audio',
}
/** What follows the kind in a content type, by extension: all that can be played here. */
const TYPES: Record<string, string> = {
  mp4: 'mp4',
  m4v: 'mp4',
  m4a: 'mp4',
  mov: 'quicktime',
  webm: 'webm',
  ogg: 'ogg',
  ogv: 'ogg',
  opus: 'ogg',
  mp3: 'mpeg',
  wav: 'wav',
  flac: 'flac',
  aac: 'aac',
}

export const clipIn = (picture: XmlElement): Node =>
  children(child(nonVisual(picture), 'nvPr')).find(({ local }) => lookUp(KINDS, local))

/** What makes a recording of the element that shows its picture; of one that cannot be played, nothing. */
export function recordingOf(picture: XmlElement, clip: XmlElement, scope: SlideScope): Partial<SlideElement> {
  const { part, source, carrying } = scope
  const media = KINDS[clip.local]
  const embedded = first(nonVisual(picture), 'media') ?? clip
  const file = part.related.get(prefixed(embedded, 'embed') ?? prefixed(clip, 'link') ?? '')
  if (file?.external && youtubeId(file.target)) return { kind: 'media', media, online: file.target }
  if (!file || file.external || !source.has(file.target)) {
    source.losses.add('clipFiles')
    return {}
  }
  const type = lookUp(TYPES, file.target.split('.').at(-1)!.toLowerCase())
  if (!type) {
    source.losses.add('clipFormat')
    return { carried: carrying.keep({ kind: 'clip', part: file.target, relationship: media }) }
  }
  const src = source.address(file.target, `${media}/${type}`)
  if (!src) return {}
  return attr(ownOf(picture), 'kind') === 'camera' ? { kind: 'camera', src } : { kind: 'media', media, src }
}

/** The recordings that the effects of a slide start as its narration: the seconds of each, by shape. */
export function narrationsOf(slide: Node): ReadonlyMap<string, number> {
  const starts = all(slide, 'cmd')
  const targetOf = (node: XmlElement) => attr(first(node, 'spTgt'), 'spid') ?? ''
  const secondsOf = (shape: string) => {
    const start = starts.find(each => targetOf(each) === shape)
    return (num(first(start, 'cTn'), 'dur') ?? 0) / 1000
  }
  const shapes = all(slide, 'audio')
    .filter(each => flag(each, 'isNarration'))
    .map(targetOf)
  return new Map(shapes.map(shape => [shape, secondsOf(shape)]))
}

/** The seconds of a slide's narration; undefined for any other clip. */
export function narrationSeconds(
  picture: XmlElement,
  { narrations }: Pick<SlideScope, 'narrations'>,
): number | undefined {
  const own = ownOf(picture)
  if (attr(own, 'kind') === 'narration') return num(own, 'dur') ?? 0
  return narrations?.get(attr(identityOf(picture), 'id') ?? '')
}
