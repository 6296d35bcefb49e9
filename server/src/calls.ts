// Calls: how the server's threads ask each other, by name, over a message port. Calls are taken in their order.

import type { MessagePort } from 'node:worker_threads'
import { HttpError } from './httpError'

type Handlers = Record<string, (...args: any[]) => unknown>

/** The other side's functions, each with a promise for an answer. */
export type Calls<T extends Handlers> = {
  [K in keyof T]: (...args: Parameters<T[K]>) => Promise<Awaited<ReturnType<T[K]>>>
}

interface Failure {
  message: string
  code?: unknown // the system's or the database's
  refusal?: { status: number; code: string }
}

type Message =
  | { call: string; id: number; args: unknown[] }
  | { id: number; result: unknown }
  | { id: number; failure: Failure }

/** Bytes change hands instead of being copied, so whoever sends them has no use of them afterwards. */
function buffersIn(values: unknown): ArrayBuffer[] {
  const list = Array.isArray(values) ? values.flat() : [values]
  const buffers = list.flatMap(value =>
    value instanceof Uint8Array && value.byteLength === value.buffer.byteLength ? [value.buffer] : [],
  )
  return [...new Set(buffers)] as ArrayBuffer[]
}

const failureOf = (error: unknown): Failure => ({
  message: error instanceof Error ? error.message : String(error),
  code: (error as { code?: unknown } | null)?.code,
  refusal: error instanceof HttpError ? { status: error.status, code: error.code } : undefined,
})

const errorOf = ({ message, code, refusal }: Failure): Error =>
  refusal ? new HttpError(refusal.status, refusal.code) : Object.assign(new Error(message), { code })

const ENDED = 'the thread has ended'

/** Answers the other side with `handlers`, and gives back the other side's functions. */
export function connect<T extends Handlers>(port: MessagePort, handlers: Handlers = {}): Calls<T> {
  const waiting = new Map<number, { resolve: (value: any) => void; reject: (error: Error) => void }>()
  let last = 0
  let ended = false

  const post = (message: Message, values: unknown) => port.postMessage(message, buffersIn(values))

  async function answer(id: number, name: string, args: unknown[]): Promise<void> {
    try {
      const result = await handlers[name](...args)
      post({ id, result }, result)
    } catch (error) {
      post({ id, failure: failureOf(error) }, null)
    }
  }

  port.on('message', (message: Message) => {
    if ('call' in message) {
      void answer(message.id, message.call, message.args)
      return
    }
    const asked = waiting.get(message.id)
    waiting.delete(message.id)
    if ('failure' in message) asked?.reject(errorOf(message.failure))
    else asked?.resolve(message.result)
  })
  port.on('close', () => {
    ended = true
    for (const { reject } of waiting.values()) reject(new Error(ENDED))
    waiting.clear()
  })

  const ask = (name: string, args: unknown[]) =>
    new Promise((resolve, reject) => {
      if (ended) throw new Error(ENDED)
      const id = ++last
      waiting.set(id, { resolve, reject })
      post({ call: name, id, args }, args)
    })
  // Not a promise itself: `then` must not look like one of the functions.
  return new Proxy({} as Calls<T>, {
    get: (_target, name) =>
      typeof name === 'string' && name !== 'then' ? (...args: unknown[]) => ask(name, args) : undefined,
  })
}
