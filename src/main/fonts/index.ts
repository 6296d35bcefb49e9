// Fonts: web fonts that documents use, downloaded once for all windows, and the fonts of this computer.
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { FACES_FILE, FONT_PATH } from '../../common/fontFiles'
import type { Host } from '../host'
import { resource } from '../resources'
import { Downloads } from './downloads'
import { systemFamilies } from './installed'
import { ownFonts } from './own'

/** What the browser needs to know of the fonts that come with the program. */
export const FONT_SETTINGS = resource('fonts/fonts.conf')

const FILE = /^\w{1,80}\/\d{3,4}i?\.ttf$/

export function fontService({ door, folder, windows }: Host): void {
  const downloads = new Downloads(join(folder, 'fonts'), family => {
    for (const { guest } of windows.all()) guest.tell('fonts:added', family)
  })
  let installed: Promise<string[]> | null = null

  door.handle('fonts:downloaded', () => downloads.all())
  door.handle('fonts:download', (_guest, family, variants) => downloads.download(family, variants))
  door.handle('fonts:preview', (_guest, family, variants) => downloads.preview(family, variants))
  door.handle('fonts:system', () => {
    installed ??= systemFamilies(FONT_SETTINGS)
    return installed
  })

  door.route(FONT_PATH, async (_path, request, response) => {
    const file = request.url!.slice(FONT_PATH.length) // with its query, which no font has
    if (file === FACES_FILE) {
      response.writeHead(200, { 'content-type': 'application/json', 'cache-control': 'no-store' })
      return void response.end(JSON.stringify([...ownFonts().families, ...(await downloads.all())]))
    }
    const path = ownFonts().files.get(file) ?? join(downloads.folder, file)
    const font = FILE.test(file) ? await readFile(path).catch(() => null) : null
    if (!font) return void response.writeHead(404).end()
    response.writeHead(200, {
      'content-type': 'font/ttf',
      'content-length': font.length,
      'access-control-allow-origin': '*',
      'cache-control': 'max-age=31536000',
    })
    response.end(font)
  })
}
