// Where blocks may be cut: between lines, rows and nested blocks, and through a row that is higher than a page.
import type { CutInfo } from '../../model/cut'
import type { MeasuredNote } from '../../model/flow'
import { ownHeight } from '../elements'
import type { Block } from './block'
import { tallTable } from './cells'
import { anyOf, clearOfPictures, cutsInside, listCuts } from './items'
import { notesAt } from './notes'
import { rowCuts } from './rows'
import { textCuts } from './text'

export type { Block } from './block'
export { rowCutsInColumns, rowCutsInPlace, type TableApart } from './columnRows'
export { itemCuts, withoutGround } from './items'
export { rowsOf } from './rows'

/** Of a block that fits a page. */
export function ordinaryCuts(block: Block, notes: readonly MeasuredNote[]): CutInfo | null {
  const { name } = block.node.type
  const cuts = name === 'table' ? rowCuts(block) : name === 'paragraph' ? textCuts(block) : listCuts(block)
  return cuts && { ...cuts, notes: notesAt(block, notes) }
}

/** For a block higher than a page, whatever it is: every place where a page may end inside it. Table rows are cut through above `most`. */
export function cutsOfTall(
  block: Block,
  notes: readonly MeasuredNote[],
  most = block.contentH,
): CutInfo | null {
  const { node, element, zoom } = block
  const info =
    node.type.name === 'table'
      ? tallTable(block, most)
      : node.type.name === 'paragraph'
        ? textCuts(block, true)
        : anyOf(clearOfPictures(block, cutsInside(block, node, 0, element)))
  if (!info?.cuts.length && !info?.lastLines) return null
  return {
    ...info,
    height: ownHeight(element, zoom),
    always: true,
    notes: notesAt(block, notes),
  }
}
