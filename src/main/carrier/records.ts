// What the host's thread and the carrier's tell each other.

export interface CarrierStart {
  host: string
  origin: string
  socket: string // the path to listen at
}

/** Bytes at hand, or those of an open file. */
export type Part = Uint8Array | { fd: number; length: number }

/** `ticket` names the page that the bytes come from or go to. */
export type ToCarrier = { ticket: string } & (
  | { kind: 'admit' }
  | { kind: 'dismiss' }
  | { kind: 'offer'; name: string; parts: Part[] }
  | { kind: 'take'; name: string }
)

export type FromCarrier = { kind: 'listening' } | { kind: 'taken'; name: string; bytes: Uint8Array | null }
