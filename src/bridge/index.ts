// The bridge between pages and the host. Pages use `bridge`; it is missing where a page runs without the host.
import type { Bridge } from './bridge'

export type { Abilities, Bridge, Wire } from './bridge'
export { makeBridge } from './bridge'
export type * from './channels'
export { pack, Stored, seal, unpack, unseal } from './pack'
export type * from './records'

declare global {
  interface Window {
    quorvel?: Bridge
  }
  var quorvel: Bridge | undefined
}

/** The host's bridge, there before the page's first script; undefined in a test or a plain browser. */
export const bridge: Bridge | undefined = globalThis.quorvel
