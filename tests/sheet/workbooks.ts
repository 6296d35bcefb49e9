// Workbooks for whole-program tests: opened from a file, and worked on with keys, the pointer and `__gridmont`.

import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { writeArchive } from '../../src/renderer/src/office'
import type { BookData } from '../../src/renderer/src/sheet/model/records'
import type { Program } from '../program'

export const poll = <T>(look: () => T | Promise<T>) => expect.poll(look, { timeout: 60_000 })

/** Calls a key of `__gridmont`. */
export const ask = (page: Page, key: string, ...args: unknown[]): Promise<any> =>
  page.evaluate(([key, args]) => globalThis.__gridmont![key](...args), [key, args] as const)

export const shown = (page: Page, ...cells: string[]): Promise<string[]> =>
  page.evaluate(cells => cells.map(cell => globalThis.__gridmont!.shown(cell)), cells)

/** Until the workbook of that name takes keys. */
export const ready = (page: Page, title: string) =>
  page.waitForFunction(
    title => document.title.startsWith(title) && document.activeElement?.classList.contains('grid-input'),
    title,
  )

/** A point of a cell in the window: its middle, or a share of its width and height from its top left corner. */
export async function pointOf(page: Page, cell: string, across = 0.5, down = 0.5): Promise<[number, number]> {
  const box = await ask(page, 'cellBox', cell)
  const pane = (await page.locator('[data-pane="main"]').boundingBox())!
  return [pane.x + box.x + box.w * across, pane.y + box.y + box.h * down]
}

export async function drag(page: Page, from: [number, number], to: [number, number]): Promise<void> {
  await page.mouse.move(...from)
  await page.mouse.down()
  await page.mouse.move(...to, { steps: 4 })
  await page.mouse.up()
}

export function nativeFile(book: BookData, version = 1): Uint8Array {
  return writeArchive([
    { name: 'manifest.json', content: JSON.stringify({ format: 'gridmont', version }) },
    { name: 'workbook.json', content: JSON.stringify(book) },
  ])
}

/** Chooses the file in the open dialog of a workbook's screen. */
export async function chooseFile(program: Program, page: Page, name: string, content: Uint8Array | string) {
  const path = join(program.folder, name)
  writeFileSync(path, content)
  program.answer({ kind: 'open', answer: path })
  await page.keyboard.press('Control+O')
}

export async function openBook(program: Program, page: Page, title: string, book: BookData): Promise<void> {
  await chooseFile(program, page, `${title}.veltgrid`, nativeFile(book))
  await ready(page, title)
}

/** Closes the one notice on screen, and gives its words. */
export async function notice(page: Page): Promise<string> {
  const dialog = page.getByRole('dialog')
  const words = await dialog.innerText()
  await page.keyboard.press('Enter')
  await poll(() => dialog.count()).toBe(0)
  return words
}
