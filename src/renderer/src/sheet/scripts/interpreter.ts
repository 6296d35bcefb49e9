// The interpreter: QuickJS in a WebAssembly instance of its own, which is made for one run and then dropped whole.
// Nothing of the page is in it but one function, which takes a text and gives a text.

import variant from '@jitl/quickjs-wasmfile-release-sync'
import { newQuickJSWASMModuleFromVariant, newVariant, type QuickJSWASMModule } from 'quickjs-emscripten-core'
import type { ScriptOutcome } from './contract'
import GUEST_INTL from './guest/intl.js?raw'
import GUEST_MODEL from './guest/objectModel.js?raw'
import GUEST_SCOPE from './guest/scope.js?raw'
import { FAILURES, LIMIT_MEMORY, LIMIT_RESULT, LIMIT_STACK } from './limits'
import { interpreterBinary } from './loading'
import { type Metered, meter } from './metering'

/** Takes a call as JSON text; answers with JSON text, or with nothing. */
export type HostFunction = (call: string) => string | undefined

const PAGE = 65_536
const FIRST_MEMORY = 16 << 20

let compiled: Promise<{ module: WebAssembly.Module; clock: Metered['clock'] }> | undefined

function compiledInterpreter() {
  compiled ??= interpreterBinary()
    .then(meter)
    .then(async ({ binary, clock }) => ({ module: await WebAssembly.compile(binary), clock }))
  compiled.catch(() => {
    compiled = undefined // the next run tries again
  })
  return compiled
}

/** `checkTime` is called every few microseconds of the interpreter's work; what it throws ends the run. */
export async function newInterpreter(checkTime: () => void): Promise<QuickJSWASMModule> {
  const { module, clock } = await compiledInterpreter()
  const wasmMemory = new WebAssembly.Memory({ initial: FIRST_MEMORY / PAGE, maximum: LIMIT_MEMORY / PAGE })
  return new Promise((resolve, reject) => {
    const instantiateWasm = (
      imports: WebAssembly.Imports,
      done: (instance: WebAssembly.Instance) => void,
    ) => {
      imports[clock.module][clock.name] = () => {
        checkTime()
        return Date.now()
      }
      WebAssembly.instantiate(module, imports).then(done).catch(reject)
      return {}
    }
    const own = newVariant(variant, { wasmMemory, emscriptenModule: { instantiateWasm } })
    newQuickJSWASMModuleFromVariant(own).then(resolve, reject)
  })
}

/** What QuickJS says when it cannot go on. */
const EXHAUSTED = new Map<string, string>([
  ['out of memory', FAILURES.memory],
  ['out of memory in regexp execution', FAILURES.memory],
  ['string too long', FAILURES.memory],
  ['stack overflow', FAILURES.stack],
])

/**
 * Runs compiled text and all that it waits for: the guest has no timers, so a promise that is still pending then
 * stays so. Handles are not given back, since the instance is not used again.
 */
export function interpret(
  quickJs: QuickJSWASMModule,
  code: string,
  settings: object,
  host: HostFunction,
): ScriptOutcome {
  const runtime = quickJs.newRuntime({ maxStackSizeBytes: LIMIT_STACK })
  const vm = runtime.newContext()
  const door = vm.newFunction('host', call => {
    const answer = host(vm.getString(call))
    return answer === undefined ? undefined : vm.newString(answer)
  })
  const load = (text: string) => vm.unwrapResult(vm.evalCode(text, 'script', { type: 'global' }))
  const parts = [door, vm.newString(JSON.stringify(settings)), load(GUEST_MODEL), load(GUEST_INTL)]
  const guest = vm.unwrapResult(vm.callFunction(load(GUEST_SCOPE), vm.undefined, parts))
  const tell = (name: string, value = vm.undefined) =>
    vm.callFunction(vm.getProp(guest, name), vm.undefined, value)

  const ran = vm.evalCode(code, 'script', { type: 'global' })
  const told = ran.error ? tell('failed', ran.error) : tell('returned', ran.value)
  while (runtime.hasPendingJob()) runtime.executePendingJobs()
  const asked = tell('outcome')
  // These two catch whatever a script throws: they fail only where nothing more can be allocated.
  if (told.error || asked.error) return { ok: false, error: FAILURES.memory }
  return outcomeOf(vm.getString(asked.value))
}

/** The first letter tells what the rest is. */
function outcomeOf(text: string): ScriptOutcome {
  const rest = text.slice(1, LIMIT_RESULT)
  if (text[0] === 'N') return { ok: true }
  if (text[0] === 'J' && text.length <= LIMIT_RESULT) return { ok: true, result: JSON.parse(rest) }
  if (text[0] === 'J' || text[0] === 'T') return { ok: true, result: rest }
  if (text[0] === 'E') return { ok: false, error: EXHAUSTED.get(rest) ?? rest }
  return { ok: false, error: text === 'P' ? FAILURES.pending : FAILURES.memory }
}
