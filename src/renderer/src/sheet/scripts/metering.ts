// Metering: a WebAssembly module is rewritten so that no loop of it runs for long without reading the clock.
//
// QuickJS asks its interrupt handler only between a script's own steps, never inside a built-in function, and
// `[].includes.call({ length: 2 ** 53 }, 1)` is one step. The clock is an import: whoever supplies it can throw from
// there, through all of the module's frames, where no script can catch it.

export interface Metered {
  binary: Uint8Array<ArrayBuffer>
  /** The import that is called. */
  clock: { module: string; name: string }
}

const SECTION = { types: 1, imports: 2, globals: 6, code: 10 }
const LOOP = 0x03
const F64 = 0x7c
/** Rounds of loops between two readings, as a signed number of two bytes: 2,048. */
const ROUNDS = [0x80, 0x10]

/** The instructions that numbers follow: first, last, and how many numbers. */
const WITH_NUMBERS = [
  [0x02, 0x04, 1], // block, loop, if
  [0x0c, 0x0d, 1], // br, br_if
  [0x10, 0x10, 1], // call
  [0x11, 0x11, 2], // call_indirect
  [0x20, 0x26, 1], // locals, globals, tables
  [0x28, 0x3e, 2], // loads and stores
  [0x3f, 0x42, 1], // memory size and growth, integer constants
]
const NUMBERS = new Uint8Array(256)
for (const [first, last, count] of WITH_NUMBERS) NUMBERS.fill(count, first, last + 1)
/** The same after the prefix 0xfc: conversions, then bulk memory. */
const PREFIXED_NUMBERS = [0, 0, 0, 0, 0, 0, 0, 0, 2, 1, 2, 1]
const LAST_PLAIN = 0xc4

class Reader {
  at = 0
  constructor(readonly bytes: Uint8Array) {}

  get done(): boolean {
    return this.at >= this.bytes.length
  }
  byte(): number {
    return this.bytes[this.at++]
  }
  number(): number {
    let value = 0
    for (let scale = 1; ; scale *= 128) {
      const byte = this.byte()
      value += (byte & 127) * scale
      if (!(byte & 128)) return value
    }
  }
  /** Bytes that follow their count. */
  sized(): Uint8Array {
    const size = this.number()
    this.at += size
    return this.bytes.subarray(this.at - size, this.at)
  }
  list<T>(read: () => T): T[] {
    return Array.from({ length: this.number() }, read)
  }
}

type Bytes = ArrayLike<number>

const encoded = (n: number): number[] => (n < 128 ? [n] : [(n & 127) | 128, ...encoded(n >>> 7)])

function joined(parts: readonly Bytes[]): Uint8Array<ArrayBuffer> {
  const whole = new Uint8Array(parts.reduce((size, part) => size + part.length, 0))
  let at = 0
  for (const part of parts) {
    whole.set(part, at)
    at += part.length
  }
  return whole
}

/** The clock is the one imported function that takes nothing and gives a float. */
function findClock(typeSection: Uint8Array, importSection: Uint8Array) {
  const types = new Reader(typeSection)
  const isClockType = types.list(() => {
    types.byte()
    const [takes, gives] = [types.sized(), types.sized()]
    return !takes.length && gives.length === 1 && gives[0] === F64
  })
  const imports = new Reader(importSection)
  const text = () => new TextDecoder().decode(imports.sized())
  const functions = imports
    .list(() => {
      const [module, name, kind, detail] = [text(), text(), imports.byte(), imports.number()]
      if (kind === 0) return [{ module, name, isClock: isClockType[detail] }]
      if (kind !== 2) throw new Error(`metering: an import of the kind ${kind}`)
      imports.number() // a memory's least size; its greatest follows when it has one
      if (detail & 1) imports.number()
      return []
    })
    .flat()
  const index = functions.findIndex(({ isClock }) => isClock)
  if (index < 0) throw new Error('metering: the module imports no clock')
  return { ...functions[index], index }
}

function skipOperands(code: Reader, opcode: number): void {
  let numbers: number | undefined = NUMBERS[opcode]
  if (opcode === 0x0e)
    numbers = code.number() + 1 // br_table
  else if (opcode === 0x43)
    code.at += 4 // f32.const
  else if (opcode === 0x44)
    code.at += 8 // f64.const
  else if (opcode === 0xfc) numbers = PREFIXED_NUMBERS[code.number()]
  else if (opcode > LAST_PLAIN) numbers = undefined
  if (numbers === undefined) throw new Error(`metering: unknown instruction ${opcode}`)
  while (numbers--) code.number()
}

function meterFunction(body: Uint8Array, tick: Bytes): Bytes[] {
  const code = new Reader(body)
  code.list(() => [code.number(), code.byte()]) // its locals
  const parts: Bytes[] = []
  let copied = 0
  while (!code.done) {
    const opcode = code.byte()
    skipOperands(code, opcode)
    if (opcode !== LOOP) continue
    parts.push(body.subarray(copied, code.at), tick)
    copied = code.at
  }
  const whole = joined([...parts, body.subarray(copied)])
  return [encoded(whole.length), whole]
}

export function meter(binary: Uint8Array): Metered {
  const file = new Reader(binary.subarray(8))
  const sections = new Map<number, Uint8Array>()
  while (!file.done) sections.set(file.byte(), file.sized())
  const clock = findClock(sections.get(SECTION.types)!, sections.get(SECTION.imports)!)

  // The counter is a further global, after all others: no index changes.
  const globals = new Reader(sections.get(SECTION.globals)!)
  const counter = globals.number()
  const mutableInteger = [0x7f, 0x01, 0x41, ...ROUNDS, 0x0b]
  sections.set(
    SECTION.globals,
    joined([encoded(counter + 1), globals.bytes.subarray(globals.at), mutableInteger]),
  )

  const get = [0x23, ...encoded(counter)]
  const set = [0x24, ...encoded(counter)]
  const tick = joined([
    [...get, 0x41, 1, 0x6b, ...set], // counter -= 1
    [...get, 0x45, 0x04, 0x40], // if (counter == 0) {
    [0x41, ...ROUNDS, ...set], //   counter = ROUNDS
    [0x10, ...encoded(clock.index), 0x1a, 0x0b], //   clock() }
  ])
  const code = new Reader(sections.get(SECTION.code)!)
  const functions = code.list(() => meterFunction(code.sized(), tick))
  sections.set(SECTION.code, joined([encoded(functions.length), ...functions.flat()]))

  const rest = [...sections].flatMap(([id, section]) => [[id], encoded(section.length), section])
  return { binary: joined([binary.subarray(0, 8), ...rest]), clock }
}
