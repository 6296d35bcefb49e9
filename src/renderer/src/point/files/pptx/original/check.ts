// A changed file is read again before anybody gets it: each changed slide must say what the deck says.
import type { Archive } from '../../../../office'
import { type DeckData, plainText, type SlideData, type SlideElement } from '../../../model'
import { readChosenSlides } from '../read'
import type { PatchedFile } from './package'
import type { ReadFile, ReadSlide } from './record'

const NEAR = 1.5 // px
const ROOM = 20 // px, and a fifth of the width
const EDGE = 5 // px around a shape that is drawn as a picture here: that of its line, larger or smaller with it

/** A box without words that nobody sees is no matter: some programs leave many behind. */
const isSeen = (el: SlideElement) =>
  el.kind !== 'text' || el.ph || el.field || el.fill || el.line || plainText(el.text).trim()

/** A text that gets a fill is a rectangle to the reader, unless its file calls it a text box. */
const kindOf = ({ kind, shape }: SlideElement) => (kind === 'shape' && shape === 'rect' ? 'text' : kind)

const wordsOf = ({ field, text, table }: SlideElement) =>
  field && field !== 'footer'
    ? ''
    : (table?.rows.flat().join('\n') ?? plainText(text)).replace(/\s+/g, ' ').trim()

type Shown = Partial<SlideData> & Pick<SlideData, 'els'>

/** Of the colour behind a picture nobody sees anything. */
const groundOf = ({ bg, backdrop }: Shown) => (backdrop ? 'picture' : bg)

/**
 * Whether both show the same things, with the same words, in the same places and order. Of what is new in the deck only the
 * place counts: files have another kind for some of it (ink is a picture there), and no other writer would do better.
 */
export function isAlike(
  one: Shown,
  other: Shown,
  isNew: (el: SlideElement) => boolean = () => false,
): boolean {
  const [a, b] = [one.els.filter(isSeen), other.els.filter(isSeen)]
  // The reader gives a text more room across while nothing is painted around it.
  const isNear = (el: SlideElement, as: SlideElement) =>
    (['x', 'y', 'w', 'h'] as const).every(side => {
      const isAcross = side === 'x' || side === 'w'
      const isDrawn = el.src?.startsWith('data:image/svg')
      const room = isDrawn ? EDGE : el.kind === 'text' && isAcross ? ROOM * (1 + el.w / 100) : 0
      return Math.abs(el[side] - as[side]) < NEAR + room
    })
  return (
    a.length === b.length &&
    a.every((el, i) => {
      const isSame = isNew(b[i]) || (kindOf(el) === kindOf(b[i]) && wordsOf(el) === wordsOf(b[i]))
      return isSame && isNear(el, b[i])
    }) &&
    (one.notes ?? '').trim() === (other.notes ?? '').trim() &&
    !one.hidden === !other.hidden &&
    groundOf(one) === groundOf(other) &&
    one.transition?.kind === other.transition?.kind &&
    !one.anims?.length === !other.anims?.length
  )
}

/** The slides to be written anew. */
export async function misread(
  { bytes, changed, anew }: PatchedFile,
  { slides }: DeckData,
  file: Archive,
  read: ReadFile,
): Promise<Set<string>> {
  const asked = slides.filter(({ id }) => changed.has(id) && !anew.has(id))
  if (!asked.length) return new Set()
  const partsOf = (list: readonly SlideData[]) => new Set(list.map(({ id }) => changed.get(id)!))
  const { slides: now } = await readChosenSlides(bytes, partsOf(asked))
  const known = new Set(Object.values(read.slides).flatMap(({ slide }) => slide.els.map(({ id }) => id)))
  const isNew = ({ id, from = '' }: SlideElement) => !known.has(id) && !known.has(from)
  const other = asked.filter(({ id, ...slide }) => {
    const again = now.get(changed.get(id)!)
    return !again || !isAlike(again, slide, isNew)
  })
  if (!other.length) return new Set()
  // A reader that has learned since reads the slide that came otherwise, too: that is no fault of this saving.
  const homes = new Map(other.map(({ id, from = '' }) => [id, read.slides[id] ?? read.slides[from]]))
  const { slides: before } = await readChosenSlides(
    file,
    new Set([...homes.values()].map(({ part }) => part)),
  )
  const isReadAsThen = ({ part, slide }: ReadSlide) => {
    const again = before.get(part)
    return !!again && isAlike(again, slide)
  }
  return new Set(other.map(({ id }) => id).filter(id => isReadAsThen(homes.get(id)!)))
}
