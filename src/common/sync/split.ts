// Split: cuts one document update into several valid ones, each of which can be applied by itself, in order.
// It reads the update's parts with calls that the library exports but does not document: its version is pinned.

import * as encoding from 'lib0/encoding'
import * as Y from 'yjs'
import { cutUpdate } from './cutting'

type Struct = ReturnType<typeof Y.decodeUpdate>['structs'][number]
type Deletes = ReturnType<typeof Y.decodeUpdate>['ds']['clients']
type Queue = { list: Struct[]; at: number }

function encode(groups: Map<number, Struct[]>, deletes: Deletes): Uint8Array<ArrayBuffer> {
  const encoder = new Y.UpdateEncoderV1()
  const rest = encoder.restEncoder
  encoding.writeVarUint(rest, groups.size)
  for (const [client, list] of groups) {
    encoding.writeVarUint(rest, list.length)
    encoder.writeClient(client)
    encoding.writeVarUint(rest, list[0].id.clock)
    for (const struct of list) struct.write(encoder, 0)
  }
  encoding.writeVarUint(rest, deletes.size)
  for (const [client, list] of deletes) {
    encoding.writeVarUint(rest, client)
    encoding.writeVarUint(rest, list.length)
    for (const item of list) {
      encoder.writeDsClock(item.clock)
      encoder.writeDsLen(item.len)
    }
  }
  return encoder.toUint8Array() as Uint8Array<ArrayBuffer>
}

const ITEM_HEAD_BYTES = 64

/** `scratch` serves all parts of an update: making an encoder costs more than writing a cell. */
function sizeOf(struct: Struct, scratch: Y.UpdateEncoderV1): number {
  // Media is most of a large document: its length is known without writing it once more.
  if (struct instanceof Y.Item && struct.content instanceof Y.ContentBinary) {
    return struct.content.content.byteLength + ITEM_HEAD_BYTES
  }
  const { restEncoder } = scratch
  restEncoder.cpos = 0
  restEncoder.bufs.length = 0
  struct.write(scratch, 0)
  return encoding.length(restEncoder)
}

/** An update begins with the number of its clients, and that of the first one's parts. */
const holdsOneStruct = (update: Uint8Array) => update[0] === 1 && update[1] === 1

export const needsSplitting = (update: Uint8Array, limit: number): boolean =>
  update.length > limit && !holdsOneStruct(update)

/**
 * Pieces of about `limit` bytes. A single value is never cut, so a piece can be larger than the limit.
 * An update within the limit comes back as it is.
 */
export function* splitUpdate(
  update: Uint8Array<ArrayBuffer>,
  limit: number,
): Generator<Uint8Array<ArrayBuffer>> {
  if (!needsSplitting(update, limit)) {
    yield update
    return
  }
  const cut = cutUpdate(update, limit)
  if (cut) return yield* cut
  const { structs, ds } = Y.decodeUpdate(update)
  const queues = new Map<number, Queue>()
  for (const struct of structs) {
    if (struct instanceof Y.Skip) continue
    const queue = queues.get(struct.id.client)
    if (queue) queue.list.push(struct)
    else queues.set(struct.id.client, { list: [struct], at: 0 })
  }

  /** The other client whose next part this one rests on, if that part has not been written yet. */
  const waitsFor = (struct: Struct): number | null => {
    if (!(struct instanceof Y.Item)) return null
    for (const id of [struct.origin, struct.rightOrigin, struct.parent]) {
      if (!(id instanceof Y.ID) || id.client === struct.id.client) continue
      const queue = queues.get(id.client)
      if (queue && queue.at < queue.list.length && id.clock >= queue.list[queue.at].id.clock) return id.client
    }
    return null
  }

  let piece = new Map<number, Struct[]>()
  let size = 0
  const scratch = new Y.UpdateEncoderV1()
  for (const first of queues.keys()) {
    const stack = [first]
    while (stack.length) {
      const client = stack[stack.length - 1]
      const queue = queues.get(client)!
      const struct = queue.list[queue.at]
      if (!struct) {
        stack.pop()
        continue
      }
      const other = waitsFor(struct)
      // Damaged input can wait for itself in a circle; the receiver then keeps the part until the rest is there.
      if (other !== null && !stack.includes(other)) {
        stack.push(other)
        continue
      }
      const bytes = sizeOf(struct, scratch)
      if (size && size + bytes > limit) {
        yield encode(piece, new Map())
        piece = new Map()
        size = 0
      }
      const list = piece.get(client)
      if (!list) piece.set(client, [struct])
      else {
        // Parts of one client are numbered on from the first, so what is missing between two is written down.
        const last = list[list.length - 1]
        const next = last.id.clock + last.length
        if (struct.id.clock > next) list.push(new Y.Skip(Y.createID(client, next), struct.id.clock - next))
        list.push(struct)
      }
      size += bytes
      queue.at++
      if (stack.length > 1) stack.pop()
    }
  }
  yield encode(piece, ds.clients)
}
