// The worker that cuts a large update into pieces: reading the update of a million cells takes seconds.

import { PIECE_BYTES, splitUpdate } from '../../../common/sync'
import './yjsLongStrings'
import './yjsShortTexts'

self.onmessage = ({ data }: MessageEvent<Uint8Array<ArrayBuffer>>) => {
  const pieces = [...splitUpdate(data, PIECE_BYTES)]
  self.postMessage(pieces, { transfer: pieces.map(piece => piece.buffer) })
}
