// Speech recognition, by a recogniser of the system that runs as a process of its own.
import { type ChildProcess, execFile, spawn } from 'node:child_process'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { promisify } from 'node:util'
import { findProgram } from './places'

export interface SpeechNews {
  /** S: listening; H: the words so far; F: a whole phrase; E: it cannot start. */
  kind: 'S' | 'H' | 'F' | 'E'
  text: string
}

const RECOGNISER = 'pocketsphinx_continuous'
const MODELS = '/usr/share/pocketsphinx/model'

/** Its models by culture: the folder en-us serves en-US. */
function models(): Map<string, string> {
  if (!findProgram(RECOGNISER)) return new Map()
  try {
    const folders = readdirSync(MODELS).filter(name => /^[a-z]{2}-[a-z]{2}$/.test(name))
    return new Map(folders.map(name => [`${name.slice(0, 3)}${name.slice(3).toUpperCase()}`, name]))
  } catch {
    return new Map() // no model is installed
  }
}

/**
 * Another recogniser. Started with `--languages` it prints its cultures; started with one of them it listens, and
 * prints a line for each piece of news: the kind, a blank, the text.
 */
const namedProgram = () => process.env.QUORVEL_SPEECH

export async function speechLanguages(): Promise<string[]> {
  const program = namedProgram()
  if (!program) return [...models().keys()]
  const { stdout } = await promisify(execFile)(program, ['--languages'], { timeout: 10_000 })
  return stdout.match(/\b[a-z]{2}-[A-Z]{2}\b/g) ?? []
}

type Tell = (news: SpeechNews) => void

function startNamed(program: string, culture: string, tell: Tell): ChildProcess {
  const child = spawn(program, [culture], { stdio: ['ignore', 'pipe', 'ignore'] })
  createInterface({ input: child.stdout }).on('line', line => {
    const [, kind, text] = /^([SHFE])(?:\s+(.*))?$/.exec(line.trim()) ?? []
    if (kind) tell({ kind: kind as SpeechNews['kind'], text: text ?? '' })
  })
  return child
}

/** It gives whole phrases only. */
function startInstalled(culture: string, tell: Tell): ChildProcess {
  const model = models().get(culture)
  if (!model) throw new Error(`No speech recogniser is installed for ${culture}.`)
  const folder = join(MODELS, model)
  const dictionary = join(folder, readdirSync(folder).find(name => name.endsWith('.dict')) ?? '')
  const child = spawn(
    RECOGNISER,
    [
      ...['-inmic', 'yes', '-hmm', join(folder, model)],
      ...['-lm', join(folder, `${model}.lm.bin`), '-dict', dictionary],
    ],
    { stdio: ['ignore', 'pipe', 'pipe'] },
  )
  let problem = ''
  let isReady = false
  createInterface({ input: child.stdout }).on('line', line => {
    if (line.trim()) tell({ kind: 'F', text: line.trim() })
  })
  createInterface({ input: child.stderr }).on('line', line => {
    if (!isReady && /Ready|READY/.test(line)) {
      isReady = true
      tell({ kind: 'S', text: 'started' })
    }
    if (/^(Error|ERROR|FATAL)/.test(line))
      problem ||= line.replace(/^(ERROR|FATAL): ("[^"]*", line \d+: )?/, '')
  })
  child.on('close', code => {
    if (code && !isReady && problem) tell({ kind: 'E', text: problem })
  })
  return child
}

/** Listens to the microphone until the answered function is called. */
export function listen(culture: string, onNews: Tell): () => void {
  let state: 'starting' | 'heard' | 'stopped' = 'starting'
  const tell: Tell = news => {
    if (state === 'stopped') return
    state = 'heard'
    onNews(news)
  }
  const failed = (text: string) => state === 'starting' && tell({ kind: 'E', text })
  try {
    const program = namedProgram()
    const child = program ? startNamed(program, culture, tell) : startInstalled(culture, tell)
    child.on('error', error => failed(error.message))
    child.on('close', (code, signal) => failed(`${child.spawnfile}: ${signal ?? code}`))
    const stop = () => {
      state = 'stopped'
      process.off('exit', stop)
      child.kill()
    }
    process.on('exit', stop)
    return stop
  } catch (error) {
    failed(error instanceof Error ? error.message : String(error))
    return () => undefined
  }
}
