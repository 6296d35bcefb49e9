// An entry of a design gallery or menu: pointing at it shows the page as it would be, pressing it makes it so.

import { type ReactNode, useEffect, useRef } from 'react'
import { trAs } from '../../../i18n'
import { stop } from '../../../ui'
import type { Patch } from './choices'
import type { Designer } from './useDesigner'

/** Their Arabic words have other meanings in the interface table. */
const ENGLISH: Record<string, string> = { bevel: 'Bevel', marquee: 'Marquee', median: 'Median' }

/** What a person has named is shown as they wrote it. */
export const shownName = ({ id, name }: { id: string; name: string }): string =>
  id === 'custom' ? name : trAs(name, ENGLISH[id])

interface EntryProps {
  designer: Designer
  patch: Patch
  kind: 'row' | 'card'
  /** The accessible name in Arabic, and as it is shown. */
  label: string
  name: string
  title?: string
  current?: boolean
  unpreviewed?: boolean
  close?: () => void
  children: ReactNode
}

export function Entry({
  designer,
  patch,
  kind,
  label,
  name,
  title,
  current,
  unpreviewed,
  close,
  children,
}: EntryProps) {
  const { preview, apply } = designer
  const isPointed = useRef(false)
  const point = (pointed: boolean) => {
    isPointed.current = pointed
    preview(pointed ? patch : null)
  }
  // A menu closed by a key takes its entries away from under the pointer, which then never leaves them.
  useEffect(() => () => void (isPointed.current && preview(null)), [preview])
  return (
    <button
      type="button"
      className={kind === 'card' ? 'choice-card' : current ? 'menu-item checked' : 'menu-item'}
      translate="no"
      aria-label={name}
      aria-current={current || undefined}
      title={title ?? name}
      data-ar={label}
      onMouseDown={stop}
      onPointerEnter={unpreviewed ? undefined : () => point(true)}
      onPointerLeave={unpreviewed ? undefined : () => point(false)}
      onClick={() => {
        close?.()
        apply(patch)
      }}
    >
      {children}
    </button>
  )
}
