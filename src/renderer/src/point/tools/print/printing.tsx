// Running a print. Its pages exist only while it lasts, beside the screen, and no later edit reaches them.

import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { whileMakingPages } from '../../../lib/printing'
import type { Controller, Slice } from '../../commands'
import { defaultJob, type PrintJob } from '../../print'
import { PrintPages } from './PrintPages'
import { deckFontsReady, pagesReady } from './readiness'

export interface Printing {
  /** Calls `output` while the job's pages stand ready. One job waits for another: the window has one set of pages. */
  run(job: PrintJob, output: () => Promise<unknown>): Promise<void>
}

function openPages(controller: Controller) {
  const element = document.body.appendChild(document.createElement('div'))
  Object.assign(element, { className: 'point-print', ariaHidden: 'true', translate: false })
  let failure: unknown
  const root = createRoot(element, { onUncaughtError: error => (failure = error) })
  return {
    element,
    draw(job: PrintJob) {
      flushSync(() => root.render(<PrintPages controller={controller} job={job} />))
      if (failure) throw failure
    },
    close() {
      root.unmount()
      element.remove()
    },
  }
}

export const printSlice: Slice<Printing> = controller => {
  let pages: ReturnType<typeof openPages> | undefined
  let last: Promise<unknown> = Promise.resolve()
  const listening = new AbortController()
  const { signal } = listening

  const close = () => {
    pages?.close()
    pages = undefined
  }

  async function prepare(job: PrintJob): Promise<void> {
    await deckFontsReady(controller)
    pages ??= openPages(controller)
    pages.draw(job)
    await pagesReady(pages.element)
    // These are measured as they are drawn, and that may have been in a stand-in for their font.
    if (job.layout === 'outline' || job.layout === 'notes') pages.draw(job)
  }

  async function print(job: PrintJob, output: () => Promise<unknown>): Promise<void> {
    try {
      await prepare(job)
      signal.throwIfAborted() // the window shows something else by now
      await output()
    } finally {
      close()
    }
  }

  /** The browser may print the window by itself too, and cannot be made to wait. */
  function printUnasked(): void {
    if (pages) return
    window.addEventListener('afterprint', close, { once: true, signal })
    pages = openPages(controller)
    pages.draw(defaultJob(controller.deck.handout))
  }
  window.addEventListener('beforeprint', printUnasked, { signal })

  return {
    run(job, output) {
      const done = last.then(() => whileMakingPages(() => print(job, output)))
      last = done.catch(() => undefined) // its own caller hears of it
      return done
    },
    beforeLeaving: async () => void (await last),
    onClose: () => listening.abort(),
  }
}
