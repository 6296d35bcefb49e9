// What a page asks of the desktop: other windows, printing, pictures of windows, the clipboard, facts about the system.
import { arch, platform, release } from 'node:os'
import { APP_KINDS } from '../common/apps'
import { cleanDocId } from './appWindows'
import { lastCrashes } from './crashes'
import { type Host, ownerOf } from './host'
import { setLanguage, tr } from './i18n'

/**
 * Goes with the JPEG of capture:window; the window pictures of screenshot:list are PNG and take
 * the THUMBNAIL size instead.
 */
const CAPTURE_WIDTH = 1280
const CAPTURE_QUALITY = 72
const THUMBNAIL = { width: 1280, height: 800 }

const pngUrl = (png: Uint8Array) => `data:image/png;base64,${Buffer.from(png).toString('base64')}`

export function systemService(host: Host): void {
  const { door, desktop, system, windows } = host

  // A document id leads to a new window even when one of that kind is open. Without an id, an open
  // window of the kind is focused and a new one is made only when there is none. A kind outside
  // APP_KINDS does nothing.
  door.handle('app:open', async (guest, kind, docId) => {
    if (!APP_KINDS.includes(kind)) return
    const id = cleanDocId(docId)
    const open = id ? undefined : windows.windowOf(kind)
    if (open) await open.desk.focus()
    else await windows.createWindow({ app: kind, docId: id, neighbour: ownerOf(host, guest) }).desk.ready
  })

  door.handle('print:show', async guest => {
    const { desk } = ownerOf(host, guest)
    // system.print receives a function and not a finished PDF, so the PDF is not made before that
    // code calls it.
    return system.print ? system.print(() => desk.pdf()) : desktop.print(desk)
  })

  door.handle('capture:window', async guest => {
    const { desk } = ownerOf(host, guest)
    const jpeg = await desk.picture({ format: 'jpeg', quality: CAPTURE_QUALITY, width: CAPTURE_WIDTH })
    return `data:image/jpeg;base64,${jpeg}`
  })

  door.handle('screenshot:list', async guest => {
    const own = ownerOf(host, guest)
    // A screen without a label is named by its place in the list, counted from 1: index 0 gives
    // number 1.
    const screens = (await desktop.displays()).map(({ label, bounds }, i) => ({
      name: label || tr('الشاشة {0}').replace('{0}', String(i + 1)),
      bounds,
    }))
    const others = windows.all().filter(window => window !== own && window.desk.visible)
    // Both halves run at the same time; a failure in either one rejects the whole list.
    const [outside, inside] = await Promise.all([
      system.pictures(screens, desktop.processId),
      Promise.all(
        others.map(async ({ id, desk }) => {
          // A minimized window answers null here, and the filter at the end drops it from the
          // list.
          if ((await desk.shape()) === 'minimized') return null
          // This picture comes as Base64 text already, while system.pictures gives bytes, which
          // need pngUrl.
          const png = await desk.picture({ format: 'png', ...THUMBNAIL })
          return { id: `window:${id}`, name: desk.title, image: `data:image/png;base64,${png}` }
        }),
      ),
    ])
    const pictures = outside.map(({ id, name, png }) => ({ id, name, image: pngUrl(png) }))
    return [...pictures, ...inside.filter(picture => picture !== null)]
  })

  door.handle('edit:paste', guest => ownerOf(host, guest).desk.edit('paste'))
  door.handle('edit:paste-text', guest => ownerOf(host, guest).desk.edit('pasteAndMatchStyle'))

  // The window manager draws the title bar in its own colours: pages may ask all the same, as they do elsewhere.
  door.handle('window:chrome', () => undefined)
  if (system.dictate) door.handle('dictate:start', system.dictate)

  door.handle('diagnostics:get', async () => {
    // The engine is what follows the last slash: "Name/1.2" gives "1.2".
    const { product } = await desktop.commands.send('Browser.getVersion')
    return {
      app: host.version,
      shell: product,
      engine: product.split('/').at(-1),
      runtime: process.versions.node,
      platform: platform(),
      release: release(),
      arch: arch(),
      locale: Intl.DateTimeFormat().resolvedOptions().locale,
      memoryMb: Math.round(process.memoryUsage.rss() / 1024 / 1024),
      crashes: await lastCrashes(host),
    }
  })

  door.handle('language:set', async (guest, language, reload) => {
    if (!windows.ofGuest(guest)) return // the stage of a video export
    setLanguage(language)
    // The language is set before the reloads, so that pages loading again can pick up the new one.
    // Without an exact true, the open pages stay as they are.
    if (reload !== true) return
    const shown = windows.all().filter(({ desk }) => desk.visible)
    await Promise.all(shown.map(window => host.reload(window)))
  })
}
