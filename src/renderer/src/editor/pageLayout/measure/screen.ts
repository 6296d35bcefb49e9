// What the screen says before anything is measured there.
import type { EditorView } from '@tiptap/pm/view'

/** Takes in what the browser has typed and the editor has not read yet: drawing pages would wipe it. */
export function readPage(view: EditorView): void {
  const { domObserver } = view as unknown as { domObserver?: { flush?: () => void } }
  domObserver?.flush?.()
}

/** The style sheets that a document writes for itself, and the classes that say how it is viewed. */
export function styleOf({ dom }: EditorView): string[] {
  const sheets = [...dom.ownerDocument.querySelectorAll('style')].map(({ textContent }) => textContent ?? '')
  const classes: string[] = []
  for (let at: Element | null = dom; at; at = at.parentElement)
    classes.push(
      [...at.classList]
        .filter(name => !/^ProseMirror-focused$|^pages-across$|^ink-selecting$|cursor/.test(name))
        .join(' '),
    )
  return [...sheets, ...classes]
}
