// Close guard: what the open document says and does before its window closes, or shows another document.

import { bridge } from '../../../bridge'

/** True when the window may close: nothing to save, or the person has chosen. */
export type CloseGuard = () => Promise<boolean>

let guard: CloseGuard | null = null
let asking = false

/** The open document's question. The remover leaves a newer one in place. */
export function setCloseGuard(check: CloseGuard): () => void {
  guard = check
  return () => {
    if (guard === check) guard = null
  }
}

let giveWay: (() => Promise<void>) | null = null

/** What the open document does when another takes its place. The remover leaves a newer one in place. */
export function setGiveWay(act: () => Promise<void>): () => void {
  giveWay = act
  return () => {
    if (giveWay === act) giveWay = null
  }
}

export const makeRoom = async (): Promise<void> => giveWay?.()

export function watchWindowClose(): () => void {
  const closing = bridge?.closing
  if (!closing) return () => undefined
  return closing.onRequest(async () => {
    if (!guard) return closing.answer('close')
    closing.answer('wait') // first, so that the host's own wait never runs out under the question
    if (asking) return
    asking = true
    try {
      closing.answer((await guard()) ? 'close' : 'cancel')
    } catch (error) {
      console.error('[close]', error)
      closing.answer('cancel')
    } finally {
      asking = false
    }
  })
}
