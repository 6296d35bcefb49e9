// The runs of one line: digits and Latin words among Arabic ones often come from another font, some parts look otherwise.

import { RTL_LETTER } from './arabic'
import type { Part } from './parts'

/** By kind of character, where it is not the line's own family. */
export type Families = Readonly<Record<string, string>>

export interface TextRun {
  text: string
  family: string
  part?: Part
  pitch?: number
}

/** Every other sign is a kind of its own. */
function kindOf([char = '']: string): string {
  if (RTL_LETTER.test(char) || /[\p{Mn}\p{Cf}]/u.test(char)) return 'rtl'
  return /\d/.test(char) ? 'digit' : /\p{L}/u.test(char) ? 'letter' : char
}

/** The first of each kind counts. */
export function familiesOf(runs: readonly TextRun[], own: string): Families {
  const first = new Map(runs.toReversed().map(({ text, family }) => [kindOf(text), family]))
  return Object.fromEntries([...first].filter(([kind, family]) => family !== own && kind !== ' '))
}

/** The family of a letter that is in none of the line's parts. */
export const familyOf = (letter: string, families: Families | undefined, own: string) =>
  families?.[kindOf(letter)] ?? own

/** Joined letters would be torn apart: a text that has some is set without space between its letters. */
const joinedParts = (text: string, parts: readonly Part[] | undefined) =>
  RTL_LETTER.test(text) ? parts?.map(({ spacing: _, ...part }) => part) : parts

/** A blank stands in the family of its two neighbours, if they share one. */
export function textRuns(line: {
  text: string
  family: string
  families?: Families
  parts?: readonly Part[]
  pitch?: number // each letter stands in a box of this width
}): TextRun[] {
  const chars = [...line.text]
  const families = chars.map(char => familyOf(char, line.families, line.family))
  const { pitch } = line
  if (pitch) return chars.map((text, i) => ({ text, family: families[i]!, pitch }))
  const parts = joinedParts(line.text, line.parts)
  const runs: TextRun[] = []
  let at = 0
  for (const [i, char] of chars.entries()) {
    const part = parts?.find(({ from, to }) => from <= at && at < to)
    const family =
      part?.family ??
      ((char === ' ' && families[i - 1] === families[i + 1] && families[i + 1]) || families[i]!)
    at += char.length
    const last = runs.at(-1)
    const text = char === ' ' ? char.repeat(part?.blanks ?? 1) : char
    if (last?.family === family && last.part === part) last.text += text
    else runs.push({ text, family, part })
  }
  return runs
}
