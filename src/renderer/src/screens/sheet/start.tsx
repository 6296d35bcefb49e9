// The spreadsheet's part of the start screen.

import { type BookTemplate, startBookTemplates } from '../../sheet/templates'
import type { SheetSeed } from '../../sheet/tools/files'
import { TemplateGallery } from '../../sheet/tools/templates/TemplateGallery'
import { Thumb } from '../../sheet/tools/templates/Thumb'
import type { AppStart, StartTemplate } from '../registry'
import './sheet.css'

/** Loaded when the first file is opened. */
async function opening() {
  // Both modules load side by side, and the result joins the readers to everything that the file
  // tools export, so each caller takes just the opener it needs.
  const [{ LISTS }, files] = await Promise.all([
    import('../../sheet/workspace'),
    import('../../sheet/tools/files'),
  ])
  return { readers: LISTS.readers, ...files }
}

/**
 * Built once, as the tiles and the lookup in `Thumb` share this list.
 */
const TILES = startBookTemplates()

const toStart = ({ id, title, description, make }: BookTemplate): StartTemplate => ({
  id,
  title,
  description,
  blank: id === 'blank',
  // A new object with a newly made book on each call: planting a seed clears its book, so a seed
  // can't serve twice.
  seed: (): SheetSeed => ({ book: make(), fresh: true }),
})

export const SHEET_START: AppStart = {
  tiles: TILES.map(toStart),
  // The lookup goes by id, so it needs a template whose id is in `TILES`.
  Thumb: ({ template }) => <Thumb template={TILES.find(({ id }) => id === template.id)!} />,
  Gallery: ({ onPick }) => <TemplateGallery onPick={template => onPick(toStart(template))} />,
  async browse(flow, folder) {
    const { readers, openWorkbook } = await opening()
    await openWorkbook(readers, flow, folder)
  },
  async openFile(flow, file) {
    const { readers, openWorkbookFile } = await opening()
    await openWorkbookFile(readers, flow, file)
  },
}
