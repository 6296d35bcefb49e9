// Number fields take Arabic and Persian digits: the browser drops them before any code sees them.

import { latinNumerals } from '../../../common/digits'

function onBeforeInput(event: InputEvent): void {
  const { target, data } = event
  if (!(target instanceof HTMLInputElement) || target.type !== 'number' || !data) return
  const latin = latinNumerals(data)
  if (latin === data) return
  event.preventDefault()
  document.execCommand('insertText', false, latin)
}

// Here and not in a component: every number field of every app is meant.
if (typeof window !== 'undefined') window.addEventListener('beforeinput', onBeforeInput, true)
