// What a presentation file holds and a deck does not: it stays with the deck, and goes into the next such file again.

import {
  among,
  byName,
  type Cleaners,
  listOf,
  NEEDED,
  recordWith,
  text,
  within,
  yes,
} from '../../../../../common/cleaning'
import type { Carried } from '../../../office'
import type { SlideSize } from './slideSize'

export interface CarriedObject {
  kind: 'chart' | 'embedded' | 'clip' | 'picture'
  part: string
  /** The kind of the relationship that leads to the part. */
  relationship?: string
  /** What the element showed when the file was opened, to compare by. */
  was?: string
  /** Of an embedded object: the program that edits it, and its size there. */
  program?: string
  width?: string
  height?: string
  /** Its picture, where that cannot be shown here. */
  picture?: string
}

export interface CarriedLayout {
  part: string
  /** The type and the number of each of its body placeholders. */
  bodies: string[]
  /** Its boxes are others in the file than in the deck, as LibreOffice has those of one master in the layouts of all. */
  isForeign?: true
  /** What its theme calls its colours, where that is not the one of the first slide. */
  colors?: Record<string, string>
}

export interface CarriedMaster {
  part: string
  id: number
}

export interface CarriedDeck {
  /** By the name that an element has for them in `carried`. */
  objects: Record<string, CarriedObject>
  /** By the name that a slide has for them in `fileLayout`. */
  layouts: Record<string, CarriedLayout>
  masters: CarriedMaster[]
  /** Of the slides that the masters are made for. */
  size?: SlideSize
  /** What the file's theme calls its colours. */
  colors: Record<string, string>
  /** Those of the file's theme, which its slides need not have. */
  fonts?: CarriedFonts
}

export interface CarriedFonts {
  title: string
  text: string
}

const object: Cleaners<CarriedObject> = {
  kind: among('chart', 'embedded', 'clip', 'picture'),
  part: text,
  relationship: text,
  was: text,
  program: text,
  width: text,
  height: text,
  picture: text,
}

/** As long as the format allows, in EMU. */
const side = within(914_400, 51_206_400)

const cleanAnchors = recordWith<CarriedDeck>(
  {
    objects: byName(recordWith<CarriedObject>(object, { kind: NEEDED, part: NEEDED })),
    layouts: byName(
      recordWith<CarriedLayout>(
        { part: text, bodies: listOf(text), isForeign: yes, colors: byName(text) },
        { part: NEEDED, bodies: [] },
      ),
    ),
    masters: listOf(
      recordWith<CarriedMaster>({ part: text, id: within(0, 2 ** 32 - 1) }, { part: NEEDED, id: NEEDED }),
    ),
    size: recordWith<SlideSize>({ cx: side, cy: side }, { cx: NEEDED, cy: NEEDED }),
    colors: byName(text),
    fonts: recordWith<CarriedFonts>({ title: text, text }, { title: NEEDED, text: NEEDED }),
  },
  { objects: {}, layouts: {}, masters: [], colors: {} },
)

export const cleanCarriedDeck = (carried?: Pick<Carried, 'anchors'>): CarriedDeck | undefined =>
  cleanAnchors(carried?.anchors)
