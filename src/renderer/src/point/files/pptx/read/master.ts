// The deck's own Slide Master, which a file holds as named shapes on every slide that shows it.

import { type DeckData, newId, type SlideData, type SlideElement } from '../../../model'
import { BAND_NAME, FIXED_DATE, MASTER_NAME } from '../names'

const isOfMaster = ({ name }: SlideElement) => !!name?.startsWith(MASTER_NAME)

function masterElement({ name = '', ...el }: SlideElement): SlideElement {
  const own = { ...el, id: newId() }
  const role = name.split(' ').at(-1)
  if (role === 'slidenum') return { ...own, field: role, text: undefined }
  if (role === 'date') return { ...own, field: role, fmt: own.fmt ?? 'medium', text: undefined }
  if (role === 'footer') return { ...own, field: role }
  return role === FIXED_DATE ? { ...own, field: 'date' } : own
}

/** The theme draws its stripe itself. */
export const withoutBand = (slide: SlideData): SlideData => ({
  ...slide,
  els: slide.els.filter(({ name }) => name !== BAND_NAME),
})

const BAND_HEIGHT = 10

const isBand = ({ name, x, y, h }: SlideElement) =>
  name === BAND_NAME && x === 0 && y === 0 && h <= BAND_HEIGHT

/** LibreOffice keeps the theme's stripe beside the master's shapes. No theme draws it then, so it is one of them. */
const masterOn = ({ els }: Pick<SlideData, 'els'>): SlideElement[] =>
  els.some(isOfMaster) ? els.filter(el => isOfMaster(el) || isBand(el)) : []

export function slideWithoutMaster(slide: SlideData): SlideData {
  const shown = masterOn(slide)
  return { ...slide, els: slide.els.filter(el => !shown.includes(el)) }
}

/** As the deck has them: its master stands in none. */
export const withoutMaster = <Layer extends Pick<SlideData, 'els'>>(layer: Layer): Layer => ({
  ...layer,
  els: layer.els.filter(el => !isOfMaster(el)),
})

/** A file of another program has it on its own masters once it was saved there, and maybe copies on some slides besides. */
export function liftMaster(
  slides: SlideData[],
  design: DeckData['design'],
  isMade: boolean,
): Pick<DeckData, 'slides' | 'master' | 'design'> {
  const layers = design ? [...design.masters, ...design.layouts] : []
  const holder = (isMade ? [...slides, ...layers] : [...layers, ...slides]).find(({ els }) =>
    els.some(isOfMaster),
  )
  if (!holder) return { slides, design }
  const isOnSlides = slides.some(slide => slide === holder)
  return {
    master: (isOnSlides ? masterOn(holder) : holder.els.filter(isOfMaster)).map(masterElement),
    design: design && {
      masters: design.masters.map(withoutMaster),
      layouts: design.layouts.map(withoutMaster),
    },
    slides: slides.map(slide => ({
      ...slideWithoutMaster(slide),
      hideMaster: slide.hideMaster || (isOnSlides && !slide.els.some(isOfMaster)) || undefined,
    })),
  }
}
