// A package with some parts changed, added or gone; every other part stays byte for byte, and so do the lists of parts
// but for what concerns those.

import {
  type Archive,
  type ArchiveEntry,
  type Attributes,
  attribute,
  type Edit,
  edited,
  elementsIn,
  faultOfXml,
  isPacked,
  PICTURE_TYPES,
  parseXml,
  RELATIONSHIP_TYPES,
  RELATIONSHIPS,
  readContentTypes,
  readRelationships,
  relationshipsPart,
  signOf,
  spansOf,
  tag,
  writeArchive,
  XML_HEAD,
  type XmlElement,
} from '../../../../office'
import type { PartWriter } from '../write/context'
import { filled, prefixed, prefixOf } from './xml'

const TYPES = '[Content_Types].xml'
const PACKAGE = 'http://schemas.openxmlformats.org/package/2006/relationships'
const NO_RELATIONSHIPS = `${XML_HEAD}<Relationships xmlns="${PACKAGE}"></Relationships>`

/** What `carried.ts` adds for itself. */
const OWN_NOTES = 'carried.json'

const encoder = new TextEncoder()

/**
 * Lays the changes over the package that came, which is itself never written to: `contents` holds
 * parts that were put, `gone` the names of those taken away. Reading asks `gone` first, then
 * `contents`, then `came`, so each edit builds on the ones before it, and `finish` writes the sum
 * of them. The keys of both collections are in small letters, so each lookup has to lower the name
 * first.
 */
export class ChangedPackage implements Archive, PartWriter {
  /** By their names in small letters, as relationships may write them otherwise. */
  private readonly contents = new Map<string, { name: string; content: Uint8Array | string }>()
  /**
   * It starts with one name, which is why `isChanged` compares its size with 1 and not with 0.
   */
  private readonly gone = new Set<string>([OWN_NOTES])

  constructor(
    private readonly came: Archive,
    /** Of the relationships that are added. */
    private readonly prefix: string,
  ) {}

  // Reading, also what was changed

  get names(): readonly string[] {
    // A part that was only changed keeps its old place and its old spelling here; new parts follow
    // in the order in which they were first put.
    const before = this.came.names.filter(name => !this.gone.has(name.toLowerCase()))
    return [
      ...before,
      ...[...this.contents.values()].flatMap(({ name }) => (this.came.has(name) ? [] : name)),
    ]
  }

  has = (name: string): boolean =>
    !this.gone.has(name.toLowerCase()) && (this.contents.has(name.toLowerCase()) || this.came.has(name))

  bytes = (name: string): Uint8Array | undefined => {
    if (this.gone.has(name.toLowerCase())) return undefined
    const content = this.contents.get(name.toLowerCase())?.content
    // Only undefined falls through to the package that came. An empty text or an empty array is a
    // content like any other.
    return typeof content === 'string' ? encoder.encode(content) : (content ?? this.came.bytes(name))
  }

  text = (name: string): string | undefined => {
    if (this.gone.has(name.toLowerCase())) return undefined
    const content = this.contents.get(name.toLowerCase())?.content
    if (typeof content === 'string') return content
    return content ? new TextDecoder().decode(content) : this.came.text(name)
  }

  /**
   * Counts bytes, not letters: a changed text is encoded first.
   */
  sizeOf = (name: string): number => this.bytes(name)?.length ?? 0
  signOf = (name: string): string => {
    // A new sign is worked out only for parts that were put; for others the archive that came
    // gives its own. The `signOf` called with the content is the imported function, not this
    // property.
    const content = this.contents.has(name.toLowerCase()) && this.bytes(name)
    return content ? signOf(content) : this.came.signOf(name)
  }

  /** Whether the part, or the whole package, is another than the one that came. */
  isChanged(name?: string): boolean {
    if (name === undefined) return this.contents.size > 0 || this.gone.size > 1
    return this.contents.has(name.toLowerCase()) || this.gone.has(name.toLowerCase())
  }

  // Writing

  /** In the place of the part as it was. */
  put(name: string, content: Uint8Array | string): void {
    // A part that was dropped earlier can come back under its name; without this line reading
    // would still find nothing there.
    this.gone.delete(name.toLowerCase())
    this.contents.set(name.toLowerCase(), { name, content })
  }

  addXml(name: string, xml: string, type?: string): void {
    this.addPart(name, XML_HEAD + xml, type)
  }

  addPart(name: string, content: Uint8Array | string, type?: string): void {
    this.put(name, content)
    if (type) this.setType(name, type)
  }

  addPicture(name: string, content: Uint8Array): void {
    const extension = name.slice(name.lastIndexOf('.') + 1)
    this.addPart(name, content, PICTURE_TYPES[extension] ?? 'image/png')
  }

  setType(name: string, type: string): void {
    // No entry is added where the list already gives the part this type.
    if (readContentTypes(this)(name) === type) return
    const PartName = `/${name}`
    this.editList(TYPES, (root, edits, end) => {
      // An entry of the part itself is replaced in its place, so that the list never gets a second
      // one for the same name from here.
      const own = root.find(({ element }) => isSamePart(attribute(element, 'PartName'), name))
      const xml = tag('Override', { PartName, ContentType: type })
      edits.push(own ? { ...own.span, xml } : { start: end, end, xml })
    })
  }

  /**
   * Adds a relationship and returns its id. The list is made first where `from` has none yet. An
   * `id` that is given is used as it is, so the caller has to know that it is free.
   */
  relate(
    from: string,
    kind: string,
    target: string,
    options: { id?: string; external?: boolean } = {},
  ): string {
    const part = relationshipsPart(from)
    if (!this.has(part)) this.addPart(part, NO_RELATIONSHIPS, RELATIONSHIPS)
    const taken = readRelationships(this, from)
    // Counting starts behind the number of relationships and goes on to the first free id: with
    // three there, one of them the prefix with 4, the new one gets 5.
    let number = taken.size + 1
    while (taken.has(`${this.prefix}${number}`)) number++
    const id = options.id ?? `${this.prefix}${number}`
    // A `kind` with a slash is taken for a full type; a short one is put behind the common
    // beginning of the types.
    const attributes: Attributes = {
      Id: id,
      Type: kind.includes('/') ? kind : `${RELATIONSHIP_TYPES}/${kind}`,
      Target: target,
      TargetMode: options.external ? 'External' : undefined,
    }
    this.editList(part, (_root, edits, end) => {
      edits.push({ start: end, end, xml: tag('Relationship', attributes) })
    })
    return id
  }

  /** The relationship that leads to this part is of another kind now. */
  setKind(from: string, target: string, kind: string): void {
    const ids = new Set(
      [...readRelationships(this, from).values()].flatMap(each => (each.target === target ? each.id : [])),
    )
    // Matching goes by id, because targets as read by `readRelationships` may be written otherwise
    // in the list.
    this.editList(relationshipsPart(from), (root, edits) => {
      for (const { element, span } of root) {
        if (!ids.has(attribute(element, 'Id'))) continue
        const attributes = { ...element.attributes, Type: `${RELATIONSHIP_TYPES}/${kind}` }
        edits.push({ ...span, xml: tag(element.local, attributes) })
      }
    })
  }

  /** Some programs keep links to cells of the workbook itself as addresses that begin with "#". */
  changePlaces(from: string, change: (place: string) => string): void {
    const part = relationshipsPart(from)
    // Spares parsing where no target can begin with "#", and also returns where there is no list,
    // which `editList` could not edit.
    if (!this.text(part)?.includes('"#')) return
    this.editList(part, (root, edits) => {
      for (const { element, span } of root) {
        const Target = attribute(element, 'Target')
        const next = Target.startsWith('#') ? `#${change(Target.slice(1))}` : Target
        if (next !== Target)
          edits.push({ ...span, xml: tag(element.local, { ...element.attributes, Target: next }) })
      }
    })
  }

  /** Takes these relationships away, with the parts that only they led to. */
  unrelate(
    from: string,
    isMeant: (relationship: { id: string; kind: string; target: string }) => boolean,
  ): void {
    // Read before the list is edited, as the targets are needed afterwards, when the relationships
    // are no longer there.
    const meant = [...readRelationships(this, from).values()].filter(isMeant)
    if (!meant.length) return
    const ids = new Set(meant.map(({ id }) => id))
    this.editList(relationshipsPart(from), (root, edits) => {
      for (const { element, span } of root)
        if (ids.has(attribute(element, 'Id'))) edits.push({ ...span, xml: '' })
    })
    // Only now, after the edit: before it, these very relationships would still count as a use of
    // their targets. Asking `has` each time passes over a target that went with an earlier one.
    for (const { target, external } of meant) if (!external && this.has(target)) this.dropUnused(target)
  }

  private dropUnused(part: string): void {
    // Looks through the relationships of the whole package. `xl/worksheets/_rels/sheet1.xml.rels`
    // gives the folder `xl/worksheets/` and the owner `sheet1.xml`; the part's own list does not
    // count as a use of it.
    const isUsed = this.names.some(name => {
      const [, folder, owner] = /^(.*?)_rels\/([^/]*)\.rels$/i.exec(name) ?? []
      if (folder === undefined || folder + owner === part) return false
      return [...readRelationships(this, folder + owner).values()].some(
        ({ target, external }) => !external && target.toLowerCase() === part.toLowerCase(),
      )
    })
    if (isUsed) return
    // Has to be read before the part and its list are marked as gone, after which nothing could be
    // read of them.
    const below = [...readRelationships(this, part).values()]
    for (const name of [part, relationshipsPart(part)]) {
      this.contents.delete(name.toLowerCase())
      this.gone.add(name.toLowerCase())
    }
    // The types must not list parts that are no longer in the package.
    this.editList(TYPES, (root, edits) => {
      for (const { element, span } of root)
        if ([part, relationshipsPart(part)].some(name => isSamePart(attribute(element, 'PartName'), name)))
          edits.push({ ...span, xml: '' })
    })
    // What this part led to may have lost its last use too. The descent ends because a dropped
    // part no longer passes `has`.
    for (const { target, external } of below) if (!external && this.has(target)) this.dropUnused(target)
  }

  /** Edits the children of a short list, such as that of the types; `end` is where more may be added. */
  private editList(
    part: string,
    change: (
      children: { element: XmlElement; span: { start: number; end: number } }[],
      edits: Edit[],
      end: number,
    ) => void,
  ): void {
    // The part has to exist: a missing one has no text to parse.
    const source = this.text(part)!
    const root = parseXml(source)
    const spans = spansOf(source, root)
    // Positions count in `source`. `to` is where the content ends, before the closing tag, and
    // `end` lies behind the whole element.
    const { start, to, end } = spans.get(root)!
    const edits: Edit[] = []
    const children = elementsIn(root).map(element => ({ element, span: spans.get(element)! }))
    change(children, edits, to)
    const prefix = prefixOf(root.name)
    // Callers write plain names; where the list has a prefix for its elements, the new ones need
    // the same one to belong to its namespace.
    const named = edits.map(edit => ({ ...edit, xml: prefixed(edit.xml, prefix) }))
    // In an element that closes itself, `to` equals `end`, and an addition there would land behind
    // the root. That case is opened up below instead.
    if (to !== end || !named.length) {
      this.put(part, edited(source, named))
      return
    }
    // The list has no content yet.
    const content = named.map(({ xml }) => xml).join('')
    this.put(part, source.slice(0, start) + filled(source.slice(start, end), content))
  }

  /** The first part that strict readers would refuse, and took before. Cells are written by one function alone. */
  damaged(): string | undefined {
    const textOf = (archive: Archive, name: string) =>
      archive.text(name)?.replace(/(<(?:\w+:)?sheetData\b[^>]*>)[\s\S]*(<\/(?:\w+:)?sheetData>)/, '$1$2') ??
      '<none/>'
    const changed = [...this.contents.values()].filter(({ name }) => /\.(xml|rels|vml)$/i.test(name))
    return changed.find(({ name }) => faultOfXml(textOf(this, name)) && !faultOfXml(textOf(this.came, name)))
      ?.name
  }

  /** Its parts in their old order, and the new ones behind them. */
  finish(): Uint8Array {
    // Types come from the edited list, so that new parts have theirs too. Content of a packed type
    // is stored as it is instead of being compressed again.
    const typeOf = readContentTypes(this)
    const entries = this.names.map((name): ArchiveEntry => {
      const content = this.contents.get(name.toLowerCase())?.content ?? this.came.bytes(name)!
      return { name, content, stored: isPacked(typeOf(name)) }
    })
    return writeArchive(entries)
  }
}

/**
 * The list of types writes names with a slash in front, the archive without one; capitals make no
 * difference.
 */
const isSamePart = (listed: string, name: string) =>
  listed.replace(/^\//, '').toLowerCase() === name.toLowerCase()
