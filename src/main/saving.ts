// Saving: a page writes only where the user said.
import { stat } from 'node:fs/promises'
import { basename, dirname, extname, isAbsolute, join } from 'node:path'
import type { FileFilter } from '../bridge'
import type { SaveChoice } from '../shell/types'
import type { Guest } from './door'
import { cleanFileName, JsonFile, standingFolder, writeWhole } from './files'
import { type Host, ownerOf } from './host'
import { tr, trFileName } from './i18n'
import { translated } from './opening'
import { appOfGuest, isListed, recordRecent } from './recentFiles'

/** Each waits for the disk to have it. */
const FILES_AT_ONCE = 8

// "تقرير 3.5" has no extension.
const EXTENSION = /\.[a-z][a-z0-9]{0,9}$/i

/** The chosen path with the extension of the chosen kind, where it has none of its own: "Budget.Q3" has none. */
export function withExtension(choice: SaveChoice, kinds: readonly FileFilter[], defaultName: string): string {
  const name = basename(choice.path).toLowerCase()
  const isOffered = kinds.some(({ extensions }) =>
    extensions.some(each => name.endsWith(`.${each.toLowerCase()}`)),
  )
  const chosen = kinds.length === 1 ? 0 : choice.kind // null where the dialog does not tell it
  if (isOffered || (chosen === null && EXTENSION.test(name))) return choice.path
  const offered = extname(defaultName).slice(1).toLowerCase()
  const kind = kinds[chosen ?? -1] ?? kinds.find(({ extensions }) => extensions.includes(offered)) ?? kinds[0]
  const extension = kind?.extensions.includes(offered) ? offered : kind?.extensions[0]
  return extension && extension !== '*' ? `${choice.path}.${extension}` : choice.path
}

function cleanFolders(value: unknown): Map<string, string> {
  if (typeof value !== 'object' || value === null) return new Map()
  return new Map(
    Object.entries(value).filter(([, folder]) => typeof folder === 'string' && isAbsolute(folder)),
  )
}

export function savingService(host: Host): void {
  const { door } = host
  /** Chosen in a save dialog since the program started, for all windows. */
  const approvedSavePaths = new Set<string>()

  /** Where each app saved last. */
  const folders = new JsonFile(join(host.folder, 'save-folders.json'), cleanFolders)

  const check = (path: unknown) => {
    if (typeof path !== 'string' || !approvedSavePaths.has(path))
      throw new Error('path was not chosen in the save dialog')
  }
  /** Also the files that the person opened in the page's app: leaving a document offers to write them. */
  const checkWritten = async (guest: Guest, path: unknown) => {
    if (typeof path !== 'string' || !(await isListed(guest, path))) check(path)
  }

  door.handle('saveas:choose', async (guest, { defaultName, filters }) => {
    const dialogs = host.dialogs(ownerOf(host, guest))
    const kinds = translated(filters)
    const proposed = String(defaultName ?? '') // a whole path where the document was saved before
    let name = basename(trFileName(proposed)) // in this order: a file that is there keeps its own name
    const app = appOfGuest(guest)
    const last = isAbsolute(proposed) ? dirname(proposed) : (await folders.read()).get(app)
    let folder = last && (await standingFolder(last))
    for (;;) {
      const choice = await dialogs.save({ title: tr('حفظ باسم'), kinds, name, folder })
      if (!choice?.path) return null
      const path = withExtension(choice, kinds, name)
      const isSettled = choice.isAsked && path === choice.path
      if (isSettled || !(await stat(path).catch(() => null)) || (await mayReplace(guest, path))) {
        approvedSavePaths.add(path)
        const known = await folders.read()
        void folders.write(known.set(app, dirname(path))).catch(error => console.error('[folders]', error))
        return path
      }
      folder = dirname(path)
      name = basename(path)
    }
  })

  const mayReplace = async (guest: Guest, path: string) =>
    0 ===
    (await host.dialogs(ownerOf(host, guest)).message({
      kind: 'question',
      title: tr('حفظ باسم'),
      text: `${tr('يوجد ملف بهذا الاسم. هل تريد استبداله؟')}\n${basename(path)}`,
      buttons: [tr('استبدال'), tr('إلغاء')],
      cancel: 1,
    }))

  door.handle('saveas:write', async (guest, { path, data }) => {
    await checkWritten(guest, path)
    await writeWhole(path, data)
    await recordRecent(path, appOfGuest(guest))
  })

  door.handle('saveas:pdf', async (guest, path) => {
    check(path)
    await writeWhole(path, await ownerOf(host, guest).desk.pdf())
  })

  door.handle('pdf:overlay', (_guest, { html, widthPt, heightPt }) =>
    host.hidden.print(String(html), widthPt, heightPt),
  )

  door.handle('merge:save-folder', async (guest, files) => {
    const folder = await host.dialogs(ownerOf(host, guest)).folder({ title: tr('اختيار مجلد') })
    if (!folder) return null
    const write = ({ name, data, ext }: (typeof files)[number]) =>
      writeWhole(join(folder, `${cleanFileName(name, 120, 'file')}.${ext === 'eml' ? 'eml' : 'docx'}`), data)
    for (let at = 0; at < files.length; at += FILES_AT_ONCE)
      await Promise.all(files.slice(at, at + FILES_AT_ONCE).map(write))
    return files.length
  })
}
