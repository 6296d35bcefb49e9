// The worker that long documents are written in.
import '../../lib/yjs'
import type { WriteAnswer, WriteMessage } from './writers'
import { write } from './writing'

self.onmessage = async ({ data: { kind, input } }: MessageEvent<WriteMessage>) => {
  const answer = (message: WriteAnswer, transfer: Transferable[] = []) =>
    self.postMessage(message, { transfer })
  try {
    const written = await write(kind, input)
    // The buffer is moved, not copied, so `written.bytes` is empty here afterwards.
    answer(written, [written.bytes.buffer as ArrayBuffer])
  } catch (error) {
    // A failure travels as words, so the sender gets an answer then too.
    answer({ error: error instanceof Error ? error.message : String(error) })
  }
}
