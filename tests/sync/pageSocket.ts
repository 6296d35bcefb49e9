// Page socket: lets the sync client run outside a page, with the socket that a page has.

import { setMaxListeners } from 'node:events'
import { WebSocket } from 'ws'

export const page = new EventTarget()
setMaxListeners(0, page) // a hundred clients share it

/** As in a page, a failed connection is no exception: its close follows. */
class PageSocket extends WebSocket {
  constructor(address: string) {
    super(address)
    this.on('error', () => undefined)
  }
}

Object.assign(globalThis, {
  WebSocket: PageSocket,
  addEventListener: page.addEventListener.bind(page),
  removeEventListener: page.removeEventListener.bind(page),
})
