// What is known while one slide is read.

import type { XmlElement } from '../../../../office'
import type { Box, DeckTheme, SlideElement, SlideNarration } from '../../../model'
import type { Fit } from '../slideSize'
import type { Carrying } from './carrying'
import type { Look } from './fills'
import type { Crop } from './pictures'
import type { Part, Source } from './source'
import type { Template } from './template'

export interface DeckScope {
  source: Source
  carrying: Carrying
  theme: DeckTheme // of the deck
  isLibreOffice: boolean // that saved the file
  presentation: Part
  fit: Fit
  slideIds: readonly string[] // given out beforehand: links lead forwards too
  idByPart: ReadonlyMap<string, string>
  templates: Map<string | undefined, Template> // by layout
  headroom: Map<string, number> // by element
  crops: Map<SlideElement, Crop> // still to be cut
  frames: Map<string, Box> // of elements that got more room than the file gives them
  places: Map<string, string> // where each element stands in its slide's part
}

export interface SlideScope extends DeckScope {
  part: Part
  place: number // in the deck, from 0
  isNumbering?: boolean // these words go with the number of whichever slide they are on
  template: Template
  look: Look
  bg?: string // none for a picture
  isArtwork?: boolean // the part is a master or a layout
  beneath: readonly SlideElement[] // the artwork of its master and layout
  els: SlideElement[] // so far, bottom first
  elsByShape: Map<string, string[]> // the topmost first
  bearers?: ReadonlySet<XmlElement> // shapes of a diagram that others lie on, with their words beside these
  narrations?: ReadonlyMap<string, number> // seconds, by shape
  narration?: SlideNarration
  // Where words may stand on something that looks otherwise than in the file.
  roughAreas: Box[]
  roughEls: Set<SlideElement>
}
