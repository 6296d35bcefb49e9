// What was set anew in the file's own headers and footers: all else of these stays as it came.
import { attribute, nameBefore, type XmlElement } from '../../../../office'
import type { BandKind, DocLayout } from '../../../pageLayout/model'
import {
  type BandChanges,
  bandChanges,
  bandSettingsOf,
  hasChanges,
} from '../../../pageLayout/model/bandChanges'
import {
  changesByBand,
  cleanCarriedPages,
  isReplaced,
  linesOfPart,
  type SectionBands,
} from '../../../pageLayout/model/carried'
import { withPartWords } from '../../../pageLayout/model/partWords'
import type { SaveInput } from '../../records'
import { textWidth } from '../../sections'
import type { FileWithSources, WordFile } from '../read'
import { referencesOf } from '../read/bands'
import { allNamed } from '../read/elements'
import { inLine, linesOfBand, withBandChanges } from '../write/rewordedBand'
import type { LineRooms } from './lineRooms'

export interface Band {
  target: string
  root: XmlElement
}

/** All of the file, by their parts. */
export function bandsOfFile(file: WordFile, kind: BandKind): Band[] {
  const own = [...file.relationships.values()].filter(one => one.kind === kind)
  return [...new Set(own.map(({ target }) => target))].flatMap(target => {
    const root = file.parsed(target)
    return root ? [{ target, root }] : []
  })
}

/** Whose texts are those of the document's settings: that of the last usual pages. */
function editedBand({ document, relationships }: WordFile, kind: BandKind): string | undefined {
  const references = allNamed(document, 'sectPr').flatMap(section => referencesOf(section, kind))
  const usual = references.findLast(one => (attribute(one, 'type') || 'default') === 'default')
  return relationships.get(attribute(usual, 'id'))?.target
}

/** The headers or footers that each section names, in order. */
function bandsBySection({ document, relationships }: WordFile, kind: BandKind): SectionBands[] {
  return allNamed(document, 'sectPr').map(section =>
    Object.fromEntries(
      referencesOf(section, kind).flatMap(one => {
        const target = relationships.get(attribute(one, 'id'))?.target
        return target ? [[attribute(one, 'type') || 'default', target]] : []
      }),
    ),
  )
}

/** With what was set anew in them; null where the document has another header or footer than the file. */
export function rewordedBands(
  file: FileWithSources,
  kind: BandKind,
  was: DocLayout,
  input: Pick<SaveInput, 'layout' | 'title' | 'carried'>,
  rooms: LineRooms,
): Band[] | null {
  const { layout } = input
  if (isReplaced(layout, kind)) return null
  const linesOf = (part: string) => {
    const root = file.parsed(part)
    return root ? linesOfBand(root) : []
  }
  const edited = editedBand(file, kind)
  const [before, now] = [was, layout].map(settings => bandSettingsOf(settings, kind))
  const changes = bandChanges(before, now, () => (edited ? linesOf(edited) : []))
  if (!changes) return null
  const changesOf = hasChanges(changes)
    ? changesByBand(changes, edited, bandsBySection(file, kind), linesOf)
    : undefined
  return bandsWithOwnWords(file, kind, input, rooms, changesOf)
}

/** Those of the file, with the words that were changed in one of them alone. */
export function bandsWithOwnWords(
  file: FileWithSources,
  kind: BandKind,
  { layout, title, carried }: Pick<SaveInput, 'layout' | 'title' | 'carried'>,
  rooms: LineRooms,
  changesOf?: ReadonlyMap<string, BandChanges>,
): Band[] {
  const { styles } = file.reading
  const page = { styles, width: textWidth(layout), title }
  const pages = cleanCarriedPages(carried)
  const sections = allNamed(file.document, 'sectPr')
  const isIn = (target: string) => (section: XmlElement) =>
    referencesOf(section, kind).some(one => file.relationships.get(attribute(one, 'id'))?.target === target)
  return bandsOfFile(file, kind).map(({ target, root: given }) => {
    const root = inLine(given, styles, rooms.between(sections.find(isIn(target))))
    const part = nameBefore(target)
    // Corrections name the texts that the page shows: in the file, the marks of a link part them otherwise.
    const lines = () => (pages ? linesOfPart(pages, part) : [])
    const own = withPartWords(changesOf?.get(target) ?? null, layout, part, lines)
    return { target, root: own ? withBandChanges(root, kind, own, page) : root }
  })
}
