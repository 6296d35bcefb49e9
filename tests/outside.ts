// Outside programs. Tests start them here alone, and only those that scripts/programs.json has installed.
import {
  type ChildProcess,
  type ExecFileOptions,
  type ExecFileSyncOptions,
  execFile,
  execFileSync,
  type SpawnOptions,
  spawn,
} from 'node:child_process'
import { promisify } from 'node:util'
import type programs from '../scripts/programs.json'

/** `node` is the one that runs the tests; `systemPython` is the one that has the listed Python modules. */
export type OutsideProgram = keyof typeof programs.tests | 'node' | 'systemPython'

const PATHS: Partial<Record<OutsideProgram, string>> = {
  node: process.execPath,
  systemPython: '/usr/bin/python3',
}
const pathOf = (name: OutsideProgram) => PATHS[name] ?? name
const OUTPUT = { encoding: 'utf8', maxBuffer: 2 ** 28 } as const

/** What the program prints. Throws when it fails. */
export function runSync(
  name: OutsideProgram,
  args: readonly string[],
  options: Omit<ExecFileSyncOptions, 'encoding'> = {},
): string {
  return execFileSync(pathOf(name), args, { ...OUTPUT, ...options })
}

export function run(
  name: OutsideProgram,
  args: readonly string[],
  options: Omit<ExecFileOptions, 'encoding'> = {},
): Promise<{ stdout: string; stderr: string }> {
  return promisify(execFile)(pathOf(name), args, { ...OUTPUT, ...options })
}

/** For a program that goes on running. */
export function launch(name: OutsideProgram, args: readonly string[], options: SpawnOptions): ChildProcess {
  return spawn(pathOf(name), args, options)
}
