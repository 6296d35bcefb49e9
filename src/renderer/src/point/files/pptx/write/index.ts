// A deck as a PPTX or PPSX package. It needs no page: prepare.ts does beforehand what does.

import { addSensitivity, cleanSensitivity } from '../../../../lib/sensitivity'
import { type Archive, PackageWriter, signedAddress } from '../../../../office'
import { NO_PROPERTIES } from '../../../../office/customProperties'
import { resolveTheme, stageWidth } from '../../../model'
import { withSections } from '../keptSections'
import { withArtwork } from '../original/artwork'
import { CarriedParts } from './carriedParts'
import type { FileContext, PptxFile, PptxInput } from './context'
import { addMaster, addNotesMaster, MASTER_NUMBER } from './masters'
import { addPresentation, addProperties } from './presentation'
import { addSlide } from './slide'

export type { PptxFile, PptxInput }

/** `kept` is the file that the deck came from. */
export function packPptx(input: PptxInput, kept?: Archive, signed = signedAddress): PptxFile {
  const { deck } = input
  const carried = CarriedParts.open(input.carried, deck, kept)
  const stageW = stageWidth(deck.look)
  const file: FileContext = {
    ...input,
    carried,
    ownMaster: deck.slides.every(slide => carried?.layoutOf(slide))
      ? undefined
      : Math.max(MASTER_NUMBER, (carried?.highestId() ?? 0) + 1),
    writer: new PackageWriter(),
    theme: resolveTheme(deck.theme, deck.look),
    stageW,
    fit: carried?.fit(stageW),
    slideNumbers: new Map(deck.slides.map(({ id }, index) => [id, index + 1])),
    media: new Map(),
    charts: 0,
    lost: new Set(),
  }
  const gone: string[] = []
  carried?.change((parts, anchors) => {
    const { archive, lost } = withArtwork(parts, anchors, file, signed)
    gone.push(...lost)
    return archive
  })
  addPresentation(file)
  if (file.ownMaster) addMaster(file, file.ownMaster)
  addNotesMaster(file)
  for (const [index, slide] of deck.slides.entries()) addSlide(file, slide, index + 1)
  file.carried?.putBack(file.writer)
  addProperties(file)
  addSensitivity(file.writer, cleanSensitivity(deck.sensitivity), withSections(NO_PROPERTIES, deck.slides))
  return { bytes: file.writer.finish(), lost: [...file.lost], ...(gone.length && { gone }) }
}
