// Preferences: small choices that this computer remembers.

export function readPreference(key: string): string | null {
  try {
    return localStorage.getItem(key)
  } catch {
    return null // storage that cannot be read counts as empty
  }
}

export function writePreference(key: string, value: string): void {
  try {
    localStorage.setItem(key, value)
  } catch (error) {
    console.error('[storage]', error) // it holds for this screen all the same
  }
}
