// Frames: the binary messages of the sync socket. One type byte, the document's id in ASCII, the payload.

export const MSG = { SYNC_STEP1: 0, UPDATE: 1, AWARENESS: 2 } as const
export type FrameType = (typeof MSG)[keyof typeof MSG]

const ID_LENGTH = 36
export const HEADER = 1 + ID_LENGTH

/** The largest message that the server takes; a larger one ends the connection. */
export const MAX_FRAME_BYTES = 64 * 1024 * 1024

/** Updates are cut into pieces of about this size, so that no message holds up the others for long. */
export const PIECE_BYTES = 8 * 1024 * 1024

export interface SyncFrame {
  type: number
  docId: string
  payload: Uint8Array<ArrayBuffer> // a view into the message
}

export function frame(type: FrameType, docId: string, payload: Uint8Array): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(HEADER + payload.length)
  bytes[0] = type
  for (let i = 0; i < ID_LENGTH; i++) bytes[1 + i] = docId.charCodeAt(i)
  bytes.set(payload, HEADER)
  return bytes
}

/** Null for a message that is too short to name a document. */
export function readFrame(message: Uint8Array<ArrayBuffer>): SyncFrame | null {
  if (message.length < HEADER) return null
  return {
    type: message[0],
    docId: String.fromCharCode(...message.subarray(1, HEADER)),
    payload: message.subarray(HEADER),
  }
}
