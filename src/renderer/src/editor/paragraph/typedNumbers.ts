// Files from elsewhere say of each line in an Arabic table that it runs from the right. A number that is typed there, or
// worked out, keeps its minus in front all the same: the line goes by what it holds, as in tables made here.
import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import { changedRange, isFromSync } from '../positions'
import { isCell, isTurnedNumber } from '../schema/sides'
import { TRACK_SKIP } from '../schema/trackSkip'
import { sideOfLine } from './direction'
import { lettersOf } from './paragraphView'

export const TypedNumbers = Extension.create({
  name: 'typedNumbers',
  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction(transactions, _before, { tr, selection: { $from }, storedMarks }) {
        const { parent: line, depth } = $from
        if (!line.isTextblock || line.attrs.dir !== 'rtl' || !isCell($from.node(depth - 1).type.name))
          return null
        if (transactions.some(isFromSync) || !isTurnedNumber(lettersOf(line), line.attrs)) return null
        const range = changedRange(transactions)
        if (!range || range.to < $from.start() || range.from > $from.end()) return null
        const pos = $from.before()
        tr.setNodeAttribute(pos, 'dir', 'auto')
        return sideOfLine(tr.doc, pos) === 'rtl'
          ? tr.setStoredMarks(storedMarks).setMeta(TRACK_SKIP, true)
          : null
      },
    }),
  ],
})
