// Measurements of drawings, baked pictures and the font list, in a real browser.
import { readdirSync, readFileSync } from 'node:fs'
import { openSourcePage } from '../drawing/page'

const PAGE = 'tests/bench/drawingPage.ts'

export interface Measurement {
  name: string
  value: number
  unit: string
  wanted: string
}

export async function run(): Promise<Measurement[]> {
  const source = await openSourcePage(PAGE)
  try {
    // 7919 has no factor in common with 1,500, so the numbers are all different and unsorted: 0,
    // 419, 838 and so on. Names with an odd index are partly Arabic, so both scripts are in the
    // list.
    const families = Array.from(
      { length: 1500 },
      (_, i) => `Family ${(i * 7919) % 1500} ${i % 2 ? 'خط' : 'Sans'}`,
    )
    // An init script runs before the page's own scripts, but only from the next load on. The page
    // is already open, so the list of fonts takes effect with the reload below.
    await source.page.addInitScript(`globalThis.quorvel = { fonts: {
      system: async () => ${JSON.stringify(families)},
      downloaded: async () => [],
      onAdded: () => () => undefined,
    } }`)
    await source.page.reload()
    const drawings = await source.call<{ median: number; themeChange: number }>(PAGE, 'timeDrawings')
    const fonts = await source.call<number>(PAGE, 'timeFonts')

    const before = pageMemory()
    let peak = before
    // Memory is sampled ten times a second while the page works, so a shorter peak between two
    // samples can be missed. The figure is the highest sample itself, not the growth since
    // `before`.
    const watch = setInterval(() => {
      peak = Math.max(peak, pageMemory())
    }, 100)
    const baking = await source.call<{ stall: number; seconds: number }>(PAGE, 'bakePhotographs', 50)
    clearInterval(watch)

    return [
      { name: 'a drawing, median', value: drawings.median, unit: 'ms', wanted: 'under 2' },
      {
        name: 'theme change with 200 drawings',
        value: drawings.themeChange,
        unit: 'ms',
        wanted: 'under 300',
      },
      { name: 'list of 1,500 font families', value: fonts, unit: 'ms', wanted: 'under 5' },
      { name: 'baking 50 photographs, memory', value: peak, unit: 'MB', wanted: 'under 1000' },
      { name: 'baking 50 photographs, longest stall', value: baking.stall, unit: 'ms', wanted: 'under 100' },
      { name: 'baking 50 photographs', value: baking.seconds, unit: 's', wanted: 'no limit' },
    ]
  } finally {
    await source.close()
  }
}

/** MB that the page's own process and its workers hold: the largest page among this process's descendants. */
function pageMemory(): number {
  const parents = new Map<number, number>()
  const pages: { id: number; memory: number }[] = []
  for (const name of readdirSync('/proc').filter(name => /^\d+$/.test(name))) {
    try {
      const status = readFileSync(`/proc/${name}/status`, 'utf8')
      // Reads the number after a name at the start of a line, and 0 if the line is missing. VmRSS
      // is given in kB: 204800 becomes 200 MB below.
      const fieldOf = (field: string) =>
        Number(new RegExp(`^${field}:\\s+(\\d+)`, 'm').exec(status)?.[1] ?? 0)
      parents.set(Number(name), fieldOf('PPid'))
      // The command line of a Chromium process names its type, and pages run in those of type
      // renderer.
      const isPage = readFileSync(`/proc/${name}/cmdline`, 'utf8').includes('--type=renderer')
      if (isPage) pages.push({ id: Number(name), memory: fieldOf('VmRSS') / 1024 })
    } catch {
      // the process has ended since it was listed
    }
  }
  // Climbs from parent to parent until it meets this process. It stops at id 0 or at a parent that
  // was not listed, so pages of other programs are left out. The map has to be complete first,
  // which is why this comes after the loop.
  const isOurs = (id: number | undefined): boolean => !!id && (id === process.pid || isOurs(parents.get(id)))
  // The leading 0 is the answer when no page is found. `Math.max` of nothing would be -Infinity.
  return Math.max(0, ...pages.filter(({ id }) => isOurs(id)).map(({ memory }) => memory))
}
