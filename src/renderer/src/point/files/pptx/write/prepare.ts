// What only a page can do for a PPTX: pictures of drawings and ink, sounds, dates and addresses.

import { svgDataUrl } from '../../../../drawing'
import { tr } from '../../../../i18n'
import { embedAddress } from '../../../../lib/videoService'
import { readDataUrl, tag } from '../../../../office'
import { fitsFile, redrawn } from '../../../../pictures/forFiles'
import { drawingThemeOf, formatDate, themedPicture } from '../../../insert'
import { youtubeId } from '../../../media'
import {
  BLACK,
  backingsOf,
  type DeckData,
  type DeckTheme,
  isArtworkChanged,
  mappedArtwork,
  PROMPTS,
  resolveTheme,
  type SlideElement,
  STAGE_H,
  slideGround,
  stageWidth,
  textOf,
} from '../../../model'
import { isSoundFile, soundWav } from '../../../motion'
import { drawnShapeOf } from '../drawnShapes'
import { chartOf } from './chartData'
import type { PptxInput } from './context'
import { handOver } from './handOver'
import { FILE_PICTURES } from './media'

type Size = Pick<SlideElement, 'w' | 'h'>

const SHARPNESS = 2
const LONGEST_SIDE = 8192 // px; a box may be far larger than its slide

const svgOf = ({ w, h }: Size, content: string) =>
  svgDataUrl(
    tag(
      'svg',
      { xmlns: 'http://www.w3.org/2000/svg', viewBox: `0 0 ${w} ${h}`, preserveAspectRatio: 'none' },
      content,
    ),
  )

const COVERS = {
  audio: {
    size: { w: 96, h: 96 },
    content:
      '<rect width="96" height="96" fill="#fff" stroke="#dbdbdb" stroke-width="2"/>' +
      '<path d="M26 40h10l14-12v40L36 56H26zM59 39a13 13 0 0 1 0 18M66 32a23 23 0 0 1 0 32" fill="none" ' +
      'stroke="#2b3036" stroke-width="4" stroke-linejoin="round" stroke-linecap="round"/>',
  },
  video: {
    size: { w: 640, h: 360 },
    content: '<rect width="640" height="360" fill="#16181c"/><path d="M300 150l52 30-52 30z" fill="#fff"/>',
  },
}

function inkPicture({ path, vw, vh, w, h, line = BLACK, lineW = 3, alpha, pencil }: SlideElement): string {
  const stroke = {
    stroke: line,
    'stroke-width': lineW,
    'stroke-linecap': (alpha ?? 1) < 1 ? 'square' : 'round',
    'stroke-linejoin': 'round',
    opacity: alpha ?? (pencil ? 0.85 : 1),
  }
  return svgOf({ w: vw || w, h: vh || h }, tag('path', { d: path, fill: 'none', ...stroke }))
}

/** One that cannot be decoded keeps its address, and the writer reports it. */
async function forFile(src: string, { w, h }: Size): Promise<string> {
  const [width, height] = [w, h].map(side =>
    Math.min(LONGEST_SIDE, Math.max(1, Math.round(side * SHARPNESS))),
  )
  try {
    const data = readDataUrl(src)
    if (!data) return src
    return await redrawn(new Blob([data.bytes], { type: data.type }), { width, height })
  } catch (error) {
    console.warn('[save presentation]', error)
    return src
  }
}

/** As it is seen now. */
function asShown(el: SlideElement, theme: DeckTheme, bg?: string): SlideElement {
  if (el.field === 'date' && el.fmt) return { ...el, text: textOf([formatDate(el.fmt)]) }
  if (el.kind === 'ink' && el.path) return { ...el, src: inkPicture(el) }
  if (el.online) {
    const id = youtubeId(el.online)
    return { ...el, src: undefined, online: id && embedAddress(id) }
  }
  if (el.kind !== 'image' || !el.drawing) return el
  return { ...el, src: chartOf(el) ? undefined : themedPicture(el, drawingThemeOf(theme, bg)) }
}

const pictureField = ({ kind }: SlideElement) => (kind === 'image' || kind === 'ink' ? 'src' : 'poster')

/** Each picture that the file cannot hold as it is, drawn once, for the largest box that shows it. */
async function redrawnPictures(els: SlideElement[]): Promise<Map<string, string>> {
  const boxes = new Map<string, Size>()
  for (const el of els) {
    const src = el[pictureField(el)]
    if (!src || drawnShapeOf(el)) continue
    const { w = 0, h = 0 } = boxes.get(src) ?? {}
    boxes.set(src, { w: Math.max(w, el.w), h: Math.max(h, el.h) })
  }
  const drawn = new Map<string, string>()
  for (const [src, box] of boxes) if (!fitsFile(src, FILE_PICTURES)) drawn.set(src, await forFile(src, box))
  return drawn
}

async function builtInSounds({ slides }: DeckData): Promise<Map<string, Uint8Array>> {
  const sounds = new Map<string, Uint8Array>()
  for (const sound of new Set(slides.map(({ transition }) => transition?.sound))) {
    if (!sound || isSoundFile(sound)) continue
    const wav = await soundWav(sound).catch(error => console.warn('[save presentation]', error))
    if (wav) sounds.set(sound, wav)
  }
  return sounds
}

async function drawnCovers(): Promise<PptxInput['covers']> {
  const draw = ({ size, content }: typeof COVERS.audio) => forFile(svgOf(size, content), size)
  return { audio: await draw(COVERS.audio), video: await draw(COVERS.video) }
}

/** `withPlain` is for a file that is compared with the deck as it is. */
export async function preparePptx(
  deck: DeckData,
  withPlain = false,
): Promise<Omit<PptxInput, 'title' | 'rtl'>> {
  const theme = resolveTheme(deck.theme, deck.look)
  const backings = backingsOf(deck)
  const master = (deck.master ?? []).map(el => asShown(el, theme))
  const design = isArtworkChanged(deck.design)
    ? mappedArtwork(deck.design!, el => asShown(el, theme))
    : undefined
  const artwork = [...(design?.masters ?? []), ...(design?.layouts ?? [])].flatMap(({ els }) => els)
  const slides = deck.slides.map(slide => ({
    ...slide,
    els: slide.els.map(el => asShown(el, theme, slideGround(slide, backings).bg)),
  }))
  const els = [...master, ...artwork, ...(design?.changed ?? []), ...slides.flatMap(slide => slide.els)]
  const stage = { id: '', kind: 'image', x: 0, y: 0, w: stageWidth(deck.look), h: STAGE_H } as const
  const backdrops = slides.flatMap(({ backdrop }) => (backdrop ? { ...stage, src: backdrop } : []))
  const redrawn = await redrawnPictures([...els, ...backdrops])
  const withPicture = (el: SlideElement) => {
    const png = redrawn.get(el[pictureField(el)] ?? '')
    return png && !drawnShapeOf(el) ? { ...el, [pictureField(el)]: png } : el
  }
  const hasMedia =
    els.some(({ kind }) => kind === 'media' || kind === 'camera') || slides.some(slide => slide.narration)
  const drawn: DeckData = {
    ...deck,
    master: master.map(withPicture),
    design: design ? mappedArtwork(design, withPicture) : deck.design,
    slides: slides.map(slide => ({
      ...slide,
      backdrop: redrawn.get(slide.backdrop ?? '') ?? slide.backdrop,
      els: slide.els.map(withPicture),
    })),
  }
  const { decks, decoded } = await handOver(drawn, ...(withPlain ? [deck] : []))
  return {
    ...{ deck: decks[0], plain: decks[1], decoded },
    defaultSection: tr('المقطع الافتراضي'),
    prompts: { title: tr(PROMPTS.title), subtitle: tr(PROMPTS.subtitle), body: tr(PROMPTS.body) },
    sounds: await builtInSounds(deck),
    covers: hasMedia ? await drawnCovers() : undefined,
  }
}
