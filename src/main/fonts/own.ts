// The fonts that come with the program, face by face, for files that take them along.
import { existsSync } from 'node:fs'
import type { DownloadedFont, FontFace } from '../../bridge'
import { fontFile, fontFolder } from '../../common/fontFiles'
import { resource } from '../resources'

const FAMILIES = [
  'Amiri',
  'Aref Ruqaa',
  'Arimo',
  'Caladea',
  'Carlito',
  'Caveat',
  'Cousine',
  'Dancing Script',
  'DejaVu Sans',
  'Gelasio',
  'Markazi Text',
  'Noto Naskh Arabic',
  'Scheherazade New',
  'Tinos',
  'Vazirmatn',
  'Yellowtail',
]

/** By what their files are called. */
const FACES: Record<string, FontFace> = {
  Regular: { weight: 400, style: 'normal' },
  Bold: { weight: 700, style: 'normal' },
  Italic: { weight: 400, style: 'italic' },
  BoldItalic: { weight: 700, style: 'italic' },
}

interface OwnFonts {
  families: readonly DownloadedFont[]
  /** By the names that downloaded ones have. */
  files: ReadonlyMap<string, string>
}

function findOwnFonts(): OwnFonts {
  const files = new Map<string, string>()
  const families = FAMILIES.map(family => {
    const faces = Object.entries(FACES).flatMap(([name, face]) => {
      const file = resource(`fonts/${family.replaceAll(' ', '')}-${name}.ttf`)
      if (!existsSync(file)) return []
      files.set(`${fontFolder(family)}/${fontFile(face)}`, file)
      return [face]
    })
    return { family, faces }
  })
  return { families, files }
}

let found: OwnFonts | undefined

export function ownFonts(): OwnFonts {
  found ??= findOwnFonts()
  return found
}
