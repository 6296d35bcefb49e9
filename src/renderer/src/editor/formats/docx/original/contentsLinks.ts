// Lines of contents that are written anew lead to their headings, as those in the file did.
import { attribute, elementsIn, escapeXml, textIn, type XmlElement } from '../../../../office'
import type { TocEntry } from '../../records'
import { elementsFrom } from '../elementOrder'
import { allNamed, child, valueIn } from '../read/elements'
import type { DocxWriteContext } from '../write/context'
import type { OwnBlocks } from './newBlocks'
import { withReplaced } from './replacedElements'

/** Word makes one for each heading that contents name. */
const CONTENTS_MARK = '_Toc'

/** Lines of one table of contents, with the headings that they name. */
type Rows = readonly (readonly [line: XmlElement, heading: TocEntry])[]

const markIn = (heading: XmlElement): string | undefined =>
  allNamed(heading, 'bookmarkStart')
    .map(mark => attribute(mark, 'name'))
    .find(name => name.startsWith(CONTENTS_MARK))

const lettersOf = (text: string) => text.replace(/\s/g, '')

export class ContentsLinks {
  private readonly tables: Rows[] = []

  constructor(
    private readonly own: OwnBlocks,
    private readonly ids: DocxWriteContext['ids'],
  ) {}

  add(rows: Rows): void {
    this.tables.push(rows)
  }

  /** The whole text, once all of its headings are written. */
  linked(body: XmlElement): XmlElement {
    if (!this.tables.length) return body
    const headings = allNamed(body, 'p').filter(one => this.isHeading(one))
    const taken = new Set(allNamed(body, 'bookmarkStart').map(mark => attribute(mark, 'name')))
    const replaced = new Map<XmlElement, XmlElement>()
    const marks = new Map<XmlElement, string>()
    const markOf = (heading: XmlElement): string => {
      const known = marks.get(heading) ?? markIn(heading)
      if (known) return known
      let id = this.ids.next('bookmark', 1)
      while (taken.has(CONTENTS_MARK + id)) id = this.ids.next('bookmark', 1)
      const name = CONTENTS_MARK + id
      marks.set(heading, name)
      replaced.set(heading, marked(heading, name, id))
      return name
    }
    for (const rows of this.tables) {
      let next = 0
      for (const [line, { text }] of rows) {
        const at = headings.findIndex((heading, i) => i >= next && isNamed(heading, text))
        if (at < 0) continue
        next = at + 1
        replaced.set(line, leadingTo(line, markOf(headings[at])))
      }
    }
    return withReplaced(body, replaced)
  }

  private isHeading(paragraph: XmlElement): boolean {
    const style = this.own.nameOf(valueIn(child(paragraph, 'pPr'), 'pStyle'))
    return /^heading \d/i.test(style ?? '') || markIn(paragraph) !== undefined
  }
}

/** The line may have a number before the words of the heading. */
function isNamed(heading: XmlElement, text: string): boolean {
  const words = lettersOf(allNamed(heading, 't').map(textIn).join(''))
  return words !== '' && lettersOf(text).endsWith(words)
}

function marked(heading: XmlElement, name: string, id: number): XmlElement {
  const [start, end] = elementsFrom(
    `<w:bookmarkStart w:id="${id}" w:name="${name}"/><w:bookmarkEnd w:id="${id}"/>`,
  )
  const all = elementsIn(heading)
  const settings = all.filter(({ local }) => local === 'pPr')
  return { ...heading, children: [...settings, start, ...all.slice(settings.length), end] }
}

/** With its words in a link; the field that they belong to begins and ends outside. */
function leadingTo(line: XmlElement, mark: string): XmlElement {
  const all = elementsIn(line)
  const isShown = (one: XmlElement) => allNamed({ ...one, children: [one] }, 't').length > 0
  const [start, end] = [all.findIndex(isShown), all.findLastIndex(isShown) + 1]
  const words = all.slice(start, end)
  if (!words.length || words.some(one => allNamed(one, 'fldChar').length)) return line
  const [link] = elementsFrom(`<w:hyperlink w:anchor="${escapeXml(mark)}" w:history="1"/>`)
  return { ...line, children: [...all.slice(0, start), { ...link, children: words }, ...all.slice(end)] }
}
