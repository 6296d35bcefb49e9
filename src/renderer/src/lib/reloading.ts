// Reloading: the host loads windows anew, as after a change of language. What is open in them comes back.

/** The host sends it first, and waits for the promises that listeners put into its `detail`. */
const EVENT = 'quorvel:reload'

/** Runs the work before the page is loaded anew. Answers the function that stops listening. */
export function beforeReload(work: () => Promise<unknown>): () => void {
  const listen = (event: Event) => (event as CustomEvent<Promise<unknown>[]>).detail.push(work())
  addEventListener(EVENT, listen)
  return () => removeEventListener(EVENT, listen)
}
