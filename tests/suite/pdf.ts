// The PDF editor's scene for the walk through every control.

import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { PDFDocument } from '@cantoo/pdf-lib'
import type { App } from './walker'

export const PDF: App = {
  kind: 'pdf',
  hooks: () => {
    // Looked up at each call, as the button may have been drawn anew.
    const undo = () => document.querySelector<HTMLButtonElement>('.pdf-tools [aria-label="Undo"]')
    return {
      // Tells two states apart, by whether a step is left to undo.
      content: () => (undo()?.disabled ? 'as opened' : 'changed'),
      selection: () => document.querySelector('.pdf-chosen')?.textContent ?? '',
      undo: () => undo()?.click(),
    }
  },
  async open(program, page) {
    const file = await PDFDocument.create()
    // The scene works on the second page, which so has a neighbour on either side.
    for (const word of ['First', 'Second', 'Third'])
      file.addPage([500, 400]).drawText(word, { x: 50, y: 300 })
    const path = join(program.folder, 'walk.pdf')
    writeFileSync(path, await file.save())
    // A PDF left open by an earlier scene has to be closed first. Leaving may bring a question or
    // lead straight to the tiles, so whichever comes first is awaited.
    if (await page.locator('.pdf-screen').count()) {
      await page.locator('.title-bar > button').first().dispatchEvent('click')
      const [leave, home] = [page.locator('.modal .danger'), page.locator('.pdf-tile')]
      await leave.or(home).first().waitFor()
      if (await leave.count()) await leave.click()
      await home.first().waitFor()
    }
    await program.reload(page)
    // Has to be set before the press on the tile that asks for a file.
    program.answer({ kind: 'open', answer: path })
    await page.locator('.pdf-tile').first().click()
    await page.getByLabel('Edit: First').waitFor()
  },
  scenes: [
    {
      name: 'the second page',
      async select(page) {
        // A page is chosen only when no work is under way.
        await page.locator('.pdf-working').waitFor({ state: 'detached' })
        await page.locator('.pdf-thumb').nth(1).dispatchEvent('click')
      },
      tabs: [],
      bars: { Tools: '.pdf-tools', Pages: '.pdf-page-bar' },
    },
  ],
}
