// Runs in a dialog's window and draws the dialog.
import { PageWire } from '../pageWire'
import type { DialogEnd, DialogRequests, DialogSetup, FileSetup, FolderEntry, MessageSetup } from './records'

/**
 * Colours and sizes are fixed here, while the sides follow the dir that draw sets on the root:
 * text-align start puts the places on the right in an rtl dialog. The min-height of 0 on .files
 * lets the list scroll instead of pushing the buttons out of the window.
 */
const STYLE = `
  * { box-sizing: border-box; }
  html, body { height: 100%; margin: 0; background: #fff; color: #1d2733; }
  body { display: flex; flex-direction: column; gap: 12px; padding: 16px; user-select: none;
    font: 13px/1.5 'IBM Plex Sans Arabic', 'Noto Sans Arabic', system-ui, sans-serif; }
  button, input, select { font: inherit; color: inherit; height: 32px; padding: 0 12px;
    border: 1px solid #c3cad2; border-radius: 4px; background: #fff; }
  button:hover { background: #eef0f3; }
  :focus-visible { outline: 2px solid #0f6e6e; outline-offset: 1px; }
  .main { background: #0f6e6e; border-color: #0f6e6e; color: #fff; }
  .main:hover { background: #0b5252; }
  .row { display: flex; gap: 8px; align-items: center; }
  .grow { flex: 1; min-width: 0; }
  .path { overflow: hidden; text-overflow: ellipsis; white-space: nowrap; color: #5e6b78; }
  .end { justify-content: flex-end; }
  .text { flex: 1; margin: 0; white-space: pre-line; font-size: 14px; }
  .files { flex: 1; display: flex; gap: 12px; min-height: 0; }
  .places { display: flex; flex-direction: column; gap: 4px; width: 150px; }
  .places button { border: 0; text-align: start; overflow: hidden; text-overflow: ellipsis; }
  ul { flex: 1; margin: 0; padding: 4px; overflow: auto; list-style: none;
    border: 1px solid #dfe3e8; border-radius: 4px; }
  li { display: flex; gap: 8px; padding: 4px 8px; border-radius: 4px; white-space: nowrap; }
  li:hover { background: #eef0f3; }
  li[aria-selected='true'] { background: #dff1f0; }
  li svg { flex: none; width: 18px; height: 18px; fill: none; stroke: #5e6b78; stroke-width: 1.5; }
  .empty { color: #5e6b78; padding: 8px; }
  label { width: 80px; }
`

const ICONS = {
  folder: 'M2.5 5.5v9a1 1 0 0 0 1 1h11a1 1 0 0 0 1-1v-7a1 1 0 0 0-1-1H9l-1.5-2h-4a1 1 0 0 0-1 1z',
  file: 'M4.5 2.5h6l3 3v10h-9zM10.500 2.500v3h3',
}

const wire = new PageWire()
/**
 * The channel name settles the types of arguments and answer. The answer is cast, not checked, so
 * DialogRequests has to agree with what the host really sends.
 */
const ask = <C extends keyof DialogRequests>(channel: C, ...args: Parameters<DialogRequests[C]>) =>
  wire.request(channel, args) as Promise<ReturnType<DialogRequests[C]>>
const end = (answer: DialogEnd) => void ask('dialog:end', answer)

/**
 * Sets DOM properties, not attributes, hence className, htmlFor and textContent. Properties go in
 * before the children, so a textContent given along with children stands before them.
 */
function make<K extends keyof HTMLElementTagNameMap>(
  name: K,
  properties: Partial<HTMLElementTagNameMap[K]> = {},
  ...children: (Node | string)[]
): HTMLElementTagNameMap[K] {
  const element = Object.assign(document.createElement(name), properties)
  element.append(...children)
  return element
}

const button = (text: string, onclick: () => void, className = '') =>
  make('button', { textContent: text, onclick, className })

/**
 * Every button but the cancelling one gets the main look, and a lone button gets it even when it
 * is the cancelling one. With two buttons and cancel 1, button 0 is main and button 1 plain.
 */
function drawMessage({ text, buttons, cancel }: MessageSetup) {
  const choices = buttons.map((label, i) =>
    button(label, () => end({ button: i }), i === cancel && buttons.length > 1 ? '' : 'main'),
  )
  document.body.append(
    make('p', { className: 'text', textContent: text }),
    make('div', { className: 'row end' }, ...choices),
  )
  // Enter or Space pressed at once thus picks the cancelling choice, the same answer that Escape
  // gives below.
  choices[cancel]?.focus()
  window.onkeydown = event => {
    if (event.key === 'Escape') end({ button: cancel })
  }
}

/**
 * The functions inside share three things: `here`, the folder on show; `chosen`, names relative to
 * it; and `making`, the folder being named. Since `chosen` holds bare names, it must be emptied
 * whenever `here` changes.
 */
function drawFiles({ kind, kinds, name, many, folder, places, words }: FileSetup) {
  let here = folder
  const chosen = new Set<string>()
  const path = make('bdi')
  const list = make('ul', { role: 'listbox', tabIndex: 0 })
  const field = make('input', { className: 'grow', value: name, dir: 'auto', id: 'name' })
  const type = make(
    'select',
    { className: 'grow', id: 'type' },
    ...kinds.map(({ name, extensions }, i) =>
      make('option', {
        value: String(i),
        textContent: `${name} (${extensions.map(e => `*.${e}`).join(' ')})`,
      }),
    ),
  )
  // Starts on the kind whose extension the offered name has: for kinds docx and pdf, 'a.pdf' gives
  // 1. Where none fits, findIndex gives -1 and the first kind is taken.
  type.selectedIndex = Math.max(
    0,
    kinds.findIndex(({ extensions }) => extensions.some(e => name.endsWith(`.${e}`))),
  )

  // The root already ends in a slash, so 'a' becomes '/a' there and '/home/a' in '/home'.
  const within = (entry: string) => (here === '/' ? `/${entry}` : `${here}/${entry}`)
  // Without kinds the select is empty and the lookup falls back to '*', which lets every file
  // through.
  const fits = (entry: FolderEntry) => {
    const extensions = kinds[type.selectedIndex]?.extensions ?? ['*']
    return extensions.includes('*') || extensions.some(e => entry.name.toLowerCase().endsWith(`.${e}`))
  }

  /** Settled when a new folder that was just named is there. */
  let making: Promise<unknown> = Promise.resolve()

  // Clicking the accept button while a folder is being named first blurs its input, which sets
  // `making`. Waiting for it means that `here` is already the new folder when the paths are built.
  // An open dialog with no file chosen, or a save with a blank name, just stays.
  async function accept() {
    await making
    const kindAt = type.selectedIndex
    if (kind === 'folder') return end({ paths: [here], kind: 0 })
    if (kind === 'open')
      return chosen.size ? end({ paths: [...chosen].map(within), kind: kindAt }) : undefined
    const written = field.value.trim()
    if (written) end({ paths: [written.startsWith('/') ? written : within(written)], kind: kindAt })
  }

  /** Chooses an entry; `add` keeps the others. A folder is only stood on. */
  function mark(row: HTMLElement, entry: FolderEntry, add: boolean) {
    if (!add) chosen.clear()
    // After the clear above, delete finds nothing and the entry is added. With `add` the set still
    // holds earlier choices, so a second click on the same name takes it out again.
    if (!entry.isFolder && !chosen.delete(entry.name)) chosen.add(entry.name)
    for (const other of list.children)
      other.ariaSelected = String(other === row || chosen.has((other as HTMLElement).dataset.name!))
    if (kind === 'save' && !entry.isFolder) field.value = entry.name
    // Focus is the list's cursor: step finds the current row through document.activeElement.
    row.focus()
  }

  /** Answers whether the key was the list's. */
  function step(key: string): boolean {
    // The selector passes over the line for an empty folder and the one that names a new folder.
    // With focus on the list itself `at` is -1, so either arrow goes to row 0, and Enter is left
    // to the window's handler.
    const rows = [...list.querySelectorAll<HTMLElement>('[role=option]')]
    const at = rows.indexOf(document.activeElement as HTMLElement)
    if (key === 'ArrowDown') rows[Math.min(at + 1, rows.length - 1)]?.click()
    else if (key === 'ArrowUp') rows[Math.max(at - 1, 0)]?.click()
    else if (key === 'Enter' && at >= 0) rows[at]!.dispatchEvent(new MouseEvent('dblclick'))
    else if (key === 'Backspace') void show(`${here}/..`)
    else return false
    return true
  }

  // `here` becomes the folder the host answers, not the one asked for, so callers may ask for
  // `${here}/..`. If the folder can't be read, the list, the choice and `here` stay as they were.
  async function show(wanted: string) {
    const found = await ask('dialog:list', wanted)
    if (!found) return
    here = found.folder
    chosen.clear()
    path.textContent = here
    const entries = found.entries.filter(entry => entry.isFolder || (kind !== 'folder' && fits(entry)))
    list.replaceChildren(
      ...entries.map(entry => {
        const icon = make('span')
        const shape = ICONS[entry.isFolder ? 'folder' : 'file']
        // Only the constant shapes go through innerHTML; the entry's name is set as textContent,
        // so a '<' in it shows as written.
        icon.innerHTML = `<svg viewBox="0 0 18 18" aria-hidden="true"><path d="${shape}"/></svg>`
        const row = make(
          'li',
          { role: 'option', tabIndex: -1 },
          icon,
          make('bdi', { textContent: entry.name }),
        )
        row.dataset.name = entry.name
        row.onclick = event => mark(row, entry, many && (event.ctrlKey || event.shiftKey))
        row.ondblclick = () => (entry.isFolder ? show(within(entry.name)) : accept())
        return row
      }),
    )
    if (list.contains(document.activeElement)) list.focus()
    if (!entries.length) list.append(make('li', { className: 'empty', textContent: words.empty }))
  }

  /** A line in the list takes the name of a new folder, in which the dialog then stands. */
  function newFolder() {
    const input = make('input', { className: 'grow', id: 'folder-name', value: words.newFolder, dir: 'auto' })
    input.ariaLabel = words.newFolder
    const row = make('li', {}, input)
    let done: Promise<void> | undefined
    // Enter or Escape redraws the list, and the removed input may blur after that. The first call
    // decides and later ones get the same promise, so a blur after Escape makes no folder.
    const finish = (isWanted: boolean) => {
      done ??= makeIt(isWanted)
      return done
    }
    const makeIt = async (isWanted: boolean) => {
      // Escape, a blank name and a folder that could not be made all give a falsy value, and the
      // current folder is shown again, which also removes the naming line.
      const made = isWanted && input.value.trim() && (await ask('dialog:make-folder', here, input.value))
      await show(made || here)
      ;(kind === 'save' ? field : list).focus()
    }
    input.onkeydown = event => {
      if (event.key === 'Enter' || event.key === 'Escape') making = finish(event.key === 'Enter')
    }
    input.onblur = () => {
      making = finish(true)
    }
    list.prepend(row)
    input.select()
  }

  // The extension follows the kind, as long as the name has one of a kind.
  type.onchange = () => {
    // With kinds docx and pdf, 'Report.DOCX' switched to pdf loses its last 4 characters and
    // becomes 'Report.pdf'. A name with no known extension is left alone.
    const known = kinds
      .flatMap(({ extensions }) => extensions)
      .find(e => field.value.toLowerCase().endsWith(`.${e}`))
    const next = kinds[type.selectedIndex]!.extensions[0]
    if (known && next !== '*') field.value = `${field.value.slice(0, -known.length)}${next}`
    void show(here)
  }
  window.onkeydown = event => {
    // The naming line handles its own Enter and Escape; without this return they would also accept
    // or cancel the whole dialog.
    if ((event.target as HTMLElement).id === 'folder-name') return
    // A key that step refuses falls through to the branches below, so Escape works from within the
    // list too. Enter on a button is left out there, because the button's own click answers it.
    if (list.contains(event.target as Node) && step(event.key)) event.preventDefault()
    else if (event.key === 'Escape') end(null)
    else if (event.key === 'Enter' && !(event.target instanceof HTMLButtonElement)) accept()
  }

  const labelled = (text: string, control: HTMLElement) =>
    make('div', { className: 'row' }, make('label', { htmlFor: control.id, textContent: text }), control)
  document.body.append(
    make(
      'div',
      { className: 'row' },
      button(words.up, () => void show(`${here}/..`)),
      make('span', { className: 'grow path' }, path),
      ...(kind === 'open' ? [] : [button(words.newFolder, newFolder)]),
    ),
    make(
      'div',
      { className: 'files' },
      make(
        'div',
        { className: 'places' },
        ...places.map(place => button(place.name, () => void show(place.folder))),
      ),
      list,
    ),
    ...(kind === 'save' ? [labelled(words.name, field)] : []),
    ...(kinds.length ? [labelled(words.type, type)] : []),
    make(
      'div',
      { className: 'row end' },
      button(words.accept, accept, 'main'),
      button(words.cancel, () => end(null)),
    ),
  )
  void show(folder)
  if (kind !== 'save') return list.focus()
  field.focus()
  // Typing replaces the name and keeps the extension: in 'Report.docx' the first 6 characters are
  // selected. A name that begins with its last dot, or has none, is selected whole.
  const dot = name.lastIndexOf('.')
  field.setSelectionRange(0, dot > 0 ? dot : name.length)
}

function draw(setup: DialogSetup | null) {
  if (!setup) return
  document.title = setup.title
  document.documentElement.dir = setup.dir
  document.head.append(make('style', { textContent: STYLE }))
  if (setup.kind === 'message') drawMessage(setup)
  else drawFiles(setup)
}

// A frame inside the window asks for nothing. The wait is needed because drawing appends to
// document.body.
if (self === top) addEventListener('DOMContentLoaded', async () => draw(await ask('dialog:begin')))
