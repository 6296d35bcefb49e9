import { test } from 'vitest'
import { openBuiltPage } from './files/builtPage'
test('x', async () => {
  const page = await openBuiltPage('tests/bench/filesPage.ts')
  try {
    for (let i = 0; i < 5; i++) console.log(JSON.stringify(await page.call('openPhotographs', 100)))
  } finally { await page.close() }
})
