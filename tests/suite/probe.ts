// The walk's eyes and hands inside the page. `installProbe` is sent there as text: it can use nothing from outside itself.

/** What only the app knows of its document. */
export interface DocumentHooks {
  content: () => string
  selection: () => string
  undo: () => void
}

export interface Control {
  /** Its group's name and its own; "#2" tells a second one of that name apart. */
  name: string
  isEnabled: boolean
  /** Marked as the choice in force. */
  isChosen: boolean
  /** The same for the tiles of one gallery and the entries of one list, and empty for what stands alone. */
  gallery: string
}

/** What a press came to. */
export type Outcome = 'absent' | 'nothing' | 'menu' | 'change'

export type Probe = ReturnType<typeof installProbe>

declare global {
  var probe: Probe
  var documentHooks: DocumentHooks
}

export function installProbe() {
  const CONTROLS = 'button, select, input, textarea, a[href], summary, [role="button"], [role="option"]'
  const CHOSEN = '[aria-pressed="true"], [aria-current], [aria-selected="true"], .checked, .active, :checked'
  /** These change by themselves, a while after whatever came before. */
  const RESTLESS = '.save-state, .toast, .popover, .status-bar, script, style'
  const PASSING = /^(aria-expanded|data-fit)$/
  const SPOKEN = ['aria-label', 'title', 'placeholder', 'alt', 'data-label']
  const ARABIC_WORD = /[\u0621-\u064a]{2}/

  // Laid out but not painted: without a graphics card, painting takes most of the walk's time.
  const unpainted = new CSSStyleSheet()
  unpainted.replaceSync('body { opacity: 0 } * { transition: none !important }')
  document.adoptedStyleSheets.push(unpainted)

  const all = (selector: string, root: ParentNode = document) => [
    ...root.querySelectorAll<HTMLElement>(selector),
  ]
  const menu = () => all('.popover').at(-1)
  const dialog = () => all('[aria-modal="true"]').at(-1)
  const frame = () =>
    new Promise(done => {
      requestAnimationFrame(() => setTimeout(done))
      setTimeout(done, 1000) // a hidden window gets no frames
    })
  const tick = () => new Promise(done => setTimeout(done))
  const labelOf = (element: Element) =>
    (
      element.getAttribute('aria-label') ||
      (element.matches('input, select') ? element.closest('label') : element)?.textContent ||
      element.getAttribute('title') ||
      element.getAttribute('placeholder') ||
      element.tagName
    )
      .replace(/\s+/g, ' ')
      .trim()

  /** The controls below a selector, or those of the open menu. */
  function find(place: string | null): Map<string, HTMLElement> {
    const root = place ? all(place)[0] : menu()
    const found = new Map<string, HTMLElement>()
    for (const element of root ? all(CONTROLS, root) : []) {
      if (place && element.closest('.popover')) continue
      if (!(element.closest('label') ?? element).checkVisibility()) continue
      const group = place && element.closest('.rb-group')
      const name = (group ? `${labelOf(group)} > ` : '') + labelOf(element)
      let nth = 1
      while (found.has(nth > 1 ? `${name} #${nth}` : name)) nth++
      found.set(nth > 1 ? `${name} #${nth}` : name, element)
    }
    return found
  }

  const controls = (place: string | null): Control[] =>
    [...find(place)].map(([name, element]) => ({
      name,
      isEnabled: !element.matches(
        ':disabled, [aria-disabled="true"], [readonly], select:has(> option:only-child)',
      ),
      isChosen: element.matches(CHOSEN) && !element.matches('[aria-haspopup], [type="checkbox"]'),
      gallery:
        place || element.matches('input, select') || /(…|\.\.\.)$/.test(name)
          ? ''
          : `${element.parentElement?.className}/${element.classList[0]}`,
    }))

  function markup(node: Node): string {
    if (!(node instanceof Element)) return node.nodeValue ?? ''
    const { value, checked } = node as HTMLInputElement
    let text = `<${node.tagName} ${value} ${checked}`
    for (const { name, value } of node.attributes)
      if (!PASSING.test(name)) text += ` ${value.replace(/ ?ProseMirror-focused/, '')}`
    for (const child of node.childNodes)
      if (!(child instanceof Element && child.matches(RESTLESS))) text += markup(child)
    return `${text}>`
  }

  /** Things that leave no mark on the page: the clipboard and the browser's own pickers. */
  let signs = 0
  const count = (owner: object, method: string) => {
    const original = Reflect.get(owner, method)
    Reflect.set(owner, method, function (this: unknown, ...args: unknown[]) {
      signs++
      return original.apply(this, args)
    })
  }
  count(Clipboard.prototype, 'write')
  count(Clipboard.prototype, 'writeText')
  count(HTMLInputElement.prototype, 'showPicker')
  addEventListener('copy', () => signs++, true)
  addEventListener('click', ({ target }) => {
    if (target instanceof HTMLInputElement && /file|color/.test(target.type)) signs++
  })

  const look = () => ({
    screen: [
      markup(document.body),
      document.documentElement.getAttributeNames().map(name => document.documentElement.getAttribute(name)),
      !!document.fullscreenElement,
      documentHooks.content(),
      documentHooks.selection(),
      signs,
    ].join(),
    toast: all('.toast')[0],
    menu: menu() && markup(menu()!),
    menuNode: menu(),
  })
  let before: ReturnType<typeof look>

  /** A menu that only closed and a toast that only went are no change. */
  function outcome(): Outcome {
    const now = look()
    if (now.menuNode && now.menuNode !== before.menuNode) return 'menu'
    const isNews = (part: 'toast' | 'menu') => !!now[part] && now[part] !== before[part]
    return now.screen !== before.screen || isNews('toast') || isNews('menu') ? 'change' : 'nothing'
  }

  /** Until a frame passes in which the page stays as it is; what moves for ever is given up on. */
  async function rest(): Promise<void> {
    let isMoving = true
    const watcher = new MutationObserver(() => {
      isMoving = true
    })
    watcher.observe(document.body, { subtree: true, childList: true, attributes: true, characterData: true })
    for (let frames = 0; isMoving && frames < 5; frames++) {
      await tick()
      isMoving = false
      await frame()
    }
    watcher.disconnect()
  }

  function click(element: HTMLElement): void {
    const { x, y, width, height } = element.getBoundingClientRect()
    const at = { bubbles: true, cancelable: true, detail: 1, clientX: x + width / 2, clientY: y + height / 2 }
    element.dispatchEvent(new PointerEvent('pointerdown', at))
    if (element.dispatchEvent(new MouseEvent('mousedown', at))) element.focus()
    element.dispatchEvent(new PointerEvent('pointerup', at))
    element.dispatchEvent(new MouseEvent('mouseup', at))
    element.dispatchEvent(new PointerEvent('click', at))
  }

  const key = (key: string) =>
    (document.activeElement ?? document.body).dispatchEvent(
      new KeyboardEvent('keydown', { key, code: key, bubbles: true, cancelable: true }),
    )

  /** A value that the field does not have yet. */
  function otherValue(field: HTMLInputElement | HTMLSelectElement): string {
    if (field instanceof HTMLSelectElement)
      return [...field.options].findLast(option => !option.selected && !option.disabled)?.value ?? ''
    if (field.type === 'color') return '#123456'
    if (!/number|range/.test(field.type)) return /^\d/.test(field.value) ? '7' : 'Tahoma'
    const [value, step] = [Number(field.value), Number(field.step) || 1]
    return String(field.max && value + step > Number(field.max) ? value - step : value + step)
  }

  async function use(element: HTMLElement): Promise<void> {
    if (!element.matches('select, textarea, input:not([type="checkbox"], [type="radio"])'))
      return click(element)
    const field = element as HTMLInputElement
    field.focus()
    Reflect.set(Object.getPrototypeOf(field), 'value', otherValue(field), field)
    for (const type of ['input', 'change']) field.dispatchEvent(new Event(type, { bubbles: true }))
    await frame()
    if (document.activeElement === field && /text|number|search/.test(field.type)) key('Enter')
  }

  const arabic = new Map<string, string>()
  /** Notes the Arabic words that can be seen or heard, but for those of the elements `own`. */
  function read(own: string): void {
    const note = (text: string | null, element: Element) => {
      if (!text || !ARABIC_WORD.test(text) || element.matches(own)) return
      arabic.set(text.trim(), `${element.closest('[class]')?.getAttribute('class')}`)
    }
    for (const element of all('body *:not(script, style)')) {
      for (const name of SPOKEN) note(element.getAttribute(name), element)
      if (element.matches('textarea')) continue // what stands in a field is the user's
      for (const child of element.childNodes) if (child instanceof Text) note(child.data, element)
    }
    note(document.title, document.body)
  }

  return {
    controls,
    outcome,
    rest,
    tabs: () => all('.rb-tabs [role="tab"]').map(labelOf),

    async chooseTab(name: string): Promise<boolean> {
      const tab = all('.rb-tabs [role="tab"]').find(tab => labelOf(tab) === name)
      if (tab?.matches('[aria-selected="false"]')) {
        click(tab)
        await rest()
      }
      return !!tab?.matches('[aria-selected="true"]')
    },

    async press(place: string | null, name: string): Promise<Outcome> {
      const element = find(place).get(name)
      if (!element || element.matches(':disabled')) return 'absent'
      before = look()
      await use(element)
      await tick()
      if (outcome() === 'menu') return 'menu'
      await frame()
      return outcome()
    },

    /** Reads the screen, with every page of a dialog or pane that has tabs; gives the Arabic texts and their classes. */
    async arabic(own: string): Promise<[string, string][]> {
      read(own)
      const box = dialog() ?? all('.side-pane')[0]
      for (const tab of box ? all('[role="tab"][aria-selected="false"]', box) : []) {
        click(tab)
        await tick()
        read(own)
      }
      const found = [...arabic]
      arabic.clear()
      return found
    },

    /** Closes menus, dialogs and panes, and undoes until the document has that content, or as far as it can. */
    async takeBack(content: string): Promise<void> {
      for (let layers = 0; layers < 4 && (menu() || dialog()); layers++) {
        key('Escape')
        await tick()
      }
      for (const box of all('[role="dialog"], .side-pane, .find-bar')) {
        const close = all('button', box).find(button => /^Close\b/.test(labelOf(button)))
        if (close) click(close)
      }
      for (let last = ''; ![content, last].includes(documentHooks.content()); await tick()) {
        last = documentHooks.content()
        documentHooks.undo()
      }
    },

    async escape(): Promise<void> {
      key('Escape')
      await rest()
    },

    /** All beside the document that decides what the next press does. */
    state: (place: string) =>
      JSON.stringify([
        all('.rb-tabs [role="tab"]').map(labelOf),
        [...find(place)]
          .filter(([name]) => !name.startsWith('Undo > '))
          .map(([name, element]) => [name, element.matches(':disabled'), element.matches(CHOSEN)]),
        all('.popover, [role="dialog"], .side-pane, .find-bar').length,
        all('button:not(.status-bar *, .ribbon *, .doc-content *)').length, // a bar that came, a show that runs
        !!document.fullscreenElement,
        documentHooks.selection(),
      ]),
  }
}
