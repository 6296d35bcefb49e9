// Following an editor: a component is drawn anew when a value that it reads changes, not at every key.

import type { Editor } from '@tiptap/core'
import { useCallback, useRef, useSyncExternalStore } from 'react'

interface Following {
  version: number // rises with every change of the document, the selection or what the editor stores
  listeners: Set<() => void>
  waiting: boolean
}

const followed = new WeakMap<Editor, Following>()

function followingOf(editor: Editor): Following {
  let following = followed.get(editor)
  if (!following) {
    following = { version: 0, listeners: new Set(), waiting: false }
    followed.set(editor, following)
    editor.on('transaction', () => changed(editor))
  }
  return following
}

/** For what changes without a transaction, such as the number of pages. */
export function changed(editor: Editor): void {
  const following = followingOf(editor)
  following.version++
  if (following.waiting || !following.listeners.size) return
  following.waiting = true
  afterPaint(() => {
    following.waiting = false
    for (const listener of [...following.listeners]) listener()
  })
}

/** Calls after the editor's changes are painted. Gives the function that ends it. */
export function follow(editor: Editor, listener: () => void): () => void {
  const { listeners } = followingOf(editor)
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/** The letter is painted first, then whatever follows it. A hidden window paints nothing, so a timer stands by. */
function afterPaint(work: () => void): void {
  let done = false
  const once = () => {
    if (done) return
    done = true
    clearTimeout(timer)
    work()
  }
  const timer = setTimeout(once, 200)
  requestAnimationFrame(() => setTimeout(once))
}

/**
 * The value that `read` gives for the editor as it stands. Plain records and lists count as the same when their members
 * do. `read` runs once for each state of the document: it must depend on nothing but the editor and `inputs`.
 */
export function useFollow<T>(
  editor: Editor,
  read: (editor: Editor) => T,
  inputs: readonly unknown[] = [],
): T {
  const kept = useRef<{ editor: Editor; version: number; inputs: readonly unknown[]; value: T } | null>(null)
  const subscribe = useCallback((listener: () => void) => follow(editor, listener), [editor])
  return useSyncExternalStore(subscribe, () => {
    const { version } = followingOf(editor)
    const last = kept.current
    if (last?.editor === editor && last.version === version && sameMembers(last.inputs, inputs))
      return last.value
    const value = editor.isDestroyed && last ? last.value : read(editor)
    const settled = last && same(last.value, value) ? last.value : value
    kept.current = { editor, version, inputs, value: settled }
    return settled
  })
}

const sameMembers = (a: readonly unknown[], b: readonly unknown[]) =>
  a.length === b.length && a.every((item, i) => Object.is(item, b[i]))

const isPlain = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype

function same(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true
  if (Array.isArray(a) && Array.isArray(b)) return sameMembers(a, b)
  if (!isPlain(a) || !isPlain(b)) return false
  const names = Object.keys(a)
  return (
    names.length === Object.keys(b).length && names.every(name => name in b && Object.is(a[name], b[name]))
  )
}
