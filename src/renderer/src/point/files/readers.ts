// The kinds of presentation files that can be read. Only these are offered.

import type { FileFilter } from '../../../../bridge'
import { extensionOf } from '../../lib/fileNames'
import type { Carried } from '../../office'
import type { DeckData } from '../model'
import type { ReadFile } from './pptx/original/record'
import { readDodoSlide, work } from './work'

export interface OpenedDeck {
  deck: DeckData
  carried?: Carried
  warnings: string[] // Arabic names of what was left out
  differing?: string[] // and of what shows here otherwise, but goes back as it came
  asRead?: ReadFile // to be kept beside the file that `carried` holds
  headroom?: ReadonlyMap<string, number> // still to be given to `shrinkToFit`
}

interface Reader {
  name: string
  read: (data: Uint8Array) => Promise<OpenedDeck>
}

export async function readPptx(data: Uint8Array): Promise<OpenedDeck> {
  const { losses, ...opened } = await work('unpackPptx', data)
  return { ...opened, warnings: losses }
}

/** By extension, in the order of the open dialog. */
const READERS: Record<string, Reader> = {
  pptx: { name: 'عرض PowerPoint', read: readPptx },
  ppsx: { name: 'عرض شرائح PowerPoint', read: readPptx },
  veltslide: {
    name: 'عرض Slidmere',
    read: async data => ({ ...(await readDodoSlide(data)), warnings: [] }),
  },
}

export const POINT_OPEN_FORMATS: FileFilter[] = [
  { name: 'كل العروض التقديمية', extensions: Object.keys(READERS) },
  ...Object.entries(READERS).map(([extension, { name }]) => ({ name, extensions: [extension] })),
]

/** Fails with "old" or "unsupported" for a kind without a reader, and with what its reader refuses. */
export async function readPresentationFile(name: string, data: Uint8Array): Promise<OpenedDeck> {
  const extension = extensionOf(name)
  if (!Object.hasOwn(READERS, extension)) throw new Error(extension === 'ppt' ? 'old' : 'unsupported')
  return READERS[extension].read(data)
}
