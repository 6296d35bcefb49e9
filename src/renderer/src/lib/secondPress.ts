// A double click where one click is enough. The first one closes a menu or dialog, or opens something: the second press
// would fall on whatever stands there now, and choose or change it unseen. While it may still come, an unseen shield lies
// there. It is an element, so that programs that press for a user can tell that something covers what they look for.

/** Leads from one slide of a show to another, where nothing is its like: not even the same answer to the next question. */
const FOLLOWED = '.clickable, [role="link"]'
/** Each press on it turns a slide, until the show ends or what is followed comes under the pointer. */
const FLOOR = '.show-floor'
const CONTROLS = `button, a[href], label, [role^="menuitem"], [role="option"], .popover, .modal-backdrop, ${FOLLOWED}, ${FLOOR}`
const LAYERS = '#root, aside, .popover, .modal-backdrop'
const FIELDS = 'input, textarea'
/** Buttons that would work again on what they have just made, "all replaced" twice, or shut what they have just opened. */
const ONCE = '[data-once], [aria-expanded]'

const DOUBLE_MS = 500
const NEAR = 6 // px

interface Press {
  control: Element
  layer: Element | null // a pane, menu or dialog, or the screen behind them
  /** Where the control may be drawn anew, or the next one take its place. */
  homes: Element[]
  event: PointerEvent
  time: number // of the last press there
}

const isAlike = (a: Element, b: Element | null): b is Element =>
  a.tagName === b?.tagName && a.classList[0] === b.classList[0]

const labelOf = (control: Element) => control.ariaLabel ?? control.textContent

/** What holds the control, and the rows, cards or notices with one each: they have one of their kind beside them. */
function homesOf(control: Element, layer: Element | null): Element[] {
  const homes: Element[] = []
  for (let at = control.parentElement; at && at !== layer; at = at.parentElement) {
    const row = at
    const beside = [row.previousElementSibling, row.nextElementSibling].filter(other => isAlike(row, other))
    if (!homes.length || beside.length) homes.push(row, ...beside)
  }
  return homes
}

function pressOf(event: PointerEvent): Press | null {
  const control = (event.target as Element).closest<HTMLElement>(CONTROLS)
  if (event.button !== 0 || !control || control.isContentEditable) return null // such as a link in a text
  const layer = control.closest(LAYERS)
  return { control, layer, homes: homesOf(control, layer), event, time: event.timeStamp }
}

/** Where the shield lies. On the screen: a show that begins moves the window. */
const isNear = ({ event: { screenX, screenY } }: Press, now: PointerEvent) =>
  Math.max(Math.abs(now.screenX - screenX), Math.abs(now.screenY - screenY)) < NEAR

const isOver = ({ time }: Press, now: number) => now - time > DOUBLE_MS

/** Not where the control was drawn anew, became a field, or left its place to the next one. */
function isOther({ control, layer, homes }: Press, target: Element): boolean {
  if (control.contains(target))
    return control.matches(ONCE) || (control.matches(FLOOR) && !!target.closest(FOLLOWED))
  if (control.matches(FOLLOWED)) return true
  const now = target.closest(`${CONTROLS}, ${FIELDS}`)
  if (!now || now.closest(LAYERS) !== layer) return true
  const isNearby = homes.some(home => home.contains(now))
  if (now.matches(FIELDS)) return !isNearby
  return now.className !== control.className || !(isNearby || labelOf(now) === labelOf(control))
}

function shieldAt({ control, event: { clientX, clientY } }: Press): HTMLElement {
  const page = control.ownerDocument
  const shield = page.createElement('div')
  shield.className = 'press-shield'
  shield.ariaHidden = 'true'
  const [left, top, size] = [clientX - NEAR, clientY - NEAR, 2 * NEAR].map(px => `${px}px`)
  Object.assign(shield.style, { left, top, width: size, height: size })
  page.body.append(shield)
  return shield
}

/** Also for the window that a show's audience sees: a board that is touched. */
export function shieldSecondPresses(view: Window = window): void {
  let first: Press | null = null
  let shield: HTMLElement | null = null
  let isTaken = false
  let changedAt = 0

  const end = () => {
    changes.disconnect()
    shield?.remove()
    shield = first = null
  }
  const look = (target: Element | null) => {
    if (first && !shield && target && isOther(first, target)) shield = shieldAt(first)
  }
  const lookThere = ({ event: { clientX, clientY } }: Press) => {
    if (!shield) look(view.document.elementFromPoint(clientX, clientY))
  }
  const watch = (press: Press) => {
    view.requestAnimationFrame(now => {
      if (first !== press) return
      if (isOver(press, now)) return end()
      lookThere(press)
      watch(press)
    })
  }
  // Where the control is gone, at once: who presses for a user, as tests do, may look there before the next frame.
  const changes = new MutationObserver(() => {
    changedAt = view.performance.now()
    if (first && !first.control.isConnected) lookThere(first)
  })

  const onPress = (event: PointerEvent) => {
    if (!first || isOver(first, event.timeStamp) || !isNear(first, event)) end()
    isTaken = false
    if (!event.isTrusted) return end() // each press made by code is meant
    // Pressed before what the first press brought up was there, and kept waiting while that was made.
    if (event.timeStamp < changedAt) look(event.target as Element)
    isTaken = !!shield
    if (!first || !shield) first = pressOf(event)
    else {
      first.time = Math.min(event.timeStamp, first.event.timeStamp + DOUBLE_MS) // some click thrice, others go on
      event.stopImmediatePropagation()
    }
  }
  const onMove = (event: PointerEvent) => first && !isNear(first, event) && end()
  const onRelease = (event: PointerEvent) => {
    if (isTaken) event.stopImmediatePropagation()
    else if (first) {
      changes.observe(view.document.body, { childList: true, subtree: true })
      watch(first)
    }
  }
  const onRest = (event: MouseEvent) => {
    if (!isTaken || event.detail === 0) return // a key's click
    event.preventDefault() // the keyboard stays where it is
    event.stopImmediatePropagation()
  }
  view.addEventListener('pointerdown', onPress, true)
  view.addEventListener('pointermove', onMove, true)
  view.addEventListener('pointerup', onRelease, true)
  for (const type of ['mousedown', 'mouseup', 'click', 'dblclick', 'contextmenu'] as const)
    view.addEventListener(type, onRest, true)
}
