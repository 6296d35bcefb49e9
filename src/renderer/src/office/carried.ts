// Carried parts: what an opened Office file holds and no app works on. They stay with the document as they came, and go
// back when it is saved as such a file again.

import type * as Y from 'yjs'
import { type Archive, type ArchiveEntry, openArchive, writeArchive } from './archive'
import {
  type PackageWriter,
  readContentTypes,
  readRelationships,
  relationshipsEntry,
  relationshipsPart,
  typesPart,
  type WrittenRelationship,
} from './package'
import { parseXml, type XmlElement } from './xml'
import { attributeNamed, elementsIn } from './xmlReading'

export interface Carried {
  /** A small package: each part under the name that it had, with its relationships and its type. */
  parts: Uint8Array
  /**
   * Where the parts belong, and what the document's own settings there were when it was opened: while these are the
   * same, the part goes back, otherwise the user's own does. Plain JSON, which each app cleans for itself.
   */
  anchors: unknown
}

/** The folder of carried parts in a written file: no name of ours can meet one of theirs. */
const FOLDER = 'carried/'
const MOST_BYTES = 32 * 2 ** 20 // packed
const MOST_UNPACKED = 2 ** 28

export interface Gathered {
  parts: Uint8Array
  /** Kinds of what they led to outside the file and no longer do, such as "image" for a linked picture. */
  cut: string[]
}

/**
 * The roots with all that they lead to. `changed` holds parts that go in another form. Null when the file has none of
 * the roots, or they are too large to be carried: then they are lost, and the user is to be told.
 */
export function gatherParts(
  archive: Archive,
  roots: readonly string[],
  changed: ReadonlyMap<string, string> = new Map(),
): Gathered | null {
  const names = partsBelow(archive, roots, changed)
  if (!names.length) return null
  const cut = new Set<string>()
  const typeOf = readContentTypes(archive)
  const types = new Map<string, string>()
  const entries: ArchiveEntry[] = []
  let size = 0
  for (const name of names) {
    const ownName = nameBefore(name)
    if (types.has(ownName)) continue
    const content = changed.get(name) ?? archive.bytes(name)!
    size += content.length
    if (size > MOST_UNPACKED) return null
    types.set(ownName, typeOf(name))
    entries.push({ name: ownName, content })
    const relationships = relationshipsOf(archive, name, nameBefore, changed.get(name), cut)
    if (relationships.length) entries.push(relationshipsEntry(ownName, relationships))
  }
  const parts = writeArchive([typesPart(new Map(), types), ...entries])
  return parts.length > MOST_BYTES ? null : { parts, cut: [...cut] }
}

/** The parts as an archive under their old names; null for what is none. */
export function openParts(carried: Pick<Carried, 'parts'> | undefined): Archive | null {
  if (!carried) return null
  try {
    return openArchive(carried.parts, MOST_UNPACKED)
  } catch (error) {
    console.warn('[carried]', error)
    return null
  }
}

/** The target that leads to a part which was put back, seen from any other part. */
export const carriedTarget = (name: string): string => `/${FOLDER}${name}`

/**
 * Adds the roots with all that they lead to. Once for each file: with all roots that it needs. What leads to them is
 * the caller's: `writer.relate(slide, 'slideLayout', carriedTarget(layout))`.
 */
export function putBackParts(
  writer: PackageWriter,
  parts: Archive,
  roots: readonly string[],
  changed: ReadonlyMap<string, string> = new Map(),
): void {
  const typeOf = readContentTypes(parts)
  for (const name of partsBelow(parts, roots, changed)) {
    writer.addPart(FOLDER + name, changed.get(name) ?? parts.bytes(name)!, typeOf(name))
    // Once more without what leads outside: the document may have come from another device.
    for (const { id, type, target, external } of relationshipsOf(parts, name, inFolder, changed.get(name)))
      writer.relate(FOLDER + name, type, target, { id, external })
  }
}

const inFolder = (name: string) => FOLDER + name
/** The name that a part had when it was carried first. */
export const nameBefore = (name: string) => (name.startsWith(FOLDER) ? name.slice(FOLDER.length) : name)

/** What a changed part no longer names stays behind, with all that it leads to. */
function partsBelow(
  archive: Archive,
  roots: readonly string[],
  changed: ReadonlyMap<string, string>,
): string[] {
  const found = new Set(roots.filter(archive.has))
  for (const name of found) {
    for (const { id, external, target } of readRelationships(archive, name).values()) {
      const isNamed = changed.get(name)?.includes(`"${id}"`) ?? true
      if (!external && isNamed && archive.has(target)) found.add(target) // the loop comes to it as well
    }
  }
  return [...found]
}

/** Parts keep their places to each other, so that only targets from the root of the package are others. */
function relationshipsOf(
  archive: Archive,
  part: string,
  rename: (name: string) => string,
  content?: string,
  cut?: Set<string>,
): WrittenRelationship[] {
  const xml = archive.text(relationshipsPart(part))
  if (!xml) return []
  let elements: XmlElement[] = []
  try {
    elements = elementsIn(parseXml(xml))
  } catch (error) {
    console.warn('[carried]', part, error)
  }
  return elements.flatMap((element): WrittenRelationship[] => {
    const [id, type, target] = ['Id', 'Type', 'Target'].map(name => attributeNamed(element, name))
    if (!id || content?.includes(`"${id}"`) === false) return []
    if (attributeNamed(element, 'TargetMode') !== 'External') {
      const inside = target.startsWith('/') ? `/${rename(target.slice(1))}` : target
      return [{ id, type, target: inside, external: false }]
    }
    const kind = type.replace(/^.*\//, '')
    const isKept = isHarmless(kind, target)
    if (!isKept) cut?.add(kind)
    return [{ id, type, target: isKept ? target : NOWHERE, external: true }]
  })
}

/** What Office itself writes for a picture that it did not find. Without any target the file would count as damaged. */
const NOWHERE = 'NULL'

/** Links are followed by a click alone, and links to workbooks after a question; all else is fetched unasked. */
const isHarmless = (kind: string, target: string) =>
  kind === 'externalLinkPath' ||
  (kind === 'hyperlink' && /^(https?|mailto):/i.test(target)) ||
  target === NOWHERE

const MAP = 'carried'

/** Written once, with the first content: a later edit does not send it again. */
export function plantCarried(ydoc: Y.Doc, { parts, anchors }: Carried): void {
  const map = ydoc.getMap(MAP)
  map.set('parts', parts)
  map.set('anchors', anchors)
}

export function carriedIn(ydoc: Y.Doc): Carried | undefined {
  const map = ydoc.getMap(MAP)
  return cleanCarried(map.get('parts'), map.get('anchors'))
}

function cleanCarried(parts: unknown, anchors: unknown): Carried | undefined {
  return parts instanceof Uint8Array && parts.length <= MOST_BYTES ? { parts, anchors } : undefined
}

const ENTRIES = { parts: 'carried/parts.zip', anchors: 'carried/anchors.json' }

/** For the apps' own kinds of files. */
export const carriedEntries = (carried: Carried | undefined): ArchiveEntry[] =>
  carried
    ? [
        { name: ENTRIES.parts, content: carried.parts, stored: true },
        { name: ENTRIES.anchors, content: JSON.stringify(carried.anchors ?? null) },
      ]
    : []

export function readCarriedEntries(archive: Archive): Carried | undefined {
  if (!archive.has(ENTRIES.parts)) return undefined
  try {
    return cleanCarried(archive.bytes(ENTRIES.parts), JSON.parse(archive.text(ENTRIES.anchors) ?? 'null'))
  } catch (error) {
    console.warn('[carried]', error)
    return undefined
  }
}
