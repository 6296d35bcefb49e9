// The gallery of workbook templates.

import { GalleryView } from '../../../ui'
import { BOOK_TEMPLATES, type BookTemplate, GALLERY_TEMPLATES, TEMPLATE_CATEGORIES } from '../../templates'
import { Thumb } from './Thumb'

/**
 * The first book template becomes the blank one and the rest follow the gallery's own, so the
 * order of BOOK_TEMPLATES matters: one put before the blank would replace it.
 */
const [BLANK, ...BASIC] = BOOK_TEMPLATES
const ENTRIES = [...GALLERY_TEMPLATES, ...BASIC]

export function TemplateGallery({ onPick }: { onPick: (template: BookTemplate) => void }) {
  return (
    <GalleryView
      blank={BLANK}
      entries={ENTRIES}
      categories={TEMPLATE_CATEGORIES}
      thumb={template => <Thumb template={template} />}
      onPick={onPick}
    />
  )
}
