// New documents for the walk: written into the account as another device would, and shown by loading the page anew.

import type { Locator, Page } from 'playwright-core'
import type * as Y from 'yjs'
import { type DocKind, newFileId } from '../../src/renderer/src/lib/apps'
import type { Program } from '../program'
import { device, sessionOf } from '../wordDocuments'

export const PICTURE =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAAAAAA6fptVAAAACklEQVR4nGNoAAAAggCBd81ytgAAAABJRU5ErkJggg=='

export async function showNew(program: Program, page: Page, kind: DocKind, plant: (ydoc: Y.Doc) => void) {
  const docId = newFileId(kind)
  const other = device(await sessionOf(page), docId, 'Walk')
  await other.synced
  other.ydoc.transact(() => plant(other.ydoc))
  await other.saved()
  other.close()
  await page.locator('button').first().waitFor({ state: 'attached' }) // a screen that comes later notes its own document
  await page.evaluate(([name, id]) => sessionStorage.setItem(name, id), [`quorvel.openDoc.${kind}`, docId])
  await program.reload(page)
}

/** In a narrow window a button may stand in a group that has to be opened first. */
export async function reveal(button: Locator): Promise<void> {
  await button.waitFor({ state: 'attached' })
  await button.evaluate(element => {
    const group = element.closest('.rb-group[data-fit="folded"]:not([data-open])')
    group?.querySelector<HTMLElement>('.rb-fold')?.click()
  })
}

/** Presses the buttons of these English names in turn, the first of them a tab. */
export async function go(page: Page, tab: string, ...buttons: string[]): Promise<void> {
  await page.getByRole('tab', { name: tab, exact: true }).click()
  const panel = page.locator('.rb-panel')
  for (const name of buttons) {
    await reveal(panel.locator(`button[aria-label="${name}"]`).first())
    await panel.getByRole('button', { name, exact: true }).click()
  }
}
