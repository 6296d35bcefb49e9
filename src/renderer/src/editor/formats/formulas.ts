// Formulas that go into a file as pictures: as large there as on the page, and as low in their line.
import { designOf, headingLooks } from '../design'
import { formulaPlace } from '../insert/formulas'
import type { DocLayout } from '../pageLayout/model'
import type { NodeJson } from '../schema/json'
import { runStyle } from './cssTerms'

const PX_PER_POINT = 4 / 3

const tenths = (px: number) => Math.round(px * 10) / 10

/** A copy whose formulas have their size in px, and in `depth` how far they hang below their line. */
export function withPlacedFormulas<T extends NodeJson>(doc: T, layout: DocLayout): T {
  const design = designOf(layout)
  const headings = headingLooks(design)
  const placed = <N extends NodeJson>(node: N, size: number): N => {
    const { type, attrs, marks, content } = node
    if (type === 'image') {
      const formula = formulaPlace(attrs ?? {})
      if (!formula) return node
      const em = (runStyle(marks).size ?? size) * PX_PER_POINT
      const width = formula.width ? tenths(formula.width * em) : attrs?.width
      const height = tenths((attrs?.height * width) / attrs?.width)
      return { ...node, attrs: { ...attrs, width, height, depth: formula.depth * height } }
    }
    const own = type === 'heading' ? (headings[attrs?.level - 1]?.pt ?? size) : size
    return content ? { ...node, content: content.map(child => placed(child, own)) } : node
  }
  return placed(doc, design.bodySize)
}
