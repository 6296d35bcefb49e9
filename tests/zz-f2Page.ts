/*
 * Measures in a browser page what it costs to pass large data to a worker and back. One phase
 * posts 100 MiB and waits for its length; the next receives twenty long strings, ended by the
 * message 1.
 */
import { READERS } from '../src/renderer/src/editor/formats/reading'
export * from './bench/filesPage'
export const keep = () => Object.keys(READERS)
export async function phases(): Promise<string> {
  const out: string[] = []
  const data = new Uint8Array(100 * 2 ** 20).fill(7)
  const w = new Worker(URL.createObjectURL(new Blob(['onmessage = e => { if (e.data.n) { const s = "x".repeat(5600000); let i=0; for (; i < 20; i++) postMessage({ p: s + i }); postMessage(1) } else postMessage(e.data.length) }'])))
  const next = () => new Promise<any>(r => { w.onmessage = e => r(e.data) })
  let t = performance.now()
  const a = next()
  // The first figure stops when postMessage returns, the second when the reply arrives; both count
  // from the same start.
  w.postMessage(data); out.push('post ' + Math.round(performance.now() - t)); await a; out.push('back ' + Math.round(performance.now() - t))
  t = performance.now(); let last = t; let max = 0
  // The maximum is the longest single read of e.data, not the gap between messages.
  await new Promise<void>(r => { w.onmessage = e => { const n = performance.now(); void e.data; max = Math.max(max, performance.now() - n); last = n; if (e.data === 1) r() }; w.postMessage({ n: 1 }) })
  out.push('pictures ' + Math.round(performance.now() - t) + ' max ' + max)
  return out.join(', ')
}
