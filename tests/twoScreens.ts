// Two screens for a test: Xorg with its dummy driver, since Xvfb has only one.
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { run } from './outside'

const SETTINGS = `
Section "ServerFlags"
  Option "AutoAddDevices" "false"
EndSection
Section "Device"
  Identifier "dummy"
  Driver "dummy"
  VideoRam 65536
EndSection
Section "Screen"
  Identifier "screen"
  Device "dummy"
  DefaultDepth 24
EndSection
`

/** The server's arguments. */
export function dummyServer(folder: string): string[] {
  const settings = join(folder, 'xorg.conf')
  writeFileSync(settings, SETTINGS)
  return ['-config', settings, '-logfile', join(folder, 'xorg.log'), '-noreset', '-novtswitch', '-sharevts']
}

const xrandrOf = (display: string) => (line: string) =>
  run('xrandr', ['-display', display, ...line.split(' ')])

/** Screens of these sizes, side by side from the left. */
export async function plugIn(display: string, sizes: readonly string[]): Promise<void> {
  const xrandr = xrandrOf(display)
  let left = 0
  for (const [i, size] of sizes.entries()) {
    const [w, h] = size.split('x').map(Number)
    const clock = ((w + 160) * (h + 30) * 60) / 1e6
    await xrandr(
      `--newmode m${i} ${clock} ${w} ${w + 48} ${w + 80} ${w + 160} ${h} ${h + 3} ${h + 8} ${h + 30}`,
    )
    await xrandr(`--addmode DUMMY${i} m${i}`)
    await xrandr(`--output DUMMY${i} --mode m${i} --pos ${left}x0${i ? '' : ' --primary'}`)
    left += w
  }
  await xrandr('--query') // only now does the last one count as connected
}

/** The second one, on the right of the first. */
export const plugOut = (display: string) => xrandrOf(display)('--output DUMMY1 --off')
export const plugInAgain = (display: string) =>
  xrandrOf(display)('--output DUMMY1 --mode m1 --right-of DUMMY0')
