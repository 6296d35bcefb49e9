// Inline content controls on screen: one small field for each kind, filled in where it stands.
import type { NodeViewRenderer } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { tr } from '../../i18n'
import { displayValue, isDate } from '../schema'
import { letteredSide } from '../schema/sides'
import { goToField } from './fieldOrder'
import { CONTROL_PLACEHOLDER, optionsOf } from './model/controls'
import { dateToType, typedDate } from './model/typedDate'
import { chooseControlPicture } from './picture'
import { selectsOnPress } from './title'
import { touchControl } from './touched'

type Attrs = Record<string, any>

/** What a field needs of its control. */
interface Field {
  attrs: Attrs
  prompt: string
  touch: () => void
  setValue: (value: string) => void
  /** The cursor goes on in the text, before or behind the control. */
  leave: (side: 'before' | 'behind') => void
}

const BUILDERS: Record<string, (field: Field) => HTMLElement[]> = {
  checkbox: checkboxField,
  date: dateField,
  dropdown: listField,
  picture: pictureField,
}

export const controlView: NodeViewRenderer = ({ editor, node: first, getPos }) => {
  let node = first
  const dom = document.createElement('span')
  dom.className = 'cc'
  dom.contentEditable = 'false'
  dom.dataset.control = 'true'

  const touch = () => touchControl(editor, getPos())
  const setValue = (value: string) => {
    const pos = getPos()
    const current = pos === undefined ? null : editor.state.doc.nodeAt(pos)
    if (pos === undefined || current?.type.name !== 'contentControl' || !editor.isEditable) return
    const attrs = { ...current.attrs, value }
    editor.view.dispatch(editor.state.tr.setNodeMarkup(pos, undefined, attrs, current.marks))
    // A protected document refuses the change: then the field must not show it either.
    if (node.attrs.value !== value) build()
  }
  const leave: Field['leave'] = side => {
    const pos = getPos()
    if (pos === undefined) return
    editor.view.focus()
    editor.commands.setTextSelection(side === 'before' ? pos : pos + node.nodeSize)
  }

  const build = () => {
    const { attrs } = node
    dom.dataset.kind = attrs.kind
    if (attrs.title) dom.dataset.title = attrs.title
    else delete dom.dataset.title
    const prompt = attrs.placeholder || tr(CONTROL_PLACEHOLDER[attrs.kind] ?? CONTROL_PLACEHOLDER.text)
    // The browser's own lists cannot be shut and still take the focus.
    const kind = attrs.lockContent && attrs.kind === 'dropdown' ? 'text' : attrs.kind
    const fields = (BUILDERS[kind] ?? textField)({ attrs, prompt, touch, setValue, leave })
    const focused = dom.contains(document.activeElement)
    dom.replaceChildren(titleTab(), ...fields)
    lockFields()
    if (focused) fields[0].focus()
  }
  const titleTab = () => {
    const tab = document.createElement('span')
    tab.className = 'cc-title'
    tab.dir = 'auto'
    tab.textContent = node.attrs.title
    selectsOnPress(tab, editor, getPos)
    return tab
  }
  let editable = editor.isEditable
  const lockFields = () => {
    const { lockContent } = node.attrs
    for (const field of dom.querySelectorAll<HTMLInputElement>('input, select, button')) {
      field.disabled = !editable
      if (field.localName === 'input') field.readOnly = lockContent
      else if (lockContent) field.ariaDisabled = 'true'
    }
  }
  // Fields take the focus also when they are locked: what is typed at them would go where the caret was before.
  const refuse = (event: Event) => {
    const isChange =
      event instanceof KeyboardEvent
        ? !event.ctrlKey && !event.metaKey && /^(.|Backspace|Delete)$/u.test(event.key)
        : (event.target as HTMLElement).matches('button')
    if (!node.attrs.lockContent || !isChange) return
    event.preventDefault()
    event.stopPropagation()
    editor.storage.editProtection?.onBlocked(true)
  }
  dom.addEventListener('keydown', refuse, true)
  dom.addEventListener('click', refuse, true)
  dom.addEventListener('keydown', event => {
    const { key, shiftKey, ctrlKey, altKey, metaKey, isComposing } = event
    const pos = getPos()
    if (key !== 'Tab' || ctrlKey || altKey || metaKey || isComposing || pos === undefined) return
    event.preventDefault()
    goToField(editor, pos, shiftKey)
  })

  const followEditor = () => {
    if (editor.isEditable === editable) return
    editable = editor.isEditable
    lockFields()
  }

  build()
  editor.on('update', followEditor)
  return {
    dom,
    ignoreMutation: () => true,
    stopEvent: event => !!(event.target as HTMLElement).closest?.('input, select, option, button'),
    update(next) {
      if (next.type !== node.type || next.attrs.kind !== node.attrs.kind) return false
      const field = dom.querySelector<HTMLInputElement | HTMLSelectElement>('input, select')
      const onlyValue = sameBesides(next, node, 'value')
      node = next
      // The field that someone types in keeps its caret.
      if (!field || !onlyValue || (field.value !== next.attrs.value && field.type !== 'text')) build()
      else if (field instanceof HTMLInputElement) {
        if (answerOf(field, next.attrs) !== next.attrs.value) field.value = textToType(next.attrs)
        showText(dom.querySelector('.cc-text')!, next.attrs, field.placeholder)
      }
      return true
    },
    destroy: () => editor.off('update', followEditor),
  }
}

const textToType = ({ kind, value, dateFormat }: Attrs): string =>
  kind === 'date' ? dateToType(value, dateFormat) : value

/** What the words in a field mean to its control. */
const answerOf = ({ value }: HTMLInputElement, { kind, dateFormat }: Attrs): string =>
  (kind === 'date' && typedDate(value, dateFormat, true)) || value

function sameBesides(a: PmNode, b: PmNode, name: string): boolean {
  return Object.keys(a.attrs).every(key => key === name || a.attrs[key] === b.attrs[key])
}

/** What gives the control its size, and what is seen and printed while nobody types in it: the whole answer. */
function showText(text: HTMLElement, attrs: Attrs, prompt: string): void {
  text.textContent = displayValue(attrs) || prompt
  text.classList.toggle('empty', !attrs.value)
}

/** A field without a caret: the arrow keys go on in the text, and so does Enter behind a list. */
function leftByKeys(field: HTMLElement, leave: Field['leave']): void {
  field.addEventListener('keydown', event => {
    const { key, ctrlKey, shiftKey, altKey, metaKey } = event
    const isLeft = /^Arrow(Left|Right)$/.test(key) || (key === 'Enter' && field.localName === 'select')
    if (!isLeft || ctrlKey || shiftKey || altKey || metaKey) return
    const isRtl = getComputedStyle(field.parentElement!).direction === 'rtl'
    event.preventDefault()
    leave(key === (isRtl ? 'ArrowRight' : 'ArrowLeft') ? 'before' : 'behind')
  })
}

function checkboxField({ attrs, touch, setValue, leave }: Field): HTMLElement[] {
  const checked = attrs.value === 'true'
  const box = labelled('button', 'cc-check', attrs, 'خانة اختيار')
  box.type = 'button'
  box.role = 'checkbox'
  box.ariaChecked = String(checked)
  box.textContent = checked ? '☒' : '☐'
  box.addEventListener('click', () => {
    touch()
    setValue(checked ? '' : 'true')
  })
  leftByKeys(box, leave)
  return [box]
}

function listField({ attrs, prompt, touch, setValue, leave }: Field): HTMLElement[] {
  const list = labelled('select', '', attrs, 'قائمة منسدلة')
  const options = optionsOf(attrs)
  // A value from an older list of items still shows.
  const shown = attrs.value && !options.includes(attrs.value) ? [...options, attrs.value] : options
  list.append(optionOf('', prompt), ...shown.map(text => optionOf(text)))
  list.value = attrs.value
  // By itself the browser takes the direction from all entries together.
  const turn = () => {
    list.dir = letteredSide(null, list.value || prompt) ?? ''
    list.classList.toggle('empty', !list.value)
  }
  turn()
  list.addEventListener('focus', touch)
  list.addEventListener('change', () => {
    turn()
    setValue(list.value)
  })
  leftByKeys(list, leave)
  return [list]
}

function pictureField({ attrs, prompt, touch, setValue, leave }: Field): HTMLElement[] {
  const button = labelled('button', 'cc-picture', attrs, 'صورة')
  button.type = 'button'
  if (attrs.value) {
    const picture = document.createElement('img')
    picture.src = attrs.value
    picture.alt = attrs.title
    button.append(picture)
  } else {
    button.textContent = prompt
  }
  button.addEventListener('click', async () => {
    touch()
    const picture = await chooseControlPicture()
    if (picture) setValue(picture)
  })
  leftByKeys(button, leave)
  return [button]
}

/** The side on which an arrow key leaves what is typed. */
function sideOf({ key }: KeyboardEvent, input: HTMLInputElement): 'before' | 'behind' | null {
  const { selectionStart, selectionEnd, value } = input
  // An empty field has no direction of its own.
  const isRtl = getComputedStyle(value ? input : input.parentElement!).direction === 'rtl'
  if (selectionStart !== selectionEnd) return null
  if (key === (isRtl ? 'ArrowLeft' : 'ArrowRight') && selectionEnd === value.length) return 'behind'
  return key === (isRtl ? 'ArrowRight' : 'ArrowLeft') && selectionStart === 0 ? 'before' : null
}

function textField({ attrs, prompt, touch, setValue, leave }: Field): HTMLElement[] {
  const input = labelled('input', '', attrs, attrs.kind === 'date' ? 'تاريخ' : 'نص')
  input.type = 'text'
  input.dir = 'auto'
  input.placeholder = prompt
  input.value = textToType(attrs)
  input.addEventListener('focus', touch)
  if (attrs.kind !== 'date') input.addEventListener('input', () => setValue(input.value))
  input.addEventListener('keydown', event => {
    const isPlain = !event.isComposing && !event.ctrlKey && !event.shiftKey && !event.altKey && !event.metaKey
    // The browser keeps the one that takes an item of an open list to itself.
    const side = isPlain && (event.key === 'Enter' ? 'behind' : sideOf(event, input))
    if (!side) return
    event.preventDefault()
    leave(side)
  })
  const text = document.createElement('span')
  text.className = 'cc-text'
  text.dir = 'auto'
  text.ariaHidden = 'true'
  showText(text, attrs, prompt)
  if (attrs.kind !== 'combo') return [input, text]
  const items = document.createElement('datalist')
  items.id = `cc-${Math.random().toString(36).slice(2)}`
  items.append(...optionsOf(attrs).map(text => optionOf(text)))
  input.setAttribute('list', items.id)
  // A press on its arrow leaves the field without a caret, and nothing can be typed.
  input.addEventListener('click', () => input.setSelectionRange(input.selectionStart, input.selectionEnd))
  return [input, text, items]
}

/** Typed in the order in which the control shows it, which the browser's own date field does not know, or picked. */
function dateField(field: Field): HTMLElement[] {
  const { attrs, touch, setValue } = field
  const [input, text] = textField(field) as [HTMLInputElement, HTMLElement]
  input.addEventListener('input', () => {
    const date = typedDate(input.value, attrs.dateFormat)
    if (date || !input.value) setValue(date ?? '')
  })
  input.addEventListener('change', () => setValue(answerOf(input, attrs)))
  const calendar = labelled('input', 'cc-calendar', {}, 'منتقي التاريخ')
  calendar.type = 'date'
  calendar.tabIndex = -1
  if (isDate(attrs.value)) calendar.value = attrs.value
  calendar.addEventListener('focus', touch)
  calendar.addEventListener('input', () => setValue(calendar.value))
  return [input, text, calendar]
}

function optionOf(value: string, text = value): HTMLOptionElement {
  const option = document.createElement('option')
  option.value = value
  option.textContent = text
  return option
}

function labelled<K extends 'button' | 'select' | 'input'>(
  tag: K,
  className: string,
  attrs: Attrs,
  label: string,
): HTMLElementTagNameMap[K] {
  const field = document.createElement(tag)
  if (className) field.className = className
  field.ariaLabel = attrs.title || tr(label)
  return field
}
