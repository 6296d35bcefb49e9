// Formulas to Word and back: what comes back is set as what went out.
import { expect, test } from 'vitest'
import { parseXml } from '../../../../office'
import { DEFAULT_LAYOUT } from '../../../pageLayout/model'
import type { NodeJson } from '../../../schema/json'
import { mark, node, p } from '../../testing/everything'
import { readDocx } from '../read'
import { docxBytes } from '../write'
import { lettersOf, withReadEquations, withWordEquations } from '.'
import { equationLatex } from './toLatex'
import { wordEquation } from './toWord'

/**
 * Each row pairs a formula with the names, split at spaces, of the Word elements its translation
 * must contain. \binom asks for f, for instance, because it is written as a fraction without a
 * bar.
 */
const FORMULAS: [latex: string, parts: string][] = [
  ['x = \\frac{-b \\pm \\sqrt{b^2 - 4ac}}{2a}', 'f rad sSup'],
  ['\\sum_{i=1}^{n} x_i^2 = \\int_0^\\infty e^{-x}\\,dx', 'nary sSubSup sSup'],
  ['\\lim_{x \\to 0} \\frac{a}{x} = 1', 'func limLow f'],
  ['\\left( \\begin{matrix} a & b \\\\ c & d \\end{matrix} \\right)', 'd m'],
  ['\\hat{\\beta} + \\vec{v} + \\overline{AB} + \\mathbb{R}', 'acc bar'],
  ['\\sqrt[3]{x} + \\underbrace{a + b}_{n}', 'rad groupChr'],
  ['\\begin{aligned} a &= b \\\\ c &= d \\end{aligned}', 'eqArr'],
  ['\\text{السرعة} = \\binom{n}{k}', 'f'],
  ['(a + (b))^2 + [x]_i + (c)', 'sSup d sSub'],
  ['f(x) = \\{ y \\in A \\mid y > 50\\% \\}', 'r'],
]

// Three translations are chained: LaTeX to Word, back through equationLatex, and to Word again.
// The first two Word forms need only agree in their letters, so a change of grouping passes. From
// the second form on, the XML must stay identical, or a formula would drift a little with each
// opening and saving.
test.each(FORMULAS)('%s', (latex, parts) => {
  const word = wordEquation(latex)!
  for (const part of parts.split(' ')) expect(word).toContain(`<m:${part}>`)
  const element = parseXml(word)
  const back = wordEquation(equationLatex(element))
  expect(back, equationLatex(element)).not.toBeNull()
  expect(lettersOf(parseXml(back!))).toBe(lettersOf(element))
  // No m:val may begin with a space or a line break; fenced and signOf trim the signs they read
  // for this.
  expect(word).not.toMatch(/m:val="\s|m:val="&#10;/)
  expect(wordEquation(equationLatex(parseXml(back!)))).toBe(back)
})

test('upright letters come back upright', () => {
  const word = wordEquation('\\Delta T = \\gamma\\,\\mathrm{d}t')!
  // The two are Δ and the d of \mathrm; T and γ are single letters that get no style of their own.
  expect(word.match(/m:val="p"/g)).toHaveLength(2)
  expect(wordEquation(equationLatex(parseXml(word)))!.match(/m:val="p"/g)).toHaveLength(2)
})

test('a formula with a fault stays a picture', () => expect(wordEquation('\\frac{1')).toBeNull())

test('a formula is as large in the file as the text around it, and when it comes back', async () => {
  const drawing = JSON.stringify({ kind: 'equation', latex: '\\frac{a}{b}' })
  // The size sits in a mark on the image node, not in the drawing, so it has to survive writing
  // and reading separately from the LaTeX.
  const formula = { ...node('image', { drawing }), marks: [mark('textStyle', { fontSize: '18pt' })] }
  const doc = await withWordEquations({ type: 'doc' as const, content: [p('x ', formula)] })
  const { content } = await readDocx(docxBytes({ doc, layout: DEFAULT_LAYOUT, title: '', toc: [] }))
  expect(JSON.stringify(content)).toContain('"marks":[{"type":"textStyle","attrs":{"fontSize":"18pt"}}]')
})

test('a formula that comes back is known by its picture', async () => {
  const drawing = JSON.stringify({ kind: 'equation', latex: '\\beta - \\tau\\, \\mathrm{d}t' })
  const doc = { type: 'doc' as const, content: [p('x ', node('image', { drawing, src: 'data:old' }))] }
  const bytes = docxBytes({ doc: await withWordEquations(doc), layout: DEFAULT_LAYOUT, title: '', toc: [] })
  const { content } = await readDocx(bytes)
  // The formula is the second child, after the text "x ". Its old src must give way to the picture
  // drawn for the formula that was read.
  const pictureOf = (text: { content: NodeJson[] }) => text.content[0].content![1].attrs!.src
  expect(pictureOf(await withReadEquations(doc))).toBe(pictureOf(content))
})
