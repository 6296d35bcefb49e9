// ActualText: the letters that marked content stands for, where its glyphs do not tell them. The renderer drops it.

import { type PDFContext, type PDFDict, type PDFDocument, PDFHexString, PDFStream } from '@cantoo/pdf-lib'
import { contentText } from './content'
import { inherited, pagesOf } from './document'
import { asDict, decodeStream, dictIn, key, nameOf, resolved, textOf, toLatin1 } from './objects'
import { Scanner, type Value } from './scanner'
import { hexOf, pdfNameText } from './writing'

/** One entry for each marked content with properties, in drawing order, optional content aside. */
export type ActualTexts = (string | null)[]

const MAX_FORMS = 10_000 // on one page: forms that draw each other twice never end

const nameIn = (value: Value | undefined) =>
  typeof value === 'object' && value && 'name' in value ? value.name : undefined

function* commandsOf(source: string) {
  const scanner = new Scanner(source)
  let operands: Value[] = []
  let from = 0
  for (scanner.skip(); scanner.at < source.length; scanner.skip()) {
    if (!operands.length) from = scanner.at
    scanner.word = ''
    const value = scanner.value()
    if (value !== undefined) operands.push(value)
    if (value !== undefined || !scanner.word) continue
    if (scanner.word === 'BI') scanner.skipInlineImage()
    yield { word: scanner.word, operands, from, to: scanner.at }
    operands = []
  }
}

/** Of properties that are written out in the command. */
function actualTextIn(properties: Value | undefined): string | null {
  if (typeof properties !== 'object' || !properties || !('dict' in properties)) return null
  const scanner = new Scanner(properties.dict.slice(2, -2))
  for (scanner.skip(); scanner.at < scanner.s.length; scanner.skip()) {
    if (nameIn(scanner.value()) !== 'ActualText') continue
    const value = scanner.value()
    if (typeof value === 'object' && value && 'str' in value)
      return PDFHexString.of(hexOf(value.str).slice(1, -1)).decodeText()
  }
  return null
}

function actualTextsOfPage(context: PDFContext, page: PDFDict): ActualTexts {
  const texts: ActualTexts = []
  let forms = 0
  const walk = (source: string, resources: PDFDict | undefined, open: readonly PDFStream[]) => {
    const entry = (kind: string, name = '') => dictIn(context, resources, kind)?.get(key(name))
    for (const { word, operands } of commandsOf(source)) {
      const [first, second] = operands.map(nameIn)
      if (word === 'BDC' && first && first !== 'OC') {
        const named = second && asDict(context, entry('Properties', second))
        texts.push(
          named ? (textOf(context, named.get(key('ActualText'))) ?? null) : actualTextIn(operands[1]),
        )
      }
      const form = word === 'Do' && resolved(context, entry('XObject', first))
      if (!(form instanceof PDFStream) || nameOf(context, form.dict.get(key('Subtype'))) !== 'Form') continue
      if (open.includes(form) || ++forms > MAX_FORMS) continue
      walk(toLatin1(decodeStream(form)), dictIn(context, form.dict, 'Resources') ?? resources, [
        ...open,
        form,
      ])
    }
  }
  walk(contentText(context, page), asDict(context, inherited(context, page, 'Resources')), [])
  return texts
}

/** For each of `count` pages; a page that cannot be decoded has none. */
export function readActualTexts(doc: PDFDocument, first: number, count: number): ActualTexts[] {
  return pagesOf(doc)
    .slice(first, first + count)
    .map(({ dict }) => {
      try {
        return actualTextsOfPage(doc.context, dict)
      } catch (error) {
        console.warn('[pdf] the letters of a page cannot be told:', error)
        return []
      }
    })
}

/** Leaves marked content nothing but its ActualText: the other properties name a structure that stays behind. */
export function withActualTextOnly(source: string): string {
  let [text, copied] = ['', 0]
  for (const { word, operands, from, to } of commandsOf(source)) {
    if (word !== 'BDC') continue
    const letters = actualTextIn(operands[1])
    const rest = letters === null ? 'BMC' : `<</ActualText ${PDFHexString.fromText(letters)}>> BDC`
    text += `${source.slice(copied, from)}${pdfNameText(nameIn(operands[0]) ?? 'Span')} ${rest}`
    copied = to
  }
  return text + source.slice(copied)
}
