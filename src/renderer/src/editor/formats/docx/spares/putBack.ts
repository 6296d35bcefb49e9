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
import { withoutRepeats } from '../read/repeatedFields'
import { withAnswers } from './answers'
import { putListsBack } from './lists'
import { FIELD_NAMES, isCounted, isEntry, isUnseen, lostOfContents, SPARE, SPARES_ADDRESS } from './names'
import { putTypesBack } from './sections'
import { putSettingBack } from './settings'

const MAIN_PART = 'word/document.xml'
const SETTINGS = 'word/settings.xml'
const NUMBERING = 'word/numbering.xml'

/** The same file where it has none, or where another program has saved it, which keeps what LibreOffice drops. */
export function withSparesBack(archive: Archive): Archive {
  try {
    return isOfLibreOffice(archive) ? whole(archive) : archive
  } catch (error) {
    console.warn('[docx]', error)
    return archive
  }
}

function whole(archive: Archive): Archive {
  const part = sparesIn(archive)
  const source = part && archive.text(MAIN_PART)
  if (!source) return archive
  const spares = new Map(
    childrenNamed(part, 'spare').map(spare => [
      attribute(spare, 'name'),
      elementsIn(parseXml(`<spare>${textIn(spare)}</spare>`)),
    ]),
  )
  const root = parseXml(source)
  unwrap(root)
  withoutNamesOf(spares.values(), root)
  // Without its module for them, LibreOffice drops all equations. Otherwise one is missing that somebody has deleted.
  const hasEquations = found(root, 'oMath').length > 0
  const places = placesIn(root)
  /** Those of one kind, with the elements around their beginnings. */
  const starting = (kind: string) =>
    places.flatMap(({ name, start }): [XmlElement[], XmlElement][] => {
      const [spare] = spares.get(SPARE.exec(name)![1]) ?? []
      return spare?.local === kind ? [[start, spare]] : []
    })
  const types = new Map(starting('type').map(([start, type]) => [start[2], type]))
  if (types.size) putTypesBack(archive, MAIN_PART, childNamed(root, 'body')!, one => types.get(one))
  const numbering = parseXml(archive.text(NUMBERING) ?? '<w:numbering/>')
  putListsBack(
    starting('list').map(([start, spare]) => [start.findLast(({ local }) => local === 'p')!, spare]),
    numbering,
  )
  // What stands in another comes first.
  for (const place of places.toReversed()) {
    const spare = spares.get(SPARE.exec(place.name)![1])
    if (spare?.length && !(hasEquations && spare[0].local === 'oMath')) putBack(place, spare)
  }
  const settings = parseXml(archive.text(SETTINGS) ?? '<w:settings/>')
  for (const { children } of childrenNamed(part, 'setting'))
    putSettingBack(parseXml(String(children[0])), root, settings)
  const parts: [string, XmlElement][] = [
    [MAIN_PART, root],
    [SETTINGS, settings],
    [NUMBERING, numbering],
  ]
  const texts = parts.filter(([name]) => archive.has(name))
  const now = withTexts(archive, new Map(texts.map(([name, one]) => [name, XML_HEAD + elementXml(one)])))
  return withAnswers(now, MAIN_PART, root, childrenNamed(part, 'comment'))
}

const isOfLibreOffice = (archive: Archive): boolean =>
  /<Application>LibreOffice/.test(archive.text('docProps/app.xml') ?? '')

function sparesIn(archive: Archive): XmlElement | undefined {
  const parts = [...readRelationships(archive, MAIN_PART).values()].filter(({ kind }) => kind === 'customXml')
  const xml = parts.map(({ target }) => archive.text(target)).find(text => text?.includes(SPARES_ADDRESS))
  return xml ? parseXml(xml) : undefined
}

/** Of a control, LibreOffice may keep the name alone, around other words than before. */
const KINDS =
  `text richText comboBox dropDownList date checkbox picture docPartObj docPartList group repeatingSection
  repeatingSectionItem equation citation bibliography`.split(/\s+/)

function unwrap(holder: XmlElement): void {
  holder.children = withoutRepeats(holder.children)
  const isHollow = (one: XmlElement) =>
    one.local === 'sdt' &&
    !elementsIn(childNamed(one, 'sdtPr') ?? one).some(({ local }) => KINDS.includes(local))
  const inner = (one: XmlElement | string): (XmlElement | string)[] =>
    typeof one !== 'string' && isHollow(one)
      ? (childNamed(one, 'sdtContent')?.children ?? []).flatMap(inner)
      : [one]
  if (elementsIn(holder).some(isHollow)) holder.children = holder.children.flatMap(inner)
  for (const one of holder.children) if (typeof one !== 'string' && one.children.length) unwrap(one)
}

/** The elements around each edge of a bookmark, from the text down to it. */
interface Place {
  name: string
  start: XmlElement[]
  end: XmlElement[]
}

function placesIn(root: XmlElement): Place[] {
  const places = new Map<string, Place>()
  const names = new Map<string, string>()
  const around: XmlElement[] = []
  const visit = (element: XmlElement) => {
    around.push(element)
    for (const one of element.children) {
      if (typeof one === 'string') continue
      const id = attribute(one, 'id')
      const name = one.local === 'bookmarkStart' ? attribute(one, 'name') : ''
      const path = () => [...around, one]
      if (SPARE.test(name)) {
        names.set(id, name)
        // One over several paragraphs of a control may begin twice in the file.
        if (!places.has(name)) places.set(name, { name, start: path(), end: path() })
      } else if (one.local === 'bookmarkEnd' && names.has(id)) places.get(names.get(id)!)!.end = path()
      else if (one.children.length) visit(one)
    }
    around.pop()
  }
  visit(root)
  return [...places.values()]
}

/** Neighbours in one element, from the first to the last. */
interface Stretch {
  holder: XmlElement
  from: number
  to: number
}

function putBack({ start, end }: Place, spare: readonly XmlElement[]): void {
  const [first] = spare
  const paragraph = start.findLast(({ local }) => local === 'p')
  if (!paragraph) return
  if (first.local === 'fldSimple') {
    const code = attribute(first, 'instr')
    if (isEntry(code)) withWholeEntry(paragraph, code)
    else withSwitches(paragraph, lostOfContents(code))
    return
  }
  if (first.local === 'permStart') {
    withEdges(paragraph, first, start, end)
    return
  }
  if (first.local === 'sdt' && found(first, 'p').length) {
    withControlAround(first, start, end)
    return
  }
  const common = start.findLastIndex((one, i) => one === end[i])
  const holder = start[common]
  // A paragraph that was parted there has two halves by now.
  if (common < start.indexOf(paragraph)) return
  const at = (path: readonly XmlElement[]) => holder.children.indexOf(path[common + 1])
  const { from, to } = withWholeFields({ holder, from: at(start), to: at(end) })
  const inside = holder.children.slice(from, to + 1) as XmlElement[]
  const isGone = !inside.some(
    one => found(one, 'fldChar').length || found(one, 'sdt').length || showsAny(one),
  )
  const now =
    isGone && !isUnseen(codeOf(spare)) && first.local !== 'oMath'
      ? undefined
      : INLINE[first.local]?.(inside, spare)
  if (!now) return
  if (first.local === 'p') {
    if (found(paragraph, 'framePr').length) return
    const { children } = start[start.indexOf(paragraph) - 1]
    holder.children.splice(from, inside.length)
    children.splice(children.indexOf(paragraph), 0, ...now)
    return
  }
  const { starts, ends } = edgesIn(inside)
  holder.children.splice(from, inside.length, ...starts, ...now, ...ends)
}

/** Around the paragraphs from one edge to the other. */
function withControlAround(
  control: XmlElement,
  start: readonly XmlElement[],
  end: readonly XmlElement[],
): void {
  const [first, last] = [start, end].map(path => path.findLastIndex(({ local }) => local === 'p'))
  const holder = start[first - 1]
  if (!holder || holder !== end[last - 1]) return
  const from = holder.children.indexOf(start[first])
  const inside = holder.children.slice(from, holder.children.indexOf(end[last]) + 1) as XmlElement[]
  const isThere = holder.local === 'sdtContent' && inside.length === holder.children.length // newer versions keep it
  if (inside.length && !isThere) holder.children.splice(from, inside.length, controlBack(control, [], inside))
}

/** LibreOffice may put the edge of a bookmark into a field. */
function withWholeFields({ holder, from, to }: Stretch): Stretch {
  const depthOf = (one: XmlElement | string) =>
    typeof one === 'string' || one.local !== 'r'
      ? 0
      : childrenNamed(one, 'fldChar')
          .map(mark => attribute(mark, 'fldCharType'))
          .reduce((sum, type) => sum + Number(type === 'begin') - Number(type === 'end'), 0)
  const { children } = holder
  const isOpenBefore = () => {
    let depth = 0
    let least = 0
    for (let i = from; i <= to; i++) {
      depth += depthOf(children[i])
      least = Math.min(least, depth)
    }
    return least < 0
  }
  while (from > 0 && isOpenBefore()) from--
  const depth = () => children.slice(from, to + 1).reduce((sum, one) => sum + depthOf(one), 0)
  while (to < children.length - 1 && depth() > 0) to++
  return { holder, from, to }
}

const codeOf = (runs: readonly XmlElement[]): string =>
  runs.flatMap(run => childrenNamed(run, 'instrText').map(textIn)).join('')

/** Edges of ranges that stand in a stretch stay around it. */
function edgesIn(elements: readonly XmlElement[]) {
  const starts: XmlElement[] = []
  const ends: XmlElement[] = []
  const visit = (one: XmlElement) => {
    if (/^(bookmark|commentRange|perm)Start$/.test(one.local)) starts.push(one)
    else if (/^(bookmark|commentRange|perm)End$/.test(one.local)) ends.push(one)
    else elementsIn(one).forEach(visit)
  }
  elements.forEach(visit)
  return { starts, ends }
}

const ADDED = /"|_Copy_\d+/g

/** Of bookmarks with the name of what a field asks for: LibreOffice adds one each time that it saves the file. */
function withoutNamesOf(fields: Iterable<readonly XmlElement[]>, root: XmlElement): void {
  const names = new Set([...fields].flatMap(spare => FIELD_NAMES.exec(codeOf(spare))?.[1] ?? []))
  const gone = new Set<string>()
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

const ENTRY = /^\s*XE\s+"((?:\\.|[^"\\])*)"/is

/** Entries of an index stand side by side in one place, and are told apart by their words. */
function withWholeEntry(paragraph: XmlElement, entry: string): void {
  const wordsOf = (code: string) => ENTRY.exec(code)?.[1].replace(/:\s*$/, '')
  const code = found(paragraph, 'instrText').find(one => wordsOf(textIn(one)) === wordsOf(entry))
  if (code) code.children = [` ${entry} `]
}

/** The levels of contents may be others by now. */
function withSwitches(paragraph: XmlElement, switches: string): void {
  const code = found(paragraph, 'instrText').find(one => /^\s*TOC\b/.test(textIn(one)))
  if (code && !lostOfContents(textIn(code))) code.children = [`${textIn(code).trimEnd()} ${switches} `]
}

/** A range ends where its bookmark does, and not at the end of the paragraph. */
function withEdges(
  around: XmlElement,
  first: XmlElement,
  start: readonly XmlElement[],
  end: readonly XmlElement[],
): void {
  const [, kind] = /^(.*)Start$/.exec(first.local)!
  const isEdge = (one: XmlElement | string) =>
    typeof one !== 'string' &&
    [`${kind}Start`, `${kind}End`].includes(one.local) &&
    attribute(one, 'id') === attribute(first, 'id')
  const clear = (holder: XmlElement) => {
    if (holder.children.some(isEdge)) holder.children = holder.children.filter(one => !isEdge(one))
    elementsIn(holder).forEach(clear)
  }
  clear(around)
  const place = (path: readonly XmlElement[]) => {
    const { children } = path.at(-2)!
    return { children, at: children.indexOf(path.at(-1)!) }
  }
  const last = {
    name: `w:${kind}End`,
    local: `${kind}End`,
    attributes: { 'w:id': attribute(first, 'id') },
    children: [],
  }
  const [from, to] = [place(start), place(end)]
  to.children.splice(to.at, 0, last)
  from.children.splice(from.at + 1, 0, first)
}

type Inline = (inside: readonly XmlElement[], spare: readonly XmlElement[]) => XmlElement[] | undefined

const INLINE: Partial<Record<string, Inline>> = {
  r: fieldBack,
  AlternateContent: (inside, [both]) =>
    inside.some(({ local }) => local === both.local) ? undefined : [withResult(both, inside)],
  sdt: (inside, [control]) => [controlBack(control, inside, runsIn(withOneAnswer(inside)))],
  p: (inside, [cap]) => [withWords(cap, inside.map(wordsIn).join(''))],
  oMath: (_inside, spare) => [...spare],
}

/** Of an answer in a right-to-left line, or in Arabic, LibreOffice writes a field several times. The first holds it whole. */
function withOneAnswer(elements: readonly XmlElement[]): XmlElement[] {
  const isAnswer = (one: XmlElement) =>
    one.local === 'sdt' && childNamed(childNamed(one, 'sdtPr') ?? one, 'text') !== undefined
  const first = elements.findIndex(isAnswer)
  return elements.filter((one, i) => i <= first || !isAnswer(one))
}

/** The runs that show something, without the marks and codes of fields. */
function runsIn(elements: readonly XmlElement[]): XmlElement[] {
  let depth = 0
  const shown: boolean[] = [true]
  const visit = (one: XmlElement): XmlElement[] => {
    if (one.local !== 'r') return one.local === 'sdtPr' ? [] : elementsIn(one).flatMap(visit)
    const kept = elementsIn(one).filter(part => {
      if (part.local === 'fldChar') {
        const type = attribute(part, 'fldCharType')
        if (type === 'begin') shown[++depth] = false
        else if (type === 'separate') shown[depth] = true
        else depth = Math.max(0, depth - 1)
        return false
      }
      return part.local === 'rPr' || (part.local !== 'instrText' && shown.slice(0, depth + 1).every(Boolean))
    })
    return kept.some(({ local }) => local !== 'rPr') ? [{ ...one, children: kept }] : []
  }
  return elements.flatMap(visit)
}

/** A field as it was, in the look that its words have by now. Those of a sum may be others. */
function fieldBack(inside: readonly XmlElement[], spare: readonly XmlElement[]): XmlElement[] {
  const words = runsIn(inside)
  const look = childNamed(words[0] ?? inside.find(one => childNamed(one, 'rPr')) ?? spare[0], 'rPr')
  const dressed = spare.map(run => ({
    ...run,
    children: [...(look ? [look] : []), ...elementsIn(run).filter(({ local }) => local !== 'rPr')],
  }))
  if (!isCounted(codeOf(spare))) return dressed
  const isMark = (type: string) => (run: XmlElement) =>
    attribute(childNamed(run, 'fldChar'), 'fldCharType') === type
  const [result, end] = [dressed.findIndex(isMark('separate')) + 1, dressed.findLastIndex(isMark('end'))]
  return [...dressed.slice(0, result), ...words, ...dressed.slice(end)]
}

/** A sum that LibreOffice would count otherwise, with what stands there by now in both of its forms. */
function withResult(both: XmlElement, inside: readonly XmlElement[]): XmlElement {
  const [field, result] = ['Choice', 'Fallback'].map(name => childNamed(both, name)!)
  const now = fieldBack(inside, elementsIn(field))
  return {
    ...both,
    children: [
      { ...field, children: now },
      { ...result, children: runsIn(now) },
    ],
  }
}

/** Of one run. */
const withWords = (element: XmlElement, words: string): XmlElement => ({
  ...element,
  children:
    element.local === 't'
      ? [words]
      : element.children.map(one => (typeof one === 'string' ? one : withWords(one, words))),
})

/** Around what stands there now, with what has been chosen in it meanwhile. */
function controlBack(
  control: XmlElement,
  inside: readonly XmlElement[],
  content: readonly XmlElement[],
): XmlElement {
  const [properties, prompt] = ['sdtPr', 'sdtContent'].map(name => childNamed(control, name)!)
  const inner = childNamed(prompt, 'sdt')
  if (inner) {
    const whole = { ...prompt, children: [controlBack(inner, inside, content)] }
    return { ...control, children: [properties, whole] }
  }
  const isPrompt = textIn(prompt) === content.map(wordsIn).join('')
  const now = inside.flatMap(one => found(one, 'sdtPr')).flatMap(elementsIn)
  const own = elementsIn(properties)
    .filter(({ local }) => local !== 'showingPlcHdr' || isPrompt)
    .map(one => ({ ...one, ...chosen(one, now) }))
  return {
    ...control,
    children: [
      { ...properties, children: own },
      { ...prompt, children: [...content] },
    ],
  }
}

const showsAny = (one: XmlElement): boolean =>
  one.local === 'r' ? elementsIn(one).some(({ local }) => local !== 'rPr') : elementsIn(one).some(showsAny)

const wordsIn = (element: XmlElement): string => found(element, 't').map(textIn).join('')

const found = (element: XmlElement, local: string): XmlElement[] =>
  element.local === local ? [element] : elementsIn(element).flatMap(one => found(one, local))

/** What LibreOffice keeps of a list, a date and a box: the items, the day and the tick. */
function chosen(one: XmlElement, now: readonly XmlElement[]): Partial<XmlElement> {
  const like = now.find(({ local }) => KEPT_IN[one.local]?.includes(local))
  if (!like) return {}
  if (one.local === 'date') return { attributes: like.attributes }
  if (one.local !== 'checkbox') return { children: like.children }
  const tick = childNamed(like, 'checked')
  return {
    children: one.children.map(part =>
      tick && typeof part !== 'string' && part.local === 'checked' ? tick : part,
    ),
  }
}

const KEPT_IN: Record<string, readonly string[] | undefined> = {
  date: ['date'],
  checkbox: ['checkbox'],
  dropDownList: ['dropDownList'],
  comboBox: ['comboBox', 'dropDownList'],
}
