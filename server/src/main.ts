// A document server by itself, online or on a network. Its settings come from the environment.

import { createApp } from './app'

const {
  QUORVEL_DB = 'data/quorvel.db',
  QUORVEL_HOST = '127.0.0.1',
  QUORVEL_PORT = '4319',
  QUORVEL_UPDATES_DIR,
  QUORVEL_PUBLIC_DIR,
  QUORVEL_TRUST_PROXY,
  QUORVEL_ACCOUNT_MB = '10240',
  QUORVEL_LONGEST_WORK_S = '10',
} = process.env

/**
 * An empty directory setting counts as none. The defaults come to 10240 * 2 ** 20 bytes, which is
 * 10 GiB, and 10,000 ms.
 */
const app = await createApp(QUORVEL_DB, {
  updatesDir: QUORVEL_UPDATES_DIR || undefined,
  publicDir: QUORVEL_PUBLIC_DIR || undefined,
  trustProxy: QUORVEL_TRUST_PROXY === '1',
  accountBytes: Number(QUORVEL_ACCOUNT_MB) * 2 ** 20,
  longestWorkMs: Number(QUORVEL_LONGEST_WORK_S) * 1000,
})
const port = await app.listen(Number(QUORVEL_PORT), QUORVEL_HOST)
console.log(`[server] listening on http://${QUORVEL_HOST}:${port}`)

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  // Exits only once closing is done. The handler is gone after its first call, so the same signal
  // sent again ends the process at once.
  process.once(signal, async () => {
    await app.close()
    process.exit()
  })
}
