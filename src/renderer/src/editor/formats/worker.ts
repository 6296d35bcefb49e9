// The worker that long documents are written in.
import type { WriteAnswer, WriteMessage } from './writers'
import { WRITERS } from './writing'

self.onmessage = async ({ data: { kind, input } }: MessageEvent<WriteMessage>) => {
  const answer = (message: WriteAnswer, transfer: Transferable[] = []) =>
    self.postMessage(message, { transfer })
  try {
    const bytes = (await WRITERS[kind](input)) as Uint8Array<ArrayBuffer>
    answer({ bytes }, [bytes.buffer])
  } catch (error) {
    answer({ error: error instanceof Error ? error.message : String(error) })
  }
}
