// A template's picture: its first page itself, scaled down, drawn when it comes near the screen.

import { useEffect, useRef, useState } from 'react'
import { useNearSight } from '../../../ui'
import type { WordTemplate } from '../../templates'
import './docThumb.css'

// A4 in px.
const PAGE_W = 794
const PAGE_H = 1123
const NEAR = 300 // px

/** By the template's id. */
const cache = new Map<string, string>()

/**
 * The cache is looked at after the import, with no wait between the look and the entry, so two
 * thumbs of one template that load together build its page only once.
 */
async function htmlOf({ id, content }: WordTemplate): Promise<string> {
  if (!content) return ''
  const { firstPageHtml } = await import('./firstPage')
  if (!cache.has(id)) cache.set(id, firstPageHtml(content))
  return cache.get(id)!
}

export function DocThumb({ template, width }: { template: WordTemplate; width: number }) {
  const box = useRef<HTMLSpanElement>(null)
  // Undefined means not drawn yet, while '' means done with nothing to show. A page already in the
  // cache appears at the first render.
  const [html, setHtml] = useState(cache.get(template.id))
  const near = useNearSight(box, NEAR, html !== undefined)
  useEffect(() => {
    if (near) htmlOf(template).then(setHtml, error => console.error('[template picture]', template.id, error))
  }, [near, template])

  // At width 192 the scale is about 0.242 and the box 272 px high, set before the page arrives so
  // that nothing moves.
  const scale = width / PAGE_W
  return (
    <span
      ref={box}
      className="doc-thumb"
      style={{ width, height: Math.round(PAGE_H * scale) }}
      aria-hidden="true"
      translate="no"
    >
      {html && (
        <span
          className="doc-content"
          style={{ width: PAGE_W, height: PAGE_H, scale }}
          dangerouslySetInnerHTML={{ __html: html }}
        />
      )}
    </span>
  )
}
