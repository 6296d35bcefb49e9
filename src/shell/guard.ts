// Runs in every frame ahead of the page's own scripts: nothing leaves the page, and no browser shortcut or menu shows.
import { type GuardNews, LEAVING } from './guardNews'

const scope = globalThis as any
const channel: ((text: string) => void) | undefined = scope.quorvelShell
delete scope.quorvelShell
const tell = (news: GuardNews) => channel?.(JSON.stringify(news))

// With a modifier, only these keep what the browser does with them, and only where text is edited.
const EDITING_KEYS = new Set([
  ...['KeyA', 'KeyC', 'KeyV', 'KeyX', 'KeyY', 'KeyZ'],
  ...['ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown', 'Home', 'End', 'Backspace', 'Delete', 'Insert'],
])
const FORMAT_KEYS = new Set(['KeyB', 'KeyI', 'KeyU'])

/** The browser takes a key by the Latin letter that it writes, and by its place only where it writes none. */
const letterKey = ({ key, code }: KeyboardEvent) => (/^[a-z]$/i.test(key) ? `Key${key.toUpperCase()}` : code)

function belongsToBrowser(event: KeyboardEvent): boolean {
  if (/^F\d+$/.test(event.key)) return !(event.altKey && event.key === 'F4')
  if (event.key.startsWith('Browser')) return true
  if (!event.ctrlKey && !event.altKey && !event.metaKey) return false
  if (event.getModifierState('AltGraph')) return false
  if (['Control', 'Alt', 'Shift', 'Meta'].includes(event.key)) return false
  const letter = letterKey(event)
  // The number pad and remote screens have Home and the arrows in other places.
  if (EDITING_KEYS.has(letter) || EDITING_KEYS.has(event.key)) return event.altKey && !event.ctrlKey
  const target = event.composedPath()[0]
  return !(FORMAT_KEYS.has(letter) && target instanceof HTMLElement && target.isContentEditable)
}

const keepFromBrowser = (event: KeyboardEvent) => {
  if (belongsToBrowser(event)) event.preventDefault()
}

/** Listens after every listener of the page, so that the page still sees an event that nobody has answered. */
function listenLast<K extends keyof WindowEventMap>(type: K, listener: (event: WindowEventMap[K]) => void) {
  window.addEventListener(
    type,
    () => {
      window.removeEventListener(type, listener)
      window.addEventListener(type, listener)
    },
    true,
  )
}

listenLast('keydown', keepFromBrowser)
for (const name of ['stopPropagation', 'stopImmediatePropagation'] as const) {
  const stop = Event.prototype[name]
  KeyboardEvent.prototype[name] = function () {
    if (this.type === 'keydown') keepFromBrowser(this)
    stop.call(this)
  }
}

// Zooming with the wheel is the page's, also in a window that has not heard the key go down. Only the first turn of a
// scroll waits for this.
window.addEventListener(
  'wheel',
  event => {
    if (event.ctrlKey) event.preventDefault()
  },
  { passive: false },
)

// A window starts on an empty page, which it leaves unasked.
const isOwn =
  window === window.top && location.protocol.startsWith('http') && !location.pathname.endsWith('/blank')
// A player from the web, embedded in a document, moves about in its own frame.
const isForeign =
  !isOwn && location.protocol.startsWith('http') && location.origin !== location.ancestorOrigins[0]

if (isOwn) {
  window.addEventListener(
    'keydown',
    event => {
      if (event.key !== 'F11' || event.ctrlKey || event.altKey || event.shiftKey) return
      event.preventDefault()
      event.stopImmediatePropagation()
      if (!event.repeat) tell({ kind: 'fullscreen-key' })
    },
    true,
  )
  document.addEventListener('fullscreenchange', () => {
    if (!document.fullscreenElement) tell({ kind: 'fullscreen-left' })
  })
  document.addEventListener('DOMContentLoaded', () => {
    let last = ''
    const tellTitle = () => {
      if (document.title === last) return
      last = document.title
      tell({ kind: 'title', title: last })
    }
    tellTitle()
    new MutationObserver(tellTitle).observe(document.head, {
      childList: true,
      subtree: true,
      characterData: true,
    })
  })
  // Told at once, and so also what a page stores as it goes: the browser's own events come later, and not from a closed one.
  const { setItem, removeItem } = Storage.prototype
  Storage.prototype.setItem = function (key, value) {
    setItem.call(this, key, value)
    if (this === localStorage) tell({ kind: 'stored', key, value: String(value) })
  }
  Storage.prototype.removeItem = function (key) {
    removeItem.call(this, key)
    if (this === localStorage) tell({ kind: 'stored', key, value: null })
  }
  // A window that closes always asks; the host then talks with the page. The page's own wish to stay is read later.
  let isUnasked = false
  window.addEventListener(LEAVING, () => {
    isUnasked = true
  })
  window.addEventListener('beforeunload', event => {
    if (event.isTrusted && !isUnasked) event.preventDefault()
  })
}

const openOutside = (address: string | URL | undefined) => {
  if (!address) return
  try {
    tell({ kind: 'address', address: new URL(address, document.baseURI).href })
  } catch (error) {
    console.warn('[link]', error)
  }
}

const openWindow = window.open.bind(window)
window.open = (address, name, features) => {
  if (name === 'slidmere-audience' && (!address || String(address) === 'about:blank')) {
    tell({ kind: 'audience', display: Number(/\bdisplay=(\d+)/.exec(features ?? '')?.[1] ?? 0) })
    const audience = openWindow('about:blank', name, 'popup')
    const onChange = () => audience?.document.fullscreenElement || tell({ kind: 'audience-left' })
    // The page writes the document at once, and with that all listeners go.
    setTimeout(() => audience?.addEventListener('fullscreenchange', onChange))
    // The cable of the projector may have been out for a moment.
    const screens = screen as Partial<EventTarget>
    const onScreens = () => {
      if (audience && !audience.closed) tell({ kind: 'audience-left' })
      else screens.removeEventListener?.('change', onScreens)
    }
    screens.addEventListener?.('change', onScreens)
    return audience
  }
  openOutside(address)
  return null
}

const followLink = (event: MouseEvent) => {
  if (isForeign || event.defaultPrevented) return
  const link = event.composedPath().find(node => node instanceof HTMLAnchorElement)
  if (!link?.href || link.hasAttribute('download')) return
  const here = link.href.split('#')[0] === location.href.split('#')[0] && link.hash
  if (here && event.type === 'click' && !link.target) return
  event.preventDefault()
  // In text that is being edited a click places the caret, and the editor decides what opens a link.
  const isEdited = event.composedPath().some((node: any) => node.isContentEditable || node.editContext)
  const isDefused = !link.getAttribute('href')
  if (!here && !isEdited && !isDefused) openOutside(link.href)
}
listenLast('click', followLink)
listenLast('auxclick', followLink)

// What is dropped beside every place that takes it would be opened in place of the page.
const refuseDrop = (event: DragEvent) => {
  const types = event.dataTransfer?.types ?? []
  const target = event.composedPath()[0]
  const isText = target instanceof HTMLElement && (target.isContentEditable || 'value' in target)
  if (event.defaultPrevented || !(types.includes('Files') || (types.includes('text/uri-list') && !isText)))
    return
  event.preventDefault()
  if (event.dataTransfer) event.dataTransfer.dropEffect = 'none'
}
listenLast('dragover', refuseDrop)
listenLast('drop', refuseDrop)

// Where the page shows no menu of its own, the program's stands in place of the browser's.
listenLast('contextmenu', event => {
  if (event.defaultPrevented) return
  event.preventDefault()
  window.dispatchEvent(new CustomEvent('quorvel-menu', { detail: event }))
})

// Whatever else would leave the page: scripts, forms, the mouse's back button.
scope.navigation?.addEventListener('navigate', (event: any) => {
  if (isForeign || event.hashChange || event.downloadRequest !== null || !event.cancelable) return
  if (event.destination.sameDocument) return
  event.preventDefault()
  if (event.navigationType === 'reload') tell({ kind: 'reload' })
  else if (event.navigationType !== 'traverse') openOutside(event.destination.url)
})
