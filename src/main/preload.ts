// Runs in every window ahead of the page's own scripts and gives the page its bridge.
import { type Abilities, makeBridge } from '../bridge'
import { watchMenu } from './pageMenu'
import { PageWire } from './pageWire'

declare const PAGE: { origin: string; abilities: Abilities }

// Frames and foreign pages run this too: they get nothing.
if (self === top && location.origin === PAGE.origin) {
  const wire = new PageWire()
  const bridge = makeBridge(wire, PAGE.abilities)
  Object.defineProperty(globalThis, 'quorvel', { value: bridge })
  watchMenu(place => wire.request('page:menu', [place]), bridge)
}
