// The worker that reads the first words of a document from this computer's copy, whatever app it belongs to.

import '../../lib/yjs'
import { rtop } from 'lib0/indexeddb'
import * as Y from 'yjs'
import type { DocKind } from '../../../../common/apps'
import { isRecord } from '../../../../common/cleaning'
import type { RichText } from '../../point/model/records'
import { plainText } from '../../point/model/richText'

export interface FirstWordsJob {
  database: string
  kind: DocKind
}

const MOST_LETTERS = 200
/**
 * One budget for all sheets of a document. Cells without text count too, so a sheet full of
 * numbers cannot keep the worker walking to its end.
 */
const MOST_CELLS = 2000

interface Piece {
  insert: unknown
  attributes?: Record<string, unknown>
}

/** Without what is struck out. */
function* wordText(ydoc: Y.Doc): Iterable<string> {
  function* walk(node: unknown): Iterable<string> {
    // An XML element is a fragment too in Yjs, so the second branch goes down through nested
    // blocks. An embed inside a text becomes one space, which keeps the words around it apart.
    if (node instanceof Y.XmlText)
      yield node
        .toDelta()
        .filter(({ attributes }: Piece) => !attributes?.deletion)
        .map(({ insert }: Piece) => (typeof insert === 'string' ? insert : ' '))
        .join('')
    else if (node instanceof Y.XmlFragment)
      for (let child = node.firstChild; child; child = child.nextSibling as typeof child) yield* walk(child)
  }
  yield* walk(ydoc.getXmlFragment('default'))
}

function* sheetText(ydoc: Y.Doc): Iterable<string> {
  let left = MOST_CELLS
  for (const id of ydoc.getArray<string>('sheetOrder')) {
    const sheet = ydoc.getMap('sheets').get(id)
    const cells = sheet instanceof Y.Map ? sheet.get('cells') : null
    if (!(cells instanceof Y.Map)) continue
    for (const [, cell] of cells.entries()) {
      if (isRecord(cell) && typeof cell.v === 'string') yield cell.v
      // Counted after the yield: starting from 2000, the 2001st cell is still read, brings this to
      // -1 and ends the walk through the remaining sheets as well.
      if (--left < 0) return
    }
  }
}

function* pointText(ydoc: Y.Doc): Iterable<string> {
  for (const id of ydoc.getArray<string>('slideOrder')) {
    const slide = ydoc.getMap('slides').get(id)
    const elements = slide instanceof Y.Map ? slide.get('els') : null
    if (!(elements instanceof Y.Map)) continue
    for (const [, element] of elements.entries())
      if (isRecord(element) && isRecord(element.text)) yield plainText(element.text as unknown as RichText)
  }
}

const TEXTS = { word: wordText, sheet: sheetText, point: pointText }

function firstWords(ydoc: Y.Doc, kind: DocKind): string {
  let words = ''
  for (const text of TEXTS[kind](ydoc)) {
    // Runs of white space shrink to one space: 'a' followed by ' b\n c' gives 'a b c'. Folding
    // before the length is measured keeps blank lines from using up the letters.
    words = `${words} ${text}`.replace(/\s+/g, ' ').trimStart()
    if (words.length >= MOST_LETTERS) break
  }
  return words.slice(0, MOST_LETTERS).trim()
}

/** Answers null where this computer has no copy. */
self.onmessage = async ({ data: { database, kind } }: MessageEvent<FirstWordsJob>) => {
  let db: IDBDatabase | undefined
  const ydoc = new Y.Doc()
  try {
    const request = indexedDB.open(database)
    // The abort makes the open request fail, so rtop rejects and the catch below answers null.
    request.onupgradeneeded = () => request.transaction?.abort() // it is not made here
    db = (await rtop(request)) as IDBDatabase
    const updates: Uint8Array[] = await rtop(db.transaction('updates').objectStore('updates').getAll())
    ydoc.transact(() => {
      for (const update of updates) Y.applyUpdate(ydoc, update)
    })
    self.postMessage(firstWords(ydoc, kind))
  } catch {
    // Any other failure on the way ends here too. The asking side skips the document on null and
    // notes nothing, so a later run asks again.
    self.postMessage(null)
  } finally {
    db?.close()
    ydoc.destroy()
  }
}
