/*
 * Measures where the editor spends its time in a real page and logs the result without asserting
 * anything. WHAT picks the work: "early" types at once after opening, while "keys", "replace" and
 * "remote" wait for the check of the text first. The browser's profiler runs around that work, and
 * its samples are then summed by function into two lists. Without a known WHAT the profile shows
 * the page after the wait, with no work added.
 */
import { test } from 'vitest'
import { openSourcePage } from '../drawing/page'
import { loadModule } from './load'
const PAGE = 'tests/bench/editorPage.ts'
/**
 * Self time goes to the function that was running at a sample, total time to every function on its
 * stack.
 */
export function top(profile: any, n = 25) {
  const byId = new Map<number, any>(profile.nodes.map((n: any) => [n.id, n]))
  // The profile's nodes name only their children, so the way up from a sample to the root has to
  // be built first.
  const parent = new Map<number, number>()
  for (const node of profile.nodes) for (const c of node.children ?? []) parent.set(c, node.id)
  const self: Record<string, number> = {}, total: Record<string, number> = {}
  profile.samples.forEach((id: number, i: number) => {
    // The profiler counts in microseconds; from here on it is milliseconds.
    const dt = profile.timeDeltas[i] / 1000
    const name = (n: any) => `${n.callFrame.functionName || '(anon)'}@${n.callFrame.url.split('/').pop()?.split('?')[0]}:${n.callFrame.lineNumber}`
    self[name(byId.get(id))] = (self[name(byId.get(id))] ?? 0) + dt
    // Counts a function once for each sample however often it recurs: on a stack a, b, a, a sample
    // of 0.5 ms adds 0.5 to "a", not 1.
    const seen = new Set<string>()
    for (let at: number | undefined = id; at !== undefined; at = parent.get(at)) { const k = name(byId.get(at)); if (!seen.has(k)) { seen.add(k); total[k] = (total[k] ?? 0) + dt } }
  })
  const list = (r: Record<string, number>, m: number) => Object.entries(r).sort((a, b) => b[1] - a[1]).slice(0, m).map(([k, v]) => `${v.toFixed(0).padStart(6)} ${k}`).join('\n')
  return `SELF\n${list(self, n)}\nTOTAL\n${list(total, n * 2)}`
}
test('x', async () => {
  const s = await openSourcePage()
  await s.page.addInitScript(`globalThis.quorvel = { spell: { check: async words => { await new Promise(r => setTimeout(r, 200)); return words.filter(w => w.startsWith('zz')) } } }`)
  await s.page.reload()
  await loadModule(s, PAGE)
  await s.call(PAGE, 'open', true)
  const c = await s.page.context().newCDPSession(s.page)
  await c.send('Profiler.enable'); await c.send('Profiler.setSamplingInterval', { interval: 500 })
  const what = process.env.WHAT
  const start = async () => { await c.send('Profiler.start') }
  if (what === 'early') {
    await start()
    await s.call(PAGE, 'startTyping')
    for (let i = 0; i < 30; i++) { await s.page.keyboard.press('a'); await s.page.waitForTimeout(120) }
    console.log((await s.call<number[]>(PAGE, 'keyTimes')).map(Math.round).join(' '))
  } else {
    // Waits about 10 seconds at most and then goes on, checked or not.
    for (let i = 0; !(await s.call<boolean>(PAGE, 'isChecked')) && i < 50; i++) await s.page.waitForTimeout(200)
    await s.page.waitForTimeout(4000)
    await start()
    if (what === 'replace') console.log(await s.call(PAGE, 'replaceEverywhere', 'people', 'persons', {}))
    if (what === 'remote') console.log((await s.call<number[]>(PAGE, 'remoteEdits', 40)).map(Math.round).join(' '))
    if (what === 'keys') {
      await s.call(PAGE, 'startTyping')
      for (let i = 0; i < 30; i++) { await s.page.keyboard.press('a'); await s.page.waitForTimeout(120) }
      console.log((await s.call<number[]>(PAGE, 'keyTimes')).map(Math.round).join(' '))
    }
  }
  const { profile } = await c.send('Profiler.stop')
  console.log(top(profile))
  await s.close()
}, 400_000)
