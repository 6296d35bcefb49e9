// Writes the spares into a finished file.
import { highest } from '../../../../../../common/longLists'
import {
  attribute,
  childNamed,
  type Edit,
  edited,
  elementsIn,
  elementXml,
  escapeXml,
  type PackageWriter,
  parseXml,
  partNamed,
  spansOf,
  tag,
  textIn,
  type XmlElement,
} from '../../../../office'
import { NAMESPACES } from '../write/context'
import { answersXml } from './answers'
import { isCounted, isEntry, losesCode, lostOfContents, MAY_LOSE_CODE } from './codes'
import { codeOf } from './fields'
import { listStarts, lostOfLists } from './lists'
import { MARK, SPARES_ADDRESS, spareNames } from './names'
import { sectionStarts } from './sections'
import { settingsXml } from './settings'
import { withoutWordsStyles } from './writers'

const MAIN_PART = 'word/document.xml'
/**
 * A quick look at the raw text, before anything is parsed. A new kind of loss in the main part
 * needs its sign here too, or write returns before gather could find it. The space after w:comment
 * keeps the root element w:comments from matching.
 */
const MAY_LOSE =
  /"_Qv|<w:sdt>|<w:permStart|<w:comment |<w:mailMerge|hashValue|HyphenLimit|<v:background|<w:pgBorders|"(odd|even)Page"/

/** What is dropped from one element to another beside it. */
interface Loss {
  /**
   * Both must come from the parsed main part, since write looks up their places in its source. For
   * a single element they are the same one.
   */
  first: XmlElement
  last: XmlElement
  /** As it is put back. */
  spare: string
  /** The bookmark stands within them, since they are paragraphs. */
  isInside?: boolean
  /** Stands around them from now on. */
  around?: readonly [before: string, after: string]
}

/** Those of today alone: older ones would undo what has been changed since. */
export function addSpares(pack: PackageWriter): void {
  // Emptied first, so that no old spares stay in the file if write returns early or fails.
  const known = partOfSpares(pack)
  if (known) pack.rewrite(known, NONE)
  withoutWordsStyles(pack)
  try {
    write(pack)
  } catch (error) {
    console.warn('[docx]', error) // the file is whole without them
  }
}

/**
 * Finds the losses in the parsed main part but changes its source by position, so the text outside
 * the edits stays as it was. Old marks are taken out and a bookmark is set around each loss; the
 * spare goes under the name of that bookmark into a part of its own.
 */
function write(pack: PackageWriter): void {
  const source = pack.text(MAIN_PART)
  const parts = ['comments', 'commentsExtended', 'settings'].map(name => pack.text(`word/${name}.xml`))
  const lists = lostOfLists(parseXml(pack.text('word/numbering.xml') ?? '<w:numbering/>'))
  // A list counts only where a paragraph refers to it. The closing quote belongs to the search:
  // list 1 must not be found in a reference to list 12.
  const hasLists = [...lists.keys()].some(list => source?.includes(`<w:numId w:val="${list}"/>`))
  const mayLose = (xml = '') => MAY_LOSE.test(xml) || MAY_LOSE_CODE.test(xml)
  if (!source || !(hasLists || [source, ...parts].some(mayLose))) return
  const root = parseXml(source)
  const losses: Loss[] = []
  gather(root, losses)
  for (const { paragraph, spare } of [
    ...sectionStarts(childNamed(root, 'body')!),
    ...listStarts(root, lists),
  ])
    losses.push({ first: paragraph, last: paragraph, spare, isInside: true })
  const marks = marksIn(root, MARK)
  const [comments, extended, settings] = parts.map(xml => (xml ? parseXml(xml) : undefined))
  const answers = comments ? answersXml(comments, extended) : ''
  const whole = answers + settingsXml(root, settings)
  // Old marks alone are reason enough to go on, since they still have to be taken out.
  if (!losses.length && !marks.length && !whole) return
  const spans = spansOf(source, root)
  const edits: Edit[] = marks.map(mark => ({ ...spans.get(mark)!, xml: '' }))
  // Bookmarks need ids of their own, so new ones follow the highest in the document: after 3 and 7
  // comes 8. An id that is no number counts as 0.
  let id = highest([0, ...marksIn(root).map(mark => Number(attribute(mark, 'id')) || 0)])
  const names = spareNames(losses.map(({ spare }) => spare))
  const spares = losses.map(({ first, last, spare, isInside, around = ['', ''] }, i) => {
    const name = names[i]
    const [start, end] = [spans.get(first)!, spans.get(last)!]
    // Inside a paragraph the bookmark has to stand behind the properties, which come first in it,
    // and before the closing tag. Otherwise it stands outside the tags of first and last.
    const from = isInside ? startOfText(first, spans.get(first)!.from, spans) : start.start
    const to = isInside ? end.to : end.end
    id++
    edits.push({
      start: from,
      end: from,
      xml: `<w:bookmarkStart w:id="${id}" w:name="${name}"/>${around[0]}`,
    })
    // What stands around the loss is closed before the bookmark ends, as it was opened after the
    // bookmark's start: the bookmark encloses both.
    edits.push({ start: to, end: to, xml: `${around[1]}<w:bookmarkEnd w:id="${id}"/>` })
    return tag('spare', { name }, escapeXml(spare))
  })
  // The edits all give places in the unchanged source, so they are applied together in one go.
  pack.rewrite(MAIN_PART, edited(source, edits))
  addPart(pack, tag('spares', { xmlns: SPARES_ADDRESS }, spares.join('') + whole))
}

/**
 * Still carries the address, by which partOfSpares finds the emptied part again, so addPart fills
 * it instead of adding a second one.
 */
const NONE = tag('spares', { xmlns: SPARES_ADDRESS })

const partOfSpares = (pack: PackageWriter): string | undefined =>
  pack
    .relationshipsOf(MAIN_PART)
    .map(({ target }) => partNamed(MAIN_PART, target))
    .find(part => part.startsWith('customXml/') && pack.text(part)?.includes(SPARES_ADDRESS))

const PROPERTIES = 'application/vnd.openxmlformats-officedocument.customXmlProperties+xml'
const CUSTOM_XML = 'http://schemas.openxmlformats.org/officeDocument/2006/customXml'

/**
 * A new part needs four things: the item, its properties, the relationship from the item to these,
 * and one from the main part to the item. A known part has them already, and only its text is
 * replaced.
 */
function addPart(pack: PackageWriter, xml: string): void {
  const known = partOfSpares(pack)
  if (known) {
    pack.rewrite(known, xml)
    return
  }
  let number = 1
  while (pack.has(`customXml/item${number}.xml`)) number++
  const item = `customXml/item${number}.xml`
  const schema = `<ds:schemaRefs><ds:schemaRef ds:uri="${SPARES_ADDRESS}"/></ds:schemaRefs>`
  // Made from the number alone, so the same number gives the same id: item 2 ends in 000000000002.
  const id = `{5BA2E500-0000-4000-8000-${String(number).padStart(12, '0')}}`
  pack.addXml(item, xml)
  pack.addXml(
    `customXml/itemProps${number}.xml`,
    `<ds:datastoreItem ds:itemID="${id}" xmlns:ds="${CUSTOM_XML}">${schema}</ds:datastoreItem>`,
    PROPERTIES,
  )
  pack.relate(item, 'customXmlProps', `itemProps${number}.xml`)
  pack.relate(MAIN_PART, 'customXml', `../${item}`, { id: 'rIdSpares' })
}

/** Both edges of the bookmarks with such names, or of all. */
function marksIn(root: XmlElement, names = /^/): XmlElement[] {
  const marks: XmlElement[] = []
  // The end of a bookmark has no name, only the id of its start. It is therefore recognised by the
  // starts met before it, which makes the order of the walk matter.
  const ids = new Set<string>()
  const visit = (element: XmlElement) => {
    for (const one of element.children) {
      if (typeof one === 'string') continue
      const isStart = one.local === 'bookmarkStart' && names.test(attribute(one, 'name'))
      if (isStart) ids.add(attribute(one, 'id'))
      if (isStart || (one.local === 'bookmarkEnd' && ids.has(attribute(one, 'id')))) marks.push(one)
      else if (one.children.length) visit(one)
    }
  }
  visit(root)
  return marks
}

/** Behind the properties of a paragraph. */
function startOfText(paragraph: XmlElement, from: number, spans: ReturnType<typeof spansOf>): number {
  const properties = childNamed(paragraph, 'pPr')
  return properties ? spans.get(properties)!.end : from
}

/**
 * Goes through siblings, since a field in runs stretches over several of them. A field that ends
 * among them is handled as one and skipped whole, lost or not. A control is searched further even
 * when it is a loss itself, because its spare leaves out the contents; other losses are not
 * entered.
 */
function gather(holder: XmlElement, losses: Loss[]): void {
  const elements = elementsIn(holder)
  for (let i = 0; i < elements.length; i++) {
    const one = elements[i]
    const isField = one.local === 'r' && fieldMark(one) === 'begin'
    const end = isField ? endOfField(elements, i) : i
    const loss =
      (isField && lostSwitches(elements, i)) ||
      (end > i ? lostField(elements.slice(i, end + 1)) : LOSSES[one.local]?.(one, elements))
    if (loss) losses.push(loss)
    if (end > i) i = end
    else if (one.local === 'sdt') gather(innermost(one), losses)
    else if (!loss && one.children.length && one.local !== 'r') gather(one, losses)
  }
}

type FindLoss = (element: XmlElement, beside: readonly XmlElement[]) => Loss | undefined

const LOSSES: Partial<Record<string, FindLoss>> = {
  fldSimple: field => {
    const code = attribute(field, 'instr')
    return isEntry(code) && losesCode(code)
      ? { first: field, last: field, spare: elementXml(field) }
      : undefined
  },
  // What LibreOffice takes of the two is the result alone.
  AlternateContent: both => {
    // The choice decides whether anything is lost, but both branches are marked and kept. The
    // wrapping that lostField may propose is dropped, as the element has its two branches already.
    const field = lostField(elementsIn(childNamed(both, 'Choice') ?? both))
    return field && { first: both, last: both, spare: elementXml(both) }
  },
  sdt: control => {
    const spare = emptied(control)
    const inside = elementsIn(innermost(control))
    // Without paragraphs or tables directly inside, the bookmark goes around the control.
    // Otherwise it runs from within the first paragraph to within the last, so a control that
    // begins or ends with a table gets no spare.
    if (!inside.some(isBlock)) return { first: control, last: control, spare }
    const [first, last] = [inside[0], inside.at(-1)!]
    return first.local === 'p' && last.local === 'p' ? { first, last, spare, isInside: true } : undefined
  },
  permStart: (start, beside) => {
    const isEnd = (one: XmlElement) =>
      one.local === 'permEnd' && attribute(one, 'id') === attribute(start, 'id')
    // Looked for among the siblings alone: a permission that ends in another paragraph is no loss
    // here.
    const end = beside.find(isEnd)
    return end && { first: start, last: end, spare: elementXml(start) }
  },
}

/** What a control holds, or the one that is all that it holds. */
function innermost(control: XmlElement): XmlElement {
  const content = childNamed(control, 'sdtContent') ?? control
  const [only, ...others] = elementsIn(content)
  return only?.local === 'sdt' && !others.length ? innermost(only) : content
}

const isBlock = ({ local }: XmlElement) => local === 'p' || local === 'tbl'

/** Without what it holds, but for the words of a prompt. That of paragraphs has an empty one. */
function emptied(control: XmlElement): string {
  const [properties, content = control] = ['sdtPr', 'sdtContent'].map(name => childNamed(control, name))
  // Innermost returns this very content unless a single control fills it. That one is then emptied
  // in turn, so controls nested in each other all keep their properties in the spare.
  const [only] = innermost(control) === content ? [] : elementsIn(content)
  const isPrompt = properties && childNamed(properties, 'showingPlcHdr')
  const held = elementsIn(content).some(isBlock) ? '<w:p/>' : isPrompt ? escapeXml(textOf(content)) : ''
  const inner = only ? emptied(only) : held
  return `<w:sdt>${properties ? elementXml(properties) : ''}<w:sdtContent>${inner}</w:sdtContent></w:sdt>`
}

const textOf = (element: XmlElement): string =>
  elementsIn(element)
    .map(one => (one.local === 't' ? textIn(one) : textOf(one)))
    .join('')

const fieldMark = (run: XmlElement): string => attribute(childNamed(run, 'fldChar'), 'fldCharType')

/** Its place; that of the beginning for a field that ends elsewhere. */
function endOfField(elements: readonly XmlElement[], from: number): number {
  // Fields may stand within fields: begin, begin, end, end counts 1, 2, 1, 0 and gives the fourth
  // place. Separators change nothing.
  let depth = 0
  for (let i = from; i < elements.length; i++) {
    const mark = fieldMark(elements[i])
    depth += Number(mark === 'begin') - Number(mark === 'end')
    if (!depth) return i
  }
  return from
}

/** Of contents, which may end in another paragraph, with the words of their first line. */
function lostSwitches(elements: readonly XmlElement[], from: number): Loss | undefined {
  // The next mark after the beginning closes the code, so the bookmark stays in this paragraph
  // wherever the field ends. Without such a mark the place is -1 and the slice is empty.
  const result = elements.findIndex((one, i) => i > from && fieldMark(one))
  const runs = elements.slice(from, result + 1)
  const switches = lostOfContents(codeOf(runs))
  return switches
    ? {
        first: runs[0],
        last: runs.at(-1)!,
        spare: tag('w:fldSimple', { 'w:instr': `TOC ${switches}` }, escapeXml(elements.map(textOf).join(''))),
      }
    : undefined
}

function lostField(runs: readonly XmlElement[]): Loss | undefined {
  // The length is asked for because every holds for an empty list too, and a choice may hold
  // nothing.
  const isAll = runs.length > 0 && runs.every(({ local }) => local === 'r')
  const code = codeOf(runs)
  if (!isAll || !losesCode(code)) return undefined
  if (isEntry(code)) {
    return { first: runs[0], last: runs.at(-1)!, spare: tag('w:fldSimple', { 'w:instr': code.trim() }) }
  }
  // What stands between the separator and the end mark: of begin, code, separator, 12 and end, it
  // is the run with 12.
  const result = runs.slice(runs.findIndex(run => fieldMark(run) === 'separate') + 1, -1)
  const isStruck = runs.some(run => childNamed(run, 'delInstrText'))
  // Only a counted field whose result is not a whole number is wrapped: 42 or -3 stays as it is,
  // 1,250.00 is wrapped, and so is an empty result.
  const around =
    isCounted(code) && !isStruck && !INTEGER.test(result.map(textOf).join('')) ? forWord(result) : undefined
  const [before, after] = around ?? ['', '']
  return { first: runs[0], last: runs.at(-1)!, spare: before + xmlOf(runs) + after, around }
}

const INTEGER = /^\s*-?\d+\s*$/
const xmlOf = (elements: readonly XmlElement[]) => elements.map(one => elementXml(one)).join('')

/** LibreOffice counts a sum itself, and makes 0 of numbers such as 1,250.00: it takes the result alone. */
const forWord = (result: readonly XmlElement[]): [string, string] => [
  `<mc:AlternateContent xmlns:mc="${NAMESPACES.mc}"><mc:Choice xmlns:w15="${NAMESPACES.w15}" Requires="w15">`,
  `</mc:Choice><mc:Fallback>${xmlOf(result)}</mc:Fallback></mc:AlternateContent>`,
]
