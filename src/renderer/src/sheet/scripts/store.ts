// The scripts that a workbook keeps. Keeping one never runs it.

import { isRecord } from '../../../../common/cleaning'
import { trWith } from '../../i18n/words'
import { isStorableName } from '../model/checks'
import type { SavedScript } from '../model/records'
import type { Workbook } from '../model/workbook'

/** Drops what holds no code; fills in the rest. */
export function cleanScripts(value: unknown): Record<string, SavedScript> {
  const scripts: Record<string, SavedScript> = {}
  for (const [name, script] of Object.entries(isRecord(value) ? value : {})) {
    if (!isStorableName(name) || !isRecord(script) || typeof script.code !== 'string') continue
    const isTime = typeof script.at === 'number' && !Number.isNaN(new Date(script.at).getTime())
    scripts[name] = { name, code: script.code, at: isTime ? Number(script.at) : 0 }
  }
  return scripts
}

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
