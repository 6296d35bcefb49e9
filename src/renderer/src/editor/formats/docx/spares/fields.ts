// Fields in the places of their spares.
import { attribute, childNamed, childrenNamed, elementsIn, textIn, type XmlElement } from '../../../../office'
import { bareCode, isCounted, isTestOfNext, isUnseen, leftOf, lostOfContents } from './codes'
import { edgesIn, elementsOf, found, isEdge, type Stretch } from './places'

const marksOf = (one: XmlElement | string) =>
  typeof one === 'string' || one.local !== 'r'
    ? []
    : childrenNamed(one, 'fldChar').map(mark => attribute(mark, 'fldCharType'))

/** The whole fields of which a part is in a stretch: LibreOffice may put the edge of a bookmark into one. */
function fieldsIn({ holder, from, to }: Stretch): Stretch[] {
  const fields: Stretch[] = []
  let depth = 0
  let first = 0
  holder.children.forEach((one, i) => {
    for (const type of marksOf(one)) {
      if (type === 'begin' && !depth++) first = i
      if (type === 'end' && depth && !--depth) fields.push({ holder, from: first, to: i })
    }
  })
  return fields.filter(field => field.from <= to && field.to >= from)
}

/** Texts have other names where they are struck out. */
const STRUCK: Record<string, string | undefined> = { t: 'delText', instrText: 'delInstrText' }

const textsIn = (elements: readonly XmlElement[], name: string): string =>
  [name, STRUCK[name]!].flatMap(local => elements.flatMap(one => found(one, local).map(textIn))).join('')

export const codeOf = (elements: readonly XmlElement[]): string => textsIn(elements, 'instrText')

/** The runs that show something, without the marks and codes of fields. */
export function runsIn(elements: readonly XmlElement[]): XmlElement[] {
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
      return (
        part.local === 'rPr' || (!/instrText$/i.test(part.local) && shown.slice(0, depth + 1).every(Boolean))
      )
    })
    return kept.some(({ local }) => local !== 'rPr') ? [{ ...one, children: kept }] : []
  }
  return elements.flatMap(visit)
}

export const wordsIn = (elements: readonly XmlElement[]): string => textsIn(elements, 't')

const shownIn = (elements: readonly XmlElement[]) => wordsIn(runsIn(elements))

/** In the place of a stretch; the edges of ranges in it stay around. */
function replace({ holder, from, to }: Stretch, now: readonly XmlElement[]): void {
  const edges = elementsOf({ holder, from, to }).flatMap(edgesIn)
  const [starts, ends] = ['Start', 'End'].map(kind => edges.filter(({ local }) => local.endsWith(kind)))
  holder.children.splice(from, to - from + 1, ...starts, ...now, ...ends)
}

/** As it was, in the look that its words have by now, and struck out where they are. */
function dressed(spare: readonly XmlElement[], stretch: Stretch): XmlElement[] {
  const now = elementsOf(stretch)
  const look = childNamed(runsIn(now)[0] ?? now.find(one => childNamed(one, 'rPr')) ?? spare[0], 'rPr')
  const isStruck = stretch.holder.local === 'del'
  const told = (part: XmlElement): XmlElement => {
    const [plain, struck] = Object.entries(STRUCK).find(names => names.includes(part.local)) ?? []
    const local = isStruck ? struck : plain
    return local ? { ...part, local, name: `w:${local}` } : part
  }
  return spare.map(run => ({
    ...run,
    children: [
      ...(look ? [look] : []),
      ...elementsIn(run)
        .filter(({ local }) => local !== 'rPr')
        .map(told),
    ],
  }))
}

const isEmptyRun = (one: XmlElement | string) =>
  typeof one !== 'string' && one.local === 'r' && elementsIn(one).every(({ local }) => local === 'rPr')

/** The field in the code of another. */
function innerField(runs: readonly XmlElement[]): readonly XmlElement[] {
  const first = runs.findIndex((run, i) => i > 0 && marksOf(run).includes('begin'))
  return runs.slice(first, runs.findIndex(run => marksOf(run).includes('end')) + 1)
}

export function putFieldBack(stretch: Stretch, spare: readonly XmlElement[]): void {
  const code = codeOf(spare)
  const [field, ...repeats] = fieldsIn(stretch)
  if (isUnseen(code)) {
    const { holder, from, to } = stretch
    const at = holder.children.findIndex((one, i) => i >= from && i <= to && isEmptyRun(one))
    if (!field && at >= 0) replace({ holder, from: at, to: at }, dressed(spare, stretch))
    return
  }
  if (!field) return
  const left = isTestOfNext(code) ? innerField(spare) : spare
  const isLeft = (one: Stretch) => bareCode(codeOf(elementsOf(one))) === leftOf(codeOf(left))
  const now = elementsOf(field)
  const isSameResult = isCounted(code) || ['', shownIn(left)].includes(shownIn(now))
  if (!isSameResult || ![field, ...repeats].every(isLeft)) return
  const all = { ...field, to: (repeats.at(-1) ?? field).to }
  if (repeats.length && !isRepeated(all, shownIn(left))) return
  const back = dressed(spare, field)
  replace(all, isCounted(code) ? withResult(back, runsIn(now)) : back)
}

/**
 * Of a field with words of several scripts, LibreOffice writes each piece of them as text as well, and the field once more in
 * the same run.
 */
function isRepeated(all: Stretch, words: string): boolean {
  const fields = fieldsIn(all)
  const isPiece = (run: XmlElement) => words.includes(wordsIn([run]))
  const between = fields
    .slice(1)
    .flatMap(({ from }, i) => elementsOf({ ...all, from: fields[i].to + 1, to: from }))
  return (
    between.every(isPiece) &&
    fields.some(({ from }) => wordsIn([all.holder.children[from] as XmlElement]) !== '')
  )
}

function withResult(field: readonly XmlElement[], words: readonly XmlElement[]): XmlElement[] {
  const result = field.findIndex(run => marksOf(run).includes('separate')) + 1
  const end = field.findLastIndex(run => marksOf(run).includes('end'))
  return [...field.slice(0, result), ...words, ...field.slice(end)]
}

/** Of a sum that LibreOffice would count otherwise, it has the result alone. */
export function putResultBack(stretch: Stretch, [both]: readonly XmlElement[]): void {
  const now = elementsOf(stretch).filter(one => !isEdge(one))
  const [field, result] = ['Choice', 'Fallback'].map(name => childNamed(both, name)!)
  const isLeft =
    now.every(({ local }) => local === 'r') && !fieldsIn(stretch).length && stretch.holder.local !== 'del'
  if (!isLeft || shownIn(now) !== wordsIn([result])) return
  const back = dressed(elementsIn(field), stretch)
  const children = [
    { ...field, children: back },
    { ...result, children: runsIn(back) },
  ]
  replace(stretch, [{ ...both, children }])
}

/** An entry of an index, which has only its words there. */
export function putEntryBack(stretch: Stretch, [entry]: readonly XmlElement[]): void {
  const code = attribute(entry, 'instr')
  const [field, ...others] = fieldsIn(stretch)
    .flatMap(one => elementsOf(one))
    .flatMap(one => found(one, 'instrText'))
  if (field && !others.length && bareCode(textIn(field)) === leftOf(code)) field.children = [` ${code} `]
}

/** Of contents: only where their first line says what it did. Their levels may be others by now. */
export function putSwitchesBack(paragraph: XmlElement, contents: XmlElement): void {
  const [now, was] = [wordsIn([paragraph]), textIn(contents)].map(words => words.replace(/\s/g, ''))
  const code = found(paragraph, 'instrText').find(one => /^\s*TOC\b/.test(textIn(one)))
  if (!code || now !== was || lostOfContents(textIn(code))) return
  code.children = [`${textIn(code).trimEnd()} ${lostOfContents(attribute(contents, 'instr'))} `]
}
