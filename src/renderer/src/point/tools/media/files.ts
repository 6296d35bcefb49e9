// Picture, video and sound files from this computer.

import { bridge } from '../../../../../bridge'
import { extensionOf } from '../../../lib/fileNames'
import type { Controller } from '../../commands'
import { isTooLarge } from '../../files'

/**
 * Asks the host for files of one kind and turns the answer into `File` objects with a media type.
 * The extension table of each kind serves twice: its keys become the picker's filter, and its
 * values the type given to the file. `fromHost` stands between picker and caller and turns a
 * failure into a message and undefined, so callers need handle only a missing file.
 */
interface FileKind {
  name: string
  types: Record<string, string> // by extension
}

const PHOTO_TYPES = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  webp: 'image/webp',
  bmp: 'image/bmp',
}

/**
 * A photo and a picture differ only in svg, which the album's picker leaves out. The same
 * extension can mean different types: ogg is `video/ogg` under video and `audio/ogg` under audio.
 */
export const FILE_KINDS = {
  photo: { name: 'صور', types: PHOTO_TYPES },
  picture: { name: 'صور', types: { ...PHOTO_TYPES, svg: 'image/svg+xml' } },
  video: {
    name: 'فيديو',
    types: {
      mp4: 'video/mp4',
      m4v: 'video/mp4',
      webm: 'video/webm',
      mov: 'video/quicktime',
      ogv: 'video/ogg',
      ogg: 'video/ogg',
    },
  },
  audio: {
    name: 'مقطع صوتي',
    types: {
      mp3: 'audio/mpeg',
      m4a: 'audio/mp4',
      wav: 'audio/wav',
      ogg: 'audio/ogg',
      opus: 'audio/ogg',
      webm: 'audio/webm',
      flac: 'audio/flac',
      aac: 'audio/aac',
    },
  },
} satisfies Record<string, FileKind>

export function tellOverBudget({ host }: Controller): Promise<void> {
  return host.dialogs.info(
    'الملف كبير',
    'الوسائط في هذا العرض تتجاوز 45 ميغابايت معًا، وهو أقصى ما يُحفظ في حسابك. اختر ملفًا أصغر أو استعمل فيديو عبر الإنترنت.',
  )
}

/** Undefined where the host could not read what was chosen; the user has been told. */
export async function fromHost<T>(controller: Controller, asked?: Promise<T>): Promise<T | undefined> {
  try {
    // Awaited inside the `try`, or a rejection would pass the `catch` by. Without a bridge `asked`
    // is undefined, and so is the answer.
    return await asked
  } catch (error) {
    console.warn('[insert]', error)
    if (isTooLarge(error)) await tellOverBudget(controller)
    else controller.host.toast('تعذّر فتح الملف. ربما نُقل أو حُذف.')
    return undefined
  }
}

const filtersOf = ({ name, types }: FileKind) => [{ name, extensions: Object.keys(types) }]

/**
 * A name ending in mov gets `video/quicktime`; an extension outside the table takes the kind's
 * first type, such as `video/mp4` for video.
 */
const fileOf = ({ types }: FileKind, { name, data }: { name: string; data: Uint8Array }) =>
  new File([data as BlobPart], name, { type: types[extensionOf(name)] ?? Object.values(types)[0] })

export async function pickFile(controller: Controller, kind: FileKind): Promise<File | undefined> {
  const file = await fromHost(controller, bridge?.openDataFile(filtersOf(kind)))
  return file ? fileOf(kind, file) : undefined
}

/**
 * Answers an empty list, not undefined, when nothing was chosen or reading failed, so callers can
 * loop over it directly.
 */
export async function pickFiles(controller: Controller, kind: FileKind): Promise<File[]> {
  const files = await fromHost(controller, bridge?.openFiles(filtersOf(kind)))
  return files?.map(file => fileOf(kind, file)) ?? []
}
