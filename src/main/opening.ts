// Opening: files that the user picks for a page.
import { stat } from 'node:fs/promises'
import type { FileFilter } from '../bridge'
import { ChosenFiles } from './chosenFiles'
import type { Guest } from './door'
import { type OpenFile, openWhole, standingFolder } from './files'
import { type Host, ownerOf } from './host'
import { tr } from './i18n'
import { appOfGuest, recordRecent } from './recentFiles'
import { MAX_OPEN_BYTES } from './settings'

/** Of all files of one selection together. */
const MAX_TOTAL_BYTES = 4 * MAX_OPEN_BYTES
/**
 * Tested on the end of the path, in either case. It limits only `file:read-data`, which answers
 * null for another ending even when the user picked that file.
 */
const DATA_FILE = /\.(csv|txt|tsv|prn|json|xml|xlsx|xlsm|png|jpg|jpeg|bmp|gif|webp)$/i

/**
 * The filters come from a page, so anything but an array counts as no filters. Only the names are
 * translated; the extensions pass unchanged.
 */
export const translated = (filters: unknown): FileFilter[] =>
  (Array.isArray(filters) ? (filters as FileFilter[]) : []).map(({ name, extensions }) => ({
    name: tr(name),
    extensions,
  }))

async function openChosen(path: string): Promise<OpenFile> {
  const file = await openWhole(path, MAX_OPEN_BYTES)
  if (!file) throw new Error('too_large')
  return file
}

export function openingService(host: Host): void {
  const { door } = host
  const chosen = new ChosenFiles(host.folder)

  // A dismissed dialog gives an empty list, so callers that take the first path get undefined and
  // answer null. Paths are added to `chosen` before they are returned, because `file:read-data`
  // later reads only what is found there.
  async function choose(guest: Guest, filters: unknown, more: { folder?: string; many?: boolean } = {}) {
    const dialogs = host.dialogs(ownerOf(host, guest))
    const paths = (await dialogs.open({ title: tr('فتح'), kinds: translated(filters), ...more })) ?? []
    await chosen.add(paths)
    return paths
  }

  door.handle('file:open', async (guest, { filters, folder }) => {
    const from = typeof folder === 'string' ? await standingFolder(folder) : undefined
    const [path] = await choose(guest, filters, { folder: from })
    if (!path) return null
    const file = await openChosen(path)
    // Comes after the reading, so a file that is too large or cannot be read throws first and is
    // not recorded.
    await recordRecent(path, appOfGuest(guest))
    return file
  })

  door.handle('file:open-many', async (guest, { filters }) => {
    const paths = await choose(guest, filters, { many: true })
    // Looked at first: nothing is read when one is too much.
    const sizes = await Promise.all(paths.map(async path => (await stat(path)).size))
    // Both limits are needed: five files of 0.9 times MAX_OPEN_BYTES each pass alone but make 4.5
    // together, over the 4 allowed.
    const total = sizes.reduce((sum, size) => sum + size, 0)
    if (total > MAX_TOTAL_BYTES || sizes.some(size => size > MAX_OPEN_BYTES)) throw new Error('too_large')
    const files = []
    // Read one after another, and measured again by `openChosen`, since a file may have grown
    // after `stat`. One failure rejects the whole request.
    for (const path of paths) {
      const { name, data } = await openChosen(path)
      files.push({ name, data, path })
    }
    return files
  })

  door.handle('file:open-data', async (guest, { filters }) => {
    const [path] = await choose(guest, filters)
    if (!path) return null
    const { name, data } = await openChosen(path)
    return { name, path, data }
  })

  door.handle('file:read-data', async (_guest, path) => {
    // The path comes from the page, so it must have been picked in a dialog before. The test by
    // `chosen` comes last, after those that need no waiting.
    if (typeof path !== 'string' || !DATA_FILE.test(path) || !(await chosen.has(path))) return null
    const file = await openWhole(path, MAX_OPEN_BYTES).catch(() => null) // the page says that it is gone
    return file?.data ?? null
  })
}
