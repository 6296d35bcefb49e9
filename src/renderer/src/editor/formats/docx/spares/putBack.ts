// Puts the spares of a file that LibreOffice has saved back into its text.
import {
  type Archive,
  attribute,
  childNamed,
  childrenNamed,
  elementsIn,
  elementXml,
  parseXml,
  readRelationships,
  textIn,
  withTexts,
  XML_HEAD,
  type XmlElement,
} from '../../../../office'
import { withAnswers } from './answers'
import { FIELD_NAMES } from './codes'
import { controlBack, putFrameBack } from './controls'
import { codeOf, putEntryBack, putFieldBack, putResultBack, putSwitchesBack } from './fields'
import { putListsBack } from './lists'
import { SPARE, SPARES_ADDRESS } from './names'
import { found, type Place, placesIn, stretchOf } from './places'
import { putTypesBack } from './sections'
import { putSettingBack } from './settings'
import { isOfLibreOfficeAlone } from './writers'

const MAIN_PART = 'word/document.xml'
const SETTINGS = 'word/settings.xml'
const NUMBERING = 'word/numbering.xml'

/** The same file where it has none, or where another program than LibreOffice has saved it since it was written here. */
export function withSparesBack(archive: Archive): Archive {
  // A failure in any step below ends in the archive that came in, so a spare that can't be parsed
  // costs the restoring but not the opening of the file.
  try {
    return isOfLibreOfficeAlone(archive) ? whole(archive) : archive
  } catch (error) {
    console.warn('[docx]', error)
    return archive
  }
}

/**
 * Parses the text once and lets the steps below change that one tree, with those of the settings
 * and the numbering, in place. They are turned into text near the end, so a step that changes them
 * has to stand before `parts` is written.
 */
function whole(archive: Archive): Archive {
  const part = sparesIn(archive)
  const source = part && archive.text(MAIN_PART)
  if (!source) return archive
  const root = parseXml(source)
  // A spare is kept as escaped text and may be several elements side by side, hence the wrapper
  // around it for parsing. Elements with a prefix that the text doesn't declare are left out,
  // which can leave a spare empty.
  const spares = new Map(
    childrenNamed(part, 'spare').map(spare => [
      attribute(spare, 'name'),
      elementsIn(parseXml(`<spare>${textIn(spare)}</spare>`)).filter(one => isDeclared(one, root)),
    ]),
  )
  // `_QvAb_2_` and a copy named `_QvAb_2_x` both lead to the spare `_QvAb_2_`. A name without a
  // spare gives an empty list, which `putBack` passes over.
  const spareOf = ({ name }: Place) => spares.get(SPARE.exec(name)?.[0] ?? '') ?? []
  withoutNamesOf(spares.values(), root)
  const places = placesIn(root)
  /** Those of one kind, with the elements around their beginnings. */
  const starting = (kind: string) =>
    places.flatMap((place): [XmlElement[], XmlElement][] => {
      const [spare] = spareOf(place)
      return spare?.local === kind ? [[place.start, spare]] : []
    })
  // A path runs from the root over the body, so `start[2]` is the body's own child even where the
  // bookmark is deep in a table. `putTypesBack` asks by such children.
  const types = new Map(starting('type').map(([start, type]) => [start[2], type]))
  if (types.size) putTypesBack(archive, MAIN_PART, childNamed(root, 'body')!, one => types.get(one))
  // Without such a part, an empty element stands in and no list finds a definition. The filter by
  // `archive.has` below keeps it from being written as a new part.
  const numbering = parseXml(archive.text(NUMBERING) ?? '<w:numbering/>')
  putListsBack(
    starting('list').map(([start, spare]) => [start.findLast(({ local }) => local === 'p')!, spare]),
    numbering,
  )
  // What stands in another comes first.
  for (const place of places.toReversed()) putBack(place, spareOf(place))
  const settings = parseXml(archive.text(SETTINGS) ?? '<w:settings/>')
  for (const { children } of childrenNamed(part, 'setting')) {
    const one = parseXml(String(children[0]))
    if (isDeclared(one, one.local === 'background' ? root : settings)) putSettingBack(one, root, settings)
  }
  const parts: [string, XmlElement][] = [
    [MAIN_PART, root],
    [SETTINGS, settings],
    [NUMBERING, numbering],
  ]
  const texts = parts.filter(([name]) => archive.has(name))
  const now = withTexts(archive, new Map(texts.map(([name, one]) => [name, XML_HEAD + elementXml(one)])))
  return withAnswers(now, MAIN_PART, root, childrenNamed(part, 'comment'))
}

function sparesIn(archive: Archive): XmlElement | undefined {
  const parts = [...readRelationships(archive, MAIN_PART).values()].filter(({ kind }) => kind === 'customXml')
  // Known by the address in its text, since a file may have `customXml` parts of other kinds too.
  const xml = parts.map(({ target }) => archive.text(target)).find(text => text?.includes(SPARES_ADDRESS))
  return xml ? parseXml(xml) : undefined
}

/** Whether all its prefixes mean something in a text: LibreOffice declares its own alone. */
function isDeclared(one: XmlElement, around: XmlElement): boolean {
  // The element's own declarations join those from around it, and the children are asked with
  // both. `w14:checkbox` needs `xmlns:w14` somewhere in that scope; one unknown prefix at any
  // depth rejects the whole element.
  const scope = { ...around.attributes, ...one.attributes }
  const isKnown = (name: string) => {
    const [prefix, ...rest] = name.split(':')
    return !rest.length || /^xml(ns)?$/.test(prefix) || `xmlns:${prefix}` in scope
  }
  return (
    [one.name, ...Object.keys(one.attributes)].every(isKnown) &&
    elementsIn(one).every(child => isDeclared(child, { ...one, attributes: scope }))
  )
}

function putBack(place: Place, spare: readonly XmlElement[]): void {
  const [first] = spare
  // Looked up at this moment and not beforehand: spares put back earlier may have moved the
  // neighbours, and a stretch holds indexes.
  const stretch = first && stretchOf(place)
  const paragraph = place.start.findLast(({ local }) => local === 'p')
  if (!first || !paragraph) return
  // The order matters. These first kinds work without a stretch, as they may reach over several
  // paragraphs, and a control or a field of contents would otherwise fall to the entry for its
  // element in `INLINE`.
  if (first.local === 'permStart') withEdges(paragraph, first, place)
  else if (first.local === 'sdt' && found(first, 'p').length) putFrameBack(first, place)
  else if (first.local === 'fldSimple' && attribute(first, 'instr').startsWith('TOC'))
    putSwitchesBack(paragraph, first)
  else if (stretch) INLINE[first.local]?.(stretch, spare)
}

/**
 * By the first element of the spare. `type` and `list` have no entry, as they are dealt with
 * before, so their places pass through `putBack` unchanged.
 */
const INLINE: Partial<Record<string, typeof putFieldBack>> = {
  r: putFieldBack,
  fldSimple: putEntryBack,
  AlternateContent: putResultBack,
  sdt: controlBack,
}

const ADDED = /"|_Copy_\d+/g

/** Of bookmarks with the name of what a field asks for: LibreOffice adds one each time that it saves the file. */
function withoutNamesOf(fields: Iterable<readonly XmlElement[]>, root: XmlElement): void {
  const names = new Set([...fields].flatMap(spare => FIELD_NAMES.exec(codeOf(spare))?.[1] ?? []))
  const gone = new Set<string>()
  // Remembers the id when it meets a beginning, because an end has no name to go by. Ends are thus
  // found once their beginning has been visited.
  const isGone = (one: XmlElement | string): boolean => {
    if (typeof one === 'string') return false
    const id = attribute(one, 'id')
    if (one.local === 'bookmarkStart' && names.has(attribute(one, 'name').replace(ADDED, ''))) gone.add(id)
    return /^bookmark(Start|End)$/.test(one.local) && gone.has(id)
  }
  const clear = (holder: XmlElement) => {
    holder.children = holder.children.filter(one => !isGone(one))
    for (const one of elementsIn(holder)) if (one.children.length) clear(one)
  }
  if (names.size) clear(root)
}

/** A place that stays open ends where its bookmark does, and not at the end of the paragraph. */
function withEdges(paragraph: XmlElement, first: XmlElement, { start, end }: Place): void {
  const isEdge = (one: XmlElement | string) =>
    typeof one !== 'string' &&
    /^perm(Start|End)$/.test(one.local) &&
    attribute(one, 'id') === attribute(first, 'id')
  const clear = (holder: XmlElement) => {
    if (holder.children.some(isEdge)) holder.children = holder.children.filter(one => !isEdge(one))
    elementsIn(holder).forEach(clear)
  }
  // Where the paragraph no longer has this beginning, somebody took the permission away, and it
  // stays away.
  if (!found(paragraph, 'permStart').some(isEdge)) return
  clear(paragraph)
  const place = (path: readonly XmlElement[]) => {
    const { children } = path.at(-2)!
    return { children, at: children.indexOf(path.at(-1)!) }
  }
  const last = {
    name: 'w:permEnd',
    local: 'permEnd',
    attributes: { 'w:id': attribute(first, 'id') },
    children: [],
  }
  // Measured after `clear`, which exchanges the arrays of children, and both before anything is
  // inserted. The end goes in first: with the bookmark's edges at 1 and 4 of one holder, it lands
  // at 4 and the beginning at 2. The other way round, the beginning would push the bookmark's end
  // to 5 and the 4 would be one too early.
  const [from, to] = [place(start), place(end)]
  to.children.splice(to.at, 0, last)
  from.children.splice(from.at + 1, 0, first)
}
