import { createRequire } from 'node:module'
import { expect, test } from 'vitest'

// Before a new version stands here, compare what this folder replaces with what has become of it there.
test.each([
  ['yjs', '13.6.33'],
  ['lib0', '0.2.120'],
])('%s is the version that the changes to it were written for', (name, version) => {
  expect(createRequire(import.meta.url)(`${name}/package.json`).version).toBe(version)
})
