// A slide's narration among its effects: other programs play a recording by itself only where these start it.

import { tag } from '../../../../office'
import type { SlideAnimation, SlideData, SlideElement } from '../../../model'
import { NOTHING_KEPT, timingXml } from './timing'

const SPEAKER: SlideElement = { id: '~narration', kind: 'media', x: 0, y: 0, w: 0, h: 0 }
/** Takes no time, so that what comes after it does not wait for the end of the recording. */
const START: SlideAnimation = {
  ...{ id: SPEAKER.id, el: SPEAKER.id, type: 'entr', effect: 'appear' },
  ...{ start: 'with', dur: 0, delay: 0 },
}

function startXml(target: string, seconds: number): string {
  const time = tag('p:cTn', { id: 2, dur: Math.round(seconds * 1000) || 'indefinite', fill: 'hold' })
  const command = tag('p:cmd', { type: 'call', cmd: 'playFrom(0.0)' }, tag('p:cBhvr', {}, time + target))
  const preset = { presetID: 1, presetClass: 'mediacall', presetSubtype: 0 }
  const content = `<p:stCondLst><p:cond delay="0"/></p:stCondLst>${tag('p:childTnLst', {}, command)}`
  return tag('p:par', {}, tag('p:cTn', { id: 1, ...preset, fill: 'hold', nodeType: 'withEffect' }, content))
}

/** Its sign is not shown, and it ends with the slide. */
function recordingXml(target: string): string {
  const conditions =
    '<p:stCondLst><p:cond delay="indefinite"/></p:stCondLst>' +
    '<p:endCondLst><p:cond evt="onStopAudio" delay="0"><p:tgtEl><p:sldTgt/></p:tgtEl></p:cond></p:endCondLst>'
  const time = tag('p:cTn', { id: 1, fill: 'hold', display: 0 }, conditions)
  const node = tag('p:cMediaNode', { vol: 100000, showWhenStopped: 0 }, time + target)
  return tag('p:audio', { isNarration: 1 }, node)
}

/** `spid` is the shape that holds the narration. */
export function narratedTimingXml(
  slide: SlideData,
  shapeIds: ReadonlyMap<string, string>,
  size: { w: number; h: number },
  spid: string,
  kept = NOTHING_KEPT,
): string {
  const { els, anims = [], narration } = slide
  const target = tag('p:tgtEl', {}, tag('p:spTgt', { spid }))
  const start = startXml(target, narration?.dur ?? 0)
  return timingXml(
    { ...slide, els: [...els, SPEAKER], anims: [START, ...anims] },
    new Map([...shapeIds, [SPEAKER.id, spid]]),
    size,
    {
      ...kept,
      effect: anim => (anim.id === START.id ? start : kept.effect(anim)),
      clips: kept.clips + recordingXml(target),
    },
  )
}
