// Presentations for whole-program tests: written into an account as another device would, and read from a window.
import type { Page } from 'playwright-core'
import { newFileId } from '../../src/renderer/src/lib/apps'
import { type DeckData, plantDeck } from '../../src/renderer/src/point/model'
import type {} from '../../src/renderer/src/point/tools/automation'
import { device, recentRow, sessionOf } from '../wordDocuments'

export async function addDeck(page: Page, title: string, deck: DeckData): Promise<string> {
  const docId = newFileId('point')
  const other = device(await sessionOf(page), docId, title)
  await other.synced
  plantDeck(other.ydoc, deck)
  await other.saved()
  other.close()
  return docId
}

export async function openDeck(page: Page, title: string): Promise<void> {
  await recentRow(page, title).click()
  await page.locator('.editing-stage').waitFor()
}

/** Keeps what was changed, in either language. */
export async function leaveDeck(page: Page): Promise<void> {
  await page.locator('.title-bar > button').first().click()
  const save = page.locator('.modal button[type="submit"]')
  const start = page.locator('.start')
  await save.or(start).first().waitFor()
  if (await save.count()) await save.click()
  await start.waitFor()
}

export const deckOf = (page: Page): Promise<DeckData> => page.evaluate(() => __slidmere!.deck())

export const command = (page: Page, name: string, ...args: unknown[]) =>
  page.evaluate(([name, args]) => __slidmere!.cmd(name, ...args), [name, args] as const)

/** Where a point of the stage lies in the window. */
export async function onStage(page: Page, x: number, y: number): Promise<[number, number]> {
  const box = (await page.locator('.editing-stage').boundingBox())!
  const scale = box.height / 720
  return [box.x + x * scale, box.y + y * scale]
}

/** Opens the text box at a place of the slide, and waits until it takes keys. */
export async function openTextAt(page: Page, x: number, y: number): Promise<void> {
  await page.mouse.dblclick(...(await onStage(page, x, y)))
  await page.locator('.ProseMirror-focused').waitFor()
}
