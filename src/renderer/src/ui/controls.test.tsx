// @vitest-environment happy-dom

import { act, type ReactNode, useState } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test } from 'vitest'
import {
  Boundary,
  Btn,
  ChoiceMenu,
  DialogProvider,
  type Dialogs,
  FloatingMenu,
  Group,
  Modal,
  Popover,
  Split,
  useDialogs,
} from './index'

/**
 * Made afresh before each test and unmounted after it. The div stays in the body, but emptied, so
 * the selectors below, which search the whole document, find only what the current test has drawn.
 */
let root: Root
beforeEach(() => {
  // React warns about updates wrapped in act unless this flag is set on the global object, so it
  // comes before the first root.
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })
  // Filled in only where the DOM of the tests lacks the method. Nothing is laid out here, so each
  // element then counts as visible.
  Element.prototype.checkVisibility ??= () => true
  root = createRoot(document.body.appendChild(document.createElement('div')))
})
// Within act the cleanups of effects have run before the next test draws, so no listener of one
// test hears the keys of another.
afterEach(() => act(() => root.unmount()))

/**
 * A second call updates the same tree: a component of the same type in the same place keeps its
 * state. Draw null in between to begin anew.
 */
const draw = (node: ReactNode) => act(() => root.render(node))
const find = (selector: string) => document.querySelector<HTMLElement>(selector)
/**
 * The first match in document order. The name goes into the selector unescaped, so it must hold no
 * double quote.
 */
const named = (name: string) => find(`[aria-label="${name}"]`)
/**
 * Throws on null, so a control that is not found fails the test here and not at a later
 * expectation.
 */
const click = (element: HTMLElement | null) => act(() => element!.click())
/**
 * In document order, so a frame drawn later comes later. An empty list means that no frame is
 * open.
 */
const titles = () => [...document.querySelectorAll('.modal h2')].map(title => title.textContent)
/**
 * The async act also waits for promises that the key settles, such as a dialog's answer. A
 * dispatched key has no default action: where focus moves or a form is accepted, the interface's
 * own handlers did it.
 */
const press = (key: string, target: Element) =>
  act(async () => {
    target.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
  })
const pressEscape = (target: Element = document.body) => press('Escape', target)

test('macros and help find ribbon controls by name, role and class', async () => {
  await draw(
    <Group title="خط" onMore={() => undefined}>
      <Btn label="حفظ" shortcut="Ctrl+S" />
      <Btn label="غامق" active={false} large />
      <Split button={<Btn label="لصق" />} label="اللصق">
        {() => (
          <ChoiceMenu
            options={[{ value: null, label: 'بلا تأثير' }]}
            current={null}
            onPick={() => undefined}
          />
        )}
      </Split>
    </Group>,
  )
  const save = named('حفظ')!
  // Without the active property there is no aria-pressed at all, while active={false} below gives
  // "false". That tells a plain button from a toggle that is off. The shortcut goes into the
  // tooltip and leaves the name alone.
  expect([save.className, save.title, save.hasAttribute('aria-pressed')]).toEqual([
    'rb',
    'حفظ (Ctrl+S)',
    false,
  ])
  const bold = named('غامق')!
  expect([bold.className, bold.getAttribute('aria-pressed'), bold.textContent]).toEqual([
    'rb large',
    'false',
    'غامق',
  ])
  expect(find('.rb-group[role="group"][aria-label="خط"] .rb-launcher')!.title).toBe('خيارات خط')
  await click(named('خيارات اللصق'))
  // Null is a value like others here: current={null} ticks the option whose value is null and does
  // not mean that nothing is chosen.
  expect(find('.popover-root > .popover .menu > .menu-item.checked')!.textContent).toBe('بلا تأثير')
})

/**
 * Two frames side by side, both open from the start, with the inner one on top because it comes
 * last. Closing one takes its name off the list, and the keys let the other keep its state.
 */
function Frames() {
  const [open, setOpen] = useState(['outer', 'inner'])
  const close = (name: string) => setOpen(names => names.filter(other => other !== name))
  return open.map(name => (
    <Modal key={name} title={name} onClose={() => close(name)}>
      <input aria-label={`${name} field`} />
      <Popover label={`${name} menu`}>{() => 'panel'}</Popover>
    </Modal>
  ))
}

test('Escape closes one thing: an open popover, else the top frame', async () => {
  await draw(<Frames />)
  await click(named('inner menu'))
  // The key comes from the frame's field, outside the open panel, and still closes the panel
  // alone. The same key from the same field closes the frame two lines on.
  await pressEscape(named('inner field')!)
  expect([find('.popover'), titles()]).toEqual([null, ['outer', 'inner']])
  await pressEscape(named('inner field')!)
  expect(titles()).toEqual(['outer'])
  // Sent from the body: the last frame must close even when the key was not pressed inside it.
  await pressEscape()
  expect(titles()).toEqual([])
})

test('Tab goes round inside an open menu', async () => {
  await draw(
    <FloatingMenu x={0} y={0} label="قائمة" onClose={() => undefined}>
      {['قص', 'نسخ'].map(name => (
        <button key={name} type="button" className="menu-item" aria-label={name}>
          {name}
        </button>
      ))}
    </FloatingMenu>,
  )
  // A letter moves the focus to the item that begins with it, here the second and last one, so
  // that the Tab below has to wrap to the first.
  await press('ن', find('[role="menu"]')!)
  expect(document.activeElement).toBe(named('نسخ'))
  await press('Tab', named('نسخ')!)
  expect(document.activeElement).toBe(named('قص'))
})

test('a frame built by hand closes through its own cancel button, unless it says otherwise', async () => {
  const pressed: string[] = []
  await draw(
    <div className="modal-backdrop">
      <div className="modal">
        <button type="button" onClick={() => pressed.push('OK')}>
          OK
        </button>
        <button type="button" aria-label="إغلاق" onClick={() => pressed.push('close')} />
      </div>
    </div>,
  )
  await pressEscape()
  expect(pressed).toEqual(['close'])
  // This sets the attribute data-keep-on-escape on the frame. The next Escape then presses
  // nothing, and the list still holds one "close".
  find('.modal')!.dataset.keepOnEscape = ''
  await pressEscape()
  expect(pressed).toEqual(['close'])
})

/**
 * Set whenever Caller is drawn, so that a test can ask from outside React. Draw Caller inside a
 * DialogProvider first, as useDialogs throws without one.
 */
let dialogs: Dialogs
function Caller() {
  dialogs = useDialogs()
  return null
}

test('dialogs wait for their turn, and each caller gets its answer', async () => {
  await draw(
    <DialogProvider>
      <Caller />
    </DialogProvider>,
  )
  const answers: unknown[] = []
  const options = [{ value: 'old', label: 'قديم' }]
  // None of the three is awaited here: an answer needs a key that is pressed only after this act,
  // so waiting would never end.
  await act(async () => {
    void dialogs
      .form('first', [{ name: 'title', label: 'الاسم', value: 'old', options }])
      .then(answer => answers.push(answer))
    void dialogs.confirm('second', 'sure?').then(answer => answers.push(answer))
    void dialogs.info('third', 'done').then(() => answers.push('read'))
  })
  expect(titles()).toEqual(['first'])
  await press('Enter', find('.modal select')!)
  expect(titles()).toEqual(['second'])
  await pressEscape()
  expect(titles()).toEqual(['third'])
  await pressEscape()
  // Enter gives the form's untouched values, Escape makes the question false, and a notice counts
  // as read however it was closed.
  expect([titles(), answers]).toEqual([[], [{ title: 'old' }, false, 'read']])
})

test('what is typed in a box that goes with one choice makes that choice', async () => {
  await draw(
    <DialogProvider>
      <Caller />
    </DialogProvider>,
  )
  const options = ['all', 'one', 'some'].map(value => ({ value, label: value }))
  let answer: unknown
  await act(async () => {
    void dialogs
      .form('range', [
        { name: 'range', label: 'range', value: 'all', options },
        { name: 'to', label: 'to', type: 'number', value: '9', chooses: { range: 'some' } },
      ])
      .then(values => {
        answer = values
      })
  })
  const box = find('.modal input') as HTMLInputElement
  await act(async () => {
    // React keeps its own record of an input's value through a setter on the element. Assigning
    // box.value would update that record too, and the event below would pass for no change. The
    // prototype's setter goes round it.
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(box, '5')
    box.dispatchEvent(new Event('input', { bubbles: true }))
  })
  await click(find('.modal [type=submit]'))
  // The list was never touched. Typing merged the field's chooses over the values, so { range:
  // 'all', to: '9' } became { range: 'some', to: '5' }.
  expect(answer).toEqual({ range: 'some', to: '5' })
})

test('Enter accepts a dialog once, from its list and from the box itself, and none that it was opened from', async () => {
  const accepted: string[] = []
  await draw(
    <Modal title="outer" onClose={() => undefined} onSubmit={() => accepted.push('outer')}>
      <Modal title="inner" onClose={() => undefined} onSubmit={() => accepted.push('inner')}>
        <select aria-label="لون" />
      </Modal>
    </Modal>,
  )
  await press('Enter', named('لون')!)
  await press('Enter', find('.modal[aria-label="inner"]')!)
  // The inner frame is a child of the outer, so its keys could bubble on to the outer's handler.
  // Two presses give two entries, none of them from the outer.
  expect(accepted).toEqual(['inner', 'inner'])
})

test('a press beside a form closes it until something is entered there', async () => {
  const closed: string[] = []
  // The event starts at the backdrop itself and not in the frame, which is what makes it a press
  // beside the form.
  const pressBeside = () =>
    act(() => find('.modal-backdrop')!.dispatchEvent(new MouseEvent('mousedown', { bubbles: true })))
  await draw(
    <Modal title="form" onClose={() => closed.push('form')} onSubmit={() => undefined}>
      <input aria-label="field" />
    </Modal>,
  )
  // onClose only notes the call, so the frame stays drawn and the next press can be tried on it.
  await pressBeside()
  await act(() => named('field')!.dispatchEvent(new InputEvent('input', { bubbles: true })))
  await pressBeside()
  expect(closed).toEqual(['form'])
  await pressEscape(named('field')!)
  expect(closed).toEqual(['form', 'form'])
})

/**
 * Kept outside the component, so that onRetry can change it before Screen is drawn again.
 */
const broken = { now: true }
function Screen() {
  if (broken.now) throw new Error('cells of nothing')
  return <p id="screen" />
}

test('a screen that cannot be drawn offers itself again', async () => {
  await draw(
    <Boundary
      onRetry={() => {
        broken.now = false
      }}
    >
      <Screen />
    </Boundary>,
  )
  expect(find('[role="alert"] h1')).not.toBeNull()
  await click(find('[role="alert"] button'))
  expect(find('#screen')).not.toBeNull()
})

/**
 * Once a name is gone, "c" is disabled. After "a" and "b" have been pressed, the list holds no
 * button that could take the focus.
 */
function List() {
  const [names, setNames] = useState(['a', 'b', 'c'])
  return (
    <Modal title="أسماء" onClose={() => undefined}>
      {names.map((name, i) => (
        <button
          key={name}
          type="button"
          aria-label={name}
          disabled={name === 'c' && names.length < 3}
          onClick={() => setNames(names.toSpliced(i, 1))}
        />
      ))}
    </Modal>
  )
}

test('a button that goes when it is pressed hands the focus to the next one that can be pressed', async () => {
  await draw(<List />)
  // click() does not move the focus as a real press may, so it is put on the button that is about
  // to go.
  await act(() => named('a')!.focus())
  await click(named('a'))
  expect(document.activeElement).toBe(named('b'))
  await click(named('b'))
  // "c" is still there but disabled, so it is passed over and the focus lands on the frame's close
  // button.
  expect(document.activeElement?.textContent).toBe('إغلاق')
})

test('a dialog opens with the focus where its work begins, else on a safe answer', async () => {
  const opened = async (children: ReactNode, onSubmit?: () => void) => {
    // Takes the earlier frame away. Otherwise React would update it in place, and it would not
    // open again.
    await draw(null)
    await draw(
      <Modal title="حجم" submit="موافق" onClose={() => undefined} onSubmit={onSubmit}>
        {children}
      </Modal>,
    )
    const { activeElement: focused } = document
    return focused?.getAttribute('aria-label') ?? focused?.textContent
  }
  const radios = (
    <>
      <input type="radio" name="size" aria-label="صغير" />
      <input type="radio" name="size" aria-label="كبير" defaultChecked />
    </>
  )
  const button = <button type="button">حذف الكل</button>
  const save = () => undefined
  const both = (
    <>
      {button}
      {radios}
    </>
  )
  // The ticked radio wins over the button before it and over the first radio. With a button alone
  // the focus goes to the submit button, or to the close button where there is no onSubmit.
  expect(await opened(both, save)).toBe('كبير')
  expect(await opened(button, save)).toBe('موافق')
  expect(await opened(button)).toBe('إغلاق')
  // biome-ignore lint/a11y/noAutofocus: what is tried
  const proposing = <input autoFocus aria-label="اسم" defaultValue="عرض 1" />
  expect(await opened(proposing, save)).toBe('اسم')
  const { selectionStart, selectionEnd } = named('اسم') as HTMLInputElement
  expect([selectionStart, selectionEnd]).toEqual([0, 5]) // what is typed takes its place
})

test('a press on the ribbon takes the keyboard from the field of a pane, and from nothing else', async () => {
  await draw(
    <>
      <Btn label="غامق" />
      <aside className="side-pane">
        <input aria-label="رد" />
      </aside>
      <textarea aria-label="A1" />
    </>,
  )
  // A dispatched mousedown does not move the focus by itself, so a change of the active element
  // comes from a handler of the interface.
  const focusAfterPress = (name: string) => {
    named(name)!.focus()
    named('غامق')!.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, cancelable: true }))
    return document.activeElement
  }
  expect(focusAfterPress('رد')).toBe(document.body)
  expect(focusAfterPress('A1')).toBe(named('A1'))
})
