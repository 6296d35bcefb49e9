// `window.__slidmere`: the open editor, for programs that drive the window.

import type { Controller, PointCommands, Slice } from '../../commands'
import type { ElementPatch, SlidePatch } from '../../model'

export type Automation = ReturnType<typeof automationOf>

declare global {
  var __slidmere: Automation | undefined
}

function automationOf(controller: Controller) {
  const { deck, host } = controller
  const currentId = () => controller.slide?.id ?? ''
  return {
    deck: () => deck.toData(),
    slideIndex: () => controller.index,
    selected: () => [...controller.state.selected],
    zoom: () => controller.scale,
    select: (ids: string[]) => controller.set({ selected: [...ids] }),
    goTo: (index: number) => controller.goTo(deck.ids()[index]),
    edit: (id?: string | null) => controller.edit(id ?? null),
    setEl: (id: string, patch: ElementPatch) => deck.updateEl(currentId(), id, patch),
    setSlide: (patch: SlidePatch) => deck.setSlide(currentId(), patch),
    /** Calls a command by its name; the name of a value reads it. */
    cmd(name: string, ...args: unknown[]): unknown {
      if (!Object.hasOwn(controller.cmd, name)) throw new Error(`no command "${name}"`)
      const member: unknown = controller.cmd[name as keyof PointCommands]
      return typeof member === 'function' ? member.apply(controller.cmd, args) : member
    },
    insertMediaBytes(base64: string, type: string, kind: 'audio' | 'video') {
      const bytes = Uint8Array.from(atob(base64), letter => letter.charCodeAt(0))
      return controller.cmd.insertMedia(new Blob([bytes], { type }), kind)
    },
    tableCell(row: number, col: number) {
      const table = controller.selection.find(({ kind }) => kind === 'table')
      if (table) controller.set({ tableCell: { el: table.id, row, col } })
    },
    /** Like a change from the server. Such a change is not sent, and the server could apply no later one without it. */
    remoteSlide(index: number, patch: SlidePatch) {
      deck.setSlide(deck.ids()[index], patch, host.remote)
      host.resync()
    },
  }
}

export const automationSlice: Slice = controller => {
  const automation = automationOf(controller)
  globalThis.__slidmere = automation
  return {
    onClose() {
      if (globalThis.__slidmere === automation) globalThis.__slidmere = undefined
    },
  }
}
