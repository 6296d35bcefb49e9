// Load: how much of each account's the server holds in memory, on its way in or out. Whoever asks for documents and never
// reads them, or sends faster than they can be taken, would fill the memory of all.

export class Load {
  readonly #held = new Map<string, number>()

  /** `most`: in bytes. What comes while there is less is taken whole, however large it is. */
  constructor(private readonly most: number) {}

  isFull(account: string): boolean {
    return (this.#held.get(account) ?? 0) > this.most
  }

  /** Answers with what is to be called once the bytes are gone. */
  add(account: string, bytes: number): () => void {
    this.#held.set(account, (this.#held.get(account) ?? 0) + bytes)
    return () => {
      const left = this.#held.get(account)! - bytes
      if (left) this.#held.set(account, left)
      else this.#held.delete(account)
    }
  }
}

/** What an account may have on its way out, over all its windows: a slow line takes minutes for a large document. */
const MOST_SENDING = 512 * 1024 * 1024
export const createSending = () => new Load(MOST_SENDING)
