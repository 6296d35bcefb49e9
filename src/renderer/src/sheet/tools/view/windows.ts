// The program's windows as the host knows them: arranging, hiding and pairing them, and scrolling with the partner.

import { bridge, type HiddenWindow, type WindowEntry, type WindowsState } from '../../../../../bridge'
import { commandGroup, type OpenListener, type SheetController, toolState } from '../../commands'
import { sameValue } from '../../model/plain'

export const ARRANGEMENTS = {
  tiled: 'متجانبة',
  horizontal: 'أفقية',
  vertical: 'عمودية',
  cascade: 'متتالية',
}
export type Arrangement = keyof typeof ARRANGEMENTS

interface WindowCommands {
  readonly windows: readonly WindowEntry[]
  readonly hiddenWindows: readonly HiddenWindow[]
  readonly sideBySideOn: boolean
  readonly syncOn: boolean
  arrange(how: Arrangement): void
  hideWindow(): void
  unhide(id: number): void
  focusWindow(id: number): void
  sideBySide(): void
  toggleSync(): void
  resetPosition(): void
}

declare module '../../commands/contract' {
  interface ViewCommands extends WindowCommands {}
}

interface KnownWindows {
  windows: readonly WindowEntry[]
  hidden: readonly HiddenWindow[]
  pair: WindowsState
}

const ASK_EVERY_MS = 4000

const known = toolState<KnownWindows>(() => ({
  windows: [],
  hidden: [],
  pair: { sideBySide: false, sync: false },
}))

/** The screens that their partner is scrolling right now: that is not told back. */
const led = new WeakSet<SheetController>()

const report = (error: unknown) => console.error('[windows]', error)

export const watchWindows: OpenListener = ctl => {
  const host = bridge?.windows
  if (!host) return
  const ask = () =>
    Promise.all([host.list(), host.hidden(), host.state()]).then(([windows, hidden, pair]) => {
      if (!sameValue({ windows, hidden, pair }, known.get(ctl))) known.set(ctl, { windows, hidden, pair })
    }, report)
  void ask()
  const timer = setInterval(ask, ASK_EVERY_MS)
  const stopAsking = host.onState(ask)
  const stopFollowing = host.onScroll(ratio => {
    led.add(ctl)
    ctl.grid?.scrollToRatio(ratio)
    led.delete(ctl)
  })
  return () => {
    clearInterval(timer)
    stopAsking()
    stopFollowing()
  }
}

export function leadPartner(ctl: SheetController, ratio: number): void {
  if (known.get(ctl).pair.sync && !led.has(ctl)) bridge?.windows.scrolled(ratio)
}

type Host = NonNullable<typeof bridge>['windows']

async function hideWindow(host: Host, { dialogs }: SheetController): Promise<void> {
  if (!(await host.hide())) await dialogs.info('إخفاء', 'هذه هي النافذة الوحيدة المفتوحة، فلا يمكن إخفاؤها.')
}

async function choosePartner({ dialogs }: SheetController, others: readonly WindowEntry[]) {
  if (others.length === 1) return others[0].id
  const options = others.map(({ id, title }) => ({ value: String(id), label: title, own: true }))
  const answer = await dialogs.form('مقارنة جنبًا إلى جنب', [
    { name: 'partner', label: 'مقارنة جنبًا إلى جنب مع', value: options[0].value, options },
  ])
  return answer && Number(answer.partner)
}

async function sideBySide(host: Host, ctl: SheetController): Promise<void> {
  if ((await host.state()).sideBySide) return host.sideBySide(null)
  const others = (await host.list()).filter(({ focused }) => !focused)
  if (!others.length)
    return ctl.dialogs.info('عرض جنبًا إلى جنب', 'افتح نافذة أخرى أولًا (نافذة جديدة، أو مصنفًا آخر).')
  const partner = await choosePartner(ctl, others)
  if (partner !== null) await host.sideBySide(partner)
}

/** A command that is a request to the host. */
const request = <Args extends unknown[]>(
  ask: (host: Host, ctl: SheetController, ...args: Args) => Promise<void>,
) => ({
  needs: 'cells' as const,
  run(ctl: SheetController, ...args: Args) {
    if (bridge) ctl.returnFocusAfter(ask(bridge.windows, ctl, ...args)).catch(report)
  },
})

export const WINDOWS = commandGroup<WindowCommands>(
  {
    windows: { read: ctl => known.get(ctl).windows },
    hiddenWindows: { read: ctl => known.get(ctl).hidden },
    sideBySideOn: { read: ctl => known.get(ctl).pair.sideBySide },
    syncOn: { read: ctl => known.get(ctl).pair.sync },
    arrange: request((host, _ctl, how: Arrangement) => host.arrange(how === 'horizontal' ? 'stacked' : how)),
    hideWindow: request(hideWindow),
    unhide: request((host, _ctl, id: number) => host.unhide(id)),
    focusWindow: request((host, _ctl, id: number) => host.focus(id)),
    sideBySide: request(sideBySide),
    toggleSync: request((host, ctl) => host.setSync(!known.get(ctl).pair.sync)),
    resetPosition: request(host => host.reset()),
  },
  'view',
)
