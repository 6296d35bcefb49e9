// Sheet names as other programs take them: short, without certain signs, and each only once.

import { renameSheetIn } from '../model/references'

const LONGEST = 31

export function safeSheetName(name: string): string {
  const plain = name.replace(/[:\\/?*[\]\0-\x1f]/g, ' ').replace(/^[\s']+/, '')
  return plain.slice(0, LONGEST).replace(/[\s']+$/, '') || 'Sheet'
}

/** A name that needs no cleaning stays with the first sheet that has it. */
export function fileSheetNames(names: readonly string[]): string[] {
  const taken = new Set<string>()
  const takes = (name: string) => !taken.has(name.toLowerCase()) && !!taken.add(name.toLowerCase())
  const stays = names.map(name => name === safeSheetName(name) && takes(name))
  return names.map((name, i) => {
    if (stays[i]) return name
    const safe = safeSheetName(name)
    let free = safe
    for (let n = 2; !takes(free); n++) free = `${safe.slice(0, LONGEST - ` (${n})`.length)} (${n})`
    return free
  })
}

/** Rewrites formulas for the new names. Of two sheets with one name, formulas mean the first. */
export function renaming(before: readonly string[], after: readonly string[]): (formula: string) => string {
  const lower = before.map(name => name.toLowerCase())
  const changed = before.flatMap((name, i) =>
    name !== after[i] && lower.indexOf(lower[i]) === i ? [[name, after[i]]] : [],
  )
  return formula => changed.reduce((text, [from, to]) => renameSheetIn(text, from, to), formula)
}
