// Dialogs in windows of the program's own, for what the desktop's own cannot do or does not have.
import { mkdir, readdir, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join, resolve } from 'node:path'
import type { Dialogs, Size } from '../../shell/types'
import type { AppWindow } from '../appWindows'
import { type Guest, PAGE_ORIGIN } from '../door'
import { cleanFileName } from '../files'
import type { Host } from '../host'
import { language, tr } from '../i18n'
import type { DialogEnd, DialogSetup, FileSetup, FolderEntry, Place } from './records'

const FILE_SIZE: Size = { width: 760, height: 520 }
const MESSAGE_SIZE: Size = { width: 460, height: 210 }

/**
 * What a dialog's page is given when it begins, and the function that takes its result.
 */
interface Open {
  setup: DialogSetup
  end: (end: DialogEnd) => void
}

/**
 * Each dialog is a window with a guest of its own. The page fetches its setup with 'dialog:begin'
 * and hands back its result with 'dialog:end', which settles the promise that ask() waits for.
 */
export class OwnDialogs {
  private readonly open = new Map<Guest, Open>()

  constructor(
    private readonly host: Host,
    /** The script of page.ts, built. */
    private readonly scriptFor: (guest: Guest) => string,
  ) {
    // Registered once for all dialogs: the guest tells which one is meant. One that is not in the
    // map gets no setup and ends nothing.
    const { door } = host
    door.handle('dialog:begin', guest => this.open.get(guest)?.setup ?? null)
    door.handle('dialog:end', (guest, end) => this.open.get(guest)?.end(end))
    // Only a dialog looks through folders, never a document's page.
    door.handle('dialog:list', (guest, folder) => (this.open.has(guest) ? listFolder(folder) : null))
    door.handle('dialog:make-folder', (guest, folder, name) =>
      this.open.has(guest) ? makeFolder(folder, name) : null,
    )
  }

  before(window: AppWindow | null | undefined): Dialogs {
    const dir = language() === 'en' ? 'ltr' : 'rtl'
    // Shared by the three file dialogs. Without a folder given, they start in the first place, the
    // documents. Cancelling, closing the window and ending without a path all come out as null.
    const files = async (given: Pick<FileSetup, 'kind' | 'title'> & Partial<FileSetup>) => {
      const places = await this.places()
      const { kind, kinds = [], name = '', many = false, folder = places[0]!.folder } = given
      const accept = kind === 'save' ? tr('حفظ') : kind === 'open' ? tr('فتح') : tr('اختيار مجلد')
      const words = {
        accept,
        cancel: tr('إلغاء'),
        name: tr('اسم الملف'),
        type: tr('نوع الملف'),
        empty: tr('لا توجد ملفات هنا'),
        up: tr('المجلد الأعلى'),
        newFolder: tr('مجلد جديد'),
      }
      const setup: FileSetup = { ...given, kinds, name, many, folder, places, words, dir }
      const end = await this.ask(window, setup, FILE_SIZE)
      return end && 'paths' in end && end.paths.length ? end : null
    }
    return {
      open: async asked => (await files({ kind: 'open', ...asked }))?.paths ?? null,
      folder: async asked => (await files({ kind: 'folder', ...asked }))?.paths[0] ?? null,
      async save(asked) {
        const end = await files({ kind: 'save', ...asked })
        return end && { path: end.paths[0]!, kind: end.kind, isAsked: false }
      },
      message: async ({ title, text, buttons, cancel }) => {
        const end = await this.ask(
          window,
          { kind: 'message', title, text, buttons, cancel, dir },
          MESSAGE_SIZE,
        )
        // A window closed without an answer counts as the cancel button: with `cancel` 1 the
        // result is 1.
        return end && 'button' in end ? end.button : cancel
      },
    }
  }

  private async ask(
    window: AppWindow | null | undefined,
    setup: DialogSetup,
    size: Size,
  ): Promise<DialogEnd> {
    const url = `${PAGE_ORIGIN}/dialog/`
    const guest = this.host.door.invite(new URL(url))
    // The promise runs its function at once, so `end` is the real one before it goes into the map.
    // A second result from the page changes nothing, since a promise settles only once.
    let end: Open['end'] = () => undefined
    const ended = new Promise<DialogEnd>(answer => {
      end = answer
    })
    // Must stand here before the window opens, so that the page finds its setup however early it
    // asks.
    this.open.set(guest, { setup, end })
    const parent = window?.desk.closed ? null : window?.desk
    // Centred across the parent, with a third of the spare height above: over a window of 1360 by
    // 880 at 0, 0 a file dialog of 760 by 520 stands at 300, 120. Without a parent no bounds are
    // given.
    const desk = this.host.desktop.openWindow({
      url,
      title: setup.title,
      size,
      bounds: parent?.bounds().then(around => ({
        ...size,
        x: Math.round(around.x + (around.width - size.width) / 2),
        y: Math.round(around.y + (around.height - size.height) / 3),
      })),
      script: this.scriptFor(guest),
    })
    if (parent?.nativeId) this.host.system.keepInFront(async () => desk.nativeId, parent.nativeId, desk.gone)
    // The page's result or the end of the window, whichever comes first. If the window fails to
    // open, the error goes on to the caller, but the guest is still cleared away.
    try {
      await desk.ready
      return await Promise.race([ended, desk.gone.then(() => null)])
    } finally {
      // Out of the map first: from here on this guest can neither list nor make folders, even
      // while its window is still closing.
      this.open.delete(guest)
      guest.leave()
      await desk.close().catch(() => undefined) // closed by its user
    }
  }

  private async places(): Promise<Place[]> {
    const documents = await this.host.system.documentsFolder()
    const places = [
      { name: tr('المستندات'), folder: documents },
      { name: tr('المجلد الرئيسي'), folder: homedir() },
      { name: '/', folder: '/' },
    ]
    // Keeps the first of equal folders: if the documents folder is the home folder, only the
    // documents entry stays. The first place is thus never dropped, and files() relies on that.
    return places.filter(({ folder }, i) => places.findIndex(other => other.folder === folder) === i)
  }
}

async function makeFolder(folder: string, name: string): Promise<string | null> {
  const path = join(resolve(folder), cleanFileName(name, 120, tr('مجلد جديد')))
  try {
    await mkdir(path)
  } catch (error) {
    // A name that is already there is no failure: its path is returned as if just made. Other
    // errors give null.
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') return null
  }
  return path
}

async function listFolder(wanted: string): Promise<{ folder: string; entries: FolderEntry[] } | null> {
  const folder = resolve(wanted)
  try {
    const found = await readdir(folder, { withFileTypes: true })
    const entries = await Promise.all(
      found
        .filter(({ name }) => !name.startsWith('.'))
        .map(async entry => {
          // The entry of a link does not tell what it leads to, so stat follows it. A link that
          // leads nowhere is listed as a file.
          const target = entry.isSymbolicLink()
            ? await stat(join(folder, entry.name)).catch(() => null)
            : entry
          return { name: entry.name, isFolder: target?.isDirectory() ?? false }
        }),
    )
    // Folders come first, then names in the order of the program's language: a folder "z" stands
    // before a file "a".
    const shown = entries.sort(
      (a, b) => Number(b.isFolder) - Number(a.isFolder) || a.name.localeCompare(b.name, language()),
    )
    return { folder, entries: shown }
  } catch {
    return null // the dialog stays where it is
  }
}
