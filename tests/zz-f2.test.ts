import { writeFileSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'vitest'
import { startProgram } from './program'
test('probe', async () => {
  const program = await startProgram()
  try {
    const page = await program.window()
    page.on('console', m => console.log('PAGE', m.text().slice(0,300)))
    let i = 0
    for (const path of ['/work/shared/files/docx/stress010.docx', '/work/shared/files/docx/VariousPictures.docx', '/work/shared/files/docx/IllustrativeCases.docx','/work/shared/files/docx/stress004.docx']) {
      program.answer({ kind: 'open', answer: path })
      await page.getByRole('navigation').getByRole('button', { name: 'فتح', exact: true }).click()
      const t = Date.now()
      await page.getByRole('button', { name: 'استعراض', exact: true }).click()
      await page.locator('.doc-content').first().waitFor({timeout: 15000}).catch(async () => { await page.screenshot({ path: '/tmp/f2/fail.png', timeout: 5000 }).catch(() => console.log('dead')) })
      console.log(path, Date.now() - t)
      await page.waitForTimeout(1500)
      const ok = page.getByRole('dialog').getByRole('button', { name: 'حسنًا' })
      if (await ok.count()) { console.log(await page.getByRole('dialog').innerText()); await ok.click() }
      await page.screenshot({ path: `/tmp/f2/s${i++}.png` })
      await page.getByRole('button', { name: 'الرجوع إلى المستندات', exact: true }).click()
      await page.waitForTimeout(500)
      const no = page.getByRole('button', { name: 'عدم الحفظ', exact: true })
      if (await no.count()) await no.click()
    }
  } finally { await program.stop() }
})
