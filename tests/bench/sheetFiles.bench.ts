// Saving a large workbook: how long it takes, and how long the page stands still meanwhile.

import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { workbookFile } from '../../src/renderer/src/sheet/testing/reference/libreOffice'
import { runSync } from '../outside'
import { type Program, startProgram } from '../program'
import { largeSheet } from './largeWorkbook'
import type { Figure } from './word.bench'

const WANTED = { xlsx: 2, ods: 3 } // seconds

/** Seconds that LibreOffice takes to start, open the file and save it in a format. */
function libreOfficeTimes(folder: string, path: string): (kind: string) => number {
  // A profile of its own inside the program's folder keeps the run apart from the user's settings
  // and from a LibreOffice that is already open.
  const profile = `-env:UserInstallation=file://${folder}/profile`
  const convert = (kind: string) => {
    // The conversion runs synchronously, so the time covers the start of the process, the opening
    // and the writing.
    const start = performance.now()
    runSync('soffice', [profile, '--headless', '--convert-to', kind, '--outdir', `${folder}/out`, path], {
      stdio: 'ignore',
    })
    return (performance.now() - start) / 1000
  }
  convert('csv') // makes the profile
  return convert
}

async function save(
  program: Program,
  page: Page,
  name: string,
): Promise<{ seconds: number; stillest: number }> {
  // The answer must be in place before F12 asks where to save.
  program.answer({ kind: 'save', answer: join(program.folder, name) })
  // Awaited before the key is pressed, which may otherwise reach the page first.
  const watching = await page.evaluateHandle(name => {
    // `stillest` is the longest gap between two ticks of the timer below, counted from here on and
    // not from the key.
    let [start, last, stillest] = [0, performance.now(), 0]
    // Capturing on the window comes before the page's own handlers, so the clock starts ahead of
    // the work that the key sets off.
    addEventListener('keydown', () => (start = performance.now()), { capture: true, once: true })
    const saved = new Promise<{ seconds: number; stillest: number }>(resolve => {
      // A busy page can't run its timers. If it is held up for 300 ms, the next tick comes that
      // much late and the gap shows it; an idle page gives gaps of about 10 ms.
      const timer = setInterval(() => {
        const now = performance.now()
        stillest = Math.max(stillest, now - last)
        last = now
        // The toast has to name this very file, so one left from saved.xlsx can't end the wait for
        // saved.ods.
        if (!document.querySelector('.toast')?.textContent?.includes(name)) return
        clearInterval(timer)
        resolve({ seconds: (now - start) / 1000, stillest })
      }, 10)
    })
    // The promise is wrapped in an object because evaluateHandle waits for a bare one, and then
    // F12 would never be pressed.
    return { saved }
  }, name)
  await page.keyboard.press('F12')
  return watching.evaluate(({ saved }) => saved)
}

export async function run(): Promise<Figure[]> {
  const program = await startProgram({ args: ['--app=sheet'] })
  const path = join(program.folder, 'large.xlsx')
  try {
    const page = await program.window('sheet')
    const opened = (title: string) =>
      page.waitForFunction(
        title => document.title.startsWith(title) && document.activeElement?.matches('.grid-input'),
        title,
      )
    await page.getByText('مصنف فارغ').click()
    await opened('مصنف')
    writeFileSync(path, workbookFile(largeSheet(), 'single'))
    program.answer({ kind: 'open', answer: path })
    await page.keyboard.press('Control+O')
    await opened('large')
    await page.locator('.save-state[data-state="saved"]').waitFor()
    const theirs = libreOfficeTimes(program.folder, path)
    const figures: Figure[] = []
    for (const [kind, wanted] of Object.entries(WANTED)) {
      const { seconds, stillest } = await save(program, page, `saved.${kind}`)
      // LibreOffice converts only after the program's own save has ended, so the two don't compete
      // for the processor.
      const name = `200,000 cells with 20,000 formulas saved as ${kind} (LibreOffice, with its start and opening: ${theirs(kind).toFixed(1)} s)`
      figures.push(
        { name, value: seconds, unit: 's', wanted: `under ${wanted}` },
        {
          name: 'the longest that the page stands still meanwhile',
          value: stillest,
          unit: 'ms',
          wanted: 'under 500',
        },
      )
    }
    return figures
  } finally {
    await program.stop()
  }
}
