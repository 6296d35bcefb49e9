// The audience's window: an empty child of the page, which the host puts on a screen and the show draws into.

import { bridge } from '../../../../bridge'
import { hearEscape } from '../../lib/drag'
import { shieldSecondPresses } from '../../lib/secondPress'

const ROOT_ATTRIBUTES = ['dir', 'lang', 'data-app']
const STYLES_MS = 2000

/** Settled when the linked ones have loaded. */
function copyStyles(into: Document): Promise<unknown> {
  const sheets = [...document.querySelectorAll('style, link[rel="stylesheet"], link[rel="icon"]')]
  return Promise.all(
    sheets.map(sheet => {
      const copy = into.head.appendChild(into.importNode(sheet, true))
      return new Promise(resolve => {
        if (!sheet.matches('[rel="stylesheet"]')) resolve(null)
        for (const type of ['load', 'error']) copy.addEventListener(type, resolve)
        setTimeout(resolve, STYLES_MS)
      })
    }),
  )
}

/** Null when the page may not open it. */
export async function openAudience(display?: number | null): Promise<Window | null> {
  if (!navigator.userActivation.isActive) await bridge?.show.gesture()
  const audience = window.open('about:blank', 'slidmere-audience', display ? `display=${display}` : '')
  if (!audience) return null
  const page = audience.document
  // An empty page has no doctype, and would lay out tables and lines differently.
  page.write('<!doctype html><title>Slidmere</title><body style="margin: 0; background: black">')
  page.close()
  hearEscape(audience)
  shieldSecondPresses(audience)
  for (const name of ROOT_ATTRIBUTES) {
    const value = document.documentElement.getAttribute(name)
    if (value !== null) page.documentElement.setAttribute(name, value)
  }
  // Its keys and its menu would be the browser's: reload, print, new tab.
  for (const type of ['keydown', 'contextmenu', 'auxclick', 'dragover', 'drop'])
    audience.addEventListener(type, event => event.preventDefault())
  await copyStyles(page)
  return audience.closed ? null : audience
}
