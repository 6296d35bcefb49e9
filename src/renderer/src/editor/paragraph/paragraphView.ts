// Paragraphs and headings on screen: their element tells the style sheet what letters they hold. As decorations these
// would be thousands, all moved at every key.
import { Extension } from '@tiptap/core'
import { type Attrs, type DOMOutputSpec, DOMSerializer, type Node as PmNode } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import type { NodeView } from '@tiptap/pm/view'
import { arabicLineBases, latinLineBase } from '../../fonts/lineHeights'
import { emptyLookOf } from '../schema/emptyLook'
import { keepLineFactor } from '../schema/lengths'
import { ownSide } from '../schema/sides'

export const ARABIC = /\p{Script=Arabic}/u

/** The characters of a node, without the words that its fields show. */
export const lettersOf = (node: PmNode): string => node.textBetween(0, node.content.size, '', () => '')

/** The base that the fonts set on its Arabic runs need; '' where all are in the paragraph's own, null without Arabic. */
function runBase(paragraph: PmNode): string | null {
  let hasArabic = false
  const fonts = new Set<string>()
  paragraph.forEach(({ text, marks }) => {
    if (!text || !ARABIC.test(text)) return
    hasArabic = true
    const font = marks.find(({ type }) => type.name === 'textStyle')?.attrs.fontFamily
    if (font) fonts.add(String(font))
  })
  return fonts.size ? arabicLineBases([...fonts]) : hasArabic ? '' : null
}

/** Drawn alike whatever stands around them. */
const WITHOUT_LETTERS = ['hardBreak', 'image', 'bookmark', 'noteRef']
const RUN_LOOK = ['--run-line', '--run-font', '--run-size'] as const
type RunLook = { [Name in (typeof RUN_LOOK)[number]]?: string }

/** What the height of a line without Arabic takes from its runs: nothing where they are in the paragraph's own font. */
function runLook(paragraph: PmNode): RunLook {
  if (!paragraph.childCount) {
    const { fontFamily } = emptyLookOf(paragraph.attrs.emptyLook)
    return fontFamily ? { '--run-line': String(latinLineBase(fontFamily)) } : {}
  }
  const fonts = new Set<string>()
  const sizes = new Set<string>()
  paragraph.forEach(({ type, marks }) => {
    if (WITHOUT_LETTERS.includes(type.name)) return
    const look = marks.find(({ type }) => type.name === 'textStyle')?.attrs
    fonts.add(look?.fontFamily ?? '')
    sizes.add(look?.fontSize ?? '')
  })
  const { numbered, numberLook } = paragraph.attrs
  const isWhole = !numbered || numberLook // else its number is in the paragraph's own font
  const hasOwn = fonts.delete('') || !isWhole
  const highest = Math.max(...[...fonts].map(latinLineBase))
  return {
    ...(fonts.size && { '--run-line': hasOwn ? `max(var(--line-base), ${highest})` : String(highest) }),
    ...(fonts.size && !hasOwn && { '--run-font': [...fonts][0] }),
    ...(sizes.size && !sizes.has('') && isWhole && { '--run-size': `min(${[...sizes].join(', ')})` }),
  }
}

/** By their attributes: most of a long text have the same. */
const drawn = new WeakMap<Attrs, DOMOutputSpec>()

function paragraphView(first: PmNode): NodeView {
  const spec = drawn.get(first.attrs) ?? first.type.spec.toDOM!(first)
  drawn.set(first.attrs, spec)
  const dom = DOMSerializer.renderSpec(document, spec).dom as HTMLElement
  keepLineFactor(dom)
  let wasBare = false
  let shownBase: string | null = null
  let shownLook: RunLook = {}
  const show = (node: PmNode) => {
    const isBare = !ownSide(null, lettersOf(node))
    if (isBare !== wasBare) dom.toggleAttribute('data-no-letters', isBare)
    wasBare = isBare
    const look = runLook(node)
    for (const name of RUN_LOOK) {
      if (look[name] === shownLook[name]) continue
      dom.style.setProperty(name, look[name] ?? '')
      dom.toggleAttribute(`data${name.slice(1)}`, name in look)
    }
    shownLook = look
    const base = runBase(node)
    if (base === shownBase) return
    dom.toggleAttribute('data-arabic', base !== null)
    if (base) dom.style.setProperty('--run-base', base)
    else if (shownBase) dom.style.removeProperty('--run-base')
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
