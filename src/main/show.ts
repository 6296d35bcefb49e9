// Slide shows: the screens, and where the audience's window goes.
import type { Desktop } from '../shell/desktop'
import type { Rect } from '../shell/types'
import type { DesktopWindow } from '../shell/windows'
import { type Host, ownerOf } from './host'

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

export function showService(host: Host): void {
  const { door, desktop } = host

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
}
