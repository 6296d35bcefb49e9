// The page that the host films for a video: it plays the presentation once and reports where it is.

import { useEffect, useState } from 'react'
import { flushSync } from 'react-dom'
import { bridge } from '../../../../../bridge'
import { ensureFont, startFonts } from '../../../fonts/fonts'
import { backingsOf, resolveTheme, stageWidth } from '../../model'
import { sequence } from '../../motion'
import { deckDir } from '../../text/direction'
import { fontsUsed } from '../../text/fontsUsed'
import { slideSeconds, type VideoPayload, videoSlides } from '../../video/plan'
import { SlideScope, SlideView } from '../render'
import { Player } from './Player'
import type { Cue } from './playback'
import './videoStage.css'

const LEAD_MS = 400
const AFTER_GROUP_MS = 300
const TAIL_MS = 500
const PATIENCE_MS = 20_000

interface Scene {
  payload: VideoPayload
  cue?: Cue // none while everything loads
  onEnd?: () => void
}

/**
 * A negative time counts as 0, which is what a slide that overran its seconds leaves.
 */
const wait = (ms: number) => new Promise(resolve => setTimeout(resolve, Math.max(0, ms)))
const themeFor = ({ deck }: VideoPayload) => resolveTheme(deck.theme, deck.look)

async function fetchFonts(payload: VideoPayload): Promise<void> {
  const els = [...(payload.deck.master ?? []), ...videoSlides(payload.deck).flatMap(({ els }) => els)]
  await startFonts()
  // A font that fails is passed over, and a slow one holds the video up for at most `PATIENCE_MS`.
  // That limit does not cover `startFonts`.
  await Promise.race([
    Promise.allSettled(fontsUsed(themeFor(payload), els).map(ensureFont)),
    wait(PATIENCE_MS),
  ])
}

const firstPicture = (video: HTMLVideoElement) =>
  new Promise(resolve => {
    // An error ends the wait as well as a picture does. Only the first call of `resolve` counts,
    // so the later event or timeout changes nothing.
    for (const type of ['loadeddata', 'error']) video.addEventListener(type, resolve)
    setTimeout(resolve, PATIENCE_MS)
  })

/** Of the slides that stand unseen in the page. */
async function loadFacesAndPictures(): Promise<void> {
  document.body.getBoundingClientRect() // a face is asked for when text is laid out in it
  await Promise.allSettled([
    document.fonts.ready,
    ...Array.from(document.images, image => image.decode()),
    ...Array.from(document.querySelectorAll('video'), firstPicture),
  ])
}

/**
 * Without a host or a payload it returns quietly and reports nothing. Otherwise fonts come first,
 * then the hidden slides, then one cue after another.
 */
async function play(draw: (scene: Scene) => void): Promise<void> {
  const host = bridge?.video
  const payload = (await host?.payload()) as VideoPayload | null
  if (!host || !payload) return
  // Settles when the player calls `onEnd`: after the entrance for a new visit, after the group for
  // a later step. The next cue must wait for this.
  const playCue = (cue: Cue) => new Promise<void>(onEnd => draw({ payload, cue, onEnd }))

  await fetchFonts(payload)
  // Without a cue all slides are mounted for loading. `draw` is synchronous, so the next line
  // already finds their images and videos in the document.
  draw({ payload })
  await loadFacesAndPictures()
  await wait(LEAD_MS)

  const slides = videoSlides(payload.deck)
  for (const [index, slide] of slides.entries()) {
    // Taken before the slide enters, so its transition and groups count towards its time: of 5
    // seconds, 3.2 spent on them leave 1.8 to wait at the end.
    const ends = performance.now() + slideSeconds(slide, payload) * 1000
    // `number` is the place in the whole deck, while `index` counts only the slides of the video.
    // A new `visit` makes the player enter the slide rather than advance.
    const cue = {
      slide,
      number: payload.deck.slides.indexOf(slide) + 1,
      visit: index,
      entering: true,
      step: 0,
    }
    // Not awaited yet: the slide is drawn by now, and the host must hear of it before its
    // transition has run.
    const entered = playCue(cue)
    if (!index) host.report({ kind: 'ready' }) // the first picture of the video is one of its first slide
    host.report({ kind: 'slide', index, total: slides.length, id: slide.id })
    await entered
    // `step` counts the groups that have played, so key 0 leads to step 1. The visit stays the
    // same, and the player animates just that group.
    for (const played of sequence(slide).groups.keys()) {
      await playCue({ ...cue, step: played + 1 })
      await wait(AFTER_GROUP_MS)
    }
    await wait(ends - performance.now())
  }
  await wait(TAIL_MS)
  host.report({ kind: 'done' })
}

function fail(error: unknown): void {
  console.error('[video stage]', error)
  bridge?.video.report({ kind: 'failed' })
}

function Slides({ payload, cue, onEnd }: Scene) {
  const { deck } = payload
  // Resolved once, so every cue brings the same theme object, on which the player's memo depends.
  const [theme] = useState(() => themeFor(payload))
  return (
    <SlideScope
      slides={deck.slides}
      dir={deckDir(deck)}
      master={deck.master}
      backings={backingsOf(deck)}
      stageW={stageWidth(deck.look)}
      exporting
    >
      <div className="video-loading" hidden={!!cue}>
        {videoSlides(deck).map(slide => (
          <SlideView key={slide.id} slide={slide} theme={theme} width={innerWidth} />
        ))}
      </div>
      {cue && (
        <Player cue={cue} theme={theme} width={innerWidth} live silent onEntered={onEnd} onPlayed={onEnd} />
      )}
    </SlideScope>
  )
}

export default function VideoExportStage() {
  const [scene, setScene] = useState<Scene>()
  useEffect(() => {
    const onError = ({ error }: ErrorEvent) => fail(error) // what a slide throws while it is drawn
    addEventListener('error', onError)
    // `flushSync` cannot work while React is rendering or running effects. `play` awaits the
    // payload before its first draw, so it is clear of this effect by then.
    play(scene => flushSync(() => setScene(scene))).catch(fail)
    return () => removeEventListener('error', onError)
  }, [])
  return <div className="video-stage">{scene && <Slides {...scene} />}</div>
}
