// What the queries of a screen read with, and how they write.

import { bridge } from '../../../../../bridge'
import type { SheetController } from '../../commands'
import type { QueryContext, SourceHost } from '../../queries'
import { inWorker } from '../files'

/**
 * Connects the query code to its surroundings: reads go to the bridge or a worker, and writes go
 * through the controller's `applyLarge`. With no bridge, a read gives null.
 */
export const SOURCE_HOST: SourceHost = {
  fetchText: async address => (await bridge?.fetchText(address)) ?? null,
  readDataFile: async path => (await bridge?.readDataFile(path)) ?? null,
  async readWorkbook(bytes) {
    const { book, cells = [] } = await inWorker('xlsxValues')(bytes)
    // Cells arrive as JSON text paired with a sheet index, and are merged into that sheet.
    for (const [sheet, json] of cells) Object.assign(book.sheets[sheet].cells!, JSON.parse(json))
    return book
  },
}

export function contextOf(ctl: SheetController): QueryContext {
  const { book, calc } = ctl
  return { book, calc, host: SOURCE_HOST, step: (size, change) => ctl.applyLarge('cells', size, change) }
}

/**
 * Anything can be thrown in JavaScript, so a value that is no Error is shown as text.
 */
export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error))
