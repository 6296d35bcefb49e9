// Carried parts: what an opened Office file holds and no app works on. They stay with the document as they came, and go
// back when it is saved as such a file again. Beside each stands what the document's own settings were; once they differ,
// the user's win. `original` is the whole package, for saving into the file that came.

import type * as Y from 'yjs'
import { videoServiceOf } from '../../../common/videoService'
import { type Archive, type ArchiveEntry, openArchive, writeArchive } from './archive'
import {
  isPacked,
  PACKAGE_ROOT,
  type PackageWriter,
  RELATIONSHIPS,
  readContentTypes,
  readRelationships,
  relationshipsEntry,
  relationshipsPart,
  sameTypesPart,
  typesPart,
  USUAL_TYPES,
  type WrittenRelationship,
  writtenRelationships,
} from './package'

export interface Carried {
  /**
   * A small package: each part under the name that it had, with its relationships and its type. Without any where they are
   * taken from `original`.
   */
  parts: Uint8Array
  /**
   * Where the parts belong, and what the document's own settings there were when it was opened: while these are the
   * same, the part goes back, otherwise the user's own does. Plain JSON, which each app cleans for itself.
   */
  anchors: unknown
  /** The whole file as it came, but for what nobody may open unasked: what was not changed is written as it was. */
  original?: Uint8Array
  /** What the reader made of it, packed by `packAsRead`: saving compares today's document with this. */
  asRead?: Uint8Array
}

export type CarriedWhole = Required<Pick<Carried, 'parts' | 'original'>>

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

/** For what is kept whole. */
export const noParts = (): Uint8Array => writeArchive([])

/** What leads outside the file from these parts, and will no longer do so. */
export function linksCut(archive: Archive, roots: readonly string[]): string[] {
  const cut = new Set<string>()
  for (const name of partsBelow(archive, roots)) relationshipsOf(archive, name, undefined, undefined, cut)
  return [...cut]
}

/** What a whole package is carried without. */
export interface LeftOut {
  /** Kinds of relationships: what only they lead to stays behind. */
  kinds: readonly string[]
  /** Parts that stay behind. */
  parts?: readonly string[]
  /** Arabic names of what the file loses with them: said before it is written over. */
  lost?: readonly string[]
  /** Parts that the document itself holds, or the parts that are carried beside it: `openWhole` takes them from there. */
  held: readonly string[]
  /** Parts that go in another form. */
  changed: ReadonlyMap<string, string>
  /** What the app wants to know of it later, as plain JSON. */
  about?: unknown
}

const NOTES = 'carried.json'

/** The whole package, its parts as they came. Null for one that is too large to be carried. */
export function gatherWhole(
  archive: Archive,
  { kinds, parts: left = [], lost, held, changed, about }: LeftOut,
): Uint8Array | null {
  const typeOf = readContentTypes(archive)
  const types = new Map<string, string>()
  const entries: ArchiveEntry[] = []
  const signs: Record<string, string> = {}
  const found = new Set([PACKAGE_ROOT])
  const cut = new Set<string>()
  let size = 0
  for (const name of found) {
    const kept = [...readRelationships(archive, name).values()].filter(
      ({ kind, external, target }) =>
        !kinds.includes(kind) && !left.includes(target) && (external || archive.has(target)),
    )
    for (const { external, target } of kept) if (!external) found.add(target) // the loop comes to it as well
    const ids = new Set(kept.map(({ id }) => id))
    const relationships = relationshipsOf(archive, name, undefined, undefined, cut).filter(({ id }) =>
      ids.has(id),
    )
    if (relationships.length) {
      entries.push(relationshipsEntry(name, relationships, archive))
      types.set(relationshipsPart(name), RELATIONSHIPS)
    }
    if (name === PACKAGE_ROOT) continue
    types.set(name, typeOf(name))
    if (held.includes(name)) {
      signs[name] = archive.signOf(name)
      continue
    }
    size += archive.sizeOf(name)
    if (size > MOST_UNPACKED) return null
    entries.push({ name, content: changed.get(name) ?? archive.bytes(name)!, stored: isPacked(typeOf(name)) })
  }
  const named = [...types].filter(([name]) => !name.endsWith('.rels'))
  const parts = writeArchive([
    sameTypesPart(archive, types) ?? typesPart(new Map(USUAL_TYPES), new Map(named)),
    { name: NOTES, content: JSON.stringify({ signs, about, cut: [...cut], lost }) },
    ...entries,
  ])
  return parts.length > MOST_BYTES ? null : parts
}

/**
 * All parts as they came, also those that nothing leads to, where none leads to what is fetched unasked: the file itself
 * unless the document holds some of them. Null for any other file, and for one that is too large to be carried.
 */
export function wholeFile(bytes: Uint8Array, archive: Archive, held: readonly string[]): Uint8Array | null {
  const size = archive.names.reduce((sum, name) => sum + archive.sizeOf(name), 0)
  if (size > MOST_UNPACKED || archive.has(NOTES)) return null
  const cut = new Set<string>()
  for (const name of archive.names) {
    const [, folder, part] = /^(.*?)_rels\/([^/]*)\.rels$/i.exec(name) ?? []
    if (folder !== undefined) relationshipsOf(archive, folder + part, undefined, undefined, cut)
  }
  if (cut.size) return null
  const whole = held.length ? withoutHeld(archive, held) : bytes
  return whole.length > MOST_BYTES ? null : whole
}

function withoutHeld(archive: Archive, held: readonly string[]): Uint8Array {
  const typeOf = readContentTypes(archive)
  const signs = Object.fromEntries(held.map(name => [name, archive.signOf(name)]))
  const others = archive.names.filter(name => !held.includes(name))
  return writeArchive([
    { name: NOTES, content: JSON.stringify({ signs, cut: [] }) },
    ...others.map(name => ({ name, content: archive.bytes(name)!, stored: isPacked(typeOf(name)) })),
  ])
}

/** The names of the same contents in another archive, by their signs. */
export const namesBySign = (archive: Archive | null): Map<string, string> =>
  new Map(archive?.names.map(name => [archive.signOf(name), name]))

const LINKS = 'روابط إلى ملفات أخرى'

/** Packages that were kept before they noted what was cut show it by where their links lead. */
function linksLostIn(archive: Archive, cut: unknown): string[] {
  const isCut = Array.isArray(cut)
    ? cut.length > 0
    : archive.has(NOTES) &&
      archive.names.some(name => name.endsWith('.rels') && archive.text(name)?.includes(`"${NOWHERE}"`))
  return isCut ? [LINKS] : []
}

/**
 * The carried package, with what is held elsewhere in its place; `missing` stands for what the document lost. `gone` has
 * the Arabic names of what the file held and the package does not.
 */
export function openWhole(
  { parts, original }: CarriedWhole,
  contentOf: (sign: string) => Uint8Array | undefined,
  missing: Uint8Array,
): { archive: Archive; about: unknown; gone: string[] } {
  const archive = openArchive(original, MOST_UNPACKED)
  const notes = JSON.parse(archive.text(NOTES) ?? '{}')
  const { about } = notes
  const gone = [...linksLostIn(archive, notes.cut), ...(notes.lost ?? [])]
  const signs = new Map(Object.entries((notes.signs ?? {}) as Record<string, string>))
  if (!signs.size) return { archive, about, gone }
  const beside = openParts({ parts })
  const besideNames = namesBySign(beside)
  const heldAt = (name: string) => {
    const sign = signs.get(name)!
    const other = besideNames.get(sign)
    return (other ? beside?.bytes(other) : contentOf(sign)) ?? missing
  }
  const whole: Archive = {
    names: [...archive.names, ...signs.keys()],
    has: name => signs.has(name) || archive.has(name),
    sizeOf: name => (signs.has(name) ? heldAt(name).length : archive.sizeOf(name)),
    signOf: name => signs.get(name) ?? archive.signOf(name),
    bytes: name => (signs.has(name) ? heldAt(name) : archive.bytes(name)),
    text: name => (signs.has(name) ? new TextDecoder().decode(heldAt(name)) : archive.text(name)),
  }
  return { archive: whole, about, gone }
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
  writer: Pick<PackageWriter, 'addPart' | 'relate'>,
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
/** Of one more form of a part that was put back. */
export const copyName = (name: string, number: number) => name.replace(/(?=\.\w+$)/, `.copy${number}`)
/** The name that a part had when it was carried first; one for all its forms. */
export const nameBefore = (name: string) =>
  name.startsWith(FOLDER) ? name.slice(FOLDER.length).replace(/\.copy\d+(?=\.\w+$)/, '') : name

/** What a changed part no longer names stays behind, with all that it leads to. */
export function partsBelow(
  archive: Archive,
  roots: readonly string[],
  changed: ReadonlyMap<string, string> = new Map(),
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
export function relationshipsOf(
  archive: Archive,
  part: string,
  rename: (name: string) => string = same => same,
  content?: string,
  cut?: Set<string>,
): WrittenRelationship[] {
  return writtenRelationships(archive, part).flatMap(
    ({ id, type, target, external }): WrittenRelationship[] => {
      if (!id || content?.includes(`"${id}"`) === false) return []
      if (!external) {
        const inside = target.startsWith('/') ? `/${rename(target.slice(1))}` : target
        return [{ id, type, target: inside, external: false }]
      }
      const kind = type.replace(/^.*\//, '')
      const isKept = isHarmless(kind, target) || target === NOWHERE || isWorkbookOfChart(archive, part, kind)
      if (!isKept) cut?.add(kind)
      return [{ id, type, target: isKept ? target : NOWHERE, external: true }]
    },
  )
}

/** What Office itself writes for a picture that it did not find. Without any target the file would count as damaged. */
const NOWHERE = 'NULL'

/** An address that names a computer would be called: only these forms lead to the reader's own disk. */
const OWN_DISK = /^(?:(?:file:\/\/(?:localhost)?\/)?[a-z]:[\\/]|file:\/\/(?:localhost)?\/Users\/)/i

const { host, player } = videoServiceOf()
const hostOf = (address: string) => /^https:\/\/(?:www\.)?([^/]+)\//i.exec(address)?.[1].toLowerCase() ?? ''
const PLAYERS = [host, hostOf(`${player}/`)]

/**
 * Links are followed by a click alone, and links to workbooks after a question. All else is fetched unasked, which tells
 * nobody anything where it lies on the reader's own disk. An online video is one that this program writes too.
 */
export const isHarmless = (kind: string, target: string): boolean =>
  kind === 'hyperlink' ||
  kind === 'externalLinkPath' ||
  (/^(video|media)$/.test(kind) && PLAYERS.includes(hostOf(target))) ||
  OWN_DISK.test(target)

/** It is opened when somebody edits the chart's data. Other linked objects are fetched with the page. */
const isWorkbookOfChart = (archive: Archive, part: string, kind: string) =>
  /^(oleObject|package)$/.test(kind) && /\bchart(ex)?\+xml$/i.test(readContentTypes(archive)(part))

const MAP = 'carried'

/** Written once, with the first content: a later edit does not send it again. */
export function plantCarried(ydoc: Y.Doc, { parts, anchors, original, asRead }: Carried): void {
  const map = ydoc.getMap(MAP)
  map.set('parts', parts)
  map.set('anchors', anchors)
  if (original) map.set('original', original)
  if (asRead) map.set('asRead', asRead)
}

export function carriedIn(ydoc: Y.Doc): Carried | undefined {
  const map = ydoc.getMap(MAP)
  return cleanCarried({
    parts: map.get('parts'),
    anchors: map.get('anchors'),
    original: map.get('original'),
    asRead: map.get('asRead'),
  })
}

const isPack = (bytes: unknown): bytes is Uint8Array =>
  bytes instanceof Uint8Array && bytes.length <= MOST_BYTES

function cleanCarried({
  parts,
  anchors,
  original,
  asRead,
}: Record<keyof Carried, unknown>): Carried | undefined {
  if (!isPack(parts)) return undefined
  return { parts, anchors, ...(isPack(original) && { original }), ...(isPack(asRead) && { asRead }) }
}

const ENTRIES = {
  parts: 'carried/parts.zip',
  anchors: 'carried/anchors.json',
  original: 'carried/original.zip',
  asRead: 'carried/asRead.zip',
}

/** For the apps' own kinds of files. */
export const carriedEntries = (carried: Carried | undefined): ArchiveEntry[] =>
  carried
    ? [
        { name: ENTRIES.parts, content: carried.parts, stored: true },
        { name: ENTRIES.anchors, content: JSON.stringify(carried.anchors ?? null) },
        ...(['original', 'asRead'] as const).flatMap(each => {
          const content = carried[each]
          return content ? [{ name: ENTRIES[each], content, stored: true }] : []
        }),
      ]
    : []

export function readCarriedEntries(archive: Archive): Carried | undefined {
  if (!archive.has(ENTRIES.parts)) return undefined
  try {
    return cleanCarried({
      parts: archive.bytes(ENTRIES.parts),
      anchors: JSON.parse(archive.text(ENTRIES.anchors) ?? 'null'),
      original: archive.bytes(ENTRIES.original),
      asRead: archive.bytes(ENTRIES.asRead),
    })
  } catch (error) {
    console.warn('[carried]', error)
    return undefined
  }
}
