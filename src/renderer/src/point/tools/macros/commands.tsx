// The commands of macros, with their two dialogs and their shortcuts.

import { MacrosDialog, RecordMacroDialog, readMacros, shortcutOf } from '../../../macros'
import type { Controller, DialogEntry, KeyEntry, KeyPress } from '../../commands'
import { MACROS_KEY, macrosOf } from './state'

/**
 * Recording is a readonly value that the menu and the status bar read to choose what they show,
 * while the three methods change things through macrosOf or open a dialog.
 */
export interface MacroCommands {
  readonly macros: {
    readonly recording: boolean
    show(): void
    record(): void
    stop(): void
  }
}

declare module '../../commands/contract' {
  interface PointCommands extends MacroCommands {}
}

const NOTE =
  'وحدات الماكرو هنا تسجّل أزرار الشريط وقوائمه والمفاتيح والكتابة في مربعات النص، وتعيدها. ليست VBA مثل PowerPoint، ولا تعمل وحدات الماكرو الموجودة في ملفات PowerPoint هنا.'

/**
 * Both dialogs and the shortcut lookup use the same ydoc and MACROS_KEY. If one of them differed,
 * a macro saved in one place would not be found in another.
 */
const LIST_DIALOG: DialogEntry = {
  family: 'view',
  Dialog: ({ controller, onClose }) => (
    <MacrosDialog
      ydoc={controller.deck.ydoc}
      storageKey={MACROS_KEY}
      note={NOTE}
      onRun={macro => void macrosOf(controller).play(macro)}
      onClose={onClose}
    />
  ),
}

const RECORD_DIALOG: DialogEntry = {
  family: 'view',
  Dialog: ({ controller, onClose }) => (
    <RecordMacroDialog
      ydoc={controller.deck.ydoc}
      storageKey={MACROS_KEY}
      onStart={draft => {
        // The dialog closes before recording starts, so closing it comes ahead of the steps to
        // record.
        onClose()
        macrosOf(controller).start(draft)
      }}
      onClose={onClose}
    />
  ),
}

export const macroCommands = (controller: Controller): MacroCommands => ({
  macros: {
    // A getter, so each read asks for the present state; a plain value would stay as it was when
    // the commands were made.
    get recording() {
      return !!macrosOf(controller).recording
    },
    show: () => controller.openDialog(LIST_DIALOG),
    record: () => controller.openDialog(RECORD_DIALOG),
    stop: () => macrosOf(controller).stop(),
  },
})

/**
 * Finds the macro that a key press stands for, or undefined. The stored macros are read only after
 * the press has passed as a shortcut.
 */
function macroOf({ controller, event, inText }: KeyPress) {
  // A key that a macro sends does what it did when it was recorded.
  const isSent = !event.isTrusted && macrosOf(controller).playing
  // Only presses with Ctrl or Alt count, and none that come from inside text, so typing there
  // never starts a macro.
  const shortcut = (event.ctrlKey || event.altKey) && !inText && !isSent && shortcutOf(event)
  if (!shortcut) return undefined
  // If two macros share a shortcut, the first in the stored list is the one that runs.
  return readMacros(controller.deck.ydoc, MACROS_KEY).find(macro => macro.shortcut === shortcut)
}

/** A macro's shortcut goes before the editor's own. */
export const MACRO_KEYS: KeyEntry = {
  exclusive: true,
  // The lookup runs here and again in run, which therefore depends on no result kept between the
  // two.
  when: press => !!macroOf(press),
  run(press) {
    press.event.stopImmediatePropagation() // a recorder notes the steps that follow, and not this key
    const macro = macroOf(press)
    if (macro) void macrosOf(press.controller).play(macro)
  },
}
