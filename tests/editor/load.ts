// Loading a module into the source page for the first time.
import type { SourcePage } from '../drawing/page'

/** The page server may meet new packages on the way and bundle them anew; the page must then start again. */
export async function loadModule({ page }: SourcePage, module: string): Promise<void> {
  for (let attempt = 1; ; attempt++) {
    try {
      await page.evaluate(`import('/${module}').then(() => true)`)
      return
    } catch (error) {
      if (attempt === 5) throw error
      await page.waitForTimeout(500)
      await page.reload()
    }
  }
}
