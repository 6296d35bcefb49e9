// What a command line asks for: an app, and files.
import { isAbsolute, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { AppKind } from '../common/apps'

/** Each app says itself of its own old formats that it does not read them. */
const KINDS: readonly [AppKind, RegExp][] = [
  ['word', /\.(docx?|dodo|txt|html?)$/i],
  ['sheet', /\.(xlsx|xlsm|xltx|xltm|xls|csv|tsv|ods|veltgrid|xml)$/i],
  ['point', /\.(pptx?|ppsx|veltslide)$/i],
  ['pdf', /\.pdf$/i],
]

// The first of these that stands among the arguments wins, wherever it stands.
const SWITCHES: readonly AppKind[] = ['sheet', 'point', 'pdf', 'word']

/** The app that opens the file; null when none does. */
export const kindOfFile = (path: string): AppKind | null =>
  KINDS.find(([, files]) => files.test(path))?.[0] ?? null

/** The arguments here stand without the program's own path. */
export const filesFromArgs = (args: readonly string[]): string[] => args.filter(arg => !arg.startsWith('-'))

export function appFromArgs(args: readonly string[]): AppKind | null {
  const asked = SWITCHES.find(kind => args.includes(`--app=${kind}`))
  if (asked) return asked
  return filesFromArgs(args).map(kindOfFile).find(Boolean) ?? null
}

/** Makes the files of a command line absolute: another process may read them, from another folder. */
export const absoluteArgs = (args: readonly string[], folder: string): string[] =>
  args.map(arg => {
    if (arg.startsWith('-') || isAbsolute(arg)) return arg
    if (!arg.startsWith('file://')) return resolve(folder, arg)
    try {
      return fileURLToPath(arg)
    } catch {
      return arg // no file of this computer; it is passed over later
    }
  })
