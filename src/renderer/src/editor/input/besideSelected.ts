// What the program inserts takes the place of selected words and pictures. Cells and blocks without letters stay: it goes
// into the last of the cells, and beside the block, as letters do. No words leave their cell for it.
import { type Content, Extension, commands as frameworkCommands } from '@tiptap/core'
import { Fragment, Node as PmNode, type Schema } from '@tiptap/pm/model'
import { Selection, TextSelection, type Transaction } from '@tiptap/pm/state'
import { CellSelection } from '@tiptap/pm/tables'
import { partingPlace } from '../schema'
import { deleteAcrossTables, deleteForWords } from './acrossTables'
import { besideBlock } from './breakKeys'

/** The caret goes in front of bookmarks that a line begins with: what comes above its words takes none of these from them. */
export function leaveBookmarks(tr: Transaction): void {
  const { selection, storedMarks, doc } = tr
  const { $from, empty } = selection
  const place = empty && $from.parent.isTextblock ? partingPlace($from) : $from.pos
  if (place !== $from.pos) tr.setSelection(TextSelection.create(doc, place)).setStoredMarks(storedMarks)
}

export function goBesideSelected(tr: Transaction): true {
  const { selection, doc } = tr
  if (deleteAcrossTables(tr)) return true
  if (selection instanceof CellSelection) {
    const last = Math.max(...selection.ranges.map(({ $to }) => $to.pos))
    tr.setSelection(Selection.near(doc.resolve(last), -1))
  } else besideBlock({ doc, selection, schema: doc.type.schema, tr })
  return true
}

const isInline = (content: Content | PmNode | Fragment, schema: Schema): boolean => {
  if (typeof content === 'string') return !/^\s*</.test(content)
  if (!content) return false
  if (content instanceof Fragment) return content.content.every(node => node.isInline)
  if (Array.isArray(content)) return content.every(node => isInline(node, schema))
  return !!(content instanceof PmNode ? content : schema.nodes[content.type as string])?.isInline
}

export const BesideSelected = Extension.create({
  name: 'besideSelected',
  addCommands: () => ({
    insertContent: (content, options) => props => {
      const { tr, dispatch, editor } = props
      if (dispatch) goBesideSelected(tr)
      if (dispatch && isInline(content, editor.schema)) deleteForWords(tr)
      else if (dispatch) leaveBookmarks(tr)
      return frameworkCommands.insertContent(content, options)(props)
    },
  }),
})
