// The deck's own Slide Master, which a file holds as named shapes on every slide that shows it.

import { type DeckData, type FileBacking, newId, type SlideData, type SlideElement } from '../../../model'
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

/** Or on the masters of another program's file, into which it was saved. */
export function liftMaster(
  slides: SlideData[],
  design: DeckData['design'],
): Pick<DeckData, 'slides' | 'master' | 'design'> {
  const holder = design && [...design.masters, ...design.layouts].find(({ els }) => els.some(isOfMaster))
  if (holder) {
    const bare = <Layer extends FileBacking>(layer: Layer): Layer => ({
      ...layer,
      els: layer.els.filter(el => !isOfMaster(el)),
    })
    return {
      slides,
      master: holder.els.filter(isOfMaster).map(masterElement),
      design: { masters: design.masters.map(bare), layouts: design.layouts.map(bare) },
    }
  }
  const shown = slides.find(({ els }) => els.some(isOfMaster))
  if (!shown) return { slides, design }
  return {
    design,
    master: shown.els.filter(isOfMaster).map(masterElement),
    slides: slides.map(slide => ({
      ...slide,
      els: slide.els.filter(el => !isOfMaster(el)),
      hideMaster: slide.hideMaster || !slide.els.some(isOfMaster) || undefined,
    })),
  }
}
