/*
 * Checks how names from PDFs are matched to a fixed list of installed families.
 */
import { expect, test, vi } from 'vitest'
import { familyHere } from './fontName'

vi.mock('../../fonts', () => ({
  availableFonts: () => ['Noto Naskh Arabic', 'P052', 'URW Bookman', 'Times New Roman'],
  isOnlyDownloaded: () => false,
}))

// "P052BoldItalic" matches only once its styles are cut; "GaramondBook" matches neither way and
// comes back unchanged.
test.each([
  ['NotoNaskhArabic', 'Noto Naskh Arabic'],
  ['TimesNewRomanPSMT', 'Times New Roman'],
  ['P052Roman', 'P052'],
  ['P052BoldItalic', 'P052'],
  ['URWBookmanLight', 'URW Bookman'],
  ['GaramondBook', 'GaramondBook'],
])('the font that a PDF names %s is %s here', (name, family) => {
  expect(familyHere(name)).toBe(family)
})
