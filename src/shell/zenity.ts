// The desktop's own dialogs, through zenity.
import { join } from 'node:path'
import { run } from './commands'
import type { DialogKind, DialogSetup, Dialogs, MessageBox } from './types'

// File names may hold anything but a slash, so two of them cannot stand in a path.
const BETWEEN = '//'

/** GTK compares letter by letter: *.[cC][sS][vV]. */
function pattern(extension: string): string {
  if (extension === '*') return '*'
  // Characters without case stay as they are: mp3 gives *.[mM][pP]3.
  const letters = [...extension].map(c =>
    c.toLowerCase() === c.toUpperCase() ? c : `[${c.toLowerCase()}${c.toUpperCase()}]`,
  )
  return `*.${letters.join('')}`
}

/**
 * zenity splits a filter at "|" into name and patterns, so a name must not contain one.
 */
const filters = (kinds: readonly DialogKind[]) =>
  kinds.map(
    ({ name, extensions }) =>
      `--file-filter=${name.replaceAll('|', ' ')} | ${extensions.map(pattern).join(' ')}`,
  )

/** `keepInFront` takes a process and its end: the file dialogs don't tell the window manager whom they are attached to. */
export function zenityDialogs(
  { parent, language }: DialogSetup,
  keepInFront: (processId: number, end: Promise<unknown>) => void,
): Dialogs {
  const env = { ...process.env, LANGUAGE: language }
  const common = parent ? ['--modal', `--attach=${parent}`] : []

  async function choose(args: string[]): Promise<string[] | null> {
    let processId = 0
    const onStart = (id: number) => {
      processId = id
    }
    // onStart has to be called before run returns, because the next line already reads processId.
    const ended = run('zenity', ['--file-selection', ...common, ...args], { env, onStart })
    keepInFront(processId, ended)
    const { code, output, errors } = await ended
    // 0 is a choice and 1 a cancelled dialog; anything above is a failure.
    if (code > 1) throw new Error(errors || 'no dialog could be shown')
    // Only the line break that zenity adds is cut off; trimming would damage names that end in a
    // blank.
    const text = output.replace(/\n$/, '')
    // Absolute paths survive the split: "/a/x///a/y" is cut at the first two slashes, which leaves
    // "/a/x" and "/a/y".
    return code === 0 && text ? text.split(BETWEEN) : null
  }

  return {
    // The slash at the end of the folder makes zenity start inside it instead of selecting it in
    // its parent.
    open: ({ title, kinds, folder, many }) =>
      choose([
        `--title=${title}`,
        `--separator=${BETWEEN}`,
        ...(folder ? [`--filename=${join(folder, '/')}`] : []),
        ...(many ? ['--multiple'] : []),
        ...filters(kinds),
      ]),

    async save({ title, kinds, name, folder }) {
      const start = folder ? join(folder, name) : name
      const chosen = await choose([
        `--title=${title}`,
        '--save',
        '--confirm-overwrite',
        `--filename=${start}`,
        ...filters(kinds),
      ])
      // zenity prints the path but not the chosen filter, hence the null.
      return chosen && { path: chosen[0]!, kind: null, isAsked: true }
    },

    folder: async ({ title }) => (await choose([`--title=${title}`, '--directory']))?.[0] ?? null,

    async message(box) {
      const { code, output, errors } = await run('zenity', [...common, ...messageArgs(box)], { env })
      if (code > 1) throw new Error(errors || 'no dialog could be shown')
      // The OK button carries the first label that isn't the cancelling one, as messageArgs set
      // it. A single button is 0 even if it is also the cancelling one.
      if (code === 0) return box.buttons.findIndex((_, i) => i !== box.cancel || box.buttons.length === 1)
      // An extra button also ends with 1 but prints its label. With Save, Discard, Cancel and
      // cancel 2, Discard answers 1; Escape prints nothing and answers 2.
      const extra = box.buttons.indexOf(output.trim())
      return extra >= 0 ? extra : box.cancel
    },
  }
}

function messageArgs({ kind, title, text, buttons, cancel }: MessageBox): string[] {
  const words = [`--title=${title}`, `--text=${text}`, '--no-markup', '--width=420']
  if (buttons.length === 1) return ['--error', ...words, `--ok-label=${buttons[0]}`]
  // The order matters: message counts on the first remaining label being OK.
  const [ok, ...more] = buttons.filter((_, i) => i !== cancel)
  return [
    '--question',
    ...words,
    `--ok-label=${ok}`,
    `--cancel-label=${buttons[cancel]}`,
    '--default-cancel',
    ...more.map(label => `--extra-button=${label}`),
    `--icon-name=${kind === 'error' ? 'dialog-error' : 'dialog-warning'}`,
  ]
}
