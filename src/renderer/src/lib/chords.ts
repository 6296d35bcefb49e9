// Key chords: what a key press is called, on every keyboard layout.

type Press = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'> & {
  getModifierState?: KeyboardEvent['getModifierState']
}

const PUNCTUATION: Readonly<Record<string, string>> = {
  Semicolon: ';',
  Quote: "'",
  Backquote: '`',
  Minus: '-',
  Equal: '=',
  BracketLeft: '[',
  BracketRight: ']',
  Backslash: '\\',
  Comma: ',',
  Period: '.',
  Slash: '/',
}

/** The key's place, named as on a Latin keyboard; '' for keys that write nothing there. */
const placeOf = (code: string) =>
  PUNCTUATION[code] ?? /^(?:Key([A-Z])|Digit(\d))$/.exec(code)?.slice(1).join('') ?? ''

/**
 * The names of a press, the surer first, such as "Ctrl+Shift+S", "Alt+ArrowUp" or "F7". A key goes by the Latin letter
 * that it writes, and by its place only where it writes none. The command key counts as Ctrl.
 */
export function chordsOf(press: Press): string[] {
  const { key, code } = press
  if (key === 'Dead' || key === 'Process' || key === 'Unidentified') return []
  const named = key.length > 1 && /^[A-Z][A-Za-z0-9]+$/.test(key)
  // AltGr writes characters; the system reports it as Ctrl+Alt.
  if (!named && press.getModifierState?.('AltGraph')) return []
  const modifiers = [
    (press.ctrlKey || press.metaKey) && 'Ctrl+',
    press.altKey && 'Alt+',
    press.shiftKey && 'Shift+',
  ]
  const before = modifiers.filter(Boolean).join('')
  if (named) return [before + key]
  const written = key === ' ' ? 'Space' : /^[!-~]$/.test(key) ? key.toUpperCase() : ''
  if (/^[A-Z]$/.test(written)) return [before + written]
  return [...new Set([written, placeOf(code)])].filter(Boolean).map(name => before + name)
}
