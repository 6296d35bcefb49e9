// Slices: long reading written once, and run either at once or in short turns between which the page goes on.

/**
 * Work that yields wherever it may be interrupted, best every millisecond or so. A number tells how much of it is done, from
 * 0 to 1.
 */
export type Steps<T> = Generator<number | undefined, T, void>

/** A part of some work, which tells its share of the whole. */
export function* part<T>(steps: Steps<T>, from: number, to: number): Steps<T> {
  for (;;) {
    const next = steps.next()
    if (next.done) return next.value
    yield next.value === undefined ? undefined : from + (to - from) * next.value
  }
}

/** The same work for each of several things, one after the other. */
export function* eachPart<Item, T>(items: readonly Item[], steps: (item: Item) => Steps<T>): Steps<T[]> {
  const results: T[] = []
  for (const [i, item] of items.entries())
    results.push(yield* part(steps(item), i / items.length, (i + 1) / items.length))
  return results
}

/** How many cells or rows are read between two yields. */
export const STEP = 512

/** The same where each may be a formula that is worked out only now: one that searches a long list takes milliseconds. */
export const FORMULA_STEP = 8

const SLICE = 12 // ms

export function finish<T>(steps: Steps<T>): T {
  for (;;) {
    const next = steps.next()
    if (next.done) return next.value
  }
}

/** Goes on for one slice; null while the work is not done. */
export function runSlice<T>(
  steps: Steps<T>,
  tell?: (done: number) => void,
  length = SLICE,
): { value: T } | null {
  const end = performance.now() + length
  do {
    const next = steps.next()
    if (next.done) return next
    if (next.value !== undefined) tell?.(next.value)
  } while (performance.now() < end)
  return null
}

/** Lets keys and frames in. Not a timer, which waits 4 ms when repeated and a second in a hidden window. */
export function nextTurn(): Promise<void> {
  return new Promise(resolve => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => {
      port1.close()
      resolve()
    }
    port2.postMessage(null)
  })
}

/** The first slice runs before this returns. Null when the signal ended the work. */
export async function inSlices<T>(
  steps: Steps<T>,
  signal?: AbortSignal,
  tell?: (done: number) => void,
): Promise<T | null> {
  while (!signal?.aborted) {
    const done = runSlice(steps, tell)
    if (done) return done.value
    await nextTurn()
  }
  return null
}

/** A stable merge sort. */
export function* sortSteps<T>(list: readonly T[], compare: (a: T, b: T) => number): Steps<T[]> {
  let runs: T[][] = []
  const passes = 1 + Math.max(0, Math.ceil(Math.log2(list.length / STEP)))
  for (let i = 0; i < list.length; i += STEP) {
    runs.push(list.slice(i, i + STEP).sort(compare))
    yield i / list.length / passes
  }
  for (let pass = 1; runs.length > 1; pass++) {
    yield pass / passes
    const longer: T[][] = []
    for (let i = 0; i < runs.length; i += 2) longer.push(yield* merged(runs[i], runs[i + 1] ?? [], compare))
    runs = longer
  }
  return runs[0] ?? []
}

function* merged<T>(a: T[], b: T[], compare: (a: T, b: T) => number): Steps<T[]> {
  if (!b.length || compare(a[a.length - 1], b[0]) <= 0) return a.concat(b)
  const all: T[] = []
  let i = 0
  let j = 0
  while (i < a.length && j < b.length) {
    all.push(compare(a[i], b[j]) <= 0 ? a[i++] : b[j++])
    if (all.length % (8 * STEP) === 0) yield
  }
  return all.concat(a.slice(i), b.slice(j))
}

/** A sorted copy; half a million numbers sorted at once would hold the page up. */
export function* sortNumberSteps(list: readonly number[]): Steps<Float64Array> {
  const { length } = list
  let sorted = new Float64Array(length)
  for (let start = 0; start < length; start += RUN) {
    const run = sorted.subarray(start, start + RUN)
    for (let i = 0; i < run.length; i++) run[i] = list[start + i]
    run.sort()
    yield
  }
  let next = new Float64Array(length)
  for (let size = RUN; size < length; size *= 2) {
    for (let start = 0; start < length; start += 2 * size) {
      const [middle, end] = [Math.min(start + size, length), Math.min(start + 2 * size, length)]
      let a = start
      let b = middle
      for (let i = start; i < end; i++) {
        next[i] = b >= end || (a < middle && sorted[a] <= sorted[b]) ? sorted[a++] : sorted[b++]
        if (i % RUN === 0) yield
      }
    }
    ;[sorted, next] = [next, sorted]
  }
  return sorted
}
const RUN = 16 * STEP
