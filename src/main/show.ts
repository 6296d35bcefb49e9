// Slide shows: the screens, where the audience's window goes, and what the speaker says.
import type { Desktop } from '../shell/desktop'
import type { Rect } from '../shell/types'
import type { DesktopWindow } from '../shell/windows'
import type { Guest } from './door'
import { type Host, ownerOf } from './host'

const CULTURE = /^[a-z]{2}-[A-Z]{2}$/

/** The chosen screen, else the first that does not hold the presenter, else the presenter's. */
export async function audienceBounds(
  desktop: Desktop,
  presenter: DesktopWindow,
  wanted: number,
): Promise<Rect> {
  const displays = await desktop.displays()
  const own = await desktop.displayOf(presenter)
  const chosen = displays.find(({ id }) => id === wanted) ?? displays.find(({ id }) => id !== own.id) ?? own
  return chosen.bounds
}

/** Where a window goes that fills a chosen screen; undefined when it is there, or nobody has that screen any more. */
export async function otherScreen(
  desktop: Desktop,
  window: DesktopWindow,
  wanted: number,
): Promise<Rect | undefined> {
  const chosen = (await desktop.displays()).find(({ id }) => id === wanted)
  return chosen?.id === (await desktop.displayOf(window)).id ? undefined : chosen?.bounds
}

export function showService(host: Host): void {
  const { door, desktop, system } = host
  /** One for each page. */
  const recognisers = new Map<Guest, () => void>()

  door.handle('show:displays', async guest => {
    const current = await desktop.displayOf(ownerOf(host, guest).desk)
    return (await desktop.displays()).map(({ id, label, primary, bounds }, i) => ({
      id,
      label: label || `Display ${i + 1}`,
      primary,
      width: bounds.width,
      height: bounds.height,
      current: id === current.id,
    }))
  })

  door.handle('show:gesture', async guest => {
    await ownerOf(host, guest).desk.evaluate('0')
  })

  const stop = (guest: Guest) => recognisers.get(guest)?.()
  door.handle('show:speech-langs', () => system.speechLanguages())
  door.handle('show:speech-start', (guest, asked) => {
    stop(guest)
    const culture = CULTURE.test(asked) ? asked : 'en-US'
    const { page } = guest
    const stopListening = system.listen(culture, line => guest.tell('show:speech', line))
    const end = () => {
      page.removeEventListener('abort', end)
      recognisers.delete(guest)
      stopListening()
    }
    recognisers.set(guest, end)
    page.addEventListener('abort', end)
    return true
  })
  door.handle('show:speech-stop', stop)
}
