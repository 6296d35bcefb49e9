// Words and looks of a diagram's shapes: the file has them twice, in what the diagram says and in what was last drawn of it.
import { type Edit, edited, parseXml, type Relationship, spansOf, type XmlElement } from '../../../../office'
import { plainText, type RichText } from '../../../model'
import { all, child, first, prefixed } from '../read/nodes'
import { plainTextOf } from '../read/paragraphs'
import { type ShapeLook, withShapeLook } from './changedLooks'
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

const POINTS = 'pt'
const SHAPES = 'sp'

interface Words {
  text: RichText
  /** Tells equal words apart. */
  nth: number
}

/** The shape or the point that has the words, and the body that holds them. */
function holderIn(root: XmlElement, kind: typeof POINTS | typeof SHAPES, { text, nth }: Words) {
  if (!root.attributes['xmlns:a']) throw new Unpatchable('other namespaces')
  const words = plainText(text).trim()
  const holders = all(root, kind).map(owner => ({
    owner,
    body: child(owner, kind === POINTS ? 't' : 'txBody'),
  }))
  const holder = holders.filter(({ body }) => plainTextOf(body).trim() === words)[nth]
  if (!holder?.body) throw new Unpatchable('words of a diagram')
  return { owner: holder.owner, body: holder.body }
}

type EditsIn = (holder: ReturnType<typeof holderIn>, xml: string, spans: WordsPart['spans']) => Edit[]

/** In what the diagram says and in what was last drawn of it. */
function changeBoth(object: XmlElement, parts: PartsOfSlide, words: Words, editsIn: EditsIn): void {
  const { related, textOf, change } = parts
  const ids = child(object, 'graphic', 'graphicData', 'relIds')
  const data = related.get(prefixed(ids, 'dm') ?? '')?.target ?? ''
  const said = textOf(data)
  const drawings = [...related.values()].filter(({ kind }) => kind === 'diagramDrawing')
  const named = said && related.get(first(parseXml(said), 'dataModelExt')?.attributes.relId ?? '')
  const drawing = (named || (drawings.length === 1 ? drawings[0] : undefined))?.target ?? ''
  const drawn = textOf(drawing)
  if (!said || !drawn) throw new Unpatchable('no diagram')
  const changed = (xml: string, kind: typeof POINTS | typeof SHAPES) => {
    const root = parseXml(xml)
    return edited(xml, editsIn(holderIn(root, kind, words), xml, spansOf(xml, root)))
  }
  const now = [changed(said, POINTS), changed(drawn, SHAPES)]
  change(data, now[0])
  change(drawing, now[1])
}

export function changeDiagram(
  object: XmlElement,
  parts: PartsOfSlide,
  [was, is]: readonly [BoxWords, BoxWords],
  nth: number,
  write: Write,
): void {
  changeBoth(object, parts, { text: was.text, nth }, ({ body }, source, spans) =>
    wordsEdits(body, was, is, { source, spans, write }),
  )
}

/** The shape that has the words gets another fill or outline. */
export function paintDiagram(object: XmlElement, parts: PartsOfSlide, words: Words, look: ShapeLook): void {
  changeBoth(object, parts, words, ({ owner }, source, spans) => {
    const span = spans.get(child(owner, 'spPr')!)
    if (!span) throw new Unpatchable('a shape without a look')
    return [{ ...span, xml: withShapeLook(source.slice(span.start, span.end), look) }]
  })
}
