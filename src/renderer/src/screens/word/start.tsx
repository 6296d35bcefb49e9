// The word processor's part of the start screen.

import { readDefaultDesign } from '../../editor/design/saved'
import type { WordSeed } from '../../editor/formats/seed'
import { NEW_LAYOUT } from '../../editor/pageLayout/model'
import { startTemplates, type WordTemplate } from '../../editor/templates'
import { DocThumb } from '../../editor/tools/templates/DocThumb'
import { WordGallery } from '../../editor/tools/templates/WordGallery'
import type { AppStart, StartTemplate } from '../registry'

/** Loaded when the first file is opened. */
const files = () => import('../../editor/formats/open')

/**
 * Both the tiles and their thumbnails are made from this one list, so the id that toStart passes
 * on finds its template again in Thumb.
 */
const TILES = startTemplates()

const toStart = ({ id, title, description, content }: WordTemplate): StartTemplate => ({
  id,
  title,
  description,
  blank: !content,
  // Later spreads win: a field of the user's saved design replaces the same field of NEW_LAYOUT.
  // The design is read when a seed is made, not when the tiles are. Without content the key is
  // left out altogether.
  seed: (userId): WordSeed => ({
    ...(content && { content }),
    layout: { ...NEW_LAYOUT, ...readDefaultDesign(userId) },
    fresh: true,
    atStart: true,
  }),
})

export const WORD_START: AppStart = {
  tiles: TILES.map(toStart),
  // Only the id of the template counts here. It has to be one from TILES, since the lookup has no
  // fallback.
  Thumb: ({ template, width }) => (
    <DocThumb template={TILES.find(({ id }) => id === template.id)!} width={width} />
  ),
  Gallery: ({ onPick }) => <WordGallery onPick={template => onPick(toStart(template))} />,
  browse: async ({ store, ...handlers }, folder) =>
    (await files()).pickAndOpenDocument(store, handlers, folder),
  openFile: async ({ store, onOpen, notify }, file) =>
    (await files()).openDocument(store, file, onOpen, notify),
}
