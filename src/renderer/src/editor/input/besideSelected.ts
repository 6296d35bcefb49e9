// What the program inserts takes the place of selected words and pictures. Cells and blocks without letters stay: it goes
// into the last of the cells, and beside the block, as letters do. No words leave their cell for it.
import { Extension, commands as frameworkCommands } from '@tiptap/core'
import { Selection, type Transaction } from '@tiptap/pm/state'
import { CellSelection } from '@tiptap/pm/tables'
import { deleteAcrossTables } from './acrossTables'
import { besideBlock } from './breakKeys'

export function goBesideSelected(tr: Transaction): true {
  const { selection, doc } = tr
  if (deleteAcrossTables(tr)) return true
  if (selection instanceof CellSelection) {
    const last = Math.max(...selection.ranges.map(({ $to }) => $to.pos))
    tr.setSelection(Selection.near(doc.resolve(last), -1))
  } else besideBlock({ doc, selection, schema: doc.type.schema, tr })
  return true
}

export const BesideSelected = Extension.create({
  name: 'besideSelected',
  addCommands: () => ({
    insertContent: (content, options) => props => {
      if (props.dispatch) goBesideSelected(props.tr)
      return frameworkCommands.insertContent(content, options)(props)
    },
  }),
})
