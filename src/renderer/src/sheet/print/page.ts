// One page as an element: header, headings, cells, objects and footer.

import { tr } from '../../i18n'
import { colName } from '../model/address'
import { HEADINGS, objectReach } from '../model/pages'
import { paperOf } from '../model/paper'
import { boxAt, inside, picture } from './boxes'
import { drawCells, type Layers } from './cells'
import { cellOnly, LINE_HEIGHT } from './cellText'
import type { PrintJob } from './job'
import { drawMargin } from './margins'
import type { Block, Box, PagePlan } from './plan'

/**
 * The plan must come from the same job, whose setup, layout and direction its places were computed
 * with. Drawing also adds to the job's fonts and cut numbers.
 */
export function drawPage(job: PrintJob, plan: PagePlan): HTMLElement {
  const { w, h } = paperOf(job.setup)
  // Rounded down: the browser's paper is, and a page that is a hair too tall is followed by an empty one.
  const page = boxAt({ x: 0, y: 0, w: Math.floor(w) - 1, h: Math.floor(h) - 1 }, 'print-page')
  // Keeps the browser's page translation from changing the words of the sheet.
  page.translate = false
  page.append(
    drawMargin(job, 'header', plan.index),
    drawStage(job, plan),
    drawMargin(job, 'footer', plan.index),
  )
  return page
}

/** Whether it has nothing on it but its header and footer. */
export const isEmptyPage = (job: PrintJob, plan: PagePlan): boolean => !drawStage(job, plan).firstChild

/**
 * Everything inside is placed in unscaled stage pixels; the CSS scale fits it to the paper. An
 * empty page must leave the stage without any child, which is what isEmptyPage looks for.
 */
function drawStage(job: PrintJob, plan: PagePlan): HTMLElement {
  const stage = boxAt(plan.stage, 'print-stage', {
    scale: String(plan.scale),
    font: job.font,
    lineHeight: String(LINE_HEIGHT),
  })
  const layer = () => document.createDocumentFragment()
  // All blocks share these layers, so the fills of one block cannot cover a text that runs in from
  // another. The order of the keys is the order of painting, with objects on top of them all.
  const layers: Layers = { lines: layer(), fills: layer(), contents: layer(), borders: layer() }
  if (job.setup.headings) layers.lines.append(...headings(job, plan))
  for (const block of plan.blocks) drawCells(job, plan, block, layers)
  stage.append(...Object.values(layers), ...plan.blocks.flatMap(block => objectsOn(job, block)))
  return stage
}

function headings({ rtl, setup }: PrintJob, { blocks, rows, cols, stage }: PagePlan): HTMLElement[] {
  const heading = (box: Box, text: string) => {
    const css = { background: setup.blackWhite ? 'none' : undefined }
    const element = boxAt({ ...box, w: box.w + 1, h: box.h + 1 }, 'print-heading', css)
    element.textContent = text
    return element
  }
  // On a right-to-left sheet the row numbers stand at the right: a stage of 500 with headings 30
  // wide puts them at 470.
  const side = { x: rtl ? stage.w - HEADINGS.w : 0, w: HEADINGS.w }
  const top = { y: 0, h: HEADINGS.h }
  // Only x and w come from the cell; top replaces its y and h. The row numbers do the reverse.
  const letters = (block: Block) =>
    block.cols.shown.map(c => heading({ ...block.box(cellOnly(block.range.top, c)), ...top }, colName(c)))
  const numbers = (block: Block) =>
    block.rows.shown.map(r => heading({ ...block.box(cellOnly(r, block.range.left)), ...side }, `${r + 1}`))
  // Blocks share their bands, so the first band picks a single row of blocks for the letters and a
  // single column for the numbers. With title rows on the page, each letter would otherwise be
  // drawn twice.
  return [
    heading({ ...side, ...top }, ''),
    ...blocks.filter(block => block.rows === rows[0]).flatMap(letters),
    ...blocks.filter(block => block.cols === cols[0]).flatMap(numbers),
  ]
}

/** An object that lies on several pages shows its part on each. */
function objectsOn({ objects, pictureOf, pages: { layout }, setup }: PrintJob, block: Block): HTMLElement[] {
  const all = block.box(block.range)
  const window = boxAt(all, 'print-cut')
  for (const object of objects) {
    const { start, end, top, bottom } = objectReach(object, layout)
    const reach = inside(block.place(start, top, end - start, bottom - top), all)
    // An object that merely touches the block's edge is not on it. The test comes first so that
    // pictures are made only for objects that are.
    const isHere = reach.x < all.w && reach.x + reach.w > 0 && reach.y < all.h && reach.y + reach.h > 0
    const src = isHere && pictureOf(object)
    if (!src) continue
    const { w, h, kind, rot = 0, flipH, flipV } = object
    const isGrey = setup.blackWhite || (setup.chartsBW && (kind === 'chart' || kind === 'map'))
    // Centred in its reach, since the rotation turns it about its centre. An object of 80 by 20
    // whose reach is 20 by 80 at x 100 gets x 70.
    const element = boxAt(
      { x: reach.x + (reach.w - w) / 2, y: reach.y + (reach.h - h) / 2, w, h },
      isGrey ? 'print-object print-grey' : 'print-object',
      { transform: `rotate(${rot}deg) scale(${flipH ? -1 : 1}, ${flipV ? -1 : 1})` },
    )
    element.append(picture(src, object.alt, tr('تعذّر عرض هذا الكائن')))
    window.append(element)
  }
  // A window without objects is dropped, or the page would not count as empty.
  return window.firstChild ? [window] : []
}
