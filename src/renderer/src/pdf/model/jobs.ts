// The work on a PDF's objects, by name: what a worker does for the page.

import { readActualTexts } from './actualText'
import { openDocument, pagesOf } from './document'
import type { PdfEdit } from './edits'
import {
  deletePages,
  extractPages,
  insertBlankPage,
  insertFiles,
  mergeFiles,
  type PictureBytes,
  picturesToPdf,
  reorderPages,
  rotatePages,
} from './pages'
import { type SaveHelp, savePdf } from './save'
import { isSigned } from './signed'
import { unseenTicks } from './ticks'

export interface Examined {
  pages: number // that can be rewritten; 0 for files that are only read
  isSigned: boolean // by a certificate
  isEncrypted: boolean
}

export interface JobHelp extends SaveHelp {
  /** Fails with "bad_image" for what is no picture. */
  embeddable: (picture: Blob) => Promise<PictureBytes>
}

const read = async (blob: Blob) => new Uint8Array(await blob.arrayBuffer())

/**
 * Hands out one item at a time: the next blob is not read before the consumer asks for it, so a
 * long list need not be in memory at once. A failure of `one` surfaces at that item and ends the
 * list.
 */
async function* readAll<From, To>(
  list: readonly From[],
  one: (item: From) => Promise<To>,
): AsyncGenerator<To> {
  for (const item of list) yield await one(item)
}

/**
 * Each job takes the help first, even where it goes unused, because `JobInput` strips exactly that
 * parameter. The rest, such as [data, pages, turn] for `rotatePages`, is what a caller passes.
 */
export const JOBS = {
  // Answers even for a file that can't be opened: whatever fails while reading, opening or looking
  // for signatures ends in the catch, and `pages` is 0 then.
  examine: async (_help: JobHelp, data: Blob): Promise<Examined> => {
    try {
      const doc = await openDocument(await read(data))
      return { pages: pagesOf(doc).length, isSigned: isSigned(doc), isEncrypted: false }
    } catch (error) {
      console.info('[pdf] read only:', error)
      // The kind of failure is known from its message alone: one that contains "encrypted", in
      // upper or lower case, sets the flag. `isSigned: false` is no finding here, since the check
      // may not have run.
      return { pages: 0, isSigned: false, isEncrypted: /encrypted/i.test(String(error)) }
    }
  },
  actualTexts: async (_help: JobHelp, data: Blob, first: number, count: number) =>
    readActualTexts(await openDocument(await read(data)), first, count),
  unseenTicks: async (_help: JobHelp, data: Blob) => unseenTicks(await openDocument(await read(data))),
  save: async (help: JobHelp, data: Blob, edits: readonly PdfEdit[]) =>
    savePdf(await read(data), edits, help),
  rotatePages: async (_help: JobHelp, data: Blob, pages: readonly number[], turn: number) => ({
    bytes: await rotatePages(await read(data), pages, turn),
  }),
  deletePages: async (_help: JobHelp, data: Blob, pages: readonly number[]) =>
    deletePages(await read(data), pages),
  reorderPages: async (_help: JobHelp, data: Blob, order: readonly number[]) =>
    reorderPages(await read(data), order),
  // `data` is read in full first; the files follow one by one as `insertFiles` asks for them.
  insertFiles: async (help: JobHelp, data: Blob, at: number, files: readonly Blob[]) =>
    insertFiles(await read(data), at, readAll(files, read), help),
  insertBlankPage: async (_help: JobHelp, data: Blob, at: number) => insertBlankPage(await read(data), at),
  extractPages: async (_help: JobHelp, data: Blob, pages: readonly number[]) => ({
    bytes: await extractPages(await read(data), pages),
  }),
  mergeFiles: async (help: JobHelp, files: readonly Blob[]) => mergeFiles(readAll(files, read), help),
  // A picture that `embeddable` refuses throws at its turn, and those after it are not read.
  picturesToPdf: async (help: JobHelp, pictures: readonly Blob[]) => ({
    bytes: await picturesToPdf(readAll(pictures, help.embeddable)),
  }),
}

export type Jobs = typeof JOBS
export type JobName = keyof Jobs
/** A job's own input, without the help. */
export type JobInput<Name extends JobName> =
  Parameters<Jobs[Name]> extends [JobHelp, ...infer Rest] ? Rest : never
export type JobResult<Name extends JobName> = Awaited<ReturnType<Jobs[Name]>>
