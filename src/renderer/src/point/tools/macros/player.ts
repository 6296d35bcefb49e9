// The player: does a macro's steps through the interface, as the keyboard and the pointer would.

import { tr, trWith } from '../../../i18n'
import { ALL_BUTTONS, fillRibbon, type KeyStep, type MacroStep, pressRibbon, sendKey } from '../../../macros'
import type { Controller } from '../../commands'
import { editByKey, openText, typeText } from './openText'

const SETTLE_MS = 80
/** For a box to open: a preview may stand in for the slide meanwhile. */
const LOOKS = 40

/** The browser reaches the clipboard only for a real key. */
const CLIPBOARD = new Map<string, 'copy' | 'cut' | 'paste'>([
  ['c', 'copy'],
  ['x', 'cut'],
  ['v', 'paste'],
])

const settle = () => new Promise(resolve => setTimeout(resolve, SETTLE_MS))

/** Answers why it stopped, or null. The signal ends it without a word. */
export async function playPointMacro(
  steps: readonly MacroStep[],
  controller: Controller,
  signal: AbortSignal,
): Promise<string | null> {
  await settle() // until a dialog that was just closed has given the keyboard back
  for (const [index, step] of steps.entries()) {
    if (signal.aborted) return null
    const problem = await playStep(controller, step, index + 1)
    if (problem && !signal.aborted) return problem
  }
  return null
}

async function playStep(controller: Controller, step: MacroStep, number: number): Promise<string | null> {
  if (step.kind === 'click' || step.kind === 'field') {
    const isDone = await (step.kind === 'field' ? fillRibbon(step) : pressRibbon(step, ALL_BUTTONS))
    return isDone ? null : trWith('الخطوة {0}: لم يُعثر على «{1}»', number, tr(step.label))
  }
  if (step.kind === 'key') await pressKey(controller, step)
  else if (!(await write(controller, step.text)))
    return trWith('الخطوة {0}: لا يوجد مربع نص قيد التحرير', number)
  await settle()
  return null
}

async function enterText(controller: Controller): Promise<HTMLElement | undefined> {
  for (let look = 0; look < LOOKS && !openText(controller.canvas); look++) await settle()
  const area = openText(controller.canvas)
  if (controller.typing) controller.focus()
  else area?.focus({ preventScroll: true })
  return area
}

async function write(controller: Controller, text: string): Promise<boolean> {
  // The first letter opens a selected placeholder that is still empty.
  if (!controller.state.editingId && controller.canvas)
    sendKey(controller.canvas, { kind: 'key', key: text[0], ctrl: false, shift: false, alt: false })
  if (!(await enterText(controller))) return false
  await typeText(text)
  return true
}

async function pressKey(controller: Controller, step: KeyStep): Promise<void> {
  const area = controller.state.editingId && (await enterText(controller))
  if (!area) {
    controller.canvas?.focus({ preventScroll: true })
    sendKey(controller.canvas ?? document.body, step)
    return
  }
  const clipboard = step.ctrl && !step.alt && CLIPBOARD.get(step.key)
  if (clipboard) await controller.cmd[clipboard]()
  else if (sendKey(area, step)) editByKey(step)
}
