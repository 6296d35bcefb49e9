// Layers: what stands over the screen, and Escape, which closes one thing: an open popover, else the top frame.

import { useEffect, useLayoutEffect, useRef } from 'react'

interface Layer {
  element: HTMLElement
  close: () => void
  /** Hears every other key first, wherever the focus is. */
  onKey?: (event: KeyboardEvent) => void
}

const popovers: Layer[] = []
const frames: Layer[] = []

const CANCEL = /^(إلغاء|إلغاء الأمر|إغلاق|Cancel|Close|×|✕)$/
const ONLY_OK = /^(موافق|حسنًا|حسنا|تم|OK|Done)$/

export const topBox = () =>
  [...document.querySelectorAll<HTMLElement>('.modal-backdrop .modal')].at(-1) ?? null

const labelOf = (button: HTMLElement) => button.getAttribute('aria-label')?.trim() ?? ''
const nameOf = (button: HTMLElement) => button.textContent?.trim() || labelOf(button)

/** Frames that other code built by hand close through their own cancel button. */
function pressCancel(box: HTMLElement): void {
  const buttons = [...box.querySelectorAll('button')].filter(
    button => !button.disabled && button.checkVisibility(),
  )
  const cancel = buttons.findLast(button => CANCEL.test(nameOf(button)) || CANCEL.test(labelOf(button)))
  const actions = buttons.filter(button => button.closest('.modal-actions'))
  const only = actions.length === 1 && ONLY_OK.test(nameOf(actions[0])) ? actions[0] : undefined
  const button = cancel ?? only
  button?.click()
}

const isEscape = (event: KeyboardEvent) => event.key === 'Escape' && !event.isComposing

let boxAtPress: HTMLElement | null = null

function take(event: KeyboardEvent): void {
  event.preventDefault()
  event.stopImmediatePropagation()
}

// On its way down: a popover closes before the element with the focus hears of the key.
function onKeyDown(event: KeyboardEvent): void {
  const popover = popovers.at(-1)
  if (!isEscape(event)) {
    popover?.onKey?.(event)
    return
  }
  boxAtPress = topBox()
  if (!popover) return
  take(event)
  popover.close()
}

// On its way up: a control inside the frame may have used the key for itself.
function afterKeyDown(event: KeyboardEvent): void {
  if (!isEscape(event) || event.defaultPrevented || document.querySelector('.popover')) return
  const box = boxAtPress
  if (!box) return
  take(event)
  if (!box.isConnected || box.hasAttribute('data-keep-on-escape')) return
  const frame = frames.find(layer => layer.element === box)
  if (frame) frame.close()
  else pressCancel(box)
}

// Here and not in a component: listeners of screens come later and never see a key that a layer took.
if (typeof window !== 'undefined') {
  window.addEventListener('keydown', onKeyDown, true)
  window.addEventListener('keydown', afterKeyDown)
}

function useLayer(
  layers: Layer[],
  open: boolean,
  element: { current: HTMLElement | null },
  close: () => void,
  onKey?: (event: KeyboardEvent) => void,
) {
  const latest = useRef({ close, onKey })
  useEffect(() => {
    latest.current = { close, onKey }
  })
  useLayoutEffect(() => {
    if (!open || !element.current) return
    const layer: Layer = {
      element: element.current,
      close: () => latest.current.close(),
      onKey: event => latest.current.onKey?.(event),
    }
    layers.push(layer)
    return () => {
      layers.splice(layers.indexOf(layer), 1)
    }
  }, [layers, open, element])
}

export function closePopovers(): void {
  for (const { close } of [...popovers].reverse()) close()
}

export function useFrameLayer(box: { current: HTMLElement | null }, close: () => void): void {
  useLayer(frames, true, box, close)
}

/** Closes on Escape and on a press outside the root, which holds the button and the panel. */
export function usePopoverLayer(
  open: boolean,
  root: { current: HTMLElement | null },
  close: () => void,
  onKey?: (event: KeyboardEvent) => void,
): void {
  useLayer(popovers, open, root, close, onKey)
  const latest = useRef(close)
  useEffect(() => {
    latest.current = close
  })
  useEffect(() => {
    if (!open) return
    const onPress = (event: PointerEvent) => {
      if (root.current?.contains(event.target as Node)) return
      pressClosedPopover = event.timeStamp
      latest.current()
    }
    window.addEventListener('pointerdown', onPress, true)
    return () => window.removeEventListener('pointerdown', onPress, true)
  }, [open, root])
}

/** Escape gives up what goes on for long, where nothing else has a use for the key. */
export function useGivingUp(giveUp: (() => void) | undefined): void {
  useEffect(() => {
    if (!giveUp) return
    const onKey = (event: KeyboardEvent) => {
      if (!isEscape(event) || event.defaultPrevented) return
      take(event)
      giveUp()
    }
    window.addEventListener('keydown', onKey)
    return () => window.removeEventListener('keydown', onKey)
  }, [giveUp])
}

let pressClosedPopover = Number.NEGATIVE_INFINITY

/** True while the press that is being handled closed a popover: it closes nothing else. */
export const pressWasTaken = (event: { timeStamp: number }) => event.timeStamp - pressClosedPopover < 20
