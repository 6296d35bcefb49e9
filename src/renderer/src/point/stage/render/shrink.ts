// Fitting the words of another program's file to their room. Fonts and list spacing differ here, so a full box runs over.

import {
  type DeckData,
  type DeckTheme,
  type Direction,
  type RichText,
  resolveTheme,
  type SlideElement,
} from '../../model'
import { deckDir } from '../../text/direction'
import { textStyle } from './looks'
import { textHtml } from './textHtml'

/** By element, in px. */
type Headroom = ReadonlyMap<string, number>

const SCALES = [0.95, 0.9, 0.85, 0.8, 0.75, 0.7, 0.6, 0.5]
const MOST_BOXES = 2000 // measuring holds up the page

const scaled = (points: number, scale: number) => Math.max(1, Math.round(points * scale * 10) / 10)

const scaledText = (node: RichText, scale: number): RichText => ({
  ...node,
  ...(node.content && { content: node.content.map(each => scaledText(each, scale)) }),
  ...(node.marks && {
    marks: node.marks.map(mark => {
      const points = Number.parseFloat(mark.attrs?.fontSize)
      return points ? { ...mark, attrs: { ...mark.attrs, fontSize: `${scaled(points, scale)}pt` } } : mark
    }),
  }),
})

function wordsNode(el: SlideElement, theme: DeckTheme, dir: Direction): HTMLElement {
  const { fontSize, ...style } = textStyle(el, theme, dir)
  const node = Object.assign(document.createElement('div'), { className: 'slide-text' })
  Object.assign(node.style, style, { fontSize: `${fontSize}px`, width: `${el.w}px`, inset: '0 auto auto 0' })
  node.style.paddingBlock = '0' // words may reach into the margins
  node.innerHTML = textHtml(el.text!)
  return node
}

/** All are laid out at once. */
function overflowing(
  els: SlideElement[],
  theme: DeckTheme,
  dir: Direction,
  headroom: Headroom,
): SlideElement[] {
  const stage = Object.assign(document.createElement('div'), { className: 'slide-stage' })
  stage.style.visibility = 'hidden'
  const nodes = els.map(el => stage.appendChild(wordsNode(el, theme, dir)))
  document.body.append(stage)
  const over = els.filter((el, i) => nodes[i].offsetHeight > headroom.get(el.id)!)
  stage.remove()
  return over
}

/** Changes the elements of a deck that was just read. */
export function shrinkToFit(deck: DeckData, headroom: Headroom = new Map()): DeckData {
  const theme = resolveTheme(deck.theme, deck.look)
  const dir = deckDir(deck)
  const boxes = deck.slides.flatMap(({ els }) => els.filter(({ id, text }) => text && headroom.has(id)))
  const asRead = new Map(boxes.map(el => [el, { size: el.size ?? 18, text: el.text! }]))
  let over = boxes.slice(0, MOST_BOXES)
  for (const scale of SCALES) {
    if (!over.length) break
    over = overflowing(over, theme, dir, headroom)
    for (const el of over) {
      const { size, text } = asRead.get(el)!
      Object.assign(el, { size: scaled(size, scale), text: scaledText(text, scale) })
    }
  }
  // Words that nothing makes fit were meant to stand out of their box.
  if (over.length) for (const el of overflowing(over, theme, dir, headroom)) Object.assign(el, asRead.get(el))
  return deck
}
