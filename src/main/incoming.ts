// Files of a command line: each waits for the page that will open it. A PDF that is open comes to the front instead.
import { realpath } from 'node:fs/promises'
import { basename } from 'node:path'
import type { AppKind } from '../common/apps'
import type { AppWindow } from './appWindows'
import { kindOfFile } from './commandLine'
import { type OpenFile, openWhole } from './files'
import type { Host } from './host'
import { tr } from './i18n'
import { recordRecent } from './recentFiles'
import { MAX_OPEN_BYTES } from './settings'

const REASONS: Record<string, string> = {
  too_large: 'الملف أكبر من أن يُفتح هنا.',
  unknown_kind: 'هذا النوع من الملفات لا يُفتح هنا.',
  ENOENT: 'الملف غير موجود. ربما نُقل أو حُذف.',
  EACCES: 'لا يُسمح لك بقراءة هذا الملف.',
}

function reasonOf(error: unknown): string {
  const { code = '', message = '' } = error as NodeJS.ErrnoException
  return REASONS[code] ?? REASONS[message] ?? 'تعذّرت قراءة الملف.'
}

export class IncomingFiles {
  /** At most one for each window. */
  private readonly held = new Map<AppWindow, OpenFile>()
  /** Windows that were there before the file: one comes to the front once it takes it, which a busy one does not. */
  private readonly asked = new WeakSet<AppWindow>()
  /** Those that have taken a file and not asked again: a second one there would show only one of the two. */
  private readonly opening = new WeakSet<AppWindow>()

  /** The PDF of each window, from the moment when it takes it. Two windows would save over each other. */
  private readonly shown = new Map<AppWindow, string>()

  constructor(private readonly host: Host) {
    host.door.hear('file:shown', (guest, path) => {
      const window = host.windows.ofGuest(guest)
      if (!window) return
      if (typeof path === 'string') this.shown.set(window, path)
      else this.shown.delete(window)
    })
    host.door.handle('file:to-front', (guest, path) =>
      typeof path === 'string' ? this.bringToFront(path, host.windows.ofGuest(guest)) : false,
    )
    host.door.handle('file:take-incoming', (guest, isBusy, own) => {
      const window = host.windows.ofGuest(guest)
      if (!window) return null
      this.opening.delete(window)
      const file = this.held.get(window)
      if (!file) return null
      this.held.delete(window)
      // Others may have written its own file since: then that is another document.
      const isOwn = file.path === own?.path && file.modified === own.modified
      if (isBusy === true && !isOwn) {
        this.hand(file, window.app, window.id).catch(error => console.error('[open file]', error))
        return null
      }
      this.opening.add(window)
      if (this.asked.has(window)) window.desk.focus().catch(error => console.error('[open file]', error))
      if (kindOfFile(file.path) === 'pdf') this.shown.set(window, file.path)
      return file
    })
  }

  /** Opens each file in the first window of its app that is busy with none, else in a new window. */
  async open(paths: readonly string[]): Promise<void> {
    for (const path of paths) {
      const app = kindOfFile(path)
      if (app === 'pdf' && (await this.bringToFront(path))) continue
      const file = await this.read(path, app)
      if (file && app) await this.hand(file, app)
    }
  }

  /** To the first window of its app, or the first one after a busy one. Every PDF has a window of its own. */
  private async hand(file: OpenFile, app: AppKind, busy = Number.NEGATIVE_INFINITY): Promise<void> {
    const { windows } = this.host
    const isFree = (window: AppWindow) =>
      window.app === app && !window.desk.closed && !this.held.has(window) && !this.opening.has(window)
    const next = app !== 'pdf' && windows.all().find(window => window.id > busy && isFree(window))
    if (!next) return void this.held.set(windows.createWindow({ app }), file)
    this.held.set(next, file)
    this.asked.add(next)
    next.guest.tell('file:incoming')
  }

  /** The program's first window, with the first of the files that its app opens. */
  async openFirst(app: AppKind, paths: readonly string[]): Promise<void> {
    const own = paths.find(path => kindOfFile(path) === app)
    const file = own ? await this.read(own, app) : null
    const first = this.host.windows.createWindow({ app })
    if (file) this.held.set(first, file)
    await first.desk.ready.catch(() => undefined) // the desktop has told
    await this.open(paths.filter(path => path !== own))
  }

  forget(window: AppWindow): void {
    this.held.get(window)?.data.close()
    this.held.delete(window)
    this.shown.delete(window)
  }

  /** Whether a window other than the asking one shows this PDF, or is about to. */
  private async bringToFront(path: string, asking?: AppWindow): Promise<boolean> {
    const real = (path: string) => realpath(path).catch(() => path) // missing: its name has to do
    const wanted = await real(path)
    const waiting = [...this.held].map(([window, file]) => [window, file.path] as const)
    for (const [window, shown] of [...this.shown, ...waiting]) {
      if (window === asking || window.desk.closed || (await real(shown)) !== wanted) continue
      await window.desk.focus()
      return true
    }
    return false
  }

  private async read(path: string, app: AppKind | null): Promise<OpenFile | null> {
    try {
      if (!app) throw new Error('unknown_kind')
      const file = await openWhole(path, MAX_OPEN_BYTES)
      if (!file) throw new Error('too_large')
      await recordRecent(path, app)
      return file
    } catch (error) {
      console.error('[open file]', error)
      const text = `${basename(path)}\n${tr(reasonOf(error))}`
      const box = { kind: 'error' as const, title: tr('تعذّر فتح الملف'), text }
      // The other files and the first window do not wait for the answer.
      this.host
        .dialogs(this.host.windows.main)
        .message({ ...box, buttons: [tr('حسنًا')], cancel: 0 })
        .catch(problem => console.error('[dialog]', problem))
      return null
    }
  }
}
