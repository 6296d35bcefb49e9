import { test } from 'vitest'
import { openSourcePage } from '/work/main/tests/drawing/page'
test('x', async () => {
  const s = await openSourcePage()
  s.page.on('response', r => { if (r.status() >= 400) console.log(r.status(), r.url()) })
  s.page.on('requestfailed', r => console.log('failed', r.url(), r.failure()?.errorText))
  s.page.on('console', m => console.log(m.text()))
  try { console.log(await s.call('tests/editor/inputPage.ts','open','<p>a|</p>', true)) } catch (e) { console.log(String(e)) }
  try { console.log(await s.call('tests/editor/inputPage.ts','result')) } catch (e) { console.log(String(e)) }
  await s.close()
})
