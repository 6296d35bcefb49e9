// What lies under the text of a page: its decoration and the lines between its columns.
import { cleanDesign } from '../../design'
import type { PageContributor, PagePart, Pass } from '../contributor'
import { decorLayer, pageDecor, svgEl } from '../draw/decor'
import type { DocLayout } from '../model'

const LONG_TEXT = 2000
const ENDING = 64

/** The layout as a text to compare; pictures kept in it count by their length and ending. */
function layoutSignature(layout: object): string {
  return JSON.stringify(layout, (_key, value) =>
    typeof value === 'string' && value.length > LONG_TEXT ? `${value.length}:${value.slice(-ENDING)}` : value,
  )
}

/** The lines between the columns of a page, moved down with its text. */
function rulesEl({ flow, box }: Pass, page: number, share: number): SVGElement | null {
  const rules = flow.rules.filter(rule => rule.page === page)
  if (!rules.length) return null
  const size = { width: box.w, height: box.h, viewBox: `0 0 ${box.w} ${box.h}` }
  const drawing = svgEl('svg', { class: 'pw-rules', ...size })
  for (const { x, y1, y2 } of rules) {
    const at = { x1: box.left + x, y1: y1 + share, x2: box.left + x, y2: y2 + share }
    drawing.append(svgEl('line', { ...at, stroke: '#000', 'stroke-width': 0.75 }))
  }
  return drawing
}

/** Testing pictures takes a while, and nearly every pass has the same layout as the one before. */
let known: { layout: DocLayout; isPlain: boolean; key: string } | undefined

function designOfPages(layout: DocLayout): { isPlain: boolean; key: string } {
  const { watermark, pageFill, pageBorder } = layout
  const isSame =
    known &&
    known.layout.watermark === watermark &&
    known.layout.pageFill === pageFill &&
    known.layout.pageBorder === pageBorder
  if (!known || !isSame) {
    const clean = cleanDesign({ watermark, pageFill, pageBorder })
    const isPlain = !clean.watermark && !clean.pageFill && !clean.pageBorder
    known = { layout, isPlain, key: isPlain ? '' : layoutSignature({ watermark, pageFill, pageBorder }) }
  }
  return known
}

export const pageLayers: PageContributor = {
  name: 'layers',
  onPage: pass => {
    const { layout, flow, box, numbered } = pass
    const { isPlain, key } = designOfPages(layout)
    if (isPlain && !flow.rules.length) return null
    const boxKey = JSON.stringify(box)
    return (page, share): PagePart | null => {
      const rules = flow.rules.filter(rule => rule.page === page)
      if (isPlain && !rules.length) return null
      const { number } = numbered(page)
      return {
        // Borders tell the first page from the others, and stand around the text where margins face each other.
        key: [
          key,
          boxKey,
          number === 1,
          layout.mirrorMargins && number % 2,
          JSON.stringify(rules),
          rules.length && share,
        ].join(),
        draw: () => {
          const lines = rulesEl(pass, page, share)
          const layer = pageDecor(layout, number) ?? (lines && decorLayer(layout))
          if (layer && lines) layer.append(lines)
          return layer ? [layer] : []
        },
      }
    }
  },
}
