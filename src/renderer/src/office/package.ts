// Office packages: parts, their content types, and the relationships that tie them together.
import { type Archive, type ArchiveEntry, openArchive, withTexts, writeArchive } from './archive'
import { tag } from './markup'
import { parseXml } from './xml'
import { attributeNamed, elementsIn } from './xmlReading'

export const XML_HEAD = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n'
export const RELATIONSHIP_TYPES = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
const PACKAGE_RELATIONSHIPS = 'http://schemas.openxmlformats.org/package/2006/relationships'
const CONTENT_TYPES = 'http://schemas.openxmlformats.org/package/2006/content-types'

/** The part that every package starts from has its relationships under the empty name. */
export const PACKAGE_ROOT = ''

export const PICTURE_TYPES: Record<string, string> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  bmp: 'image/bmp',
  webp: 'image/webp',
}

export interface Relationship {
  id: string
  /** The last word of its type, such as "image": the rest differs between the two dialects of the format. */
  kind: string
  /** The name of a part or, when it is external, an address. */
  target: string
  external: boolean
}

/** Packing it again would only cost time. */
export const isPacked = (type: string): boolean => /^(image\/(png|jpe?g|gif)|audio|video)/.test(type)

/** Where a part's relationships stand: "word/document.xml" has "word/_rels/document.xml.rels". */
export function relationshipsPart(part: string): string {
  const slash = part.lastIndexOf('/') + 1
  return `${part.slice(0, slash)}_rels/${part.slice(slash)}.rels`
}

/** The relationships of a part by their ids; none when it has no such part or one that cannot be read. */
export function readRelationships(archive: Archive, part: string): Map<string, Relationship> {
  const relationships = new Map<string, Relationship>()
  const xml = archive.text(relationshipsPart(part))
  if (!xml) return relationships
  try {
    for (const element of elementsIn(parseXml(xml))) {
      const id = attributeNamed(element, 'Id')
      const target = attributeNamed(element, 'Target')
      const external = attributeNamed(element, 'TargetMode') === 'External'
      const kind = attributeNamed(element, 'Type').replace(/^.*\//, '')
      if (id)
        relationships.set(id, { id, kind, external, target: external ? target : partNamed(part, target) })
    }
  } catch (error) {
    console.warn('[office]', error)
  }
  return relationships
}

/** The type of each part, by its name or else by its extension. */
export function readContentTypes(archive: Archive): (part: string) => string {
  const { extensions, names } = listedTypes(archive)
  return part => {
    const name = part.toLowerCase()
    return (
      names.get(name) ?? extensions.get(name.slice(name.lastIndexOf('.') + 1)) ?? 'application/octet-stream'
    )
  }
}

const TYPES_PART = '[Content_Types].xml'
export const RELATIONSHIPS = 'application/vnd.openxmlformats-package.relationships+xml'

/** Every package says them of these extensions: some programs look for them nowhere else. */
export const USUAL_TYPES: readonly (readonly [extension: string, type: string])[] = [
  ['rels', RELATIONSHIPS],
  ['xml', 'application/xml'],
]

function listedTypes(archive: Archive) {
  const [extensions, names] = [new Map<string, string>(), new Map<string, string>()]
  try {
    for (const element of elementsIn(parseXml(archive.text(TYPES_PART) ?? '<Types/>'))) {
      const type = attributeNamed(element, 'ContentType')
      const [extension, name] = ['Extension', 'PartName'].map(key =>
        attributeNamed(element, key).toLowerCase(),
      )
      if (name) names.set(name.replace(/^\//, ''), type)
      else extensions.set(extension, type)
    }
  } catch (error) {
    console.warn('[office]', error)
  }
  return { extensions, names }
}

export function typesPart(
  extensions: ReadonlyMap<string, string>,
  names: ReadonlyMap<string, string>,
): ArchiveEntry {
  const types = [
    ...[...extensions].map(([Extension, ContentType]) => tag('Default', { Extension, ContentType })),
    ...[...names].map(([name, ContentType]) => tag('Override', { PartName: `/${name}`, ContentType })),
  ]
  return { name: TYPES_PART, content: `${XML_HEAD}<Types xmlns="${CONTENT_TYPES}">${types.join('')}</Types>` }
}

/** The part that a target names, seen from the part that names it. */
export function partNamed(from: string, target: string): string {
  const steps = target.startsWith('/') ? [] : from.split('/').slice(0, -1)
  for (const step of target.split('/')) {
    if (step === '..') steps.pop()
    else if (step && step !== '.') steps.push(step)
  }
  return steps.join('/')
}

/** The list that another package has, letter for letter, where it says the same of these parts and names no others. */
export function sameTypesPart(
  before: Archive | undefined,
  types: ReadonlyMap<string, string>,
): ArchiveEntry | undefined {
  const content = before?.bytes(TYPES_PART)
  if (!before || !content) return undefined
  const typeOf = readContentTypes(before)
  const there = new Set([...types.keys()].map(name => name.toLowerCase()))
  const isSame =
    [...types].every(([name, type]) => typeOf(name) === type) &&
    [...listedTypes(before).names.keys()].every(name => there.has(name))
  return isSame ? { name: TYPES_PART, content } : undefined
}

export interface WrittenRelationship {
  id: string
  type: string
  target: string
  external: boolean
}

/** As the part has them: with their whole types, and targets from where it stands. */
export function writtenRelationships(archive: Archive, part: string): WrittenRelationship[] {
  const xml = archive.text(relationshipsPart(part))
  if (!xml) return []
  try {
    return elementsIn(parseXml(xml)).map(element => {
      const [id, type, target] = ['Id', 'Type', 'Target'].map(name => attributeNamed(element, name))
      return { id, type, target, external: attributeNamed(element, 'TargetMode') === 'External' }
    })
  } catch (error) {
    console.warn('[office]', part, error)
    return []
  }
}

/** Letter for letter as another package has them, where they are the same. */
export function relationshipsEntry(
  part: string,
  list: readonly WrittenRelationship[],
  before?: Archive,
): ArchiveEntry {
  const name = relationshipsPart(part)
  if (before && JSON.stringify(writtenRelationships(before, part)) === JSON.stringify(list))
    return { name, content: before.bytes(name)! }
  const elements = list.map(({ id, type, target, external }) =>
    tag('Relationship', {
      Id: id,
      Type: type,
      Target: target,
      TargetMode: external ? 'External' : undefined,
    }),
  )
  return {
    name,
    content: `${XML_HEAD}<Relationships xmlns="${PACKAGE_RELATIONSHIPS}">${elements.join('')}</Relationships>`,
  }
}

/** A package being written: parts are added with their types, relationships get their ids here. */
export class PackageWriter {
  private readonly parts: ArchiveEntry[] = []
  private readonly types = new Map<string, string>() // of parts, by name
  private readonly extensions = new Map(USUAL_TYPES)
  private readonly relationships = new Map<string, WrittenRelationship[]>()

  /** Of the ids that relationships get here. */
  constructor(private readonly prefix = 'rId') {}

  /** XML text without its declaration, which is added here. */
  addXml(name: string, xml: string, type?: string): void {
    this.parts.push({ name, content: XML_HEAD + xml })
    if (type) this.types.set(name, type)
  }

  /** Any part as it is; without a type it has that of its extension. */
  addPart(name: string, content: string | Uint8Array, type?: string): void {
    this.parts.push({ name, content, stored: type !== undefined && isPacked(type) })
    if (type) this.types.set(name, type)
  }

  /** Pictures are packed already, and packing them again only costs time. */
  addPicture(name: string, content: Uint8Array): void {
    const extension = name.slice(name.lastIndexOf('.') + 1)
    this.extensions.set(extension, PICTURE_TYPES[extension] ?? 'image/png')
    this.parts.push({ name, content, stored: extension !== 'bmp' })
  }

  /** A sound, a video or a package, all packed already. One extension may stand for several types, as "webm" does. */
  addMedia(name: string, content: Uint8Array, type: string): void {
    const extension = name.slice(name.lastIndexOf('.') + 1)
    if (!this.extensions.has(extension)) this.extensions.set(extension, type)
    else if (this.extensions.get(extension) !== type) this.types.set(name, type)
    this.parts.push({ name, content, stored: true })
  }

  /** Ties two parts together; `kind` is the last word of the type, or a whole type. Gives the relationship's id. */
  relate(
    from: string,
    kind: string,
    target: string,
    options: { id?: string; external?: boolean } = {},
  ): string {
    const list = this.relationships.get(from) ?? []
    this.relationships.set(from, list)
    const id = options.id ?? `${this.prefix}${list.length + 1}`
    const type = kind.includes('/') ? kind : `${RELATIONSHIP_TYPES}/${kind}`
    list.push({ id, type, target, external: options.external === true })
    return id
  }

  unrelate(part: string): void {
    this.relationships.delete(part)
  }

  relationshipsOf(part: string): readonly WrittenRelationship[] {
    return this.relationships.get(part) ?? []
  }

  has(part: string): boolean {
    return this.parts.some(({ name }) => name === part)
  }

  /** Of a part that was added. */
  text(part: string): string | undefined {
    const content = this.parts.find(({ name }) => name === part)?.content
    return content instanceof Uint8Array ? new TextDecoder().decode(content) : content
  }

  /** Puts another text into a part that was added. */
  rewrite(part: string, text: string): void {
    for (const one of this.parts) if (one.name === part) one.content = text
  }

  /**
   * Other names for parts in their folders; all that leads to them follows. From the same folder it leads there by the
   * name alone.
   */
  rename(names: ReadonlyMap<string, string>): void {
    const renamed = (part: string) => names.get(part) ?? part
    for (const part of this.parts) part.name = renamed(part.name)
    const types = [...this.types]
    this.types.clear()
    for (const [part, type] of types) this.types.set(renamed(part), type)
    const relationships = [...this.relationships]
    this.relationships.clear()
    for (const [part, list] of relationships) {
      const led = list.map(each => {
        const to = each.external ? undefined : names.get(partNamed(part, each.target))
        if (!to) return each
        const name = to.slice(to.lastIndexOf('/') + 1)
        const isBeside = `${part.slice(0, part.lastIndexOf('/') + 1)}${name}` === to
        return { ...each, target: isBeside ? name : each.target.replace(/[^/]*$/, name) }
      })
      this.relationships.set(renamed(part), led)
    }
  }

  /** `before` is the package that it is the changed form of: its lists stay as they were where they still hold. */
  finish(before?: Archive): Uint8Array {
    const relationships = [...this.relationships].map(([part, list]) =>
      relationshipsEntry(part, list, before),
    )
    const typeOf = (name: string) =>
      this.types.get(name) ?? this.extensions.get(name.slice(name.lastIndexOf('.') + 1)) ?? ''
    const types = new Map([...relationships, ...this.parts].map(({ name }) => [name, typeOf(name)]))
    const list = sameTypesPart(before, types) ?? typesPart(this.extensions, this.types)
    return writeArchive([list, ...relationships, ...this.parts])
  }
}

/**
 * The package with other texts in some of its parts, and with what was written for these: the parts that they lead to. Of
 * what they led to before, `leadsOn` says what stays.
 */
export function withWritten(
  archive: Archive,
  texts: ReadonlyMap<string, string>,
  writer: PackageWriter,
  leadsOn: (part: string, relationship: WrittenRelationship) => boolean,
): Archive {
  const written = openArchive(writer.finish())
  const added = new Set(written.names.filter(name => name !== TYPES_PART && !name.endsWith('.rels')))
  const now = new Map(texts)
  for (const part of texts.keys()) {
    const list = writtenRelationships(archive, part).filter(each => leadsOn(part, each))
    const { name, content } = relationshipsEntry(part, [...list, ...writer.relationshipsOf(part)], archive)
    if (typeof content === 'string') now.set(name, content)
  }
  const typeOf = readContentTypes(written)
  const types = archive.text(TYPES_PART) ?? ''
  const end = /<\/([\w-]+:)?Types>\s*$/.exec(types)
  const overrides = [...added].map(name =>
    tag(`${end?.[1] ?? ''}Override`, { PartName: `/${name}`, ContentType: typeOf(name) }),
  )
  if (end && added.size) now.set(TYPES_PART, types.slice(0, end.index) + overrides.join('') + end[0])
  const changed = withTexts(archive, now)
  const from = (name: string) => (added.has(name) ? written : changed)
  return {
    names: [...archive.names, ...added],
    has: name => added.has(name) || archive.has(name),
    sizeOf: name => from(name).sizeOf(name),
    signOf: name => from(name).signOf(name),
    bytes: name => from(name).bytes(name),
    text: name => from(name).text(name),
  }
}
