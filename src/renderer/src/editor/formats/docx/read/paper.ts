// A document has one paper, a Word file one for each section: which section gives it.
import { attribute, elementsIn, textIn, type XmlElement } from '../../../../office'
import { allNamed, child, type Element, pixels } from './elements'

const NEAR = 6 // px by which two papers may differ and be one

export interface MainPaper {
  /** The properties of the last section on the paper that holds most of the running text. */
  section: Element
  hasOthers: boolean
}

interface Paper {
  size: number[]
  section: XmlElement
  words: number
  /** On pages that lie on their side: they may do so for a wide table, which holds most words of a template. */
  inTables: number
}

export function mainPaper(body: XmlElement): MainPaper {
  const sections = allNamed(body, 'sectPr')
  if (sections.length < 2) return { section: child(body, 'sectPr'), hasOthers: false }
  const papers: Paper[] = []
  let [words, inTables] = [0, 0]
  for (const element of blocksIn(body)) {
    const lines = element.local === 'p' ? [element] : allNamed(element, 'p')
    const count = lines.reduce((sum, p) => sum + wordCount(p), 0)
    if (element.local === 'tbl') inTables += count
    else words += count
    const section = element.local === 'sectPr' ? element : child(child(element, 'pPr'), 'sectPr')
    if (!section) continue
    const size = ['w', 'h'].map(side => pixels(attribute(child(section, 'pgSz'), side)) ?? 0)
    if (size[0] <= size[1]) [words, inTables] = [words + inTables, 0]
    const same = papers.find(paper => paper.size.every((side, i) => Math.abs(side - size[i]) <= NEAR))
    if (same) Object.assign(same, { section, words: same.words + words, inTables: same.inTables + inTables })
    else if (size[0] && size[1]) papers.push({ size, section, words, inTables })
    ;[words, inTables] = [0, 0]
  }
  const [most] = papers.toSorted((a, b) => b.words - a.words || b.inTables - a.inTables)
  return { section: most?.section ?? child(body, 'sectPr'), hasOthers: papers.length > 1 }
}

/** A section may end inside a control, as that of a cover page does. */
const blocksIn = (container: XmlElement): XmlElement[] =>
  elementsIn(container).flatMap(one =>
    one.local === 'sdt' || one.local === 'sdtContent' ? blocksIn(one) : [one],
  )

const wordCount = (p: XmlElement) => allNamed(p, 't').map(textIn).join('').match(/\S+/g)?.length ?? 0
