// The families of this computer by the names that PDFs give them.

import { availableFonts, isOnlyDownloaded } from '../../fonts'
import { embeddedFamily } from '../work/embeddedFonts'

/** PDFs write names without blanks, and some with what the foundry added. */
const squashed = (name: string) =>
  name
    .replace(/(?:PS)?(?:MT)?$/, '')
    .replace(/\W/g, '')
    .toLowerCase()

/** LibreOffice writes "P052-Roman" as "P052Roman" where the font's outlines are PostScript ones. */
const STYLES = /(?:roman|regular|book|light|medium|demi|semibold|bold|black|italic|oblique)+$/

/**
 * "NotoNaskhArabic" is "Noto Naskh Arabic" here; a name that nothing here has stays as it is. `loadedName` is the
 * renderer's, of the very font.
 */
export function familyHere(name: string, loadedName?: string): string {
  const wanted = squashed(name)
  const find = (sought: string) => availableFonts().find(family => squashed(family) === sought)
  const here = find(wanted) ?? find(wanted.replace(STYLES, ''))
  // The page that is printed for saving has no downloaded fonts.
  return here && !isOnlyDownloaded(here) ? here : (embeddedFamily(name, loadedName) ?? here ?? name)
}
