// Close guard: what the open document says and does before its window closes, or shows another document.

import { bridge } from '../../../bridge'

/** True when the window may close: nothing to save, or the person has chosen. */
export type CloseGuard = () => Promise<boolean>

/** What the open document says and does when another one comes. */
interface Room {
  /** Another document takes its place, and nobody is asked. */
  giveWay: () => Promise<unknown>
  /** Closing it would ask the person something. */
  hasQuestion: () => Promise<boolean>
}

interface Guard {
  check: CloseGuard
  room?: Room
  /** The person is being asked. It ends with the guard: a screen that goes meanwhile never answers. */
  asking?: Promise<boolean>
}

let guard: Guard | null = null

/** The open document's question, and what another one finds. The remover leaves those of a newer one. */
export function setCloseGuard(check: CloseGuard, room?: Room): () => void {
  const own: Guard = { check, room }
  guard = own
  return () => {
    if (guard === own) guard = null
  }
}

export const makeRoom = async (): Promise<unknown> => guard?.room?.giveWay()

export async function hasQuestion(): Promise<boolean> {
  try {
    return (await guard?.room?.hasQuestion()) ?? false
  } catch (error) {
    console.error('[leaving]', error)
    return true // nobody knows what it would lose
  }
}

/** Whoever else wants to leave while the person is being asked gets the same answer. */
export async function mayLeave(): Promise<boolean> {
  const asked = guard
  if (!asked) return true
  asked.asking ??= asked.check().finally(() => {
    asked.asking = undefined
  })
  return asked.asking
}

export function watchWindowClose(): () => void {
  const closing = bridge?.closing
  if (!closing) return () => undefined
  return closing.onRequest(async () => {
    if (!guard) return closing.answer('close')
    closing.answer('wait') // first, so that the host's own wait never runs out under the question
    const answer = await mayLeave().catch(error => console.error('[close]', error))
    closing.answer(answer ? 'close' : 'cancel')
  })
}
