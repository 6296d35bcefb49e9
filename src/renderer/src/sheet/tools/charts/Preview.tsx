// Previews of charts in dialogs, and the lists in which one of them is chosen.

import { type KeyboardEvent, memo, type ReactNode, useSyncExternalStore } from 'react'
import { asKind, loadedWorld, onWorldLoaded } from '../../../drawing/charts'
import { tr } from '../../../i18n'
import { arrowKeys } from '../../../ui'
import { chartPicture } from '../../charts'
import { useController } from '../../commands'
import type { ChartDef } from '../../model/records'

const TILE_POINTS = 40

interface PreviewProps {
  def: ChartDef
  w: number
  h: number
  alt?: string
  /** Drawn so many times larger than it is shown. */
  shrink?: number
  /** The most categories that it shows, of a long list. */
  points?: number
}

export function Preview({ def, w, h, alt = '', shrink = 1, points }: PreviewProps) {
  const { sheet, calc } = useController()
  useSyncExternalStore(onWorldLoaded, loadedWorld)
  const src = chartPicture(def, sheet, calc, { w: w * shrink, h: h * shrink, points })
  if (!src) return <span className="chart-preview" style={{ width: w, height: h }} />
  return <img className="chart-preview" src={src} width={w} height={h} alt={tr(alt)} draggable={false} />
}

/** A kind, small and plain. At their own size the axis labels would lie on each other. */
export const Tile = memo(({ def, type, w, h }: PreviewProps & { type: string }) => (
  <Preview
    def={{ ...asKind(def, type), title: '', legend: 'none', labels: false }}
    w={w}
    h={h}
    shrink={2}
    points={TILE_POINTS}
  />
))

const OPTION = '[role="option"]'
const MOVES = [arrowKeys(OPTION, 'column'), arrowKeys(OPTION, 'row')]

/** The arrow keys choose as they move. */
export function Options({
  label,
  className,
  children,
}: {
  label: string
  className: string
  children: ReactNode
}) {
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    for (const move of MOVES) if (!event.defaultPrevented) move(event)
    if (event.defaultPrevented) (document.activeElement as HTMLElement).click()
  }
  return (
    <div className={`chart-options ${className}`} role="listbox" aria-label={tr(label)} onKeyDown={onKeyDown}>
      {children}
    </div>
  )
}

interface OptionProps {
  /** The tooltip, translated already. */
  tip?: string
  selected: boolean
  onChoose: () => void
  /** A double press. */
  onPick?: () => void
  children: ReactNode
}

const reveal = (option: HTMLElement | null) => void option?.scrollIntoView({ block: 'nearest' })

export function Option({ tip, selected, onChoose, onPick, children }: OptionProps) {
  return (
    <button
      ref={selected ? reveal : undefined}
      type="button"
      role="option"
      tabIndex={selected ? 0 : -1}
      title={tip}
      aria-selected={selected}
      onClick={onChoose}
      onDoubleClick={onPick}
    >
      {children}
    </button>
  )
}
