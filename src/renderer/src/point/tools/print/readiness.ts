// Waiting for the fonts and pictures of printed pages. What cannot be had in time is printed as the screen shows it.

import { ensureFont, fontState } from '../../../fonts'
import type { Controller } from '../../commands'
import { fontsUsed } from '../../text/fontsUsed'

/** For what comes over the network or through a video decoder. */
const PATIENCE_MS = 5000
const FIRST_FRAME_S = 0.001

const atMost = (waits: Promise<unknown>[]) =>
  Promise.race([Promise.allSettled(waits), new Promise(resolve => setTimeout(resolve, PATIENCE_MS))])

const settled = (element: HTMLElement, done: 'load' | 'seeked') =>
  new Promise(resolve => {
    for (const type of [done, 'error']) element.addEventListener(type, resolve, { once: true })
  })

// Not decode(): photographs go into a PDF as they are stored, and hundreds would be unpacked for nothing.
const loaded = async (image: HTMLImageElement) => image.complete || settled(image, 'load')

/** A video that was never on screen has no frame to paint until it has sought one. */
async function hasFrame(video: HTMLVideoElement): Promise<void> {
  if (video.error) return
  video.currentTime = FIRST_FRAME_S
  await settled(video, 'seeked')
}

function coverLoaded({ style }: HTMLElement) {
  const src = /^url\("(.+)"\)$/.exec(style.backgroundImage)?.[1]
  return src ? loaded(Object.assign(new Image(), { src })) : Promise.resolve()
}

export function deckFontsReady({ theme, slides, deck }: Controller): Promise<unknown> {
  const els = [...slides.flatMap(({ els }) => els), ...(deck.master()?.els ?? [])]
  const families = fontsUsed(theme, els).filter(family => fontState(family) !== 'failed')
  return atMost(families.map(ensureFont))
}

export async function pagesReady(pages: HTMLElement): Promise<void> {
  pages.getBoundingClientRect() // laying the text out is what asks for its fonts
  await Promise.all([
    document.fonts.ready,
    ...[...pages.querySelectorAll('img')].map(loaded),
    atMost([
      ...[...pages.querySelectorAll('video')].map(hasFrame),
      ...[...pages.querySelectorAll<HTMLElement>('.slide-video.cover')].map(coverLoaded),
    ]),
  ])
}
