// The worker that files are read in: whatever they hold, the window stays alive.
import type { ReadAnswer, ReadMessage } from './readers'
import { faultOf, READERS } from './reading'

self.onmessage = async ({ data: { name, data } }: MessageEvent<ReadMessage>) => {
  const answer = (message: ReadAnswer) => self.postMessage(message)
  try {
    answer({ read: await READERS[name](data) })
  } catch (error) {
    console.warn('[open]', error)
    answer({ fault: faultOf(error) })
  }
}
