// The proofing thread: spelling, thesaurus and password hashes, all too slow for the host's own.
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { parentPort, workerData } from 'node:worker_threads'
import { gunzipSync } from 'node:zlib'
import { ARABIC } from './arabic'
import { protectionHash, wordProtectionHash } from './protectionHash'
import { Spelling } from './spelling'
import { arabicWords, Thesaurus } from './thesaurus'

export interface ThreadData {
  /** The folder of word lists and thesauruses. */
  lists: string
  ownWords: string
}

/**
 * Tasks may overlap, as the handler awaits each job without holding back the next message. Answers
 * can thus come in another order, and the id tells whose they are.
 */
export interface Task {
  id: number
  job: keyof Jobs
  args: unknown[]
}

/**
 * A failure crosses the thread as its message only.
 */
export type Outcome = { id: number; answer: unknown } | { id: number; error: string }

const { lists, ownWords } = workerData as ThreadData
const spelling = new Spelling(lists, ownWords)
const books = new Map<string, Promise<Thesaurus>>()

/** Read at the first question; a book that cannot be read stays closed. */
function book(name: string): Promise<Thesaurus> {
  let found = books.get(name)
  if (!found) {
    const read = (file: string) => readFile(join(lists, file))
    // The Arabic book also needs the word list, which tells it when a first letter belongs to the
    // word and is no prefix.
    found = name.endsWith('.gz')
      ? read(name).then(file => new Thesaurus(gunzipSync(file)))
      : Promise.all([read(name), read('ar.dic')]).then(
          ([file, words]) => new Thesaurus(file, arabicWords(words.toString('utf8'))),
        )
    // The promise is kept, not the finished book, so a question that comes during the reading
    // waits for the same one.
    books.set(name, found)
  }
  return found
}

const JOBS = {
  check: (words: unknown) => spelling.check(words),
  suggest: (word: unknown) => spelling.suggest(word),
  add: (word: unknown) => spelling.add(word),
  lookUp: async (word: string) => (await book(ARABIC.test(word) ? 'th_ar.dat' : 'th_en.dat.gz')).lookUp(word),
  protectionHash,
  wordProtectionHash,
}
export type Jobs = typeof JOBS

parentPort!.on('message', async ({ id, job, args }: Task) => {
  let outcome: Outcome
  try {
    // The await must stay inside the try: it turns a rejected job, like one that throws at once,
    // into an outcome with an error.
    outcome = { id, answer: await (JOBS[job] as (...args: unknown[]) => unknown)(...args) }
  } catch (error) {
    outcome = { id, error: error instanceof Error ? error.message : String(error) }
  }
  parentPort!.postMessage(outcome)
})
