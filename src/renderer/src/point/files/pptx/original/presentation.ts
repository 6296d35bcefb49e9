// The presentation part with other lists: of its slides, of the sections that they stand in, and of the shows that have them.
import {
  type Edit,
  edited,
  elementsIn,
  parseXml,
  type Relationship,
  spansOf,
  tag,
  type XmlElement,
} from '../../../../office'
import type { SlideData } from '../../../model'
import { all, attr, child, children, first, prefixed } from '../read/nodes'
import { SECTIONS, sectionsList } from '../write/presentation'

export const MAIN = 'ppt/presentation.xml'

export interface MainPart {
  source: string
  related: ReadonlyMap<string, Relationship>
  /** Gives the id of a new relationship to the part. */
  relate(part: string): string
  isGone(part: string): boolean
}

export const withNotesMaster = (source: string, id: string): string =>
  source.replace(
    /<\/p:sldMasterIdLst>/,
    `$&${tag('p:notesMasterIdLst', {}, tag('p:notesMasterId', { 'r:id': id }))}`,
  )

/** `names` are the parts of the slides, in their order. */
export function listsOfSlides(
  { source, related, relate, isGone }: MainPart,
  names: readonly string[],
  slides: readonly SlideData[],
  defaultSection?: string,
): string {
  const root = parseXml(source)
  const spans = spansOf(source, root)
  const xmlOf = (one: XmlElement) => source.slice(spans.get(one)!.start, spans.get(one)!.end)
  const targetOf = (one: XmlElement) => related.get(prefixed(one, 'id') ?? '')?.target ?? ''
  const list = child(root, 'sldIdLst')!
  const entries = children(list, 'sldId')
  const entryOf = new Map(entries.map(one => [targetOf(one), one]))
  let free = Math.max(255, ...entries.map(one => Number(attr(one, 'id'))))
  const ids: string[] = []
  const items = names.map(name => {
    const entry = entryOf.get(name)
    ids.push(entry ? attr(entry, 'id')! : String(++free))
    return entry ? xmlOf(entry) : tag('p:sldId', { id: free, 'r:id': relate(name) })
  })
  // Slides that could not be read stay behind those that they followed.
  for (const [i, entry] of entries.entries()) {
    if (names.includes(targetOf(entry)) || isGone(targetOf(entry))) continue
    const before = entries.slice(0, i).findLast(one => items.includes(xmlOf(one)))
    items.splice(before ? items.indexOf(xmlOf(before)) + 1 : 0, 0, xmlOf(entry))
  }
  const edits: Edit[] = [{ start: spans.get(list)!.from, end: spans.get(list)!.to, xml: items.join('') }]

  const sections = first(root, 'sectionLst')
  const known = new Map(
    (sections ? elementsIn(sections) : []).map(one => [attr(one, 'name')?.trim() ?? '', attr(one, 'id')]),
  )
  const now = sectionsList(slides, ids, defaultSection, name => known.get(name.trim()))
  const holder = all(root, 'ext').find(ext => sections && elementsIn(ext).includes(sections))
  const extensions = child(root, 'extLst')
  if (sections && now) edits.push({ ...spans.get(sections)!, xml: now })
  else if (sections) edits.push({ ...spans.get(holder ?? sections)!, xml: '' })
  else if (now) {
    const ext = tag('p:ext', { uri: SECTIONS }, now)
    const { from, to } = spans.get(extensions ?? root)!
    edits.push({
      ...(extensions ? { start: from, end: from } : { start: to, end: to }),
      xml: extensions ? ext : tag('p:extLst', {}, ext),
    })
  }
  for (const one of all(child(root, 'custShowLst'), 'sld'))
    if (isGone(targetOf(one))) edits.push({ ...spans.get(one)!, xml: '' })
  return edited(source, edits)
}
