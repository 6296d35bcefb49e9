// What the host's thread and the carrier's tell each other.

/** Bytes at hand, or those of an open file. */
export type Part = Uint8Array | { fd: number; length: number }

/** `secret` names the page that the bytes come from or go to. */
export type ToCarrier = { secret: string } & (
  | { kind: 'admit' }
  | { kind: 'dismiss' }
  | { kind: 'offer'; name: string; parts: Part[] }
  | { kind: 'take'; name: string }
)

export type FromCarrier =
  { kind: 'port'; port: number } | { kind: 'taken'; name: string; bytes: Uint8Array | null }
