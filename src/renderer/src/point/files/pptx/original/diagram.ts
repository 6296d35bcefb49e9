// Words of a diagram: the file has them twice, in what the diagram says and in what was last drawn of it.
import { edited, parseXml, type Relationship, spansOf, type XmlElement } from '../../../../office'
import { plainText } from '../../../model'
import { all, child, first, type Node, prefixed } from '../read/nodes'
import { plainTextOf } from '../read/paragraphs'
import { Unpatchable } from './unpatchable'
import { type BoxWords, type WordsPart, wordsEdits } from './words'

/** The parts that a slide leads to. */
export interface PartsOfSlide {
  related: ReadonlyMap<string, Relationship>
  relatedTo(part: string): ReadonlyMap<string, Relationship>
  textOf(part: string): string | undefined
  bytesOf(part: string): Uint8Array | undefined
  change(part: string, content: string | Uint8Array): void
}

type Write = WordsPart['write']

/** `nth` tells equal words apart. */
function withWords(
  xml: string,
  holdersIn: (root: XmlElement) => Node[],
  [was, is]: readonly [BoxWords, BoxWords],
  nth: number,
  write: Write,
): string {
  const root = parseXml(xml)
  if (!root.attributes['xmlns:a']) throw new Unpatchable('other namespaces')
  const words = plainText(was.text).trim()
  const holders = holdersIn(root).filter(holder => plainTextOf(holder).trim() === words)
  const holder = holders[nth]
  if (!holder) throw new Unpatchable('words of a diagram')
  return edited(xml, wordsEdits(holder, was, is, { source: xml, spans: spansOf(xml, root), write }))
}

export function changeDiagram(
  object: XmlElement,
  { related, textOf, change }: PartsOfSlide,
  words: readonly [BoxWords, BoxWords],
  nth: number,
  write: Write,
): void {
  const ids = child(object, 'graphic', 'graphicData', 'relIds')
  const data = related.get(prefixed(ids, 'dm') ?? '')?.target ?? ''
  const said = textOf(data)
  const drawings = [...related.values()].filter(({ kind }) => kind === 'diagramDrawing')
  const named = said && related.get(first(parseXml(said), 'dataModelExt')?.attributes.relId ?? '')
  const drawing = (named || (drawings.length === 1 ? drawings[0] : undefined))?.target ?? ''
  const drawn = textOf(drawing)
  if (!said || !drawn) throw new Unpatchable('no diagram')
  const points = (root: XmlElement) => all(root, 'pt').map(point => child(point, 't'))
  const shapes = (root: XmlElement) => all(root, 'sp').map(shape => child(shape, 'txBody'))
  const parts = [withWords(said, points, words, nth, write), withWords(drawn, shapes, words, nth, write)]
  change(data, parts[0])
  change(drawing, parts[1])
}
