// The gate: every command states what it needs of a protected sheet, and is wrapped here, once.

import type { ProtectAction } from '../model/protection'
import type { SheetCommands } from './contract'
import type { SheetController } from './controller'
import { isOneCell } from './selection'

/**
 * An action that the sheet's protection must allow; "never": not on a protected sheet; "structure": not in a workbook
 * whose structure is protected; "cells": nothing beyond the guard that every cell write passes.
 */
export type Need = ProtectAction | 'never' | 'structure' | 'cells'

export interface Operation<Args extends unknown[], Result> {
  needs: Need | ((...args: Args) => Need)
  /** An open edit is committed first. */
  commits?: boolean
  /** It works on one block of cells: with several selected areas it does nothing, and the user is told. */
  onOneArea?: boolean | ((...args: Args) => boolean)
  /** What it writes in the selected cell is an entry: others follow in the cells that stood next (`EntryRun`). */
  isEntry?: boolean
  /** About how many cells it writes. With many it runs a moment later, behind the waiting sign. */
  size?: (ctl: SheetController, ...args: Args) => number
  /**
   * What it writes before it returns is one undo step; after an `await` it writes through `ctl.apply`. A promise that it
   * returns stands for work: one that waits for the user's answer returns nothing.
   */
  run: (ctl: SheetController, ...args: Args) => Result
}

export interface LiveValue<T> {
  /** Read at every change of the screen while something shows it: it must be cheap. */
  read: (ctl: SheetController) => T
}

export type Members<Group> = {
  [Name in keyof Group]-?: Group[Name] extends (...args: infer Args) => infer Result
    ? Operation<Args, Result>
    : LiveValue<Group[Name]>
}

export interface CommandGroup {
  /** The member of `SheetCommands` that holds them, such as "view"; several groups may share one. */
  inside?: keyof SheetCommands
  members: Record<string, Operation<any[], unknown> | LiveValue<unknown>>
}

export function commandGroup<Group>(members: Members<Group>, inside?: keyof SheetCommands): CommandGroup {
  return { inside, members: members as CommandGroup['members'] }
}

export function buildCommands(ctl: SheetController, groups: readonly CommandGroup[]): SheetCommands {
  const commands: Record<string, any> = {}
  for (const { inside, members } of groups) {
    if (inside) commands[inside] ??= {}
    const holder = inside ? commands[inside] : commands
    for (const [name, member] of Object.entries(members)) {
      // Not configurable: a name that two groups claim fails here.
      const property = 'read' in member ? { get: () => member.read(ctl) } : { value: gated(ctl, member) }
      Object.defineProperty(holder, name, { ...property, enumerable: true })
    }
  }
  return commands as SheetCommands
}

const ONE_AREA = 'يعمل هذا الأمر على منطقة واحدة. حدد منطقة واحدة وأعد المحاولة.'

/** False when several areas are selected, for what works on one; the user is told. */
export function isOnOneArea(ctl: SheetController): boolean {
  const isOne = !ctl.sel.areas?.length
  if (!isOne) ctl.toast(ONE_AREA)
  return isOne
}

function gated(ctl: SheetController, operation: Operation<any[], unknown>) {
  const { needs, commits, onOneArea, isEntry, size, run } = operation
  return (...args: unknown[]) => {
    const need = typeof needs === 'function' ? needs(...args) : needs
    if (!ctl.protection.permits(need)) return
    const takesOne = typeof onOneArea === 'function' ? onOneArea(...args) : onOneArea
    if (takesOne && !isOnOneArea(ctl)) return
    if (commits && !ctl.editing.commit('none')) return
    const result = ctl.applyLarge(need, size?.(ctl, ...args) ?? 0, () => run(ctl, ...args))
    if (isEntry && isOneCell(ctl.sheet, ctl.sel.range)) ctl.run.type(ctl.sheet)
    ctl.returnFocus()
    return result instanceof Promise ? ctl.returnFocusAfter(result) : result
  }
}
