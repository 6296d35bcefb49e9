// A document's comment threads, drawn anew when any device changes one.

import { useEffect, useState } from 'react'
import type * as Y from 'yjs'
import { commentsMap } from '../../review/comments'
import { readThreads, type Threads } from '../../review/threads'

export function useThreads(ydoc: Y.Doc): Threads {
  const [threads, setThreads] = useState(() => readThreads(ydoc))
  useEffect(() => {
    const read = () => setThreads(readThreads(ydoc))
    read() // what arrived since the first reading
    commentsMap(ydoc).observe(read)
    return () => commentsMap(ydoc).unobserve(read)
  }, [ydoc])
  return threads
}
