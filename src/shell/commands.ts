// Running the system's own tools.
import { execFile } from 'node:child_process'
import { homedir } from 'node:os'

export interface Outcome {
  code: number // 127: the tool is missing
  output: string
  errors: string
}

export interface RunOptions {
  input?: string
  env?: NodeJS.ProcessEnv
  onStart?: (processId: number) => void
}

/** Never fails: a tool's exit code is an answer. */
export function run(tool: string, args: string[], options: RunOptions = {}): Promise<Outcome> {
  return new Promise(resolve => {
    const child = execFile(
      tool,
      args,
      {
        cwd: homedir(), // where dialogs begin
        maxBuffer: 64 * 1024 * 1024,
        env: options.env ?? process.env,
      },
      (error, output, errors) => {
        const code = !error ? 0 : error.code === 'ENOENT' ? 127 : Number(error.code) || 1
        resolve({ code, output, errors: errors || (error?.message ?? '') })
      },
    )
    if (child.pid) options.onStart?.(child.pid)
    child.stdin?.on('error', () => undefined) // it did not wait for its input
    child.stdin?.end(options.input ?? '')
  })
}

/** The same for tools that write a file to their output. */
export function runForBytes(tool: string, args: string[]): Promise<Buffer | null> {
  return new Promise(resolve => {
    execFile(
      tool,
      args,
      { encoding: 'buffer', maxBuffer: 256 * 1024 * 1024, timeout: 10_000 },
      (error, output) => resolve(error || !output.length ? null : output),
    )
  })
}
