// What a dialog waits for when it opens: a large package, or an answer of the host.

import { useEffect, useState } from 'react'

export type Loaded<T> = { state: 'waiting' | 'failed'; value?: undefined } | { state: 'ready'; value: T }

/** `load` is called once for each opening: give a function that stays the same. */
export function useLoaded<T>(load: () => Promise<T>): Loaded<T> {
  const [loaded, setLoaded] = useState<Loaded<T>>({ state: 'waiting' })
  useEffect(() => {
    load().then(
      value => setLoaded({ state: 'ready', value }),
      error => {
        console.error('[insert]', error)
        setLoaded({ state: 'failed' })
      },
    )
  }, [load])
  return loaded
}
