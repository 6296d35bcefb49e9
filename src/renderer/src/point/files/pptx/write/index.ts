// A deck as a PPTX or PPSX package. It needs no page: prepare.ts does beforehand what does.

import { addSensitivity, cleanSensitivity } from '../../../../lib/sensitivity'
import { PackageWriter } from '../../../../office'
import { resolveTheme, stageWidth } from '../../../model'
import { CarriedParts } from './carriedObjects'
import type { FileContext, PptxFile, PptxInput } from './context'
import { addMaster, addNotesMaster } from './masters'
import { addPresentation, addProperties } from './presentation'
import { addSlide } from './slide'

export type { PptxFile, PptxInput }

export function packPptx(input: PptxInput): PptxFile {
  const { deck } = input
  const file: FileContext = {
    ...input,
    carried: CarriedParts.open(input.carried),
    writer: new PackageWriter(),
    theme: resolveTheme(deck.theme, deck.look),
    stageW: stageWidth(deck.look),
    slideNumbers: new Map(deck.slides.map(({ id }, index) => [id, index + 1])),
    media: new Map(),
    charts: 0,
    lost: new Set(),
  }
  addPresentation(file)
  addMaster(file)
  addNotesMaster(file)
  for (const [index, slide] of deck.slides.entries()) addSlide(file, slide, index + 1)
  file.carried?.putBack(file.writer)
  addProperties(file)
  addSensitivity(file.writer, cleanSensitivity(deck.sensitivity))
  return { bytes: file.writer.finish(), lost: [...file.lost] }
}
