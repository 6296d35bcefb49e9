// The readers that need no page: for a worker, a test, or the page itself.

import type { Results } from '../../office/workbookRows'
import { sanitizeLayout } from '../pageLayout/model'
import { readDocx } from './docx/read'
import { readDodo } from './native'
import type { ParsedDocument } from './records'
import { xlsxDocument } from './workbookTables'

/** By the extension of the file. */
export const READERS = {
  dodo: (data: Uint8Array): ParsedDocument => ({ ...readDodo(data), warnings: [] }),
  docx: (data: Uint8Array) => readDocx(data),
  xlsx: (data: Uint8Array, results?: Results): ParsedDocument => {
    const parsed = xlsxDocument(data, results)
    return { ...parsed, layout: sanitizeLayout(parsed.layout) }
  },
} satisfies Record<string, (data: Uint8Array, results?: Results) => unknown>

export type ReaderName = keyof typeof READERS
export type Read<Name extends ReaderName> = Awaited<ReturnType<(typeof READERS)[Name]>>

/** What a file was refused for, as it travels out of the worker. */
export const faultOf = (error: unknown): string =>
  (error as { reason?: string } | null)?.reason ?? (error instanceof Error ? error.message : String(error))
