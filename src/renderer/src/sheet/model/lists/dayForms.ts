// The forms of days: in one column a day may stand as 04/01/2026 and as 4/1/2026. Whoever filters means the day.

import type { CellValue } from '../records'
import { tellsDays } from '../text/formatCodes'
import { formattedText } from '../text/formats'

export class DayForms {
  /** How often each format stands in the column; 0 for those that tell no days. */
  private readonly formats = new Map<string, number>()
  private readonly days = new Map<number, Set<string>>()

  see(value: CellValue, format: string | undefined): void {
    if (typeof value !== 'number' || !format || !Number.isInteger(value)) return
    const count = this.formats.get(format) ?? Number(tellsDays(format, false))
    this.formats.set(format, count && count + 1)
    if (!count) return
    const known = this.days.get(value)
    if (known) known.add(format)
    else this.days.set(value, new Set([format]))
  }

  /** The texts of each day that has several, with the most usual one first. A text that stands for two days is of none. */
  several(): string[][] {
    if (this.formats.size < 2) return []
    const usualFirst = (a: string, b: string) => this.formats.get(b)! - this.formats.get(a)!
    const owners = new Map<string, number | null>()
    const texts = [...this.days].map(([day, formats]) => {
      const own = [...formats].sort(usualFirst).map(format => formattedText(day, format))
      for (const text of own) owners.set(text, (owners.get(text) ?? day) === day ? day : null)
      return [...new Set(own)]
    })
    return texts.map(own => own.filter(text => owners.get(text) !== null)).filter(own => own.length > 1)
  }
}
