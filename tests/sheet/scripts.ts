// Driving the script editor.

import type { Page } from 'playwright-core'

/** Runs what the open editor holds, or a `main` of that body, and gives the status line. */
export async function runInEditor(page: Page, body?: string): Promise<string> {
  const code = page.locator('.script-code textarea')
  if (body) await code.fill(`function main(workbook) {\n${body}\n}`)
  // The key empties the output before it is answered.
  await code.press('Control+Enter')
  return page.locator('.script-status').innerText({ timeout: 120_000 })
}
