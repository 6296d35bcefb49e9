// Close guard: answers the host when it asks whether this window may close.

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
