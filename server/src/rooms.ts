// Rooms: who has which document open, and the relaying of what one device sends to the others.

import { frame, MSG } from '../../src/common/sync/frames'
import type { Failure, InTurn, ServerMessage } from '../../src/common/sync/messages'
import type { Documents } from './documents'
import { Order } from './order'

/** One end of a room: the socket of one window. */
export interface Peer {
  send(message: ServerMessage): void
  sendBytes(bytes: Uint8Array): void
}

interface Room {
  order: Order<Peer>
  joining: number // peers that wait for the document to be opened
  failing: false | Failure // why it cannot be written
}

interface Relayed {
  /** Whoever made the change does not get it. */
  sender?: Peer
  inTurn?: InTurn
}

/** What the documents thread tells this one. */
export type RoomsSide = {
  saveFailing(docId: string, failing: false | Failure): void
}

export type Rooms = ReturnType<typeof createRooms>

export function createRooms(documents: Documents) {
  const rooms = new Map<string, Room>()

  function freeIfEmpty(docId: string, room: Room): void {
    if (room.order.windows.length || room.joining) return
    rooms.delete(docId)
    documents.closeDoc(docId).catch(error => console.error('[rooms]', error))
  }

  function others(docId: string, sender?: Peer): Peer[] {
    const room = rooms.get(docId)
    return room ? room.order.windows.filter(peer => peer !== sender) : []
  }

  return {
    /** Answers why not when the document cannot be opened. */
    async join(docId: string, peer: Peer): Promise<true | Failure> {
      let room = rooms.get(docId)
      if (!room) rooms.set(docId, (room = { order: new Order(), joining: 0, failing: false }))
      room.joining++
      try {
        const opened = await documents.openDoc(docId)
        if (opened === true) room.order.enter(peer)
        return opened
      } finally {
        room.joining--
        freeIfEmpty(docId, room)
      }
    },

    leave(docId: string, peer: Peer): void {
      const room = rooms.get(docId)
      if (room?.order.leave(peer)) freeIfEmpty(docId, room)
    },

    others,

    order: (docId: string): Order<Peer> | undefined => rooms.get(docId)?.order,

    relayAwareness(docId: string, payload: Uint8Array, sender: Peer): void {
      const bytes = frame(MSG.AWARENESS, docId, payload)
      for (const peer of others(docId, sender)) peer.sendBytes(bytes)
    },

    /** The pieces of one change go in one turn, so that no other update comes between them. */
    relay(docId: string, pieces: readonly Uint8Array[], { sender, inTurn = null }: Relayed = {}): void {
      const receivers = others(docId, sender)
      if (!receivers.length || !pieces.length) return
      const { order } = rooms.get(docId)!
      const frames = pieces.map(piece => frame(MSG.UPDATE, docId, piece))
      for (const peer of receivers) {
        const told = order.toldTo(peer, inTurn, sender)
        if (told) peer.send({ t: told, doc: docId, had: order.takenFrom(peer) })
        if (frames.length > 1) peer.send({ t: 'pieces', doc: docId, n: frames.length })
        for (const bytes of frames) {
          order.send(peer, told)
          peer.sendBytes(bytes)
        }
      }
    },

    failing: (docId: string): false | Failure => rooms.get(docId)?.failing ?? false,

    saveFailing(docId: string, failing: false | Failure): void {
      const room = rooms.get(docId)
      if (!room) return
      room.failing = failing
      for (const peer of room.order.windows)
        peer.send(failing ? { t: 'failed', doc: docId, why: failing } : { t: 'writable', doc: docId })
    },
  }
}
