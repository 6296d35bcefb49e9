// The gallery of the word processor's templates.

import { GalleryView } from '../../../ui'
import { TEMPLATES, WORD_CATEGORIES, WORD_GALLERY, type WordTemplate } from '../../templates'
import { DocThumb } from './DocThumb'

/**
 * The order of TEMPLATES matters: its first entry becomes the blank document and is left out of
 * the list, while the others follow those of WORD_GALLERY.
 */
const [BLANK, ...BASIC] = TEMPLATES
const ENTRIES = [...WORD_GALLERY, ...BASIC]

export function WordGallery({ onPick }: { onPick: (template: WordTemplate) => void }) {
  return (
    <GalleryView
      portrait
      blank={BLANK}
      entries={ENTRIES}
      categories={WORD_CATEGORIES}
      thumb={template => <DocThumb template={template} width={192} />}
      onPick={onPick}
    />
  )
}
