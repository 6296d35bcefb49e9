// Letting keys and painting have their turn in the middle of long work.

/** Not by a timer, which a window in the background gets once a second. */
export const nextTask = (): Promise<void> =>
  new Promise(resolve => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => resolve(port1.close())
    port2.postMessage(0)
  })
