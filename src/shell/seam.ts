// The seam for driving the program from outside: dialogs answer from a file, and nothing leaves the program.
import { appendFileSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { System } from './system'
import type { Dialogs } from './types'

type DialogName = 'open' | 'save' | 'folder' | 'message'

interface Line {
  kind: DialogName
  answer: string | string[] | number | null
}

/**
 * Answers are read from `dialogs.jsonl` in the folder; what was asked, opened or printed is noted
 * in `log.jsonl`.
 */
export class Seam {
  /** Lines that have answered. */
  private readonly used = new Set<number>()
  private prints = 0

  constructor(private readonly folder: string) {
    mkdirSync(join(folder, 'prints'), { recursive: true })
  }

  /** The system, but for what would leave the program. */
  over(system: System): System {
    // The order matters: the members below replace those spread before them. Spreading copies own
    // properties only, so methods on a prototype would be lost.
    return {
      ...system,
      dialogs: () => this.dialogs,
      openAddress: async address => this.log({ kind: 'external', address }),
      openMail: async path => {
        this.log({ kind: 'mail', path })
        return ''
      },
      showInFolder: async path => this.log({ kind: 'external', path }),
      print: async pdf => {
        // The number is taken before the PDF is awaited, so prints that overlap get files of their
        // own. The log follows the writing: whoever reads the entry finds the file complete.
        const path = join(this.folder, 'prints', `${++this.prints}.pdf`)
        writeFileSync(path, await pdf())
        this.log({ kind: 'print', path })
        return true
      },
    }
  }

  /** Tells where DevTools clients find the browser. */
  listening(address: string): void {
    writeFileSync(join(this.folder, 'devtools.txt'), address)
  }

  private readonly dialogs: Dialogs = {
    open: async ({ title }) => {
      const answer = this.answer('open', { title })
      if (answer === null) return null
      // A lone path may be given without a list: `"a.txt"` becomes `["a.txt"]`.
      return Array.isArray(answer) ? answer : [String(answer)]
    },
    save: async ({ title }) => {
      const answer = this.answer('save', { title })
      return answer === null ? null : { path: String(answer), kind: null, isAsked: true }
    },
    folder: async ({ title }) => {
      const answer = this.answer('folder', { title })
      return answer === null ? null : String(answer)
    },
    message: async ({ title, text, cancel }) => {
      const answer = this.answer('message', { title, text })
      // Anything but a number, a missing line included, counts as the cancel button.
      return typeof answer === 'number' ? answer : cancel
    },
  }

  /** The first line of this kind that has not answered yet; none cancels the dialog. */
  private answer(kind: DialogName, asked: { title: string; text?: string }): Line['answer'] {
    // Read afresh for each dialog, so lines can be appended while the program runs. Lines that
    // have answered are remembered by position; removing or inserting earlier ones would mix them
    // up.
    const path = join(this.folder, 'dialogs.jsonl')
    const lines = existsSync(path) ? readFileSync(path, 'utf8').split('\n') : []
    // Blank lines are passed over, but one that isn't JSON throws if the search reaches it.
    const at = lines.findIndex(
      (line, i) => !this.used.has(i) && line.trim() && JSON.parse(line).kind === kind,
    )
    const answer = at < 0 ? null : (JSON.parse(lines[at]!) as Line).answer
    if (at >= 0) this.used.add(at)
    this.log({ kind, ...asked, answer })
    return answer
  }

  /**
   * Written synchronously, one JSON object to a line, so entries stand in the order of the calls.
   */
  private log(entry: Record<string, unknown>) {
    appendFileSync(join(this.folder, 'log.jsonl'), `${JSON.stringify(entry)}\n`)
  }
}
