// Pictures and recordings as bytes that can be handed to a worker. Copying their text there would hold up the page.

import { nextTask } from '../../../../../../common/nextTask'
import { fromBase64 } from '../../../../office'
import { type DeckData, isArtworkChanged, mappedArtwork, type SlideElement } from '../../../model'
import { SHORT_ADDRESS } from '../drawnShapes'
import type { MediaData } from './context'

const SLICE = 2 ** 18 // letters of Base64, in fours
const LONGEST_TURN_MS = 5

function withAddresses(deck: DeckData, change: (src: string) => string): DeckData {
  const changed = (el: SlideElement) => ({
    ...el,
    src: el.src && change(el.src),
    poster: el.poster && change(el.poster),
  })
  const slides = deck.slides.map(({ els, narration, backdrop, ...slide }) => ({
    ...slide,
    els: els.map(changed),
    backdrop: backdrop && change(backdrop),
    narration: narration && { ...narration, src: change(narration.src) },
  }))
  // Without changes the file has it all.
  const design = isArtworkChanged(deck.design) ? mappedArtwork(deck.design!, changed) : deck.design
  return { ...deck, slides, master: deck.master?.map(changed), design }
}

/** Nothing for an address that is not plain Base64: the writer reads that one itself. */
async function decode(src: string, pause: () => Promise<void>): Promise<MediaData | undefined> {
  const [head, type] = /^data:([^;,]*)[^,]*;base64,/i.exec(src.slice(0, 200)) ?? []
  if (!head) return undefined
  const bytes = new Uint8Array(Math.ceil((src.length - head.length) * 0.75))
  let length = 0
  for (let at = head.length; at < src.length; at += SLICE) {
    try {
      const piece = fromBase64(src.slice(at, at + SLICE))
      bytes.set(piece, length)
      length += piece.length
    } catch {
      return undefined
    }
    await pause()
  }
  return { type: type.toLowerCase(), bytes: bytes.subarray(0, length) }
}

/** In the decks that come back, a long data address is a short key of `decoded`. */
export async function handOver(
  ...decks: DeckData[]
): Promise<{ decks: DeckData[]; decoded: Map<string, MediaData> }> {
  const keys = new Map<string, string>()
  const note = (src: string) => {
    if (src.length > SHORT_ADDRESS) keys.set(src, src)
    return src
  }
  for (const deck of decks) withAddresses(deck, note)
  let since = performance.now()
  const pause = async () => {
    if (performance.now() - since < LONGEST_TURN_MS) return
    await nextTask()
    since = performance.now()
  }
  const decoded = new Map<string, MediaData>()
  for (const src of keys.keys()) {
    const data = await decode(src, pause)
    if (!data) continue
    const key = `data:${data.type};decoded,${decoded.size}`
    decoded.set(key, data)
    keys.set(src, key)
  }
  return { decks: decks.map(deck => withAddresses(deck, src => keys.get(src) ?? src)), decoded }
}
