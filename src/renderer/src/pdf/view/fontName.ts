// The families of this computer by the names that PDFs give them.

import { availableFonts } from '../../fonts'

/** PDFs write names without blanks, and some with what the foundry added. */
const squashed = (name: string) =>
  name
    .replace(/(?:PS)?(?:MT)?$/, '')
    .replace(/\W/g, '')
    .toLowerCase()

/** "NotoNaskhArabic" is "Noto Naskh Arabic" here; a name that nothing here has stays as it is. */
export function familyHere(name: string): string {
  const wanted = squashed(name)
  return availableFonts().find(family => squashed(family) === wanted) ?? name
}
