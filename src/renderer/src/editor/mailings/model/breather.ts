// Long work in short stretches, so that the window draws and answers between them.

const STRETCH_MS = 20

/** Gives a function to await after each piece of work. It waits for a message: timers crawl in a hidden window. */
export function breather(): () => Promise<void> {
  let since = performance.now()
  return async () => {
    if (performance.now() - since < STRETCH_MS) return
    const { port1, port2 } = new MessageChannel()
    await new Promise(resolve => {
      port1.onmessage = resolve
      port2.postMessage(null)
    })
    port1.close()
    since = performance.now()
  }
}
