// The command object: all that the ribbon, the keys and automation can read and do.

import type { Controller } from './controller'

/**
 * The sum of the listed groups. A group adds its members from its own folder:
 *
 *     declare module '../../commands/contract' {
 *       interface PointCommands extends DesignCommands {}
 *     }
 */
// biome-ignore lint/suspicious/noEmptyInterface: the groups fill it
export interface PointCommands {}

/** Values are getters, so that each is worked out when it is read. */
export type CommandGroup<Members extends object = object> = (controller: Controller) => Members

/** The members of a list of groups, as one type. */
export type SumOf<Groups> = Groups extends readonly [CommandGroup<infer Members>, ...infer Rest]
  ? Members & SumOf<Rest>
  : unknown

/** Spreading the groups would read their getters once and for all. */
export function joinGroups<const Groups extends readonly CommandGroup[]>(groups: Groups) {
  return (controller: Controller): SumOf<Groups> => {
    const commands = {}
    for (const group of groups) {
      Object.defineProperties(commands, Object.getOwnPropertyDescriptors(group(controller)))
    }
    return commands as SumOf<Groups>
  }
}

/** What every listed component is given. It is drawn again after every change of the deck or of the editor. */
export interface PointProps {
  controller: Controller
  cmd: PointCommands
}
