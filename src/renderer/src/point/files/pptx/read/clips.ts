// Videos and sounds: pictures that name a recording.

import type { XmlElement } from '../../../../office'
import { youtubeId } from '../../../media/addresses'
import type { SlideElement } from '../../../model'
import { attr, child, children, first, lookUp, type Node, num, prefixed } from './nodes'
import { ownOf } from './objectProps'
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

/** The seconds of a slide's narration; undefined for any other clip. */
export const narrationSeconds = (own: Node): number | undefined =>
  attr(own, 'kind') === 'narration' ? (num(own, 'dur') ?? 0) : undefined
