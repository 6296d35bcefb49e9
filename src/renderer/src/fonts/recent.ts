// The fonts picked last, the latest first.

const KEY = 'quorvel.recentFonts'
const MOST = 8

export function recentFonts(): string[] {
  try {
    const saved: unknown = JSON.parse(localStorage.getItem(KEY) ?? '[]')
    if (!Array.isArray(saved)) return []
    return saved.filter(name => typeof name === 'string').slice(0, MOST)
  } catch {
    return [] // unreadable storage means no recent fonts
  }
}

export function rememberFont(family: string): void {
  const others = recentFonts().filter(name => name.toLowerCase() !== family.toLowerCase())
  try {
    localStorage.setItem(KEY, JSON.stringify([family, ...others].slice(0, MOST)))
  } catch (error) {
    // Only a convenience is lost: the list stays as it was.
    console.warn('[fonts]', error)
  }
}
