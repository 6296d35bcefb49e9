// The ids of footnotes and endnotes rise through the text: LibreOffice gives the first reference the note with the lowest.
import { attribute, elementsIn, type XmlElement } from '../../../../office'
import type { WordFile } from '../read'
import { allNamed } from '../read/elements'
import type { NoteKind } from '../write/notes'
import { withReplaced } from './replacedElements'

export const NOTE_KINDS = ['footnote', 'endnote'] as const

/** The notes that the text refers to: what each id is in the saved file. */
export type NoteIds = Record<NoteKind, ReadonlyMap<string, string>>

export function withId(element: XmlElement, id: string | undefined): XmlElement {
  if (id === undefined || id === attribute(element, 'id')) return element
  const attributes = Object.entries(element.attributes).map(([name, value]) => [
    name,
    /^(\w+:)?id$/.test(name) ? id : value,
  ])
  return { ...element, attributes: Object.fromEntries(attributes) }
}

/** The text with ids that rise, unless its notes are those that the file had, in the same order. */
export function withRisingNotes(
  file: WordFile,
  document: XmlElement,
): { document: XmlElement; noteIds: NoteIds } {
  const replaced = new Map<XmlElement, XmlElement>()
  const idsOf = (kind: NoteKind) => {
    const references = (text: XmlElement) => allNamed(text, `${kind}Reference`)
    const [was, is] = [file.document, document].map(text => [
      ...new Set(references(text).map(reference => attribute(reference, 'id'))),
    ])
    if (was.join() === is.join()) return new Map(is.map(id => [id, id]))
    // The lines above the notes have ids as well.
    const others = elementsIn(file.part(`${kind}s`) ?? document).filter(
      note => note.local === kind && !['', 'normal'].includes(attribute(note, 'type')),
    )
    let last = Math.max(0, ...others.map(note => Number(attribute(note, 'id')) || 0))
    const ids = new Map<string, string>()
    for (const id of is) {
      last = was.includes(id) && Number(id) > last ? Number(id) : last + 1
      ids.set(id, String(last))
    }
    for (const reference of references(document))
      replaced.set(reference, withId(reference, ids.get(attribute(reference, 'id'))))
    return ids
  }
  const noteIds = { footnote: idsOf('footnote'), endnote: idsOf('endnote') }
  return { document: replaced.size ? withReplaced(document, replaced) : document, noteIds }
}
