// The forms of one value: a column may hold the same day as 04/01/2026 and 4/1/2026, and the same word as Yes and yes. Whoever
// filters means the value.

import type { CellValue } from '../records'
import { DayForms } from './dayForms'
import { WordForms } from './wordForms'

/** The texts that a list leaves out, each with the one that it offers for their value. */
export type OtherForms = ReadonlyMap<string, string>

/** The texts as the list offers them. */
export const asOffered = (texts: readonly string[], others: OtherForms): readonly string[] =>
  others.size ? [...new Set(texts.map(text => others.get(text) ?? text))] : texts

export class Forms {
  private readonly days = new DayForms()
  private readonly words = new WordForms()

  see(value: CellValue, format: string | undefined): void {
    if (typeof value === 'string') this.words.see(value)
    else this.days.see(value, format)
  }

  others(): OtherForms {
    const several = [...this.days.several(), ...this.words.several()]
    return new Map(several.flatMap(([usual, ...others]) => others.map(text => [text, usual] as const)))
  }
}
