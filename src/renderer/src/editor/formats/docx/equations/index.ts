// Formulas on their way into a Word file and out of it. The typesetter is large and comes only when there is one.

import { svgDataUrl } from '../../../../drawing'
import { elementsIn, parseXml, textIn, type XmlElement } from '../../../../office'
import type { NodeJson } from '../../../schema/json'
import { equationLatex } from './toLatex'

function latexOf({ type, attrs }: NodeJson): string | null {
  if (type !== 'image' || typeof attrs?.drawing !== 'string' || !attrs.drawing.includes('"equation"'))
    return null
  try {
    const drawing = JSON.parse(attrs.drawing)
    return drawing?.kind === 'equation' && typeof drawing.latex === 'string' ? drawing.latex : null
  } catch {
    return null // it goes as the picture that it is
  }
}

const hasEquations = (node: NodeJson): boolean =>
  latexOf(node) !== null || Boolean(node.content?.some(hasEquations))

/** A copy whose formulas carry what Word sets them from, in `omml`; a faulty one stays a picture. */
export async function withWordEquations<Node extends NodeJson>(doc: Node): Promise<Node> {
  if (!hasEquations(doc)) return doc
  const { wordEquation } = await import('./toWord')
  const convert = <T extends NodeJson>(node: T): T => {
    const latex = latexOf(node)
    const omml = latex !== null && wordEquation(latex)
    if (omml) return { ...node, attrs: { ...node.attrs, src: null, fx: null, crop: null, omml } }
    return node.content ? { ...node, content: node.content.map(convert) } : node
  }
  return convert(doc)
}

/** A copy whose formulas have the pictures that they get when a Word file with them is opened. */
export async function withReadEquations<Node extends NodeJson>(doc: Node): Promise<Node> {
  if (!hasEquations(doc)) return doc
  const [{ wordEquation }, { latexToSvg }] = await Promise.all([
    import('./toWord'),
    import('../../../../drawing/latex'),
  ])
  const convert = <T extends NodeJson>(node: T): T => {
    const latex = latexOf(node)
    const omml = latex !== null && wordEquation(latex)
    if (omml) {
      const { svg } = latexToSvg(equationLatex(parseXml(omml)))
      return { ...node, attrs: { ...node.attrs, src: svgDataUrl(svg) } }
    }
    return node.content ? { ...node, content: node.content.map(convert) } : node
  }
  return convert(doc)
}

/** On one line, with fractions as 1/4. */
export const lettersOf = (equation: XmlElement): string =>
  equation.local === 't'
    ? textIn(equation)
    : elementsIn(equation)
        .map(lettersOf)
        .filter(Boolean)
        .join(equation.local === 'f' ? '/' : '')

/** A formula that was read, still without its picture. */
export interface ReadEquation {
  node: NodeJson
  latex: string
  letters: string
}

export function readEquation(element: XmlElement): ReadEquation {
  return { node: { type: 'image', attrs: {} }, latex: equationLatex(element), letters: lettersOf(element) }
}

/** Gives each its picture; one that cannot be set leaves its letters. */
export async function drawEquations(equations: readonly ReadEquation[]): Promise<void> {
  if (!equations.length) return
  const { latexToSvg } = await import('../../../../drawing/latex')
  for (const { node, latex, letters } of equations) {
    const { svg, w, h, error } = latexToSvg(latex)
    if (error || !svg) {
      console.warn('[docx]', error, latex)
      delete node.attrs
      Object.assign(node, { type: 'text', text: letters || '□' })
    } else {
      const drawing = JSON.stringify({ kind: 'equation', latex, svg, w, h })
      node.attrs = { src: svgDataUrl(svg), width: w, height: h, drawing }
    }
  }
}
