// Cross-references of Word files, once the whole text is known: each goes on showing what it showed there.
import type { NodeJson } from '../../../schema/json'
import {
  isNumberShown,
  REFERRED_NUMBERS,
  type ReferredNumber,
  ReferredNumbers,
} from '../../../schema/lineNumbers'

const shownText = ({ text, attrs, content }: NodeJson): string =>
  text ?? content?.map(shownText).join('') ?? String(attrs?.cached ?? '')

const squash = (text: unknown) =>
  String(text ?? '')
    .replace(/\s+/g, ' ')
    .trim()

interface Place {
  block: NodeJson
  next?: NodeJson // after the bookmark
}

/** A reference that cannot show here what it showed in the file stays as those words. */
export function settleReferences(doc: NodeJson): void {
  const places = new Map<string, Place>()
  const references: NodeJson[] = []
  const counted = new ReferredNumbers()
  const numbers = new Map<NodeJson, ReferredNumber>()
  const visit = (node: NodeJson) => {
    if (node.attrs?.numbered) numbers.set(node, counted.next(node.attrs))
    node.content?.forEach((child, i) => {
      if (child.type === 'bookmark') {
        places.set(child.attrs?.name, { block: node, next: node.content![i + 1] })
      }
      if (child.type === 'crossRef') references.push(child)
      visit(child)
    })
  }
  visit(doc)
  for (const reference of references) {
    const { target, show, cached } = reference.attrs!
    const place = places.get(target)
    const kept = isNumberShown(show)
      ? numberAs(place && numbers.get(place.block), show, squash(cached))
      : shownAs(place, show, squash(cached))
    if (kept) reference.attrs!.show = kept
    else if (cached) {
      Object.assign(reference, { type: 'text', text: cached })
      delete reference.attrs
    }
  }
}

/** Relative ones may show any, and not every program has the full stops between two. */
const numberAs = (number: ReferredNumber | undefined, show: keyof ReferredNumber, words: string) =>
  number && [show, ...REFERRED_NUMBERS].find(name => number[name] === words)

/** What the reference has to show for these words; null when nothing here gives them. */
function shownAs(place: Place | undefined, show: string, words: string): string | null {
  if (!place) return null
  const { block, next } = place
  if (show === 'noteNumber') return next?.type === 'noteRef' ? show : null
  if (show !== 'text') return show
  // Word's field is the same for a whole caption, its label with the number and its words alone.
  const content = block.content ?? []
  const number = block.attrs?.caption ? content.findIndex(({ type }) => type === 'seqField') + 1 : 0
  const textOf = (nodes: readonly NodeJson[]) => squash(nodes.map(shownText).join(''))
  if (number && textOf(content.slice(0, number)) === words) return 'labelNumber'
  if (number && textOf(content.slice(number)).replace(/^:\s*/, '') === words) return 'captionText'
  return textOf(content) === words ? show : null
}
