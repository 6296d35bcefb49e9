// How high the words of boxes are, before these are on a slide.

import type { DeckTheme, Direction, SlideElement } from '../../model'
import { textStyle } from './elementLook'
import { textHtml } from './textHtml'

function wordsNode(el: SlideElement, theme: DeckTheme, dir: Direction): HTMLElement {
  const { fontSize, ...style } = textStyle(el, theme, dir)
  const node = Object.assign(document.createElement('div'), { className: 'slide-text' })
  Object.assign(node.style, style, { fontSize: `${fontSize}px`, width: `${el.w}px`, inset: '0 auto auto 0' })
  for (const [name, value] of Object.entries(style))
    if (name.startsWith('--')) node.style.setProperty(name, String(value))
  node.style.paddingBlock = 'var(--free-top, 0) var(--free-bottom, 0)'
  node.innerHTML = textHtml(el.text!)
  return node
}

/** In px, without the margins of their boxes, into which words may reach. All are laid out at once. */
export function wordsHeights(els: readonly SlideElement[], theme: DeckTheme, dir: Direction): number[] {
  const stage = Object.assign(document.createElement('div'), { className: 'slide-stage' })
  stage.style.visibility = 'hidden'
  const nodes = els.map(el => stage.appendChild(wordsNode(el, theme, dir)))
  document.body.append(stage)
  const heights = nodes.map(node => node.offsetHeight)
  stage.remove()
  return heights
}
