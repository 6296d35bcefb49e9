// A template's picture: painted when it comes near the screen, one at a time, and kept while the page lives.

import { useEffect, useRef, useState } from 'react'
import { useNearSight } from '../../../ui'
import type { BookTemplate } from '../../templates'
import './thumb.css'

const NEAR = 240 // px

/** Data addresses by the template's id. */
const cache = new Map<string, string>()
let queue: Promise<void> = Promise.resolve()

async function pictureOf({ id, make }: BookTemplate): Promise<string> {
  if (cache.has(id)) return cache.get(id)!
  await new Promise(resolve => setTimeout(resolve))
  const { paint } = await import('./paint')
  cache.set(id, await paint(make()))
  return cache.get(id)!
}

/** Fills the width that it is given. */
export function Thumb({ template }: { template: BookTemplate }) {
  const box = useRef<HTMLSpanElement>(null)
  const [src, setSrc] = useState(cache.get(template.id))
  const near = useNearSight(box, NEAR, !!src)
  useEffect(() => {
    if (!near || src) return
    let isShown = true
    queue = queue
      .then(async () => {
        if (isShown) setSrc(await pictureOf(template))
      })
      .catch(error => console.error('[template picture]', template.id, error))
    return () => {
      isShown = false
    }
  }, [near, src, template])
  return (
    <span ref={box} className="book-thumb">
      {src && <img src={src} alt="" draggable={false} />}
    </span>
  )
}
