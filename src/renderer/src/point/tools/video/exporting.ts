// An export from the Save dialog to the written file.

import { bridge } from '../../../../../bridge'
import { isolate, tr } from '../../../i18n'
import { lastPart } from '../../../lib/fileWords'
import { holdWindow } from '../../../lib/windowHold'
import type { Controller } from '../../commands'
import { type VideoOptions, videoSeconds, videoSlides } from '../../video/plan'
import { fileBase } from '../file/saving'

/**
 * Carries an export from the choice of a path to the written file, and keeps its progress in a
 * slice of the controller. `running` is set before recording starts, replaced as slides are
 * reached, and cleared at the end whatever happens. The progress dialog reads it, and its `stop`
 * ends the recording, whether by the cancel button or by closing the editor.
 */
interface Running {
  index: number // of the slide that was reached
  total: number
  seconds: number
  stop: AbortController
}

const LEAVING = 'الإغلاق قبل اكتمال الفيديو يوقف صنعه، فلا يُحفظ منه شيء.'

export const exportSlice = ({ host }: Controller) => ({
  running: null as Running | null,
  async mayLeave(): Promise<boolean> {
    // Without a running export there is nothing to lose, so leaving needs no question.
    if (!this.running) return true
    return host.dialogs.confirm('تصدير إلى فيديو', LEAVING, { submit: 'إغلاق على أي حال', danger: true })
  },
  onClose() {
    this.running?.stop.abort()
  },
})

async function writeVideo(controller: Controller, { quality, ...timing }: VideoOptions): Promise<void> {
  const { chooseContainer, recordVideo } = await import('../../video/record')
  // The container comes before the save dialog, because it gives the file's extension and filter.
  const container = await chooseContainer(quality)
  const { name, extension } = container
  const filters = [{ name: tr(name), extensions: [extension] }]
  const path = await bridge?.chooseSavePath(`${fileBase(controller)}.${extension}`, filters)
  // No bridge or no chosen path ends the export before anything is recorded or shown as running.
  if (!bridge || !path) return

  // The deck is taken once here, with the controller's direction written in, and the same payload
  // serves the length and the recording.
  const payload = { deck: { ...controller.deck.toData(), dir: controller.dir }, ...timing }
  const stop = new AbortController()
  const onSlide = (index: number, total: number) => {
    controller.slice(exportSlice).running = { index, total, seconds: videoSeconds(payload), stop }
    controller.redraw()
  }
  // Shows the progress at once, before the recorder reports its first slide.
  onSlide(0, videoSlides(payload.deck).length)
  const release = holdWindow()
  try {
    const bytes = await recordVideo(bridge.video, {
      payload,
      quality,
      container,
      signal: stop.signal,
      onSlide,
    })
    // A recording that gives no bytes leaves without writing a file or showing the toast.
    if (!bytes) return
    await bridge.writeSavedFile(path, bytes)
    controller.host.toast(`${tr('تم الحفظ')}: ${isolate(lastPart(path))}`)
  } finally {
    // Runs on success, cancel and error alike. Otherwise the window would stay held and `running`
    // would block the next export.
    release()
    controller.slice(exportSlice).running = null
    controller.redraw()
  }
}

export async function exportVideo(controller: Controller, options: VideoOptions): Promise<void> {
  if (controller.slice(exportSlice).running) return
  try {
    await writeVideo(controller, options)
  } catch (error) {
    console.error('[export video]', error)
    await controller.host.dialogs.info('تعذّر التصدير', 'لم نتمكن من صنع الفيديو على هذا الجهاز.')
  }
}
