// What the program weighs.
import { readdirSync, readFileSync } from 'node:fs'

/** Memory of a process and all that it started, each shared page counted once, in MB. */
export function memoryOf(pid: number): number {
  const parentOf = (id: string) => {
    try {
      return Number(readFileSync(`/proc/${id}/stat`, 'utf8').split(') ')[1]!.split(' ')[1])
    } catch {
      return 0 // it has ended
    }
  }
  const ids = readdirSync('/proc').filter(name => /^\d+$/.test(name))
  const parents = new Map(ids.map(id => [Number(id), parentOf(id)]))
  const belongs = (id: number | undefined): boolean =>
    id === pid || (id !== undefined && id > 1 && belongs(parents.get(id)))
  let kib = 0
  for (const id of parents.keys()) {
    if (!belongs(id)) continue
    const text = readFileSync(`/proc/${id}/smaps_rollup`, 'utf8')
    kib += Number(/^Pss:\s+(\d+)/m.exec(text)?.[1] ?? 0)
  }
  return kib / 1024
}
