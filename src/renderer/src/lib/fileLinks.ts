// File links: what this computer knows of the files that documents were opened from or saved to.

import {
  among,
  byName,
  inOrder,
  listOf,
  NEEDED,
  notEmpty,
  number,
  recordOf,
  text,
  word,
  yes,
} from '../../../common/cleaning'
import { type DocKind, fileKind } from './apps'
import { extensionOf, nameOfPath } from './fileNames'

const BEHIND = ['others', 'here', 'left', 'declined'] as const

/**
 * Which changes a file lacks: only those of others; some made here, about which nobody was asked yet; some that a window left
 * to another one that shows them; or some that its owner chose to keep out of it.
 */
export type Behind = (typeof BEHIND)[number]

/** Of two, what counts for the file. */
export const furtherBehind = (one?: Behind, other?: Behind): Behind | undefined =>
  BEHIND.findLast(behind => behind === one || behind === other)

export interface FileLink {
  id: string // of the document
  /** The file's time when it was last read or written here; 0 when unknown. */
  modified: number
  /** Of its bytes at that time (see `fileSign`). Absent in links of earlier versions. */
  sign?: string
  /** Arabic names of what opening the file left out. It is in no document. */
  leftOut?: readonly string[]
  /** What opening left out was noted, were it nothing. Absent in links of earlier versions, which noted none of it. */
  noted?: boolean
  /** Last written from the document. Absent for a file that came from elsewhere. */
  written?: boolean
  /** Arabic names of what the user was told: the written file cannot keep it. */
  lost?: readonly string[]
  /** The document has changes that the file lacks. */
  behind?: Behind
  /** What of the document was last written, where the file holds one part alone, as a text does of a workbook. */
  part?: string
}

export interface LinkedFile extends FileLink {
  path: string
}

/** By path; the file that was opened or saved last stands last. */
export type FileLinks = Readonly<Record<string, FileLink>>

/** The kinds of files that a document can live in: written anew, they keep it. Others are copies of its text or cells. */
const HOMES: Readonly<Record<DocKind, readonly string[]>> = {
  word: ['docx', 'dodo'],
  sheet: ['xlsx', 'xlsm', 'veltgrid'],
  point: ['pptx', 'ppsx', 'veltslide'],
}

export const keepsDocument = (path: string, kind: DocKind): boolean => HOMES[kind].includes(extensionOf(path))

const TEXTS: readonly string[] = ['txt', 'csv', 'tsv', 'prn']

/** A kind of file that never held more than its letters: neither looks nor anything beside the text. */
export const isPlainText = (path: string): boolean => TEXTS.includes(extensionOf(path))

/** Files of other programs may hold what no document here knows; those of this one never do. */
export const isOfficeFile = (path: string): boolean => /^(?:docx|xls[xm]|pp[ts]x)$/.test(extensionOf(path))

/** A file of this name belongs to documents of another app. */
export const isForeign = (path: string, kind: DocKind): boolean =>
  !keepsDocument(path, kind) && Object.values(HOMES).some(kinds => kinds.includes(extensionOf(path)))

const RICH: readonly string[] = ['odt', 'rtf', 'ods', 'odp']

/** How much of a document such a file takes: nothing, its letters, some of its looks, most of them, or all. */
function fullness(path: string, kind: DocKind): number {
  if (keepsDocument(path, kind)) return 4
  if (isForeign(path, kind) || extensionOf(path) === 'pdf') return 0 // it was only read from there
  if (RICH.includes(extensionOf(path))) return 3
  return isPlainText(path) ? 1 : 2
}

/**
 * Saved in a file that keeps no less than its own one, a document lives there from then on. Any other is a copy, and the
 * document's own file goes on lacking what it lacks.
 */
export const becomesOwn = (path: string, own: string | undefined, kind: DocKind): boolean =>
  !own || fullness(path, kind) >= fullness(own, kind)

/** What a document is called that lives in the file. */
export const titleOfFile = (path: string): string => nameOfPath(path).replace(/\.[^.]*$/, '')

const names = notEmpty(listOf(text))

/** Without the fields that say nothing. */
const cleanLink = inOrder<FileLink>(
  {
    id: text,
    modified: number,
    sign: word,
    leftOut: names,
    lost: names,
    part: word,
    written: yes,
    behind: value => (value === true ? 'others' : among(...BEHIND)(value)), // true in links of earlier versions
    noted: yes,
  },
  { id: NEEDED, modified: 0 },
)

/** Earlier versions noted beside it that the owner chose so. */
const withChoice = (link: unknown) =>
  recordOf(link)?.apart ? { ...recordOf(link), behind: 'declined' } : link

export const cleanLinks = (value: unknown): FileLinks =>
  byName(link => cleanLink(withChoice(link)))(value) ?? {}

/** A document whose own file is taken from it has none: those before it were left when it was saved elsewhere. */
export function withoutLink(links: FileLinks, path: string): FileLinks {
  const id = links[path]?.id
  const isOwn = id !== undefined && fileOf(links, id)?.path === path
  const isLeft = ([other, link]: [string, FileLink]) => other === path || (isOwn && link.id === id)
  return Object.fromEntries(Object.entries(links).filter(entry => !isLeft(entry)))
}

export function withLink(links: FileLinks, path: string, link: FileLink): FileLinks {
  const { [path]: known, ...others } = links
  const left = known && known.id !== link.id ? withoutLink(links, path) : others
  return { ...left, [path]: cleanLink(link)! }
}

/** The document's own file: of those that keep most of it, the last one. */
export function fileOf(links: FileLinks, id: string): LinkedFile | null {
  const kind = fileKind(id)
  let own: LinkedFile | null = null
  for (const [path, link] of Object.entries(links))
    if (link.id === id && becomesOwn(path, own?.path, kind)) own = { path, ...link }
  return own
}
