// How much of what was written here the server has: asks it for confirmations, and tells the screen.

import { tr } from '../../i18n'
import { type AccountDb, noteInDb } from '../accountDb'
import type { Connection } from './connection'
import type { Outbox } from './outbox'

/** "failed": this document cannot be kept in the account now; the others go on. */
export type SaveState = 'offline' | 'saving' | 'saved' | 'failed'

export interface SavingHandlers {
  onSaveState?: (state: SaveState) => void
  /** The save state became "failed": a message for the user, in the interface language. */
  onFailed?: (message: string) => void
}

const FAILURES = {
  size: 'في هذا المستند جزء أكبر من أن يُرسل إلى حسابك. تبقى تغييراتك محفوظة على هذا الجهاز.',
  full: 'حسابك ممتلئ، فلا تصل إليه تغييرات هذا المستند، وهي محفوظة على هذا الجهاز. احذف مستندات لا تحتاج إليها، ثم تُرسل التغييرات تلقائيًا.',
  refused:
    'أوقف الخادم مزامنة هذا المستند لأنه شغله طويلًا. تبقى تغييراتك محفوظة على هذا الجهاز. احفظ نسخة منه في ملف، ثم افتحها لتُزامن من جديد.',
  damaged:
    'نسخة هذا المستند في حسابك تالفة ولم يمكن إصلاحها. تبقى تغييراتك محفوظة على هذا الجهاز. احفظ نسخة منه في ملف، ثم افتحها لتُزامن من جديد.',
  server: 'توجد تغييرات لم تصل إلى حسابك بعد، وتُحفظ على هذا الجهاز.',
}
export type Failure = keyof typeof FAILURES
/** What its user cannot change is told as one. */
export const reasonOf = (why = ''): Failure => (Object.hasOwn(FAILURES, why) ? (why as Failure) : 'server')

const ACK_DELAY_MS = 250

export class Saving {
  readonly #docId: string
  readonly #handlers: SavingHandlers
  readonly #connection: Connection
  readonly #db: AccountDb
  readonly #outbox: Outbox
  #asked = 0 // confirmations
  #edits = 0 // local steps so far
  #askedAt = 0 // the value of `#edits` at the last request
  #failure: Failure | null = null
  /** Noted in the account's database. Undefined before anything is known of what earlier screens have noted. */
  #unsent: boolean | undefined
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(
    docId: string,
    handlers: SavingHandlers,
    connection: Connection,
    db: AccountDb,
    outbox: Outbox,
  ) {
    this.#docId = docId
    this.#handlers = handlers
    this.#connection = connection
    this.#db = db
    this.#outbox = outbox
  }

  get failure(): Failure | null {
    return this.#failure
  }

  get isUnsent(): boolean {
    return !!this.#unsent
  }

  noteEdit(): void {
    this.#edits++
    this.#markUnsent()
  }

  /** For what goes out now: behind it, whatever else is written. Answers the number that the server will confirm. */
  askBehind(): number {
    this.#asked++
    this.#outbox.say({ t: 'ack?', doc: this.#docId, n: this.#asked })
    return this.#asked
  }

  /** For all that was written here, when it has gone out. */
  askSoon(delay = ACK_DELAY_MS): void {
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => {
      if (!this.#outbox.isEmpty) {
        this.askSoon()
        return
      }
      this.#asked++
      this.#askedAt = this.#edits
      this.#connection.ask({ t: 'ack?', doc: this.#docId, n: this.#asked })
    }, delay)
  }

  stopAsking(): void {
    clearTimeout(this.#timer)
  }

  /** Whether a confirmation is for all that was written here. */
  isForAll(n: number): boolean {
    return n === this.#asked && this.#askedAt === this.#edits
  }

  confirmed(): void {
    this.#failure = null
    if (this.#unsent !== false) {
      this.#unsent = false
      noteInDb(this.#db.clearUnsent(this.#docId))
    }
    this.report('saved')
  }

  fail(why: Failure): void {
    const isNews = this.#failure !== why
    this.#failure = why
    if (this.#edits) this.#markUnsent() // the disk may refuse what the server has confirmed
    this.report('failed')
    if (isNews) this.#handlers.onFailed?.(tr(FAILURES[why]))
  }

  #markUnsent(): void {
    if (this.#unsent) return
    this.#unsent = true
    noteInDb(this.#db.markUnsent(this.#docId))
  }

  reportSaving(): void {
    if (!this.#failure) this.report('saving')
  }

  report(state: SaveState): void {
    this.#handlers.onSaveState?.(state)
  }
}
