// Where the elements of a part stand in its text, and the text with some of them exchanged: all else stays letter for letter.
import type { XmlElement } from './xml'
import { elementsIn } from './xmlReading'

export interface Span {
  start: number
  end: number
  /** Between its tags; both are the end of an element without content. */
  from: number
  to: number
}

/** Equal ends add something there. */
export interface Edit {
  start: number
  end: number
  xml: string
}

const TAGS =
  /<!--[\s\S]*?-->|<!\[CDATA\[[\s\S]*?\]\]>|<[?!][^>]*>|<[^<>"']*(?:"[^"]*"[^<>"']*|'[^']*'[^<>"']*)*>/g

/** `root` is what was read from the source. */
export function spansOf(source: string, root: XmlElement): Map<XmlElement, Span> {
  const spans = new Map<XmlElement, Span>()
  const tags = source.matchAll(TAGS)
  const next = (name: string): { text: string; start: number; end: number } => {
    const { 0: text, index } = tags.next().value!
    if (/^<[!?]/.test(text)) return next(name)
    if (!text.startsWith(name, 1)) throw new Error(`${text} in the place of ${name}`)
    return { text, start: index, end: index + text.length }
  }
  const read = (element: XmlElement) => {
    const { text, start, end } = next(element.name)
    if (text.endsWith('/>')) {
      spans.set(element, { start, end, from: end, to: end })
      return
    }
    for (const child of elementsIn(element)) read(child)
    const close = next(`/${element.name}`)
    spans.set(element, { start, end: close.end, from: end, to: close.start })
  }
  read(root)
  return spans
}

/** An edit inside another one is left out, since that one speaks for it; of two for one place the later one counts. */
export function edited(source: string, edits: readonly Edit[]): string {
  let at = 0
  let text = ''
  const isAdded = ({ start, end }: Edit) => Number(start === end)
  const inOrder = (a: Edit, b: Edit) => a.start - b.start || isAdded(b) - isAdded(a) || b.end - a.end
  const added = edits.filter(isAdded)
  const replaced = edits.filter(one => !isAdded(one)).reverse()
  for (const { start, end, xml } of [...added, ...replaced].sort(inOrder)) {
    if (start < at) continue
    text += source.slice(at, start) + xml
    at = end
  }
  return text + source.slice(at)
}
