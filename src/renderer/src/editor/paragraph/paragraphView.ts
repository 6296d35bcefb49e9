// Paragraphs and headings on screen: their element tells the style sheet what letters they hold. As decorations these
// would be thousands, all moved at every key.
import { Extension } from '@tiptap/core'
import { type Attrs, type DOMOutputSpec, DOMSerializer, type Node as PmNode } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import type { NodeView } from '@tiptap/pm/view'
import { arabicLineBase, latinLineBase, latinOnly } from '../../fonts/lineHeights'
import { emptyLookOf, typedLookOf } from '../schema/emptyLook'
import { keepLineFactor } from '../schema/lengths'
import { isDeleted } from '../schema/revisions'
import { isTurnedNumber, ownSide, type Side } from '../schema/sides'

export const ARABIC = /\p{Script=Arabic}/u

/** The characters of a node, without the words that its fields show. */
export const lettersOf = (node: PmNode): string => node.textBetween(0, node.content.size, '', () => '')

/** Those that tell how it runs: struck-out ones only where no others do, as in a translation typed over the text. */
export function tellingLetters(node: PmNode, letters = lettersOf(node)): string {
  let isStruck = false
  let standing = ''
  node.descendants(child => {
    if (!child.isText) return
    if (isDeleted(child)) isStruck = true
    else standing += child.text
  })
  return isStruck && ownSide(null, standing) ? standing : letters
}

/** For older documents: the highest base that its Arabic runs need; 1 in the paragraph's own font, 0 without Arabic. */
function runBase(paragraph: PmNode): number {
  let base = 0
  paragraph.forEach(({ text, marks }) => {
    if (!text || !ARABIC.test(text)) return
    const font = marks.find(({ type }) => type.name === 'textStyle')?.attrs.fontFamily
    base = Math.max(base, font ? arabicLineBase(String(font), true) : 1)
  })
  return base
}

/** Drawn alike whatever stands around them. */
const WITHOUT_LETTERS = ['hardBreak', 'image', 'bookmark', 'noteRef']
const RUN_LOOK = ['--run-line', '--run-arabic', '--run-font', '--run-size'] as const
const OWN_ARABIC = 'var(--arabic-base)'
const OWN_LATIN = 'var(--line-base)'
/** Forms of numbers with Arabic letters or digits. */
const ARABIC_NUMBERS = /\b(arabic|hindi)[A-Z]/
/**
 * Lines without Arabic that stand among Arabic ones are as high as these would be in their font, unless the document has another
 * for Arabic letters: then `linesCss` (design) tells that font's own height by this name.
 */
const arabicIn = (font: string) => `var(${latinOnly(font)}, ${arabicLineBase(font)})`
type RunLook = { [Name in (typeof RUN_LOOK)[number]]?: string }

/**
 * What the height of its lines takes from its runs: nothing where they are in the paragraph's own font. `--run-line` is for
 * lines without Arabic, `--run-arabic` for those that have some, or stand among them.
 */
function runLook(paragraph: PmNode, letters: string): RunLook {
  if (!paragraph.childCount) {
    const { fontFamily } = emptyLookOf(paragraph.attrs.emptyLook)
    const typed = typedLookOf(paragraph.attrs.emptyLook).fontFamily
    return {
      ...(fontFamily && { '--run-line': String(latinLineBase(fontFamily)) }),
      ...(typed && { '--run-arabic': String(arabicLineBase(typed)) }),
    }
  }
  const fonts = new Set<string>()
  const sizes = new Set<string>()
  const heights = new Set<string | number>()
  const isArabic = ARABIC.test(letters)
  paragraph.forEach(({ type, marks, text }) => {
    if (WITHOUT_LETTERS.includes(type.name)) return
    const look = marks.find(({ type }) => type.name === 'textStyle')?.attrs
    const font = look?.fontFamily
    fonts.add(font ?? '')
    sizes.add(look?.fontSize ?? '')
    // Latin words among Arabic ones only count where their face is the higher one.
    const isLatin = isArabic && text && !ARABIC.test(text)
    if (isLatin) heights.add(font ? latinLineBase(font) : OWN_LATIN)
    else if (font) heights.add(isArabic ? arabicLineBase(font) : arabicIn(font))
    else heights.add(OWN_ARABIC)
  })
  const { numbered, numberLook } = paragraph.attrs
  const isWhole = !numbered || numberLook // else its number is in the paragraph's own font
  const hasOwn = fonts.delete('') || !isWhole
  if (!isWhole && !heights.has(OWN_ARABIC))
    heights.add(ARABIC_NUMBERS.test(numbered) ? OWN_ARABIC : OWN_LATIN)
  if (heights.size === 1) heights.delete(OWN_ARABIC)
  const highest = Math.max(...[...fonts].map(latinLineBase))
  return {
    ...(heights.size && { '--run-arabic': `max(${[...heights].join(', ')})` }),
    ...(fonts.size && { '--run-line': hasOwn ? `max(var(--line-base), ${highest})` : String(highest) }),
    ...(fonts.size && !hasOwn && { '--run-font': [...fonts][0] }),
    ...(sizes.size && !sizes.has('') && isWhole && { '--run-size': `min(${[...sizes].join(', ')})` }),
  }
}

/** By their attributes: most of a long text have the same. */
const drawn = new WeakMap<Attrs, DOMOutputSpec>()

/** The answer is to be called with the paragraph whenever that may hold other letters. */
export function showsLetters(dom: HTMLElement): (node: PmNode) => void {
  keepLineFactor(dom)
  let wasBare = false
  let wasNumber = false
  let turned: Side | null = null
  let shownBase = 0
  let shownLook: RunLook = {}
  return node => {
    const letters = lettersOf(node)
    const isBare = !ownSide(null, letters)
    if (isBare !== wasBare) dom.toggleAttribute('data-no-letters', isBare)
    wasBare = isBare
    const isNumber = isBare && isTurnedNumber(letters, node.attrs)
    if (isNumber !== wasNumber) dom.toggleAttribute('data-amount', isNumber)
    wasNumber = isNumber
    const side = ownSide(null, tellingLetters(node, letters))
    const isOther = node.attrs.dir === 'auto' && side !== ownSide(null, letters)
    if (turned !== (isOther ? side : null)) {
      turned = isOther ? side : null
      dom.dir = turned ?? 'auto'
    }
    const look = runLook(node, letters)
    for (const name of RUN_LOOK) {
      if (look[name] === shownLook[name]) continue
      dom.style.setProperty(name, look[name] ?? '')
      dom.toggleAttribute(`data${name.slice(1)}`, name in look)
    }
    shownLook = look
    const base = runBase(node)
    if (base === shownBase) return
    dom.toggleAttribute('data-arabic', base > 0)
    if (base > 1) dom.style.setProperty('--run-base', String(base))
    else if (shownBase > 1) dom.style.removeProperty('--run-base')
    shownBase = base
  }
}

function paragraphView(first: PmNode): NodeView {
  const spec = drawn.get(first.attrs) ?? first.type.spec.toDOM!(first)
  drawn.set(first.attrs, spec)
  const dom = DOMSerializer.renderSpec(document, spec).dom as HTMLElement
  const show = showsLetters(dom)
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
