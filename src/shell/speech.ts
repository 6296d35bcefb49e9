// Speech recognition, by a recogniser of the system that runs as a process of its own.
import { spawn } from 'node:child_process'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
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

export const speechLanguages = (): string[] => [...models().keys()]

/** Listens to the microphone until the answered function is called. */
export function listen(culture: string, onNews: (news: SpeechNews) => void): () => void {
  const model = models().get(culture)
  if (!model) {
    onNews({ kind: 'E', text: `No speech recogniser is installed for ${culture}.` })
    return () => undefined
  }
  const folder = join(MODELS, model)
  const files = readdirSync(folder)
  const ending = (end: string) => join(folder, files.find(name => name.endsWith(end)) ?? '')
  const child = spawn(
    RECOGNISER,
    [
      ...['-inmic', 'yes', '-hmm', join(folder, model)],
      ...['-lm', join(folder, `${model}.lm.bin`), '-dict', ending('.dict')],
    ],
    { stdio: ['ignore', 'pipe', 'pipe'] },
  )
  let problem = ''
  let isReady = false
  createInterface({ input: child.stdout }).on('line', line => {
    if (line.trim()) onNews({ kind: 'F', text: line.trim() })
  })
  createInterface({ input: child.stderr }).on('line', line => {
    if (!isReady && /Ready|READY/.test(line)) {
      isReady = true
      onNews({ kind: 'S', text: 'started' })
    }
    if (/^(Error|ERROR|FATAL)/.test(line))
      problem ||= line.replace(/^(ERROR|FATAL): ("[^"]*", line \d+: )?/, '')
  })
  child.on('error', error => console.error('[speech]', error))
  child.on('exit', code => {
    if (code && !isReady) onNews({ kind: 'E', text: problem || `${RECOGNISER}: ${code}` })
  })
  return () => child.kill()
}
