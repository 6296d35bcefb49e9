// Paragraphs and headings on screen: their element tells the style sheet what letters they hold. As decorations these
// would be thousands, all moved at every key.
import { Extension } from '@tiptap/core'
import { DOMSerializer, type Node as PmNode } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import type { NodeView } from '@tiptap/pm/view'
import { arabicLineBase } from '../../fonts/arabicLines'
import { ownSide } from './sides'

export const ARABIC = /\p{Script=Arabic}/u

/** The characters of a node, without the words that its fields show. */
export const lettersOf = (node: PmNode): string => node.textBetween(0, node.content.size, '', () => '')

/** The highest base that the fonts set on its Arabic runs need; 1 for the paragraph's own font, 0 without Arabic. */
function runBase(paragraph: PmNode): number {
  let base = 0
  paragraph.forEach(({ text, marks }) => {
    if (!text || !ARABIC.test(text)) return
    const font = marks.find(({ type }) => type.name === 'textStyle')?.attrs.fontFamily
    base = Math.max(base, font ? arabicLineBase(String(font)) : 1)
  })
  return base
}

function paragraphView(first: PmNode): NodeView {
  const dom = DOMSerializer.renderSpec(document, first.type.spec.toDOM!(first)).dom as HTMLElement
  if (dom.style.lineHeight) dom.style.setProperty('--line-factor', dom.style.lineHeight)
  let shownBase = 0
  const show = (node: PmNode) => {
    dom.toggleAttribute('data-no-letters', !ownSide(null, lettersOf(node)))
    const base = runBase(node)
    if (base === shownBase) return
    dom.toggleAttribute('data-arabic', base > 0)
    if (base > 1) dom.style.setProperty('--run-base', String(base))
    else if (shownBase > 1) dom.style.removeProperty('--run-base')
    shownBase = base
  }
  show(first)
  return {
    dom,
    contentDOM: dom,
    update(node) {
      if (!node.sameMarkup(first)) return false
      show(node)
      return true
    },
  }
}

export const ParagraphView = Extension.create({
  name: 'paragraphView',
  addProseMirrorPlugins: () => [
    new Plugin({ props: { nodeViews: { paragraph: paragraphView, heading: paragraphView } } }),
  ],
})
