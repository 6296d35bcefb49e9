// Undo for one open document: its text and its settings in one order, whichever editor or dialog changed them.
import { ySyncPluginKey } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { heldIn, isAllHeld } from './othersWords'

/** The origin of changes to settings and other records that belong into undo: `ydoc.transact(change, SETTINGS_ORIGIN)`. */
export const SETTINGS_ORIGIN = 'settings'

export interface DocumentUndo {
  manager: Y.UndoManager
  /** Told when a step stays as it is: it had only added what others have written in since. */
  onSkipped: (() => void) | null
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
  const isHeld = (item: Y.Item): boolean => {
    const { parent, parentSub } = item
    const holder = parentSub === null ? item : (parent as Y.AbstractType<unknown>)._item
    return !!holder && !!heldNow?.().has(holder)
  }
  /** While a step is taken back: what of it stays. */
  let heldNow: (() => ReadonlySet<Y.Item>) | null = null
  const manager = new Y.UndoManager(
    [ydoc.getXmlFragment('default'), ...maps.map(name => ydoc.getMap(name))],
    {
      trackedOrigins: new Set([ySyncPluginKey, SETTINGS_ORIGIN]),
      captureTransaction: transaction => transaction.meta.get('addToHistory') !== false,
      deleteFilter: item => !isHeld(item),
    },
  )
  // The binding ends a step whenever somebody else has written, and would cut one's own sentence into its letters.
  manager.stopCapturing = () => {
    if (manager.undoing) endStep(manager)
  }
  for (const direction of ['undo', 'redo'] as const) {
    const go = manager[direction].bind(manager)
    const [stack, other] =
      direction === 'undo' ? (['undoStack', 'redoStack'] as const) : (['redoStack', 'undoStack'] as const)
    manager[direction] = () => {
      const steps = [...manager[stack]]
      const last = steps.at(-1)
      if (last && isAllHeld(last, manager)) {
        manager[stack].pop()
        undo.onSkipped?.()
        return null
      }
      const known = new Map<number, ReadonlySet<Y.Item>>()
      heldNow = () => {
        const at = manager[stack].length
        if (!known.has(at)) known.set(at, heldIn(steps[at], ydoc))
        return known.get(at)!
      }
      const depth = manager[other].length
      try {
        return go()
      } catch (error) {
        // Yjs can stumble over history that it has already thrown away. That step is skipped; the next one still works.
        console.error('[undo]', error)
        return null
      } finally {
        heldNow = null
        joinSteps(manager[other], depth + 1)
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
  const undo: DocumentUndo = { manager, onSkipped: null, close }
  return undo
}

/** What an undo has led to, such as words of others that went along, is taken back with it. */
function joinSteps(steps: Y.UndoManager['undoStack'], length: number): void {
  for (const step of steps.splice(length)) {
    const last = steps[length - 1]
    last.insertions = Y.mergeDeleteSets([last.insertions, step.insertions])
    last.deletions = Y.mergeDeleteSets([last.deletions, step.deletions])
  }
}
