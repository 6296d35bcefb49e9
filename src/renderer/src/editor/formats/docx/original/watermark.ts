// Word keeps a watermark in every header: there it goes, and nothing else of them changes.
import { attribute, elementsIn, type XmlElement } from '../../../../office'
import { cleanDesign } from '../../../design'
import { elementsFrom } from '../elementOrder'
import type { FileWithSources } from '../read'
import { allNamed } from '../read/elements'
import { watermarkRun } from '../write/bands'
import type { DocxWriteContext } from '../write/context'
import { changedPart } from './parts'
import { withReplaced } from './replacedElements'
import type { Band } from './rewordedBands'

/**
 * A run or control that also holds text is no mark, so words beside a watermark stay.
 */
const isMark = (element: XmlElement) =>
  ['r', 'sdt'].includes(element.local) &&
  allNamed(element, 'shape').some(shape => /watermark/i.test(attribute(shape, 'id'))) &&
  !allNamed(element, 't').length

/**
 * Copies the tree without its marks and leaves the given one unchanged. Where a control is kept
 * for its text, a marked run inside it still goes.
 */
const withoutMark = (element: XmlElement): XmlElement => ({
  ...element,
  children: element.children.flatMap((one): (XmlElement | string)[] => {
    if (typeof one === 'string') return [one]
    return isMark(one) ? [] : [withoutMark(one)]
  }),
})

function withMark(header: XmlElement, mark: readonly XmlElement[]): XmlElement {
  const [first] = allNamed(header, 'p')
  if (!first) return { ...header, children: [...header.children, ...elementsFrom('<w:p/>')] }
  // Paragraph settings have to come first in a paragraph, so the mark goes between them and the
  // content.
  const [settings, content] = [true, false].map(isSettings =>
    elementsIn(first).filter(({ local }) => (local === 'pPr') === isSettings),
  )
  // The paragraph is replaced by identity, so `first` must come from this same `header`.
  return withReplaced(header, new Map([[first, { ...first, children: [...settings, ...mark, ...content] }]]))
}

/** The file's headers, as they are now, with the document's watermark in the place of theirs. */
export function headersWithMark(
  file: FileWithSources,
  context: DocxWriteContext,
  headers: readonly Band[],
): [part: string, xml: string][] {
  // The old mark goes first, so saving again does not pile marks up, and a document without a
  // watermark loses the file's. A picture is related to each header's own part, as relationships
  // in such a package belong to one part.
  return headers.map(({ target, root }, i) => {
    const picture = (media: string) => context.pack.relate(target, 'image', `/word/${media}`)
    const mark = cleanDesign(context.input.layout).watermark ? watermarkRun(context, { picture }, i) : ''
    const plain = withoutMark(root)
    const now = mark ? withMark(plain, elementsFrom(mark)) : plain
    return changedPart(file, target, now)
  })
}
