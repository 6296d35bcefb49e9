/*
 * Checks that day names in a typed date code follow the interface's language, unless the code
 * names a language itself or is the very one that the cells had.
 */
import { afterEach, expect, test, vi } from 'vitest'

afterEach(() => vi.unstubAllGlobals())

test.each([
  ['ddd', 'General', 'الجمعة', 'Fri'],
  ['d/m/yyyy', 'General', '30/10/2026', '30/10/2026'],
  ['[$-409]dddd', 'General', 'Friday', 'Friday'],
  ['ddd', 'ddd', 'Fri', 'Fri'],
])(
  'the code %s, typed where %s was, has names in the language of the interface',
  async (custom, stored, ar, en) => {
    const shown: string[] = []
    for (const language of ['ar', 'en']) {
      // DATE_CODES and TIME_CODES are built while their module loads, so it has to be loaded
      // afresh, after the language is set.
      vi.resetModules()
      vi.stubGlobal('name', language)
      const { codeOf, settingsOf } = await import('./numberFormats')
      const { formattedText } = await import('../../model/text/formats')
      shown.push(formattedText(46_325, codeOf({ ...settingsOf(stored), cat: 'مخصص', custom })))
    }
    expect(shown).toEqual([ar, en])
  },
)
