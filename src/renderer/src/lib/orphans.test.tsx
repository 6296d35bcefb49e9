// @vitest-environment happy-dom

import { act, useRef, useSyncExternalStore } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { orphansOf, useOrphaned } from './orphans'

/** The reply field of a comment that stands in a map. */
function Reply({ ydoc }: { ydoc: Y.Doc }) {
  const comments = ydoc.getMap('comments')
  const subscribe = (listener: () => void) => {
    comments.observe(listener)
    return () => comments.unobserve(listener)
  }
  const stands = useSyncExternalStore(subscribe, () => comments.has('a'))
  return stands && <Field ydoc={ydoc} />
}

function Field({ ydoc }: { ydoc: Y.Doc }) {
  const field = useRef<HTMLInputElement>(null)
  // Null while the comment stands, so a mere unmount offers nothing. The text counts as sent
  // already, and is offered even without the keyboard.
  useOrphaned(field, ydoc, () =>
    ydoc.getMap('comments').has('a') ? null : { message: 'gone', text: 'sent' },
  )
  return <input ref={field} defaultValue="Done." />
}

test('only what others delete is offered, also after the user had deleted it himself and undone that', () => {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })
  const [here, there] = [new Y.Doc(), new Y.Doc()]
  // What comes in through `applyUpdate` is a transaction that is not local: by this `useOrphaned`
  // tells others' deletions from the user's own.
  const exchange = () => {
    Y.applyUpdate(there, Y.encodeStateAsUpdate(here))
    Y.applyUpdate(here, Y.encodeStateAsUpdate(there))
  }
  const orphans = orphansOf(here)
  // Without a listener `isWatched` is false, and `offerOrphan` would add nothing.
  const unsubscribe = orphans.subscribe(() => undefined)
  const write = () => here.getMap('comments').set('a', 'Better: auctioned.')
  write()
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  act(() => root.render(<Reply ydoc={here} />))

  // With the keyboard in it the field would be offered, were the deletion not local.
  document.querySelector('input')!.focus()
  act(() => here.getMap('comments').delete('a'))
  expect(document.querySelector('input')).toBeNull()
  expect(orphans.get()).toEqual([])

  // This mounts a new field, whose `isOwn` starts at null again.
  act(write)
  exchange()
  there.getMap('comments').delete('a')
  act(exchange)
  // The new field was never focused: 'sent', a line break and its value 'Done.' make the words.
  expect(orphans.get()).toMatchObject([{ message: 'gone', words: 'sent\nDone.' }])
  act(() => root.unmount())
  unsubscribe()
})
