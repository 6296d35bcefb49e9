// The presentation app's part of the start screen.

import type { DeckSeed } from '../../point/files'
import { themeOf } from '../../point/model'
import { SlideView } from '../../point/stage/render'
import {
  BLANK_TEMPLATE,
  type DeckTemplate,
  deckOf,
  POINT_CATEGORIES,
  POINT_TEMPLATES,
  startPointTiles,
} from '../../point/templates'
import { GalleryView } from '../../ui'
import type { AppStart, StartTemplate } from '../registry'

/** Loaded when the first file is opened. */
const files = () => import('../../point/files')

const tileOf = (template: DeckTemplate): StartTemplate => ({
  ...template,
  blank: template === BLANK_TEMPLATE,
  seed: (): DeckSeed => ({ deck: template.make(), fresh: true }),
})

function PointThumb({ template: { id }, width }: { template: { id: string }; width: number }) {
  const template = POINT_TEMPLATES.find(other => other.id === id) ?? BLANK_TEMPLATE
  const { slides, theme } = deckOf(template)
  return (
    <span aria-hidden="true">
      <SlideView
        slide={slides[0]}
        theme={themeOf(theme)}
        width={width}
        prompts={template === BLANK_TEMPLATE}
      />
    </span>
  )
}

function PointGallery({ onPick }: { onPick: (template: StartTemplate) => void }) {
  return (
    <GalleryView
      blank={BLANK_TEMPLATE}
      entries={POINT_TEMPLATES}
      categories={POINT_CATEGORIES}
      thumb={template => <PointThumb template={template} width={250} />}
      onPick={template => onPick(tileOf(template))}
    />
  )
}

export const POINT_START: AppStart = {
  tiles: startPointTiles().map(tileOf),
  Thumb: PointThumb,
  Gallery: PointGallery,
  browse: async ({ store, onOpen, notify }, folder) =>
    (await files()).openPresentation(store, onOpen, notify, folder),
  openFile: async ({ store, onOpen, notify }, file) =>
    (await files()).openPresentationFile(store, file, onOpen, notify),
}
