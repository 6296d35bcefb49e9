// Merged letters in one document, each with the headers and footers that the file of the main document has: as sections of
// their own, since a letterhead stands on first pages.
import type { Carried } from '../../../office'
import { type CarriedPages, cleanCarriedPages } from '../../pageLayout/model/carried'
import type { NodeJson } from '../../schema/json'

/** How the letters are parted. */
export interface LetterSections {
  /** Of the main document's last section, as a section break holds them. */
  columns: string
  pages: CarriedPages
}

const nameIn = (letter: number, name: unknown) => `${name}~${letter}`

/** Null where all pages are alike, and a page break is enough. */
export function sectionsOfLetters(carried: Carried | undefined, columns: unknown): LetterSections | null {
  const pages = cleanCarriedPages(carried)
  const sections = Object.values(pages?.sections ?? {})
  const areOther = sections.length > 1 || sections.some(({ hasFirst }) => hasFirst)
  return pages && areOther ? { pages, columns: JSON.stringify(columns) } : null
}

export const endOfLetter = ({ columns, pages }: LetterSections, letter: number): NodeJson => ({
  type: 'sectionBreak',
  attrs: { kind: 'nextPage', columns, setup: nameIn(letter, pages.last) },
})

/** The breaks in a letter name the sections of that letter. */
export const inLetter = (block: NodeJson, letter: number): NodeJson =>
  block.type === 'sectionBreak' && block.attrs?.setup
    ? { ...block, attrs: { ...block.attrs, setup: nameIn(letter, block.attrs.setup) } }
    : block

/** What all letters have beside their text. */
export function carriedByLetters(carried: Carried, { pages }: LetterSections, count: number): Carried {
  const sections = Array.from({ length: count }, (_, letter) =>
    Object.entries(pages.sections).map(([name, section]) => [nameIn(letter, name), section]),
  )
  const last = nameIn(count - 1, pages.last)
  return { ...carried, anchors: { ...pages, sections: Object.fromEntries(sections.flat()), last } }
}
