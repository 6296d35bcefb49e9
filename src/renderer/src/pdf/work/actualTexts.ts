// The ActualText of pages, read some pages at a time: each reading opens the whole file.

import type { ActualTexts } from '../model/actualText'
import { work } from './work'

const PAGES = 24

const cache = new WeakMap<Blob, Map<number, Promise<ActualTexts[]>>>()

/** None for a file that is only read. */
export async function actualTextsOf(data: Blob, page: number): Promise<ActualTexts> {
  const batches = cache.get(data) ?? new Map<number, Promise<ActualTexts[]>>()
  cache.set(data, batches)
  const first = page - (page % PAGES)
  const batch =
    batches.get(first) ??
    work('actualTexts', [data, first, PAGES]).catch(error => {
      console.info('[pdf] no ActualText:', error)
      return []
    })
  batches.set(first, batch)
  return (await batch)[page - first] ?? []
}
