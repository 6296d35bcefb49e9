// What a video of a presentation holds: its slides, their times and sounds, and its size.

import { type DeckData, type SlideData, STAGE_H, WIDE_STAGE_W } from '../model'
import { transitionSeconds } from '../motion'

export type VideoQuality = '1080' | '720' | '480'

export interface VideoTiming {
  useTimings: boolean
  secs: number // of a slide without a timing
}
export interface VideoOptions extends VideoTiming {
  quality: VideoQuality
}
export interface VideoPayload extends VideoTiming {
  deck: DeckData
}

export interface SlideSound {
  sound: string // the id of a built-in sound, or a data address
  at: number // seconds after the slide is entered
  endsWithSlide?: boolean
}

export const BITRATE: Record<VideoQuality, number> = { 1080: 8_000_000, 720: 5_000_000, 480: 2_500_000 }

export const videoSlides = ({ slides }: DeckData): SlideData[] => slides.filter(({ hidden }) => !hidden)

export function slideSeconds(
  { transition, narration }: SlideData,
  { useTimings, secs }: VideoTiming,
): number {
  const coming = transitionSeconds(transition)
  if (useTimings && transition?.after !== undefined) return transition.after + coming
  return Math.max(secs, (useTimings ? (narration?.dur ?? 0) : 0) + coming)
}

export const videoSeconds = (payload: VideoPayload): number =>
  Math.round(videoSlides(payload.deck).reduce((sum, slide) => sum + slideSeconds(slide, payload), 0))

export function videoSize(quality: VideoQuality, stageW = WIDE_STAGE_W): { width: number; height: number } {
  const height = Number(quality)
  return { width: 2 * Math.round((height * stageW) / STAGE_H / 2), height }
}

/** A camera's clip runs from the moment its slide is drawn; a narration waits for the transition. */
export function soundsOf({ transition, narration, els }: SlideData, useTimings: boolean): SlideSound[] {
  const sounds: SlideSound[] = transition?.sound ? [{ sound: transition.sound, at: 0 }] : []
  if (!useTimings) return sounds
  if (narration) sounds.push({ sound: narration.src, at: transitionSeconds(transition), endsWithSlide: true })
  for (const { kind, src, hide } of els) {
    if (kind === 'camera' && src && !hide) sounds.push({ sound: src, at: 0, endsWithSlide: true })
  }
  return sounds
}
