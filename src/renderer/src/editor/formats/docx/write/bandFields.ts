// What changes by itself in a header or footer, as fields.
import { elementsIn, type XmlElement } from '../../../../office'
import { DATE_FORMATS } from '../../../insert/model/fields'
import { todayInBands } from '../../../pageLayout/model'
import { type BandField, fieldPieces, hasFields } from '../../../pageLayout/model/bandFields'
import { SIDE_MARKS } from '../../../pageLayout/model/bandWords'
import { ownSide } from '../../../schema/sides'
import { elementsFrom } from '../elementOrder'
import { allNamed, child } from '../read/elements'
import { lookOn } from './addedBandText'
import { complexField, textRun } from './fields'

const dateCode = (rtl: boolean) => `DATE \\@ "${DATE_FORMATS[rtl ? 'ar-short' : 'en-short'].word}"`

/** An Arabic date has marks that would exchange its parts in a line from left to right. */
const todayIn = (rtl: boolean) => (rtl ? todayInBands() : todayInBands().replaceAll(SIDE_MARKS.rtl, ''))

/** `rtl` is how the text around it runs. */
export const BAND_FIELDS: Record<BandField, (title: string, rtl: boolean) => string> = {
  title: title => title && complexField('TITLE', textRun(title)),
  date: (_title, rtl) => complexField(dateCode(rtl), textRun(todayIn(rtl))),
  page: () => complexField('PAGE', textRun('1')),
  pages: () => complexField('NUMPAGES', textRun('1')),
}

const textIn = (element: XmlElement) => (element.local === 't' ? element.children.join('') : '')

/** How the words between two tabs run, in a line that may run the other way. */
interface TextSide {
  rtl: boolean
  isLineRtl: boolean
  /** No more words follow. */
  isLast: boolean
}

/** A run in whose words fields are told, as runs that look like it. */
function parted(run: XmlElement, title: string, { rtl, isLineRtl, isLast }: TextSide): XmlElement[] {
  const look = child(run, 'rPr') ?? elementsFrom('<w:rPr/>')[0]
  const content = elementsIn(run).filter(({ local }) => local !== 'rPr')
  const runs = content.flatMap(one => {
    if (!hasFields(textIn(one))) return [{ ...run, children: [look, one] }]
    return fieldPieces(textIn(one)).flatMap(({ text, field }) => {
      if (!field) return [{ ...run, children: [look, { ...one, children: [text] }] }]
      return elementsFrom(BAND_FIELDS[field](title, rtl)).map(part => {
        const isRtl = field === 'title' ? child(child(part, 'rPr'), 'rtl') !== undefined : rtl
        const own = elementsIn(part).filter(({ local }) => local !== 'rPr')
        return { ...part, children: [lookOn(look, isRtl), ...own] }
      })
    })
  })
  // LibreOffice takes the side of what changes at the end of a text from the line.
  const last = fieldPieces(content.map(textIn).join('')).at(-1)
  const mark = elementsFrom(`<w:r><w:t>${SIDE_MARKS[rtl ? 'rtl' : 'ltr']}</w:t></w:r>`)
  const hasMark = isLast && last?.field && rtl !== isLineRtl
  return hasMark
    ? [...runs, ...mark.map(one => ({ ...one, children: [lookOn(look, rtl), ...one.children] }))]
    : runs
}

const wordsOf = (element: XmlElement) =>
  allNamed(element, 't')
    .flatMap(one => fieldPieces(textIn(one)))
    .map(({ text, field }) => (field ? ' ' : text))
    .join('')

/** Of each element of a line. */
function textSides(line: XmlElement, isLineRtl: boolean): Map<XmlElement, TextSide> {
  const texts: XmlElement[][] = [[]]
  for (const one of elementsIn(line)) {
    if (allNamed(one, 'tab', 'ptab').length && one.local !== 'pPr') texts.push([])
    texts.at(-1)!.push(one)
  }
  return new Map(
    texts.flatMap(text => {
      const rtl = (ownSide(null, text.map(wordsOf).join('')) ?? (isLineRtl ? 'rtl' : 'ltr')) === 'rtl'
      return text.map((one, i): [XmlElement, TextSide] => [
        one,
        { rtl, isLineRtl, isLast: !text.slice(i + 1).some(other => allNamed(other, 't').length) },
      ])
    }),
  )
}

/** With fields for what stands for them among the words. */
export function withBandFields(
  element: XmlElement,
  title: string,
  isRtl: (line: XmlElement) => boolean,
  side: TextSide = { rtl: false, isLineRtl: false, isLast: true },
): XmlElement {
  if (!allNamed(element, 't').some(one => hasFields(textIn(one)))) return element
  const sides = element.local === 'p' ? textSides(element, isRtl(element)) : undefined
  const children = element.children.flatMap((one): (XmlElement | string)[] => {
    if (typeof one === 'string') return [one]
    const own = sides?.get(one) ?? side
    const hasOwn = one.local === 'r' && elementsIn(one).some(inner => hasFields(textIn(inner)))
    return hasOwn ? parted(one, title, own) : [withBandFields(one, title, isRtl, own)]
  })
  return { ...element, children }
}
