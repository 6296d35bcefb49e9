// What this window changed in a text since that was opened or its file written.
import { defaultDeleteFilter, defaultProtectedNodes } from '@tiptap/y-tiptap'
import type * as Y from 'yjs'
import { GUARD_ORIGIN, MAPS, readContent } from '../../editor/live/firstContent'
import { historyOf } from '../../editor/undo/history'
import { HistoryChanges } from '../document'

/** A paragraph that others wrote in stays with their words. */
const mayGo = (item: Y.Item) => defaultDeleteFilter(item, defaultProtectedNodes)

export class TextChanges extends HistoryChanges {
  constructor(ydoc: Y.Doc) {
    super(ydoc, { read: readContent, notOurs: [GUARD_ORIGIN], mayGo, historyOf, maps: MAPS })
  }
}
