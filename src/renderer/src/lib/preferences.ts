// Preferences: small choices that this computer remembers.

export function readPreference(key: string): string | null {
  try {
    return localStorage.getItem(key)
  } catch {
    return null // storage that cannot be read counts as empty
  }
}

/** Null forgets it. */
export function writePreference(key: string, value: string | null): void {
  try {
    if (value === null) localStorage.removeItem(key)
    else localStorage.setItem(key, value)
  } catch (error) {
    console.error('[storage]', error) // it holds for this screen all the same
  }
}
