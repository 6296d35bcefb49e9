// What the program inserts takes the place of selected words and pictures. Cells, blocks without letters and pictures that
// have left their line stay: it goes into the last of the cells, and beside the others, as letters do. No words leave their
// cell for it, and no block parts a paragraph where a picture hangs in it, which nobody sees.
import { type Content, Extension, commands as frameworkCommands } from '@tiptap/core'
import { Fragment, Node as PmNode, type Schema } from '@tiptap/pm/model'
import { Selection, TextSelection, type Transaction } from '@tiptap/pm/state'
import { CellSelection } from '@tiptap/pm/tables'
import { partingPlace } from '../schema'
import { isOutOfLineSelected } from '../schema/spots'
import { deleteAcrossTables, deleteForWords } from './acrossTables'
import { besideKept } from './breakKeys'

/** The caret goes in front of bookmarks that a line begins with: what comes above its words takes none of these from them. */
export function leaveBookmarks(tr: Transaction): void {
  const { selection, storedMarks, doc } = tr
  const { $from, empty } = selection
  const place = empty && $from.parent.isTextblock ? partingPlace($from) : $from.pos
  if (place !== $from.pos) tr.setSelection(TextSelection.create(doc, place)).setStoredMarks(storedMarks)
}

export function goBesideSelected(tr: Transaction, forBlock: boolean): true {
  const { selection, doc } = tr
  if (deleteAcrossTables(tr)) return true
  if (selection instanceof CellSelection) {
    const last = Math.max(...selection.ranges.map(({ $to }) => $to.pos))
    tr.setSelection(Selection.near(doc.resolve(last), -1))
  } else if (forBlock && isOutOfLineSelected(selection))
    tr.setSelection(TextSelection.create(doc, selection.$from.end()))
  else besideKept({ doc, selection, schema: doc.type.schema, tr })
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
      if (dispatch) {
        const isBlock = !isInline(content, editor.schema)
        goBesideSelected(tr, isBlock)
        if (isBlock) leaveBookmarks(tr)
        else deleteForWords(tr)
      }
      return frameworkCommands.insertContent(content, options)(props)
    },
  }),
})
