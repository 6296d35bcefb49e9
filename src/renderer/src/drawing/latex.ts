// Typesetting: LaTeX to an SVG picture that needs no mathematics font. Large, so loaded at first use.

import type { LiteElement } from 'mathjax-full/js/adaptors/lite/Element.js'
import { liteAdaptor } from 'mathjax-full/js/adaptors/liteAdaptor.js'
import { STATE } from 'mathjax-full/js/core/MathItem.js'
import type { MmlNode } from 'mathjax-full/js/core/MmlTree/MmlNode.js'
import { SerializedMmlVisitor } from 'mathjax-full/js/core/MmlTree/SerializedMmlVisitor.js'
import { RegisterHTMLHandler } from 'mathjax-full/js/handlers/html.js'
import 'mathjax-full/js/input/tex/ams/AmsConfiguration.js'
import { Configuration } from 'mathjax-full/js/input/tex/Configuration.js'
import { RegExpMap } from 'mathjax-full/js/input/tex/SymbolMap.js'
import type TexParser from 'mathjax-full/js/input/tex/TexParser.js'
import { TeX } from 'mathjax-full/js/input/tex.js'
import { mathjax } from 'mathjax-full/js/mathjax.js'
import { SVG } from 'mathjax-full/js/output/svg.js'

export interface Typeset {
  svg: string
  w: number // px
  h: number
  error?: string
}

const PX_PER_EX = 8.2
const SMALLEST = 8 // px
const INVALID = 'صيغة غير صحيحة'
/** Words in `\text{}` stay text in this font: as outlines, Arabic comes out as single letters in reverse order. */
const TEXT_FONT = "'Times New Roman', 'Noto Naskh Arabic', serif"

const adaptor = liteAdaptor()
RegisterHTMLHandler(adaptor)

const ruler = typeof OffscreenCanvas === 'undefined' ? null : new OffscreenCanvas(1, 1).getContext('2d')

/** Without a page the typesetter takes every letter for equally wide, and words overlap what follows them. */
class MeasuredSvg extends SVG<LiteElement, unknown, unknown> {
  override measureTextNode(node: LiteElement) {
    const guess = super.measureTextNode(node)
    if (!ruler) return guess
    const look = (name: string, otherwise = '') => adaptor.getAttribute(node, name) ?? otherwise
    ruler.font = `${look('font-style')} ${look('font-weight')} ${look('font-size')} ${look('font-family', TEXT_FONT)}`
    const text = ruler.measureText(adaptor.textContent(node))
    return {
      w: text.width / 1000,
      h: Math.max(guess.h, text.actualBoundingBoxAscent / 1000),
      d: Math.max(guess.d, text.actualBoundingBoxDescent / 1000),
    }
  }
}

const ARABIC = String.raw`(?:(?!\p{N})[\p{Script=Arabic}\p{M}ـ])`
/** One letter behind words, with its signs, is a name where it has a power or an index, as in جا هـ^2. */
const NAME = String.raw`\p{Script=Arabic}[\p{M}ـ]*\s*[\^_']`
const ARABIC_WORDS = new RegExp(String.raw`${ARABIC}{2,}(?:\s+(?!${NAME})${ARABIC}+)*`, 'uy')

/** LaTeX takes each letter for a name of its own, from left to right. Arabic words are words without `\text{}` too. */
function arabicWords(parser: TexParser, letter: unknown) {
  const from = parser.i - String(letter).length
  ARABIC_WORDS.lastIndex = from
  const words = ARABIC_WORDS.exec(parser.string)?.[0]
  if (!words) return false
  parser.i = from + words.length
  const { font } = parser.stack.env
  const look = font ? { mathvariant: font } : {}
  parser.Push(parser.create('node', 'mtext', [], look, parser.create('text', words)))
}
new RegExpMap('arabic-words', arabicWords, /\p{Script=Arabic}/u)
Configuration.create('arabic', { handler: { character: ['arabic-words'] } })

const input = new TeX({ packages: ['base', 'ams', 'arabic'] })
const typesetter = mathjax.document('', {
  InputJax: input,
  OutputJax: new MeasuredSvg({ fontCache: 'none', mtextFont: TEXT_FONT }),
})

/** Never throws: a fault comes back in `error`. */
export function latexToSvg(latex: string): Typeset {
  try {
    input.reset() // or a label of the last formula would count as defined twice
    const container = typesetter.convert(latex || ' ', { display: true, ex: PX_PER_EX, em: 2 * PX_PER_EX })
    const picture = adaptor.firstChild(container) as LiteElement
    return { ...standalone(picture), error: faultIn(picture) }
  } catch (error) {
    console.warn('[equation]', error)
    return { svg: '', w: SMALLEST, h: SMALLEST, error: INVALID }
  }
}

/** MathML, for programs that set formulas themselves. Throws on what is no formula. */
export function latexToMathml(latex: string): string {
  input.reset()
  const tree = typesetter.convert(latex, { display: true, end: STATE.CONVERT }) as MmlNode
  return new SerializedMmlVisitor().visitTree(tree)
}

function faultIn(picture: LiteElement): string | undefined {
  const fault = adaptor
    .tags(picture, 'g')
    .find(node => adaptor.getAttribute(node, 'data-mml-node') === 'merror')
  return fault && (adaptor.getAttribute(fault, 'data-mjx-error') || INVALID)
}

function toPx(length: string | undefined, otherwise: number): number {
  const ex = length?.endsWith('ex') ? Number.parseFloat(length) : otherwise
  return Math.max(SMALLEST, Math.ceil(ex * PX_PER_EX))
}

function standalone(picture: LiteElement): Omit<Typeset, 'error'> {
  // A numbered formula is as wide as its line, and says only how much it needs at least.
  const w = toPx(adaptor.getStyle(picture, 'min-width') || adaptor.getAttribute(picture, 'width'), 8)
  const h = toPx(adaptor.getAttribute(picture, 'height'), 3)
  adaptor.setAttribute(picture, 'width', w)
  adaptor.setAttribute(picture, 'height', h)
  adaptor.setAttribute(picture, 'xmlns', 'http://www.w3.org/2000/svg')
  adaptor.removeAttribute(picture, 'style')
  return { svg: adaptor.outerHTML(picture).replaceAll('currentColor', '#000000'), w, h }
}
