// Shapes with words that earlier versions took apart when they opened a file: a drawing, and a text on it. Today each is one
// thing, so these become one too, in the deck and in the record of what the file had.

import type * as Y from 'yjs'
import {
  carriedIn,
  openAsRead,
  packAsRead,
  parseXml,
  signedAddress,
  type XmlElement,
} from '../../../../office'
import { Deck, type SlideAnimation, type SlideData, type SlideElement } from '../../../model'
import { FREE, isPresetFigure } from '../../../outlines'
import { drawnShapeOf } from '../drawnShapes'
import { PPTX_SHAPES } from '../names'
import { rounded } from '../read/frames'
import { freeOutline, guidesOf } from '../read/freeform'
import { attr, keyOf } from '../read/nodes'

/** Of what the program does by itself: no step of undo, and no change by the user. */
export const JOINING = 'joining'

interface ReadSlide {
  slide: SlideData
  places: Record<string, string>
  frames: Record<string, unknown>
}
interface Pair {
  figure: SlideElement
  words: SlideElement
}

function outlineOf(geometry: XmlElement, frame: { w: number; h: number }): Partial<SlideElement> | undefined {
  const preset = attr(geometry, 'prst')
  if (preset) {
    const shape = keyOf(PPTX_SHAPES, preset) ?? (isPresetFigure(preset) ? preset : undefined)
    return shape ? { shape, guides: guidesOf(geometry) } : undefined
  }
  const holder = { name: 'p:spPr', local: 'spPr', attributes: {}, children: [geometry] }
  const free = freeOutline(holder, frame, { takeRoom: () => true })
  return free && { shape: FREE, ...free }
}

/** Undefined for a drawing that can be no shape of a deck, and for words at its top, which stay a text of their own. */
function joined({ figure, words }: Pair): SlideElement | undefined {
  const drawn = drawnShapeOf(figure)
  if (!drawn || drawn.head || drawn.tail || words.ph || (words.valign ?? 'top') === 'top') return undefined
  const [left, top] = [drawn.left * figure.w, drawn.top * figure.h]
  const frame = {
    ...{ x: rounded(figure.x + left), y: rounded(figure.y + top) },
    ...{ w: rounded(figure.w - 2 * left), h: rounded(figure.h - 2 * top) },
  }
  const outline = outlineOf(parseXml(drawn.geometry), frame)
  if (!outline) return undefined
  const { rot, flipH, flipV, shadow, glow } = figure
  const line = drawn.line === 'none' ? {} : { line: drawn.line, lineW: drawn.lineW }
  return {
    ...{ ...words, ...frame, rot, flipH, flipV, shadow, glow },
    ...{ kind: 'shape', ...outline, fill: drawn.fill, ...line },
  }
}

const homeOf = ({ id, from }: Pick<SlideElement, 'id' | 'from'>) => from ?? id

/** Each with its words on it as the file had them. */
function pairsIn({ slide, places }: ReadSlide): Pair[] {
  const at = new Map<string, SlideElement[]>()
  for (const el of slide.els) if (places[el.id]) at.set(places[el.id], [...(at.get(places[el.id]) ?? []), el])
  return [...at.values()].flatMap(([figure, words, ...more]) => {
    const isPair = figure.kind === 'image' && words?.text && !more.length
    return isPair ? [{ figure, words }] : []
  })
}

const isStill = (one: Pair, as: Pair) =>
  (['x', 'y'] as const).every(
    side => Math.abs(one.words[side] - one.figure[side] - (as.words[side] - as.figure[side])) < 1,
  ) &&
  (['figure', 'words'] as const).every(piece =>
    (['w', 'h'] as const).every(side => Math.abs(one[piece][side] - as[piece][side]) < 1),
  )

/** Effects of the drawing are those of its words. */
const withoutFigure = (anims: readonly SlideAnimation[], { figure, words }: Pair): SlideAnimation[] =>
  anims
    .filter(anim => anim.el !== figure.id || !anims.some(other => other.el === words.id))
    .map(anim => ({
      ...anim,
      el: anim.el === figure.id ? words.id : anim.el,
      ...(anim.trigger && { trigger: anim.trigger === figure.id ? words.id : anim.trigger }),
    }))

/** On all slides that have it; undefined where somebody has moved, changed or deleted one of the two. */
function standingPairs(
  slides: readonly SlideData[],
  pair: Pair,
): { slide: SlideData; pair: Pair }[] | undefined {
  const found = slides.flatMap(slide => {
    const [figure, words] = [pair.figure, pair.words].map(({ id }) => slide.els.find(el => homeOf(el) === id))
    return figure || words ? [{ slide, pair: { figure, words } }] : []
  })
  const isWhole = found.every(
    ({ pair: { figure, words } }) =>
      figure &&
      words &&
      signedAddress(figure.src ?? '') === pair.figure.src &&
      isStill({ figure, words }, pair),
  )
  return isWhole ? (found as { slide: SlideData; pair: Pair }[]) : undefined
}

function joinOn(deck: Deck, slideId: string, pair: Pair): void {
  deck.updateEl(slideId, pair.words.id, joined(pair)!)
  deck.removeEls(slideId, [pair.figure.id])
  const { anims } = deck.slide(slideId)!
  if (anims) deck.setSlide(slideId, { anims: withoutFigure(anims, pair) })
}

function joinIn(read: ReadSlide, pair: Pair, whole: SlideElement): void {
  const { els, anims } = read.slide
  read.slide = {
    ...read.slide,
    els: els.filter(el => el.id !== pair.figure.id).map(el => (el.id === whole.id ? whole : el)),
    ...(anims && { anims: withoutFigure(anims, pair) }),
  }
  delete read.places[pair.figure.id]
  delete read.frames[whole.id]
}

const holdsDrawing = (ydoc: Y.Doc): boolean =>
  [...ydoc.getMap<Y.Map<Y.Map<unknown>>>('slides').values()].some(slide =>
    [...(slide.get('els')?.values() ?? [])].some(
      el => (el as SlideElement).kind === 'image' && /^data:image\/svg/.test((el as SlideElement).src ?? ''),
    ),
  )

/** Called once, when a document is shown. */
export function joinPieces(ydoc: Y.Doc): void {
  const { asRead } = carriedIn(ydoc) ?? {}
  if (!asRead || !holdsDrawing(ydoc)) return
  const deck = new Deck(ydoc)
  try {
    const slides = deck.all()
    if (!slides.some(({ els }) => els.some(el => drawnShapeOf(el)))) return
    const record = openAsRead(asRead) as { slides?: Record<string, ReadSlide> } | undefined
    const found = Object.values(record?.slides ?? {}).flatMap(read =>
      pairsIn(read).flatMap(pair => {
        const standing = standingPairs(slides, pair) ?? []
        const src = standing[0]?.pair.figure.src
        const whole = src && joined({ ...pair, figure: { ...pair.figure, src } })
        return whole ? [{ read, pair, whole, standing }] : []
      }),
    )
    if (!found.length) return
    deck.transact(() => {
      for (const { read, pair, whole, standing } of found) {
        for (const { slide, pair: here } of standing) joinOn(deck, slide.id, here)
        joinIn(read, pair, whole)
      }
      ydoc.getMap('carried').set('asRead', packAsRead(record))
    }, JOINING)
  } finally {
    deck.destroy()
  }
}
