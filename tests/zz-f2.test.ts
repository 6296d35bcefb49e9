/*
 * Times how long readDocx takes on archives whose document.xml holds about 100 million characters
 * of empty or one-letter paragraphs.
 */
import { test } from 'vitest'
import { writeArchive } from '../src/renderer/src/office'
import { readDocx } from '../src/renderer/src/editor/formats/docx/read'
test('x', async () => {
  for (const inner of ['<w:p/>', '<w:p><w:r><w:t>a</w:t></w:r></w:p>']) {
    const body = inner.repeat(Math.floor(100_000_000 / inner.length))
    const file = writeArchive([{ name: 'word/document.xml', content: `<w:document><w:body>${body}</w:body></w:document>` }])
    const t = performance.now()
    // A rejected read is logged as its error text, so the second size still runs.
    console.log(file.length, await readDocx(file).then(d => d.content.content.length, String), performance.now() - t, process.memoryUsage().heapUsed / 1e6)
  }
}, 120000)
