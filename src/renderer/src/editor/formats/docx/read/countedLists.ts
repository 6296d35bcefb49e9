// Which lists of a Word file can't stand as lists here, since other text comes between their clauses, references show their
// numbers, or lists here have no such ones: their paragraphs are numbered one by one, as headings are, and count by the name of
// their list.
import { attribute, elementsIn, textIn, type XmlElement } from '../../../../office'
import { PARAGRAPH_STYLES } from '../names'
import { allNamed, child, numberOf, valueIn } from './elements'
import type { Headings } from './headings'
import { levelOfStyle, type NumberingLevels, type NumberLevel, needsOwnNumbers } from './numbering'
import type { StyleTable } from './styles'

const CONTINUES = PARAGRAPH_STYLES.listContinue.name.toLowerCase()
const CELLS = 'tc'

/** What a list of levels such as 1, 1.1 and (a) has in common. */
const repeatsLevels = (levels: ReadonlyMap<number, NumberLevel>) =>
  [...levels.values()].some(({ text }) => /%1.*%2/.test(text))

/** Marks them in the numbering that the file's text is read with. */
export function markCountedLists(
  body: XmlElement,
  numbering: NumberingLevels,
  styles: StyleTable,
  headings: Headings,
): void {
  if (!numbering.size) return
  const scan = new Scan(numbering, styles, headings, referredNumbers(body))
  scan.read(body)
  for (const box of allNamed(body, 'txbxContent')) scan.readApart(box)
  scan.mark()
}

/** The bookmarks of paragraphs whose numbers are shown elsewhere. */
function referredNumbers(body: XmlElement): ReadonlySet<string> {
  const codes = [
    ...allNamed(body, 'instrText').map(textIn),
    ...allNamed(body, 'fldSimple').map(field => ` ${attribute(field, 'instr')}`),
  ].join('')
  const fields = [...codes.matchAll(/\bREF\s+([^\s"\\]+)((?:\s*\\\w)+)/gi)]
  return new Set(fields.flatMap(([, name, switches]) => (/\\[rnw]/i.test(switches) ? name : [])))
}

class Scan {
  /** The definitions of the lists that are open, by level. */
  private around: (string | undefined)[] = []
  /** Those that the last table may stand in. */
  private aroundTable: (string | undefined)[] = []
  private readonly apart = new Set<string>()
  /** The lists in the order of the text, by definition. */
  private readonly lists = new Map<string, string[]>()
  private ofHeadings: string | undefined

  constructor(
    private readonly numbering: NumberingLevels,
    private readonly styles: StyleTable,
    private readonly headings: Headings,
    private readonly referred: ReadonlySet<string>,
  ) {}

  read(holder: XmlElement): void {
    for (const element of elementsIn(holder)) {
      if (element.local === 'p') this.paragraph(element)
      else if (element.local === CELLS) this.readApart(element)
      else if (element.local === 'tbl') {
        const { around } = this
        this.read(element)
        this.around = []
        this.aroundTable = around
      } else this.read(element)
    }
  }

  readApart(holder: XmlElement): void {
    this.around = []
    this.read(holder)
    this.around = []
  }

  private paragraph(element: XmlElement): void {
    const settings = child(element, 'pPr')
    const styleId = valueIn(settings, 'pStyle') || this.styles.defaultPara
    const { para, chain } = this.styles.resolve(styleId)
    const own = child(settings, 'numPr')
    const numId = valueIn(own, 'numId') || para.numId || ''
    const list = this.numbering.get(numId)
    if (!list) {
      if (chain[0] !== CONTINUES) this.around = []
      else if (!this.around.length) this.around = this.aroundTable
      return
    }
    const { definition, levels } = list
    const level = numberOf(valueIn(own, 'ilvl')) ?? para.ilvl ?? levelOfStyle(list, styleId)
    const format = levels.get(level)?.format
    const isNumber = format !== 'bullet' && format !== 'none'
    const outline = numberOf(valueIn(settings, 'outlineLvl')) ?? para.outline
    const isHeading = this.headings.levelOf(styleId, { ...para, outline }) > 0
    if (isNumber) {
      const lists = this.lists.get(definition) ?? []
      if (!lists.includes(numId)) this.lists.set(definition, [...lists, numId])
    }
    if (isHeading) {
      if (isNumber) this.ofHeadings ??= definition
      this.around = []
      return
    }
    if (isNumber && (this.isReferred(element) || needsOwnNumbers(list, level))) this.apart.add(definition)
    const key = isNumber ? definition : numId
    if (isNumber && level > 0 && !this.around.includes(key) && repeatsLevels(levels))
      this.apart.add(definition)
    this.around.length = Math.min(this.around.length, level)
    this.around[level] = key
  }

  private isReferred(element: XmlElement): boolean {
    return (
      this.referred.size > 0 &&
      allNamed(element, 'bookmarkStart').some(mark => this.referred.has(attribute(mark, 'name')))
    )
  }

  mark(): void {
    const inStyles = this.headings.styleIds.map(id => this.styles.resolve(id).para.numId ?? '')
    const main =
      this.ofHeadings ??
      inStyles.map(numId => this.numbering.get(numId)?.definition).find(Boolean) ??
      [...this.lists.keys()].find(definition => this.apart.has(definition))
    for (const [numId, list] of this.numbering) {
      if (list.isApart) continue // by the name that this program gave it
      const { definition, restarts } = list
      const lists = this.lists.get(definition) ?? []
      list.name = definition === main ? '' : `list${definition.replace(/\W/g, '')}`
      list.isApart = this.apart.has(definition)
      // A schedule that begins anew counts for itself, also once its first clause is gone.
      if (restarts.has(0) && lists.indexOf(numId) > 0)
        list.section = `${list.name || 'list'}_${numId.replace(/\W/g, '')}`
      list.isFirst = !!list.section || (lists.length ? lists[0] === numId : inStyles.includes(numId))
    }
  }
}
