// The scripts that a workbook keeps. Keeping one never runs it.

import { byName, NEEDED, number, recordWith, text, that } from '../../../../common/cleaning'
import { trWith } from '../../i18n/words'
import { isStorableName } from '../model/checks'
import type { SavedScript } from '../model/records'
import type { Workbook } from '../model/workbook'

const script = recordWith<Omit<SavedScript, 'name'>>(
  {
    code: text,
    at: that(value => number(value) !== undefined && !Number.isNaN(Number(new Date(value as number)))),
  },
  { code: NEEDED, at: 0 },
)

/** Drops what holds no code; fills in the rest. */
export const cleanScripts = (value: unknown): Record<string, SavedScript> =>
  byName((stored, name) => {
    const sound = isStorableName(name) ? script(stored) : undefined
    return sound && { name, ...sound }
  })(value) ?? {}

export const scriptsOf = (book: Workbook): Record<string, SavedScript> => cleanScripts(book.prop('scripts'))

export function scriptNamed(book: Workbook, name: string): SavedScript | undefined {
  return Object.values(scriptsOf(book)).find(script => script.name === name)
}

/** Null deletes the script of that name. One that was stored as `former` goes by the new name alone. */
export function saveScript(book: Workbook, name: string, script: SavedScript | null, former?: string): void {
  const scripts = scriptsOf(book)
  if (former !== undefined && former !== name) delete scripts[former]
  if (script) scripts[name] = script
  else delete scripts[name]
  book.setProp('scripts', Object.keys(scripts).length ? scripts : null)
}

export function nextScriptName(book: Workbook): string {
  const scripts = scriptsOf(book)
  let n = 1
  while (Object.hasOwn(scripts, trWith('سكربت {0}', n))) n++
  return trWith('سكربت {0}', n)
}
