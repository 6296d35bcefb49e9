// Deliveries: what the server hands to a device, and what that tells of the server's own copy.

import * as Y from 'yjs'
import type { InTurn } from './messages'

export interface Delivery {
  /** One relayed change, whole or in pieces, or the pieces of all that the device had missed. */
  updates: readonly Uint8Array[]
  /** The server's, when the device has just joined. */
  stateVector?: Uint8Array
  /** All that the server has, and not only what was missing here. */
  isWhole?: boolean
}

const DELIVERY = Symbol('delivery')

/** Heard on the document before a delivery changes it: what the user did until then comes first. */
export const BEFORE_DELIVERY = 'beforeDelivery' as 'destroy' // Yjs' types know its own events alone

/** As one transaction, whose observers can ask `deliveryOf`. */
export function takeDelivery(ydoc: Y.Doc, delivery: Delivery, origin: unknown): void {
  const apply = (change: Y.Transaction) => {
    change.meta.set(DELIVERY, delivery)
    for (const update of delivery.updates) Y.applyUpdate(ydoc, update, origin)
  }
  ydoc.emit(BEFORE_DELIVERY, [ydoc])
  underWay.set(ydoc, delivery)
  try {
    Y.transact(ydoc, apply, origin, false)
  } finally {
    underWay.delete(ydoc)
  }
}

const underWay = new WeakMap<Y.Doc, Delivery>()

/** While a delivery is taken in, and what it leads to is put right. When a device joins, that goes out with all it had not sent. */
export const deliveryUnderWay = (ydoc: Y.Doc): Delivery | undefined => underWay.get(ydoc)

export const deliveryOf = (change: Y.Transaction): Delivery | undefined => change.meta.get(DELIVERY)

/** Tells whether the server lacked an entry when the device joined. Of a relayed change it knows nothing. */
export function unsentTest(delivery: Delivery | undefined): (id: Y.ID) => boolean {
  if (!delivery?.stateVector) return () => false
  const clocks = Y.decodeStateVector(delivery.stateVector)
  return ({ client, clock }) => clock >= (clocks.get(client) ?? 0)
}

const deletions = new WeakMap<Delivery, ReturnType<typeof Y.createDeleteSet>>()

/** Tells what the server had deleted when it sent this: also what it had, and the delivery replaces. */
export function deletedThere(delivery: Delivery): (id: Y.ID) => boolean {
  const all =
    deletions.get(delivery) ?? Y.mergeDeleteSets(delivery.updates.map(update => Y.decodeUpdate(update).ds))
  deletions.set(delivery, all)
  return id => Y.isDeleted(all, id)
}

/** Heard on the document when nothing holds up the moves of others any more. */
export const MOVES_FREE = 'movesFree' as 'destroy'

const holding = new WeakMap<Y.Doc, number>()

export const areMovesHeld = (ydoc: Y.Doc): boolean => !!holding.get(ydoc)

/**
 * While this window works out a long step, nobody moves anything under it: that comes in behind the step, as over a slow line.
 * Returns how to end that.
 */
export function holdMoves(ydoc: Y.Doc): () => void {
  holding.set(ydoc, (holding.get(ydoc) ?? 0) + 1)
  return () => {
    holding.set(ydoc, holding.get(ydoc)! - 1)
    // What the step has written goes out first.
    setTimeout(() => areMovesHeld(ydoc) || ydoc.emit(MOVES_FREE, [ydoc]))
  }
}

/** A document in which changes move what others write in, or begin what others may begin too: the server takes those in turn. */
export interface MovingDocument {
  inTurn(change: Y.Transaction): InTurn
  /** The same of all changes that the server lacks. */
  unsentInTurn(stateVector: Uint8Array): InTurn
  /** Whether the two copies can only be merged with all that the server has. */
  needsWhole(stateVector: Uint8Array): boolean
}

const moving = new WeakMap<Y.Doc, MovingDocument>()

export const keepMovesInTurn = (ydoc: Y.Doc, how: MovingDocument): void => void moving.set(ydoc, how)

export const movingDocument = (ydoc: Y.Doc): MovingDocument | undefined => moving.get(ydoc)
