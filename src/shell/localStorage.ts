// Local storage: the browser writes it late, and loses it on a full disk. A keeper has it too, and gives back what is missing.
import type { Commands, Params } from './devtools'

/** Keeps what pages have in local storage where the browser cannot lose it. */
export interface StorageKeeper {
  items: ReadonlyMap<string, string>
  /** Null: the page has removed it. */
  set: (key: string, value: string | null) => void
}

/**
 * An item with the number of the last change. The browser's is lower than the keeper's where the end came before it wrote, and
 * missing where it lost all. Otherwise the browser has everything, also what a page changed as it went and nobody heard of.
 */
const LAST_CHANGE = 'quorvel:whole'

/** The storage of one running browser. */
export class LocalStorage {
  private isTaken = false

  constructor(private readonly keeper: StorageKeeper) {}

  private get lastChange(): number {
    return Number(this.keeper.items.get(LAST_CHANGE)) || 1
  }

  /** For a page, ahead of its own scripts. */
  restoring(): string {
    const kept = [...this.keeper.items].filter(([key]) => key !== LAST_CHANGE)
    const least = this.isTaken ? 1 : this.lastChange // while it runs, the browser can only have lost all
    // The number comes last: a power cut in between leaves the old one. The keeper hears of no property that is set.
    return `{
      const last = Number(localStorage.getItem('${LAST_CHANGE}'))
      if (last < ${least}) {
        const kept = new Map(${JSON.stringify(kept)})
        for (const key of last ? Object.keys(localStorage) : [])
          if (key !== '${LAST_CHANGE}' && localStorage.getItem(key) !== kept.get(key)) delete localStorage[key]
        for (const [key, value] of kept)
          if (localStorage.getItem(key) === null) localStorage[key] = value
        localStorage['${LAST_CHANGE}'] = '${this.lastChange}'
      }
    }`
  }

  /** A page has changed an item. It notes the number of the change, which so comes after it. */
  changed(page: Commands, key: string, value: string | null): void {
    if (key === LAST_CHANGE || value === (this.keeper.items.get(key) ?? null)) return
    this.keeper.set(key, value)
    const number = String(this.lastChange + 1)
    this.keeper.set(LAST_CHANGE, number)
    const expression = `if (localStorage.getItem('${LAST_CHANGE}')) localStorage['${LAST_CHANGE}'] = '${number}'`
    page.send('Runtime.evaluate', { expression }).catch(() => undefined) // closed meanwhile
  }

  /** Once, from a page that has been restored: the keeper learns of what was changed while nobody listened. */
  async take(page: Commands): Promise<void> {
    if (this.isTaken) return
    this.isTaken = true
    const expression = 'Object.entries(localStorage)'
    let known: number
    let answer: Params
    do {
      known = this.lastChange
      answer = await page.send('Runtime.evaluate', { expression, returnByValue: true })
    } while (this.lastChange !== known) // the answer may be older than the change
    const found = new Map<string, string>(answer.result.value)
    const last = Number(found.get(LAST_CHANGE))
    if (last && last < known) return // for a moment a page may still see what was there before it was restored
    if (last) for (const key of [...this.keeper.items.keys()]) if (!found.has(key)) this.keeper.set(key, null)
    found.set(LAST_CHANGE, String(Math.max(last || 1, known)))
    for (const [key, value] of found) this.keeper.set(key, value)
  }
}
