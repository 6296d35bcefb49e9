// Editors look at their page once more, 20 ms after its last change: a test file ends after that.
import { afterAll } from 'vitest'

afterAll(async () => {
  if (globalThis.document) await new Promise(resolve => setTimeout(resolve, 50))
})
