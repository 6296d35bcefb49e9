// Updates, as pages ask for them, and their installation when the program ends.
import { spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Host } from '../host'
import { PROGRAM_FOLDER } from '../resources'
import { feedOf } from './feed'
import { Updates } from './updates'

const CHECK_EVERY_MS = 4 * 60 * 60_000

/** Who runs the program from its sources brings it up to date there. */
const isInstalled = !existsSync(join(PROGRAM_FOLDER, 'src'))

export function updateService(host: Host): void {
  const { door, windows } = host
  const updates = new Updates({
    feed: isInstalled ? feedOf(process.env.QUORVEL_UPDATE_URL) : null,
    folder: host.folder,
    version: host.version,
    onChange(info) {
      for (const { guest } of windows.all()) {
        guest.tell('update:ready', updates.ready?.release.version ?? null)
        guest.tell('update:info', info)
      }
    },
  })
  const loaded = updates.load()
  let startsAgain = false

  door.handle('update:state', () => updates.ready?.release.version ?? null)
  door.handle('update:info', async () => {
    await loaded
    return updates.info
  })
  // The page hears how it goes on.
  door.handle('update:check', () => void updates.check())
  door.handle('update:set-enabled', async (_guest, enabled) => {
    await loaded
    return updates.setEnabled(enabled === true)
  })
  door.handle('update:install', () => {
    if (!updates.ready) return
    setImmediate(async () => {
      startsAgain = true
      startsAgain = await host.quit()
    })
  })

  if (updates.info.status === 'off') return
  const check = () => void loaded.then(() => updates.checkIfEnabled())
  check()
  setInterval(check, CHECK_EVERY_MS).unref()
  process.on('exit', () => install(updates, startsAgain))
}

/** The downloaded file is a program that puts the new version into the folder of this one. */
function install({ ready }: Updates, startsAgain: boolean) {
  if (!ready) return
  const hash = createHash('sha512').update(readFileSync(ready.path)).digest('base64')
  if (hash !== ready.release.hash) return console.error('[update] the downloaded file has changed')
  const switches = ['--silent', `--folder=${PROGRAM_FOLDER}`, ...(startsAgain ? ['--start'] : [])]
  spawn(ready.path, switches, { detached: true, stdio: 'ignore' }).unref()
}
