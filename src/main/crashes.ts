// Crashes: a page that died comes back, and so does the whole browser, but not for ever.
import { appendFile, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { AppWindow } from './appWindows'
import type { Host } from './host'
import { tr } from './i18n'

const MAX_CRASH_RELOADS = 3
const CRASH_WINDOW_MS = 60_000
const LINES_SHOWN = 10

const logFile = (host: Host) => join(host.folder, 'crash.log')

/** The last crashes, the oldest first. */
export async function lastCrashes(host: Host): Promise<string[]> {
  const text = await readFile(logFile(host), 'utf8').catch(() => '')
  return text.split('\n').filter(Boolean).slice(-LINES_SHOWN)
}

/** Counts crashes over all windows. */
export class CrashCount {
  private times: number[] = []

  /** Whether one more may be mended by a reload. */
  add(now: number): boolean {
    this.times = [...this.times, now].filter(time => now - time <= CRASH_WINDOW_MS)
    return this.times.length <= MAX_CRASH_RELOADS
  }
}

export class Crashes {
  private readonly count = new CrashCount()

  constructor(private readonly host: Host) {}

  async pageDied(window: AppWindow | undefined, reason: string, exitCode: number): Promise<void> {
    this.log('render-process-gone', reason, exitCode)
    if (!window?.desk.visible || window.desk.closed) return
    if (this.count.add(Date.now())) await this.host.desktop.reload(window.desk)
    else await this.giveUp(window)
  }

  /** Answers whether the windows are back. */
  async browserDied(exit: number | string): Promise<boolean> {
    this.log('browser-gone', typeof exit === 'string' ? exit : 'exited', typeof exit === 'string' ? 0 : exit)
    if (this.count.add(Date.now())) {
      await this.host.desktop.revive()
      return true
    }
    await this.giveUp(null)
    return false
  }

  private log(what: string, reason: string, exitCode: number) {
    const line = `${new Date().toISOString()} ${what} reason=${reason} exitCode=${exitCode}`
    console.error(line)
    appendFile(logFile(this.host), `${line}\n`).catch(() => undefined) // the console has it
  }

  private async giveUp(window: AppWindow | null) {
    await this.host.dialogs(window).message({
      kind: 'error',
      title: tr('تعذّر تشغيل Quorvel'),
      text: tr('توقف التطبيق أكثر من مرة. عملك محفوظ؛ أغلق التطبيق وافتحه من جديد.'),
      buttons: [tr('حسنًا')],
      cancel: 0,
    })
  }
}
