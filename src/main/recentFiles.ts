// Recent files of every app, and e-mail drafts for the system's mail program.
import { lstat, mkdir, mkdtemp, stat } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import type { RecentFile } from '../bridge'
import { APP_KINDS, type AppKind } from '../common/apps'
import type { Guest } from './door'
import { cleanFileName, JsonFile, openWhole, writeWhole } from './files'
import type { Host } from './host'
import { dataFolder, MAX_OPEN_BYTES } from './settings'

interface RecentEntry {
  path: string
  app: AppKind
  openedAt: number
}

const MAX_FILES = 60

/** Pictures and other files that pages open stay out of the lists. */
const OPENABLE: Record<AppKind, RegExp> = {
  word: /\.(pdf|docx|xlsx|dodo|txt|htm|html)$/i,
  sheet: /\.(xlsx|xlsm|xltx|xltm|csv|veltgrid|ods|xml|htm|html|txt|tsv)$/i,
  point: /\.(pptx|ppsx|veltslide)$/i,
  pdf: /\.pdf$/i,
}

function cleanEntries(value: unknown): RecentEntry[] {
  if (!Array.isArray(value)) return []
  return value
    .filter(entry => typeof entry?.path === 'string' && APP_KINDS.includes(entry.app))
    .map(({ path, app, openedAt }) => ({ path, app, openedAt: Number(openedAt) || 0 }))
}

let store: JsonFile<RecentEntry[]> | null = null
let loading: Promise<RecentEntry[]> | null = null
let entries: RecentEntry[] = []

async function load(): Promise<RecentEntry[]> {
  store ??= new JsonFile(join(dataFolder(), 'recent-files.json'), cleanEntries)
  loading ??= store.read().then(read => {
    entries = read
    return read
  })
  await loading
  return entries
}

function save(next: RecentEntry[]) {
  entries = next
  store?.write(next).catch(error => console.error('[recent files]', error))
}

/** Puts a file at the top of an app's list, where the app lists its kind. */
export async function recordRecent(path: string, app: AppKind): Promise<void> {
  if (!OPENABLE[app].test(path)) return
  const others = (await load()).filter(entry => entry.path !== path || entry.app !== app)
  save([{ path, app, openedAt: Date.now() }, ...others].slice(0, MAX_FILES))
}

/** The app of the asking page, as its address says. */
export function appOfGuest(guest: Guest): AppKind {
  const app = guest.url.searchParams.get('app') as AppKind
  return APP_KINDS.includes(app) ? app : 'word'
}

/** Whether the person opened the file in the page's app, or saved it there. */
export const isListed = async (guest: Guest, path: string) =>
  (await load()).some(entry => entry.path === path && entry.app === appOfGuest(guest))

const infoOf = (path: string) => stat(path).catch(() => null) // missing: told by the answer

async function recentFiles(guest: Guest): Promise<RecentFile[]> {
  const app = appOfGuest(guest)
  const own = (await load()).filter(entry => entry.app === app)
  const files = await Promise.all(
    own.map(async ({ path, openedAt }) => {
      const info = await infoOf(path)
      if (!info?.isFile()) return null
      return {
        path,
        name: basename(path),
        folder: dirname(path),
        modified: Math.round(info.mtimeMs),
        openedAt,
      }
    }),
  )
  return files.filter(file => file !== null)
}

/** The system's temporary folder may be everyone's: a draft goes only into a folder of this user. */
async function draftFolder(): Promise<string> {
  const folder = join(tmpdir(), 'Quorvel mail')
  // Another user may have put anything there, also a file or a link to nowhere.
  await mkdir(folder, { mode: 0o700 }).catch(() => undefined)
  const found = await lstat(folder).catch(() => null)
  return found?.isDirectory() && found.uid === process.getuid?.() ? folder : mkdtemp(`${folder} `)
}

export function recentFilesService({ door, system }: Host): void {
  door.handle('files:recent', recentFiles)

  door.handle('files:read', async (guest, path) => {
    if (!(await isListed(guest, path))) return null
    const file = await openWhole(path, MAX_OPEN_BYTES).catch(() => null) // the page says that it is gone
    if (file) await recordRecent(path, appOfGuest(guest))
    return file
  })

  door.handle('files:touch', async (guest, path) => {
    if (await isListed(guest, path)) await recordRecent(path, appOfGuest(guest))
  })

  door.handle('files:info', async (guest, path) => {
    const info = (await isListed(guest, path)) ? await infoOf(path) : null
    return info && { size: info.size, modified: Math.round(info.mtimeMs) }
  })

  door.handle('files:documents', () => system.documentsFolder())

  door.handle('files:show', async (guest, path) => {
    if (await isListed(guest, path)) await system.showInFolder(path)
  })

  door.handle('files:forget', async (guest, path) => {
    const app = appOfGuest(guest)
    save((await load()).filter(entry => entry.path !== path || entry.app !== app))
  })

  door.handle('mail:open-draft', async (_guest, name, data) => {
    const path = join(await draftFolder(), `${cleanFileName(name, 100, 'message')}.eml`)
    await writeWhole(path, data)
    return system.openMail(path)
  })
}
