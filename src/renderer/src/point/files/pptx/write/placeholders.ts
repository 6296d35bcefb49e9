// Placeholders as they stand in layouts. One that looks as its file's layout has it takes all from there, as its owner's do.

import { tag } from '../../../../office'
import { backingsOf, boxesInColors, type SlideElement } from '../../../model'
import type { Identity, SlideContext } from './context'

// The index of a placeholder that its layout lacks. LibreOffice would draw a footer or a number where the layout has it.
const UNMATCHED = 2 ** 32 - 1

export const PLACEHOLDERS = {
  title: '<p:ph type="title"/>',
  subtitle: tag('p:ph', { type: 'subTitle', idx: UNMATCHED }),
  body: tag('p:ph', { type: 'body', idx: UNMATCHED }),
  date: tag('p:ph', { type: 'dt', idx: UNMATCHED }),
  footer: tag('p:ph', { type: 'ftr', idx: UNMATCHED }),
  slidenum: tag('p:ph', { type: 'sldNum', idx: UNMATCHED }),
}

/** In a layout of the deck's file, its bodies have their numbers. */
export function placeholderXml({ layout }: SlideContext, { placeholder, nth = 0 }: Identity): string {
  if (!placeholder) return ''
  const body = placeholder === 'body' ? layout?.bodies[nth] : undefined
  if (!body) return PLACEHOLDERS[placeholder]
  const [type, idx] = body.split(' ')
  return tag('p:ph', { type: type || undefined, idx: idx || undefined })
}

type Box = Partial<SlideElement>

/** What a box may have otherwise and still look like another. */
const NO_LOOK = [
  'id',
  'x',
  'y',
  'w',
  'h',
  'z',
  'text',
  'name',
  'alt',
  'lang',
  'noProof',
  'from',
  'dir',
  'hide',
  'action',
]
const looksLike = (el: Box, box: Box) =>
  [...new Set([...Object.keys(el), ...Object.keys(box)])].every(
    name =>
      NO_LOOK.includes(name) ||
      JSON.stringify(el[name as keyof Box]) === JSON.stringify(box[name as keyof Box]),
  )
const isAt = (el: Box, box: Box) => (['x', 'y', 'w', 'h'] as const).every(side => el[side] === box[side])

export interface LayoutHolder {
  xml: string
  /** It stands where the layout has it, and the layout has no other by that name: LibreOffice numbers none of them. */
  isInPlace: boolean
}

export function layoutHolder(slide: SlideContext, el: SlideElement): LayoutHolder | undefined {
  const { file, layout, fileLayout } = slide
  if (layout?.isForeign) return undefined
  const design = file.deck.design?.layouts.find(({ id }) => id === fileLayout)
  // A file that is added to has the colours that its deck has now.
  const isAdded = !!design && !!file.prefix
  const all = isAdded ? boxesInColors(design, file.deck.look, backingsOf(file.deck)) : design?.boxes
  const boxes = all?.filter(({ ph }) => ph === el.ph) ?? []
  const box = boxes.find(each => isAt(el, each)) ?? (boxes.length === 1 ? boxes[0] : undefined)
  const holders = (layout && el.ph && file.carried?.holdersIn(layout.part, el.ph)) || []
  if (!box || holders.length !== boxes.length || !looksLike(el, box)) return undefined
  const { hasCustomPrompt: _prompt, ...attributes } = holders[boxes.indexOf(box)]
  const namesakes = holders.filter(({ type, idx }) => type === attributes.type && idx === attributes.idx)
  return { xml: tag('p:ph', attributes), isInPlace: isAt(el, box) && namesakes.length === 1 }
}
