// The worker that cuts a large update into pieces: reading the update of a million cells takes seconds.

import '../yjs'
import { PIECE_BYTES, splitUpdate } from '../../../../common/sync'

self.onmessage = ({ data }: MessageEvent<Uint8Array<ArrayBuffer>>) => {
  const pieces = [...splitUpdate(data, PIECE_BYTES)]
  self.postMessage(pieces, { transfer: pieces.map(piece => piece.buffer) })
}
