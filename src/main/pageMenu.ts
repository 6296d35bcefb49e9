// Runs in pages: shows the program's menu where the page has none of its own.
import type { Bridge } from '../bridge'
import type { MenuAction, MenuItem, MenuPlace } from './messages'

const STYLE = `
  .menu { position: fixed; z-index: 2147483647; min-width: 170px; padding: 4px; border-radius: 6px;
    background: #fff; color: #1d2733; border: 1px solid #c8cdd3; box-shadow: 0 6px 20px #0003;
    font: 14px/1.5 'IBM Plex Sans Arabic', system-ui, sans-serif; }
  button { display: block; width: 100%; padding: 4px 12px; border: 0; border-radius: 4px;
    background: none; color: inherit; font: inherit; text-align: start; }
  .active { background: #e9ecef; }
  button:disabled { color: #8a929b; }
  hr { border: 0; border-top: 1px solid #e1e4e8; margin: 4px 0; }
`

type Field = HTMLInputElement | HTMLTextAreaElement
/**
 * Marks and apostrophes belong to the word, so vowel signs do not split it and "don't" stays
 * whole. Digits, spaces and hyphens end it.
 */
const LETTERS = /[\p{L}\p{M}\u0640'’]/u

/** A word in the page, and how to select it. */
interface Word {
  text: string
  select: () => void
}

/**
 * Inputs of other types, such as checkboxes, are not fields here; `isEditable` then judges them by
 * `isContentEditable` like other elements.
 */
const isField = (node: unknown): node is Field =>
  node instanceof HTMLTextAreaElement ||
  (node instanceof HTMLInputElement && /^(text|search|url|email|tel)$/.test(node.type))

const isEditable = (target: EventTarget | null): target is HTMLElement =>
  isField(target)
    ? !target.readOnly && !target.disabled
    : target instanceof HTMLElement && target.isContentEditable

/**
 * Grows from the caret position under the pointer in both directions while letters follow. In "say
 * hello now" at offset 6 the start goes back to 4 and the end on to 9, which gives "hello". Where
 * no letter touches the position both ends stay equal and the answer is null.
 */
function wordAt({ clientX, clientY }: MouseEvent): Word | null {
  // Where the browser lacks this method or finds no position, the text is empty and the offsets
  // are 0, so no word is found.
  const place = (document as any).caretPositionFromPoint?.(clientX, clientY)
  const node: Node | undefined = place?.offsetNode
  const text = isField(node) ? node.value : node instanceof Text ? node.data : ''
  let [start, end] = [place?.offset ?? 0, place?.offset ?? 0]
  while (start > 0 && LETTERS.test(text[start - 1]!)) start--
  while (end < text.length && LETTERS.test(text[end]!)) end++
  if (start === end) return null
  return {
    text: text.slice(start, end),
    // Uses the node and offsets found at the click. Nothing is selected until a replacement is
    // picked, so merely opening the menu leaves the user's selection alone.
    select: () =>
      isField(node)
        ? node.setSelectionRange(start, end)
        : getSelection()?.setBaseAndExtent(node!, start, node!, end),
  }
}

/**
 * Fields keep a selection of their own, which the document's selection does not show, so they are
 * asked directly.
 */
function hasSelection(target: EventTarget | null): boolean {
  if (isField(target)) return target.selectionStart !== target.selectionEnd
  return !getSelection()?.isCollapsed
}

export function watchMenu(ask: (place: MenuPlace) => Promise<MenuItem[]>, bridge: Bridge): void {
  // Does nothing until a menu is shown. It may be called again after the menu is gone, since
  // removing the element and the listener twice has no effect.
  let close: () => void = () => undefined

  window.addEventListener('quorvel-menu', async event => {
    close()
    const click = (event as CustomEvent<MouseEvent>).detail
    // The innermost element, also inside an open shadow root. It has to be read before the
    // `await`: the path of an event is empty once its dispatch is over.
    const target = click.composedPath()[0] ?? null
    const editable = isEditable(target)
    const word = editable ? wordAt(click) : null
    const items = await ask({
      word: word?.text ?? '',
      isEditable: editable,
      hasSelection: hasSelection(target),
    })
    if (!items.length) return

    // The editing commands act on whatever has the focus, which is why `show` must not take it.
    // Replacing selects the word first, so that the inserted text takes its place instead of
    // landing at the caret.
    const acts: Record<MenuAction, (label: string) => unknown> = {
      replace(label) {
        word?.select()
        document.execCommand('insertText', false, label)
      },
      learn: () => word && bridge.spell.add(word.text),
      cut: () => document.execCommand('cut'),
      copy: () => document.execCommand('copy'),
      paste: () => bridge.paste(),
      'select-all': () => document.execCommand('selectAll'),
    }
    // The action is there for each item that can be picked: entries without one become disabled
    // buttons, which neither a click nor Enter sets off. The label doubles as the replacement
    // text.
    close = show(items, click, item => acts[item.action!](item.label))
  })
  for (const type of ['mousedown', 'wheel', 'blur', 'resize'] as const)
    window.addEventListener(type, () => close(), { passive: true })
}

/** Answers a function that takes the menu away. */
function show(
  items: readonly MenuItem[],
  { clientX, clientY }: MouseEvent,
  onPick: (item: MenuItem) => void,
) {
  const host = document.createElement('div')
  // The shadow root keeps the page's style rules off the menu, and the menu's rules for `button`
  // and `hr` off the page.
  const root = host.attachShadow({ mode: 'closed' })
  const style = document.createElement('style')
  style.textContent = STYLE
  const menu = document.createElement('div')
  menu.className = 'menu'
  menu.dir = document.documentElement.dir
  root.append(style, menu)

  // Both must go together: a key listener left behind would go on swallowing what the user types.
  const close = () => {
    host.remove()
    removeEventListener('keydown', onKey, true)
  }
  // The focus stays in the page: an editor that loses it may end what its user is writing.
  let active: HTMLButtonElement | undefined
  // Mouse and arrow keys share this one mark. It is only a class, standing in for the focus that
  // the menu does not take.
  const mark = (button?: HTMLButtonElement) => {
    active?.classList.remove('active')
    active = button
    active?.classList.add('active')
  }
  const buttons = items.map(item => {
    if (item.isApart) menu.append(document.createElement('hr'))
    const button = document.createElement('button')
    button.textContent = item.label
    button.disabled = !item.action
    button.onmouseenter = () => mark(button)
    button.onclick = () => {
      // Closed first, so that the keys are free again and the menu is gone when the action runs.
      close()
      onPick(item)
    }
    menu.append(button)
    return button
  })
  // A press inside keeps the selection and does not close the menu.
  menu.onmousedown = event => {
    event.preventDefault()
    event.stopPropagation()
  }

  // While the menu is open, keys that arrive here do not reach the page's editor, not even those
  // without a meaning in the menu.
  function onKey(event: KeyboardEvent) {
    event.preventDefault()
    event.stopImmediatePropagation()
    const choices = buttons.filter(button => !button.disabled)
    // Without a marked entry this is -1: down then goes to the first choice and up to the last. At
    // the ends it wraps: with three choices, down from 2 gives 3 % 3 = 0.
    const at = choices.indexOf(active!)
    if (event.key === 'ArrowDown') mark(choices[(at + 1) % choices.length])
    else if (event.key === 'ArrowUp') mark(choices.at(at < 0 ? -1 : at - 1))
    else if (event.key === 'Enter') active?.click()
    else if (event.key === 'Escape') close()
  }
  addEventListener('keydown', onKey, true)

  document.documentElement.append(host)
  // The size is known only once the menu is in the document. From right to left it opens to the
  // left of the pointer. Then it is pushed inside the window: 170 wide at 950 in a window of 1000,
  // it starts at 830. One larger than the window starts at 0.
  const { width, height } = menu.getBoundingClientRect()
  const left = menu.dir === 'rtl' ? clientX - width : clientX
  menu.style.left = `${Math.max(0, Math.min(left, innerWidth - width))}px`
  menu.style.top = `${Math.max(0, Math.min(clientY, innerHeight - height))}px`
  return close
}
