// Hanging pages: the browser waits for a page's word before it closes its window, and a page that hangs gives none. So its
// user is asked.
import type { AppWindow } from './appWindows'
import type { Host } from './host'
import { tr } from './i18n'

const LOOK_MS = 5000
/** Long steps that tell how far they are answer in between; the longest others end before this. */
const SILENT_MS = 20_000

/** Whether the page does anything at all within this time. One that is closed or dead meanwhile does not hang. */
const answers = ({ desk }: AppWindow, within: number): Promise<boolean> =>
  new Promise(resolve => {
    const timer = setTimeout(resolve, within, false)
    const end = () => {
      clearTimeout(timer)
      resolve(true)
    }
    desk.evaluate('0').then(end, end)
  })

export function hangingService(host: Host): void {
  const watched = new Set<AppWindow>()

  async function watch(window: AppWindow): Promise<void> {
    if ((await answers(window, SILENT_MS)) || window.desk.isPrinting) return
    const button = await host.dialogs(window).message({
      kind: 'question',
      title: tr('النافذة لا تستجيب'),
      text: tr('هذه النافذة لا تستجيب. يمكنك انتظارها، أو إغلاقها: ما حُفظ على هذا الجهاز يبقى.'),
      buttons: [tr('إغلاق النافذة'), tr('انتظار')],
      cancel: 1,
    })
    if (button !== 0) return
    // It may have come back while the question stood there, and has its own questions then.
    if (await answers(window, LOOK_MS)) await host.close(window)
    else await window.desk.close()
  }

  setInterval(() => {
    for (const window of host.windows.all()) {
      if (watched.has(window) || window.desk.closed || window.desk.crashed || !window.desk.visible) continue
      watched.add(window)
      void watch(window)
        .catch(error => console.error('[hanging]', error))
        .finally(() => watched.delete(window))
    }
  }, LOOK_MS).unref()
}
