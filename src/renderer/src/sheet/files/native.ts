// Native workbook files: a ZIP archive that holds the whole workbook as one plain record.

import { carriedEntries, carriedIn, openArchive, readCarriedEntries, writeArchive } from '../../office'
import { bookToData } from '../model/bookData'
import type { Workbook } from '../model/workbook'
import { cleanBook } from './cleanBook'
import { damagedParts } from './damage'
import { FileError, type OpenedBook } from './records'

/**
 * Packs a workbook into an archive of two JSON entries, a manifest and the book itself, followed
 * by the entries that its document carries along, and reads such an archive back. Reading checks
 * the format and version in the manifest before it parses the book, which then has to get through
 * cleanBook.
 */
const FORMAT = 'gridmont'
const VERSION = 1
const APP = 'Gridmont'

const MANIFEST = 'manifest.json'
const WORKBOOK = 'workbook.json'

export function writeDodoGrid(book: Workbook, title: string): Uint8Array {
  const manifest = { format: FORMAT, version: VERSION, title, app: APP }
  return writeArchive([
    { name: MANIFEST, content: JSON.stringify(manifest) },
    { name: WORKBOOK, content: JSON.stringify(bookToData(book)) },
    ...carriedEntries(carriedIn(book.ydoc)),
  ])
}

/** Throws "invalid" or "newer", or the archive's or the JSON reader's own error. */
export function readDodoGrid(bytes: Uint8Array): OpenedBook {
  const archive = openArchive(bytes)
  // A missing entry reads as an empty record, so an archive without a manifest fails at the format
  // check as "invalid" and not in the JSON parser.
  const read = (name: string) => JSON.parse(archive.text(name) ?? '{}')
  const manifest = read(MANIFEST)
  if (manifest?.format !== FORMAT) throw new FileError('invalid')
  if (manifest.version > VERSION) throw new FileError('newer')
  const stored = read(WORKBOOK)
  const book = cleanBook(stored)
  if (!book) throw new FileError('invalid')
  const carried = readCarriedEntries(archive)
  return { book, warnings: [], damaged: damagedParts(stored, book), ...(carried && { carried }) }
}
