// Memory: whether the page can bear one more large step. A page that runs out of memory is ended without warning.
//
// Yjs keeps a small entry for every cell that was ever written, also once its content is freed; only steps that move
// cells sweep them away (see `renewal.ts`). So the entries are counted: the browser's own figure of the memory in use
// includes garbage, and would not say whether the stored document can still be opened.

import * as Y from 'yjs'

export const OUT_OF_MEMORY =
  'لا تكفي الذاكرة لهذه الخطوة في مصنف بهذا الحجم، فلم تُنفَّذ. قد يفيد نسخ البيانات إلى مصنف جديد.'

export const ROWS_THAT_FIT = 'البيانات أكثر مما يتسع له مصنف يمكن فرزه وحفظه. يتسع المصنف لأول {0} صف منها.'

/** Thrown in place of a step, before anything of it is written. */
export class OutOfMemory extends Error {
  /** Of rows that come in from outside: how many of them would go. */
  constructor(readonly rows?: number) {
    super('the memory cannot suffice for this step')
  }
}

/** Measured in the browser, with a margin. */
const BYTES = {
  /** Each write of a cell. */
  entry: 130,
  /** Beyond that, a write whose record stands, or is kept for undo. */
  record: 70,
  /** Beyond that, a cell that stands: its place in the sheet, and what the formulas and the grid keep of it. */
  cell: 80,
  /** Beyond that, a cell while it is being written: the lists of the step, and its update. */
  write: 100,
}

/** In GB, as the browser tells it. */
const { deviceMemory = 16 } = (globalThis.navigator ?? {}) as { deviceMemory?: number }

/**
 * How many cells a workbook takes in: what opens can then be sorted and saved as well. Page and host together take 1.4 GB for
 * a million, so a small computer takes fewer.
 */
export const MOST_CELLS = deviceMemory < 16 ? 1_600_000 : 2_500_000

/** Steps up to this many cells are always taken: typing goes on whatever the size. */
export const SMALL_STEP = 20_000

/**
 * What can still be opened again: loading takes far more memory than holding. The document server needs 230 bytes
 * for each entry, in a thread of 4 GB.
 */
export const MOST_ENTRIES = 12_200_000

/** The rest is for the screen, for saving, and for the collector to work in. */
const SHARE = 0.7
const USUAL_HEAP = 4 * 2 ** 30

/** The bytes that a workbook may take on this computer. */
export function memoryLimit(): number {
  const { memory } = performance as { memory?: { jsHeapSizeLimit: number } }
  return SHARE * Math.min(USUAL_HEAP, memory?.jsHeapSizeLimit ?? USUAL_HEAP)
}

/** How many writes the document remembers, replaced ones included. */
export function entriesOf(doc: Y.Doc): number {
  let count = 0
  for (const structs of doc.store.clients.values()) count += structs.length
  return count
}

function recordsIn(doc: Y.Doc): number {
  let count = 0
  for (const structs of doc.store.clients.values())
    for (const struct of structs) if ((struct as Y.Item).content instanceof Y.ContentAny) count++
  return count
}

/** What a document of so many cells takes at most while some of them are written, `times` over. */
export function bytesNeeded(
  doc: Y.Doc,
  cells: number,
  written: number,
  times: number,
  records = recordsIn(doc),
): number {
  return (
    (entriesOf(doc) + written * times) * BYTES.entry +
    (records + written * times) * BYTES.record +
    Math.max(cells, written) * BYTES.cell +
    written * BYTES.write
  )
}
