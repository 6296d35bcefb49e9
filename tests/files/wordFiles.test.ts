import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { test } from 'vitest'
import { readDocx } from '../../src/renderer/src/editor/formats/docx/read'
import { documentSchema } from '../../src/renderer/src/editor/schema'

const F = '/work/shared/files/docx/'
const norm = (s: string) => s.replace(/[\s\u200e\u200f\ufeff]+/g, '')
const textOf = (n: any): string =>
  n.type === 'noteRef'
    ? ''
    : (n.text ??
      n.attrs?.cached ??
      (n.type === 'contentControl'
        ? n.attrs.value || n.attrs.placeholder
        : (n.content?.map(textOf).join('\n') ?? '')))
test('all', async () => {
  for (const f of readdirSync(F)) {
    const t = performance.now()
    let out = ''
    try {
      const d = await readDocx(new Uint8Array(readFileSync(F + f)))
      documentSchema().nodeFromJSON(d.content).check()
      const text = norm(textOf(d.content))
      const ref = '/tmp/f2/txt/' + f.replace(/docx$/, 'txt')
      if (existsSync(ref)) {
        const lo = norm(readFileSync(ref, 'utf8'))
        let i = 0
        while (i < lo.length && lo[i] === text[i]) i++
        out =
          lo === text
            ? 'same'
            : `DIFF at ${i} of ${lo.length}/${text.length}: LO ${JSON.stringify(lo.slice(Math.max(0, i - 15), i + 40))} US ${JSON.stringify(text.slice(Math.max(0, i - 15), i + 40))}`
      } else out = 'no ref ' + text.length
      out += ' ' + d.warnings.join(',')
    } catch (e) {
      out = 'ERR ' + String(e).slice(0, 300)
    }
    console.log(f, Math.round(performance.now() - t), out)
  }
})
