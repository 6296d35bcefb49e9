// Page storage: what users made and chose lies in the browser's local storage, which a start with a full disk empties, and a
// quick end leaves without the last changes. The data folder has it too, and gives it back.
import { statfs } from 'node:fs/promises'
import { join } from 'node:path'
import { JsonFile } from './files'
import type { Host } from './host'
import { tr } from './i18n'

const WRITE_MS = 300
/** With less the browser may not be able to read what it kept. */
const ROOM_BYTES = 20 * 1024 * 1024

function cleanItems(value: unknown): Map<string, string> {
  if (typeof value !== 'object' || value === null) return new Map()
  return new Map(Object.entries(value).filter(([, text]) => typeof text === 'string'))
}

export class PageStorage {
  private timer: NodeJS.Timeout | undefined

  private constructor(
    private readonly file: JsonFile<Map<string, string>>,
    readonly items: Map<string, string>,
  ) {}

  static async read(folder: string): Promise<PageStorage> {
    const file = new JsonFile(join(folder, 'page-storage.json'), cleanItems)
    return new PageStorage(file, await file.read())
  }

  /** Null removes the item. */
  set(key: string, value: string | null): void {
    if (value === (this.items.get(key) ?? null)) return // as most of what a start finds
    if (value === null) this.items.delete(key)
    else this.items.set(key, value)
    this.timer ??= setTimeout(() => void this.write(), WRITE_MS)
  }

  /** Settled when the disk has every change, or refused it. */
  async write(): Promise<void> {
    if (!this.timer) return
    clearTimeout(this.timer)
    this.timer = undefined
    try {
      await this.file.write(this.items)
    } catch (error) {
      console.error('[page storage]', error) // the next change tries again
    }
  }
}

/** Asked before the browser starts: it may clear some of its own files away, and needs the room again at once. */
export async function isDiskFull(folder: string): Promise<boolean> {
  const { bavail, bsize } = await statfs(folder)
  return bavail * bsize < ROOM_BYTES
}

export async function tellFullDisk({ dialogs, windows }: Host): Promise<void> {
  await dialogs(windows.main).message({
    kind: 'error',
    title: tr('القرص ممتلئ'),
    text: tr(
      'لا توجد مساحة على القرص الذي يحفظ مستنداتك وإعداداتك. لم يُفقد منها شيء، لكن ما تكتبه الآن قد لا يُحفظ: أفرغ بعض المساحة أولًا.',
    ),
    buttons: [tr('حسنًا')],
    cancel: 0,
  })
}
