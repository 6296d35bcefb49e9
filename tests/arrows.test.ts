// The check of the arrows, on a small house of its own.
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { run } from './outside'

/** The faults in a house whose files each import one thing. */
async function faultsOf(imports: Record<string, string>): Promise<string> {
  // The folder is new on each call, so the cases of the table below cannot see each other's files.
  const root = mkdtempSync(join(tmpdir(), 'arrows-'))
  mkdirSync(join(root, 'server/src'), { recursive: true })
  for (const [file, name] of Object.entries(imports)) {
    const path = join(root, 'src/renderer/src', file)
    mkdirSync(dirname(path), { recursive: true })
    // The whole file is this one import, and its name is read from the file's own folder:
    // '../../pins' in editor/tools/pins/a.ts points to editor/pins.
    writeFileSync(path, `import type { A } from '${name}'`)
  }
  const checking = run('node', ['scripts/arrows.mjs'], { env: { ...process.env, ARROWS_ROOT: root } })
  // A run that succeeds gives the empty text, whatever it printed, and one that fails gives what
  // it wrote to stderr. That is why the pattern /^$/ stands for a house without faults.
  return checking.then(
    () => '',
    error => error.stderr,
  )
}

test.each([
  ['lets a tool use a feature', { 'editor/tools/pins/a.ts': '../../pins' }, /^$/],
  ['lets a test use a higher floor', { 'editor/schema/a.test.ts': '../live' }, /^$/],
  ['refuses another app', { 'point/model/a.ts': '../../editor/schema' }, /may not use/],
  ['refuses a higher floor', { 'editor/pins/a.ts': '../actions' }, /stands above/],
  ['refuses React in files', { 'sheet/files/a.ts': 'react' }, /plain code/],
  ['refuses controls in a feature', { 'point/text/a.ts': '../../ui' }, /plain code/],
  ['refuses a circle', { 'sheet/tools/a/a.ts': '../b/b', 'sheet/tools/b/b.ts': '../a' }, /a circle/],
])('the check %s', async (_name, imports, faults) => {
  // The message is matched too, so a house refused for another reason than the expected one fails
  // the test.
  expect(await faultsOf(imports)).toMatch(faults)
})
