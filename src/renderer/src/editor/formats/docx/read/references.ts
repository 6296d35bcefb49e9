// Cross-references of Word files, once the whole text is known: each goes on showing what it showed there.
import { type OwnWord, ownWord } from '../../../references/model/ownWords'
import type { NodeJson } from '../../../schema/json'
import {
  isNumberShown,
  ListItem,
  REFERRED_NUMBERS,
  type ReferredNumber,
  ReferredNumbers,
} from '../../../schema/lineNumbers'
import { HOME_SIDE, ownSide, textOf } from '../../../schema/sides'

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
  const references: { reference: NodeJson; line: NodeJson }[] = []
  const counted = new ReferredNumbers()
  const numbers = new Map<NodeJson, ReferredNumber>()
  const visit = (node: NodeJson, item?: ListItem) => {
    node.content?.forEach((child, i) => {
      const number = child.attrs?.numbered
        ? counted.next(child.attrs)
        : node.type === 'listItem' && !i
          ? item?.referred
          : undefined
      if (number) numbers.set(child, number)
      if (child.type === 'bookmark') {
        places.set(child.attrs?.name, { block: node, next: node.content![i + 1] })
      }
      if (child.type === 'crossRef') references.push({ reference: child, line: node })
      const isApart = /^(table|textBox)$/.test(child.type)
      visit(child, /Item$/.test(child.type) ? new ListItem(node, i, item) : isApart ? undefined : item)
    })
  }
  visit(doc)
  for (const { reference, line } of references) {
    const { target, show, cached } = reference.attrs!
    const place = places.get(target)
    const kept = isNumberShown(show)
      ? numberAs(place && numbers.get(place.block), show, squash(cached))
      : shownAs(place, show, squash(cached), line)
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

const SIDE_WORDS: readonly OwnWord[] = ['أعلاه', 'أدناه']

/** Word says "on page 12" of other pages, and "above" in its own language. */
function isSideWord(words: string, line: NodeJson): boolean {
  const side = ownSide(line.attrs?.dir, textOf(line)) ?? HOME_SIDE
  return SIDE_WORDS.some(word => ownWord(word, side) === words)
}

/** What the reference has to show for these words; null when nothing here gives them. */
function shownAs(place: Place | undefined, show: string, words: string, line: NodeJson): string | null {
  if (!place) return null
  const { block, next } = place
  if (show === 'noteNumber') return next?.type === 'noteRef' ? show : null
  if (show === 'position') return isSideWord(words, line) ? show : null
  if (show !== 'text') return show
  // Word's field is the same for a whole caption, its label with the number and its words alone.
  const content = block.content ?? []
  const number = block.attrs?.caption ? content.findIndex(({ type }) => type === 'seqField') + 1 : 0
  const wordsOf = (nodes: readonly NodeJson[]) => squash(nodes.map(shownText).join(''))
  if (number && wordsOf(content.slice(0, number)) === words) return 'labelNumber'
  if (number && wordsOf(content.slice(number)).replace(/^:\s*/, '') === words) return 'captionText'
  return wordsOf(content) === words ? show : null
}
