// What the measurements of files do inside the page: a long document and a heavy one, written, opened and written again.
import { parseDocument, renderFile, type SaveInput } from '../../src/renderer/src/editor/formats'
import { mark, node, p, text } from '../../src/renderer/src/editor/formats/testing/everything'
import { DEFAULT_LAYOUT } from '../../src/renderer/src/editor/pageLayout/model'
import type { DocumentJson, NodeJson } from '../../src/renderer/src/editor/schema'
import { dataUrl, toBase64 } from '../../src/renderer/src/office'

const WORDS =
  'كان يا ما كان في قديم الزمان رجل حكيم يعيش في قرية صغيرة قرب النهر وكان الناس يأتون إليه من كل مكان '
const NAME = 'long.docx'

const saved = (doc: DocumentJson): SaveInput => ({
  doc,
  layout: DEFAULT_LAYOUT,
  title: 'طويل',
  toc: [],
  comments: [],
})

async function written(content: NodeJson[]): Promise<Uint8Array> {
  const bytes = await renderFile(NAME, saved({ type: 'doc', content }))
  if (!(bytes instanceof Uint8Array)) throw new Error('nothing was written')
  return bytes
}

function block(i: number): NodeJson[] {
  const note = JSON.stringify({ type: 'doc', content: [p(`نص الحاشية ${i}`)] })
  const notes =
    i % 10 === 0 ? [node('noteRef', { id: `n${i}`, kind: 'footnote', content: note, cached: '1' })] : []
  const cells = (row: number) => [0, 1, 2, 3, 4].map(cell => node('tableCell', {}, p(`خلية ${row} ${cell}`)))
  const rows = Array.from({ length: 12 }, (_, row) => node('tableRow', {}, ...cells(row)))
  return [
    ...(i % 30 === 0
      ? [node('heading', { level: 1 + ((i / 30) % 3), dir: 'auto' }, text(`الفصل ${i}`))]
      : []),
    ...(i % 100 === 50 ? [node('table', {}, ...rows)] : []),
    p(WORDS.repeat(2), text('bold words here', mark('bold')), WORDS, ...notes),
  ]
}

let long: Uint8Array

/** Some 300 pages with tables and notes, as Base64. */
export async function makeLong(): Promise<string> {
  long = await written(Array.from({ length: 2800 }, (_, i) => block(i)).flat())
  return toBase64(long)
}

/** Seconds to open the long file and to save it again. */
export async function openAndSave(): Promise<number> {
  const start = performance.now()
  const { content } = await parseDocument(NAME, long)
  await written(content.content)
  return (performance.now() - start) / 1000
}

/** Opens a document with so many MB of photographs; `stall` is the longest time for which the page stood still. */
export async function openPhotographs(megabytes: number): Promise<{ seconds: number; stall: number }> {
  const size = 4 * 2 ** 20
  const canvas = new OffscreenCanvas(3000, 2000)
  canvas.getContext('2d')?.fillRect(0, 0, 1500, 2000)
  const picture = new Uint8Array(await (await canvas.convertToBlob({ type: 'image/jpeg' })).arrayBuffer())
  const photographs = Array.from({ length: Math.ceil((megabytes * 2 ** 20) / size) }, () => {
    // What follows a picture's end is no part of it, but it weighs as much as a camera's grain.
    const bytes = new Uint8Array(size)
    for (let at = 0; at < size; at += 65536) crypto.getRandomValues(bytes.subarray(at, at + 65536))
    bytes.set(picture)
    return p(node('image', { src: dataUrl('image/jpeg', bytes), width: 600, height: 400 }))
  })
  const data = await written(photographs)

  let last = performance.now()
  const start = last
  let stall = 0
  const watch = setInterval(() => {
    stall = Math.max(stall, performance.now() - last)
    last = performance.now()
  }, 10)
  await parseDocument('photographs.docx', data)
  stall = Math.max(stall, performance.now() - last)
  clearInterval(watch)
  return { seconds: (performance.now() - start) / 1000, stall }
}
