// The Slide Master, which a file holds as named shapes on every slide that shows it.

import { type DeckData, newId, type SlideData, type SlideElement } from '../../../model'
import { BAND_NAME, MASTER_NAME } from '../names'

const isOfMaster = ({ name }: SlideElement) => !!name?.startsWith(MASTER_NAME)

function masterElement({ name = '', ...el }: SlideElement): SlideElement {
  const own = { ...el, id: newId() }
  if (name.endsWith(' slidenum')) return { ...own, field: 'slidenum', text: undefined }
  return name.endsWith(' date') ? { ...own, field: 'date', fmt: 'medium', text: undefined } : own
}

/** The theme draws its stripe itself. */
export const withoutBand = (slide: SlideData): SlideData => ({
  ...slide,
  els: slide.els.filter(({ name }) => name !== BAND_NAME),
})

export function liftMaster(slides: SlideData[]): Pick<DeckData, 'slides' | 'master'> {
  const shown = slides.find(({ els }) => els.some(isOfMaster))
  if (!shown) return { slides }
  return {
    master: shown.els.filter(isOfMaster).map(masterElement),
    slides: slides.map(slide => ({
      ...slide,
      els: slide.els.filter(el => !isOfMaster(el)),
      hideMaster: slide.hideMaster || !slide.els.some(isOfMaster) || undefined,
    })),
  }
}
