// A user at the keyboard, for tests: when somebody else deletes what he is writing in, the card takes his keys until that stands again.
import { type Orphan, orphansOf } from '../../lib/orphans'
import type { Client } from './clients'
import { type as typeIn } from './edits'

interface Card {
  orphan: Orphan & { id: number }
  text: string
  caret: number
  end?: () => void
}

export class Writer {
  #card: Card | null = null
  readonly #stop: () => void

  constructor(private readonly client: Client) {
    const orphans = orphansOf(client.ydoc)
    client.editor.view.hasFocus = () => !this.#card
    this.#stop = orphans.subscribe(() => {
      const orphan = orphans.get().find(({ caret }) => caret !== undefined)
      if (!orphan || this.#card) return
      const card: Card = { orphan, text: orphan.text ?? '', caret: orphan.caret! }
      this.#card = card
      card.end = orphan.whenBack?.(() => void this.putBack())
    })
  }

  /** What he writes in the card by now. */
  get inCard(): string | null {
    return this.#card?.text ?? null
  }

  type(letters: string): void {
    const card = this.#card
    if (!card) {
      typeIn(this.client.editor, letters)
      return
    }
    card.text = card.text.slice(0, card.caret) + letters + card.text.slice(card.caret)
    card.caret += letters.length
  }

  putBack(): void {
    const card = this.#card
    if (!card) return
    orphansOf(this.client.ydoc).remove(card.orphan.id)
    this.#card = null
    card.end?.()
    card.orphan.putBack?.(card.text, card.caret)
  }

  stop(): void {
    this.#card?.end?.()
    this.#stop()
  }
}
