// What a command line asks for: an app, and files of the kinds that open from there.
import { isAbsolute, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { AppKind } from '../common/apps'

const SHEET_FILE = /\.(xlsx|xlsm|xls|csv|veltgrid)$/i
const POINT_FILE = /\.(pptx|ppsx|veltslide)$/i
const PDF_FILE = /\.pdf$/i
const OPENABLE_FILE = /\.(dodo|veltgrid|xlsx|xlsm|xls|csv|pptx|ppsx|veltslide|pdf)$/i

// The first of these that stands among the arguments wins, wherever it stands.
const SWITCHES: readonly AppKind[] = ['sheet', 'point', 'pdf', 'word']

export function kindOfFile(path: string): AppKind {
  if (SHEET_FILE.test(path)) return 'sheet'
  if (POINT_FILE.test(path)) return 'point'
  return PDF_FILE.test(path) ? 'pdf' : 'word'
}

/** The arguments here stand without the program's own path. */
export const filesFromArgs = (args: readonly string[]): string[] =>
  args.filter(arg => !arg.startsWith('-') && OPENABLE_FILE.test(arg))

export function appFromArgs(args: readonly string[]): AppKind | null {
  const asked = SWITCHES.find(kind => args.includes(`--app=${kind}`))
  if (asked) return asked
  const [file] = filesFromArgs(args)
  return file ? kindOfFile(file) : null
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
