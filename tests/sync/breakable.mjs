// Loaded into every thread of a server under test: a thread crashes when a file beside the database calls its name.
import { rmSync } from 'node:fs'
import { basename } from 'node:path'
import { isMainThread } from 'node:worker_threads'

const call = `${process.env.QUORVEL_DB}.${basename(process.argv[1], '.js')}`

function look() {
  try {
    rmSync(call)
  } catch {
    return // nobody calls
  }
  throw new Error('broken by the test')
}

if (!isMainThread) setInterval(look, 20).unref()
