// Draws the components of a list in their order.

import type { Controller } from './controller'
import type { Part, SlotName } from './lists'

interface PartsProps<More> {
  controller: Controller
  parts: readonly Part<More>[]
  more?: More
}

export function Parts<More>({ controller, parts, more }: PartsProps<More>) {
  return parts.map((Part, i) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the lists never change
    <Part key={i} controller={controller} cmd={controller.cmd} {...(more as More)} />
  ))
}

interface SlotProps {
  controller: Controller
  name: SlotName
  close?: () => void
}

export function Slot({ controller, name, close }: SlotProps) {
  return <Parts controller={controller} parts={controller.lists.slots[name] ?? []} more={{ close }} />
}
