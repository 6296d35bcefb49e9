// Undo for one open document: its text and its settings in one order, whichever editor or dialog changed them.
import { defaultDeleteFilter, defaultProtectedNodes, ySyncPluginKey } from '@tiptap/y-tiptap'
import * as Y from 'yjs'

/** The origin of changes to settings and other records that belong into undo: `ydoc.transact(change, SETTINGS_ORIGIN)`. */
export const SETTINGS_ORIGIN = 'settings'

export interface DocumentUndo {
  manager: Y.UndoManager
  close: () => void
}

/** What is changed from now on is another step. */
export function endStep(manager: Y.UndoManager): void {
  manager.lastChange = 0
}

export function openUndo(
  ydoc: Y.Doc,
  maps: readonly string[] = ['settings', 'sources', 'comments'],
): DocumentUndo {
  const manager = new Y.UndoManager(
    [ydoc.getXmlFragment('default'), ...maps.map(name => ydoc.getMap(name))],
    {
      trackedOrigins: new Set([ySyncPluginKey, SETTINGS_ORIGIN]),
      captureTransaction: transaction => transaction.meta.get('addToHistory') !== false,
      deleteFilter: item => defaultDeleteFilter(item, defaultProtectedNodes),
    },
  )
  // The binding ends a step whenever somebody else has written, and would cut one's own sentence into its letters.
  manager.stopCapturing = () => {
    if (manager.undoing) endStep(manager)
  }
  // Yjs can stumble over history that it has already thrown away. That step is skipped; the next one still works.
  for (const direction of ['undo', 'redo'] as const) {
    const go = manager[direction].bind(manager)
    manager[direction] = () => {
      try {
        return go()
      } catch (error) {
        console.error('[undo]', error)
        return null
      }
    }
  }
  // Protection refuses no undo: where a restriction begins or ends, on whichever device, the history does too.
  const settings = ydoc.getMap('settings')
  const restriction = () => {
    const { mode, formatting } = Object(settings.get('protection'))
    return `${mode || ''} ${Boolean(formatting)}`
  }
  let restricted = restriction()
  const onSettings = () => {
    if (restricted === restriction()) return
    restricted = restriction()
    manager.clear()
  }
  settings.observe(onSettings)
  const destroy = manager.destroy.bind(manager)
  const close = () => {
    settings.unobserve(onSettings)
    destroy()
  }
  // Every editor destroys the manager when it goes; the document's other editor would then stop recording.
  manager.destroy = () => undefined
  return { manager, close }
}
