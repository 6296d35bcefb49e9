// A document as it was at some moment, such as when its file began to be written. A large one takes seconds to be encoded: that
// is done only for whoever asks, or before the first change since.

import { type Doc, encodeStateAsUpdate } from 'yjs'

export interface HeldState {
  state: () => Uint8Array
  /** Nobody will ask any more. */
  end: () => void
}

export function holdState(ydoc: Doc): HeldState {
  let held: Uint8Array | undefined
  const end = () => ydoc.off('beforeTransaction', state)
  const state = () => {
    end()
    held ??= encodeStateAsUpdate(ydoc)
    return held
  }
  ydoc.on('beforeTransaction', state)
  return { state, end }
}
