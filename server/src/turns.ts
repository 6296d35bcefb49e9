// Turns: whose work the documents thread does next. It does one thing at a time, so an account with much of it would hold
// up all others: whoever has had the least goes first, and after long work the others have as long for themselves.

import type { Documents } from './documents'
import type { Store } from './store'

interface Account {
  waiting: (() => Promise<void>)[]
  used: number // milliseconds of work, counted from the least that anybody had when it came
  restsUntil: number
}

/** Work below this is what every key costs. */
const LONG_MS = 100
/** Whoever has asked for nothing in this time is not kept waiting by anybody. */
const PRESENT_MS = 10_000

export class Turns {
  readonly #accounts = new Map<string, Account>()
  readonly #seen = new Map<string, number>()
  #isBusy = false
  #least = 0
  #timer: ReturnType<typeof setTimeout> | undefined

  /** What one account asks for is done in its order. */
  take<T>(name: string, work: () => Promise<T>): Promise<T> {
    let account = this.#accounts.get(name)
    if (!account) this.#accounts.set(name, (account = { waiting: [], used: this.#least, restsUntil: 0 }))
    if (!account.waiting.length) account.used = Math.max(account.used, this.#least)
    this.#seen.set(name, performance.now())
    return new Promise((resolve, reject) => {
      account.waiting.push(() => work().then(resolve, reject))
      this.#next()
    })
  }

  #next(): void {
    if (this.#isBusy) return
    clearTimeout(this.#timer)
    const now = performance.now()
    let first: Account | undefined
    let soonest = Number.POSITIVE_INFINITY
    for (const [name, account] of this.#accounts) {
      if (account.restsUntil > now) {
        if (account.waiting.length) soonest = Math.min(soonest, account.restsUntil)
      } else if (!account.waiting.length) {
        if (account.used <= this.#least) this.#accounts.delete(name)
      } else if (!first || account.used < first.used) first = account
    }
    if (first) void this.#run(first)
    else if (soonest < Number.POSITIVE_INFINITY)
      this.#timer = setTimeout(() => this.#next(), Math.ceil(soonest - now))
  }

  async #run(account: Account): Promise<void> {
    this.#isBusy = true
    this.#least = Math.max(this.#least, account.used)
    const start = performance.now()
    await account.waiting.shift()!()
    const end = performance.now()
    account.used += end - start
    if (end - start > LONG_MS && this.#areOthersHere(account, end)) account.restsUntil = end + (end - start)
    this.#isBusy = false
    this.#next()
  }

  #areOthersHere(account: Account, now: number): boolean {
    for (const [name, at] of this.#seen) {
      if (now - at > PRESENT_MS) this.#seen.delete(name)
      else if (this.#accounts.get(name) !== account) return true
    }
    return false
  }
}

/** The documents, with the work at them in turns. `ownerOf` names the account of a document. */
export function inTurns(documents: Documents, ownerOf: (docId: string) => string): Documents {
  const turns = new Turns()
  const { flush, flushAll, close } = documents
  return {
    ...{ flush, flushAll, close },
    async saveVersion(docId, label) {
      await turns.take(ownerOf(docId), async () => undefined) // with all that was typed before
      return documents.saveVersion(docId, label)
    },
    openDoc: docId => turns.take(ownerOf(docId), () => documents.openDoc(docId)),
    closeDoc: docId => turns.take(ownerOf(docId), () => documents.closeDoc(docId)),
    update: (docId, bytes) => turns.take(ownerOf(docId), () => documents.update(docId, bytes)),
    answerSync: (docId, vector) => turns.take(ownerOf(docId), () => documents.answerSync(docId, vector)),
  }
}

/**
 * The store, with what an account can ask of it in turns. Signing in waits for nobody: it is limited by itself, and most of it
 * is done beside the thread.
 */
export function storeInTurns(store: Store, ownerOf: (docId: string) => string): Store {
  const turns = new Turns()
  const { register, login, logout, localSession, refuseDoc, ready, closeStore } = store
  const { saveState, saveChanges, replaceDamaged, keepState, recordVersion } = store
  return {
    ...{ register, login, logout, localSession, refuseDoc, ready, closeStore },
    ...{ saveState, saveChanges, replaceDamaged, keepState, recordVersion },
    claimDoc: (user, docId, title) => turns.take(user.id, () => store.claimDoc(user, docId, title)),
    renameDoc: (docId, title) => turns.take(ownerOf(docId), () => store.renameDoc(docId, title)),
    deleteDoc: docId => turns.take(ownerOf(docId), () => store.deleteDoc(docId)),
    versionState: (docId, id) => turns.take(ownerOf(docId), () => store.versionState(docId, id)),
    addFeedback: (userId, item) => turns.take(userId, () => store.addFeedback(userId, item)),
  }
}
