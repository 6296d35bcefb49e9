// Favourites: the starred rows of one user and app, kept on this computer.

import { useState } from 'react'
import type { Session } from '../../../../bridge'
import type { AppKind } from '../../lib/apps'

function readFavorites(key: string): readonly string[] {
  try {
    const keys: unknown = JSON.parse(localStorage.getItem(key) ?? '[]')
    return Array.isArray(keys) ? keys.filter(item => typeof item === 'string') : []
  } catch {
    return [] // storage is unreliable: nothing is starred
  }
}

const flip = (keys: readonly string[], key: string, on: boolean) =>
  on ? [...keys.filter(other => other !== key), key] : keys.filter(other => other !== key)

export function useFavorites(session: Session, app: AppKind) {
  const storageKey = `quorvel:favorites:${session.user.id}:${app}`
  const [favorites, setFavorites] = useState(() => readFavorites(storageKey))
  const toggle = (key: string) => {
    const on = !favorites.includes(key)
    setFavorites(flip(favorites, key, on))
    try {
      // Onto what is stored: another window may have starred something since.
      localStorage.setItem(storageKey, JSON.stringify(flip(readFavorites(storageKey), key, on)))
    } catch (error) {
      console.error('[favorites]', error)
    }
  }
  return { favorites, toggle }
}
