// Runs inside the interpreter, before the script: gives it its global scope, and keeps how it ended.
// Nothing here is a boundary. A script may change all of it; the host checks whatever arrives.

;(host, settings, makeObjectModel, makeIntl) => {
  const { parse, stringify } = JSON
  const { builtins, mostSteps, endless } = parse(settings)
  const LONGEST_ERROR = 2000
  const scope = globalThis

  function ask(...call) {
    const answer = host(stringify(call))
    if (answer === undefined) return undefined
    const { value, error } = parse(answer)
    if (error !== undefined) throw new Error(error)
    return value
  }

  function jsonOf(value) {
    try {
      return stringify(value)
    } catch {
      return undefined // a cycle, or a BigInt
    }
  }

  const textOf = value => (typeof value === 'string' ? value : (jsonOf(value) ?? String(value)))
  const logWith =
    sign =>
    (...values) =>
      ask('log', sign + values.map(textOf).join(' '))

  let steps = 0
  function __guard() {
    if (++steps > mostSteps) throw new Error(endless)
  }

  scope.Intl = makeIntl(ask)
  const { workbook, ExcelScript } = makeObjectModel(ask)
  const console = { log: logWith(''), info: logWith(''), warn: logWith('⚠ '), error: logWith('✖ ') }
  for (const name of Object.getOwnPropertyNames(scope)) if (!builtins.includes(name)) delete scope[name]
  Object.assign(scope, { workbook, ExcelScript, console })
  Object.defineProperty(scope, '__guard', { value: __guard })

  // Pending; Nothing, JSON or plain Text returned; an Error; no Memory left, even for an error.
  let outcome = 'P'

  function failed(error) {
    outcome = 'M'
    if (error === null) return
    try {
      outcome = `E${String(error?.message || error).slice(0, LONGEST_ERROR)}`
    } catch {
      outcome = 'EError' // it cannot even be made a text
    }
  }

  async function returned(promise) {
    try {
      const value = await promise
      const json = jsonOf(value)
      if (value === undefined) outcome = 'N'
      else outcome = json === undefined ? `T${String(value)}` : `J${json}`
    } catch (error) {
      failed(error)
    }
  }

  return { returned, failed, outcome: () => outcome }
}
